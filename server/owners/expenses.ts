// The directors' own expenses and refunds. They change the owners' shares, and no city's figures.
import type { ReceiptCollection } from "../../contracts/receipts";
import { type DirectorExpense, directorExpenseItem, directorExpensesOf } from "../director/records";
import { readsDirectorBoard } from "../director/rights";
import { directorWrite } from "../director/writes";
import { auditTrail } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { readDate, readReason, readText } from "../ground/fields";
import { fileFacts, fileResponse, storeFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { noCity } from "../ground/rights";
import { read } from "../ground/route";
import { demandNoUnseenTwin } from "../ground/twins";
import { demandMoneyUnlocked } from "../summary/money-guard";
import {
  demandAsShown,
  demandMonthOfBooks,
  demandNotVoided,
  namedRecord,
  readReceipt,
  readSignedAmount,
  readVoiding,
} from "./rules";

const MAX_RECEIPTS = 10;

const namedExpense = namedRecord(directorExpensesOf);

const trail = auditTrail<DirectorExpense>({
  entity: "dir_expense",
  right: readsDirectorBoard,
  // The trail gets facts about the files, not the stored files themselves, and a plain true or
  // false in place of the voiding's details.
  describe: ({ id, date, amount, comment, files, voided }) => ({
    id,
    city: null,
    fields: { date, amountMinor: amount * 100, comment, voided: Boolean(voided), files: files.map(fileFacts) },
    target: { route: "dir", businessDate: date, recordLabel: comment },
  }),
});

/**
 * Reads and checks an expense for both creating and correcting, and changes nothing itself. The
 * month comes from the date, "2026-07-10" giving "2026-07". A month before the books began is
 * refused first, then one whose money is locked.
 */
function readExpense({ world, input }: Call) {
  const date = readDate(input.date);
  const fields = { date, amount: readSignedAmount(input.amount), comment: readText(input.comment, "Комментарий", 300) };
  demandMonthOfBooks(world, date.slice(0, 7));
  demandMoneyUnlocked({ world }, date);
  return fields;
}

function receiptsOf({ files }: DirectorExpense): ReceiptCollection {
  const items = files.map(({ id, name, type }) => ({ id, name, isImage: type.startsWith("image/"), missing: false }));
  return { items, count: items.length, missing: 0 };
}

/** Of other partners, who say the same in their own words: one's own repeat is known by its key. */
function twinsOf({ world, account }: Call, { date, amount }: ReturnType<typeof readExpense>) {
  // A twin has the same date and the same amount; the comment isn't compared but handed on as
  // `about`, so that a person can judge. Voided records don't count, since their money is no
  // longer in the books.
  return directorExpensesOf(world)
    .filter((known) => known.date === date && known.amount === amount)
    .filter((known) => !known.voided && known.by !== account.fullName)
    .map(({ id, by, at, comment: about }) => ({ id, by, at, about }));
}

/** A link that a person follows, as against a script's request. */
function isNavigation({ http }: RequestCall): boolean {
  return http.req.header("Accept")?.includes("text/html") === true;
}

export const expenseRoutes = [
  directorWrite("POST /api/dir-expenses", {
    find: noCity,
    apply(call) {
      const { world, account } = call;
      // The order matters: the fields are needed to look for twins, and both checks must pass
      // before the record is pushed and the trail told of it.
      const fields = readExpense(call);
      demandNoUnseenTwin(twinsOf(call, fields), call.input.beside, "Такая запись уже есть");
      const expense = { ...fields, id: newId(world), files: [], by: account.fullName, at: world.now() };
      directorExpensesOf(world).push(expense);
      trail.created(call, expense, { action: "dir_expense.create" });
      return { ok: true, item: directorExpenseItem(expense) };
    },
  }),
  directorWrite("PUT /api/dir-expenses/:id", {
    find: namedExpense,
    apply(call, { record }) {
      demandNotVoided(record);
      // This guards the month that the expense leaves, and readExpense below guards the one it
      // goes to. Without both, a correction could move money out of a closed month or into one.
      demandMoneyUnlocked(call, record.date);
      // The old item is built before the record is overwritten, as the reply carries both states.
      const [before, next] = [directorExpenseItem(record), readExpense(call)];
      const { date, amount, comment } = record;
      demandAsShown(call.input, { date, amount, comment }, next, trail.lastChange(call, record.id));
      const note = { action: "dir_expense.update", reason: readReason(call.input.reason) } as const;
      trail.changed(call, record, note, () => Object.assign(record, next));
      return { ok: true, before, item: directorExpenseItem(record) };
    },
  }),
  directorWrite("DELETE /api/dir-expenses/:id", {
    find: namedExpense,
    apply(call, { record }) {
      // A second press succeeds without touching the record, so the first voiding keeps its
      // author, time and reason.
      if (record.voided) return { ok: true, dedup: true };
      demandMoneyUnlocked(call, record.date);
      // Only the amount is compared, so `before` must hold the amount alone. With no wanted state
      // given, an outdated amount is refused.
      demandAsShown(call.input, { amount: record.amount });
      const voided = readVoiding(call);
      const note = { action: "dir_expense.delete", reason: voided.reason } as const;
      // The expense stays in the list and is only marked, so it can still be found by id and its
      // receipts read.
      trail.changed(call, record, note, () => Object.assign(record, { voided }));
      return { ok: true };
    },
  }),
  read("GET /api/dir-expense-receipt", {
    who: readsDirectorBoard,
    find: namedExpense,
    reply(call, { record }) {
      const { fileId } = call.input;
      // One address serves two answers. A script that names no file gets the list as JSON, while a
      // followed link or a named file gets the file itself.
      if (fileId === undefined && !isNavigation(call)) return { ok: true, ...receiptsOf(record) };
      // Without a fileId the first file is taken; an expense with no files ends in the 404 below.
      const file = record.files.find(({ id }) => fileId === undefined || id === fileId);
      if (!file) throw new Refusal(404, "Файл не найден");
      return fileResponse(file);
    },
  }),
  directorWrite("POST /api/dir-expense-receipt", {
    find: namedExpense,
    prepare: readReceipt,
    apply(call, { record }, upload) {
      // There is no check of locked money here, so a closed month's expense can still get its
      // receipts. With ten files attached, the eleventh is refused before it is stored.
      demandNotVoided(record);
      if (record.files.length >= MAX_RECEIPTS)
        throw new Refusal(422, `Можно прикрепить не больше ${MAX_RECEIPTS} чеков`);
      const file = storeFile(call.world, upload);
      trail.changed(call, record, { action: "dir_expense.receipt.upload" }, () => record.files.push(file));
      return { ok: true, item: { id: file.id }, ...receiptsOf(record) };
    },
  }),
  directorWrite("DELETE /api/dir-expense-receipt", {
    find: namedExpense,
    apply(call, { record }) {
      demandNotVoided(record);
      // A new array is built and assigned inside the callback, so the record still has its old
      // files when the trail receives it. An unknown fileId removes nothing, and the reply lists
      // the same receipts.
      const files = record.files.filter(({ id }) => id !== call.input.fileId);
      trail.changed(call, record, { action: "dir_expense.receipt.delete" }, () => Object.assign(record, { files }));
      return { ok: true, ...receiptsOf(record) };
    },
  }),
];
