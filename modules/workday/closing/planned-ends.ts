// Most shifts end as planned. The fields to which a refused closing leads propose it, so that one key takes it.
import type { WorkdayRow } from "../../../contracts/workday";
import { readJson, SIDE_LIMIT_MS } from "../../../lib/net/api";
import { asRecord, asRecords, asText, asTexts } from "../../../lib/parse";
import { host } from "../page";
import type { ChosenDay } from "./open-day";

let endsByShift: ReadonlyMap<string, string> = new Map();

/** The plan tells which shifts each of its people has. Without its answer nothing is proposed. */
export async function readPlannedEnds({ city, date }: ChosenDay): Promise<void> {
  endsByShift = new Map();
  const signal = AbortSignal.timeout(SIDE_LIMIT_MS);
  const read = readJson(host.transport, "/api/operations/day-plan", { city, date }, signal);
  const answer = await read.catch(() => undefined);
  const ends = asRecords(answer?.reply.roster).flatMap(({ plannedEndLocal, actual }) =>
    asTexts(asRecord(actual).workShiftIds).map((id) => [id, asText(plannedEndLocal)] as const),
  );
  endsByShift = new Map(ends);
}

export function plannedEnd({ savedId }: WorkdayRow): string {
  return endsByShift.get(String(savedId)) ?? "";
}
