// The open editors of lines. What is typed is kept on this device for one person, city and stock-take.
import type { Host } from "../../../contracts/host";
import type { InventoryRevision, InventoryRevisionLine } from "../../../contracts/inventory";
import { asRecord, asText } from "../../../lib/parse";
import { readStoredJson, writeStored } from "../../../lib/storage";

export interface Draft {
  mode: "diff" | "missing";
  /** As typed. */
  qty: string;
  comment: string;
  /** When the mark was made that the editor was opened on, empty for none. */
  openedOn: string;
  /** The colleague's mark that the person has been warned of: the next save may replace it. */
  warnedOf?: string;
}

export const COMMENT_LENGTH = 300;

export const markedAt = ({ checked_at: at }: InventoryRevisionLine): string => at ?? "";

/** Somebody else has marked the line since, and not the same. */
export function isOvertaken({ openedOn, mode, qty, comment }: Draft, line: InventoryRevisionLine): boolean {
  const isSame = qty === String(line.qty_actual) && comment.trim() === line.comment;
  return openedOn !== markedAt(line) && !(isSame && (mode === "missing") === (line.verdict === "missing"));
}

function keyFor({ state, city }: Host, { id }: InventoryRevision): string {
  const { accountId, aid, id: userId, uid, role } = state.profile ?? {};
  const actor = asText(accountId ?? aid ?? userId ?? uid).trim();
  if (!actor || !role || !city.code()) return "";
  return `tarkel:inventory-audit:drafts:v2:${encodeURIComponent(actor)}:${encodeURIComponent(city.code())}:${id}`;
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts(host: Host) {
  let ownerKey = "";
  let drafts = new Map<number, Draft>();

  /** One line alone: another window of the same person may be counting the others. */
  function persist(lineId: number): void {
    if (!ownerKey) return;
    const { [lineId]: _, ...others } = asRecord(readStoredJson(ownerKey));
    const draft = drafts.get(lineId);
    const stored = draft ? { ...others, [lineId]: draft } : others;
    writeStored(ownerKey, Object.keys(stored).length ? JSON.stringify(stored) : null);
  }

  return {
    /** Takes up what was typed for this stock-take earlier. A finished one has no editors. */
    belongTo(revision: InventoryRevision | null | undefined): void {
      const key = revision?.status === "open" ? keyFor(host, revision) : "";
      if (key === ownerKey) return;
      ownerKey = key;
      drafts = new Map();
      const stored = asRecord(key && readStoredJson(key));
      for (const { id } of revision?.lines ?? []) {
        const { mode, qty, comment, openedOn, warnedOf } = asRecord(stored[id]);
        if (mode !== "diff" && mode !== "missing") continue;
        const kept = { qty: mode === "missing" ? "0" : asText(qty), comment: asText(comment).slice(0, COMMENT_LENGTH) };
        drafts.set(id, { mode, ...kept, openedOn: asText(openedOn), warnedOf: asText(warnedOf) });
      }
    },
    all: (): ReadonlyMap<number, Draft> => drafts,
    set(lineId: number, draft: Draft): void {
      drafts.set(lineId, draft);
      persist(lineId);
    },
    drop(lineId: number): void {
      if (drafts.delete(lineId)) persist(lineId);
    },
  };
}
