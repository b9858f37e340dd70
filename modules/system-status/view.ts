/*
 * Builds the markup of the pane's blocks from a parsed `Health`; putting it on the page is left to
 * the caller. Labels, icons and tones come from `STATES` and the other helpers in the wording, so
 * a state looks alike in the summary, the component rows and the cities. Buttons carry their id in
 * `data-system-` attributes, through which the click actions find the record. Blocks that could be
 * empty for two reasons look at the components first, to tell "nothing there" from "could not be
 * read".
 */
import type { Html } from "../../contracts/html";
import type { CityReadiness, RecentCheck, SystemHealthComponent } from "../../contracts/system-health";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { classes } from "../../lib/dom/marks";
import { cityTitleOrCode } from "../../lib/domain/city";
import { globals } from "../../lib/globals";
import { chipHtml } from "../../lib/screen/look/controls";
import { toneClass } from "../../lib/screen/look/tone";
import type { ReadStatus } from "../../lib/screen/read-notice";
import type { Health } from "./reply";
import { adviceOf, metricText, momentText, queueChip, STATES } from "./wording";

/**
 * `counts` is left out while a check is running, and its paragraph goes with it.
 */
function headHtml(iconName: string, tone: string, title: string, note: Html, counts?: Html): Html {
  return html`<div class="system-summary">
    <span class="${classes("system-orb", tone)}">${icon(iconName)}</span>
    <p><b class="title">${title}</b><span class="caption">${note}</span></p>
    ${counts && html`<p class="caption">${counts}</p>`}
  </div>`;
}

/** After a failed read the last verdict loses its colour: nobody has checked it since. */
export function summaryHtml(health: Health | undefined, { loading, failure }: ReadStatus): Html {
  // A load the user asked for hides the last verdict even if there is one; a quiet reload leaves
  // it in place.
  if (loading && loading !== "quiet") {
    const note = html`Читаем только технические сигналы`;
    return headHtml("loader-circle", "is-running", "Проверяем контуры", note);
  }
  // Before the first successful read there is no verdict, so nothing is drawn.
  if (!health) return html``;
  const { label, icon: name, tone } = STATES[health.overall];
  // Everything that is not "ok" counts as open, "degraded" and "error" alike: one green component
  // out of three reads as 1/3 with 2 to check. With none open the second part is dropped.
  const green = health.components.filter(({ state }) => state === "ok").length;
  const open = health.components.length - green;
  return headHtml(
    name,
    failure ? toneClass("muted") : toneClass(tone),
    label,
    html`<span>Проверено ${momentText(health.generatedAt)}</span>`,
    html`<span>${green}/${health.components.length} контуров зелёные</span>${open > 0 && html` · <span>${open} проверить</span>`}`,
  );
}

/**
 * The server's own label wins over the general one if it is not empty, but the icon and the colour
 * follow `state`. Advice is added only to rows that are not "ok".
 */
function componentHtml(component: SystemHealthComponent): Html {
  const { id, title, detail, state, stateLabel } = component;
  const { label, icon: name, tone } = STATES[state];
  return html`<li data-record data-key="${id}" data-system-component="${id}" class="system-row">
    ${icon(name, toneClass(tone))}
    <div><b>${title}</b><p class="caption">${detail}</p></div>
    <div class="system-metric"><span class="caption">${metricText(component)}</span>${chipHtml(stateLabel || label, tone)}</div>
    ${state !== "ok" && html`<p class="system-advice"><b>Что проверить</b> <span>${adviceOf(component)}</span></p>`}
  </li>`;
}

export function componentsHtml(components: readonly SystemHealthComponent[]): Html {
  return html`<ul class="list system-list">${components.map(componentHtml)}</ul>`;
}

/** Empty counters of a queue that could not be read prove nothing. */
export function queueHtml({ deliveryQueue, components }: Health): Html {
  const { attention, retrying } = deliveryQueue;
  const isUnread = components.some(({ id, state }) => id === "delivery" && state === "error");
  // Both conditions are needed: counters above zero are shown even if the delivery component is in
  // error, and zeros are shown if it was read.
  if (isUnread && attention + retrying === 0) return html``;
  const { text, tone } = queueChip(deliveryQueue);
  return chipHtml(html`<span>${text}</span>`, tone);
}

/**
 * `money` is passed in because the currency depends on the cities the caller holds. `data-date` is
 * the business date and not `at`, so a click opens the day the check is booked on, even if it was
 * sent on another.
 */
function checkHtml(check: RecentCheck, money: (check: RecentCheck) => string): Html {
  const { id, city, employee_name: name, source, sourceLabel, businessDate, at } = check;
  return html`<button class="system-link" type="button" data-record data-key="${id}" data-system-check="${id}" data-city="${city}" data-date="${businessDate}">
    <span><b>${name ? typed(name) : "Без имени"}</b><span class="note"><span>${cityTitleOrCode(globals.state.cities, city)}</span> · <span>${sourceLabel || source || "CRM"}</span></span></span>
    <b class="amount">${money(check)}</b>
    <time class="caption" datetime="${at}">${momentText(at)}</time>
    ${icon("chevron-right")}
  </button>`;
}

/**
 * Checks that did arrive are shown whatever the state of "crm". Only an empty list needs the
 * distinction: with "crm" in error it says that the checks were not read, otherwise that there are
 * none yet.
 */
export function checksHtml({ recentChecks, components }: Health, money: (check: RecentCheck) => string): Html {
  if (recentChecks.length) return html`${recentChecks.map((check) => checkHtml(check, money))}`;
  const isUnread = components.some(({ id, state }) => id === "crm" && state === "error");
  return html`<p class="system-empty caption">${isUnread ? "Чеки не прочитаны" : "Чеков пока нет"}</p>`;
}

/**
 * `legacyVerified` outranks the stage, so such a city shows no stage name even if one is set. An
 * empty stage on another city means that the control is passed.
 */
function cityHtml({ code, title, state, legacyVerified, currentStage, readyStages, totalStages }: CityReadiness): Html {
  const stage = legacyVerified ? "проверен до конструктора" : currentStage || "контроль пройден";
  return html`<button class="system-link" type="button" data-record data-key="${code}" data-system-city="${code}">
    <span><b>${title || code}</b><span class="note">${stage}</span></span>
    ${icon(STATES[state].icon, toneClass(STATES[state].tone))}
    <span class="caption amount">${readyStages}/${totalStages}</span>
    ${icon("chevron-right")}
  </button>`;
}

export function citiesHtml({ cities }: Health): Html {
  return html`${cities.items.map(cityHtml)}`;
}

/**
 * Icon, tone and verdict hang on one flag. The parser sets it only for a literal `true`, so a
 * reply without the policy reads as an archive that needs checking.
 */
export function restoreHtml({ restorePolicy: { archiveVerified, coldStartNote } }: Health): Html {
  const name = archiveVerified ? "shield-check" : "shield-alert";
  const verdict = archiveVerified ? "Архив можно скачать и распаковать" : "Архив требует проверки";
  return html`<div class="panel system-restore">
    ${icon(name, toneClass(archiveVerified ? "good" : "warn"))}
    <div><b>${verdict}</b><p class="caption">${coldStartNote}</p></div>
  </div>`;
}
