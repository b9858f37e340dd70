/** What takes part in the feedback. Screens join through the `data-motion-*` attributes. */

export const KPI = ".figure, .figure-hero, [data-motion-kpi]";
export const BADGE = "[data-motion-badge]";
export const NOTIFICATION = ".notif-item, [data-motion-notification]";
export const SKELETON = ".skeleton-wrap, .skeleton-line, [data-motion-skeleton]";
export const EMPTY = ".empty, .beta-empty, .dash-empty, [data-motion-empty]";
export const ERROR = "[aria-invalid='true'], .field-error, [data-motion-error]";
export const ROW = "[data-motion-row]";
export const CELL = "[data-motion-cell]";
export const MODAL = "dialog, [aria-modal='true']";
export const CHROME = `${BADGE}, ${MODAL}, #contextFab, #notifPanel, #notifList`;

export const HIDDEN = "[hidden], [aria-hidden='true']";
export const MODAL_HOST = `${HIDDEN}, .route-page, [data-portal-view], [data-motion-modal-host]`;
export const OVERLAY = `${MODAL}, [role='dialog'], .popover, .drawer, .lightbox`;
/** Nothing inside these reveals or flashes. */
export const EXCLUDED = `${HIDDEN}, ${OVERLAY}, .toast, .skeleton, [data-motion='off']`;

/** Load is shed, never queued: what lies beyond a limit simply gets no feedback. */
export const LIMITS = {
  recordsPerFrame: 32,
  elementsPerFrame: 128,
  itemsPerFrame: 32,
  waitingReveals: 96,
  primedElements: 320,
  shellElements: 96,
  rememberedKeys: 640,
} as const;
