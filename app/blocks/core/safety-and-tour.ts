import type { Html } from "../../../contracts/html";
import { forward } from "../../../lib/bridge";
import { html } from "../../../lib/dom/html";
import { expose, globals } from "../../../lib/globals";
import { exposeFacades, linkModule } from "../link";

function plainSkeleton(lines?: number): Html {
  const length = Math.max(1, Number(lines) || 3);
  const bars = Array.from({ length }, () => html`<div class="skeleton-line"></div>`);
  return html`<div class="skeleton-wrap" aria-hidden="true">${bars}</div>`;
}

/** The dialogs fail closed and never wait: without their module every question is answered with no. */
function linkDialogs(): void {
  const dialogs = linkModule({
    name: "TarkelSafetyDialogs",
    file: "safety-dialogs",
    bridge: forward("escapeHtml", "showToast"),
  });
  exposeFacades(
    "safety-dialogs",
    dialogs.answers({
      skeletonHtml: plainSkeleton,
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
  const hints = linkModule({ name: "TarkelUiHints", file: "ui-hints", bridge: forward("escapeHtml") });
  exposeFacades("ui-hints", { ...hints.answers({ hintIcon: () => html`` }), ...hints.effects("bindUiHints") });
}

function linkTour(): void {
  const tour = linkModule({
    name: "TarkelOnboardingTour",
    file: "onboarding-tour",
    late: true,
    bridge: forward("getState", "escapeHtml", "showToast"),
  });
  expose({
    ...tour.effects("toggleHelpMode", "bindHelpMode", "startTour", "maybeStartTour"),
    ...tour.answers({ tourStorageKey: () => "" }),
  });
}

export function startSafetyAndTour(): void {
  linkDialogs();
  linkHints();
  linkTour();
}
