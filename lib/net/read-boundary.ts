// Money is shown only from replies that the server vouches for as one observation of its data, and two replies are
// combined only when they are of the same one. A copy saved on the device may be shown, and never confirms anything.

import type { ReadBoundary } from "../../contracts/read-boundary";
import { asRecord, isRecord } from "../parse";
import type { Answer } from "./api";

const SCOPE = /^[0-9a-f]{64}$/;
const DATE_AND_TIME = /^\d{4}-\d\d-\d\dT/;

/** NaN for anything else, so that every comparison with it fails. */
function momentOf(text: unknown): number {
  return typeof text === "string" && DATE_AND_TIME.test(text) ? Date.parse(text) : Number.NaN;
}

function frameOf(moment: number): string {
  return `UTCminute:${new Date(moment).toISOString().slice(0, 16)}`;
}

function isBoundary(value: unknown): value is ReadBoundary {
  const { version, stable, state, epoch, commit, scope, startedAt, completedAt, clockFrame } = asRecord(value);
  const [start, end] = [momentOf(startedAt), momentOf(completedAt)];
  const isConfirmed = version === 1 && stable === true && state === "confirmed";
  const isNamed = typeof epoch === "string" && epoch.trim() !== "" && typeof scope === "string" && SCOPE.test(scope);
  const isCounted = typeof commit === "number" && Number.isSafeInteger(commit) && commit >= 0;
  return isConfirmed && isNamed && isCounted && start <= end && [start, end].every((at) => frameOf(at) === clockFrame);
}

/** By the mark's presence, whatever its value. */
export function isSavedRead(reply: unknown): boolean {
  return isRecord(reply) && Object.hasOwn(reply, "offlineSavedAt");
}

export function savedReadAt(reply: unknown): number | undefined {
  const { offlineSavedAt: at } = asRecord(reply);
  return typeof at === "number" && at > 0 && at <= Date.now() ? at : undefined;
}

/** A saved copy passes only while it is younger than `maxAgeMs`. */
export function displayReadBoundary(reply: unknown, maxAgeMs = Number.POSITIVE_INFINITY): ReadBoundary | undefined {
  const savedAt = savedReadAt(reply);
  if (isSavedRead(reply) && (savedAt === undefined || Date.now() - savedAt >= maxAgeMs)) return undefined;
  const { readBoundary } = asRecord(reply);
  return isBoundary(readBoundary) ? readBoundary : undefined;
}

export function confirmedReadBoundary(reply: unknown): ReadBoundary | undefined {
  return isSavedRead(reply) ? undefined : displayReadBoundary(reply);
}

function isSameObservation(a: ReadBoundary | undefined, b: ReadBoundary | undefined): boolean {
  return Boolean(a && b && a.epoch === b.epoch && a.commit === b.commit && a.clockFrame === b.clockFrame);
}

export function sameReadObservation(a: unknown, b: unknown): boolean {
  return isSameObservation(confirmedReadBoundary(a), confirmedReadBoundary(b));
}

/** Does not tell a saved copy from a fresh reply. */
export function sameDisplayObservation(a: unknown, b: unknown, maxAgeMs?: number): boolean {
  return isSameObservation(displayReadBoundary(a, maxAgeMs), displayReadBoundary(b, maxAgeMs));
}

/** The files that the reply lists were looked at within its own read. */
export function observedReceiptFiles(reply: unknown): boolean {
  const boundary = confirmedReadBoundary(reply);
  const { state, atomicWithDatabase, startedAt, completedAt } = asRecord(asRecord(reply).fileObservation);
  if (!boundary || state !== "observed" || atomicWithDatabase !== false) return false;
  const [start, end] = [momentOf(startedAt), momentOf(completedAt)];
  return momentOf(boundary.startedAt) <= start && start <= end && end <= momentOf(boundary.completedAt);
}

/** The server asks for a repeat when the month's figures moved while it counted them. */
export function asksForRepeat({ response, reply }: Answer): boolean {
  return response.status === 503 && reply.code === "FINANCIAL_READ_RETRY" && reply.retryable === true;
}
