declare global {
  interface Globals {
    // What the signed-in profile is shown. The server decides what it may do.
    canSeeDir(): boolean;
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

    /** A square JPEG as a data URL. */
    resizeImage(file: Blob, size: number): Promise<string>;
    renderQrToCanvas(canvas: HTMLCanvasElement, text: string): Promise<void>;

    updateSidebarUser(): void;
  }
}

export {};
