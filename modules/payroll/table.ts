/*
 * Turns a payroll report into the HTML of a ledger: a row for each person, a total beneath, or a
 * panel when there are no rows. The figure columns are described once and their cell functions
 * serve both the rows and the totals, so the two can't drift apart. The sums left to pay and the
 * statuses are worked out here from the rows with the shared payout rules. A row without an
 * employee takes its dates and its button from the unnamed shifts, which may still be empty on the
 * first drawing. The functions keep no state.
 */
import type { Html } from "../../contracts/html";
import type { PayParts } from "../../contracts/pay";
import type { PayrollFigures, PayrollReport, PayrollRow } from "../../contracts/payroll";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { formatShortDate } from "../../lib/domain/dates";
import { formatNumber, sumOf } from "../../lib/domain/money";
import { leftToPay, overpaidOf, paidStatusOf, takenOff } from "../../lib/domain/payouts";
import { type Button, buttonHtml, chipHtml } from "../../lib/screen/look/controls";
import { type LedgerColumn, ledgerHtml } from "../../lib/screen/look/ledger";
import { emptyHtml } from "../../lib/screen/look/panels";
import { money } from "../../lib/screen/rail-figures";
import { overpaidHtml, payoutStatusMeta } from "./status";
import type { UnnamedShift } from "./unnamed";

/**
 * Without parts the bare number goes back; with them the amount is formatted here, because it
 * becomes markup with a small line for each part.
 */
function withParts(amount: number, parts: readonly string[]): HtmlValue {
  if (!parts.length) return amount;
  const lines = parts.map((part) => html`<small class="payroll-parts">${part}</small>`);
  return html`<b>${formatNumber(amount)}</b>${lines}`;
}

function payrollAddonCell({ addonRevenue, addonInstantPhoto, addonKeychain }: PayrollFigures): HtmlValue {
  // A figure never stands on a line without its word.
  const parts = `фото\u00a0${formatNumber(addonInstantPhoto)} · брелоки\u00a0${formatNumber(addonKeychain)}`;
  // With no add-on revenue the breakdown is dropped, so the cell is a plain 0 without a line of
  // two zeros.
  return withParts(addonRevenue, addonRevenue ? [parts] : []);
}

/**
 * The parts that have a column of their own. The record below must cover all the rest, so a new
 * key in PayParts fails to compile until it gets a column and is named here, or gets a line there.
 */
type PartWithColumn = "salary" | "addonSalary" | "bonus" | "referralBonus";

/** All other parts of the pay, without which the row would not add up. */
const PARTS_IN_PAYOUT: Record<Exclude<keyof PayParts, PartWithColumn>, (amount: string) => string> = {
  trainee: (amount) => `ЗП стаж\u00a0${amount}`,
  duelAdjustment: (amount) => `зарубы\u00a0${amount}`,
};

function payoutCell({ payout, ...figures }: PayrollFigures): HtmlValue {
  // Drops the parts that are zero but keeps negative ones. With trainee 500 and duelAdjustment 0
  // there is one line; with duelAdjustment -200 there are two.
  const parts = (Object.keys(PARTS_IN_PAYOUT) as (keyof typeof PARTS_IN_PAYOUT)[]).filter((part) => figures[part]);
  return withParts(
    payout,
    parts.map((part) => PARTS_IN_PAYOUT[part](formatNumber(figures[part]))),
  );
}

/**
 * Typed by the figures alone, without the person, so that the same cells can be run on the
 * report's totals. The keys also name the fields of the total row.
 */
const FIGURE_COLUMNS: readonly LedgerColumn<PayrollFigures>[] = [
  { key: "exits", label: "Выходы", cell: (row) => row.exits },
  { key: "sum", label: "Выручка", cell: (row) => row.revenue },
  { key: "salary", label: "ЗП", cell: (row) => row.salary },
  { key: "addon-sales", label: "Допродажи", cell: payrollAddonCell },
  { key: "addon-salary", label: "ЗП доп.", cell: (row) => row.addonSalary },
  { key: "bonus", label: "Бонус", cell: (row) => row.bonus },
  { key: "referral", label: "Агронабор", cell: (row) => row.referralBonus },
  { key: "payout", label: "Начислено", cell: payoutCell },
];

type StatusOf = Pick<Shown, "isMonth"> & Pick<PayrollReport, "openDates">;

/** A month is also paid by its decades, and a decade with its month. */
function statusHtml(rows: readonly PayrollRow[], { isMonth, openDates }: StatusOf, isTotal = false): Html {
  // Takes a list so that one function serves a single row and the total: a row comes in as a list
  // of one.
  const overpaid = sumOf(rows, overpaidOf);
  const paidOverlapping = sumOf(rows, (row) => row.paidOverlapping);
  const paid = sumOf(rows, (row) => row.paid) + paidOverlapping;
  const status = paidStatusOf(paid, sumOf(rows, takenOff), sumOf(rows, leftToPay));
  // Open days in a month can still add to the pay, so the label for paid in full needs both the
  // month view and no open dates.
  const { tone, label } = payoutStatusMeta(status, isMonth && !openDates.length);
  // «Не выплачено» beside what the decades got too much would say both.
  const isSaid = !isTotal && paid <= 0 && overpaid > 0;
  // The total shows a sum where a row shows a word. With paid 1000 and paidOverlapping 400 the
  // total says 1400, and in a decade a small line adds that 400 of it was paid for another period.
  return html`<span class="payroll-status">${!isSaid && chipHtml(isTotal ? `Выплачено ${money(paid)}` : label, tone)}${overpaidHtml(overpaid)}</span>${
    !isMonth &&
    paidOverlapping > 0 &&
    html`<small class="payroll-parts">${`выплачено за другой период ${money(paidOverlapping)}`}</small>`
  }`;
}

function nameHtml({ employee }: PayrollRow, unnamed: readonly UnnamedShift[]): HtmlValue {
  if (employee) return typed(employee);
  // Until the shifts are read the list is empty and the dash stands alone.
  const lines = unnamed.map((shift) => {
    const date = formatShortDate(shift.date);
    return shift.employee ? `${date}, нет стажировщика: ${shift.employee}` : `${date}, нет фотографа`;
  });
  return html`—${lines.map((line) => html`<small class="payroll-parts">${line}</small>`)}`;
}

function actionsHtml({ employee }: PayrollRow, { mayPay, unnamed }: Shown): Html {
  // Nobody can be paid before the shift says whom.
  if (!employee) {
    // The button leads to the first shift only, even when several are listed. While none is known
    // there is no button.
    const [first] = unnamed;
    const marks = { "data-unnamed-shift": first?.id };
    return html`<span class="payroll-actions">${first && buttonHtml({ label: "Открыть выход", isSmall: true, marks })}</span>`;
  }
  // The buttons read the same in each row, so the label for screen readers carries the name. The
  // data mark hands that name to the screen's click action, which finds the row by it.
  const slip = { "data-payslip-emp": employee, "aria-label": `Расчётный лист ${employee}` };
  const pay = { "data-payout-emp": employee, "aria-label": `Выплатить ${employee}` };
  return html`<span class="payroll-actions"><span class="card-folds">${buttonHtml({ label: "Лист", kind: "quiet", isSmall: true, marks: slip })}</span>${
    mayPay && buttonHtml({ label: "Выплатить", isSmall: true, marks: pay })
  }</span>`;
}

/**
 * What the table needs besides the report. The screen puts it together anew for each drawing.
 */
interface Shown {
  isMonth: boolean;
  mayPay: boolean;
  /** The shifts behind a row without a person. */
  unnamed: readonly UnnamedShift[];
  /** To the period before, while that still owes something. */
  wayBack?: Button;
}

function nothingHtml(wayBack: Button | undefined): Html {
  const action = wayBack && buttonHtml(wayBack);
  return html`<div class="panel">${emptyHtml({ icon: "calendar-off", title: "Нет закрытых смен за период", action })}</div>`;
}

export function payrollTableHtml({ rows, totals, openDates }: PayrollReport, shown: Shown): Html {
  const { isMonth, wayBack } = shown;
  // Leaves before any sums are made, so an empty period has no total row of zeros.
  if (!rows.length) return nothingHtml(wayBack);
  const status = statusHtml(rows, { isMonth, openDates }, true);
  // Added up with the same function that fills the column, so the total agrees with the cells
  // above it.
  const left = sumOf(rows, leftToPay);
  // Nothing is left to do for who has been paid: there the card says so.
  const hasStep = (row: PayrollRow) => !row.employee || (shown.mayPay && leftToPay(row) > 0);
  // Gives an object such as { exits: …, sum: … } from the totals, keyed as the columns are, which
  // is then spread into the total row.
  const sums = Object.fromEntries(FIGURE_COLUMNS.map(({ key, cell }) => [key, cell(totals)]));
  return ledgerHtml<PayrollRow>({
    label: "Зарплата",
    columns: [
      { key: "emp", label: "Сотрудник", isText: true, isStrong: true, cell: (row) => nameHtml(row, shown.unnamed) },
      ...FIGURE_COLUMNS,
      { key: "left", label: "К выплате", isStrong: true, isMain: true, cell: leftToPay },
      {
        key: "status",
        label: "Статус",
        isText: true,
        // The exact opposite of the condition on the actions column, so for each row one of the
        // two stays and never both.
        stays: (row) => !hasStep(row),
        cell: (row) => statusHtml([row], { isMonth, openDates }),
      },
      { key: "pay-actions", label: "Действия", isText: true, stays: hasStep, cell: (row) => actionsHtml(row, shown) },
    ],
    // What the row without a person lacks is read later, and its lines would push away the buttons of those beneath it.
    rows: [...rows.filter(({ employee }) => employee), ...rows.filter(({ employee }) => !employee)],
    // Rows are told apart by name alone. Two rows with the same name, or two without a person,
    // would share a key.
    row: ({ employee }) => ({ key: `name ${employee}` }),
    totals: [{ emp: "ИТОГО", ...sums, left, status }],
    editedAs: "payroll",
  });
}
