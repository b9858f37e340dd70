// The change history: filters, pages cut at one state of the log, and the lists that the filters choose from.
import type { AuditCapabilities, AuditFacets, AuditFeedReply } from "../../contracts/history";
import { actionLabel, entityLabel } from "../../lib/domain/audit/actions";
import { cityDateIso, parseTimestamp } from "../../lib/domain/dates";
import { type Matcher, matcherFor } from "../../lib/domain/find-text";
import type { AuditEvent } from "../ground/audit";
import type { Call } from "../ground/call";
import { readDate, readText, readWhole } from "../ground/fields";
import { leaseOf } from "../ground/offline/leases";
import { pageOf } from "../ground/paging";
import { twinsView } from "../ground/twins";
import type { Account, World } from "../ground/world";
import { leasesOf } from "./centre";
import { actorName, cityOf, eventView, readableEvents } from "./events";
import { changedFields, rowLabel, valueText } from "./fields";
import { baselineFor, reviewedEvent, reviewUnder, reviewView, statusOf } from "./reviews";
import { decidesCases, submitsReviews } from "./rights";
import { isUndoable, twinsAfterUndo } from "./undo";

const PAGE = { usual: 100, most: 500 };

/** What the strips of the workday and the inventory warn of. */
const CRITICAL =
  /^(work_day\.(shift_edit|shift_delete|plan_edit|reopen)|(photo_)?check\.(edit|delete)|addon_sale\.(correct|delete)|inventory\..+|equipment\..+)$/;

const GROUPS: Readonly<Record<string, string>> = { shipment_mark: "shipment", manual_expense: "expense" };
/**
 * Three events of shipment and two of shipment_mark make one group of five. An entity that is not
 * in the table is its own group.
 */
const groupOf = ({ entity }: AuditEvent) => GROUPS[entity] ?? entity;

/**
 * The day is that of the event's city, so one timestamp near midnight can fall on different dates
 * in two cities.
 */
export function localDate(world: World, event: AuditEvent): string {
  return cityDateIso(cityOf(world, event)?.timezone, parseTimestamp(event.ts) ?? undefined);
}

/**
 * Keyed by the event object, so an entry can be collected together with its event. The text is
 * built once and not renewed: this holds as long as a logged event is not altered in place.
 */
const searched = new WeakMap<AuditEvent, string>();

/** Everything that the feed shows of an event, in the words in which it shows it. */
function textOf(world: World, event: AuditEvent): string {
  const known = searched.get(event);
  if (known !== undefined) return known;
  const { action, detail, before, after, reason, actor, target, entity } = event;
  const city = cityOf(world, event);
  // Old and new values both go in, so a search finds an event by what was replaced as well as by
  // what replaced it. The values are worded by valueText, as in the ready rows.
  const changes = changedFields(before, after).flatMap((key) => {
    const sums = [before?.[key], after?.[key]].map((value) => {
      const text = valueText(key, value, { entity, city, cities: world.cities });
      // «5000» and «5 000» are both typed.
      return `${text} ${text.replace(/(\d)\s(?=\d)/g, "$1")}`;
    });
    return [rowLabel(key, entity), ...sums];
  });
  const label = actionLabel(action, { ...detail, before, after });
  const people = [actor.fullName, actorName(event), target.employeeName];
  const text = [label, entityLabel(entity), ...people, target.recordLabel, city?.title, reason, ...changes].join(" ");
  searched.set(event, text);
  return text;
}

export function searchMatcher(world: World, query: string): (event: AuditEvent) => boolean {
  const matches: Matcher = matcherFor(query.replace(/(\d)\s(?=\d{3}(?!\d))/g, "$1"));
  // An empty query is answered before textOf, so a feed without a search builds no texts.
  return (event) => !query || matches(textOf(world, event));
}

/**
 * The group is kept apart from the other filters so that feedReply can count the groups before one
 * of them is chosen.
 */
function filtersOf({ world, input }: Call) {
  const [city, group, user] = [input.city, input.entityGroup, input.user].map((value) => readText(value, "Фильтр"));
  const [from, to] = [input.from, input.to].map((date) => (date ? readDate(date) : ""));
  const preset = readText(input.preset, "Фильтр");
  const matches = searchMatcher(world, readText(input.q, "Поиск"));
  const isCritical = preset === "history-critical";

  return {
    group: (event: AuditEvent) => !group || groupOf(event) === group,
    rest(event: AuditEvent): boolean {
      if ((city && event.city !== city.toLowerCase()) || (isCritical && !CRITICAL.test(event.action))) return false;
      if (user && ![String(event.actor.id), event.actor.login, actorName(event)].includes(user)) return false;
      // The local date is worked out just for a request with a bound, and both bounds are
      // inclusive.
      if (from || to) {
        const date = localDate(world, event);
        if ((from && date < from) || (to && date > to)) return false;
      }
      return matches(event);
    },
  };
}

function facetsOf(events: readonly AuditEvent[]): AuditFacets {
  const groups = new Map<string, AuditFacets["entityGroups"][number]>();
  const actors = new Map<string, string>();
  for (const event of events) {
    const code = groupOf(event);
    const group = groups.get(code) ?? { code, label: entityLabel(code), count: 0 };
    group.count += 1;
    groups.set(code, group);
    // A later event overwrites the name, so with events given oldest first an actor appears under
    // the latest name. The place in the list stays that of the actor's first event.
    actors.set(String(event.actor.id), actorName(event));
  }
  return {
    entityGroups: [...groups.values()].sort((a, b) => a.label.localeCompare(b.label, "ru")),
    entities: [...new Set(events.map(({ entity }) => entity))].sort(),
    actors: [...actors].map(([uid, name]) => ({ uid, name })),
  };
}

function capabilitiesOf(account: Account): AuditCapabilities {
  const canDecide = decidesCases(account);
  return {
    canReview: canDecide,
    canUndo: canDecide,
    canSubmit: submitsReviews(account),
    canResolve: canDecide,
    canReopen: canDecide,
  };
}

/**
 * The review is found under the key that reviewedEvent gives, and the offline baseline is taken
 * from the same result, so the two speak of one case.
 */
function stateOf(call: Call, event: AuditEvent) {
  const reviewed = reviewedEvent(call.world, event);
  const review = reviewUnder(call.world, reviewed.key);
  // The right is asked first, so isUndoable is not run for a caller who may not decide. Twins are
  // looked for only when the undo is available.
  const available = decidesCases(call.account) && isUndoable(call, event);
  const twins = available ? twinsView(twinsAfterUndo(call, event)) : [];
  return {
    ...(review && { review: reviewView(call.world, review, statusOf(reviewed.finding, review)) }),
    undo: { available, ...(twins.length && { twins }) },
    _offlineCurrent: baselineFor(call, reviewed),
  };
}

export function feedReply(call: Call): AuditFeedReply {
  const { world, account, input } = call;
  const readable = readableEvents(world, account);
  // The log runs oldest first, so its last readable event has the newest id; an empty log gives 0.
  const newest = readable.at(-1)?.id ?? 0;
  // The client sends back the boundary of its first page. Without it, three events logged after a
  // first page of 100 would push the list down, and offset 100 would repeat three rows already
  // shown.
  const boundaryMaxId = input.boundaryMaxId
    ? readWhole(input.boundaryMaxId, "Граница журнала", 0, Number.MAX_SAFE_INTEGER)
    : newest;
  const { group, rest } = filtersOf(call);
  // This list is not yet narrowed by group: the facets are made from it, so the other groups keep
  // their counts while one is selected.
  const found = readable.filter((event) => event.id <= boundaryMaxId && rest(event));
  // Filtering by group makes a new array, so reverse puts the newest first without turning found
  // around, which facetsOf still reads oldest first.
  const { items, total, offset, hasMore } = pageOf(found.filter(group).reverse(), input, PAGE);
  return {
    ok: true,
    events: items.map((event) => eventView(world, event, stateOf(call, event))),
    total,
    offset,
    nextOffset: offset + items.length,
    hasMore,
    boundaryMaxId,
    facets: facetsOf(found),
    capabilities: capabilitiesOf(account),
    offlineOperations: leaseOf(call, "all"),
    offlineCityCapabilities: leasesOf(call),
  };
}
