/*
 * Turns a parsed workspace and the view state into the HTML of the recruiting screen, binding no
 * events and keeping nothing between calls. Control enters through contentHtml, which puts the
 * totals above a body picked by tab; the list tabs cut the records first, then peopleHtml pages
 * them and draws row by row. Buttons and tiles carry data-rco-* marks with a candidate key, city
 * code, day or page, and a click handler finds its target from those marks alone. Local times are
 * worked out while drawing, so the same arguments can give other text a minute later.
 */
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { cityWallClock, dayAndTime, formatShortDate } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { formatPhone } from "../../../lib/domain/phone";
import { boardHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { factsHtml, stripHtml, tileHtml } from "../../../lib/screen/look/figures";
import { pageOf } from "../../../lib/screen/look/pager";
import { emptyHtml, panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import { moreHtml } from "../interviews/buttons";
import { timeHtml } from "../interviews/pieces";
import { isOpen, ivbCountdown } from "../interviews/sets";
import {
  type Candidate,
  candidateRowHtml,
  keyOf,
  matchesQuery,
  nobodyHtml,
  reachLinksHtml,
  STATUSES,
} from "./candidate";
import { contactQueue, meetingsOn, type Workspace, type WorkspaceCity } from "./workspace";
import "./recruiting.css";

export interface View {
  /**
   * bodyHtml tests for "cities", "today" and "results"; any other value draws the searchable
   * candidate list.
   */
  tab: string;
  /** Empty for all. */
  city: string;
  cityQuery: string;
  candidateQuery: string;
  /**
   * "today" and "tomorrow" list meetings; any other value, such as "contacts", lists the leads to
   * call.
   */
  day: string;
  /**
   * Counted from one, as the pager buttons lock any page below 1.
   */
  page: number;
}

/**
 * Page two therefore begins with row 61.
 */
const PAGE_SIZE = 60;
const CALL_LABELS = { due: "Пора связаться", today: "Перезвонить сегодня", later: "Перезвонить" };

/** Somebody may come early. */
const EARLY_MINUTES = 60;

/**
 * The order matters: actionsHtml takes the first entry as the confirming step and the second as
 * the arrival. The statuses also serve as the list that a pressed mark is checked against before
 * it is sent.
 */
export const MARKS = [
  { status: "confirmed", label: "Подтвердить", icon: "check" },
  { status: "completed", label: "Пришёл", icon: "user-check" },
  { status: "no_show", label: "Не пришёл", icon: "user-x" },
] as const;

const messageHtml = (title: string) => emptyHtml({ icon: "map-pinned", title });

/** Never the device's own time: it would pass for the city's. */
function localTime(timezone: string): string {
  try {
    // An empty zone skips the return and ends in the same text as an unknown one.
    if (timezone) return cityWallClock(timezone).time;
  } catch {
    // The zone is one that this browser does not know.
  }
  return "Время недоступно";
}

function totalsHtml(cities: readonly WorkspaceCity[]): Html {
  // Without cities the figure is a dash, since a zero would read as a day without meetings.
  const total = (name: "interviewsToday" | "interviewsTomorrow") =>
    cities.length > 0 ? sumOf(cities, ({ stats }) => stats[name]) : "—";
  return stripHtml([
    {
      caption: "Встреч сегодня",
      icon: "calendar-clock",
      figure: total("interviewsToday"),
      note: "По выбранным городам",
      noteFolds: true,
    },
    {
      caption: "Встреч завтра",
      icon: "calendar",
      figure: total("interviewsTomorrow"),
      note: "Отменённые встречи не учитываются",
      noteFolds: true,
    },
  ]);
}

function cityCardHtml({ code, title, timezone, today, tomorrow, stats }: WorkspaceCity): Html {
  const action = (name: string) => ({ "data-rco-action": name, "data-city": code });
  // The scope travels in the tile's mark and becomes the chosen day of the work list when the tile
  // is pressed.
  const day = (scope: string, caption: string, date: string, figure: number) =>
    tileHtml({
      caption,
      figure,
      change: icon("arrow-up-right"),
      note: formatShortDate(date),
      press: { ...action("list"), "data-scope": scope },
    });
  return html`<article class="card stack rco-city" data-key="${code}" tabindex="-1"${rowName(title)}>
    <header>
      <div><p class="note">Найм команды</p><h3 class="title">${title}</h3></div>
      <div title="${timezone || "Часовой пояс недоступен"}"><p class="note">Местное время</p><time class="title">${localTime(timezone)}</time></div>
    </header>
    <div class="rco-days">
      ${day("today", "Сегодня", today, stats.interviewsToday)}${day("tomorrow", "Завтра", tomorrow, stats.interviewsTomorrow)}
    </div>
    <footer>
      ${buttonHtml({ label: "Записать кандидата", icon: "calendar-plus", marks: action("record") })}
      ${buttonHtml({ label: "+ Лид", marks: action("lead") })}
    </footer>
  </article>`;
}

function citiesHtml(workspace: Workspace | undefined, query: string): Html {
  // An empty needle is contained in every string, so no search keeps all cities. Title and code
  // are searched as one text: " SEV " becomes "sev" and finds the code "severogorsk".
  const needle = query.trim().toLocaleLowerCase("ru");
  const found = workspace?.cities.filter(({ title, code }) =>
    `${title} ${code}`.toLocaleLowerCase("ru").includes(needle),
  );
  // A workspace not yet loaded and a search without a match both fall through to a message.
  if (found?.length) return panelGridHtml(found.map(cityCardHtml));
  if (needle) return messageHtml("Город не найден. Измените поиск.");
  return messageHtml(workspace ? "Нет доступных городов." : "Города ещё не загружены.");
}

/** The next step stands in sight, and the rest under «Ещё». */
function actionsHtml(record: Candidate, zone: string): Html {
  const { kind, card } = record;
  // Shared by every button of the row: the key leads back to the record, and "open" is the action
  // unless a step replaces it.
  const marks = { "data-candidate": keyOf(record), "data-rco-action": "open" };
  if (kind === "lead") return buttonHtml({ label: "К лидам", isSmall: true, marks });
  const open = { label: "К собеседованиям", icon: "arrow-up-right", marks };
  // A cancelled meeting offers no marks, just the way to the list.
  if (card.status === "cancelled") return buttonHtml({ ...open, icon: undefined, isSmall: true });
  // The shared marks are spread first so that "mark" overrides "open". The status that the card
  // already has stays visible but locked.
  const steps = MARKS.map(({ status, ...look }) => ({
    ...look,
    marks: {
      ...marks,
      "data-rco-action": "mark",
      "data-status": status,
      "data-requires-write": true,
      disabled: status === card.status,
    },
  }));
  const [confirm, came] = steps;
  const minutes = ivbCountdown(card, zone);
  // There is no lower bound, so an open meeting that began 20 minutes ago (-20) is due as well.
  const isDue = isOpen(card) && minutes < EARLY_MINUTES;
  // A planned meeting 30 minutes ahead offers the confirmation first, a confirmed and still open
  // one at 30 offers the arrival, and a confirmed one at 90 falls back to opening the list. Once
  // the start has passed, a planned one is no longer offered for confirming first.
  const next = (card.status === "planned" && minutes > 0 ? confirm : isDue && came) || open;
  // Compared by identity: `next` is one of these very objects, so it drops out here. A copy would
  // show the same step twice.
  const rest = [...steps, open].filter((step) => step !== next);
  return html`${buttonHtml({ ...next, icon: undefined, isSmall: true })}${moreHtml(rest, {})}`;
}

function personRowHtml(record: Candidate, zone: string, byHour: boolean): Html {
  const { kind, card } = record;
  const { label, tone } = STATUSES[card.status];
  // In the list by hour the time leads the row, so the date and time are left out of the facts;
  // `what` is then false and is filtered away.
  const meeting = kind === "interview" && !byHour;
  const what = meeting
    ? html`<span>Собеседование</span> <b>${formatShortDate(card.scheduledDate)} ${card.time}</b>`
    : kind === "lead" && "Лид";
  // Only a lead with an agreed time gets the chip. A call that is neither due nor for today has no
  // `call` value and is labelled as "later".
  const callback =
    kind === "lead" &&
    card.callbackAt &&
    chipHtml(
      dotted([CALL_LABELS[record.call ?? "later"], dayAndTime(card.callbackAt)]),
      record.call === "due" ? "warn" : "muted",
      "phone-call",
    );
  // The negative tabindex lets a script focus the row without making it a stop for the Tab key.
  return candidateRowHtml(card, {
    key: keyOf(record),
    ...(byHour && kind === "interview" && { lead: timeHtml(card) }),
    facts: [
      dotted([formatPhone(card.phone), card.telegram, card.cityName || card.cityCode, what].filter(Boolean)),
      callback,
      record.isDuplicate &&
        html`<span class="tone-warn">Есть другие записи с этим телефоном. Проверьте кандидата перед записью.</span>`,
    ],
    cells: [chipHtml(label, tone), reachLinksHtml(card), actionsHtml(record, zone)],
    marks: { tabindex: -1 },
  });
}

/**
 * `records` is the list to show, while `all` serves just the message for an empty list.
 */
function peopleHtml(
  { records: all, cities }: Workspace,
  records: readonly Candidate[],
  { page: wanted, tab }: View,
  filters?: HtmlValue,
): Html {
  // Each row counts down in its own city's zone, as one list can mix cities. The empty string
  // stands in for a city without an entry.
  const zones = new Map(cities.map(({ code, timezone }) => [code, timezone]));
  const rowHtml = (record: Candidate) => personRowHtml(record, zones.get(record.card.cityCode) ?? "", tab === "today");
  // The buttons and the range count from the number that pageOf returns, not from the wanted page.
  // With 130 records, page 2 starts at 60 and holds 60 items, so the foot reads 61–120.
  const { items, number, pages, start, total } = pageOf(records, wanted, PAGE_SIZE);
  // A target outside the range locks the button: on page 1, «Назад» aims at page 0.
  const step = (label: string, page: number) =>
    buttonHtml({
      label,
      kind: "quiet",
      isSmall: true,
      marks: { "data-rco-page": page, disabled: page < 1 || page > pages },
    });
  return boardHtml({
    label: "Кандидаты",
    columns: "11.5rem 7rem 12rem",
    filters,
    rows: total > 0 ? items.map(rowHtml) : nobodyHtml(all),
    foot: html`<span role="status"><span>${`Всего: ${total}`}</span>${total > 0 && ` · ${start + 1}–${start + items.length}`}</span>
      <span class="push">${step("Назад", number - 1)}${step("Далее", number + 1)}</span>`,
  });
}

function worklistHtml(workspace: Workspace, view: View): Html {
  const { day } = view;
  // Built even while meetings are shown, because its length stands in the third choice's label.
  const queue = contactQueue(workspace);
  const days = segmentsHtml({
    label: "Рабочий список",
    mark: "data-rco-day",
    chosen: day,
    choices: [
      { value: "today", label: "Встречи сегодня" },
      { value: "tomorrow", label: "Встречи завтра" },
      { value: "contacts", label: `Связаться · ${queue.length}` },
    ],
  });
  return peopleHtml(workspace, day === "today" || day === "tomorrow" ? meetingsOn(workspace, day) : queue, view, days);
}

function resultsHtml({ cities }: Workspace): Html {
  // Each block bears its city's own date, as "today" can differ between zones.
  const blocks = cities.map(({ code, title, today, stats }) =>
    panelHtml({
      title,
      note: formatShortDate(today),
      marks: { "data-key": code },
      body: factsHtml([
        ["Новых лидов сегодня", stats.newLeadsToday],
        ["Встреч назначено на сегодня", stats.interviewsToday],
        ["Пришли из этих встреч", stats.completedToday],
      ]),
      foot: `Подтверждены: ${stats.confirmedToday} · Не пришли: ${stats.noShowToday}`,
    }),
  );
  return html`<p class="caption">По выбранным городам, за календарное сегодня каждого города. Новые лиды, назначенные на сегодня встречи и явка — разные записи, не когортная конверсия и не личные показатели рекрутера.</p>
    ${panelGridHtml(blocks)}`;
}

function bodyHtml(workspace: Workspace | undefined, view: View): Html {
  // Comes before the check for a missing workspace, since citiesHtml has its own messages for that
  // state and the rest need data.
  if (view.tab === "cities") return citiesHtml(workspace, view.cityQuery);
  if (!workspace) return messageHtml("Данные ещё не загружены. Обновите сводку.");
  if (view.tab === "today") return worklistHtml(workspace, view);
  if (view.tab === "results") return resultsHtml(workspace);
  const found = workspace.records.filter((record) => matchesQuery(record, view.candidateQuery));
  return peopleHtml(workspace, found, view);
}

/** `workspace` is already narrowed to the chosen city. */
export function contentHtml(workspace: Workspace | undefined, view: View): Html {
  return html`${totalsHtml(workspace?.cities ?? [])}${bodyHtml(workspace, view)}`;
}
