// Why a case is shown, and where its record lives, in words.

const RULES: Readonly<Record<string, string>> = {
  revenue_below_checks: "Сумма чеков больше сбора",
  checks_above_revenue: "Сумма чеков больше сбора",
  check_changed_after_close: "Чек изменили после закрытия дня",
  expense_after_shipment: "Расход добавили после отправки денег",
  inventory_revision_mismatch: "Результат ревизии не совпал с учётом",
  equipment_inactive_holder: "Техника числится за уволенным сотрудником",
  financial_change_timing: "Финансовое изменение требует проверки",
  unresolved_critical_audit: "Критичное изменение ещё не разобрано",
};

/**
 * The rule goes before the kind, which counts only when the rule is empty. `hasOwn` keeps out
 * names that every object inherits, such as «constructor», so these get the general wording too.
 */
export function ruleLabel({ rule, kind }: { rule: string; kind: string }): string {
  const name = rule || kind;
  return (Object.hasOwn(RULES, name) && RULES[name]) || "Проверка критичного изменения";
}

/**
 * Each row can be reached by its rules or by the start of an action. The dot in the patterns ends
 * the prefix, so «day.close» fits the first row and «daily.close» does not.
 */
const ROUTES: readonly (readonly [route: string, rules: readonly string[], actions: RegExp])[] = [
  ["today", ["checks_above_revenue", "check_changed_after_close"], /^(work_day|check|photo_check|day|addon_sale)\./],
  ["inventory", ["inventory_revision_mismatch", "equipment_inactive_holder"], /^(inventory|equipment)\./],
  ["summary", ["expense_after_shipment"], /^(expense|shipment|dir_expense)\./],
];

/** For a case that does not say where its record lives. Empty when it has no place to open. */
export function sourceRoute(rule: string, action: string): string {
  // A rule listed here outweighs the action: «expense_after_shipment» with «check.edit» gives
  // «summary», although the action alone would give «today». A rule that is not listed leaves the
  // choice to the action.
  const byRule = ROUTES.find(([, rules]) => rules.includes(rule));
  return (byRule ?? ROUTES.find(([, , actions]) => actions.test(action)))?.[0] ?? "";
}

/** The button that leads to a closed case's record. */
export function openLabel(action: string, route: string): string {
  // Stands before the wider `work_day.shift_` test below, which would otherwise catch the deletion
  // and offer to open the shift.
  if (action === "work_day.shift_delete") return "Открыть день";
  if (/^(addon_sale\.|work_day\.shift_)/.test(action)) return "Открыть выход";
  // A deleted check leads to its day, any other check action to the check: «photo_check.delete»
  // gives «Открыть день», «check.edit» gives «Открыть чек».
  if (/^(photo_)?check\./.test(action)) return action.endsWith(".delete") ? "Открыть день" : "Открыть чек";
  // The route decides only for actions that none of the prefixes above has claimed.
  return /^(inventory|equipment)\./.test(action) || route === "inventory" ? "Открыть инвентаризацию" : "Открыть место";
}

const SOURCES: Readonly<Record<string, string>> = {
  database: "Учёт",
  audit: "История изменений",
  telegram: "Telegram",
};

/**
 * An unknown source reads the same as `database`.
 */
export function sourceLabel(source: string): string {
  return (Object.hasOwn(SOURCES, source) && SOURCES[source]) || "Учёт";
}

const REASONS: Readonly<Record<string, string>> = {
  network_error: "Нет ответа сервера. Данные могли измениться.",
  missing_capabilities: "Один из источников проверки не ответил.",
};

/** A code that nobody knows says nothing to a person; a sentence of the server's own does. */
export function dataReason(...reasons: readonly string[]): string {
  // A known code wins wherever it stands in the list, even after a readable sentence.
  const known = reasons.find((reason) => Object.hasOwn(REASONS, reason));
  if (known) return REASONS[known] ?? "";
  // One Cyrillic letter is enough to count as a sentence for people, so «timeout» is passed over
  // and the general advice is the last resort.
  return reasons.find((reason) => /\p{Script=Cyrillic}/u.test(reason)) ?? "Обновите данные перед принятием решения.";
}

const CHECKED: Readonly<Record<string, string>> = {
  workday: "рабочие дни",
  checks: "чеки",
  expenses: "расходы",
  inventory: "инвентарь",
  equipment: "техника",
  audit: "история изменений",
};

/**
 * The fallback is worded as a list item, like the names above.
 */
export function checkedSource(code: string): string {
  return (Object.hasOwn(CHECKED, code) && CHECKED[code]) || "один из источников проверки";
}
