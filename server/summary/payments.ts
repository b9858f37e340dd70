// A day's money leaves as the transfer to the company and as payouts; each is marked as made and proven by receipts.
import type { ReceiptCollection, ReceiptFile } from "../../contracts/receipts";
import type { RegionalSalaryMarksRecord, ShipmentMarksRecord } from "../../contracts/summary";
import { payrollRange } from "../../lib/domain/calendar";
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { holderOf } from "../cities/holders";
import type { Call } from "../ground/call";
import { readMonth, readWhole } from "../ground/fields";
import { fileResponse, MEGABYTE, PICTURE_TYPES, readUpload, storeFile, type Upload } from "../ground/files";
import { type Body, Refusal } from "../ground/http";
import { fileObservation, readBoundary } from "../ground/read-boundary";
import { isApprover, isManagement, namedCity, type Right } from "../ground/rights";
import { type Route, read, write } from "../ground/route";
import type { Account, Author, City } from "../ground/world";
import { namedDay } from "../workday/days";
import { type DayMoney, type DayWork, financeOf } from "../workday/finance";
import type { Day, Payment } from "../workday/records";
import { paymentTrails } from "../workday/trails";
import { workBetween, workOn } from "./periods";

type Kind = keyof Day["payments"];

const MAX_RECEIPTS = 10;
const MOST_PAID = 100_000_000_000;

const TITLES = {
  shipment: "отправка",
  regional: "выплата регионалу",
  director: "выплата региональному директору",
};

const MARKS = {
  shipment: "payment.mark",
  regional: "regional_salary.mark",
  director: "director_salary.mark",
} as const;

const RECEIPT_RULES = {
  maxBytes: 20 * MEGABYTE,
  only: { types: [...PICTURE_TYPES, "application/pdf"], refusal: "Чек — это PNG, JPG, WebP или PDF" },
};

const makesPayments: Right = (account) =>
  isApprover(account) || (isManagement(account) && account.rights.access_role === "regional");

/** How one of a day's payments stands to the amount that is now due. */
export function paymentState(payment: Payment, amount: number) {
  const { markedAmount, receipts } = payment;
  const isMade = markedAmount !== undefined;
  return {
    isMade,
    /** What was paid, where that is another sum by now. */
    outdatedAmount: isMade && markedAmount !== amount ? markedAmount : undefined,
    receipt: receipts.length ? collection(payment) : null,
  };
}

/** Of the closed days' transfers, what the company does not have yet. What it owes for another day is not taken off. */
export function unsentOf(city: City, days: readonly DayMoney[]): number {
  return sumOf(days, ({ date, transfer }) => {
    const { isClosed, payments } = workOn(city, date);
    return isClosed ? Math.max(0, transfer - (payments.shipment.markedAmount ?? 0)) : 0;
  });
}

function amountDue(day: Day | DayWork, kind: Kind): number {
  const money = financeOf(day);
  return kind === "shipment" ? money.transfer : leaderPay(money, kind);
}

function payoutKind({ kind }: Body): Kind {
  return kind === "director" ? "director" : "regional";
}

export function payoutAccess(account: Account) {
  const writes = !account.rights.read_only_admin;
  const canAttach = writes && makesPayments(account);
  return { canMark: canAttach, canAttach, canDelete: writes && isApprover(account) };
}

function collection({ receipts }: Payment): ReceiptCollection & { primary?: ReceiptFile } {
  const items = receipts.map(({ id, name, type }) => ({
    id,
    name,
    isImage: type.startsWith("image/"),
    missing: false,
  }));
  return { items, primary: items[0], count: items.length, missing: 0 };
}

function byDate<Value>(days: readonly DayWork[], valueOfDay: (day: DayWork) => Value | false): Record<string, Value> {
  return Object.fromEntries(
    days.flatMap((day) => {
      const value = valueOfDay(day);
      return value === false ? [] : [[day.date, value]];
    }),
  );
}

function readMonthOfPayments(city: City, input: Body, kind: Kind) {
  const month = readMonth(input.month);
  const days = workBetween(city, payrollRange(month, "month"));
  const marks = byDate(days, ({ payments }) => payments[kind].markedAmount !== undefined);
  const receipts = byDate(days, ({ payments }) => payments[kind].receipts.length > 0 && collection(payments[kind]));
  const outdated = byDate(days, (day) => {
    const previous = day.payments[kind].markedAmount;
    const current = amountDue(day, kind);
    return previous !== undefined && previous !== current && { previous, current };
  });
  return { days, outdated, reply: { city: city.code, month, marks, receipts } };
}

/** A request that forgets to say which must not take a mark off. */
function readMark(value: unknown): boolean {
  if (typeof value !== "boolean") throw new Refusal(400, "Укажи, поставить отметку или снять");
  return value;
}

/** What was paid is what the person saw. If the day has moved on since, the mark stands for review at once. */
function paidAmount({ amount }: Body, due: number): number {
  return amount === undefined ? due : readWhole(amount, "Сумма", -MOST_PAID, MOST_PAID);
}

/** Pays the rest of a changed sum, or takes back the surplus: whoever presses has seen what was paid, and by whom it was is no matter. */
function isDifference({ paidBefore }: Body, { markedAmount }: Payment): boolean {
  if (paidBefore === undefined) return false;
  if (paidBefore === markedAmount) return true;
  throw new Refusal(409, "Выплату тем временем отметили заново — сверь суммы и повтори", { code: "PAYMENT_CHANGED" });
}

function mark(call: Call, day: Day, kind: Kind, made: boolean) {
  const { markedAmount, markedBy, receipts } = day.payments[kind];
  const isSettled = made && isDifference(call.input, day.payments[kind]);
  const isColleagues =
    !isSettled && markedAmount !== undefined && markedBy !== undefined && markedBy !== call.account.id;
  // Whoever presses now still had it before them as not paid, so the same money may have left twice.
  if (made && isColleagues)
    throw new Refusal(409, "Это уже отметил другой руководитель — проверь, не ушли ли деньги дважды", {
      code: "ALREADY_MARKED",
    });
  // Money that was sent must not come to stand as unsent by a press that did not know whose mark it is.
  if (!made && isColleagues && call.input.markedBy !== markedBy) {
    const name = call.world.accounts.find(({ id }) => id === markedBy)?.fullName ?? "";
    const message = `Эту отметку поставил другой руководитель: ${name}. Снимай её, только если деньги не ушли`;
    throw new Refusal(409, message, { code: "MARKED_BY_OTHER", markedBy });
  }
  // A director's payout that was marked before may be marked anew, for the amount that is due by now.
  if (made && kind === "director" && markedAmount === undefined && !receipts.length)
    throw new Refusal(422, "Сначала прикрепи скрин перевода");
  const paid = made ? paidAmount(call.input, amountDue(day, kind)) : undefined;
  const note = {
    action: MARKS[kind],
    summary: `${TITLES[kind]} — отметка ${isSettled ? "обновлена" : made ? "поставлена" : "снята"}`,
  } as const;
  paymentTrails[kind].changed(call, { day }, note, () => {
    Object.assign(day.payments[kind], { markedAmount: paid, markedBy: made ? call.account.id : undefined });
  });
  return { ok: true } as const;
}

function attachReceipt(author: Author, day: Day, kind: Kind, upload: Upload): Payment {
  const payment = day.payments[kind];
  if (payment.receipts.length >= MAX_RECEIPTS)
    throw new Refusal(422, `Можно прикрепить не больше ${MAX_RECEIPTS} чеков`);
  const note = { action: "payment.receipt.upload", summary: `${TITLES[kind]} — прикреплён чек` } as const;
  paymentTrails[kind].changed(author, { day }, note, () => payment.receipts.push(storeFile(author.world, upload)));
  return payment;
}

function removeReceipt(author: Author, day: Day, kind: Kind, fileId: unknown): Payment {
  const payment = day.payments[kind];
  const place = payment.receipts.findIndex(({ id }) => id === fileId);
  const note = { action: "payment.receipt.delete", summary: `${TITLES[kind]} — удалён чек` } as const;
  if (place >= 0) paymentTrails[kind].changed(author, { day }, note, () => payment.receipts.splice(place, 1));
  return payment;
}

function receiptRoutes(path: `/${string}`, attaches: Right, kindOf: (input: Body) => Kind): Route[] {
  return [
    read(`GET ${path}`, {
      who: isManagement,
      find: namedDay,
      reply({ input }, day) {
        const payment = day.payments[kindOf(input)];
        if (input.fileId === undefined) return { ok: true, ...collection(payment) };
        const file = payment.receipts.find(({ id }) => id === input.fileId);
        if (!file) throw new Refusal(404, "Файл не найден");
        return fileResponse(file);
      },
    }),
    write(`POST ${path}`, {
      who: attaches,
      find: namedDay,
      settlesDebts: true,
      prepare: ({ input }) => readUpload(input.name, input.dataBase64, RECEIPT_RULES),
      apply: (call, day, upload) => ({ ok: true, ...collection(attachReceipt(call, day, kindOf(call.input), upload)) }),
    }),
    write(`DELETE ${path}`, {
      who: isApprover,
      find: namedDay,
      settlesDebts: true,
      apply: (call, day) => ({
        ok: true,
        ...collection(removeReceipt(call, day, kindOf(call.input), call.input.fileId)),
      }),
    }),
  ];
}

export const paymentRoutes = [
  read("GET /api/shipment-marks", {
    who: isManagement,
    find: namedCity,
    reply(call, { city }): ShipmentMarksRecord {
      const { reply, outdated } = readMonthOfPayments(city, call.input, "shipment");
      const reviews = Object.entries(outdated).map(([date, { previous, current }]) => [
        date,
        { reason: "transfer_changed", previousTransfer: previous, currentTransfer: current },
      ]);
      const boundary = readBoundary(call);
      const observed = { readBoundary: boundary, fileObservation: fileObservation(boundary) };
      return { ok: true, ...reply, reviews: Object.fromEntries(reviews), reviewsState: "confirmed", ...observed };
    },
  }),
  write("POST /api/shipment-marks", {
    who: makesPayments,
    find: namedDay,
    settlesDebts: true,
    apply: (call, day) => mark(call, day, "shipment", readMark(call.input.sent)),
  }),
  read("GET /api/regional-salary-marks", {
    who: isManagement,
    find: namedCity,
    reply({ account, input }, { city }): RegionalSalaryMarksRecord {
      const { days, reply, outdated } = readMonthOfPayments(city, input, "regional");
      // The client prefers these to the day's live figure, so an open day must not be among them.
      const amounts = byDate(days, (day) => day.isClosed && amountDue(day, "regional"));
      const regionalUserId = holderOf(city, "regional").account?.id;
      return { ok: true, ...reply, amounts, invalidated: outdated, regionalUserId, ...payoutAccess(account) };
    },
  }),
  write("POST /api/regional-salary-marks", {
    who: makesPayments,
    find: namedDay,
    settlesDebts: true,
    apply: (call, day) => mark(call, day, payoutKind(call.input), readMark(call.input.paid)),
  }),
  ...receiptRoutes("/api/shipment-receipt", isManagement, () => "shipment"),
  ...receiptRoutes("/api/regional-salary-receipt", makesPayments, payoutKind),
];
