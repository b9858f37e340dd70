/*
 * Feeds events as the history stores them to the functions that put them into words, and compares
 * the Russian text that comes out. The longest table checks the headline of an event together with
 * its rows of old and new values; the other tests take single values, prepared texts, verdicts,
 * severity, times and working dates. They share two cities that differ in currency and time zone,
 * and the builder `event`, which sets an event in the first of them unless told otherwise.
 */
import { expect, test } from "vitest";
import type { AuditEvent } from "../../../contracts/history";
import { fieldText, preparedText } from "./display";
import { severityOf } from "./rank";
import { changeRows, changeVerdict } from "./rows";
import { businessDateOf, headlineOf, type ToldEvent } from "./subject";
import { feedTime } from "./when";

/**
 * The second city makes a wrong fallback visible: a function that ignored the event's city would
 * show roubles and Moscow time for it. The cases name it both by title and by code, so the lookup
 * has to accept either. `as never` lets these short records pass for the full type.
 */
const CITIES = [
  { code: "severogorsk", title: "Северогорск", timezone: "Europe/Moscow", currency_code: "RUB", locale: "ru-RU" },
  { code: "aksay", title: "Аксай", timezone: "Asia/Almaty", currency_code: "KZT", locale: "ru-KZ" },
] as never;
/**
 * Formatted sums contain no-break spaces, while the expected texts are typed with ordinary ones.
 * Without this, two strings that look the same would differ.
 */
const plain = (text: string) => text.replace(/\u00a0/g, " ");
/**
 * `more` is spread last, so that a case can replace the city or add a time, a kind or a target.
 */
const event = (action: string, detail: Record<string, unknown>, more: Partial<AuditEvent> = {}): ToldEvent => ({
  action,
  city: "severogorsk",
  detail,
  ...more,
});
/**
 * Put into both snapshots, these fields are equal on both sides: they supply the name and date of
 * the headline but must produce no row of changes.
 */
const ANNA = { employee_name: "Анна Ветрова", date: "2026-07-16" };

// A key ending in `Minor` holds hundredths, so 500000 reads 5 000 ₽, while `amount` holds whole
// units. A share of 0.125 becomes 12.5%, but 1.5 is not multiplied by a hundred and reads 2%.
// Times without a zone are taken as UTC: 06:00 is 09:00 in Moscow and 11:00 in Almaty. A code that
// nobody knows gives a general phrase and is not shown raw.
test.each<[string, unknown, string, string?]>([
  ["revenueMinor", 500_000, "5 000 ₽"],
  ["revenueMinor", 500_000, "5 000 ₸", "Аксай"],
  ["amount", 5000, "5 000 ₽"],
  ["status", "repair", "Ремонт"],
  ["status", "warehouse", "на складе"],
  ["status", "fired", "Уволен"],
  ["status", "settled", "завершён"],
  ["status", "prearrange", "Предварительно согласовать"],
  ["status", "zz_9", "статус изменён"],
  ["category", "camera", "Фотоаппараты"],
  ["category", "Аренда", "Аренда"],
  ["category", "x_1", "категория изменена"],
  ["levelCode", " sh ", "Ш"],
  ["regionalPct", 0.5, "50%"],
  ["regionalPct", 0.125, "12.5%"],
  ["regionalPct", 1.5, "2%"],
  ["adminPct", -0.25, "-25%"],
  ["name", "NULL", "—"],
  ["name", "Ан\u200bна\u202e", "Анна"],
  ["date", "2026-07-05", "2026-07-05"],
  ["createdAt", "2026-07-05 06:00:00", "05.07.2026, 09:00"],
  ["createdAt", "2026-07-05 06:00:00", "05.07.2026, 11:00", "aksay"],
  ["cells", [1, 2], "2 знач."],
])("%s of %j reads %s", (key, value, text, city = "severogorsk") => {
  expect(plain(fieldText(key, value, { city }, CITIES))).toBe(text);
});

test("a prepared side keeps the server's word for a code that only the server knows", () => {
  // Each pair is the text that the server prepared and the raw code beside it.
  const sides = [
    ["одобрено", "approved"],
    ["в работе", "taken"],
    ["taken", "taken"],
    ["не было", undefined],
  ];
  // A known code gets the local word, whatever the server wrote. For an unknown code the server's
  // text stays, unless that text is merely the code again. Without a code the text stays as it
  // came.
  expect(sides.map(([text, raw]) => preparedText("status", "Статус", text, raw))).toEqual([
    "одобрен",
    "в работе",
    "статус изменён",
    "не было",
  ]);
});

// Each case holds its name, the event, the headline and the rows joined by "; ". Rows of the kind
// `legacy` belong to old events without snapshots, whose earlier value cannot be known.
test.each<[string, ToldEvent, string, string]>([
  [
    "lowered takings",
    event("work_day.shift_edit", {
      before: { ...ANNA, revenueMinor: 500_000 },
      after: { ...ANNA, revenueMinor: 300_000 },
    }),
    "Уменьшили сбор: Анна Ветрова · 16.07.2026",
    "changed Сбор: 5 000 ₽ → 3 000 ₽",
  ],
  [
    "a deleted expense",
    event("expense.delete", { before: { category: "Аренда", amountMinor: 90_000, comment: "склад" } }),
    "Удалили расход: Аренда · 900 ₽ · «склад»",
    "removed Категория: Аренда → удалено; removed Сумма: 900 ₽ → удалено; removed Комментарий: склад → удалено",
  ],
  [
    "a decision on one of a person's bonuses",
    event(
      "bonus.decide",
      {
        before: { amountMinor: 100_000, reason: "За рекорд", status: "pending" },
        after: { amountMinor: 100_000, reason: "За рекорд", status: "approved" },
      },
      { entity: "employee_bonus", target: { employeeName: "Анна Ветрова" } } as Partial<AuditEvent>,
    ),
    "Решили по бонусу: Анна Ветрова · 1 000 ₽ · «За рекорд»",
    "changed Статус: на одобрении → одобрен",
  ],
  [
    "a lowered count of an item that has a comment",
    event("inventory.upsert", {
      before: { name: "Canon 1100D", comment: "Без чехла", qty: 3 },
      after: { name: "Canon 1100D", comment: "Без чехла", qty: 2 },
    }),
    "Уменьшили остаток: Canon 1100D",
    "changed Количество: 3 → 2",
  ],
  [
    "a deletion that has no words of its own",
    event("shift_template.cell.delete", { before: { name: "Вечер" } }),
    "Удалили запись: Вечер",
    "removed Название: Вечер → удалено",
  ],
  [
    "an old sale without snapshots",
    event("addon_sale.correct", {
      employee: "Анна Ветрова",
      before_total_minor: 50_000,
      before_items: [{ name: "Магнит", quantity: 1 }],
      after_total_minor: 100_000,
      after_items: [{ name: "Магнит", quantity: 2 }],
      reason: "ошибка",
    }),
    "Исправили допродажу: Анна Ветрова · 2 × Магнит · 1 000 ₽",
    "changed Товар: 1 × Магнит → 2 × Магнит; changed Количество: 1 → 2; changed Продажа: 500 ₽ → 1 000 ₽; " +
      "added Причина: не было → ошибка",
  ],
  [
    "an old check with loose sums",
    event("check.edit", { employee_name: "Анна Ветрова", prev: 900, amount: 700 }),
    "Уменьшили чек: Анна Ветрова",
    "changed Сумма: 900 ₽ → 700 ₽",
  ],
  [
    "an old move to a city that is gone",
    event("inventory.move", { name: "Nord Z5", moved: 2, to: "old" }),
    "Перевезли инвентарь: Nord Z5",
    "legacy Позиция: старый журнал без снимка → Nord Z5; legacy Количество: старый журнал без снимка → 2; " +
      "legacy Куда: старый журнал без снимка → Город не указан",
  ],
  [
    "a move to a city that its reader does not have",
    event("inventory.move", {
      name: "Nord Z5",
      from: "severogorsk",
      to: "primorsk",
      toTitle: "Приморск",
      before: { qty: 6 },
      after: { qty: 4 },
    }),
    "Перевезли инвентарь: Nord Z5",
    "changed Количество: 6 → 4; changed Куда: Северогорск → Приморск",
  ],
  [
    "a payout's mark that was taken back",
    event("regional_salary.mark", {
      before: { amountMinor: 90_000 },
      after: { amountMinor: null },
      date: "2026-07-16",
    }),
    "Сняли отметку о выплате регионалу: 16.07.2026",
    "removed Сумма: 900 ₽ → удалено",
  ],
  [
    "a surplus that came back",
    event("city_leader_salary.mark", {
      before: { amountMinor: 90_000 },
      after: { amountMinor: 0 },
      date: "2026-07-16",
    }),
    "Отметили возврат от руководителя города: 16.07.2026",
    "changed Сумма: 900 ₽ → 0 ₽",
  ],
  [
    "an old payout",
    event("payroll.payout", { employee: "Анна Ветрова", period: "июль" }),
    "Отметили выплату: Анна Ветрова",
    "legacy Деталь: старый формат без снимка → Анна Ветрова июль",
  ],
])("%s is told in words", (_, told, headline, rows) => {
  // One string for all rows checks their kind, label, order and number at once, so an unexpected
  // extra row fails the case too.
  const lines = changeRows(told, CITIES).map(
    ({ kind, label, before, after }) => `${kind} ${label}: ${before} → ${after}`,
  );
  expect([plain(headlineOf(told, CITIES)), plain(lines.join("; "))]).toEqual([headline, rows]);
});

// The verdict follows from which snapshots exist: only `after`, only `before`, both, or neither.
test.each([
  [event("expense.create", { after: { amountMinor: 1 } }), "Появилась новая запись"],
  [event("work_day.shift_delete", { before: { revenueMinor: 1 } }), "Запись была удалена"],
  [event("work_day.shift_edit", { before: { bonus: 1 }, after: { bonus: 2 } }), "Поля были изменены"],
  [event("month.close", {}), "Событие сохранено без снимка полей"],
])("%j: %s", (told, text) => {
  expect(changeVerdict(told, changeRows(told, CITIES)).text).toBe(text);
});

// The sums fall from 900 to 100 in all three cases, so only the action can make the difference.
test.each([
  ["payroll.payout", "critical"],
  ["city_leader_salary.credit", "normal"],
  ["regional_salary.mark", "normal"],
])("%s with a smaller sum is %s: what follows from another sum is judged there", (action, key) => {
  expect(severityOf(event(action, { before: { amountMinor: 900 }, after: { amountMinor: 100 } })).key).toBe(key);
});

test("a clock that is not the reader's is said to be the city's", () => {
  // Counted back from the present, so "5 минут назад" holds whenever the test runs. Shortly after
  // midnight the moment lies on the day before, hence the optional "вчера" in both patterns.
  const moment = new Date(Date.now() - 5 * 60_000);
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone;
  expect(feedTime(moment, own)).toMatch(/^5 минут назад · (вчера )?\d\d:\d\d$/);
  // This zone stands for a city whose clock differs from the reader's, which presumes that the
  // tests run on a machine set to another zone.
  expect(feedTime(moment, "Pacific/Kiritimati")).toMatch(/^5 минут назад · (вчера )?\d\d:\d\d в городе$/);
});

test("the working date is the record's own, else the calendar day in the event's city", () => {
  // 20:30 UTC on the 15th is already past midnight in Almaty, so the calendar day there is the
  // 16th.
  const late = { ts: "2026-07-15 20:30:00", city: "aksay" };
  expect(businessDateOf(event("check.edit", {}, late), CITIES)).toBe("2026-07-16");
  expect(businessDateOf(event("check.edit", { after: { date: "2026-07-14" } }, late), CITIES)).toBe("2026-07-14");
});
