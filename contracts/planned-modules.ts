/** What the shell calls on modules that are not built yet. Each takes its type over when it comes. */

export interface TeamChat {
  activate(root: HTMLElement | null): unknown;
  deactivate(): void;
  /** Resolves with the chat's own record of the person, or with nothing when the service cannot run. */
  startService(options: object): Promise<unknown>;
  stopService(): void;
}

export type ChatSurfaceOperation =
  | "openTeamChatFromNotice"
  | "teamChatDockParent"
  | "syncTeamChatDockLauncher"
  | "createTeamChatDock"
  | "openTeamChatDock"
  | "closeTeamChatDock"
  | "teamChatMessageLink"
  | "consumeTeamChatMessageLink";

/** Owns the one chat root that the chats page, the cabinet's tab and the floating dock share. */
export interface ChatSurface extends Record<ChatSurfaceOperation, (...args: unknown[]) => unknown> {
  install(): void;
  isOpen(): boolean;
}

declare global {
  var TarkelTeamChat: TeamChat | undefined;
  var TarkelTeamChatSurfaceRuntime: { create(dependencies: object): ChatSurface } | undefined;
  var TarkelAcademy: { refreshTeamLive(context: object): unknown } | undefined;
}
