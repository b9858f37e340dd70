// An edit that was made without a network and refused once its form had closed. Its text comes back with the next
// opening of the card, and the save of that form takes its place.
import type { HiringCard, HiringEntity } from "../../../contracts/hiring";
import type { OutboxEntry } from "../../../contracts/outbox";
import { isHiringMark } from "../../../lib/domain/hiring-fields";
import { asRecord, asText } from "../../../lib/parse";
import { writeKeyOf } from "../../../lib/screen/follow";
import type { Outcome } from "../../../lib/screen/outcome";
import { type Change, changeIn } from "../../../lib/screen/theirs";
import { pathOf } from "./roads";

export interface RefusedEdit {
  /** Who was faster. */
  change: Change;
  entry: OutboxEntry;
  /** None where a corrected source is not among the fields that come back: that edit stays to be read. */
  key?: string;
  /** The card that it stood on, and what was typed over that, by the names of the form's fields. */
  before: Record<string, unknown>;
  typed: Record<string, unknown>;
}

export async function refusedEdit(entity: HiringEntity, card: HiringCard): Promise<RefusedEdit | undefined> {
  const isIt = ({ status, path, body }: OutboxEntry) =>
    status === "failed" && path === pathOf(entity, card) && body.action === "edit" && !isHiringMark(body);
  const entries = await globalThis.TarkelPWA?.queuedEntries().catch(() => []);
  const entry = entries?.findLast(isIt);
  if (!entry) return undefined;
  const before = asRecord(entry.body.expectedCurrent);
  const [scheduledDate, time] = asText(before.scheduledAt).split(" ");
  return {
    change: changeIn(asRecord(entry.conflict)),
    entry,
    key: entry.body.sourceCode === undefined ? writeKeyOf(entry.body) : undefined,
    before: { ...before, scheduledDate, time },
    typed: entry.body,
  };
}

export async function replaceRefused(edit: RefusedEdit | undefined, { kind }: Outcome): Promise<void> {
  if (edit?.key && (kind === "accepted" || kind === "queued")) await globalThis.TarkelPWA?.discardRejected(edit.entry);
}
