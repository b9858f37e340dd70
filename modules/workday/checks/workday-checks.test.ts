/*
 * Tests which checks matchRow gives to each row, how old the last check is said to be, and what
 * the lines of checks and events read like. The matching cases go through match, which builds
 * totals and rows from short lists, has them indexed by indexChecks and reduces each answer to a
 * sum and a list of amounts. The written cases are rendered into an element and compared as plain
 * text, so they also show that a name containing tags stays text.
 */
import { describe, expect, test } from "vitest";
import type { CheckItem, DayChecksEvent, PhotographerChecksTotal } from "../../../contracts/checks";
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { blankRow } from "../../../lib/domain/workday-row";
import { indexChecks } from "./indexes";
import { checkLine, eventRow } from "./markup";
import { matchRow } from "./matching";
import { minutesSince, sinceBadge } from "./since";

const money = (amount: number) => `${amount} ₽`;

/**
 * A check that names neither an employee id nor a shift unless the test says so. The overrides
 * come last and can replace any field, the id included.
 */
function check(employeeName: string, amount: number, more: Partial<CheckItem> = {}): CheckItem {
  const blank = {
    employeeId: "",
    shiftId: "",
    time: "9:05",
    source: "",
    sourceLabel: "",
    deletedBy: "",
    deletionReason: "",
  };
  return { ...blank, id: `${employeeName} ${amount}`, employeeName, amount, voided: false, ...more };
}

/** The sums per photographer, as the server makes them. */
function totalsOf(items: CheckItem[], card: Partial<PhotographerChecksTotal>): PhotographerChecksTotal[] {
  const totals = new Map<string, PhotographerChecksTotal>();
  for (const { employeeId, employeeName: name, amount } of items.filter((item) => !item.voided)) {
    // Keyed by the id, or by the name where there is none. The card's fields go to every
    // photographer in the list, so a test with a card keeps to one photographer.
    const entry = totals.get(employeeId || name) ?? {
      name,
      employeeId,
      tgNick: "",
      cardName: "",
      count: 0,
      amount: 0,
      ...card,
    };
    totals.set(employeeId || name, { ...entry, count: entry.count + 1, amount: entry.amount + amount });
  }
  return [...totals.values()];
}

/** For each row its sum (null for none) and the amounts in its list of checks. */
function match(items: CheckItem[], shifts: Partial<WorkdayRow>[], card: Partial<PhotographerChecksTotal> = {}) {
  // Each row needs an id of its own, because the matching tells a row from its colleagues by it.
  const rows = shifts.map((shift, index) => ({ ...blankRow(`row ${index}`, ""), ...shift }));
  const snapshot = { items, byPhotographer: totalsOf(items, card), events: [], total: 0, count: 0, voidedCount: 0 };
  const day = { rows, ...indexChecks(snapshot) };
  return rows
    .map((row) => matchRow(day, row))
    .map(({ info, items }) => [info?.amount ?? null, items.map((item) => item.amount)]);
}

function shown(content: Html): HTMLElement {
  return Object.assign(document.createElement("div"), { innerHTML: content.markup });
}

/**
 * Runs of white space, no-break spaces included, become one space. Neighbouring elements with
 * nothing between them run together, hence "18:00Анна" in the expected texts.
 */
const words = (content: Html) => shown(content).textContent?.replace(/\s+/g, " ").trim();

describe("which checks belong to a row", () => {
  const anna = { employee: "Анна Ветрова", employee_id: "1" };
  const annas = (amount: number, more: Partial<CheckItem> = {}) =>
    check("Анна Ветрова", amount, { employeeId: "1", ...more });

  test("the employee id holds through a change of name; a voided check is listed but not counted", () => {
    const items = [check("Анна Орлова", 700, { employeeId: "1" }), annas(900, { voided: true }), annas(500)];
    // 700 + 500 = 1200: the voided 900 stays in the list only, and the check under another surname
    // counts because its id is 1.
    expect(match(items, [anna])).toEqual([[1200, [700, 900, 500]]]);
  });

  test("a name finds a check without an id, but never a namesake's", () => {
    expect(match([check("анна ветрова", 500)], [anna])).toEqual([[500, [500]]]);
    // Ids 1 and 2 differ, so the equal names join nothing. The list stays empty and the sum falls
    // back to the 300 that came with the row itself.
    expect(match([annas(500, { employeeId: "2" })], [{ ...anna, _checkCount: 1, _checkTotal: 300 }])).toEqual([
      [300, []],
    ]);
  });

  // The check's own name, Маша, is none of the typed ones, so only the card name or the nick can
  // lead to it. «Ма» equals a whole word of its card and must still not match.
  test.each([
    ["Ёлкина", { cardName: "Марья Елкина" }, 500],
    ["@marya", { tgNick: "marya" }, 500],
    ["Ма", { cardName: "Ма Елкина" }, null],
  ])("the typed name %s is matched loosely", (employee, card, amount) => {
    expect(match([check("Маша", 500, { employeeId: "3" })], [{ employee }], card)[0]?.[0]).toBe(amount);
  });

  test("a first name that two photographers share matches neither", () => {
    // Both photographers share the word «Анна», and a loose match counts only when it is the
    // single one. The row has no tally of its own either, so its sum is null.
    expect(match([annas(500), check("Анна Миронова", 700)], [{ employee: "Анна" }])).toEqual([[null, []]]);
  });

  test.each([
    ["id", annas(500), anna],
    ["name", check("Анна Ветрова", 500), { employee: "Анна Ветрова" }],
  ])("a shared first name does not pull in checks that a colleague's row holds by %s", (_by, item, colleague) => {
    // «Анна Миронова» shares a first name with the check's photographer, who would be her only
    // loose match if the colleague's claim did not rule it out first.
    expect(match([item], [colleague, { employee: "Анна Миронова" }])).toEqual([
      [500, [500]],
      [null, []],
    ]);
  });

  test("two shifts of one photographer each have their own checks, and a third that is not saved has none", () => {
    const items = [annas(900, { shiftId: "12" }), annas(700, { shiftId: "11" }), annas(500, { shiftId: "11" })];
    // All three rows are one person, so only the shift decides: 700 + 500 for shift 11 and 900 for
    // shift 12. The row without a savedId has no shift to match.
    expect(match(items, [{ ...anna, savedId: 11 }, { ...anna, savedId: 12 }, anna])).toEqual([
      [1200, [700, 500]],
      [900, [900]],
      [null, []],
    ]);
  });

  test("when checks do not name their shift, each of two shifts shows its own tally", () => {
    const tally = (savedId: number, _checkTotal: number) => ({ ...anna, savedId, _checkCount: 1, _checkTotal });
    // A check without a shift could be of either row and goes to none, so both lists are empty and
    // the sums are the tallies of the rows.
    expect(match([annas(900), annas(700)], [tally(11, 700), tally(12, 900)])).toEqual([
      [700, []],
      [900, []],
    ]);
  });

  test("checks stay with their shift when it is handed to somebody else", () => {
    const handedOver = { employee: "Глеб Орлов", employee_id: "4", savedId: 11 };
    // The check names shift 11, which is now Глеб's, and so it leaves Анна's row although it bears
    // her id. Her photographer's total of 500 must not show there either.
    expect(match([annas(500, { shiftId: "11" })], [handedOver, { ...anna, savedId: 12 }])).toEqual([
      [500, [500]],
      [null, []],
    ]);
  });
});

describe("the age of the last check", () => {
  // 01:40 in Novosibirsk on the night after the business date.
  const checkedAt = Date.parse("2024-05-10T18:40:00Z");

  // The cases sit on the limits: 30 is still fresh, 60 still warn, 61 stale. A check 4 minutes
  // ahead counts as 0 minutes old, while 6 minutes ahead or 21 hours back leaves the bare time
  // without an age.
  test.each([
    [30, "fresh", "01:40 · 30 мин"],
    [60, "warn", "01:40 · 1 ч 0 м"],
    [61, "stale", "01:40 · 1 ч 1 м"],
    [-4, "fresh", "01:40 · 0 мин"],
    [-6, "plain", "01:40"],
    [21 * 60, "plain", "01:40"],
  ])("after %i minutes it is %s", (minutes, tone, text) => {
    const badge = sinceBadge(
      "1:40:15",
      minutesSince("1:40:15", "2024-05-10", "Asia/Novosibirsk", checkedAt + minutes * 60_000),
    );
    // The second class of the badge is its tone.
    expect([shown(badge).querySelector(".check-since")?.classList[1], words(badge)]).toEqual([`tone-${tone}`, text]);
  });

  test("a text that is no time has no badge", () => {
    expect(sinceBadge("—", minutesSince("—", "2024-05-10", "UTC")).markup).toBe("");
  });
});

describe("what is written", () => {
  // The name holds tags on purpose: they have to come out as letters, not as a bold element.
  test.each([
    [{ source: "Zaror-TG" }, false, "9:05 <b>Анна</b> TG 500 ₽"],
    [{ source: "sms" }, true, "9:05 <b>Анна</b> Архив 500 ₽ Закрыт"],
    [
      { source: "web", voided: true, deletedBy: "Ольга" },
      false,
      "9:05 <b>Анна</b> CRM 500 ₽ Удалён: причина не указана · ОльгаУдалён",
    ],
  ])("the line of the check %j", (more, dayClosed, text) => {
    expect(words(checkLine(check("<b>Анна</b>", 500, more), true, { money, dayClosed }))).toBe(text);
  });

  test.each([
    [{ kind: "check_edited", employee: "Анна", prev: 700 }, "18:00Анна · чек исправлен: 700 ₽ → 500 ₽"],
    [{ kind: "check_deleted" }, "18:00Руководитель · чек удалён: без сотрудника, 500 ₽"],
    [{ kind: "shift_deleted", actor: "Ольга", employee: "Анна" }, "18:00Ольга · выход удалён: Анна, 500 ₽"],
    [{ kind: "something_new" }, ""],
  ])("the event %j", (more, text) => {
    // Without overrides nobody is named and prev is 0, which brings out the fallback words and,
    // for a deleted check, the amount of 500.
    const event: DayChecksEvent = { actor: "", employee: "", amount: 500, prev: 0, time: "18:00", ...more };
    expect(words(eventRow(event, money))).toBe(text);
  });
});
