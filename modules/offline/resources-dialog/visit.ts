import type { Host } from "../../../contracts/host";
import type { OutboxEntry } from "../../../contracts/outbox";

/** One opening of the dialog, as its contents see it. */
export interface Visit {
  readonly host: Host;
  /** Ends with the dialog. */
  readonly signal: AbortSignal;
  /** False once it is closed, or somebody else is acting. Ask after every wait. */
  current(): boolean;
  writable(): boolean;
  /** One write at a time: while one runs, nothing else can be pressed. */
  isBusy(): boolean;
  /** A city's title; after a start without a network perhaps only its code. */
  placeOf(city: unknown): string;
  /** What is no news is only seen. */
  message(text: string, isNews?: boolean): void;
  /** Runs the work and says why it failed. Answers whether it was done, for the person who is still here. */
  attempt(work: () => Promise<unknown>): Promise<boolean>;
  /** As `attempt`, for what goes into the outbox. */
  queue(write: () => Promise<unknown>): Promise<boolean>;
}

/** What the dialog shows of one kind. */
export interface Contents {
  /** Reads the device again and paints. `waiting` is this person's part of the outbox. */
  refresh(waiting: readonly OutboxEntry[]): Promise<void>;
  paint(): void;
}

export function demandCurrent({ current }: Visit): void {
  if (!current()) throw new Error("Доступ изменился");
}
