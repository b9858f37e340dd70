// A case as its card tells it.
import type { IntegrityIssueRecord, IssueChangeType, IssueRule } from "../../contracts/history";
import { actionLabel, entityLabel } from "../../lib/domain/audit/actions";
import { severityOf } from "../../lib/domain/audit/rank";
import type { AuditEvent } from "../ground/audit";
import type { Call } from "../ground/call";
import { actorPerson, passportOf, proofUrl } from "./events";
import { readyRows } from "./fields";
import { type Finding, movedSum, movesValue, stampOf } from "./findings";
import { baselineFor, type CaseStatus, reviewedCase, reviewUnder, reviewView } from "./reviews";
import { mainOf } from "./saves";

/**
 * The type demands words for each rule but `unresolved_critical_audit`, so a new rule does not
 * compile without them. The one left out gets its title from the event itself, in `wordsOf`.
 */
const WORDS: Record<Exclude<IssueRule, "unresolved_critical_audit">, [title: string, advice: string]> = {
  checks_above_revenue: ["Чеков больше, чем сбора", "Сверь чеки с фотографом и выровняй сбор выхода"],
  check_changed_after_close: ["Чек изменён после закрытия дня", "Проверь сумму чека и закрой день заново"],
  expense_after_shipment: ["Расход после отправки денег", "Пересчитай перевод и отметь отправку заново"],
  inventory_revision_mismatch: ["Недостача по ревизии", "Найди позицию или подтверди потерю"],
  equipment_inactive_holder: ["Техника у уволенного сотрудника", "Прими технику и верни её на склад"],
  financial_change_timing: ["Деньги изменены позже срока", "Проверь причину поздней правки"],
};

/**
 * The keys are plain strings, so a new entity type compiles without an entry and lands in
 * "integrity" through `categoryOf`.
 */
const CATEGORIES: Readonly<Record<string, Exclude<IssueChangeType, "all">>> = {
  work_shift: "revenue",
  photo_check: "checks",
  check: "checks",
  addon_sale: "addons",
  addon_issue: "addons",
  expense: "expenses",
  dir_expense: "expenses",
  inventory: "inventory",
  equipment: "inventory",
};

export function categoryOf({ target }: Finding): IntegrityIssueRecord["category"] {
  return CATEGORIES[target.entityType] ?? "integrity";
}

/**
 * A surplus changes only the title and keeps the advice of its rule. For a critical event the main
 * save is spread over its detail, so that `severityOf` finds `before` and `after` there; a deleted
 * shift with takings has a title of its own.
 */
function wordsOf({ rule, isSurplus }: Finding, main: AuditEvent | undefined): [string, string] {
  if (rule !== "unresolved_critical_audit") return isSurplus ? ["Излишек по ревизии", WORDS[rule][1]] : WORDS[rule];
  const { reason } = severityOf({ action: main?.action ?? "", detail: { ...main?.detail, ...main } });
  return [
    main?.action === "work_day.shift_delete" ? "Удалён выход со сбором" : reason,
    "Проверь причину и зафиксируй решение",
  ];
}

/** What the last burst changed as a whole, not just its last save. */
function lastChange({ saves }: Finding) {
  // The latest burst that moved money or stock goes before a later one that touched other fields.
  // If none did, the latest counts. A finding from the records alone has no saves, and everything
  // returned here is then undefined.
  const last = saves.findLast(({ events }) => events.some(movesValue)) ?? saves.at(-1);
  const main = last && mainOf(last);
  return { last, main, before: last?.events[0]?.before, after: main?.after };
}

/**
 * Takes the same path as `issueView`, so a title asked for alone agrees with the one on the card.
 */
export function titleOf(finding: Finding): string {
  return wordsOf(finding, lastChange(finding).main)[0];
}

/**
 * `status` comes from the caller and decides whether the card carries the review or the
 * submission. Without saves the subtitle repeats the title, the entity comes from the target, and
 * action, actor and diff are left out.
 */
export function issueView(call: Call, finding: Finding, status: CaseStatus): IntegrityIssueRecord {
  const { world } = call;
  const { key, rule, severity, city, target, saves, sum, subject, businessDate } = finding;
  const { last, main, before, after } = lastChange(finding);
  const [title, recommendedAction] = wordsOf(finding, main);
  // A later save of the same burst needed no reason.
  const explained = last?.events.findLast(({ reason }) => reason);
  const review = reviewUnder(world, key);
  const shown = review && reviewView(world, review, status);
  // A review that is itself submitted is the submission; any other may still carry an earlier one
  // along.
  const submission = review?.status === "submitted" ? review : review?.submission;
  const diff = main && readyRows(before, after, { entity: main.entity, city, cities: world.cities });
  const passport = main && passportOf(main);
  // The conditional spreads leave a field out instead of sending it empty, and a sum of 0 is left
  // out too. `deltaMinor` keeps its sign and covers the last burst only: from 1 140 000 to 900 000
  // it is -240 000, where `fromSaves` gives a risk of 240 000.
  return {
    id: key,
    kind: rule,
    rule,
    severity,
    status,
    title,
    recommendedAction,
    businessDate,
    subtitle: main ? actionLabel(main.action, { ...main.detail, before: main.before, after: main.after }) : title,
    city: city?.code ?? "",
    entity: entityLabel(main?.entity ?? target.entityType),
    entityType: target.entityType,
    entityId: target.entityId,
    ...(target.shiftId && { shiftId: target.shiftId }),
    category: categoryOf(finding),
    occurredAt: stampOf(finding),
    currency: city?.currencyCode ?? "RUB",
    duplicateCount: Math.max(1, saves.length),
    target,
    ...(sum && { riskMinor: sum }),
    ...(last && movedSum(last) && { deltaMinor: movedSum(last) }),
    ...(subject && { subject: subject.name, subjectPerson: subject }),
    ...(main && {
      action: main.action,
      actor: actorPerson(world, main),
      ...(explained && { reason: explained.reason }),
      ...(explained?.proof && { reasonFileUrl: proofUrl(explained.proof) }),
      ...(before && { before }),
      ...(after && { after }),
    }),
    ...(diff && { presentation: { diff } }),
    ...(passport && { passport }),
    ...(status === "resolved" && { review: shown }),
    ...(submission && status !== "resolved" && { submission: reviewView(world, submission) }),
    ...(key.startsWith("audit_event:") && { auditEventId: key.slice("audit_event:".length) }),
    _offlineCurrent: baselineFor(call, reviewedCase(finding)),
  };
}
