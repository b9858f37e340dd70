// A card becomes what its receipt shows, ahead of the next read: an action made meanwhile on the card as it was would
// end as a conflict with one's own change.
import type { HiringCard } from "../../../contracts/hiring";
import type { WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecord, asText } from "../../../lib/parse";
import type { Read } from "../../../lib/screen/read";
import type { InterviewList, LeadList } from "./lists";
import { parseInterview, parseLead } from "./records";

/** Nothing unless a card still is what the write stood on: a list that was read since knows better. */
function advanced<Card extends HiringCard>(
  cards: Card[] | undefined,
  parse: (row: unknown) => Card,
  saved: unknown,
  { expectedCurrent }: WriteBody,
  { offlineAfter }: Reply,
): Card[] | undefined {
  const row = asRecord(saved);
  const card = cards?.find(({ id }) => id === asText(row.id));
  const stoodOn = offlineAfter ? card?.offlineCommandState : card?.offlineEditState;
  if (!card || !stoodOn || !isCanonicallyEqual(stoodOn, expectedCurrent)) return undefined;
  const now = { ...card.offlineEditState, ...row, ...asRecord(offlineAfter) };
  const next = parse({
    ...row,
    offlineEditState: Object.fromEntries(Object.keys(card.offlineEditState ?? {}).map((name) => [name, now[name]])),
    offlineCommandState: offlineAfter,
    _offlineCommandOperations: card._offlineCommandOperations,
  });
  return cards?.map((each) => (each === card ? next : each));
}

export function followReceipts(leads: Read<LeadList>, interviews: Read<InterviewList>, signal: AbortSignal): void {
  addEventListener(
    "tarkel:offline-actions-confirmed",
    ({ detail: { kind, body, receipt } }) => {
      if (kind !== "hiring-command" && kind !== "hiring-edit") return;
      const ofLeads = advanced(leads.data?.leads, parseLead, receipt.lead, body, receipt);
      if (ofLeads) leads.amend((list) => ({ ...list, leads: ofLeads }));
      const ofInterviews = advanced(interviews.data?.interviews, parseInterview, receipt.interview, body, receipt);
      if (ofInterviews) interviews.amend((list) => ({ ...list, interviews: ofInterviews }));
    },
    { signal },
  );
}
