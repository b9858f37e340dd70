/** What takes part in the feedback. Screens join through the `data-motion-*` attributes. */

export const KPI = [
  "[data-motion-kpi]",
  "[data-motion-text]",
  "#betaStrip .dash-block > .beta-chip > b",
  "#betaStrip .dash-block > .beta-chip .beta-hero-nums > b",
  ".overview-grid > .overview-card > strong",
  ".vl-kpi > .vl-kpi-card > .vl-kpi-val",
  ".myday-cockpit > .myday-kpi > .myday-kpi-value",
  ".fin-kpi-grid > .fin-kpi > .fin-kpi-value",
  "#portalStatCards > .portal-card > .portal-card-value",
].join();

export const BADGE = [
  "[data-motion-badge], #notifBadge, #interviewsNavBadge, #leadsNavBadge, #tasksNavBadge, #postsNavBadge",
  "#approvalsNavBadge, #approvalsTopBadge, #regCount, [data-workday-duel-count]",
].join();

export const NOTIFICATION = ".notif-item, [data-motion-notification]";
export const SKELETON = ".skeleton-wrap, .skeleton-line, [data-motion-skeleton]";
export const EMPTY = ".empty-state, .overview-empty, .dash-empty, [data-motion-empty]";
export const ERROR = "[aria-invalid='true'], .field-error, .error-message, .input-error, [data-motion-error]";
export const ROW = "tr[data-row-id], .mobile-row[data-row-id], [data-motion-row]";
export const CELL = "[data-motion-cell], tr[data-row-id] td";
export const MODAL = "dialog, [aria-modal='true']";
export const CHROME = `${BADGE}, ${MODAL}, #contextFab, #notifPanel, #notifList`;

export const HIDDEN = "[hidden], [aria-hidden='true']";
export const MODAL_HOST = `${HIDDEN}, .route-page, [data-portal-view], [data-motion-modal-host]`;
export const OVERLAY = `${MODAL}, [role='dialog'], .modal, .popover, .drawer, .lightbox`;
/** Nothing inside these reveals or flashes. */
export const EXCLUDED = `${HIDDEN}, ${OVERLAY}, .toast, .skeleton, [data-motion='off']`;

/** Load is shed, never queued: what lies beyond a limit simply gets no feedback. */
export const LIMITS = {
  recordsPerFrame: 32,
  elementsPerFrame: 128,
  itemsPerFrame: 32,
  waitingReveals: 96,
  primedElements: 240,
  shellElements: 96,
  rememberedKeys: 640,
} as const;
