import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { expose, globals } from "../../../lib/globals";
import { forward } from "../bridge";
import { exposeFacades, linkModule } from "../link";
import { exposeUntyped } from "../untyped";

function plainSkeleton(lines?: number): Html {
  const length = Math.max(1, Number(lines) || 3);
  const bars = Array.from({ length }, () => html`<div class="skeleton-line"></div>`);
  return html`<div class="skeleton-wrap" aria-hidden="true">${bars}</div>`;
}

function plainError(message?: string): Html {
  return html`<div class="beta-empty is-error"><p>${message || "Не удалось загрузить данные"}</p></div>`;
}

/** The dialogs fail closed and never wait: without their module every question is answered with no. */
function linkDialogs(): void {
  const dialogs = linkModule({
    name: "TarkelSafetyDialogs",
    file: "safety-dialogs",
    load: "start",
    publishReady: true,
    bridge: forward("escapeHtml", "showToast"),
  });
  exposeFacades(
    "safety-dialogs",
    dialogs.answers({
      skeletonHtml: plainSkeleton,
      errorStateHtml: plainError,
      renderErrorState: (host, message) => void paint(host, plainError(message)),
      askConfirm: async () => false,
      bindConfirmDialog: () => {},
      askPrompt: async () => null,
      askDangerAction: async () => {
        globals.showToast("Защитное окно ещё загружается. Повтори действие.", "warn");
        return null;
      },
    }),
  );
}

function linkHints(): void {
  const hints = linkModule({ name: "TarkelUiHints", file: "ui-hints", load: "start", bridge: forward("escapeHtml") });
  exposeFacades("ui-hints", { ...hints.answers({ hintIcon: () => html`` }), ...hints.effects("bindUiHints") });
}

function linkTour(): void {
  const tour = linkModule({
    name: "TarkelOnboardingTour",
    file: "onboarding-tour",
    load: "start",
    publishReady: true,
    bridge: forward("getState", "escapeHtml", "showToast"),
  });
  expose({
    ...tour.effects("toggleHelpMode", "bindHelpMode", "startTour", "maybeStartTour"),
    ...tour.answers({ tourStorageKey: () => "" }),
  });
  exposeUntyped({
    ...tour.effects("_applyHelpMode", "_tourEnd", "_tourKey", "_tourReflow"),
    ...tour.effects("_tourSetStep", "_tourGo", "_tourChoose", "_tourRender"),
    ...tour.answers({ tourStepsFor: () => [], _tourTarget: () => null, _tourStepAvailable: () => false }),
  });
}

export function startSafetyAndTour(): void {
  linkDialogs();
  linkHints();
  linkTour();
}
