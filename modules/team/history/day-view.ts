// A day of the history, shut and open. Every figure is the reply's own.
import type { Html } from "../../../contracts/html";
import type { PayParts } from "../../../contracts/pay";
import type { Reply } from "../../../contracts/reply";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { levelOfCode } from "../../../lib/domain/levels";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { type Fact, factsHtml } from "../../../lib/screen/look/figures";
import { checkTime, type DayHead, isFigure } from "./replies";

type Item = Record<string, unknown>;

/**
 * Rounds to two decimals at most and pads nothing: 12.5 prints as 12,5 and a whole sum has no
 * decimals.
 */
const AMOUNT = new Intl.NumberFormat("ru-RU", { maximumFractionDigits: 2 });

/**
 * Binds the currency to two printers, because replies give money in two scales. With RUB,
 * major(500) prints 500 RUB and minor(12345) prints 123,45 RUB. Whatever is not a finite number
 * prints «Недоступно», so a missing sum is never mistaken for zero.
 */
function moneyIn(currency: string) {
  const major = (value: unknown) => (isFigure(value) ? `${AMOUNT.format(value)}\u00a0${currency}` : "Недоступно");
  // The check has to come before the division: null / 100 is 0 and "500" / 100 is 5, and both
  // would then pass as real figures.
  return { major, minor: (value: unknown) => major(isFigure(value) ? value / 100 : undefined) };
}

type Money = ReturnType<typeof moneyIn>;

const orDash = (value: unknown) => asText(value) || "—";
/**
 * The raw value decides: null, undefined and empty text take the fallback. Recorded words go
 * through typed, while the fixed fallback gets a span of its own.
 */
const wordsOr = (value: unknown, fallback: string) => (value ? typed(asText(value)) : html`<span>${fallback}</span>`);
const smallPrint = (text: unknown) => html` <small class="note">${asText(text)}</small>`;
/**
 * Any other source, a missing one included, reads as preliminary, so a figure is called frozen
 * only when the reply says so.
 */
const sourceOf = (source: unknown) =>
  html`<span>${source === "closed-snapshot" ? "Заморожено" : "Предварительный расчёт"}</span>`;

/**
 * Draws the head both from a row of the list and from the summary of the opened day, so the two
 * look alike. Closed and estimated are told apart: a closed day whose money is still estimated
 * reads «Закрыт» and keeps the note about preliminary pay.
 */
export function dayHeadHtml(day: DayHead, currency: string): Html {
  const { major } = moneyIn(currency);
  return html`<b>${day.businessDate} · <span>${day.isClosed ? "Закрыт" : "Открыт"}</span></b>
    <span>${day.exits} вых. · Сбор ${major(day.revenue)} · ЗП ${major(day.salary)} · К выплате ${major(day.payout)}</span>
    <span class="note">${day.isEstimated ? "Предварительная ЗП · не закрытый расчёт" : "Замороженный расчёт"}</span>`;
}

/**
 * One shift under its place in the day's list; its lasting id stands in the last line. Mind the
 * scales: salary and trainee come in major units, the fields ending in Minor in hundredths, and
 * the wrong printer would be out by a factor of 100.
 */
function shiftHtml(shift: Item, number: number, { major, minor }: Money): Html {
  // Only a literal true cancels. A cancelled shift still shows its facts below the note that they
  // do not count.
  const isCancelled = shift.cancelled === true;
  const route = asRecords(shift.routePoints).map(
    (point) => `${asText(point.starts_at)} · ${asText(point.location_name)}`,
  );
  const facts: Fact[] = [
    ["Время", `${orDash(shift.start_time)} — ${orDash(shift.end_time)}`],
    ["Уровень", shift.level_code ? levelOfCode(asText(shift.level_code)) : "—"],
    ["Камера / категория", typed(`${orDash(shift.camera)} / ${orDash(shift.category)}`)],
    ["Сбор", minor(shift.revenueMinor)],
    ["ЗП", html`${major(shift.salary)} · ${sourceOf(shift.salarySource)}`],
    ["Стажёрская часть", html`${major(shift.trainee)} · ${sourceOf(shift.traineeSource)}`],
    ["Бонус", minor(shift.bonusMinor)],
    ["План", minor(shift.planMinor)],
    ["Обзвон", minor(shift.obzvonMinor)],
  ];
  const cancellation = html`<p class="note">Не входит в выходы и деньги. Исходные данные сохранены.</p>
    <p>${wordsOr(shift.cancellationReason, "Причина не указана")} · ${wordsOr(shift.cancellationActor, "Автор не указан")} · ${orDash(shift.cancelledAt)}</p>`;
  return html`<section>
    <h4><span>Выход ${number}</span> · ${wordsOr(shift.location_name, "Точка не указана")}${isCancelled && html` · <span class="tone-bad">Отменён</span>`}</h4>
    ${isCancelled && cancellation}${factsHtml(facts)}
    ${route.length > 0 && html`<p><span>Маршрут:</span> ${typed(route.join(" → "))}</p>`}
    <p class="note">ID выхода: ${asText(shift.id)} · обновлён ${orDash(shift.updated_at)}</p>
  </section>`;
}

/**
 * The heading counts the same records that are drawn below it, so the number and the rows cannot
 * disagree. With no records the section stays, with 0 and «Записей нет».
 */
function listHtml(title: string, list: unknown, itemHtml: (item: Item) => HtmlValue): Html {
  const items = asRecords(list).map((item) => html`<li>${itemHtml(item)}</li>`);
  return html`<section><h4><span>${title}</span> · ${items.length}</h4>${items.length ? html`<ul>${items}</ul>` : html`<p class="note">Записей нет</p>`}</section>`;
}

function checkHtml(
  { id, created_at, amount_minor, source, voidReason }: Item,
  timezone: string,
  { minor }: Money,
): Html {
  // The reason alone marks a check as voided, and its amount is still shown. Boolean keeps a falsy
  // reason from reaching the markup as a value.
  const voided = Boolean(voidReason) && html` · <span class="tone-bad">Отменён:</span> ${typed(asText(voidReason))}`;
  return html`<span>${checkTime(created_at, timezone)}</span> · ${minor(amount_minor)} · ${asText(source)}${voided}${smallPrint(id)}`;
}

function saleHtml(sale: Item, { minor }: Money): Html {
  // Shared by the sale and its lines, so both put the total before the commission: with RUB, 50000
  // and 5000 read 500 RUB and 50 RUB.
  const sums = (total: unknown, commission: unknown) =>
    html`${minor(total)} · <span>комиссия</span> ${minor(commission)}`;
  const lines = asRecords(sale.items).map(
    (line) =>
      html`<li>${typed(asText(line.product_name))} × ${asText(line.quantity)} · ${sums(line.line_total_minor, line.commission_minor)}</li>`,
  );
  const correction =
    Boolean(sale.correction_reason) && html`<p><span>Коррекция:</span> ${typed(asText(sale.correction_reason))}</p>`;
  return html`${sums(sale.total_minor, sale.commission_minor)} · ${asText(sale.status)}${smallPrint(sale.id)}<ul>${lines}</ul>${correction}`;
}

/**
 * Archived shifts have keys such as startTime and locationName where live ones have start_time and
 * location_name, so shiftHtml could not read them. For the salary there are words in place of a
 * figure.
 */
function deletedHtml(shift: Item, { minor }: Money): Html {
  return html`${orDash(shift.startTime)} — ${orDash(shift.endTime)} · ${typed(asText(shift.locationName))} ·
    <span>Сбор</span> ${minor(shift.revenueMinor)} · <span>Бонус</span> ${minor(shift.bonusMinor)} ·
    <span>ЗП не записана в архиве</span> · ${wordsOr(shift.reason, "Причина не указана")}${smallPrint(shift.id)}`;
}

/** The salary stands in the day's head. */
const SUMS: Record<Exclude<keyof PayParts, "salary"> | "addonRevenue", string> = {
  bonus: "Бонус",
  trainee: "Стажёрская часть",
  referralBonus: "Реферальная комиссия",
  addonRevenue: "Доп. продажи",
  addonSalary: "Комиссия доп. продаж",
  duelAdjustment: "Зарубы",
};

/**
 * Draws the body of an opened day. The panel passes the reply through confirmed first; here
 * missing figures are only worded, not refused. Empty lists keep their sections, except the
 * approved bonuses, which are left out when there are none.
 */
export function detailHtml(reply: Reply): Html {
  const money = moneyIn(asText(reply.currencyCode));
  const { major, minor } = money;
  const timezone = asText(reply.timezone);
  // The default comes first, so a sent duelAdjustment replaces it and an absent one shows as 0. An
  // explicit null also replaces it and shows «Недоступно», as do the other sums when they are
  // absent.
  const totals: Item = { duelAdjustment: 0, ...asRecord(asRecord(reply.summary).money) };
  const { referrals, duels, awards } = asRecord(reply.adjustments);
  // The place counts from 0, so 1 is added for the first shift to read «Выход 1».
  const shifts = asRecords(reply.shifts).map((shift, place) => shiftHtml(shift, place + 1, money));
  return html`<p class="note">Только факты этого сотрудника. Отменённые записи не входят в деньги. Старые записи без однозначной связи с карточкой не приписываются по ФИО.</p>
    ${factsHtml(Object.entries(SUMS).map(([name, label]): Fact => [label, major(totals[name])]))}
    ${shifts.length ? shifts : html`<p class="note">Активных выходов нет</p>`}
    ${listHtml("Чеки", reply.checks, (check) => checkHtml(check, timezone, money))}
    ${listHtml("Доп. продажи", reply.addons, (sale) => saleHtml(sale, money))}
    ${asRecords(awards).length > 0 && listHtml("Одобренные бонусы", awards, (item) => [minor(item.amountMinor), smallPrint(item.id)])}
    ${listHtml("Реферальные начисления", referrals, (item) => [minor(item.amountMinor), smallPrint(`Источник: ${asText(item.sourceShiftId)}`)])}
    ${listHtml("Зарубы — личные проводки", duels, (item) => [minor(item.amount_minor), smallPrint(item.id)])}
    ${listHtml("Удалённые выходы — архив", reply.deletedShifts, (shift) => deletedHtml(shift, money))}
    <p class="note">День ${asText(reply.dayId)} · ревизия ${orDash(asRecord(reply.day).revision)} · ${timezone}</p>`;
}
