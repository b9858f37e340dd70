declare global {
  interface Globals {
    // What the signed-in profile is shown. The server decides what it may do.
    canSeeDir(): boolean;
    canSeeRegional(): boolean;
    canSeeHistory(): boolean;
    canSeeIntegrity(): boolean;
    canSeeGoals(): boolean;
    canSeeAnalytics(): boolean;
    canApprove(): boolean;
    canViewApprovals(): boolean;
    isAdminUser(): boolean;
    applyDirAccess(): void;
    /** Also rebuilds the phone's tab bar. */
    applyRegionalAccess(): void;
    applyLeaderboardAccess(): void;
    applyHistoryAccess(): void;
    applyIntegrityAccess(): void;
    applyGoalsAccess(): void;
    applyApprovalsAccess(): void;
    TarkelScreenAccessReady: Promise<object | undefined>;
    SCREEN_ACCESS_READY: Promise<object | undefined>;

    initialsOf(value: string | null | undefined): string;
    shortFio(name: string | null | undefined): string;
    roleLabelTone(label: string | null | undefined): string;
    switchSettingsTab(name?: string): void;
    loadRoleAchievements(): void;
    renderRoleAchievements(host: Element, data: unknown): void;

    /** A square JPEG as a data URL. */
    resizeImage(file: Blob, size: number): Promise<string>;
    renderQrToCanvas(canvas: HTMLCanvasElement, text: string): Promise<void>;

    bindProfileEditorEvents(): void;
    renderProfileChip(): void;
    updateSidebarUser(): void;
    openProfileDialog(tab?: string): void;
    renderProfileCities(): void;
    renderAvatarPreview(): void;
    handleAvatarFile(event: { target: unknown }): void;
    submitProfile(event?: Event): void;
    PROFILE_EDITOR_READY: Promise<object | undefined>;
    loadProfileEditorModule(): Promise<object | undefined>;
  }
}

export {};
