/*
 * Draws what an opened ledger day contains: a card for each city with its figures, payment
 * controls and shifts. `drawerHtml` first settles whether there is an error, a list of cities, or
 * nothing yet, and `cityHtml` then builds each card. The money comes from the month's summary,
 * while shifts and the plan form wait until the region holds the workdays of that same date, so a
 * card can appear before its shifts do. The functions only return markup; their buttons carry
 * `data-reg-*` marks for a listener to act on.
 */
import type { Html } from "../../../contracts/html";
import type {
  RegionalFinance,
  RegionalMonthSummary,
  RegionalRecord,
  RegionalShift,
  RegionalSummary,
} from "../../../contracts/regional";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { cityDot } from "../../../lib/domain/city";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import type { Region } from "../context";
import { money, moneyOrDash } from "../format";
import { hasFailed, sectionErrorHtml } from "../month/view";
import { payoutFor, regionalSalaryOf, transferFor } from "../payments/lookups";
import { paymentRights, payoutControlsHtml, shipmentControlsHtml } from "../payments/marks";
import { planFormHtml } from "../workday/plan-form";
import { shiftLineHtml } from "../workday/shift-line";
import { waitingHtml } from "../workday/teams";
import { citiesOfDay, workdayOf } from "./days";

type CityMonth = RegionalMonthSummary["byCity"][number];

/**
 * `drawn` holds the shift objects themselves and is matched by identity. It has to be filled from
 * the same `workdays` that are being painted: an equal copy from another read would count as not
 * drawn.
 */
interface OpenDay {
  date: string;
  drawn: ReadonlySet<RegionalShift>;
}

/** The working date's shifts are read; those of another open day wait until it is asked for. */
function missingShiftsHtml(region: Region, date: string): Html {
  if (region.selected().date === date) return html`<p class="note" role="status">Загружаю выходы сотрудников…</p>`;
  return buttonHtml({
    label: "Показать выходы",
    icon: "users-round",
    isSmall: true,
    marks: { "data-reg-show-day": date },
  });
}

/**
 * The label doubles as `data-key`, so labels must differ within one list. `data-live` puts each
 * value under the highlight, which compares its text before and after a paint.
 */
function figuresHtml(figures: readonly (readonly [label: string, value: HtmlValue, tone?: Tone])[]): Html {
  return html`<dl class="region-figures">${figures.map(
    ([label, value, tone]) =>
      html`<div data-key="${label}"><dt>${label}</dt><dd class="${toneClass(tone)}" data-live>${value}</dd></div>`,
  )}</dl>`;
}

function cityHtml(
  region: Region,
  regional: RegionalRecord,
  { date, drawn }: OpenDay,
  { city, title, currencyCode, dailyFinance }: CityMonth,
): Html {
  // A city may be listed for its shifts or transfer alone, with no finance for the date. The empty
  // object then turns its sums into dashes and its exits into 0.
  const day: Partial<RegionalFinance> = dailyFinance[date] ?? {};
  const rights = paymentRights(region);
  // Zero and unknown both become a dash here. The net figure below calls `money` directly, so a
  // net of 0 is written out and only an unknown one is a dash.
  const amount = (value: number | undefined) => moneyOrDash(value, currencyCode);
  const salary = { city, date, currencyCode, amount: regionalSalaryOf(regional, city, dailyFinance[date]) };
  // This has to be asked before `shifts` is trusted: the list is also empty while the workdays
  // held are those of another date, and that must not read as a day without shifts.
  const areShiftsRead = region.holdsWorkdaysOf(date);
  const workday = areShiftsRead ? workdayOf(regional, city) : undefined;
  const shifts = workday?.shifts ?? [];
  // Keeps the order of the workday. With 12 shifts of which 8 are in `drawn`, 8 lines are written
  // and `waitingHtml` is told of the other 4.
  const shown = shifts.filter((shift) => drawn.has(shift));
  const openDay = buttonHtml({
    label: "Открыть рабочий день",
    icon: "arrow-up-right",
    kind: "quiet",
    isSmall: true,
    marks: { "data-reg-open-city": city, "data-reg-route": "today", "data-reg-date": date },
  });
  // The date is part of the summary mark because the same city can stand in several open days.
  // Agent bonus, bonus and penalty rows appear only when they are not zero. Expenses add two
  // figures, a missing one counting as 0, so 300 and nothing give 300. The shipment amount is
  // shown even if `transfers` has not been read.
  return html`<section class="card region-city" data-record data-key="${city}" data-reg-summary-city="${date}:${city}">
    <header>
      <h4>${cityDot(city)}${typed(title)}</h4>
      ${openDay}
    </header>
    ${figuresHtml([
      ["Оборот", amount(day.oborot)],
      ["Вых.", day.exits ?? 0],
      ["ЗП фото", amount(day.photoSalary)],
      ["ЗП стаж.", amount(day.traineeSalary)],
      ...(day.referralBonus ? [["Агронабор", amount(day.referralBonus)] as const] : []),
      ...(day.bonus ? [["Бонус", amount(day.bonus)] as const] : []),
      ["Расходы", amount((day.adExpense ?? 0) + (day.expense ?? 0))],
      ["Чистая", money(day.net, currencyCode), "good"],
      ["Админ", amount(day.adminShare)],
      ["Рег дир", amount(day.regionalDirectorShare), "violet"],
      ...(day.penalty ? [["Штраф", amount(day.penalty)] as const] : []),
    ])}
    <div class="region-payments">
      <div><span class="note">Отправка</span><span class="region-payout"><b class="amount tone-teal" data-live>${amount(day.transfer)}</b>${shipmentControlsHtml(regional.transfers && transferFor(regional, city, date, day.transfer), rights)}</span></div>
      <div><span class="note">Регионал</span>${
        regional.salaryTransfers
          ? payoutControlsHtml(payoutFor(regional, salary), rights)
          : html`<b class="amount" data-live>${amount(salary.amount)}</b>`
      }</div>
      ${areShiftsRead && planFormHtml(region, { city, date, currencyCode, day: workday?.day, isCompact: true })}
    </div>
    ${
      !areShiftsRead
        ? missingShiftsHtml(region, date)
        : shifts.length
          ? html`<ol class="region-shifts">${shown.map((shift) => shiftLineHtml(shift, currencyCode))}${waitingHtml(city, shifts.length - shown.length)}</ol>`
          : html`<p class="note">В этом городе выходов нет.</p>`
    }
  </section>`;
}

export function drawerHtml(region: Region, regional: RegionalRecord, month: RegionalSummary, day: OpenDay): Html {
  const { date } = day;
  // Comes before the list of cities, so a failed workday section replaces the whole drawer, even
  // where the month's figures are known.
  if (hasFailed(month, "workday")) return sectionErrorHtml(month, "workday", "Рабочий день");
  const cities = citiesOfDay(regional, date);
  if (cities.length)
    return html`<div class="region-cities">${cities.map((city) => cityHtml(region, regional, day, city))}</div>`;
  // An empty list is final only once this date's workdays are held: a city that has shifts but no
  // figures or transfer joins the list only then.
  return region.holdsWorkdaysOf(date)
    ? html`<p class="note">По городам за этот день данных нет.</p>`
    : html`<p class="note" role="status">Загружаю города и выходы сотрудников…</p>`;
}
