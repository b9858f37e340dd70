// A press on a card whose write was refused after the press had been answered, because a colleague was faster.
import type { HiringEntity } from "../../../contracts/hiring";
import type { Host } from "../../../contracts/host";
import { isHiringMark } from "../../../lib/domain/hiring-fields";
import { INTERVIEW_STATUSES, LEAD_STATUS_MAP } from "../../../lib/domain/staff-tables";
import { asRecord, asText } from "../../../lib/parse";
import { isAwaited } from "../../../lib/screen/answer";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import { refusedChoiceText } from "../../../lib/screen/refused-choice";
import { replaceRefused, tellRefused } from "../../../lib/screen/refused-writes";

const WORDS = { lead: LEAD_STATUS_MAP, interview: INTERVIEW_STATUSES };
const ENTITIES = ["lead", "interview"] as const;

const listPath = (entity: HiringEntity) => `/api/${entity}s`;

/**
 * The next mark takes the place of a refused one. What was typed into the card stays in the queue. Never rejects: of a storage
 * that fails, the write that follows tells.
 */
export function replaceRefusedMarks(entity: HiringEntity, id: string): Promise<void> {
  const card = `${listPath(entity)}/${encodeURIComponent(id)}/`;
  return replaceRefused(({ path, body }) => `${path}/`.startsWith(card) && isHiringMark(body)).catch(() => undefined);
}

interface Cards {
  nameOf(entity: HiringEntity, id: string): string | undefined;
  /** The next press must not stand on the card as it was. */
  reload(): unknown;
}

export function tellRefusedMarks(host: Host, { nameOf, reload }: Cards): void {
  function tell(entity: HiringEntity, { path, body, message, entry }: Extract<FollowedWrite, { state: "refused" }>) {
    const { offlineCommandState, offlineEditState, ...state } = asRecord(entry.conflict?.current);
    const theirs = asRecord(offlineCommandState ?? offlineEditState ?? state).status;
    const before = asRecord(body.expectedCurrent);
    const word = (code: unknown) => WORDS[entity][asText(code)]?.label;
    // A mark that was corrected meanwhile is in the same entry.
    const chosen = asRecord(entry.meta.next).status ?? body.status;
    // Both have said the same.
    if (chosen !== undefined && chosen !== before.status && theirs === chosen)
      return globalThis.TarkelPWA?.discardRejected(entry);
    const name = nameOf(entity, decodeURIComponent(path.split("/")[3] ?? "")) || asText(before.name) || "Карточка";
    const own = chosen === before.status ? undefined : word(chosen);
    return tellRefused(
      host,
      refusedChoiceText({ name, own, theirs: theirs === before.status ? undefined : word(theirs), message }),
    );
  }

  for (const entity of ENTITIES) {
    followWrites(host, { path: listPath(entity) }, (writes) => {
      for (const write of writes) {
        if (!write.isNews || write.state !== "refused" || isAwaited(write.key)) continue;
        // A text that was refused stands in the list's panel.
        if (isHiringMark(write.body)) void tell(entity, write);
        void reload();
      }
    });
  }
}
