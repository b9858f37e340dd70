// One discrepancy. A fact can stand on the case itself or in its evidence, target or passport, and under several names.
import type {
  AuditDiffRow,
  AuditEventTarget,
  AuditPassport,
  ReviewBaseline,
  ReviewStatus,
} from "../../contracts/history";
import { entityLabel } from "../../lib/domain/audit/actions";
import { addonSaleSides, isAddonSaleAction } from "../../lib/domain/audit/sides";
import { cleanText, firstOf, isFilled } from "../../lib/domain/audit/values";
import { levelOfCode } from "../../lib/domain/levels";
import { asRecord, asRecords, asText, isRecord } from "../../lib/parse";
import { sourceRoute } from "./words";

/**
 * parseIssue turns an untyped record into the flat Issue that the list, the reviews and the source
 * links work with. It first picks the nested records, then settles each fact by an ordered search
 * through them in which earlier sources win, and finally shapes people, addresses, numbers and
 * decisions with the small helpers above it. Nothing is kept between calls, so a result depends on
 * the record, its position and the address of the page. isClosed and recordNameOf work on the
 * finished Issue and never go back to the raw record.
 */
interface IssuePerson {
  name: string;
  photo: string;
}

/**
 * Serves the decision and the submission alike; they differ only in the field names that reviewOf
 * is given for the person and the time.
 */
export interface IssueReview {
  reason: string;
  actor: IssuePerson;
  occurredAt: string;
  fileUrl: string;
}

/** Texts are empty where nothing is known. Sums are hundredths of `currency`. */
export interface Issue {
  id: string;
  kind: string;
  rule: string;
  severity: "critical" | "review";
  /**
   * In lower case. A missing status reads as "open" and "recorded" as "resolved"; unknown words
   * pass through, so code that branches on this needs a default.
   */
  status: ReviewStatus | "auto_hidden" | (string & {});
  title: string;
  subtitle: string;
  /** The code, in lower case. */
  city: string;
  entity: string;
  entityType: string;
  entityId: string;
  shiftId: string;
  source: string;
  /**
   * Cut to ten characters, so that an ISO timestamp keeps just its date.
   */
  businessDate: string;
  occurredAt: string;
  /** Empty where the city's own counts. */
  currency: string;
  /**
   * Undefined where no number could be read, which is not the same as a known zero.
   */
  deltaMinor?: number;
  riskMinor?: number;
  responsible: string;
  recommendedAction: string;
  /**
   * Whole and at least 1: a missing, zero or negative count becomes 1, and 2.7 becomes 2.
   */
  duplicateCount: number;
  action: string;
  actor: IssuePerson;
  subject: string;
  reason: string;
  reasonFileUrl: string;
  before: unknown;
  after: unknown;
  diff: readonly AuditDiffRow[];
  target: AuditEventTarget;
  passport: AuditPassport;
  review: IssueReview;
  submission: IssueReview;
  /** Set when the reviews name the event instead of the case. */
  auditEventId: string;
  /**
   * The state that a decision is based on. When it is set, the review command also carries an
   * offline part. Parsing checks only that it is a record, not its fields.
   */
  _offlineCurrent?: ReviewBaseline;
}

type Source = Readonly<Record<string, unknown>>;

const NAME = ["name", "fullName", "full_name", "actorName", "actor_name"];
const PICTURE = ["avatarUrl", "avatar_url", "avatar", "photoUrl", "photo_url", "photo"];

/** An address that a picture or a link may have: of this origin, or over https. */
function safeUrl(address: unknown): string {
  if (typeof address !== "string" || !address.trim()) return "";
  // A relative path is resolved against the base of the page; a malformed address gives null here
  // instead of an exception.
  const url = URL.parse(address.trim(), document.baseURI);
  // On a page served over the web, "javascript:" and "data:" addresses have neither its origin nor
  // the https protocol, so they come out empty, as does plain http from another origin.
  return url && (url.origin === location.origin || url.protocol === "https:") ? url.href : "";
}

/** The first filled of the fields, source by source. */
function told(keys: string, ...sources: readonly Source[]): unknown {
  // Sources outrank names: with the keys "a b", a first source that has only b wins over a second
  // one that has a.
  const names = keys.split(" ");
  return sources.map((source) => firstOf(source, names)).find(isFilled);
}

/**
 * Picks one whole record and merges nothing: a field missing from it is not looked up in the later
 * values.
 */
function recordOf(...values: readonly unknown[]): Source {
  return asRecord(values.find(isRecord));
}

function numberOf(value: unknown): number | undefined {
  // Blank input is sorted out before the conversion, because Number("") and Number(null) are 0 and
  // would pass for a known sum.
  const number = isFilled(value) ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

/**
 * `value` may be a plain name or a record. The text itself is tried first, then the record's own
 * name fields, then `others` in their order. The photo comes from the record alone.
 */
function personOf(value: unknown, ...others: readonly unknown[]): IssuePerson {
  const own = asRecord(value);
  // Nested records would turn into meaningless text, so they are dropped; null goes with them,
  // since its typeof is "object" too.
  const names = [asText(value), ...NAME.map((key) => own[key]), ...others].filter((name) => typeof name !== "object");
  return {
    name: names.map((name) => cleanText(name)).find(Boolean) ?? "",
    photo: PICTURE.map((key) => safeUrl(own[key])).find(Boolean) ?? "",
  };
}

/**
 * `decidedBy` and `decidedAt` are field names separated by spaces. They rank behind the general
 * names, so a filled `occurredAt` beats `resolvedAt`.
 */
function reviewOf(source: Source, decidedBy: string, decidedAt: string): IssueReview {
  return {
    reason: cleanText(told("reason comment result", source)),
    actor: personOf(source.actor, ...`actorName actor_name ${decidedBy}`.split(" ").map((key) => source[key])),
    occurredAt: asText(told(`occurredAt ${decidedAt} ts`, source)),
    fileUrl: safeUrl(told("fileUrl file_url", source)),
  };
}

/**
 * The passport's own fields win. A gap in the name is filled from the nested employee and then
 * from the evidence, a gap in the location from the evidence; times, level, camera and checks have
 * no such fallback.
 */
function passportOf(passport: Source, evidence: Source): AuditPassport {
  const employee = asRecord(passport.employee);
  const level = asText(told("levelCode level_code level", passport));
  return {
    employeeId: asText(told("employeeId employee_id", passport) ?? employee.id),
    employeeName: cleanText(told("employeeName employee_name", passport, { employeeName: employee.name }, evidence)),
    location: cleanText(
      told("location locationName location_name", passport) ?? told("locationName location_name", evidence),
    ),
    startTime: asText(told("startTime start_time", passport)),
    endTime: asText(told("endTime end_time", passport)),
    levelCode: level && levelOfCode(level),
    camera: cleanText(passport.camera),
    checksCount: numberOf(told("checksCount checks_count", passport)),
    checksMinor: numberOf(told("checksMinor checks_minor", passport)),
  };
}

/**
 * `before` and `after` stay raw while their texts are cleaned. A kind other than "added" or
 * "removed" counts as "changed".
 */
function diffRow({ field, key, label, kind, before, after, beforeText, afterText }: Source): AuditDiffRow {
  return {
    field: asText(field ?? key),
    label: cleanText(label),
    kind: kind === "added" || kind === "removed" ? kind : "changed",
    before,
    after,
    beforeText: cleanText(beforeText),
    afterText: cleanText(afterText),
  };
}

/**
 * The first recognised value decides, not the gravest: "review" before "critical" gives "review",
 * while an unknown word before "critical" is skipped. With nothing recognised the answer is
 * "review".
 */
function severityOf(...told: readonly unknown[]): Issue["severity"] {
  return told.find((value) => value === "critical" || value === "review") === "critical" ? "critical" : "review";
}

/** A kind of record, unless it is told in words already. */
function entityName(value: unknown): string {
  const text = asText(value);
  return /\p{Script=Cyrillic}/u.test(text) ? text : entityLabel(text);
}

function auditEventOf(sent: Source, evidence: Source): string {
  // The evidence's `auditId` counts only if the evidence describes an event, which its key or an
  // action shows. The result matters beyond display: once filled, the decision is addressed to the
  // event and no longer to the case id.
  const isOfEvent = asText(evidence.reviewKey).startsWith("audit_event:") || Boolean(evidence.action);
  return asText(sent.auditEventId ?? (isOfEvent ? evidence.auditId : "")).trim();
}

/** Never fails: what cannot be read is missing. `position` names a case that came without an id. */
export function parseIssue(raw: unknown, position = 0): Issue {
  const sent = asRecord(raw);
  const [evidence, presentation] = [asRecord(sent.evidence), asRecord(sent.presentation)];
  const where = asRecord(sent.target ?? evidence.target);
  const passport = passportOf(asRecord(sent.passport ?? evidence.passport), evidence);
  // Without a detail record the evidence itself takes its place, so addonSaleSides can read facts
  // that were sent flat.
  const detail = recordOf(sent.detail, evidence.detail, evidence);
  const action = asText(told("action", sent, evidence));
  const [rawBefore, rawAfter] = [told("before", sent, evidence, detail), told("after", sent, evidence, detail)];
  const isSale = isAddonSaleAction(action);
  const sides = isSale ? addonSaleSides(action, detail, rawBefore, rawAfter) : { before: rawBefore, after: rawAfter };
  // The later state describes the sale, or the earlier one where there is no later. For other
  // actions the record is empty and lookups in it find nothing.
  const sale = isSale ? asRecord(sides.after ?? sides.before) : {};

  const sentStatus = asText(told("status state", sent)).toLowerCase() || "open";
  // Runs after the lowering of case, so "Recorded" is matched too and isClosed then counts the
  // case as closed.
  const status = sentStatus === "recorded" ? "resolved" : sentStatus;
  const entityType = asText(told("entityType", where) ?? told("entity entityType", sent));
  const entityId = asText(told("entityId", where, sent, evidence));
  const shiftId = asText(told("shiftId", where) ?? told("shiftId shift_id", sent, evidence, sale));
  const businessDate = asText(told("businessDate", sent, where, evidence, sale) ?? sent.date).slice(0, 10);
  const route = asText(told("route", where, sent)) || sourceRoute(asText(told("rule kind type", sent)), action);
  const city = asText(told("city", sent, where))
    .trim()
    .toLowerCase();
  const review = recordOf(sent.review, sent.resolution, evidence.review, evidence.resolution);
  // A submitted case may carry its submission in the review record, which is therefore the last
  // candidate. For other statuses that entry is `false`, and recordOf skips it.
  const submission = recordOf(
    sent.submission,
    sent.reviewSubmission,
    evidence.submission,
    status === "submitted" && review,
  );
  // Only records qualify here. A subject sent as plain text is picked up further down, among the
  // other names given to personOf.
  const subject = recordOf(sent.subjectPerson, presentation.subjectPerson, evidence.subjectPerson, sent.subject);
  const delta = numberOf(told("deltaMinor", sent, evidence) ?? evidence.delta);
  // With 50000 before and 45000 after this gives -5000. If either side lacks the sum, the
  // subtraction yields NaN and numberOf makes it undefined. A delta that was sent takes
  // precedence.
  const saleDelta = numberOf(Number(asRecord(sides.after).grossMinor) - Number(asRecord(sides.before).grossMinor));

  // The issue's `entityId` falls back to the id of the sale, whereas the target keeps only what
  // was sent and names the sale in `saleId`.
  return {
    id: asText(sent.id) || `issue-${position}`,
    kind: asText(told("kind type", sent)) || "mismatch",
    rule: asText(told("rule kind type", sent)),
    severity: severityOf(sent.severity, sent.originalSeverity),
    status,
    title: cleanText(told("title", presentation, sent), "Расхождение без названия"),
    subtitle: cleanText(told("summary", presentation) ?? told("subtitle description", sent), "Причина не указана"),
    city,
    entity:
      asText(presentation.entityLabel) ||
      entityName(told("entity entityType", sent) ?? (entityType || (isSale && "addon_sale"))),
    entityType,
    entityId: entityId || asText(sale.id),
    shiftId,
    source: asText(sent.source) || "database",
    businessDate,
    occurredAt: asText(told("occurredAt", sent) ?? evidence.at ?? sent.date),
    currency: asText(sent.currency).toUpperCase(),
    deltaMinor: delta ?? (isSale ? saleDelta : undefined),
    riskMinor: numberOf(told("riskMinor riskAmountMinor", sent, evidence)),
    responsible: cleanText(told("responsible assignee", sent)),
    recommendedAction: cleanText(told("recommendedAction recommendation", sent)),
    duplicateCount: Math.max(1, Math.trunc(numberOf(sent.duplicateCount) ?? 1)),
    action,
    actor: personOf(
      told("actor", sent),
      ...[sent, evidence].flatMap((from) => [from.actorName, from.actor_name, from.actor]),
    ),
    subject: personOf(
      subject,
      ...[sent, evidence].flatMap((from) => [from.subject, from.subjectName, from.subject_name]),
      passport.employeeName,
      sale.productName,
    ).name,
    reason: cleanText(
      told("reason", presentation, sent, evidence, detail) ??
        told("correctionReason", sale) ??
        told("comment", evidence),
    ),
    reasonFileUrl: safeUrl(sent.reasonFileUrl),
    before: sides.before,
    after: sides.after,
    diff: asRecords(presentation.diff).map(diffRow),
    target: {
      route: route.replace(/^#/, ""),
      city,
      businessDate,
      entityType,
      entityId,
      businessDayId: asText(told("businessDayId business_day_id", where, evidence)),
      shiftId,
      checkId: asText(told("checkId check_id", where, evidence)),
      expenseId: asText(told("expenseId expense_id", where, evidence)),
      saleId: asText(told("saleId", where) ?? sale.id),
      recordLabel: cleanText(told("recordLabel record_label", where)),
    },
    passport,
    review: reviewOf(review, "resolvedBy resolved_by", "resolvedAt resolved_at"),
    submission: reviewOf(submission, "submittedBy submitted_by", "submittedAt submitted_at"),
    auditEventId: auditEventOf(sent, evidence),
    ...(isRecord(sent._offlineCurrent) && { _offlineCurrent: sent._offlineCurrent as unknown as ReviewBaseline }),
  };
}

/**
 * Every other status counts as open, "submitted" and unknown ones included.
 */
export function isClosed({ status }: Issue): boolean {
  return status === "resolved" || status === "auto_hidden";
}

/** Whom and what the case is about; empty where its title says so already. */
export function recordNameOf({ title, subject, passport, target, entity }: Issue): string {
  // The set drops a label equal to the name. The entity steps in only if both are unknown, not if
  // the title covers them: "Bar" and "Shift 4" under the title "Bar is short" give "Shift 4".
  const names = new Set([subject || passport.employeeName, target.recordLabel].flatMap((name) => name || []));
  const told = title.toLowerCase();
  return [...(names.size ? names : [entity])].filter((name) => !told.includes(name.toLowerCase())).join(" · ");
}
