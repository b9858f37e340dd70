// A logged event as the client reads it.
import type { AuditEvent, AuditPassport } from "../../contracts/history";
import { entityLabel } from "../../lib/domain/audit/actions";
import { asText } from "../../lib/parse";
import type { AuditEvent as LoggedEvent } from "../ground/audit";
import { auditLog } from "../ground/audit";
import type { StoredFile } from "../ground/files";
import type { Body } from "../ground/http";
import { seesCity } from "../ground/rights";
import type { Account, City, World } from "../ground/world";
import { readyRows, valueText } from "./fields";

/** One person's own, which nobody else reads. */
const PERSONAL = ["task_template", "duel_template"];

/** By the record's own right, and within the caller's cities. */
export function mayRead(world: World, account: Account, event: LoggedEvent): boolean {
  // A personal template is readable by the account that made the change, and still needs the
  // record's right as well.
  if (!event.right(account) || (PERSONAL.includes(event.entity) && event.actor.id !== account.id)) return false;
  const city = event.city && world.cities.find(({ code }) => code === event.city);
  // An event that names no city has no city to check, so the record's right has already decided.
  return !city || seesCity(account, city);
}

/** Oldest first. */
export function readableEvents(world: World, account: Account): LoggedEvent[] {
  // The filter keeps the order of the log. The feed depends on it: it takes the last event as the
  // newest and reverses the list for display.
  return auditLog(world).filter((event) => mayRead(world, account, event));
}

export function cityOf(world: World, { city }: Pick<LoggedEvent, "city">): City | undefined {
  return world.cities.find(({ code }) => code === city);
}

/**
 * This one spelling serves the reply, the search text and the feed's user filter, so a change here
 * changes what all three accept or show.
 */
export function actorName({ actor }: LoggedEvent): string {
  return actor.login ? `@${actor.login}` : actor.fullName;
}

/** The shift as it was after the change, or before its deletion. */
export function passportOf({ entity, before, after, target, detail }: LoggedEvent): AuditPassport | undefined {
  if (entity !== "work_shift") return undefined;
  // A deletion has no after, so its passport is read from before.
  const fields = after ?? before ?? {};
  // The sum in the detail is in whole units: 1500 becomes 150000 minor. It is sent along with the
  // count of checks, and both are left out when that count is missing or zero.
  const checksMinor = Number(detail.sumChecks ?? 0) * 100;
  return {
    employeeId: target.employeeId,
    employeeName: target.employeeName,
    location: asText(fields.location_name),
    startTime: asText(fields.start_time),
    endTime: asText(fields.end_time),
    levelCode: asText(fields.level_code),
    camera: asText(fields.camera),
    ...(detail.checksCount ? { checksCount: Number(detail.checksCount), checksMinor } : {}),
  };
}

/**
 * The employee is looked up through the account as it is now. If no account has the actor's id,
 * the name from the log still stands and employeeId is left out.
 */
export function actorPerson(world: World, { actor }: Pick<LoggedEvent, "actor">) {
  const employeeId = world.accounts.find(({ id }) => id === actor.id)?.employeeId;
  return { name: actor.fullName, ...(actor.login && { username: actor.login }), ...(employeeId && { employeeId }) };
}

/** Equipment is a part of the inventory's screen. */
export function targetOf({ target }: LoggedEvent): LoggedEvent["target"] {
  // The change is made on a copy, because the target belongs to the logged event.
  return target.route === "equipment" ? { ...target, route: "inventory" } : target;
}

/** For a record without a name of its own. Its id tells nobody anything. */
function recordNameOf(event: LoggedEvent, city: City | undefined): string {
  // The amount and the times come from after, or from before when the record was deleted. A check
  // without an amount, or a shift lacking either time, falls through to the employee's name and
  // then to the word for the entity.
  const { amountMinor, start_time, end_time } = event.after ?? event.before ?? {};
  if (event.entity === "photo_check" && amountMinor) return `Чек ${valueText("amountMinor", amountMinor, { city })}`;
  if (event.entity === "work_shift" && start_time && end_time) return `Выход ${start_time}–${end_time}`;
  return event.target.employeeName ?? entityLabel(event.entity);
}

export const proofUrl = ({ id }: StoredFile) => `/api/audit-review/files/${id}`;

/** Beside a lone snapshot the client would read the change from such a pair, and take a deletion for an addition. */
const PAIRS = ["old", "new", "from", "to", "prev", "amount"];

function circumstancesOf({ detail, before, after }: LoggedEvent): Body {
  // With both snapshots, or with neither, the detail goes out whole. With one alone the pairs are
  // dropped: a deletion whose detail is { from, to, note } keeps just the note.
  if (Boolean(before) === Boolean(after)) return detail;
  return Object.fromEntries(Object.entries(detail).filter(([key]) => !PAIRS.includes(key)));
}

/**
 * The caller supplies the state, since review and undo depend on who is asking, while the rest is
 * built from the event and the world.
 */
export function eventView(
  world: World,
  event: LoggedEvent,
  state: Pick<AuditEvent, "review" | "undo" | "_offlineCurrent">,
): AuditEvent {
  const { id, ts, action, entity, entityId, city, actor, source, before, after, reason, proof } = event;
  const place = cityOf(world, event);
  // This is undefined when the client can word the change itself, and then no presentation is
  // sent.
  const diff = readyRows(before, after, { entity, city: place, cities: world.cities });
  const target = targetOf(event);
  // In the detail the snapshots, the reason and the file's address are spread after the
  // circumstances, so they win over keys of the same name there.
  return {
    id,
    ts,
    action,
    entity,
    entity_id: entityId,
    city,
    actor_name: actorName(event),
    actor_uid: String(actor.id),
    actorPerson: actorPerson(world, event),
    source,
    detail: {
      ...circumstancesOf(event),
      ...(before && { before }),
      ...(after && { after }),
      ...(reason && { reason }),
      ...(proof && { reasonFileUrl: proofUrl(proof) }),
    },
    ...(diff && { presentation: { diff } }),
    target: { ...target, recordLabel: target.recordLabel || recordNameOf(event, place) },
    passport: passportOf(event),
    ...state,
  };
}
