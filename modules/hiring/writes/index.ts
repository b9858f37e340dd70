/**
 * Every write of a lead or an interview. Each chooses its road by the card, keeps its key, never rejects and shows no
 * toast. An accepted one has been announced and read back; a queued one shows in the list's panel until its receipt.
 */
import type { Host } from "../../../contracts/host";
import { type Outcome, report } from "../../../lib/screen/outcome";
import { createInterviewWrites } from "./interviews";
import { createLeadWrites } from "./leads";
import { type Aftermath, createRoads } from "./roads";

const PROPOSAL_SAVED = "Предложение сохранено на телефоне. Применится после связи и проверки сервера.";

export function createWrites(host: Host, aftermath: Aftermath) {
  const roads = createRoads(host, aftermath);
  return { ...createLeadWrites(roads), ...createInterviewWrites(roads) };
}

export type HiringWrites = ReturnType<typeof createWrites>;

export const reportWrite = (host: Host, outcome: Outcome, done?: string, waits = PROPOSAL_SAVED) =>
  report(host, outcome, done, waits);
