// The change history and the discrepancies as the server tells them. One event, one strip and one case share a review.
import type { OfflineCapabilityLease } from "./offline-operations";

/** "audit_event:<event id>" or "issue:<rule>.<record>". What stands behind the colon is the commands' entity key. */
export type ReviewTargetKey = string;

export type ReviewStatus = "open" | "submitted" | "resolved" | "reopened";

/** Who did it: with an employee card they open it. */
export interface AuditPerson {
  name: string;
  username?: string;
  avatarUrl?: string;
  employeeId?: string;
}

/** What a person said about a case or an event, and the proof they attached. */
export interface AuditReview {
  status: ReviewStatus;
  /** Only a closed one: a submission still waits for its decision. */
  resolved: boolean;
  reason: string;
  actor: AuditPerson;
  /** UTC, "YYYY-MM-DD HH:MM:SS". */
  occurredAt: string;
  /** Everything was in order; nothing had to be mended. */
  quickOk?: boolean;
  /** The attached proof, on this origin: GET `/api/audit-review/files/<id>`. */
  fileUrl?: string;
}

/** A review command's `expectedCurrent`, handed back as it came. It says nothing about whether an undo is possible. */
export interface ReviewBaseline {
  city: string;
  targetKey: ReviewTargetKey;
  /** Rises with every command on the target. */
  revision: number;
}

/** A before/after row for a field that the client has no words for. */
export interface AuditDiffRow {
  field: string;
  label: string;
  kind: "added" | "changed" | "removed";
  before?: unknown;
  after?: unknown;
  beforeText: string;
  afterText: string;
}

export type AuditEntityType =
  | "business_day"
  | "work_shift"
  | "check"
  | "addon_sale"
  | "expense"
  | "inventory"
  | "equipment"
  | "task"
  | "employee"
  | (string & {});

/** Where the record lives. */
export interface AuditEventTarget {
  /** Without "#". */
  route: string;
  /** Empty for what belongs to the whole network. */
  city: string;
  businessDate?: string;
  entityType: AuditEntityType;
  entityId: string;
  businessDayId?: string;
  shiftId?: string;
  checkId?: string;
  saleId?: string;
  expenseId?: string;
  employeeId?: string;
  employeeName?: string;
  recordLabel?: string;
}

/** The shift of the record at the moment of the change. */
export interface AuditPassport {
  employeeId?: string;
  employeeName?: string;
  location?: string;
  startTime?: string;
  endTime?: string;
  levelCode?: string;
  camera?: string;
  checksCount?: number;
  checksMinor?: number;
}

/** The action's own data. Only keys that end in `Minor` or `_minor` are hundredths. */
export interface AuditDetail {
  /** A creation has none. */
  before?: Record<string, unknown>;
  /** A deletion has none. */
  after?: Record<string, unknown>;
  reason?: string;
  /** What was shown for it. */
  reasonFileUrl?: string;
  /** "underpayment": the takings are below the shift's checks, whose sum is `sumChecks`. */
  suspicion?: string;
  sumChecks?: number;
  currency?: string;
  [field: string]: unknown;
}

export interface AuditEvent {
  id: number;
  /** UTC, "YYYY-MM-DD HH:MM:SS". Several events can share a second: then `id` tells which came first. */
  ts: string;
  action: string;
  entity: string;
  entity_id: string;
  city: string;
  /** "@login", or "система". */
  actor_name: string;
  actor_uid: string;
  actorPerson?: AuditPerson;
  /** "crm", "telegram", "system", "app", "import". */
  source: string;
  detail: AuditDetail;
  presentation?: { title?: string; entityLabel?: string; summary?: string; reason?: string; diff?: AuditDiffRow[] };
  target?: AuditEventTarget;
  passport?: AuditPassport;
  /** Missing while nobody has said anything. */
  review?: AuditReview;
  /**
   * Whether a POST to `/api/audit/undo` would pass now. `twins` are the equal records beside which it would bring one back: it is
   * refused unless it names their ids in `beside`.
   */
  undo: { available: boolean; twins?: readonly EqualRecord[] };
  /** Of one logical save of one record. */
  correlationId?: string;
  /** With it, undo and review go through the outbox, also online. */
  _offlineCurrent?: ReviewBaseline;
}

/** Somebody else may have entered the same. */
export interface EqualRecord {
  id: string;
  /** Who has entered it, and when (UTC). */
  by: string;
  at: string;
  /** Their words for it. */
  about?: string;
  /** Only the sum is the same: it was spent on something else. */
  isOther?: boolean;
}

/** What the caller may do with events. The last three are for the saved sections of "Работа без связи". */
export interface AuditCapabilities {
  canReview: boolean;
  canUndo: boolean;
  canSubmit: boolean;
  canResolve: boolean;
  canReopen: boolean;
}

export interface AuditFacets {
  /** Of the period, whatever group is chosen; by label. */
  entityGroups: { code: string; label: string; count: number }[];
  entities: string[];
  actors: { uid: string; name: string }[];
}

/**
 * GET `/api/audit`, newest first by `id`. Filters: `city`, `entityGroup`, `user`, `from`, `to`, `q`; pages: `limit` (up
 * to 500), `offset`, `boundaryMaxId`. With `preset=history-critical` the dates are business dates, else those of the
 * change in its city.
 */
export interface AuditFeedReply {
  ok: true;
  events: AuditEvent[];
  /** Up to the boundary. */
  total: number;
  offset: number;
  nextOffset: number;
  hasMore: boolean;
  /** The newest event that the first page was cut from. Later pages send it back. */
  boundaryMaxId: number;
  facets: AuditFacets;
  capabilities: AuditCapabilities;
  offlineOperations: OfflineCapabilityLease;
  offlineCityCapabilities: OfflineCapabilityLease[];
}

export interface AuditUndoReply {
  ok: true;
  /** The event that the undo has left. */
  id: number;
}

/** POST `/api/audit-review/submit`, `/resolve` and `/reopen`. */
export interface AuditReviewCommand {
  targetKind: "audit_event" | "integrity_issue";
  targetKey: ReviewTargetKey;
  city: string;
  meta: Record<string, unknown>;
  /** May be empty beside a file. */
  reason: string;
  /** PNG, JPEG or PDF up to 20 MB, as a data URL. Its first bytes decide, not its name. */
  file?: { name: string; mime?: string; data: string } | null;
  quickOk?: boolean;
  clientKey: string;
}

export interface AuditReviewReply {
  ok: true;
  review: AuditReview;
}

/** The queues of the centre. A submitted critical case stands in the first two. */
export type IssueQueue = "critical" | "review" | "resolved" | "auto_hidden";
/** "event" is the day of the change in its city, "business" the record's own date. */
export type IssueDateBasis = "event" | "business";
export type IssueChangeType = "all" | "revenue" | "checks" | "addons" | "expenses" | "inventory";
export type IssueOrder = "newest" | "oldest" | "city";

export type IssueRule =
  | "checks_above_revenue"
  | "check_changed_after_close"
  | "expense_after_shipment"
  | "inventory_revision_mismatch"
  | "equipment_inactive_holder"
  | "financial_change_timing"
  | "unresolved_critical_audit";

export interface IntegrityIssueRecord {
  /** "audit_event:<event id>", or "issue:<rule>.<record>" for a case without an event. */
  id: string;
  kind: IssueRule;
  rule: IssueRule;
  severity: "critical" | "review";
  status: ReviewStatus | "auto_hidden";
  title: string;
  subtitle: string;
  city: string;
  entity: string;
  entityType: AuditEntityType;
  entityId: string;
  shiftId?: string;
  category: Exclude<IssueChangeType, "all"> | "integrity";
  businessDate: string;
  /** UTC, "YYYY-MM-DD HH:MM:SS": the last change behind the case. */
  occurredAt: string;
  amountMinor?: number;
  deltaMinor?: number;
  /** What may be missing, in hundredths of `currency`. */
  riskMinor?: number;
  /** Of the record's city. */
  currency: string;
  recommendedAction: string;
  /** How many saves the case covers. */
  duplicateCount: number;
  /** The last change behind the case, where there is one. */
  action?: string;
  actor?: AuditPerson;
  subject?: string;
  subjectPerson?: AuditPerson;
  reason?: string;
  reasonFileUrl?: string;
  before?: Record<string, unknown>;
  after?: Record<string, unknown>;
  presentation?: { diff?: AuditDiffRow[] };
  /** Always with the route that leads to the record. */
  target: AuditEventTarget;
  passport?: AuditPassport;
  /** The decision on a closed case. */
  review?: AuditReview;
  /** What waits for a decision. */
  submission?: AuditReview;
  /** Set when the reviews name the event instead of the case. */
  auditEventId?: string;
  _offlineCurrent?: ReviewBaseline;
}

export interface IssueFilters {
  q: string;
  from: string;
  to: string;
  city: string;
  dateBasis: IssueDateBasis;
  status: IssueQueue;
  changeType: IssueChangeType;
  sort: IssueOrder;
}

/** GET `/api/integrity-center` with the filters and `limit` (1 to 20), `offset`. */
export interface IntegrityCenterReply {
  ok: true;
  issues: IntegrityIssueRecord[];
  /** Obeys every filter but the queue. `total` counts the open cases. */
  summary: Record<IssueQueue | "total", number> & { trackingStart: string };
  pagination: { limit: number; offset: number; total: number; hasMore: boolean; nextCursor: string; revision: string };
  /** As the server applied them. */
  filters: IssueFilters;
  access: { canEdit: boolean; canSubmit: boolean; canResolve: boolean; canReopen: boolean; canViewEvidence: boolean };
  /** The sources that were checked. */
  capabilities: { code: string; status: "available" | "unavailable" }[];
  cache: { stale: boolean; reason: string };
  dataState: { fresh: boolean; complete: boolean; actionable: boolean; reason: string };
  offlineOperations: OfflineCapabilityLease;
  offlineCityCapabilities: OfflineCapabilityLease[];
}
