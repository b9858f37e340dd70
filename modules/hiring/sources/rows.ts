/*
 * Turns loosely shaped source and recruiter rows into records with every field filled. Several
 * names are accepted for the same value, the first one present wins, and defaults stand in for
 * what is missing.
 */
import type { HiringRecruiter, HiringSource } from "../../../contracts/hiring";
import { folded } from "../../../lib/domain/find-text";
import { asNumber, asRecord, asText } from "../../../lib/parse";

/**
 * The word must not touch other letters: "агро-1" matches, "агроном" does not.
 */
const RECRUITED_BY_HAND = /(^|[^a-zа-я])(aggressive|agro|агрессивный|агронабор|агро)($|[^a-zа-я])/;

/**
 * The fallback covers only undefined and null. Any other value must be one of the four listed to
 * be true, so "yes" gives false even when the fallback is true.
 */
export function boolField(value: unknown, fallback = false): boolean {
  return value === undefined || value === null ? fallback : [true, 1, "1", "true"].some((yes) => yes === value);
}

/**
 * The enabled flag works the other way round from boolField: a source is on unless its value is
 * one of the listed "off" forms, and status is looked at only when enabled and active are both
 * absent. A missing or zero sortOrder becomes 999, which puts the row after those with smaller
 * numbers. Any scope but "global" counts as "city", and unless the row says otherwise a city
 * source that is not built in is editable.
 */
export function normalizeSource(value: unknown): HiringSource {
  const row = asRecord(value);
  const code = asText(row.code ?? row.sourceCode ?? row.id).trim();
  const label = asText(row.label ?? row.title ?? row.name ?? code).trim() || "Источник";
  const builtin = boolField(row.builtin);
  const scope = asText(row.scope).toLowerCase() === "global" ? "global" : "city";
  return {
    id: asText(row.id ?? code),
    code,
    label,
    builtin,
    scope,
    editable: boolField(row.editable, !builtin && scope === "city"),
    enabled: ![false, 0, "0", "false", "disabled"].some((no) => no === (row.enabled ?? row.active ?? row.status)),
    sortOrder: asNumber(row.sortOrder) || 999,
    requiresRecruiter: boolField(row.requiresRecruiter, RECRUITED_BY_HAND.test(folded(`${code} ${label}`))),
  };
}

/**
 * The person's own id must be non-empty before it is compared; otherwise a row without an id would
 * match an unknown person and be marked as their own.
 */
export function normalizeRecruiter(value: unknown, ownEmployeeId = ""): HiringRecruiter {
  const row = asRecord(value);
  const employeeId = asText(row.employeeId ?? row.id);
  return {
    employeeId,
    name: asText(row.name ?? row.fullName ?? "Сотрудник"),
    avatarUrl: asText(row.avatarUrl ?? row.avatar),
    isSelf: boolField(row.isSelf) || (ownEmployeeId !== "" && employeeId === ownEmployeeId),
  };
}
