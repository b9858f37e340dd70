/*
 * Attaches receipts to expenses, serves them and takes them off again, for management only. Each
 * request finds its expense first and looks for the file only among the files of that expense.
 * Upload and deletion both build a new list of files and hand it to changeExpense, then answer
 * with the file and the expense as it stands after the change. An upload can also name an expense
 * by the key of its creation, and it can put a rejected expense back to pending.
 */
import type { ExpenseFileReply, ExpenseFilesReply } from "../../contracts/expense-files";
import { asRecord, asText } from "../../lib/parse";
import { expenseRecord, namedExpense } from "../expenses/records";
import { changeExpense, newTwins } from "../expenses/trail";
import type { Call } from "../ground/call";
import { fileResponse, MEGABYTE, PICTURE_TYPES, readUpload, storeFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { keptWrite } from "../ground/idempotency";
import { isManagement } from "../ground/rights";
import { read, write } from "../ground/route";
import { fileRecord } from "./views";

const RECEIPT_RULES = {
  maxBytes: 20 * MEGABYTE,
  only: { types: [...PICTURE_TYPES, "application/pdf"], refusal: "Только PNG, JPG, WebP или PDF" },
};

function namedFile(call: Call) {
  const found = namedExpense(call);
  // The file may be undefined here, as when the id belongs to another expense. The handlers pass
  // it through present, which turns that into a 404.
  return { ...found, file: found.record.files.find(({ id }) => id === call.input.fileId) };
}

/** Asked only after the city's right, so that a stranger cannot tell which files exist. */
function present<File>(file: File | undefined): File {
  if (!file) throw new Refusal(404, "Файл не найден");
  return file;
}

/** A device that lost its page while the expense was on its way knows only the key of that creation. */
function expenseOfUpload(call: Call) {
  const id = asText(call.input.id);
  // An ordinary id goes the usual way. For "local-abc" the kept reply of the write with the key
  // "abc" is looked up, and the upload is refused if it holds no item.
  if (!id.startsWith("local-")) return namedExpense(call);
  const { item } = asRecord(keptWrite(call, id.slice("local-".length))?.reply);
  if (!item) throw new Refusal(422, "Расход не сохранился, поэтому чек не прикреплён. Добавь расход заново");
  // The real id replaces the local one in a copy of the input, so this expense goes through the
  // same lookup as one named directly.
  return namedExpense({ ...call, input: { ...call.input, id: asRecord(item).id } });
}

const serveFile = (address: `GET /${string}`) =>
  read(address, { who: isManagement, find: namedFile, reply: (_call, { file }) => fileResponse(present(file)) });

const SAME_IS_THERE =
  "Такой же расход уже записан, поэтому этот остаётся отклонённым. Если это другой, исправь его комментарий и приложи чек снова";

export const routes = [
  read("GET /api/expenses/:id/files", {
    who: isManagement,
    find: namedExpense,
    reply: (_call, { city, record }): ExpenseFilesReply => ({
      ok: true,
      items: record.files.map(fileRecord),
      missing: 0,
      expense: expenseRecord(city, record),
    }),
  }),
  serveFile("GET /api/expenses/:id/files/:fileId"),
  // The client has made its photos small already.
  serveFile("GET /api/expenses/:id/files/:fileId/thumb"),
  read("GET /api/expenses/:id/receipt", {
    who: isManagement,
    find: namedExpense,
    // The receipt is the first of the expense's files. An expense without files gives a 404.
    reply: (_call, { record }) => fileResponse(present(record.files[0])),
  }),
  write("POST /api/expenses/:id/files", {
    who: isManagement,
    find: expenseOfUpload,
    // The size and type rules are applied while the upload is read, and apply receives the result.
    // A file without a name is called "чек".
    prepare: ({ input }) => readUpload(asText(input.name) || "чек", input.dataBase64, RECEIPT_RULES),
    apply(call, found, upload): ExpenseFileReply {
      const { city, record } = found;
      const file = storeFile(call.world, upload);
      // A new receipt answers a rejection.
      const approval = record.approval === "rejected" ? "pending" : record.approval;
      // Nobody can be asked: the receipt may have waited on a device. What stood there before the rejection is another expense.
      const { decided } = record;
      // Twins are sought for the expense as it would be after the upload. Only those later than
      // the decision stand in the way: with a rejection at 10:00, a twin from 11:00 refuses the
      // receipt and one from 9:00 does not.
      if (decided && newTwins(call, found, { ...record, approval }).some(({ at }) => at > decided.at))
        throw new Refusal(422, SAME_IS_THERE);
      // The receipt and the approval go into one change, so the expense does not return to pending
      // without its new file.
      changeExpense(call, found, { action: "expense.file.upload" }, { files: [...record.files, file], approval });
      return { ok: true, item: fileRecord(file), expense: expenseRecord(city, record) };
    },
  }),
  write("DELETE /api/expenses/:id/files/:fileId", {
    who: isManagement,
    find: namedFile,
    apply(call, found): ExpenseFileReply {
      const { city, record } = found;
      // Has to come before the filter: an undefined file would take nothing out of the list, and a
      // deletion would still be passed on.
      const file = present(found.file);
      const files = record.files.filter((other) => other !== file);
      changeExpense(call, found, { action: "expense.file.delete" }, { files });
      return { ok: true, item: fileRecord(file), expense: expenseRecord(city, record) };
    },
  }),
];
