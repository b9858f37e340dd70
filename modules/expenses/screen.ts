/*
 * Runs the expense book on two routes, one for ordinary expenses and one for advertising. The
 * frame, report, list and rail share one `book` object, whose functions look up the filters, kind
 * and data at the moment of the call. A visit goes through `open` to `load`, which reads the rows,
 * the report line and the side lists together; a change of filters goes through `choose` and reads
 * the rows again. What arrives comes back through `repaint`, which paints the parts in turn.
 * `stay` holds the current visit, and without it nothing is read for the rows or painted.
 */
import type { ExpenseKind, ExpenseRecord } from "../../contracts/expenses";
import type { LiveReloadContext } from "../../contracts/live";
import type { RevealTarget, Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { isMonthIso } from "../../lib/domain/calendar";
import { decidedFacts, EXPENSE_KINDS } from "../../lib/domain/expenses";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { bindPastedPictures } from "../../lib/screen/files/intake";
import { createJustChanged } from "../../lib/screen/just-changed";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createPresentation } from "../../lib/screen/look/presentation";
import { revealRow } from "../../lib/screen/reveal";
import { type Catalogue, loadExpenseCategories } from "./categories/catalogue";
import type { Book, Part } from "./context";
import { type Filters, PAGE_SIZE, periodScope, UNFILTERED } from "./filters";
import { createFrame } from "./frame";
import { bindKindSwitch, tellHowToSwitch } from "./kinds";
import { createList } from "./list";
import { onScreen } from "./on-screen";
import { createRail } from "./rail";
import { createBookRead } from "./read";
import type { BookData } from "./read/model";
import { createReport } from "./report";
import { createWrites } from "./writes";

declare global {
  interface Globals {
    /** How many writes of the expense book are unanswered; nothing before it is loaded. */
    expenseWritesInFlight(): number | undefined;
  }
}

export default defineScreen({
  routes: ["finance", "finance-ad"],
  ifLoaded: ["expenseWritesInFlight"],
  firstReads: [
    "/api/expenses?city={city}&kind=ad&period={month}&pending=0&sort=date&compact=1&limit=100&offset=0&snapshot=&selected=%5B%5D",
    "/api/expenses?city={city}&kind=expense&period={month}&pending=0&sort=date&compact=1&limit=100&offset=0&snapshot=&selected=%5B%5D",
    "/api/finance/report?city={city}&month={month}",
    "/api/expense-categories",
  ],
  mount(host) {
    const { financePage: page } = findElements({ financePage: "element" });
    const presentation = createPresentation({ screen: "finance" });
    // Changed in place and never replaced: the book hands out this very object, and a new one
    // would leave the parts with the old filters.
    const filters: Filters = { period: "cur", sort: "date", ...UNFILTERED };
    let stay: Visit | undefined;
    let kind: ExpenseKind = "expense";
    let city = "";
    // The catalogue painted last, kept to tell by identity whether another one has come.
    let shownCategories: Catalogue | undefined;

    const justChanged = createJustChanged<ExpenseRecord>(decidedFacts);
    // Some of these functions use `list` and `read`, which are created further down. The book can
    // be passed around before that, but `data`, `isConfirmed` and `amend` must not be called until
    // both exist.
    const book: Book = {
      host,
      page,
      filters,
      isOpen: () => stay !== undefined,
      isBoard: presentation.isBoard,
      kind: () => kind,
      // The day comes from the city and not from the device; "2026-06-20" is cut to "2026-06".
      currentMonth: () => host.city.businessDate().slice(0, 7),
      period: () => periodScope(filters.period, book.currentMonth()),
      mayWrite: () => Boolean(host.state.profile && !isReadOnlyProfile(host.state.profile)),
      mayApprove: () => globals.canApprove(),
      data: () => read.shown(),
      isConfirmed: () => read.confirmed() !== undefined,
      choose,
      turnPage,
      isJustChanged: justChanged.has,
      // An accepted write reaches the screen without a new read: the saved record is noted as
      // changed, then replaces what the list and the read hold.
      amend(saved) {
        justChanged.note([saved], true);
        list.amend(saved);
        read.amend(saved);
      },
      reload: load,
      repaint,
    };
    // `load` is also what runs when an expense of the open city was changed elsewhere, so such a
    // change rereads the whole book.
    const writes = createWrites(book, load);
    const list = createList(book, writes);
    // Both kinds are noted, not only the one on screen, since every read brings both.
    function onData(data: BookData): void {
      for (const each of EXPENSE_KINDS) justChanged.note(data[each].items);
      list.selection.renew(data);
    }
    // Comes after the list, whose selected ids it is given.
    const read = createBookRead(book, { selectedIds: list.selection.ids, onData });
    const report = createReport(book);
    // Passed as a function, so the rail sees the report's newest figures and not those of the
    // moment it was created.
    const rail = createRail(book, () => report.read.data);
    const parts: Part[] = [createFrame(book, presentation), report, list, rail];

    function repaint(): void {
      if (stay) for (const part of parts) part.paint();
    }

    async function readCategories(currentSince?: number): Promise<void> {
      const categories = await loadExpenseCategories(host, { currentSince });
      // The same object means the same catalogue, and the repaint is spared.
      if (categories === shownCategories) return;
      shownCategories = categories;
      repaint();
    }

    /** Their failure is not the book's. */
    function readBeside(currentSince?: number): Promise<unknown> {
      // `allSettled` does not reject, so a failed catalogue or file count cannot bring down the
      // `Promise.all` that waits for it.
      return Promise.allSettled([readCategories(currentSince), list.countWaitingFiles()]);
    }

    const readRows = async () => stay !== undefined && read.reload(stay);

    async function load(): Promise<boolean> {
      if (!stay) return false;
      // The three run side by side and all are waited for, but only the rows decide the answer.
      const [isFresh] = await Promise.all([readRows(), report.read.reload(stay), readBeside()]);
      return isFresh;
    }

    // Unlike `load`, this answers true only when both the rows and the report line were refreshed.
    async function refresh(context: LiveReloadContext): Promise<boolean> {
      const beside = readBeside(context.currentSince);
      const [rows, line] = await Promise.all([read.refresh(context), report.read.refresh(context), beside]);
      return rows && line;
    }

    function choose(change: Partial<Filters>): Promise<boolean> {
      // The offset goes back to 0 before the change is laid over it: `choose({})` shows the first
      // page, while `choose({ offset: 100 })` keeps 100. Any other filter therefore starts from
      // the top.
      Object.assign(filters, { offset: 0 }, change);
      report.follow();
      return readRows();
    }

    /** When the book has changed meanwhile, the page would skip or repeat records: it starts from the first again. */
    async function turnPage(offset: number): Promise<boolean> {
      // Held before the offset moves, so the next page is asked of the same state of the book as
      // the one on screen.
      read.holdSnapshot();
      filters.offset = offset;
      if (await readRows()) return true;
      // Only a read that failed leads back to the first page. One that is merely not fresh, as
      // after the screen was closed, answers false and leaves it there.
      return read.status().failure ? choose({}) : false;
    }

    /** The target names the record's `id` and `date`; its kind is the route's. */
    async function reveal({ id, date, isDeleted }: RevealTarget): Promise<boolean> {
      // "2026-06-20" gives "2026-06" and the period "m:2026-06". A missing or odd date searches
      // all months instead.
      const month = asText(date).slice(0, 7);
      // Looked up anew at each call, because every page read may repaint the cards. The id is
      // escaped since it becomes part of a selector.
      const card = () => page.querySelector(`.expense-card[data-id="${CSS.escape(asText(id))}"]`);
      await choose({ ...UNFILTERED, period: isMonthIso(month) ? `m:${month}` : "all" });
      // Goes page by page until the card appears, the book has no more, or a read does not
      // succeed. A deleted record is looked for on the first page only.
      while (!card() && !isDeleted && read.confirmed()?.[kind].page?.hasMore) {
        if (!(await choose({ offset: filters.offset + PAGE_SIZE }))) break;
      }
      revealRow(card());
      return card() !== null;
    }

    async function open(visit: Visit): Promise<void> {
      const asked = visit.route === "finance-ad" ? "ad" : "expense";
      // Another kind or city makes the old filters and selection meaningless. Coming back to the
      // same pair keeps them, for `close` forgets only the visit.
      if (asked !== kind || host.city.code() !== city) {
        Object.assign(filters, UNFILTERED);
        list.selection.clear();
      }
      // Has to precede `load`, which does nothing without `stay` and reads by the kind and offset
      // set here.
      [stay, kind, city, filters.offset] = [visit, asked, host.city.code(), 0];
      if (presentation.enter()) tellHowToSwitch(book);
      // The dialogs are fetched only once fresh rows are in, and opening does not wait for them.
      if (await load()) void host.load("expenses.dialogs");
    }

    onScreen.month = () => (book.isOpen() && book.isBoard() ? book.period().month : "");
    const add = () => globals.openExpenseDialog(kind);
    bindLook(page, host.signal);
    bindKindSwitch(book);
    bindActions(host, page, { click: { "finb-add": add } });
    bindPastedPictures(host, page, {
      places: ".expense-card",
      // Cards marked `.finb-card` have an upload of their own; pictures pasted on any other
      // expense card go in as its receipt.
      take(pictures, card) {
        const { id = "" } = card.dataset;
        if (card.matches(".finb-card")) return globals.finbUploadFiles(id, pictures);
        return globals.uploadExpenseReceiptFile(id, pictures);
      },
    });
    presentation.bind(page, () => choose({}), host.signal);

    return {
      open,
      reload: refresh,
      liveCity: host.city.code,
      edits: "#financePage .expense-card",
      isEditing: list.isSaving,
      reveal,
      // Answers still on their way may arrive after this, but `repaint` then paints nothing.
      close() {
        stay = undefined;
      },
      expenseWritesInFlight: writes.inFlight,
    };
  },
});
