// Questions that somebody has put off, also over a reload. Others are asked meanwhile.
import type { AttendanceQuestion } from "../../../contracts/hiring-attendance";
import { HOUR_MS } from "../../../lib/durations";
import { asRecord } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";

/** By then whoever was not at the meeting has asked how it went. */
const LATER_MS = HOUR_MS;
const KEY = "tarkel:hiring-attendance:later";

/** They are somebody's own: the next holder of the duty is asked at once. */
function keyOf({ responsiblePrincipal, interviewId, phase }: AttendanceQuestion): string {
  return [responsiblePrincipal, interviewId, phase].join(" ");
}

const waiting = () => Object.entries(asRecord(readStoredJson(KEY))).filter(([, until]) => Date.now() < Number(until));

export const isPutOff = (question: AttendanceQuestion) => waiting().some(([key]) => key === keyOf(question));

export function putOff(question: AttendanceQuestion): void {
  writeStoredJson(KEY, { ...Object.fromEntries(waiting()), [keyOf(question)]: Date.now() + LATER_MS });
}
