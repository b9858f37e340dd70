/*
 * Builds the tab with a photographer's own figures for a period: cards with the sums and below
 * them a row for each day. The period lives in the shared state as a month and a part of it. A
 * choice writes it there, repaints the bar and loads, and the address is formed from the state, so
 * the state has to change first. One reply fills both blocks, and days that are still open stand
 * among the closed ones without figures.
 */
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { PortalTab } from "../../../contracts/portal";
import type { PortalStatsReply } from "../../../contracts/portal-today";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { bindLook } from "../../../lib/screen/look/keyboard";
import { monthStepperHtml } from "../../../lib/screen/look/view-bar";
import { createRead } from "../../../lib/screen/read";
import { fmtRub, myUrl } from "../cabinet";
import { parseStats, showBlock } from "../figures";
import { otherPayParts, payPartsHtml, settlementHtml, withoutHtml } from "../pay";
import { portalDayLabel, portalRange } from "../periods";

/**
 * The values are stored as `portalDecade` and turned into dates by `portalRange`. The label of "3"
 * names the longest month: for June 2026 the range is 2026-06-21 to 2026-06-30.
 */
const PARTS = [
  { value: "1", label: "1–10" },
  { value: "2", label: "11–20" },
  { value: "3", label: "21–31" },
  { value: "month", label: "Месяц" },
  { value: "all", label: "Всё время" },
];

/**
 * Captions with the fields that hold their sums, used for the totals and for the single days
 * alike. The field also names the class of a day's column, as in `stats-revenue`, so renaming one
 * touches the styles. `as const` keeps the names literal, so that they can index the reply.
 */
const AMOUNTS = [
  ["Выручка", "revenue"],
  ["ЗП", "salary"],
  ["Бонус", "bonus"],
  ["К выплате", "payout"],
] as const;

function cardsHtml({ totals, settlement, openDates }: PortalStatsReply, month: string): Html {
  // The accent depends on `more`, which is passed for the payout alone. `is-owed` is added when
  // the settlement has something left; without a settlement it stays off.
  const card = (caption: string, value: string | number, more?: Html) =>
    html`<p class="${classes("card portal-card", more && "is-accent", more && Boolean(settlement?.left) && "is-owed")}">
      <span class="caption">${caption}</span><b class="portal-card-value">${value}</b>${more}
    </p>`;
  // «Всё время» comes without the payouts, and only says that they are in the sum.
  const paid = settlement
    ? settlementHtml(settlement, month)
    : html`<span class="note">вместе с уже выплаченным</span>`;
  const without = openDates.length > 0 && html`<span class="note">${withoutHtml(openDates)}</span>`;
  const payout = html`${without}${payPartsHtml(otherPayParts(totals))}${paid}`;
  // The exits are a count and go in as they are; the four sums are formatted as money.
  return html`${card("Выходы", totals.exits)}${AMOUNTS.map(([caption, key]) => card(caption, fmtRub(totals[key]), key === "payout" ? payout : undefined))}`;
}

/**
 * Gives false when there is nothing to name, so the day gets no empty line.
 */
function otherPayHtml({ bonuses, ...day }: PortalStatsReply["breakdown"][number]): Html | false {
  // A bonus that stands on the shift without a reason has its column already.
  const reasoned = bonuses.filter(({ reason }) => reason);
  // The bonuses are taken out of `day` above and handed over separately, so that the parts are
  // formed from those with a reason.
  const parts = otherPayParts(day, reasoned);
  return parts.length > 0 && html`<span class="stats-other">${payPartsHtml(parts)}</span>`;
}

/** Four longer sums have no room beside each other on a phone: «1 250 000 UZS». */
const ROOM_OF_FOUR = 8;

/**
 * The word in front of the date keeps the key apart from that of a closed row, should one date be
 * in both lists.
 */
function openDayHtml(date: string): Html {
  return html`<div class="stats-day" data-key="open ${date}">
    <p class="stats-date"><b>${portalDayLabel(date)}</b></p>
    <span class="note stats-other">День ещё открыт</span>
  </div>`;
}

function daysHtml({ breakdown, openDates }: PortalStatsReply): Html {
  // Both lists have to be empty: a period with nothing but an open day still shows that day.
  if (!breakdown.length && !openDates.length) return html`<p class="empty">За этот период закрытых смен нет.</p>`;
  // Measures the finished text, with its spaces and currency: «1 250 000 UZS» has 13 characters,
  // over the limit of 8. One such sum makes all closed days wide, so the rows keep the same
  // layout.
  const isWide = breakdown.some((day) => AMOUNTS.some(([, key]) => fmtRub(day[key]).length > ROOM_OF_FOUR));
  const rows = breakdown.map((day) => ({
    date: day.date,
    row: html`<div class="${classes("stats-day", isWide && "is-wide")}" data-key="${day.date}">
        <p class="stats-date"><b>${portalDayLabel(day.date)}</b><span class="note">${day.exits} вых.</span></p>
        ${AMOUNTS.map(([caption, key]) => html`<p class="stats-${key}"><span class="note">${caption}</span><span>${fmtRub(day[key])}</span></p>`)}
        ${otherPayHtml(day)}
      </div>`,
  }));
  const open = openDates.map((date) => ({ date, row: openDayHtml(date) }));
  // The sort is stable, so on the same date the row with figures stays before the open one.
  const inOrder = [...rows, ...open].sort((one, other) => one.date.localeCompare(other.date));
  return html`${inOrder.map(({ row }) => row)}`;
}

export function createStats(host: Host): PortalTab {
  const { state } = host;
  const { portalPeriodBar, portalStatsNotice, portalStatCards, portalDays } = findElements({
    portalPeriodBar: "element",
    portalStatsNotice: "element",
    portalStatCards: "element",
    portalDays: "element",
  });
  const stats = createRead(host, {
    // Called for each load, so it takes the period that is chosen at that moment.
    url: () => myUrl("/api/my/stats", { ...portalRange(state.portalMonth ?? "", state.portalDecade ?? "") }),
    parse: parseStats,
    // While a newly chosen period is on its way there is no data, and the blocks are emptied. The
    // sums of the old period would otherwise stand under the new choice.
    paint(data) {
      showBlock(portalStatCards, data && cardsHtml(data, state.portalMonth ?? ""));
      showBlock(portalDays, data && daysHtml(data));
    },
    notice: () => portalStatsNotice,
    failure: "Не удалось загрузить статистику",
  });

  // Goes by the state alone and needs no reply, so the bar shows a choice before its figures are
  // there.
  function paintPeriod(): void {
    const parts = segmentsHtml({
      label: "Период",
      mark: "data-decade",
      chosen: state.portalDecade ?? "",
      choices: PARTS,
    });
    patch(portalPeriodBar, html`${monthStepperHtml({ month: state.portalMonth ?? "" })}${parts}`);
  }

  // Opening the tab passes a visit with its signal; a choice within the tab passes none.
  function loadMyStats(visit?: { signal: AbortSignal }): Promise<boolean> {
    paintPeriod();
    return stats.load(visit);
  }

  // Overwrites just the fields it is given: a new part keeps the month.
  function choose(period: Pick<typeof state, "portalMonth" | "portalDecade">): Promise<boolean> {
    Object.assign(state, period);
    return loadMyStats();
  }

  /** «Всё время» is the same in every month. */
  function chooseMonth(portalMonth: string): Promise<boolean> {
    // From «Всё время», choosing May 2026 shows the whole month, 2026-05-01 to 2026-05-31. Another
    // part is kept: "3" in July stays "3" in June.
    return choose({ portalMonth, portalDecade: state.portalDecade === "all" ? "month" : state.portalDecade });
  }

  bindLook(portalPeriodBar, host.signal);
  bindActions(host, portalPeriodBar, {
    click: { month: chooseMonth, decade: (portalDecade) => choose({ portalDecade }) },
  });
  return {
    open: loadMyStats,
    refresh(context) {
      // The period may have gone on with the day.
      paintPeriod();
      return stats.refresh(context);
    },
  };
}
