// An expense's receipts. What did not get through waits here until the same person opens that expense's dialog.

import { formatDayShort } from "../../../../lib/domain/dates";
import { receiptActor } from "../../../../lib/domain/receipts";
import { globals } from "../../../../lib/globals";
import { newClientKey } from "../../../../lib/net/client-key";
import { asRecord, errorMessage } from "../../../../lib/parse";
import { dropReceipt, keepReceipt, receiptScope } from "../../../../lib/screen/files/kept-receipts";
import { roubles } from "../../format";
import type { Finance } from "../context";
import { dirReceiptUpload } from "../receipt-files";

const RECEIPTS = "/api/dir-expense-receipt";

export type ExpenseReceipts = ReturnType<typeof createExpenseReceipts>;

export function createExpenseReceipts(finance: Finance) {
  const dirExpensePending = new Map<string, File[]>();
  // The key belongs to the File object, so sending the same object again repeats its key. Being
  // weak, the map does not keep a file in memory.
  const keys = new WeakMap<File, string>();
  const dirExpensePendingKey = (id: string) => `${finance.actor()}:${id}`;

  function clientKeyFor(file: File): string {
    const key = keys.get(file) ?? `dir-receipt:${newClientKey()}`;
    keys.set(file, key);
    return key;
  }

  /** One after another. Answers the files that failed. */
  async function dirbUploadExpenseFiles(id: string, files: readonly File[], isSameActor: () => boolean) {
    // Taken before the first await, so the failed files are filed under the person who started the
    // upload.
    const pendingKey = dirExpensePendingKey(id);
    const failed: File[] = [];
    // Where the shared dialog looks for them, should this page go.
    const scope = receiptScope(receiptActor(finance.host.state), RECEIPTS, { id });
    // The whole batch is put away before the first upload starts. If the page goes during the
    // first file, the later ones have been kept too.
    await Promise.all(files.map((file) => keepReceipt({ key: clientKeyFor(file), file, scope })));
    for (const file of files) {
      try {
        const upload = { path: RECEIPTS, id, file, clientKey: clientKeyFor(file), isSameActor } as const;
        const reply = await dirReceiptUpload(finance, upload);
        // A reply without an item id counts as a failure, so the file is not dropped from the kept
        // ones.
        if (!asRecord(reply.item).id) throw new Error("Сервер не подтвердил сохранение квитанции");
        await dropReceipt(clientKeyFor(file));
      } catch (error) {
        failed.push(file);
        finance.host.toast(`${file.name}:\n${errorMessage(error, "Чек не загрузился")}`, "error");
      }
    }
    // Replaces what waited for this expense earlier. After a change of person nothing is stored in
    // this map.
    if (failed.length && isSameActor()) dirExpensePending.set(pendingKey, failed);
    return failed;
  }

  async function dirbPickExpenseReceipt(id: string): Promise<void> {
    const [pendingKey, item] = [dirExpensePendingKey(id), finance.expense(id)];
    // The list is gone for a moment while the month is read again, which this very dialog causes.
    const known = () => finance.expense(id) ?? (finance.director.summary() ? item : undefined);
    // Without a known expense the comparison with false fails, so attaching and deleting are both
    // refused.
    const mayChange = () => known()?.reversed === false && !finance.isReadOnly(finance.reads.data.dirExpenses);
    const dialog = await globals.openFinanceReceipts({
      endpoint: RECEIPTS,
      params: { id },
      title: "Квитанции расхода",
      subtitle: item && `${formatDayShort(item.date)} · ${roubles(item.amount)}`,
      isCurrent: finance.captureMonth(),
      canAttach: mayChange,
      canDelete: mayChange,
      files: dirExpensePending.get(pendingKey),
      clientKeyFor,
      // The month is read again if the counts differ: two files in the dialog against one in the
      // list cause a reread, two against two do not.
      onChange: (files) => (files?.count ?? 0) === finance.expense(id)?.fileCount || finance.reread(),
    });
    // The deletion answers true if files were waiting, and just then is a repaint needed to clear
    // the row's unsent mark.
    if (dialog && dirExpensePending.delete(pendingKey)) finance.director.repaint();
  }

  return {
    dirbUploadExpenseFiles,
    dirbPickExpenseReceipt,
    hasUnsent: (id: string) => dirExpensePending.has(dirExpensePendingKey(id)),
  };
}
