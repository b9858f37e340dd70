// With the home board on, what a check brought is one folded line at the end of the view.
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import type { ParsedResult } from "../parse";
import { cabinetMoney, captureActor, isQuietGame, xpText } from "../words";

const NOTICE_ID = "betaProgressFeedback";

/**
 * Each part yields a text or something falsy, and the flatMap drops the falsy ones, so the length
 * is the number shown in the summary.
 */
function itemsOf(game: ParsedResult): string[] {
  return [
    game.xpGained > 0 && `+${xpText(game.xpGained)}`,
    game.levelUp && `Игровой уровень ${game.level || 1}`,
    game.rankUp && game.rank?.label,
    ...game.newBadges.map(({ label }) => label || "Новый значок"),
    game.recordBeat && "Личный рекорд",
    game.milestone > 0 && `Рубеж ${cabinetMoney(game.milestone)}`,
    game.egg?.text,
  ].flatMap((item) => item || []);
}

export function clearGameFeedback(): void {
  document.getElementById(NOTICE_ID)?.remove();
}

export function showGameProgress(game: ParsedResult): void {
  const items = itemsOf(game);
  // An empty result returns before the clearing, so the line of an earlier check stays.
  if (!isQuietGame() || globals.state.portalAs || !items.length) return;
  clearGameFeedback();
  const view = document.querySelector("[data-portal-view]:not([hidden])");
  // Remembers who is in the cabinet now. If that has changed by the time of the click, the button
  // removes the notice and does not open the achievements of somebody else.
  const isSameActor = captureActor();
  const notice = Object.assign(document.createElement("details"), { id: NOTICE_ID, className: "panel game-notice" });
  paint(
    notice,
    html`<summary>${icon("badge-check", "tone-good")}<span>Прогресс обновлён</span><span class="muted">${items.length}</span>${icon("chevron-down")}</summary>
      <div>${items.map((item) => html`<p>${item}</p>`)}<button class="btn" type="button">Все достижения${icon("arrow-right")}</button></div>`,
  );
  notice.querySelector("button")?.addEventListener("click", () => {
    if (isSameActor()) document.querySelector<HTMLElement>('#portalTabs [data-portal-tab="gamif"]')?.click();
    else notice.remove();
  });
  // With no view open the new line is built but not shown, and the earlier one is gone already.
  view?.append(notice);
}
