// The centre's reply: the cases of one queue, the counts of all, and whether the result may be relied on.
import type { IssueQueue } from "../../contracts/history";
import type { Reply } from "../../contracts/reply";
import { withQuery } from "../../lib/net/api";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import type { Filters } from "./filters";
import { type Issue, isClosed, parseIssue } from "./issue";

const PAGE_SIZE = 20;

interface DataState {
  fresh: boolean;
  complete: boolean;
  /** Decisions may be made on it. */
  actionable: boolean;
  reasons: readonly string[];
  ageSeconds?: number;
  /** Checks that did not answer, by their codes. */
  missing: readonly string[];
}

interface Access {
  canSubmit: boolean;
  canResolve: boolean;
  canReopen: boolean;
  canViewEvidence: boolean;
}

export interface Centre {
  issues: readonly Issue[];
  summary: Readonly<Record<IssueQueue | "total", number>>;
  trackingStart: string;
  total: number;
  hasMore: boolean;
  nextCursor: string;
  /** The filters as the server applied them. */
  applied: Readonly<Record<string, unknown>>;
  access: Access;
  state: DataState;
}

export function centreAddress(filters: Filters, offset = 0, cursor = "", limit = PAGE_SIZE): string {
  const { city, search: q, from, to, dateBasis, queue: status, changeType, sort } = filters;
  const chosen = Object.fromEntries(Object.entries({ city, q, from, to }).filter(([, value]) => value));
  const page = { limit: String(limit), offset: String(offset), ...(cursor && { cursor }) };
  return withQuery("/api/integrity-center", { ...chosen, dateBasis, status, changeType, sort, ...page });
}

/** A case that was sent for a decision and is critical stands in both open queues. */
export function isInQueue({ status, severity }: Pick<Issue, "status" | "severity">, queue: IssueQueue): boolean {
  if (queue === "resolved" || queue === "auto_hidden") return status === queue;
  if (status === "resolved") return false;
  return severity === queue || (queue === "review" && status === "submitted");
}

function summaryOf(sent: Readonly<Record<string, unknown>>, issues: readonly Issue[]): Centre["summary"] {
  const count = (queue: IssueQueue) => issues.filter((issue) => isInQueue(issue, queue)).length;
  const told = (key: IssueQueue | "total", own: number) => Math.max(0, Math.trunc(asNumber(sent[key], own)));
  return {
    total: told("total", issues.length),
    critical: told("critical", count("critical")),
    review: told("review", count("review")),
    resolved: told("resolved", count("resolved")),
    auto_hidden: told("auto_hidden", count("auto_hidden")),
  };
}

/** What the reply does not forbid is allowed. */
function accessOf({ access: sent }: Reply): Access {
  const access = asRecord(sent);
  const allows = (right: string) => access[right] === undefined || access[right] === true;
  const edits =
    access.canEdit === undefined
      ? !sent || [access.canSubmit, access.canResolve, access.canReopen].includes(true)
      : access.canEdit === true;
  return {
    canSubmit: edits && allows("canSubmit"),
    canResolve: edits && allows("canResolve"),
    canReopen: edits && allows("canReopen"),
    canViewEvidence: allows("canViewEvidence"),
  };
}

function stateOf(reply: Reply): DataState {
  const [cache, state] = [asRecord(reply.cache), asRecord(reply.dataState)];
  const missing = asRecords(reply.capabilities).flatMap(({ code, status }) =>
    status === "available" ? [] : [asText(code)],
  );
  const isStale = cache.stale === true;
  const reasons = [asText(state.reason), asText(cache.reason), missing.length > 0 ? "missing_capabilities" : ""];
  return {
    fresh: state.fresh !== false && !isStale,
    complete: state.complete !== false && !missing.length,
    actionable: state.actionable !== false && !isStale && !missing.length,
    reasons: reasons.filter(Boolean),
    ...(typeof cache.ageSeconds === "number" && { ageSeconds: cache.ageSeconds }),
    missing,
  };
}

/** A reply without its list says nothing about discrepancies, least of all that there are none. */
export function parseCentre(reply: Reply, queue: IssueQueue): Centre {
  if (!Array.isArray(reply.issues)) throw new Error("Сервер прислал ответ без списка расхождений");
  // The archive and the open cases are separate streams.
  const issues = reply.issues
    .map(parseIssue)
    .filter(({ status }) => (status === "resolved") === (queue === "resolved"));
  const [summary, pagination] = [asRecord(reply.summary), asRecord(reply.pagination)];
  const total = Math.max(asNumber(pagination.total, asNumber(summary.total, issues.length)), issues.length);
  return {
    issues,
    summary: summaryOf(summary, issues),
    trackingStart: asText(summary.trackingStart),
    total,
    hasMore: pagination.hasMore === true,
    nextCursor: asText(pagination.nextCursor ?? reply.nextCursor),
    applied: asRecord(reply.filters),
    access: accessOf(reply),
    state: stateOf(reply),
  };
}

/** A case that moved between two pages is shown once, in its first place, as the later page tells it. */
export function joinPages(held: Centre, page: Centre): Centre {
  const byId = new Map([...held.issues, ...page.issues].map((issue) => [issue.id, issue]));
  return { ...page, issues: [...byId.values()], total: Math.max(page.total, byId.size) };
}

/** What a read of one row can tell of a change anywhere in the list. */
export function signatureOf({ issues, summary, total, applied, access, state }: Centre): string {
  return JSON.stringify([issues[0], summary, total, applied, access, state]);
}

export type ReviewKind = "quick" | "resolve" | "submit" | "reopen";

export function mayReview(issue: Issue, kind: ReviewKind, { access, state }: Centre, isApprover: boolean): boolean {
  if (!state.actionable) return false;
  if (kind === "submit") return !isApprover && access.canSubmit && ["open", "reopened"].includes(issue.status);
  if (kind === "reopen") return isApprover && access.canReopen && issue.status === "resolved";
  return isApprover && access.canResolve && !isClosed(issue);
}

/** The list as a confirmed decision leaves it, until the next read says the same. */
export function afterReview(centre: Centre, issue: Issue, kind: ReviewKind): Centre {
  const { summary, issues } = centre;
  if (kind === "submit") {
    const submitted = issues.map((one) => (one.id === issue.id ? { ...one, status: "submitted" } : one));
    return { ...centre, issues: submitted };
  }
  const step = kind === "reopen" ? 1 : -1;
  const counts = {
    [issue.severity]: Math.max(0, summary[issue.severity] + step),
    resolved: Math.max(0, summary.resolved - step),
  };
  return {
    ...centre,
    issues: issues.filter(({ id }) => id !== issue.id),
    summary: { ...summary, ...counts },
    total: Math.max(0, centre.total - 1),
  };
}
