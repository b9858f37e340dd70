// The centre of discrepancies: its queues, filters and pages over the cases that the caller may see.
import type { IntegrityCenterReply, IssueFilters, IssueQueue } from "../../contracts/history";
import { cityDateIso } from "../../lib/domain/dates";
import { matcherFor } from "../../lib/domain/find-text";
import { formatAmount } from "../../lib/domain/money";
import type { Call } from "../ground/call";
import { readChoice, readDate, readText } from "../ground/fields";
import { leaseOf } from "../ground/offline/leases";
import { pageOf } from "../ground/paging";
import { visibleCities } from "../ground/rights";
import type { City } from "../ground/world";
import { actorName } from "./events";
import { type Finding, findingsOf, trackingStart } from "./findings";
import { categoryOf, issueView, titleOf } from "./issue-view";
import { type CaseStatus, maySeeCase, reviewUnder, statusOf } from "./reviews";
import { decidesCases, submitsReviews } from "./rights";
import { mainOf } from "./saves";

const PAGE = { usual: 20, most: 20 };
/**
 * Every code here goes out as "available" in each reply; no check of any source stands behind it.
 */
const SOURCES = ["audit", "workday", "expenses", "inventory", "equipment"];

interface Case {
  finding: Finding;
  status: CaseStatus;
}

/**
 * The findings are taken from the world on each call, and the status is worked out from a finding
 * and the review stored under its key. Both centreReply and openCasesIn start here, so the same
 * right decides what either of them counts.
 */
function casesFor({ world, account }: Call): Case[] {
  return [...findingsOf(world).values()]
    .filter((finding) => maySeeCase(account, finding))
    .map((finding) => ({ finding, status: statusOf(finding, reviewUnder(world, finding.key)) }));
}

/** A submitted critical case waits in both of the first two. */
function isInQueue({ finding, status }: Case, queue: IssueQueue): boolean {
  // A closed case belongs to the queue of its own status alone. Without this early return a
  // resolved critical case would match by severity below and still be counted as critical.
  if (status === "resolved" || status === "auto_hidden") return queue === status;
  return queue === finding.severity || (queue === "review" && status === "submitted");
}

/**
 * The total is counted by this and not by adding up queues. With three critical cases, one of them
 * submitted, and two of severity "review", the queues hold 3 and 3 while the total is 5.
 */
const isOpen = ({ status }: Case) => status !== "resolved" && status !== "auto_hidden";

/**
 * An absent or empty choice takes its default, and an empty date becomes "", which isWanted takes
 * for no bound. The filters as read here also go back in the reply, defaults included.
 */
function readFilters({ input }: Call): IssueFilters {
  const date = (value: unknown) => (value ? readDate(value) : "");
  return {
    q: readText(input.q, "Поиск").trim(),
    from: date(input.from),
    to: date(input.to),
    city: readText(input.city, "Город").trim().toLowerCase(),
    dateBasis: readChoice(input.dateBasis || "event", "Дата", ["event", "business"]),
    status: readChoice(input.status || "critical", "Очередь", ["critical", "review", "resolved", "auto_hidden"]),
    changeType: readChoice(input.changeType || "all", "Вид изменения", [
      ...(["all", "revenue", "checks", "addons", "expenses", "inventory"] as const),
    ]),
    sort: readChoice(input.sort || "newest", "Порядок", ["newest", "oldest", "city"]),
  };
}

/**
 * The amount is put in twice, as formatted and without the spaces between digits, so either
 * spelling can be found. Missing names add nothing, since join writes undefined as an empty
 * string.
 */
function textOf(finding: Finding): string {
  const { city, subject, target, saves, sum } = finding;
  const events = saves.map(mainOf);
  const people = events.flatMap((event) => [event.actor.fullName, actorName(event), event.reason]);
  // The sum is in hundredths: 500000 is formatted as 5000. The test is for undefined, so a sum of
  // zero still gets its text.
  const amount = sum === undefined ? "" : formatAmount(sum / 100, city?.currencyCode ?? "RUB", city?.locale ?? "ru-RU");
  return [
    titleOf(finding),
    subject?.name,
    city?.title,
    target.recordLabel,
    ...people,
    amount,
    amount.replace(/(\d)\s(?=\d)/g, "$1"),
  ].join(" ");
}

/** All but the queue: its counts stand beside each other. */
function isWanted({ q, from, to, city, dateBasis, changeType }: IssueFilters): (one: Case) => boolean {
  // A space goes only before a group of exactly three digits: «5 000» becomes «5000», while «15
  // 03» stays two words.
  const matches = matcherFor(q.replace(/(\d)\s(?=\d{3}(?!\d))/g, "$1"));
  return ({ finding }) => {
    const date =
      dateBasis === "business" ? finding.businessDate : cityDateIso(finding.city?.timezone, new Date(finding.at));
    // Both bounds are inclusive, and ISO dates compare correctly as text. Under a city filter a
    // finding without a city drops out.
    if ((from && date < from) || (to && date > to) || (city && finding.city?.code !== city)) return false;
    // The text comes last because it costs the most to build: a case of another category is
    // refused before textOf runs.
    return (changeType === "all" || categoryOf(finding) === changeType) && matches(textOf(finding));
  };
}

function inOrder(sort: IssueFilters["sort"]): (one: Case, other: Case) => number {
  // Cases of the same moment are ordered by key, so that their places do not depend on the order
  // in which the findings came.
  const newest = ({ finding: a }: Case, { finding: b }: Case) => b.at - a.at || a.key.localeCompare(b.key);
  const titleOfCity = ({ finding }: Case) => finding.city?.title ?? "";
  // Swapping the arguments reverses the order of equal moments too, which makes this the exact
  // mirror of "newest".
  if (sort === "oldest") return (one, other) => newest(other, one);
  if (sort === "newest") return newest;
  // Cases without a city have an empty title and come first; within one city the newest lead.
  return (one, other) => titleOfCity(one).localeCompare(titleOfCity(other), "ru") || newest(one, other);
}

export function centreReply(call: Call): IntegrityCenterReply {
  const { world, account, input } = call;
  const filters = readFilters(call);
  const wanted = casesFor(call).filter(isWanted(filters));
  const count = (queue: IssueQueue) => wanted.filter((one) => isInQueue(one, queue)).length;
  // The filter makes a new array, so sorting it in place leaves the order of wanted alone.
  const queue = wanted.filter((one) => isInQueue(one, filters.status)).sort(inOrder(filters.sort));
  // What was closed since the last page has left the list, so the next page goes on behind the last row shown.
  const last = input.cursor ? queue.findIndex(({ finding }) => finding.key === input.cursor) : -1;
  // If the cursor's row stood at index 19 and three rows above it have been closed, it is now at
  // 16 and the page starts at 17. A cursor that is absent or no longer in the queue leaves the
  // offset of the input in force.
  const place = last < 0 ? input : { ...input, offset: last + 1 };
  const { items, total, offset, limit, hasMore } = pageOf(queue, place, PAGE);
  const [canDecide, canSubmit] = [decidesCases(account), submitsReviews(account)];
  return {
    ok: true,
    issues: items.map(({ finding, status }) => issueView(call, finding, status)),
    summary: {
      total: wanted.filter(isOpen).length,
      critical: count("critical"),
      review: count("review"),
      resolved: count("resolved"),
      auto_hidden: count("auto_hidden"),
      trackingStart: trackingStart(world),
    },
    pagination: {
      limit,
      offset,
      total,
      hasMore,
      nextCursor: hasMore ? (items.at(-1)?.finding.key ?? "") : "",
      revision: "",
    },
    filters,
    access: {
      canEdit: canDecide || canSubmit,
      canSubmit,
      canResolve: canDecide,
      canReopen: canDecide,
      canViewEvidence: true,
    },
    capabilities: SOURCES.map((code) => ({ code, status: "available" })),
    cache: { stale: false, reason: "" },
    dataState: { fresh: true, complete: true, actionable: true, reason: "" },
    offlineOperations: leaseOf(call, "all"),
    offlineCityCapabilities: leasesOf(call),
  };
}

/** On the list, not on its rows: a row that is closed leaves the list that its command is checked against. */
export function leasesOf(call: Call) {
  return visibleCities(call.world, call.account).map((city) => leaseOf(call, city));
}

/** For the region's overview: the same cases as the centre shows for these cities. */
export function openCasesIn(call: Call, cities: readonly City[]): { total: number; critical: number } {
  // Cities are matched by identity, so the caller must pass the world's own City objects and not
  // copies. A finding without a city is left out.
  const open = casesFor(call).filter((one) => isOpen(one) && one.finding.city && cities.includes(one.finding.city));
  return { total: open.length, critical: open.filter((one) => isInQueue(one, "critical")).length };
}
