declare global {
  interface Globals {
    // What the signed-in profile is shown. The server decides what it may do.
    canSeeHistory(): boolean;
    canSeeIntegrity(): boolean;
    canSeeGoals(): boolean;
    canSeeAnalytics(): boolean;
    canApprove(): boolean;
    canViewApprovals(): boolean;
    canUseRecruiting(): boolean;
    isAdminUser(): boolean;
    /** Leads whoever stands on the goals to the team. */
    applyGoalsAccess(): void;
    /** Draws the phone's tab bar, and its choices in the settings. */
    applyRoleMobileNavigation(): void;

    /** A square JPEG as a data URL. */
    resizeImage(file: Blob, size: number): Promise<string>;
    renderQrToCanvas(canvas: HTMLCanvasElement, text: string): Promise<void>;

    updateSidebarUser(): void;
  }
}

export {};
