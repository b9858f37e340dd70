import type { ExpenseKind, ExpenseRecord } from "../../contracts/expenses";
import type { Host } from "../../contracts/host";
import type { Filters, PeriodScope } from "./filters";
import type { BookData } from "./read/model";

/** What every part of the expense book is given. Each member answers for the moment of the call. */
export interface Book {
  readonly host: Host;
  readonly page: HTMLElement;
  readonly filters: Filters;
  isOpen(): boolean;
  /** The board is shown in place of the classic list. */
  isBoard(): boolean;
  kind(): ExpenseKind;
  /** The city's calendar month, "YYYY-MM". */
  currentMonth(): string;
  period(): PeriodScope;
  mayWrite(): boolean;
  mayApprove(): boolean;

  /** Of the open city. While a read of other filters is under way it is still that of the old ones. */
  data(): BookData | undefined;
  /** `data` was read for exactly what is chosen now. */
  isConfirmed(): boolean;

  /** Changes the filters and reads from their first page. */
  choose(change: Partial<Filters>): unknown;
  turnPage(offset: number): unknown;
  /** Shows a record as a write has answered it, ahead of the next read. */
  amend(saved: ExpenseRecord): void;
  /** A refresh has changed the record a moment ago, and nobody can have read it yet. */
  isJustChanged(id: string): boolean;
  /** After a write. A failure is told to the person. */
  reload(): Promise<boolean>;
  /** Paints all parts from what they hold now. Cheap when nothing has changed. */
  repaint(): void;
}

export interface Part {
  paint(): void;
}

/** The record of the card that the element lies in. */
export type RecordOf = (inside: Element) => ExpenseRecord | undefined;
