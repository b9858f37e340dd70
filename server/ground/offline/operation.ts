// How a write says that it may also arrive from a device's outbox.
import type { Call } from "../call";
import type { Body } from "../http";
import type { Marks } from "./chain";
import type { ReceiptForm } from "./receipts";

/** Declared once per kind of record, and spread into each of its operations. */
export interface Entity<Subject> {
  /** As the screens name it. A pattern where they make the key up, as for some creations. */
  entityKey(found: Subject, call: Call): string | RegExp;
  /** The function behind the reads' `_offlineCurrent`. Null for a creation that compares nothing. */
  baseline: ((found: Subject, call: Call) => unknown) | null;
  /**
   * Whether the write may go ahead although the record has changed since. `isKnown` says which baseline the device knew:
   * the one that it saw, or what its command before this one has left.
   */
  outlives?(found: Subject, isKnown: (baseline: unknown) => boolean, call: Call): boolean;
  conflictCode: string;
  /** The trail's `lastChange`: who was faster, when, and what has moved. */
  lastChange?(found: Subject, call: Call): Body;
  /** Further members of a conflict's reply. */
  conflictDetails?(current: unknown, body: Body): Body;
  /** The city of the lease, where it is not the record's own, nor "personal" for a record without one. */
  city?(found: Subject, call: Call): string;
  /**
   * For a baseline that changes all the time, as a day's does with each check. Then it is not compared: the write's own `guard`
   * decides whether the command is outdated, and asks `call.chain` about these values. Without marks, the guard is not run.
   */
  marks?(found: Subject): Marks;
  /** The screen sends it directly, and puts it into the outbox only if no answer comes. So it may arrive in both ways. */
  comesDirectly?: true;
}

export interface Operation<Subject> extends Entity<Subject> {
  /** The body's `offlineOperation`, or several that are handled alike. In protocols 1 and 2 only the receipt has it. */
  name: string | readonly string[];
  /** 3 unless it is given. */
  protocol?: 1 | 2 | 3;
  /** Tells the operations of one route apart by their bodies. */
  when?(body: Body): boolean;
  /** The baseline of what a creation has made, which `find` does not lead to. */
  created?(reply: Body, call: Call): unknown;
  /** `commandReceipt` unless it is given. */
  receipt?: ReceiptForm;
}
