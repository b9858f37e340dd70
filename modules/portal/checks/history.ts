/*
 * Reads the person's log of checks and paints it as one overall figure above foldable days.
 * createRead asks the server, parseHistory turns the reply into rows, and the paint callback
 * builds all the markup from those rows and patches it into the page. Voided checks stay visible
 * but are left out of the sums and of the number of checks. The caller gets createRead's result
 * and decides when to load or refresh.
 */
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { PortalHistoryItem } from "../../../contracts/portal-checks";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { sumOf } from "../../../lib/domain/money";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import { fmtRub, myUrl } from "../cabinet";
import { portalDayLabel } from "../periods";
import { changeHtml, checksText } from "./list";
import { parseCorrection } from "./record";

type Items = readonly PortalHistoryItem[];

function parseHistory({ items }: Reply): Items {
  return asRecords(items).map((item) => ({
    date: asText(item.date),
    time: asText(item.time),
    amount: asNumber(item.amount),
    voided: Boolean(item.voided),
    deletionReason: asText(item.deletionReason),
    deletedBy: asText(item.deletedBy),
    movedTo: asText(item.movedTo),
    correction: parseCorrection(item.correction),
  }));
}

/**
 * Serves both the overall head and a day's head. Of 500 live, 300 voided and 200 voided but moved,
 * it shows one check, one deleted and a sum of 500.
 */
function figuresHtml(title: string, items: Items, days = ""): Html {
  const live = items.filter(({ voided }) => !voided);
  // A moved check lives on under somebody else, so it is not called deleted.
  const voidedCount = items.filter(({ voided, movedTo }) => voided && !movedTo).length;
  const counts = [checksText(live.length), days, voidedCount > 0 && `удалено ${voidedCount}`];
  return html`<p><b>${title}</b><span class="note">${counts.filter(Boolean).join(" · ")}</span></p>
    <b class="amount">${fmtRub(sumOf(live, ({ amount }) => amount))}</b>`;
}

function itemHtml(item: PortalHistoryItem): Html {
  return html`<li class="history-check${item.voided && " own-check-voided"}">
    <span class="check-time">${item.time}</span>${changeHtml(item)}<b>${fmtRub(item.amount)}</b>
  </li>`;
}

function dayHtml(date: string, items: Items): Html {
  return html`<details class="checks-day" data-record data-key="${date}">
    <summary class="history-head">${figuresHtml(portalDayLabel(date), items)}${icon("chevron-down", "fold-mark")}</summary>
    <ul>${items.map(itemHtml)}</ul>
  </details>`;
}

function checkHistoryHtml(items: Items): Html {
  if (!items.length) return html`<p class="check-empty">Пока нет чеков. Отписанные чеки будут копиться здесь.</p>`;
  // The dates are sorted as text, so newest first holds as long as they are written year first. A
  // day whose checks are all voided still counts as a day.
  const dates = [...new Set(items.map(({ date }) => date))].sort().reverse();
  const days = `${dates.length}\u00a0${pluralize(dates.length, "день", "дня", "дней")}`;
  const itemsOf = (date: string) => items.filter((item) => item.date === date);
  return html`<div class="history-head">${figuresHtml("Показано чеков", items, days)}</div>
    ${dates.map((date) => dayHtml(date, itemsOf(date)))}`;
}

export function createCheckHistory(host: Host) {
  const page = findElements({ checkHistoryNotice: "element", checkHistoryDays: "element" });
  return createRead(host, {
    url: () => myUrl("/api/my/checks-log"),
    parse: parseHistory,
    // Without items the place is left blank: the text about having no checks yet is for a log that
    // was read and is empty.
    paint: (items) => patch(page.checkHistoryDays, items ? checkHistoryHtml(items) : html``),
    notice: () => page.checkHistoryNotice,
    failure: "История чеков не загрузилась",
  });
}
