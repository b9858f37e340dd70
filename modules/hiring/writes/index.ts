/**
 * Every write of a lead or an interview. Each chooses its road by the card, keeps its key, never rejects and shows no
 * toast. An accepted one has been announced and read back; a queued one shows in the list's panel until its receipt.
 */
import type { Host } from "../../../contracts/host";
import { type Accepted, isFailed, type Outcome, type Queued } from "../../../lib/screen/outcome";
import { createInterviewWrites } from "./interviews";
import { createLeadWrites } from "./leads";
import { type Aftermath, createRoads } from "./roads";

export const PROPOSAL_SAVED = "Предложение сохранено на телефоне. Применится после связи и проверки сервера.";

export function createWrites(host: Host, aftermath: Aftermath) {
  const roads = createRoads(host, aftermath);
  return { ...createLeadWrites(roads), ...createInterviewWrites(roads) };
}

export type HiringWrites = ReturnType<typeof createWrites>;

/** Says the outcome in a toast, and answers whether the write went through: to the server or into the queue. */
export function reportWrite(
  host: Pick<Host, "toast">,
  outcome: Outcome,
  accepted?: string,
  queued = PROPOSAL_SAVED,
): outcome is Accepted | Queued {
  if (isFailed(outcome)) host.toast(outcome.message, "error");
  else if (outcome.kind === "queued") host.toast(queued, "success");
  else if (outcome.kind === "accepted" && accepted) host.toast(accepted, "success");
  return outcome.kind === "accepted" || outcome.kind === "queued";
}
