// What people have said about a case, and what they showed for it. An event, its strip and its case have one review.
import type { AuditReview, AuditReviewReply, ReviewBaseline } from "../../contracts/history";
import { asRecords, asText } from "../../lib/parse";
import { type AuditEvent, auditLog, auditTrail } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { readReason, readText } from "../ground/fields";
import { fileFacts, type StoredFile, storeFile, type Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import type { Entity } from "../ground/offline/operation";
import { worldRecords } from "../ground/records";
import { seesCity } from "../ground/rights";
import { type Account, type Actor, type City, utcTime, type World } from "../ground/world";
import { actorPerson, cityOf, mayRead, proofUrl, targetOf } from "./events";
import { type Finding, findingsOf, movesValue, reviewKeyOf } from "./findings";
import { decidesCases, submitsReviews } from "./rights";

type Decision = "submitted" | "resolved" | "reopened";

interface Review {
  status: Decision;
  reason: string;
  actor: Actor;
  at: number;
  quickOk: boolean;
  file?: StoredFile;
  /** What the case was about when it was decided. Another sum, or a newer change, opens it again. */
  decided: { sum: number; lastEvent: number; held: boolean };
  /** What waited for the decision. */
  submission?: Review;
  revision: number;
}

/** What a command names: an event or a case, with the key of their review. */
interface Reviewed {
  city: City | null;
  key: string;
  /** As the reads name it. */
  targetKey: string;
  event?: AuditEvent;
  finding?: Finding;
}

/** One dialog closes several events, and only its first command brings the words and the file. */
const ONE_DIALOG_MS = 600_000;

const reviewsOf = worldRecords("history.reviews", () => new Map<string, Review>());

export function reviewUnder(world: World, key: string): Review | undefined {
  return reviewsOf(world).get(key);
}

function factsOf(finding: Finding | undefined): Review["decided"] {
  const events = finding?.saves.flatMap((saves) => saves.events.filter(movesValue)) ?? [];
  return {
    sum: finding?.sum ?? 0,
    lastEvent: Math.max(0, ...events.map(({ id }) => id)),
    held: finding?.holds === true,
  };
}

export type CaseStatus = Decision | "open" | "auto_hidden";

/** What a person decided stays decided, until the case is another one. */
export function statusOf(finding: Finding | undefined, review: Review | undefined): CaseStatus {
  if (review?.status === "resolved") {
    const [now, then] = [factsOf(finding), review.decided];
    const isAnother = finding?.holds && (now.sum !== then.sum || now.lastEvent > then.lastEvent);
    return isAnother ? "reopened" : "resolved";
  }
  // Somebody who brings back a case that was mended already wants to see it.
  const isMended = finding !== undefined && !finding.holds && !(review?.status === "reopened" && !review.decided.held);
  return isMended ? "auto_hidden" : (review?.status ?? "open");
}

export function reviewView(world: World, review: Review, status: CaseStatus = review.status): AuditReview {
  const { reason, actor, at, quickOk, file } = review;
  return {
    status: status === "auto_hidden" ? review.status : status,
    resolved: status === "resolved",
    reason,
    actor: actorPerson(world, { actor }),
    occurredAt: utcTime(at),
    ...(quickOk && { quickOk }),
    ...(file && { fileUrl: proofUrl(file) }),
  };
}

function baselineOf({ world }: City, { city, key, targetKey }: Reviewed): ReviewBaseline {
  return { city: city?.code ?? "", targetKey, revision: reviewUnder(world, key)?.revision ?? 0 };
}

/** For the rows of a city, to those who may do anything with them. A network's row is decided online. */
export function baselineFor({ account }: Call, reviewed: Reviewed): ReviewBaseline | undefined {
  const { city } = reviewed;
  const mayAct = decidesCases(account) || submitsReviews(account);
  return city && !city.isArchived && mayAct ? baselineOf(city, reviewed) : undefined;
}

export type ReviewedEvent = Reviewed & { event: AuditEvent };

export function reviewedEvent(world: World, event: AuditEvent): ReviewedEvent {
  const key = reviewKeyOf(world, event);
  const finding = findingsOf(world).get(key);
  return { city: cityOf(world, event) ?? null, key, targetKey: `audit_event:${event.id}`, event, finding };
}

export function reviewedCase(finding: Finding): Reviewed {
  return { city: finding.city ?? null, key: finding.key, targetKey: finding.key, finding };
}

/** What belongs to no city is a matter of those who see them all. */
export function maySeeCase(account: Account, { right, city }: Finding): boolean {
  return right(account) && (city ? seesCity(account, city) : account.rights.can_view_all === true);
}

export function eventById({ world, account }: Call, id: unknown): AuditEvent {
  const event = auditLog(world)[Number(id) - 1];
  if (!event || !mayRead(world, account, event)) throw new Refusal(404, "Изменение не найдено");
  return event;
}

/** A route's `find`. The saved list names a case without an event as if it were one. */
export function namedReview(call: Call): Reviewed {
  const [, name = ""] = /^(?:audit_event|issue):(.+)$/.exec(asText(call.input.targetKey)) ?? [];
  if (/^\d+$/.test(name)) return reviewedEvent(call.world, eventById(call, name));
  const finding = findingsOf(call.world).get(`issue:${name}`);
  if (!finding || !maySeeCase(call.account, finding)) throw new Refusal(404, "Расхождение не найдено");
  return reviewedCase(finding);
}

export const reviewEntity: Entity<Reviewed> = {
  entityKey: ({ targetKey }) => `audit-event:${targetKey.slice(targetKey.indexOf(":") + 1)}`,
  baseline: (reviewed) => reviewed.city && baselineOf(reviewed.city, reviewed),
  conflictCode: "AUDIT_REVIEW_CONFLICT",
  lastChange(reviewed, call) {
    const { moved, ...change } = trailFor(reviewed).lastChange(call, reviewed.key);
    const reason = reviewUnder(call.world, reviewed.key)?.reason;
    // The log keeps the words beside the fields.
    return {
      ...change,
      moved: [...asRecords(moved), ...(reason ? [{ field: "reason", label: "Причина", now: reason }] : [])],
    };
  },
};

/** Each kind of record has its own right to it, and the review says what it was about. */
function trailFor({ city, event, finding, key }: Reviewed) {
  const target = event ? targetOf(event) : finding?.target;
  return auditTrail<World>({
    entity: "audit_review",
    right: event?.right ?? finding?.right ?? decidesCases,
    describe(world) {
      const review = reviewUnder(world, key);
      return {
        id: key,
        city,
        fields: { decision: statusOf(finding, review), proof: review?.file ? fileFacts(review.file) : null },
        target: target ?? { route: "integrity" },
      };
    },
  });
}

function dialogsWords(call: Call): Pick<Review, "reason" | "file"> | undefined {
  const own = [...reviewsOf(call.world).values()].filter(
    ({ actor, at, file }) => file && actor.id === call.account.id && call.world.now() - at < ONE_DIALOG_MS,
  );
  return own.at(-1);
}

function demandWords(call: RequestCall, upload: Upload | undefined): Pick<Review, "reason" | "file"> {
  const reason = readText(call.input.reason, "Причина", 1000).trim();
  const file = upload && storeFile(call.world, upload);
  const words = reason || file ? { reason, file } : dialogsWords(call);
  if (!words) throw new Refusal(422, "Напиши причину или прикрепи скрин");
  return words;
}

function decide(
  call: RequestCall,
  reviewed: Reviewed,
  status: Decision,
  words: Pick<Review, "reason" | "file">,
): AuditReviewReply {
  const { world, account, input } = call;
  const { key, finding } = reviewed;
  const earlier = reviewUnder(world, key);
  const submission = earlier?.status === "submitted" ? earlier : earlier?.submission;
  const review: Review = {
    status,
    reason: words.reason,
    file: words.file,
    actor: { id: account.id, fullName: account.fullName, login: account.login },
    at: world.now(),
    quickOk: status === "resolved" && input.quickOk === true,
    decided: factsOf(finding),
    ...(status === "resolved" && { submission }),
    revision: (earlier?.revision ?? 0) + 1,
  };
  const action = ({ submitted: "submit", resolved: "resolve", reopened: "reopen" } as const)[status];
  const note = { action: `audit_review.${action}`, reason: words.reason } as const;
  // Moved to the end of the map: the dialog's next command looks for the last one.
  const store = () => {
    reviewsOf(world).delete(key);
    reviewsOf(world).set(key, review);
  };
  trailFor(reviewed).changed(call, world, note, store);
  return { ok: true, review: reviewView(world, review) };
}

function presentStatus(world: World, { key, finding }: Reviewed): CaseStatus {
  return statusOf(finding, reviewUnder(world, key));
}

export function submit(call: RequestCall, reviewed: Reviewed, upload?: Upload): AuditReviewReply {
  const status = presentStatus(call.world, reviewed);
  if (status === "submitted") throw new Refusal(422, "Разбор уже отправлен и ждёт решения");
  if (status === "resolved" || status === "auto_hidden") throw new Refusal(422, "Случай уже закрыт. Обнови список");
  return decide(call, reviewed, "submitted", demandWords(call, upload));
}

export function resolve(call: RequestCall, reviewed: Reviewed, upload?: Upload): AuditReviewReply {
  const known = reviewUnder(call.world, reviewed.key);
  if (known && presentStatus(call.world, reviewed) === "resolved")
    return { ok: true, review: reviewView(call.world, known) };
  return decide(call, reviewed, "resolved", demandWords(call, upload));
}

export function reopen(call: RequestCall, reviewed: Reviewed): AuditReviewReply {
  if (presentStatus(call.world, reviewed) !== "resolved") throw new Refusal(422, "Случай уже открыт. Обнови список");
  return decide(call, reviewed, "reopened", { reason: readReason(call.input.reason) });
}

/** A proof is served to those who see what it proves. */
export function proofById(call: Call): StoredFile {
  const { world, account, input } = call;
  const explained = auditLog(world).find(({ proof }) => proof?.id === input.id);
  if (explained?.proof && mayRead(world, account, explained)) return explained.proof;
  for (const [key, { file, submission }] of reviewsOf(world)) {
    const found = [file, submission?.file].find((each) => each?.id === asText(input.id));
    if (!found) continue;
    const [, id] = /^audit_event:(\d+)$/.exec(key) ?? [];
    const finding = findingsOf(world).get(key);
    const maySee = id ? mayRead(world, account, auditLog(world)[Number(id) - 1] as AuditEvent) : undefined;
    if (maySee ?? (finding && maySeeCase(account, finding))) return found;
  }
  throw new Refusal(404, "Файл не найден");
}
