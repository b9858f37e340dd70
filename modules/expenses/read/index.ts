/** The book's one read: a page of each kind with its totals for the board, both whole lists for the classic view. */
import type { ExpenseAggregateReply, ExpenseKind, ExpenseRecord } from "../../../contracts/expenses";
import type { LiveReloadContext } from "../../../contracts/live";
import type { Reply } from "../../../contracts/reply";
import type { Visit } from "../../../contracts/screen";
import { withQuery } from "../../../lib/net/api";
import { fetchExpenses } from "../../../lib/net/expenses";
import { createTextMemo } from "../../../lib/net/reply-text";
import { asText } from "../../../lib/parse";
import { createRead, type Read } from "../../../lib/screen/read";
import type { Book } from "../context";
import { PAGE_SIZE, UNFILTERED } from "../filters";
import { type AskedPage, isOfSameBook, plainRows, validCompactExpense } from "./contract";
import { type BookData, pagedBook, wholeBook, withRecord } from "./model";

const INCOMPLETE = "Сервер не вернул полные данные расходов";

interface Hooks {
  selectedIds(): string[];
  onData(data: BookData): void;
}

function failureOf(reply: Reply, otherwise: string): Error {
  return new Error(asText(reply._error) || reply.error || otherwise);
}

export function createBookRead(book: Book, { selectedIds, onData }: Hooks) {
  const { host, filters } = book;
  const otherKind = (): ExpenseKind => (book.kind() === "ad" ? "expense" : "ad");
  /** Asked for once, when a page is turned: its rows must follow those of the page before. */
  let nextSnapshot = "";
  /** Of the request under way. A newer one ends the older, so there is never more than one. */
  let sent: Pick<AskedPage, "snapshot" | "selected"> = { snapshot: "", selected: [] };
  let latest: { url: string | undefined; data: BookData } | undefined;
  const otherParsed = createTextMemo<unknown>(1);
  /** What two replies have given, checked and put together. The live refresh mostly brings the same two. */
  let joined: { shown: Reply; other: Reply; asked: string; whole: Reply } | undefined;

  /** The other kind is read for its totals, so no filter but the period applies to it. */
  function pageQuery(kind: ExpenseKind): Record<string, string> {
    const { category, isPendingOnly, offset } = kind === book.kind() ? filters : UNFILTERED;
    return {
      period: book.period().month,
      ...(category && { category }),
      pending: isPendingOnly ? "1" : "0",
      sort: filters.sort,
      compact: "1",
      limit: String(PAGE_SIZE),
      offset: String(offset),
    };
  }

  function extraQuery(): Record<string, string> {
    if (!book.isBoard()) return {};
    sent = { snapshot: nextSnapshot, selected: selectedIds() };
    nextSnapshot = "";
    return { snapshot: sent.snapshot, selected: JSON.stringify(sent.selected.slice(0, PAGE_SIZE)) };
  }

  function readOtherKind(signal: AbortSignal): Promise<Reply> {
    const query = book.isBoard() ? { ...pageQuery(otherKind()), snapshot: "", selected: "[]" } : {};
    const parse = (text: string) => otherParsed(text, () => JSON.parse(text));
    return fetchExpenses(host.transport, host.city.code(), otherKind(), signal, query, parse);
  }

  /** One request names at most a page of selected ids. */
  async function readFurtherSelected(shown: ExpenseAggregateReply, ids: readonly string[], signal: AbortSignal) {
    const {
      city,
      kind,
      page: { snapshot },
    } = shown;
    const rows: ExpenseRecord[] = [];
    for (let start = PAGE_SIZE; start < ids.length; start += PAGE_SIZE) {
      const selected = ids.slice(start, start + PAGE_SIZE);
      const query = { ...pageQuery(kind), limit: "1", offset: "0", snapshot, selected: JSON.stringify(selected) };
      const reply = await fetchExpenses(host.transport, city, kind, signal, query);
      const failure = failureOf(reply, "Выделенные расходы не обновлены");
      if (!validCompactExpense(reply, { city, kind, limit: 1, offset: 0, snapshot, selected })) throw failure;
      if (!isOfSameBook(reply, shown) || JSON.stringify(reply.aggregates) !== JSON.stringify(shown.aggregates))
        throw failure;
      rows.push(...reply.selected);
    }
    return rows;
  }

  async function complete(shown: Reply, signal: AbortSignal, other: Reply = {}): Promise<Reply> {
    const asked = JSON.stringify([host.city.code(), book.kind(), book.isBoard(), filters.offset, sent]);
    const isSame = joined?.shown === shown && joined.other === other && joined.asked === asked;
    // The selected rows of further pages come by requests of their own.
    if (joined && isSame && sent.selected.length <= PAGE_SIZE) return joined.whole;
    const whole = await join(shown, signal, other);
    joined = { shown, other, asked, whole };
    return whole;
  }

  async function join(shown: Reply, signal: AbortSignal, other: Reply): Promise<Reply> {
    if (!other.ok) throw failureOf(other, "Расходы не обновлены");
    const [city, kind, { snapshot, selected }] = [host.city.code(), book.kind(), sent];
    if (!book.isBoard()) {
      const rows = [plainRows(shown.items, city, kind), plainRows(other.items, city, otherKind())];
      if (rows.includes(undefined)) throw new Error(INCOMPLETE);
      return {
        ok: true,
        book: wholeBook(
          city,
          rows.flatMap((ofKind) => ofKind ?? []),
        ),
      };
    }
    const asked = {
      city,
      kind,
      limit: PAGE_SIZE,
      offset: filters.offset,
      snapshot,
      selected: selected.slice(0, PAGE_SIZE),
    };
    const askedOfOther = { ...asked, kind: otherKind(), offset: 0, snapshot: "", selected: [] };
    if (
      !validCompactExpense(shown, asked) ||
      !validCompactExpense(other, askedOfOther) ||
      !isOfSameBook(shown, other)
    ) {
      throw new Error(INCOMPLETE);
    }
    const further = await readFurtherSelected(shown, selected, signal);
    return { ok: true, book: pagedBook({ ...shown, selected: [...shown.selected, ...further] }, other, selected) };
  }

  function url(): string | undefined {
    const [city, kind] = [host.city.code(), book.kind()];
    return city ? withQuery("/api/expenses", { city, kind, ...(book.isBoard() && pageQuery(kind)) }) : undefined;
  }

  const read: Read<BookData> = createRead(host, {
    url,
    // Without a network, going back to the filters that were read last brings their cards back.
    readAhead: () => (latest?.url === url() ? latest?.data : undefined),
    extraQuery,
    alongside: readOtherKind,
    complete,
    // Checked and put together by `complete`.
    parse: (reply) => reply.book as BookData,
    paint(data) {
      if (!data) return;
      latest = { url: url(), data };
      onData(data);
    },
    onStatus({ failure }) {
      if (failure?.status === 401 || failure?.status === 403) latest = undefined;
    },
    onNews: book.repaint,
    notice: () => document.getElementById("financeNotice"),
    failure: "Не удалось загрузить расходы",
    skeletonLines: 3,
    tries: 3,
  });

  /** The records of the page that is open may have been deleted elsewhere. */
  async function orFirstPage(run: () => Promise<boolean>): Promise<boolean> {
    const isFresh = await run();
    const page = read.data?.[book.kind()].page;
    if (!isFresh || !page?.offset || page.offset < page.count) return isFresh;
    filters.offset = 0;
    return run();
  }

  return {
    /** Only ever of what is chosen now. */
    confirmed: () => read.data,
    /** While other filters are being read, the city's last figures keep the screen from jumping. */
    shown: () =>
      read.data ?? (!read.status.failure && latest?.data.city === host.city.code() ? latest.data : undefined),
    status: () => read.status,
    reload: (visit: Visit) => orFirstPage(() => read.reload(visit)),
    refresh: (context: LiveReloadContext) => orFirstPage(() => read.refresh(context)),
    amend: (saved: ExpenseRecord) => read.amend((data) => withRecord(data, saved)),
    holdSnapshot(): void {
      nextSnapshot = read.data?.[book.kind()].page?.snapshot ?? "";
    },
  };
}
