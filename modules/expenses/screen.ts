import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { canonCategory } from "../../lib/domain/expenses";
import type { Book, Part } from "./context";

declare global {
  interface Globals {
    /** How many writes of expenses are unanswered; nothing before the book is loaded. */
    expenseWritesInFlight(): number | undefined;
  }
}

export default defineScreen({
  routes: ["finance", "finance-ad"],
  ifLoaded: ["expenseWritesInFlight"],
  mount(host) {
    const { financePage: page } = findElements({ financePage: "element" });
    let stay: Visit | undefined;
    let writesInFlight = 0;

    const book: Book = {
      host,
      page,
      isOpen: () => stay !== undefined,
      kind: () => (stay?.route === "finance-ad" ? "ad" : "expense"),
      record: () => undefined,
      canonCategory: (typed) => canonCategory(typed),
      repaint,
      reload: load,
      whileWriting(write) {
        writesInFlight += 1;
        return write.finally(() => writesInFlight--);
      },
    };
    const parts: Part[] = [];

    function repaint(): void {
      if (book.isOpen()) for (const part of parts) part.paint?.();
    }

    async function load(): Promise<boolean> {
      const visit = stay;
      if (visit) await Promise.all(parts.map((part) => part.load?.(visit)));
      repaint();
      return true;
    }

    return {
      open(visit) {
        stay = visit;
        return load();
      },
      close() {
        stay = undefined;
      },
      expenseWritesInFlight: () => writesInFlight,
    };
  },
});
