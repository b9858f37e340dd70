// What repeats while the cabinet is open: the quiet refresh of the tab on screen, and the duels' countdowns.

import type { Host } from "../../../contracts/host";
import type { PortalTab } from "../../../contracts/portal";
import { paintText } from "../../../lib/dom/paint";
import { serverNow } from "../../../lib/net/server-clock";
import { twoDigits } from "../../../lib/text";
import { captureReadScope, portalViewEditing, shownPortalView } from "../cabinet";

const REFRESH_EVERY_MS = 15_000;

/**
 * Marks the view fresh or stale and keeps one note in it, which is made at the first failure and
 * then hidden and reused.
 */
function portalLiveStatus(view: HTMLElement, isFresh: boolean): void {
  const liveState = isFresh ? "ok" : "stale";
  // Also an equal value would count as a change, at every refresh.
  if (view.dataset.liveState !== liveState) view.dataset.liveState = liveState;
  let note = view.querySelector<HTMLElement>("[data-portal-live-note]");
  if (!note && isFresh) return;
  note ??= view.appendChild(
    Object.assign(document.createElement("small"), { className: "field-hint", role: "status" }),
  );
  note.dataset.portalLiveNote = "";
  note.hidden = isFresh;
  paintText(note, isFresh ? "" : "Обновление задерживается · повторим автоматически");
}

/**
 * With 125 900 ms left this floors to 125 seconds and shows 2:05. Anything under a full second, or
 * already past, counts as time out.
 */
function countdownText(endsAt: number): string {
  const seconds = Math.max(0, Math.floor((endsAt - serverNow()) / 1000));
  return seconds
    ? `Осталось ${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`
    : "Время вышло · ждём руководителя";
}

function tickCountdowns(): void {
  for (const clock of document.querySelectorAll<HTMLElement>("[data-portal-duel-countdown]")) {
    const endsAt = Date.parse(clock.dataset.portalDuelCountdown ?? "");
    // A clock without a readable moment keeps the text it has.
    if (!Number.isNaN(endsAt)) paintText(clock, countdownText(endsAt));
  }
}

export function startRepeatingWork({ state, signal }: Host, openTab: () => PortalTab | undefined): void {
  let isBusy = false;

  async function refreshPortalActive(): Promise<void> {
    // Asked before the checks below, so whatever else the caller does in it, such as moving the
    // periods on, happens even when the refresh is skipped.
    const tab = openTab();
    if (isBusy || !tab?.refresh || state.portalAs || state.bootHalted || document.hidden || portalViewEditing()) return;
    // Scope and view are taken before the wait. If the person moves on meanwhile, the late result
    // must not mark a view it does not belong to.
    const canContinue = captureReadScope({ quiet: true });
    const view = shownPortalView();
    let isFresh = false;
    isBusy = true;
    try {
      // Only an explicit false means stale; a refresh that returns nothing counts as done.
      isFresh = (await tab.refresh({ canContinue })) !== false;
    } catch (error) {
      console.warn("[portal] the refresh failed", error);
    }
    // Reached after a failure too, since the catch swallows it; otherwise one error would stop all
    // later refreshes.
    isBusy = false;
    if (view && canContinue()) portalLiveStatus(view, isFresh);
  }

  const timers = [setInterval(refreshPortalActive, REFRESH_EVERY_MS), setInterval(tickCountdowns, 1000)];
  signal.addEventListener("abort", () => timers.forEach(clearInterval));
  // Fires on hiding as well, but the check for a hidden document drops that call.
  document.addEventListener("visibilitychange", refreshPortalActive, { signal });
  addEventListener("online", refreshPortalActive, { signal });
}
