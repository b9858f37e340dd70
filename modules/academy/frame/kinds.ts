/*
 * Looks up a module kind's label and icon, with one shared fallback.
 */
import { MODULE_KINDS } from "../../../lib/domain/academy";

const COMMON = { label: "Общее", icon: "book-open" };

export function moduleKind(kind: string): typeof COMMON {
  return (Object.hasOwn(MODULE_KINDS, kind) && MODULE_KINDS[kind]) || COMMON;
}
