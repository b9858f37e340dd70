import type { Html } from "../../contracts/html";
import type { PaidPeriod, PayrollRow } from "../../contracts/payroll";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { classes } from "../../lib/dom/marks";
import { paint, paintText } from "../../lib/dom/paint";
import { leftOutText, leftToPay, overpaidOf, takenOff } from "../../lib/domain/payouts";
import { accepted, readJson, SIDE_LIMIT_MS } from "../../lib/net/api";
import { newClientKey } from "../../lib/net/client-key";
import { createCommand } from "../../lib/screen/command";
import { createFormDialog } from "../../lib/screen/form-dialog";
import { fieldOf } from "../../lib/screen/form-fields";
import { noticeHtml } from "../../lib/screen/look/panels";
import { personHtml } from "../../lib/screen/look/person";
import { moneyField, readMoney } from "../../lib/screen/money-field";
import { type Failed, isFailed, type Outcome } from "../../lib/screen/outcome";
import { money } from "../../lib/screen/rail-figures";
import { canManagePayouts, type Payroll, payrollEmpByName } from "./context";
import { type PayPeriod, payrollPayoutPeriod, payrollPeriodLabel, rangeText } from "./period";
import { parseCredits } from "./replies";

/** One opening of the dialog is one payout, however often it is sent and whatever is retyped meanwhile. */
interface Opening {
  row: PayrollRow;
  /** The period's days that the row does not count yet. */
  openDates: readonly string[];
  city: string;
  period: PayPeriod;
  clientKey: string;
  /** The sum above what is owed that the person has confirmed: a second press after a lost answer does not ask again. */
  agreed?: number;
}

interface Typed {
  name: string;
  amount: number;
  note: string;
}

const OTHER_AMOUNT = "Эта выплата уже записана на другую сумму — список обновлён. Проверь и повтори при необходимости.";
/** By the server's code. The sum that the dialog offered is wrong by now. */
const OUTDATED: Readonly<Record<string, string>> = {
  PAYOUTS_CHANGED:
    "Пока окно было открыто, этому сотруднику уже провели выплату — список обновлён. Проверь и повтори при необходимости.",
  PAY_CHANGED:
    "Пока окно было открыто, сумма к выплате изменилась — список обновлён. Проверь и повтори при необходимости.",
};

function failureText({ code, message }: Failed): string {
  const outdated = OUTDATED[code];
  if (outdated) return outdated;
  return /другую сумму/i.test(message) ? OTHER_AMOUNT : `Не удалось провести выплату: ${message}`;
}

/** «Уже выплачено» is what was paid for exactly this period. */
function overlapHtml({ paidOverlapping }: PayrollRow, { decade }: PayPeriod): Html {
  if (!paidOverlapping) return html``;
  const sum = money(paidOverlapping);
  const text =
    decade === "month" ? `По декадам этого месяца уже выплачено ${sum}` : `Выплатой за весь месяц уже покрыто ${sum}`;
  return noticeHtml({ text, icon: "triangle-alert", tone: "warn" });
}

const paidPeriodText = (paid: PaidPeriod) => rangeText(paid) + (paid.city ? ` (${paid.city})` : "");

/** What another period got too much is taken off this one's sum, which would otherwise not follow from the two above it. */
function surplusHtml(row: PayrollRow): Html {
  const surplus = takenOff(row);
  if (!surplus) return html``;
  const periods = row.surplusPeriods.map(paidPeriodText).join(", ") || "другие периоды";
  const text = `К выплате на ${money(surplus)} меньше: переплачено за ${periods}`;
  return noticeHtml({ text, icon: "triangle-alert", tone: "warn" });
}

/** A day that is open is not in the pay, though it may have been paid before it was opened again. */
function openDaysHtml({ openDates, row }: Opening): Html {
  if (!openDates.length) return html``;
  const sum = money(row.openPaid);
  const paid = openDates.length === 1 ? `за него уже выплачено ${sum}` : `за них уже выплачено ${sum}`;
  const lines = [leftOutText(openDates), ...(row.openPaid ? [paid] : [])];
  return noticeHtml({ text: dotted(lines), icon: "calendar-clock", tone: "warn" });
}

/** Negative once more was paid than is owed. */
const balanceOf = (row: PayrollRow) => leftToPay(row) - overpaidOf(row);

function fieldsHtml(opening: Opening, currency: string): Html {
  const { row, period } = opening;
  return html`${personHtml({ name: row.employee || "—", note: payrollPeriodLabel(period) })}
    <div class="dialog-figures">
      <div><span class="caption">Начислено</span><b id="payoutComputed" class="title">${money(row.payout)}</b></div>
      <div><span class="caption">Уже выплачено</span><b id="payoutAlready" class="title">${money(row.paid)}</b></div>
    </div>
    ${overlapHtml(row, period)}${surplusHtml(row)}${openDaysHtml(opening)}
    ${moneyField({ name: "amount", label: "Сумма выплаты", currency, value: leftToPay(row) })}`;
}

export function createPayoutDialog({
  host,
  period,
  reload,
}: Payroll): (row: PayrollRow, openDates: readonly string[]) => void {
  const elements = findElements({
    payoutDialog: "dialog",
    payoutForm: "form",
    payoutWhose: "element",
    payoutFields: "element",
    payoutRemain: "element",
  });
  const pay = createCommand(host, { keyField: "client_key", failure: "Ошибка" });
  const amountField = () => fieldOf(elements.payoutForm, "amount");

  /** What the surplus pays besides, and what nobody owes. Where the server could not tell, the question says less. */
  async function surplusLines(amount: number, { row, openDates, city, period: paidFor }: Opening) {
    const asked = { city, employee_name: row.employee, amount: String(amount), ...payrollPayoutPeriod(paidFor) };
    const signal = AbortSignal.timeout(SIDE_LIMIT_MS);
    try {
      const answer = await readJson(host.transport, "/api/payroll/credits", asked, signal);
      const { credits, openPaid, overpaid } = parseCredits(accepted(answer, ""));
      const forOpen = money(openPaid - row.openPaid);
      return [
        ...credits.map((credit) => `${money(credit.amount)} зачтётся за ${paidPeriodText(credit)}`),
        openPaid > row.openPaid &&
          (openDates.length === 1 ? `${forOpen} зачтётся за незакрытый день` : `${forOpen} зачтётся за незакрытые дни`),
        overpaid > 0 && `Переплата составит ${money(overpaid)}`,
      ];
    } catch {
      return [];
    }
  }

  /** A sum that nobody meant, such as one typed behind the offered one, is money gone. */
  async function isMeant(amount: number, opening: Opening): Promise<boolean> {
    const left = leftToPay(opening.row);
    if (amount <= left || amount === opening.agreed) return true;
    const lines = [
      `Выплатить на ${money(amount - left)} больше, чем осталось?`,
      `Осталось ${money(left)}`,
      ...(await surplusLines(amount, opening)),
    ];
    if (!(await host.confirm(lines.filter(Boolean).join("\n"), { okLabel: `Выплатить ${money(amount)}` })))
      return false;
    opening.agreed = amount;
    return true;
  }

  async function submitPayout({ name, amount, note }: Typed, opening: Opening): Promise<Outcome | undefined> {
    if (!(await isMeant(amount, opening))) return undefined;
    const card = payrollEmpByName(host, name);
    const payee = card ? { employee_id: card.id } : { employee_name: name };
    const { row, city, period: paidFor } = opening;
    const known = {
      known_paid: row.paid + row.paidOverlapping,
      known_payout: row.payout,
      known_left: leftToPay(row),
    };
    const body = { city, amount, note, ...known, ...payrollPayoutPeriod(paidFor), ...payee };
    const outcome = await pay.send({ path: "/api/payroll/payout", body, key: opening.clientKey });
    if (!isFailed(outcome)) return outcome;
    return { ...outcome, message: failureText(outcome) };
  }

  const dialog = createFormDialog<Opening, Typed>(host, elements.payoutDialog, {
    fill(opening) {
      paintText(elements.payoutWhose, ` · ${opening.row.employee}`);
      paint(elements.payoutFields, fieldsHtml(opening, host.city.currency()));
    },
    read: (fields, { row }) => ({
      name: row.employee,
      amount: fields.money("amount", { zero: leftToPay(row) ? "Введи сумму выплаты" : "Выплачивать нечего" }),
      note: fields.text("note"),
    }),
    send: submitPayout,
    success: false,
    done(_outcome, { values: { amount, name } }) {
      host.toast(`Выплата проведена: ${money(amount)} · ${name || "—"}`, "success");
      return reload();
    },
    failed({ message }, { isLate }) {
      if (!isLate && (message === OTHER_AMOUNT || Object.values(OUTDATED).includes(message))) dialog.close();
      // Also after no answer: whoever gives up and opens the row anew must see the payout if it went through.
      void reload();
    },
  });

  function updatePayoutRemainder(): void {
    const opening = dialog.subject;
    const typed = readMoney(amountField().value);
    const left = opening && "amount" in typed ? balanceOf(opening.row) - typed.amount : undefined;
    paintText(elements.payoutRemain, left === undefined ? "—" : money(left));
    elements.payoutRemain.className = classes((left ?? 0) < 0 && "is-negative", left === 0 && "is-zero-remain");
  }

  elements.payoutForm.addEventListener("input", updatePayoutRemainder, { signal: host.signal });

  return function openPayoutDialog(row, openDates) {
    const opening: Opening = { row, openDates, city: host.city.code(), period: period(), clientKey: newClientKey() };
    if (!canManagePayouts(host) || !dialog.open(opening)) return;
    updatePayoutRemainder();
    amountField().focus();
  };
}
