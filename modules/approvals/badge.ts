// How many expenses wait: on the menu's entry, the top bar's button, the phone's tab and the screen's own tab.
import type { Host } from "../../contracts/host";
import { paintText } from "../../lib/dom/paint";
import { globals } from "../../lib/globals";
import { accepted, exchange } from "../../lib/net/api";
import { asRecords } from "../../lib/parse";
import "./badge.css";

export const QUEUE_PATH = "/api/expenses/pending-all";

let running: Promise<number | null> | undefined;

/** A count that is being read meanwhile is older than this one, and is dropped. */
export function setApprovalsBadge(count: number): void {
  running = undefined;
  const text = count > 99 ? "99+" : String(count);
  for (const badge of document.querySelectorAll<HTMLElement>("[data-approvals-badge]")) {
    paintText(badge, text);
    badge.hidden = count === 0;
  }
  // The bar rebuilds its tabs at will, so the count hangs on the bar itself.
  const bar = document.querySelector<HTMLElement>(".bottom-tabbar");
  bar?.style.setProperty("--approvals-count", count ? `"${text}"` : "none");
}

async function readCount({ transport }: Host): Promise<number> {
  if (!globals.canViewApprovals()) return 0;
  return asRecords(accepted(await exchange(transport, QUEUE_PATH, { cache: "no-store" }), "Ошибка").items).length;
}

/** After a write: a request that left before it cannot show it. Null on a failure, of which nobody is told. */
export function recountApprovals(host: Host): Promise<number | null> {
  const read: Promise<number | null> = readCount(host)
    .catch(() => null)
    .then((count) => {
      if (running !== read) return count;
      running = undefined;
      if (count !== null) setApprovalsBadge(count);
      return count;
    });
  running = read;
  return read;
}

export function refreshApprovalsBadge(host: Host): Promise<number | null> {
  return running ?? recountApprovals(host);
}
