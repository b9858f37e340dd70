// Two running ledgers of a debt: a start, and dated operations. They belong to no month and enter no other figure.
import type { DebtLedger, DebtLedgerKey, DirectorDebtsLedger } from "../../contracts/director";
import { DDBT_LEDGERS, DDBT_TITLES } from "../../lib/domain/debts";
import { MAX_AMOUNT, sumOf } from "../../lib/domain/money";
import { readsDirectorBoard } from "../director/rights";
import { directorWrite } from "../director/writes";
import { auditTrail } from "../ground/audit";
import { readChoice, readDate, readText, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { noCity } from "../ground/rights";
import { read } from "../ground/route";
import { utcTime, type World } from "../ground/world";
import { type DebtEntry, debtEntriesOf, debtStartsOf } from "./debt-records";
import { demandAsShown, namedRecord, readSignedAmount } from "./rules";

const entryTrail = auditTrail<DebtEntry>({
  entity: "dir_debt",
  right: readsDirectorBoard,
  // The books hold whole units and the trail gets minor ones: an amount of 1000 goes in as 100000.
  describe: ({ id, ledger, date, amount, comment }) => ({
    id,
    city: null,
    fields: { ledger, date, amountMinor: amount * 100, comment },
    target: { route: "dir", businessDate: date, recordLabel: comment },
  }),
});

const startsTrail = auditTrail<Record<DebtLedgerKey, number>>({
  entity: "dir_debt",
  right: readsDirectorBoard,
  // The two starts are one record with no id of its own, so the trail knows it by the fixed id
  // "start".
  describe: ({ kantora, kardo }) => ({
    id: "start",
    city: null,
    fields: { kantoraMinor: kantora * 100, kardoMinor: kardo * 100 },
    target: { route: "dir" },
  }),
});

const namedEntry = namedRecord(debtEntriesOf);

function ledgerOf(world: World, key: DebtLedgerKey): DebtLedger {
  const entries = debtEntriesOf(world).filter(({ ledger }) => ledger === key);
  // The filter has made a new array, so sorting it leaves the stored order alone. The sort is
  // stable and the reversal comes after it, so the newest date is first and, within a date, the
  // entry added last: A and B of the 10th and C of the 9th come out as B, A, C.
  const items = entries.sort((a, b) => a.date.localeCompare(b.date)).reverse();
  // With a start of 450000 and operations of 1000 and -200, operations is 800 and the total
  // 450800.
  const [start, operations] = [debtStartsOf(world)[key], sumOf(items, ({ amount }) => amount)];
  return { title: DDBT_TITLES[key], start, operations, total: start + operations, items };
}

export const debtRoutes = [
  read("GET /api/dir/debts", {
    who: readsDirectorBoard,
    find: noCity,
    reply({ world }): DirectorDebtsLedger {
      const ledgers = { kantora: ledgerOf(world, "kantora"), kardo: ledgerOf(world, "kardo") };
      return { ok: true, ledgers, grandTotal: ledgers.kantora.total + ledgers.kardo.total };
    },
  }),
  directorWrite("POST /api/dir/debts", {
    find: noCity,
    apply(call) {
      const { world, account, input } = call;
      // The fields are read before anything is stored, so a refused one leaves the ledger as it
      // was.
      const entry: DebtEntry = {
        ledger: readChoice(input.ledger, "Леджер", DDBT_LEDGERS),
        date: readDate(input.date),
        amount: readSignedAmount(input.amount),
        comment: readText(input.comment, "Комментарий", 300),
        id: newId(world),
        author: account.fullName,
        createdAt: utcTime(world.now()),
      };
      // The same operation pressed again, because nobody heard of the first: its ledger has moved since it was shown.
      if (input.expectedTotal !== undefined && input.expectedTotal !== ledgerOf(world, entry.ledger).total)
        throw new Refusal(409, "Леджер уже изменился — проверь последние операции и повтори", {
          code: "LEDGER_CHANGED",
        });
      debtEntriesOf(world).push(entry);
      entryTrail.created(call, entry, { action: "dir_debt.create" });
      return { ok: true, id: entry.id };
    },
  }),
  directorWrite("DELETE /api/dir/debts/:id", {
    find: namedEntry,
    apply(call, { record }) {
      const entries = debtEntriesOf(call.world);
      // The search is by identity, and namedEntry took the record from this same list. A copy
      // would give -1, and splice would then remove the last entry instead.
      entries.splice(entries.indexOf(record), 1);
      entryTrail.removed(call, record, { action: "dir_debt.delete" });
      return { ok: true };
    },
  }),
  directorWrite("PUT /api/dir/debts/start", {
    find: noCity,
    apply(call) {
      // A start may be below zero, unlike a pay-in, so the lower bound is passed explicitly.
      const readStart = (key: DebtLedgerKey) => readWhole(call.input[key], DDBT_TITLES[key], -MAX_AMOUNT);
      // Both starts must be sent, even if one stays the same: a missing one refuses the whole
      // write before either is changed.
      const [starts, next] = [debtStartsOf(call.world), { kantora: readStart("kantora"), kardo: readStart("kardo") }];
      demandAsShown(call.input, starts, next);
      // The values are copied into the stored object, because debtStartsOf hands out that object
      // and replacing the local variable would change nothing.
      startsTrail.changed(call, starts, { action: "dir_debt.start" }, () => Object.assign(starts, next));
      return { ok: true };
    },
  }),
];
