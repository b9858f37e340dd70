/*
 * Draws one person of a city's day, whether planned in the roster or present outside the plan. The
 * two contract types are first brought to one Person shape by planned and unplanned, and from
 * there personHtml draws both in the same way. What differs between them is settled in that
 * conversion: the status, the tag, the target, and whether there is a fact to show. The currency
 * is passed along beside the person, because amounts are formatted both in the conversion and in
 * the drawing.
 */
import type { DayPlanRosterRow, DayPlanUnplannedExit } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { pluralChecks } from "../../../lib/domain/checks";
import { CODE_TO_LEVEL } from "../../../lib/domain/levels";
import { planPercent } from "../../../lib/domain/plan-percent";
import { chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { levelHtml } from "../../../lib/screen/look/person";
import { formatCount, money } from "../format";

/**
 * Labels by status code. A code not listed here is shown as unknown, but still reaches the class
 * name of the row.
 */
const STATUSES: Readonly<Record<string, string>> = {
  started: "Работает",
  finished: "Завершил",
  not_started: "Ожидается",
  cancelled: "Отменён",
  replaced: "Заменён",
  no_show: "Не вышел",
};

const STATUS_ICONS: Readonly<Record<string, string>> = { started: "radio", finished: "circle-check" };
/**
 * Statuses that stay true even for a day that has not begun: a person cancelled for tomorrow must
 * not be shown as scheduled.
 */
const MISSING: readonly string[] = ["cancelled", "replaced", "no_show"];

/**
 * The common shape of both kinds of people. Amounts are null when unknown, and 0 is a real value.
 */
interface Person {
  id: string;
  employeeId: string;
  name: string;
  level: string;
  status: { code: string; label: string };
  /** «ПД» or «Вне плана». */
  tag: string;
  isUnplanned: boolean;
  time: string;
  place: string;
  note: string;
  /**
   * Kept as a number for the percentage, beside the ready text, because the text may be words and
   * not a sum.
   */
  target: number | null;
  targetText: string;
  /** Nothing: the day has not begun, so there is nothing to say of it. */
  fact?: { isMatched: boolean; takings: number | null; checks: number | null; hasSeveralExits: boolean };
}

function hoursText(from: string, until: string): string {
  // Without a start the end is dropped too. With a start of 10:00 and no end the result is
  // "10:00–…".
  return from ? `${from}–${until || "…"}` : "Время не указано";
}

function planned(row: DayPlanRosterRow, currency: string, isFuture: boolean): Person {
  const { person, actual, automaticStatus, targets } = row;
  const { code } = automaticStatus;
  // For a future day every status outside MISSING is replaced by "Запланирован", whatever code the
  // server sent.
  const isWaiting = isFuture && !MISSING.includes(code);
  // Both codes mean that work records were found for this person; an aggregate covers several
  // exits. For any other code the takings and checks stay null even if the row carries numbers, so
  // unlinked sums are not credited to anyone.
  const isMatched = actual.matchStatus === "linked" || actual.matchStatus === "aggregate";
  return {
    id: row.id,
    employeeId: person.employeeId || row.id,
    name: person.name,
    level: person.levelCode,
    status: isWaiting
      ? { code: "not_started", label: "Запланирован" }
      : { code, label: STATUSES[code] ?? "Статус неизвестен" },
    tag: row.roleKind === "pd" ? "ПД" : "",
    isUnplanned: false,
    time: hoursText(row.plannedStartLocal, row.plannedEndLocal),
    place: row.locationName,
    note: row.note,
    target: targets.minimumMinor ?? null,
    targetText: money(targets.minimumMinor, currency),
    fact: isFuture
      ? undefined
      : {
          isMatched,
          takings: isMatched ? (actual.revenueMinor ?? null) : null,
          checks: isMatched ? (actual.checksCount ?? null) : null,
          hasSeveralExits: actual.matchStatus === "aggregate",
        },
  };
}

function unplanned(exit: DayPlanUnplannedExit): Person {
  const { code } = exit.automaticStatus;
  // An aggregate has no single start and end, so the time gives way to a phrase and the hours are
  // not read.
  const hasSeveralExits = exit.matchStatus === "aggregate";
  // The two ids stand in for each other when one is empty. There is no target, so no percentage is
  // drawn, and isMatched is true because the exit itself is the record of work.
  return {
    id: exit.id || exit.employeeId,
    employeeId: exit.employeeId || exit.id,
    name: exit.name,
    level: exit.levelCode,
    status: { code, label: STATUSES[code] ?? "Статус неизвестен" },
    tag: "Вне плана",
    isUnplanned: true,
    time: hasSeveralExits ? "Время не сведено · несколько выходов" : hoursText(exit.startTime, exit.endTime),
    place: exit.locationName,
    note: exit.note,
    target: null,
    targetText: "Вне плана",
    fact: { isMatched: true, takings: exit.revenueMinor ?? null, checks: exit.checksCount ?? null, hasSeveralExits },
  };
}

/** Folded. A comment of the plan also shows its first line. */
export function commentHtml(key: string, label: string, text: string, hasPreview = false): Html | false {
  // Text of nothing but spaces counts as no comment, and the caller's template then gets false.
  if (!text.trim()) return false;
  return html`<details class="network-note" data-key="${key}"><summary>${icon("message-square")}<span>${label}</span>${
    hasPreview && html`<span class="network-note-line">${typed(text)}</span>`
  }${icon("chevron-down", "fold-mark")}</summary><p>${typed(text)}</p></details>`;
}

function factHtml({ fact, target }: Person, currency: string): Html | false {
  if (!fact) return false;
  const { isMatched, takings, checks, hasSeveralExits } = fact;
  // A target of null or 0 gives no percentage, which also avoids dividing by zero. Takings of 0
  // are known and do get one.
  const percent = target && takings !== null ? planPercent(takings, target) : null;
  // Unknown takings have two meanings: the person is matched but the sum is missing, or no work
  // was matched at all.
  const collected = takings !== null ? money(takings, currency) : isMatched ? "Нет данных" : "Ещё не вышел";
  // The bar's accessible value is held within 0 to 100, while the text beside it shows the true
  // figure: at 125 percent the first says 100 and the second 125%.
  return html`<div class="network-person-fact"><span class="note">Собрано</span><b class="${classes(!isMatched && "is-unknown")}">${collected}</b>${
    checks !== null &&
    html`<span class="note"><span>${formatCount(checks)} ${pluralChecks(checks)}</span>${hasSeveralExits && html` · <span>несколько выходов</span>`}</span>`
  }</div>
  ${
    percent !== null &&
    html`<div class="network-person-goal" role="progressbar" aria-label="Выполнение личного плана" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${Math.min(100, Math.max(0, percent))}">${meterHtml({ value: takings ?? 0, of: target ?? 0, size: "thin", tone: percent >= 100 ? "good" : "info" })}<b>${percent}%</b></div>`
  }`;
}

function personHtml(person: Person, currency: string): Html {
  const { id, employeeId, name, level, status, tag, time, place, note, targetText, fact, isUnplanned } = person;
  // The code is put in upper case before the lookup, so "a" and "A" find the same entry. A code
  // with no entry gets the chip for an unknown level.
  const letter = CODE_TO_LEVEL[level.toUpperCase()];
  // The amount is left blank both when there is no fact and when the takings are unknown, so a
  // reader of the attribute does not take either for 0.
  const marks = { "data-plan-person": employeeId, "data-person-actual-minor": fact?.takings ?? "" };
  const badge = letter ? levelHtml(letter) : html`<span class="chip" data-level="unknown">Уровень не указан</span>`;
  return html`<li class="${classes("network-person", `is-${status.code}`, isUnplanned && "is-unplanned")}" data-record data-key="${id}"${marksHtml(marks)}>
    <div class="network-person-name"><span title="Уровень сотрудника">${badge}</span><b>${name ? typed(name) : "Имя не указано"}</b>
      ${chipHtml(status.label, status.code === "started" ? "good" : "muted", STATUS_ICONS[status.code] ?? "clock-3")}${tag && chipHtml(tag, isUnplanned ? "warn" : "info")}</div>
    <p class="note network-person-where"><span>${icon("clock-3")}${time}</span><span>${icon("map-pin")}${place ? typed(place) : "Точка не указана"}</span></p>
    <div class="network-person-sums"><div class="network-person-fact"><span class="note">Личный план</span><b>${targetText}</b></div>${factHtml(person, currency)}</div>
    ${commentHtml(`person:${id}`, "Комментарий", note)}
  </li>`;
}

export function plannedPersonHtml(row: DayPlanRosterRow, currency: string, isFuture: boolean): Html {
  return personHtml(planned(row, currency, isFuture), currency);
}

export function unplannedPersonHtml(exit: DayPlanUnplannedExit, currency: string): Html {
  return personHtml(unplanned(exit), currency);
}
