/**
 * Gives a role its short label; an unknown role stays as it is, and a missing one becomes empty
 * text.
 */
const ROLES = new Map([
  ["admin", "Админ"],
  ["manager", "Менеджер"],
  ["employee", "Сотрудник"],
]);

export function roleLabelShort(role?: string): string {
  return ROLES.get(role ?? "") ?? role ?? "";
}
