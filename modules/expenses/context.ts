import type { ExpenseKind, ExpenseRecord } from "../../contracts/expenses";
import type { Host } from "../../contracts/host";
import type { Visit } from "../../contracts/screen";

/** What every part of the expense book is given. Each member answers for the moment of the call. */
export interface Book {
  readonly host: Host;
  readonly page: HTMLElement;
  /** The dialogs also open over other screens; then nothing is held, and reading and painting do nothing. */
  isOpen(): boolean;
  kind(): ExpenseKind;
  /** A row of either kind that is on the page or selected. */
  record(id: string): ExpenseRecord | undefined;
  /** A typed category as the city's book already writes it. */
  canonCategory(typed: string): string;
  /** Paints all parts from what they hold now. Cheap when nothing has changed. */
  repaint(): void;
  /** After a write: reads the book again, and with it the approvers' badge. */
  reload(): Promise<boolean>;
  /** Counts a write as under way until it ends, for screens that must not be left before. */
  whileWriting<Result>(write: Promise<Result>): Promise<Result>;
}

/** What the screen asks of its parts. */
export interface Part {
  /** The part's own reads, beside every read of the book. Their failure is not the book's. */
  load?(visit: Visit): unknown;
  paint?(): void;
}
