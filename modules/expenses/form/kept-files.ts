// The receipts of an expense that have not left yet: to take the next photo a phone may end the page. From the press of
// «Сохранить» the outbox has them.
import type { Host } from "../../../contracts/host";
import { receiptActor } from "../../../lib/domain/receipts";
import { newClientKey } from "../../../lib/net/client-key";
import { keepForPage, receiptScope } from "../../../lib/screen/files/kept-receipts";
import { type CityBook, type Draft, mayHaveArrived } from "./draft";

export function createKeptFiles({ state, signal }: Pick<Host, "state" | "signal">) {
  const keys = new Map<File, string>();
  /** Until their expense is refused the outbox has them. */
  const pressed = new WeakSet<File>();
  const kept = keepForPage(signal);
  const scopeOf = ({ city, kind }: CityBook) => receiptScope(receiptActor(state), "/api/expenses", { city, kind });

  function drop(files: readonly File[]): void {
    for (const file of files) {
      const key = keys.get(file);
      if (key) void kept.drop(key);
      keys.delete(file);
    }
  }

  return {
    drop,

    keep(draft: Draft): void {
      const isInOutbox = (file: File) => pressed.has(file) && mayHaveArrived(draft);
      // The server offers again what came from the share sheet.
      const isKept = (file: File) => keys.has(file) || draft.stagedIds.has(file) || isInOutbox(file);
      for (const file of draft.files.filter((each) => !isKept(each))) {
        const key = newClientKey();
        keys.set(file, key);
        void kept.keep({ key, file, scope: scopeOf(draft) });
      }
    },

    /** From now on the outbox has them. */
    handOver(files: readonly File[]): void {
      drop(files);
      for (const file of files) pressed.add(file);
    },

    hasLeft: async (book: CityBook) => (await kept.left(scopeOf(book))).length > 0,

    /** What a page that is gone has left. Another tab's form has its own. */
    async recall(draft: Draft, take: (files: File[]) => boolean): Promise<void> {
      const left = await kept.left(scopeOf(draft));
      if (left.length && take(left.map(({ file }) => file))) for (const { forget } of left) void forget();
    },
  };
}
