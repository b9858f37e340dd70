// What stands above every view: the tabs, whose region it is, and how fresh its figures are.

import type { Html } from "../../../contracts/html";
import type { RegionalSummary } from "../../../contracts/regional";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { citiesText } from "../../../lib/domain/counts";
import { byName } from "../../../lib/domain/people";
import { buttonHtml, tabsHtml } from "../../../lib/screen/look/controls";
import { newDayHtml } from "../../../lib/screen/look/new-day";
import { emptyHtml, noticeHtml } from "../../../lib/screen/look/panels";
import { avatarHtml } from "../../../lib/screen/look/person";
import { monthStepperHtml, viewMoreHtml } from "../../../lib/screen/look/view-bar";
import { regionSize } from "../format";
import type { MonthStatus } from "../month/read";
import { loadingHtml } from "../month/view";
import { REGION_VIEWS, type RegionView, type Selection } from "../selection";

/** These two read and say for themselves whose cities they show. */
function readsByItself(view: RegionView): boolean {
  return view === "operations" || view === "inventory";
}

/**
 * The tabs follow `views` in order, so a view left out of that list gets no tab even when it is
 * the selected one.
 */
export function barHtml({ view, month }: Selection, views: readonly RegionView[], thisMonth: string): Html {
  const choices = views.map((value) => ({ value, label: REGION_VIEWS[value].label, icon: REGION_VIEWS[value].icon }));
  // An empty `month` stands for the current one, so the stepper then starts at its own latest
  // month. The two marks carry steps of -1 and 1 rather than target months: whoever handles the
  // click works out the new month.
  const stepper = monthStepperHtml({
    month: month || thisMonth,
    latest: thisMonth,
    previous: { "data-reg-month": -1 },
    next: { "data-reg-month": 1 },
  });
  // A condition that fails puts `false` into the template, which stands for no markup. Only
  // "operations" loses the stepper: "inventory" also reads for itself, yet it keeps the month
  // choice.
  return html`<div class="view-bar">
    <div class="view-bar-start">${tabsHtml({ label: "Разделы региона", mark: "data-reg-view", chosen: view, choices })}</div>
    ${["summary", "transfers", "team"].includes(view) && viewMoreHtml()}
    ${view !== "operations" && html`<div class="view-bar-end">${stepper}</div>`}
  </div>`;
}

/**
 * Gives `false` instead of empty markup, because `identityHtml` also tests the result to decide
 * whether the whole header folds.
 */
function personSwitchHtml({ regionalOptions, canSelectRegional, regional }: RegionalSummary): Html | false {
  if (!canSelectRegional || !regionalOptions.length) return false;
  // Both uids are compared as strings, so 7 and "7" select the same option. If none matched, the
  // browser would show the first option as chosen.
  return html`<label class="region-person folds"><span class="note">Смотреть как</span><select class="input" data-reg-person>${byName(
    regionalOptions,
    ({ displayName }) => displayName,
  ).map(
    ({ uid, displayName }) =>
      html`<option value="${uid}"${String(uid) === String(regional.uid) && html` selected`}>${displayName}</option>`,
  )}</select></label>`;
}

export function identityHtml({ view }: Selection, month: RegionalSummary | undefined, updated: string): Html {
  // Without a month there is no name to show; `noticeOf` fills the screen with the loading or
  // error panel meanwhile.
  if (!month || readsByItself(view)) return html``;
  const { displayName, fullName, avatar } = month.regional;
  const personSwitch = personSwitchHtml(month);
  // Whoever sees only their own region need not be told on a phone whose it is.
  return html`<header class="${classes("region-identity", !personSwitch && "folds")}">
    ${avatarHtml({ name: displayName || fullName || "Регион", photo: avatar })}
    <div class="region-name">
      <span class="note folds">Региональный штаб</span>
      <h2 class="title" data-i18n-skip>${displayName}</h2>
    </div>
    <p class="note folds">${dotted([citiesText(regionSize(month.regional)), "единые данные со Сводными и Дир", updated])}</p>
    ${personSwitch}
  </header>`;
}

function staleText({ message }: MonthStatus): Html {
  const text = "Свежие данные не получены. Показан последний успешный снимок";
  // The reason gets a span of its own within the sentence. With a message the text ends in a colon
  // and that message; without one it ends in a full stop.
  return message ? html`<span>${text}: <span>${message}</span></span>` : html`${text}.`;
}

/** How fresh the figures are; in place of them, that they load or why they did not. */
export function noticeOf(
  { view }: Selection,
  month: RegionalSummary | undefined,
  status: MonthStatus,
  newDay: string,
): Html {
  // The checks run from the gravest state to the mildest and the first match wins, so at most one
  // notice is shown: no month, stale month, failed sections, new day.
  if (readsByItself(view)) return html``;
  if (!month) {
    // Any state but "error" counts as loading while there is no month, so the retry button appears
    // only once a read has failed.
    if (status.state !== "error") return loadingHtml("Собираю регион", "Сводные, рабочие дни, переводы и команда");
    const action = buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-reg-retry": true } });
    const text = status.message;
    return html`<div class="panel">${emptyHtml({ icon: "cloud-off", title: "Регион не загрузился", text, action })}</div>`;
  }
  if (status.state === "stale") {
    return html`<div data-reg-transport-state="stale" role="status">${noticeHtml({ icon: "cloud-off", tone: "warn", text: staleText(status) })}</div>`;
  }
  // Counts sections, not failed requests: with three sections of which two are in "error", the
  // text says «(2)».
  const failed = Object.values(month.sectionState).filter(({ state }) => state === "error").length;
  // The new day is offered only when the month is neither stale nor partly failed. An empty
  // `newDay` leaves the markup empty.
  if (!failed) return html`${newDay && newDayHtml(newDay, "data-reg-new-day")}`;
  const text = `Часть данных недоступна (${failed}). Откройте раздел для подробностей.`;
  return html`<div data-reg-transport-state="degraded" role="status">${noticeHtml({ icon: "triangle-alert", tone: "warn", text })}</div>`;
}
