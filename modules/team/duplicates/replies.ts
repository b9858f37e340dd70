import type {
  DuplicateGroup,
  DuplicateMember,
  GameProgress,
  GamificationMergePlan,
  MergeConflict,
  MergePreview,
} from "../../../contracts/duplicates";
import type { Reply } from "../../../contracts/reply";
import { sumOf } from "../../../lib/domain/money";
import { compactPersonName } from "../../../lib/domain/people";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../../lib/parse";

export interface MergeResult {
  merged: number;
  refsMoved: number;
  factsDeleted: number;
  conflictsLeft: number;
  progress?: { profiles: number; sourceXp: number; resultXp: number; level: number; achievements: number };
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const codeOf = (value: unknown) => asText(value).trim().toLowerCase();

function parseMember(member: Record<string, unknown>): DuplicateMember {
  return {
    id: asText(member.id),
    name: compactPersonName(asText(member.name)),
    phone: asText(member.phone),
    telegram: asText(member.telegram),
    vk_user_id: asText(member.vk_user_id),
    status: asText(member.status),
    isKeep: Boolean(member.isKeep),
    hasTg: Boolean(member.hasTg),
    hasVk: Boolean(member.hasVk),
    shifts: asNumber(member.shifts),
    checks: asNumber(member.checks),
  };
}

export function parseGroups(reply: Reply): DuplicateGroup[] {
  return asRecords(reply.groups).map((group) => {
    const [members, keepId] = [asRecords(group.members).map(parseMember), asText(group.keepId)];
    return {
      city: codeOf(group.city),
      cityTitle: asText(group.cityTitle),
      reason: asText(group.reason),
      keepId,
      keepReason: asText(group.keepReason),
      mergeable: group.mergeable !== false && keepId !== "" && members.some(({ isKeep }) => !isKeep),
      members,
    };
  });
}

function parseProgress(
  { xp, level, achievementsCount, streakDays, bestShiftMinor }: Record<string, unknown>,
  listed = 0,
): GameProgress {
  const counts = { achievementsCount: asNumber(achievementsCount, listed), streakDays: asNumber(streakDays) };
  return { xp: asNumber(xp), level: asNumber(level), ...counts, bestShiftMinor: asNumber(bestShiftMinor) };
}

function parsePlan({ policy, sources, result }: Record<string, unknown>): GamificationMergePlan | undefined {
  if (policy !== "combine") return undefined;
  const achievements = listOf(asRecord(result).achievements)
    .map((item) => compactPersonName(asText(isRecord(item) ? item.title || item.name || item.code : item), ""))
    .filter(Boolean);
  return {
    policy,
    sources: asRecords(sources).map((source) => ({ employeeId: asText(source.employeeId), ...parseProgress(source) })),
    result: { ...parseProgress(asRecord(result), achievements.length), achievements },
  };
}

function parseConflict(conflict: unknown): MergeConflict {
  const { code = conflict, table, rows } = asRecord(conflict);
  return { code: codeOf(code), table: codeOf(table), rows: Math.max(0, asNumber(rows)) };
}

export function parsePreview(reply: Reply, dropCount: number): MergePreview {
  const { cards, drops, references } = asRecord(reply.counts);
  return {
    counts: {
      cards: asNumber(cards) || dropCount + 1,
      drops: asNumber(drops) || dropCount,
      references: asNumber(references),
    },
    references: asRecords(reply.references).map(({ table, rows }) => ({ table: codeOf(table), rows: asNumber(rows) })),
    conflicts: listOf(reply.conflicts).map(parseConflict),
    canMerge: reply.canMerge === true,
    requiresResolution: reply.requiresResolution === true,
    gamificationPlan: parsePlan(asRecord(reply.gamificationPlan)),
    previewToken: asText(reply.previewToken),
  };
}

export function parseResult(reply: Reply): MergeResult {
  const game = asRecord(reply.gamificationProfile);
  const progress = {
    profiles: asNumber(game.profilesMerged),
    sourceXp: sumOf([game.sourceXp].flat(), (xp) => asNumber(xp)),
    resultXp: asNumber(game.resultXp),
    level: asNumber(game.resultLevel),
    achievements: asNumber(game.achievementsCount),
  };
  return {
    merged: asNumber(reply.merged),
    refsMoved: asNumber(reply.refsMoved),
    factsDeleted: asNumber(reply.factsDeleted),
    conflictsLeft: listOf(reply.conflicts).length + listOf(reply.personConflicts).length,
    ...(game.policy === "combine" && { progress }),
  };
}
