// My Day of a regional manager and of a city's lead.

import type { MyDayAlert, MyDayChecklist, MyDayCity, MyDayReply, MyDayTeamRow } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { cityDot } from "../../../lib/domain/city";
import { citiesText } from "../../../lib/domain/counts";
import { formatShortDate } from "../../../lib/domain/dates";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { type Panel, panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { pluralize } from "../../../lib/text";
import { alertIconHtml } from "../alert-icons";
import { ownDayHtml, withoutPlanText } from "../format";
import { CITY_STATUS, calmHtml, countedHtml, money, type Row, rowHtml, subheadHtml } from "./rows";

/**
 * Caps the rows only. A manager ranked twelfth may have no row, yet still finds the place in the
 * heading, which uses myRank.
 */
const MANAGERS_SHOWN = 8;

/**
 * Keyed like the checklist itself. The route goes into data-myday-go, by which clicks.ts enters
 * the row's city.
 */
const MYDAY_CHECK_META = {
  openDays: { label: "День не закрыт", icon: "calendar-clock", route: "today" },
  leadsCallback: { label: "Перезвонить лидам", icon: "phone", route: "leads" },
  interviewsSoon: { label: "Собеседование", icon: "user-search", route: "interviews" },
  shiftsUncalled: { label: "Смены не обзвонены", icon: "calendar-days", route: "shifts" },
} as const;

/**
 * Each act must also be a key of quickActions in clicks.ts, or its button does nothing.
 */
const ACTIONS = [
  { act: "exit", label: "Выход", icon: "plus" },
  { act: "expense", label: "Расход", icon: "wallet" },
  { act: "ad", label: "Расход Ад", icon: "megaphone" },
  { act: "interview", label: "Собес", icon: "user-search" },
  { act: "lead", label: "Лид", icon: "user-plus" },
] as const;

/**
 * Given the rounded percent, so 99.6 arrives as 100 and is good; 70 to 99 warns and less is bad.
 */
const planTone = (percent: number): Tone => (percent >= 100 ? "good" : percent >= 70 ? "warn" : "bad");
/**
 * The caller's panel is spread last and so overrides the defaults, as actionsHtml does with
 * isFlush. Passing marks would replace the id.
 */
const cardHtml = (id: string, panel: Panel) => panelHtml({ isFlush: true, marks: { id }, ...panel });

function snapshotHtml({ snapshot, cities, currencyCode, view }: MyDayReply, isOver: boolean): Html {
  const { planToday, netToday, toShipCities } = snapshot;
  const isRegional = view === "regional";
  const percent = Math.round(snapshot.percentToPlan);
  // The last entry may be empty; the filter below drops it before the parts are joined.
  const planned = [`план ${money(planToday, currencyCode)}`, `${percent}%`, withoutPlanText(cities, currencyCode)];
  // Built for both views but placed in the strip only for a regional manager. Zero counts as good
  // here, unlike on the dashboard, where it has no tone.
  const net: Tile = {
    caption: isOver ? "Чистая за день" : "Чистая сегодня",
    icon: "wallet",
    tone: netToday < 0 ? "bad" : "good",
    figure: countedHtml(netToday, currencyCode),
  };
  return html`<div id="myDaySnapshot">${stripHtml([
    {
      caption: isOver ? "Сбор за день" : "Сбор сегодня",
      icon: "banknote",
      size: "hero",
      tone: planToday ? planTone(percent) : undefined,
      figure: countedHtml(snapshot.collectedToday, currencyCode),
      note: planToday ? dotted(planned.filter(Boolean)) : "план не задан",
    },
    { caption: "Выходов", icon: "users", figure: countedHtml(snapshot.exitsToday) },
    ...(isRegional ? [net] : []),
    {
      caption: "К отправке",
      icon: "send",
      tone: "teal",
      figure: countedHtml(snapshot.toShipTotal, currencyCode),
      note: isRegional && toShipCities > 0 && citiesText(toShipCities),
    },
  ])}</div>`;
}

/** Without the server's verdict the percent has no colour: every city is far from its plan in the morning. */
function cityHtml(row: MyDayCity, date: string): Html {
  // Defaults are evaluated from left to right, so toShip has to be unpacked before leftToShip can
  // fall back on it. The fallback applies to undefined alone: with toShip at 40 000 and leftToShip
  // at 0, nothing is left and the shipment note is omitted.
  const { city, title, status, percentToPlan, revenue, plan, toShip, leftToShip = toShip ?? 0, currencyCode } = row;
  const notes = [plan ? `план ${money(plan, currencyCode)}` : "план не задан"];
  if (leftToShip) notes.push(`к отправке ${money(leftToShip, currencyCode)}`);
  return html`<button class="card home-city ${status && `status-${status}`}" type="button" data-myday-city-go="${city}">
    <span class="home-city-head">${cityDot(city)}<b>${title || city}</b>${plan > 0 && chipHtml(`${Math.round(percentToPlan)}%`, status ? CITY_STATUS[status].tone : "muted")}</span>
    <strong class="figure">${money(revenue, currencyCode)}</strong><span class="note">${dotted(notes)}</span>${ownDayHtml(row, date)}
  </button>`;
}

/**
 * Drawn only for a regional manager who has cities; the check is in myDayCardsHtml, so an empty
 * list here would still give a heading.
 */
function citiesHtml({ cities, date }: MyDayReply, isOver: boolean): Html {
  return html`<section id="myDayCities" class="stack">
    <header class="home-heading"><h3>${isOver ? "Мои города за день" : "Мои города сегодня"}</h3><span class="note">${citiesText(cities.length)}</span></header>
    <div class="home-cards">${cities.map((row) => cityHtml(row, date))}</div>
  </section>`;
}

/**
 * A list absent from the reply counts as empty, so the checklist can come with any of its four
 * parts missing.
 */
function checklistHtml({
  openDays = [],
  leadsCallback = [],
  interviewsSoon = [],
  shiftsUncalled = [],
}: Partial<MyDayChecklist>): Html {
  // Gives the four kinds of row their common shape. What the caller passes in own is spread last,
  // so it can replace the note or the title, as the interviews do to show a name and a time.
  function row(
    kind: keyof MyDayChecklist,
    item: { city: string; title: string; date?: string },
    own: Partial<Row>,
  ): Row {
    const { label, icon: lead, route } = MYDAY_CHECK_META[kind];
    // The date is used by clicks.ts only on the "today" route, which of the four kinds is that of
    // the unclosed days.
    const press = { "data-myday-go": route, "data-myday-city": item.city, "data-myday-date": item.date };
    return { lead, tone: "warn", title: item.title || item.city, note: label, press, ...own };
  }
  // The order of the kinds is fixed here, unclosed days first, and inside a kind the reply's order
  // is kept. A day with zero revenue shows no figure, while a negative one still does. An
  // interview not marked "tomorrow" reads as today.
  const rows = [
    ...openDays.map((day) =>
      row("openDays", day, {
        note: dotted([MYDAY_CHECK_META.openDays.label, formatShortDate(day.date)]),
        figure: day.revenue !== 0 && money(day.revenue, day.currencyCode),
      }),
    ),
    ...leadsCallback.map((item) =>
      row("leadsCallback", item, { figure: `${item.count} ${pluralize(item.count, "лид", "лида", "лидов")}` }),
    ),
    ...interviewsSoon.map((item) =>
      row("interviewsSoon", item, {
        title: typed(item.name || item.title),
        note: dotted([item.title, html`<span>${item.when === "tomorrow" ? "завтра" : "сегодня"}</span> ${item.time}`]),
      }),
    ),
    ...shiftsUncalled.map((item) =>
      row("shiftsUncalled", item, {
        figure: `${item.openSlots} ${pluralize(item.openSlots, "слот", "слота", "слотов")}`,
      }),
    ),
  ];
  const body = rows.length ? rows.map(rowHtml) : calmHtml("Всё закрыто — ничего не забыто");
  return cardHtml("myDayChecklist", {
    title: "Ничего не забыть",
    icon: "list-checks",
    note: rows.length > 0 && rows.length,
    body,
  });
}

/**
 * Shared with cockpit.ts, which adds a press of its own to make the row clickable; in fireHtml the
 * row leads nowhere. Every level other than "bad" is drawn as a warning, and the reason is joined
 * to the text only when there is one.
 */
export function alertRow({ kind, level, title, city, text, reason }: MyDayAlert): Row {
  const lead = alertIconHtml(kind, level === "bad" ? "tone-bad" : "tone-warn");
  return { lead, title: title || city || "Внимание", note: dotted(reason ? [text, reason] : [text]) };
}

function fireHtml(alerts: readonly MyDayAlert[]): Html {
  // Alerts stay in the reply's order here, whereas the cockpit puts the bad ones first.
  const body = alerts.length ? alerts.map(alertRow).map(rowHtml) : calmHtml("Спокойно, ничего не горит");
  return cardHtml("myDayFire", { title: "Где горит", icon: "flame", note: alerts.length > 0 && alerts.length, body });
}

function approvalsHtml({ approvals: { count, total, items }, currencyCode }: MyDayReply): HtmlValue {
  // Written as a negated comparison so that a count of undefined is turned away too; count <= 0
  // would let it through.
  if (!(count > 0)) return false;
  const press = { "data-myday-go": "approvals" };
  // Each expense is shown in its own currency, the sum in the header in that of the reply. The
  // rows and the button below share one press, so all of them open the approvals page.
  const body = items.map(({ title, city, kind, comment, date, amount, currencyCode: own }) =>
    rowHtml({
      title: title || city || kind || "Расход",
      note: dotted([comment ? typed(comment) : kind, formatShortDate(date)].filter(Boolean)),
      figure: money(amount, own),
      press,
    }),
  );
  const foot = buttonHtml({ label: "Все одобрения", kind: "quiet", isSmall: true, marks: press });
  return cardHtml("myDayApprovals", {
    title: "Очередь одобрений",
    icon: "badge-check",
    note: `${count} · ${money(total, currencyCode)}`,
    body,
    foot,
  });
}

function teamHtml({ team: { onShiftToday, top = [], lagging = [] } }: MyDayReply, isOver: boolean): Html {
  // Returns false when the list is empty, so no heading stands over nothing, and the check on
  // sections below can tell whether anyone is there at all.
  function sectionHtml(heading: string, lead: string, tone: Tone, people: readonly MyDayTeamRow[]): HtmlValue {
    // A missing employee id becomes an empty string; openEmployee in clicks.ts then opens the
    // city's team instead of the person's analytics.
    const rows = people.map(({ employee, employee_id, city, revenue, exits, avgPerExit, currencyCode }) =>
      rowHtml({
        lead,
        tone,
        title: employee ? typed(employee) : "Сотрудник",
        note: `${exits} вых · ${money(avgPerExit, currencyCode)}/вых`,
        figure: money(revenue, currencyCode),
        press: { "data-myday-emp": employee_id ?? "", "data-myday-city": city },
      }),
    );
    return rows.length > 0 && [subheadHtml(heading), rows];
  }
  const sections = [
    sectionHtml("Топ", "trending-up", "good", top),
    sectionHtml("Проседают", "trending-down", "warn", lagging),
  ];
  // The calm text needs both lists to be empty. With one filled, the other is simply skipped.
  const body = sections.some(Boolean)
    ? sections
    : calmHtml(isOver ? "Выходов не было" : "Сегодня выходов ещё нет", "users");
  return cardHtml("myDayTeam", {
    title: isOver ? "Моя команда за день" : "Моя команда сегодня",
    icon: "users",
    note: onShiftToday > 0 && `на выходах: ${onShiftToday}`,
    body,
  });
}

/** Another manager's cities are counted, never named. */
function placesHtml({ leaderboard: { regionals = [], myRank }, currencyCode }: MyDayReply, isRegional: boolean): Html {
  const ranked = isRegional ? `Моё место среди регионалов · #${myRank}` : `Моё место среди руководителей · #${myRank}`;
  // Without a rank the heading drops the place number, so "#undefined" or "#0" is never printed.
  const heading = myRank ? ranked : isRegional ? "Среди регионалов" : "Среди руководителей";
  // Takes the first eight as they come, without sorting, so the order is the reply's. The user's
  // own row shows exits; another's shows the number of cities, or exits if that number is missing
  // or zero.
  const rows = regionals.slice(0, MANAGERS_SHOWN).map(({ rank, name, isMe, citiesCount, exits, revenue }) =>
    rowHtml({
      lead: rank,
      title: html`<span>${name ? typed(name) : "Руководитель"}</span> ${isMe && chipHtml("ты", "info")}`,
      note: isMe || !citiesCount ? `${exits} вых` : citiesText(citiesCount),
      figure: money(revenue, currencyCode),
      isOwn: isMe,
    }),
  );
  const body = rows.length ? [subheadHtml(heading), rows] : calmHtml("Данных пока нет", "trophy");
  return cardHtml("myDayLeaders", { title: "Места", icon: "trophy", body });
}

function actionsHtml(): Html {
  const buttons = ACTIONS.map(({ act, label, icon }) => buttonHtml({ label, icon, marks: { "data-myday-act": act } }));
  // The buttons need the panel's padding, hence the one card here that turns isFlush off.
  return cardHtml("myDayActions", {
    title: "Быстрые действия",
    icon: "zap",
    isFlush: false,
    body: html`<div class="myday-actions">${buttons}</div>`,
  });
}

/**
 * Puts the strip of figures first, then a regional manager's cities, then the grid of cards. The
 * approvals card may be false when nothing waits, and is handed to the grid as such.
 */
export function myDayCardsHtml(reply: MyDayReply, isOver: boolean): Html {
  const isRegional = reply.view === "regional";
  const cards = [
    checklistHtml(reply.checklist),
    fireHtml(reply.alerts),
    approvalsHtml(reply),
    teamHtml(reply, isOver),
    placesHtml(reply, isRegional),
    actionsHtml(),
  ];
  return html`${snapshotHtml(reply, isOver)}${isRegional && reply.cities.length > 0 && citiesHtml(reply, isOver)}
    <div class="myday-grid">${panelGridHtml(cards)}</div>`;
}
