/** Short feedback on what changed on screen. Presentation only: nothing may depend on it. */
export interface MotionRuntime {
  /** False while the system asks for reduced motion. */
  readonly enabled: boolean;
  start(): void;
  stop(): void;
  onRouteSettled(route: string): void;
  /** An area has brought dialogs and badges of its own. */
  onMarkupMounted(): void;
  onPortalViewSettled(requestedTab?: string): void;
  notifyPortalViewChange(tab: string): void;
  /** Shakes the element once per new signature. */
  signalError(element: Element | null | undefined, signature?: string): void;
  acknowledgeSuccess(element: Element | null | undefined): void;
}
