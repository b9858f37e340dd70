// The device's copy of a list may be older than the last receipts. A check or a sale that is neither in it nor waiting would
// look lost, and be entered again.
import type { Reply } from "../../../contracts/reply";
import { warnOnFailure } from "../../../lib/async";
import { cityOperationalDateIso } from "../../../lib/domain/dates";
import { USUAL_LIMIT_MS } from "../../../lib/net/api";
import { savedReadAt } from "../../../lib/net/read-boundary";
import { onServerClock } from "../../../lib/net/server-clock";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";
import { portalTz } from "../cabinet";
import { presentOwner } from "./owner";

interface KeptReceipt {
  key: string;
  /** Its business day, which may be an earlier one than that of its sending. */
  day: string;
  /** When it came. */
  at: number;
  receipt: Reply;
}

interface Row {
  id: string;
  savedAt: number;
  receipts: KeptReceipt[];
}

/** As long as a copy is shown. */
const KEPT_MS = 24 * 3_600_000;

const idOf = (path: string, actor = "") => `${actor}|receipts|${path}`;

/** By the server's clock, as a write names its moment. */
const dayAt = (moment: number) => cityOperationalDateIso(portalTz(), new Date(moment));

export function keepReceipt(path: string, receipt: Reply, key: string, madeAt: string): void {
  const [outbox, actor, at] = [globalThis.TarkelPWA, presentOwner()?.expected_actor, Date.now()];
  if (!outbox || !actor || globalThis.TarkelOfflineAccess?.isEnabled() === false) return;
  const { SNAPSHOTS } = outbox.OFFLINE;
  const id = idOf(path, actor);
  const day = dayAt(Date.parse(madeAt) || onServerClock(at));
  warnOnFailure("[portal] a receipt was not kept for a start without a network", () =>
    outbox.transactOutbox(SNAPSHOTS, "readwrite", async ({ store, read }) => {
      const row = await read<Row | undefined>(store(SNAPSHOTS).get(id));
      const others = (row?.receipts ?? []).filter((kept) => at - kept.at < KEPT_MS);
      store(SNAPSHOTS).put({ id, savedAt: at, receipts: [...others, { key, day, at, receipt }] });
    }),
  );
}

/**
 * For a list's read: gives a copy what it may not know yet, which `receiptsIn` tells. Also what came while the list was on its way:
 * a phone that finds a signal reads and sends at once.
 */
export async function withLaterReceipts(path: string, reply: Reply): Promise<Reply> {
  const savedAt = savedReadAt(reply);
  if (savedAt === undefined) return reply;
  const id = idOf(path, presentOwner()?.expected_actor);
  const row = await globalThis.TarkelPWA?.snapshotRow<Row>(id).catch(() => undefined);
  const readOn = dayAt(onServerClock(savedAt));
  const isLater = ({ at, day }: KeptReceipt) => at > savedAt - USUAL_LIMIT_MS && day >= readOn;
  return { ...reply, laterReceipts: row?.receipts.filter(isLater) };
}

/** Oldest first. The copy may list some of them. */
export function receiptsIn({ laterReceipts }: Reply): Omit<KeptReceipt, "day">[] {
  return asRecords(laterReceipts).map(({ key, at, receipt }) => ({
    key: asText(key),
    at: asNumber(at),
    receipt: asRecord(receipt),
  }));
}
