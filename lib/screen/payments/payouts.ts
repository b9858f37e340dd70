/** The read of a month's payouts to the regional manager. The newest read of a city is the one in the store. */

import type { Host } from "../../../contracts/host";
import type { RegionalSalaryLoad } from "../../../contracts/receipts";
import type { Reply } from "../../../contracts/reply";
import { failedReadStatus, parseCollection, parseMarks, receiptActor } from "../../domain/receipts";
import { readJson, withQuery } from "../../net/api";
import { asksForRepeat } from "../../net/read-boundary";
import { asFigure, asNumber, asRecord, asText, isRecord, mapValues } from "../../parse";
import { payoutsOf } from "./stores";

export const PAYOUTS_PATH = "/api/regional-salary-marks";

const READ_TRIES = 3;

interface PayoutReadOptions {
  /** What is held stays on screen until the answer. */
  quiet?: boolean;
  /** Only the device's copy, to go with a copy of the month. */
  cachedOnly?: boolean;
  signal?: AbortSignal;
}

function isSound(reply: Reply, city: string, month: string): boolean {
  const { amounts, offlineSavedAt: savedAt } = reply;
  const isDated = savedAt === undefined || (typeof savedAt === "number" && savedAt > 0 && savedAt <= Date.now());
  const hasAmounts = isRecord(amounts) && Object.values(amounts).every((amount) => asFigure(amount) !== null);
  return reply.city === city && reply.month === month && hasAmounts && isDated;
}

function admit(load: RegionalSalaryLoad, reply: Reply): void {
  const { canMark, canAttach, canDelete } = reply;
  const isSaved = reply.offlineSavedAt !== undefined;
  load.status = isSaved ? "saved" : "ready";
  load.offlineSavedAt = isSaved ? asNumber(reply.offlineSavedAt) : undefined;
  load.access = isSaved
    ? {}
    : { canMark: canMark === true, canAttach: canAttach === true, canDelete: canDelete === true };
  load.regionalUserId = asText(reply.regionalUserId);
  load.amounts = mapValues(reply.amounts, asNumber);
  // The device's copy may be older than a mark that the server has confirmed since.
  if (isSaved && load.marks) return;
  load.marks = parseMarks(reply.marks);
  load.receipts = mapValues(reply.receipts, parseCollection);
  load.invalidated = mapValues(reply.invalidated, (change) => asNumber(asRecord(change).previous));
}

/** Never rejects. Answers its own result, also when a newer read has taken the store; nothing once it is aborted. */
export async function loadRegionalSalaryMarks(
  { state, transport }: Pick<Host, "state" | "transport">,
  city: string,
  month: string,
  { quiet, cachedOnly, signal }: PayoutReadOptions = {},
): Promise<RegionalSalaryLoad | undefined> {
  const nothingYet = { regionalUserId: "", receipts: {}, amounts: {}, invalidated: {}, access: {} };
  const held = quiet ? payoutsOf(state, city, month) : undefined;
  const load: RegionalSalaryLoad = { actor: receiptActor(state), month, status: "loading", ...nothingYet, ...held };
  const accessGeneration = () => globalThis.TarkelOfflineReads?.accessGeneration();
  const generation = accessGeneration();
  state.regionalSalaryLoadByCity[city] = load;

  async function fromDevice(): Promise<Reply | RegionalSalaryLoad["status"]> {
    const copy = await globalThis.TarkelOfflineReads?.getSavedEntry(withQuery(PAYOUTS_PATH, { city, month }), true);
    return copy ? { ...asRecord(copy.data), offlineSavedAt: copy.savedAt } : "unavailable";
  }

  async function fromServer(tries: number): Promise<Reply | RegionalSalaryLoad["status"]> {
    load.isOvertaken = false;
    const answer = await readJson(transport, PAYOUTS_PATH, { city, month }, signal);
    if (load.isOvertaken) return fromServer(tries);
    if (asksForRepeat(answer) && tries > 1) return fromServer(tries - 1);
    return answer.response.ok && answer.reply.ok ? answer.reply : failedReadStatus(answer.response);
  }

  const result = await (cachedOnly ? fromDevice() : fromServer(READ_TRIES)).catch(() => "error" as const);
  if (signal?.aborted) {
    // Left as "loading", the entry would serve the next screen and never end.
    if (load.status === "loading" && payoutsOf(state, city, month) === load)
      delete state.regionalSalaryLoadByCity[city];
    return undefined;
  }
  if (typeof result === "string") Object.assign(load, { status: result, access: {} });
  else if (isSound(result, city, month) && accessGeneration() === generation) admit(load, result);
  else Object.assign(load, { status: "error", access: {} });
  return load;
}
