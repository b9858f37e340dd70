// Names of screens that are not built yet. Until its screen comes, a name is either absent or a block's forwarder
// that does nothing; the screen then moves it into a contract file of its own.

declare global {
  interface Globals {
    // Summary, director and finance

    // Hiring, team and shifts

    // Home, analysis and the other boards

    // Offline, notifications, chat and the device
    startBuildWatcher?(): void;
    maybeHandleSharedFiles?(): void;
    handleWidgetDeepLink?(): void;
    apkWidgetAutoConnect?(): void;
  }
}

export {};
