// A practice match as the arena and the cabinet show it, whatever its server leaves out or numbers.
import type { PracticeMatch, PracticeStatus } from "../../contracts/arena";
import { asNumber, asRecords, asText } from "../parse";

export const PRACTICE_MINUTES = 30;

export function readPracticeMatch(match: Record<string, unknown>): PracticeMatch {
  return {
    id: asText(match.id),
    status: (asText(match.status) || "pending") as PracticeStatus,
    participants: asRecords(match.participants).map(({ employeeId, name, score }) => ({
      employeeId: asText(employeeId),
      name: asText(name),
      score: asNumber(score),
    })),
    durationMinutes: asNumber(match.durationMinutes) || PRACTICE_MINUTES,
    startedAt: asText(match.startedAt),
    scheduledEndsAt: asText(match.scheduledEndsAt),
    canAccept: match.canAccept === true,
    canDecline: match.canDecline === true,
    canCancel: match.canCancel === true,
    canFinish: match.canFinish === true,
    isDraw: match.isDraw === true,
    winnerEmployeeId: asText(match.winnerEmployeeId),
    // Goes back as it came.
    revision: match.revision as number,
  };
}
