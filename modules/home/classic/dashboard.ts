// The classic blocks: the totals, what waits, and the cities.

import type { HomeDashboardCity, HomeDashboardReply } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { cityDot } from "../../../lib/domain/city";
import { citiesText } from "../../../lib/domain/counts";
import { globals } from "../../../lib/globals";
import { chipHtml } from "../../../lib/screen/look/controls";
import { heroCardsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { dayKindOf } from "../board/view";
import type { Home, Part } from "../context";
import { ownDayHtml, withoutPlanText } from "../format";
import { CITY_STATUS, money } from "./rows";

/** A city without a verdict comes last. */
const STATUS_ORDER = ["atrisk", "behind", "ontrack", null];

/**
 * At most one decimal, with the Russian comma: 87.46 becomes "87,5 %".
 */
const formatPct = (value: number) => `${value.toLocaleString("ru-RU", { maximumFractionDigits: 1 })} %`;
/**
 * Exactly zero gets no tone, so an empty day is coloured neither as a gain nor as a loss.
 */
const netTone = (net: number): Tone | undefined => (net > 0 ? "good" : net < 0 ? "bad" : undefined);
/**
 * A city with exits but no money yet already counts as collecting. The card's chip and the line
 * above the grid share this test, so they agree on who is silent.
 */
const isCollecting = ({ revenue, exits }: HomeDashboardCity) => revenue > 0 || exits > 0;

/**
 * Without a plan the bar is empty and muted whatever percent came with it. Otherwise 90 and up is
 * good, 60 to 89 a warning and less is bad; My Day's tiles use stricter steps, 100 and 70.
 */
function planBarHtml(plan: number, percent: number): Html {
  const tone = percent >= 90 ? "good" : percent >= 60 ? "warn" : "bad";
  return meterHtml({ value: plan ? percent : 0, of: 100, tone: plan ? tone : "muted" });
}

function totalsHtml(reply: HomeDashboardReply, isOver: boolean): Html {
  const { totals, cities, currencyBuckets, mixedCurrency, currencyCode } = reply;
  const { plan, percentToPlan, citiesAtRisk } = totals;
  // Sums of different currencies cannot be added, so a mixed reply lists one amount per currency
  // bucket instead of the total.
  const figure = (name: "revenue" | "net") =>
    mixedCurrency
      ? dotted(Object.values(currencyBuckets).map((bucket) => money(bucket[name], bucket.currencyCode)))
      : money(totals[name], currencyCode);
  const planned = [
    `${formatPct(percentToPlan)} от плана`,
    money(plan, currencyCode),
    withoutPlanText(cities, currencyCode),
  ];
  // The filter removes falsy entries, so the remark about cities without a plan leaves no stray
  // separator when it is empty.
  const planNote = plan ? dotted(planned.filter(Boolean)) : "план не задан";
  // With mixed currencies the first card loses both its plan bar and the plan's note, since there
  // is no single sum to measure against a plan. The risk card changes icon, tone and note together
  // on whether its count is zero.
  return heroCardsHtml([
    {
      caption: isOver ? "Оборот за день" : "Оборот сегодня",
      icon: "banknote",
      tone: "info",
      figure: figure("revenue"),
      body: !mixedCurrency && planBarHtml(plan, percentToPlan),
      note: mixedCurrency ? "валюты показаны раздельно" : planNote,
    },
    {
      caption: isOver ? "Чистая за день" : "Чистая сегодня",
      icon: "wallet",
      tone: netTone(totals.net),
      figure: figure("net"),
      note: mixedCurrency ? "по валютам городов" : "Сбор − Расход − ЗП фото − ЗП стаж",
    },
    {
      caption: "Города в риске",
      icon: citiesAtRisk ? "triangle-alert" : "shield-check",
      tone: citiesAtRisk ? "bad" : "good",
      figure: citiesAtRisk,
      note: citiesAtRisk ? "требуют внимания" : "все в графике",
    },
  ]);
}

function attentionHtml({ attention, totals }: HomeDashboardReply): Html {
  // Whoever cannot approve still sees the approvals count, but the card leads to finance. The risk
  // card counts the listed cities and falls back on the total when the list is empty.
  const cards = [
    {
      key: "approvals",
      route: globals.canApprove() ? "approvals" : "finance",
      icon: "badge-check",
      label: "Ждут одобрения",
      tone: "warn",
      count: attention.pendingApprovals,
    },
    {
      key: "shifts",
      route: "shifts",
      icon: "calendar-clock",
      label: "Открытых смен",
      tone: "warn",
      count: attention.openShifts,
    },
    { key: "leads", route: "leads", icon: "user-plus", label: "Новых лидов", tone: "info", count: attention.newLeads },
    {
      key: "risk",
      route: "summary",
      icon: "triangle-alert",
      label: "Города в риске",
      tone: "bad",
      count: attention.citiesAtRisk.length || totals.citiesAtRisk,
    },
  ] as const;
  // The route is carried in data-route-to, which clicks.ts turns into navigation. A zero count
  // passes false as the tone, so its icon stays uncoloured.
  return html`${cards.map(
    (card) => html`<button class="card home-attn" type="button" data-attn="${card.key}" data-route-to="${card.route}">
      ${icon(card.icon, toneClass(card.count > 0 && card.tone))}<strong class="figure">${card.count}</strong><span>${card.label}</span>${icon("chevron-right", "tone-muted")}
    </button>`,
  )}`;
}

function dashboardCityCard(row: HomeDashboardCity, date: string): Html {
  const { city, status, plan, percentToPlan, netToday, pendingApprovals, newLeads, currencyCode } = row;
  // A city without a status gets neither the verdict chip nor the status class on its card; the
  // chip for collecting or silent is drawn regardless.
  const verdict = status && CITY_STATUS[status];
  const isLive = isCollecting(row);
  return html`<button class="${classes("card home-city", status && `status-${status}`, !isLive && "is-silent")}" type="button" data-record data-key="${city}" data-city-go="${city}">
    <span class="home-city-head">${cityDot(city)}<b>${row.title || city}</b></span>
    <span class="home-chips">${isLive ? chipHtml("собирает", "muted", "radio") : chipHtml("молчит", "muted", "moon")}${verdict && chipHtml(verdict.label, verdict.tone, verdict.icon)}</span>
    <strong class="figure">${money(row.revenue, currencyCode)}</strong>
    <span class="note">${plan ? `${formatPct(percentToPlan)} · план ${money(plan, currencyCode)}` : "план не задан"}</span>${ownDayHtml(row, date)}
    ${planBarHtml(plan, percentToPlan)}
    <span class="msum-row"><span>Выходы</span><b>${row.exits}</b></span>
    <span class="msum-row"><span>Чистая</span><b class="${toneClass(netTone(netToday))}">${money(netToday, currencyCode)}</b></span>
    ${
      pendingApprovals + newLeads > 0 &&
      html`<span class="home-chips" data-key="waiting">
        ${pendingApprovals > 0 && html`<span title="Ждут одобрения">${chipHtml(pendingApprovals, "warn", "badge-check")}</span>`}
        ${newLeads > 0 && html`<span title="Новых лидов">${chipHtml(newLeads, "info", "user-plus")}</span>`}
      </span>`
    }
  </button>`;
}

/**
 * Example: five cities, three of them collecting and one at risk, give "3 собир.", "2 молчат" and
 * "1 в риске". The groups overlap, as a city at risk is also counted as collecting or silent, so
 * the numbers need not add up to five.
 */
function citiesMetaHtml(cities: readonly HomeDashboardCity[]): Html {
  const active = cities.filter(isCollecting).length;
  const [silent, risk] = [cities.length - active, cities.filter(({ status }) => status === "atrisk").length];
  const parts = [
    citiesText(cities.length),
    `${active} собир.`,
    silent > 0 && `${silent} молчат`,
    risk > 0 && `${risk} в риске`,
  ];
  // An empty fragment, not a count of zero, so that patching also clears text left from an earlier
  // reply.
  return cities.length ? dotted(parts.filter(Boolean)) : html``;
}

/** Takings are compared only within one currency. */
function sortedCities({ cities, currencies }: HomeDashboardReply): HomeDashboardCity[] {
  // Each comparison decides only when the ones before it give 0. A city that is behind has index 1
  // and so precedes one on track, index 2, even with smaller takings; null sits at index 3, the
  // last. Currency comes before revenue, which keeps amounts of different currencies from being
  // compared. The copy protects the reply's order.
  return [...cities].sort(
    (first, second) =>
      STATUS_ORDER.indexOf(first.status) - STATUS_ORDER.indexOf(second.status) ||
      currencies.indexOf(first.currencyCode) - currencies.indexOf(second.currencyCode) ||
      second.revenue - first.revenue,
  );
}

export function createDashboardBlocks({ host, dashboard, date }: Home): Part {
  const elements = findElements({
    homeDashboard: "element",
    homeTotals: "element",
    homeAttention: "element",
    homeCitiesMeta: "element",
    homeCitiesGrid: "element",
    homeCitiesEmpty: "element",
  });
  /** An administrator has the live board instead, until they ask for the day by hand. */
  let isWanted = false;

  function renderDashboard(): void {
    // Until the blocks are wanted, data that has already been loaded is treated as absent, and the
    // whole section stays hidden.
    const reply = isWanted ? dashboard.data : undefined;
    elements.homeDashboard.toggleAttribute("hidden", !reply);
    if (!reply) return;
    // Only another date counts as over: after midnight, while the business day still runs, the
    // wording remains that of today.
    patch(elements.homeTotals, totalsHtml(reply, dayKindOf(date(), host.city) === "other"));
    patch(elements.homeAttention, attentionHtml(reply));
    patch(elements.homeCitiesMeta, citiesMetaHtml(reply.cities));
    patch(elements.homeCitiesGrid, html`${sortedCities(reply).map((row) => dashboardCityCard(row, reply.date))}`);
    elements.homeCitiesEmpty.toggleAttribute("hidden", reply.cities.length > 0);
  }

  return {
    presentation: "classic",
    // Decided anew at each opening, so an administrator who had brought up the day's blocks starts
    // without them next time. With no profile the blocks are wanted.
    open() {
      isWanted = !host.state.profile?.is_admin;
    },
    paint: renderDashboard,
    // The flag has to be raised before drawing; otherwise an administrator's loaded day would stay
    // hidden.
    dashboardLoaded() {
      isWanted = true;
      renderDashboard();
    },
  };
}
