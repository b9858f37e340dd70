// What does not add up: in the log, by event, and in the records as they are now.
import type { AuditPerson, IssueRule } from "../../contracts/history";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { severityOf } from "../../lib/domain/audit/rank";
import { MONEY_FIELDS, STOCK_FIELDS } from "../../lib/domain/audit/sides";
import { addDaysIso, cityDateIso, cityWallClockToMs } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { asNumber, asText } from "../../lib/parse";
import type { AuditEvent } from "../ground/audit";
import type { Body } from "../ground/http";
import { worldRecords } from "../ground/records";
import { isManagement, type Right } from "../ground/rights";
import { type City, utcTime, type World } from "../ground/world";
import { differenceOf } from "../inventory/lines";
import { inventoryOf, unitsOf } from "../inventory/records";
import { cardOf } from "../team/cards";
import { daysOpened, momentOn, openedDay, runningDay } from "../workday/days";
import { financeOf } from "../workday/finance";
import { activeChecks, type Day, liveShifts } from "../workday/records";
import { cityOf, targetOf } from "./events";
import { mainOf, momentOf, type Saves, savesIn } from "./saves";
import { undoneBy } from "./undo";
import { presentRecord } from "./undoable";

const TRACKED_DAYS = 30;

export interface Finding {
  /** "audit_event:<id of the first save>", or "issue:<rule>.<record>". */
  key: string;
  rule: IssueRule;
  severity: "critical" | "review";
  /** None for what belongs to the whole network. */
  city?: City;
  right: Right;
  /** The saves behind it, oldest first; none for what was found in the records alone. */
  saves: Saves[];
  /** Whether it still does not add up. */
  holds: boolean;
  /** In hundredths. */
  sum?: number;
  target: AuditEvent["target"];
  businessDate: string;
  /** Milliseconds. */
  at: number;
  subject?: AuditPerson;
  /** For a stock-take, which side is short. */
  isSurplus?: boolean;
}

type Named = Pick<Finding, "rule" | "severity"> & { key?: string };

export function trackingStart(world: World): string {
  return addDaysIso(cityDateIso(world.cities[0]?.timezone, new Date(world.startedAt)), -TRACKED_DAYS);
}

const WATCHED = [...MONEY_FIELDS, ...STOCK_FIELDS];

/** An edit of anything else is no new reason to look at a case again. */
export function movesValue({ before = {}, after = {} }: AuditEvent): boolean {
  return WATCHED.some((key) => !isCanonicallyEqual(before[key] ?? null, after[key] ?? null));
}

function firstAndLast({ events }: Saves): { before: Body; after: Body } {
  const [first, last] = [events[0], mainOf({ events })];
  return { before: first?.before ?? {}, after: last.after ?? {} };
}

function sumIn(fields: Body): number {
  const key = MONEY_FIELDS.find((each) => fields[each] !== undefined) ?? "";
  return asNumber(fields[key]) * (/(Minor|_minor)$/.test(key) ? 1 : 100);
}

/** What the saves together have moved, in hundredths. */
export function movedSum(saves: Saves): number {
  const { before, after } = firstAndLast(saves);
  return sumIn(after) - sumIn(before);
}

const mainFacts = (event: AuditEvent) => {
  const { before, after, detail, action } = event;
  return { action, detail: { ...detail, ...(before && { before }), ...(after && { after }) } };
};

/** The day of the money ends in the next morning; a day more is enough for everybody who enters it later. */
function isLate(city: City | undefined, event: AuditEvent): boolean {
  const { businessDate } = event.target;
  if (!city || !businessDate || !["work_day.shift_edit", "expense.update"].includes(event.action)) return false;
  const movesMoney = sumIn(event.before ?? {}) !== sumIn(event.after ?? {});
  return movesMoney && momentOf(event) > cityWallClockToMs(addDaysIso(businessDate, 2), "08:00", city.timezone);
}

function movesDayMoney({ action, before, after }: AuditEvent): boolean {
  if (!/^expense\.(create|restore|update)$/.test(action)) return false;
  return sumIn(before ?? {}) !== sumIn(after ?? {}) || before?.date !== after?.date;
}

/** Why an event is a case. An undo is a decision already, and is none. */
function ruleOf(world: World, event: AuditEvent): Named | undefined {
  const { action, entityId, detail, after, before } = event;
  if (detail.undoes || detail.deletedWithShift) return undefined;
  if (detail.suspicion === "underpayment" && action === "work_day.shift_edit")
    return {
      rule: "checks_above_revenue",
      severity: "critical",
      key: `issue:checks_above_revenue.${entityId}`,
    };
  if (detail.audit_id && ["inventory.audit_done", "inventory.audit_adjust"].includes(action)) {
    const isShort = action === "inventory.audit_adjust" || ["diff", "missing"].includes(asText(after?.verdict));
    const key = `issue:inventory_revision_mismatch.${asText(detail.audit_id)}-${entityId}`;
    return isShort ? { rule: "inventory_revision_mismatch", severity: "critical", key } : undefined;
  }
  if (/^(photo_)?check\.(edit|delete)$/.test(action) && detail.dayWasClosed)
    return { rule: "check_changed_after_close", severity: "critical" };
  if (detail.shipmentWasMarked && movesDayMoney(event)) return { rule: "expense_after_shipment", severity: "critical" };
  const losesTakings = action === "work_day.shift_delete" && sumIn(before ?? {}) > 0;
  if (losesTakings || severityOf(mainFacts(event)).key === "critical")
    return { rule: "unresolved_critical_audit", severity: "critical" };
  return isLate(cityOf(world, event), event) ? { rule: "financial_change_timing", severity: "review" } : undefined;
}

function isShipmentOutdated(city: City, date: string): boolean {
  const day = openedDay(city, date);
  const marked = day?.payments.shipment.markedAmount;
  return day !== undefined && marked !== undefined && marked !== financeOf(day).transfer;
}

/** False once the change was undone, or the record says again what it said before. */
function stillHolds(world: World, rule: IssueRule, saves: Saves): boolean {
  const main = mainOf(saves);
  if (saves.events.every((event) => undoneBy(world, event))) return false;
  const city = cityOf(world, main);
  const present = presentRecord(world, main)?.fields;
  const isCreation = !saves.events[0]?.before;
  if (isCreation && !present) return false;
  if (rule === "expense_after_shipment")
    return (
      city !== undefined && present?.approval !== "rejected" && isShipmentOutdated(city, main.target.businessDate ?? "")
    );
  if (main.action === "work_day.reopen") return present?.status !== "closed";
  const { before, after } = firstAndLast(saves);
  if (!present || !main.after || isCreation) return true;
  const moved = WATCHED.filter((key) => !isCanonicallyEqual(before[key] ?? null, after[key] ?? null));
  if (rule !== "unresolved_critical_audit") return moved.some((key) => present[key] !== before[key]);
  return moved.some((key) => asNumber(present[key]) < asNumber(before[key]));
}

function subjectOf({ target }: AuditEvent): AuditPerson | undefined {
  const { employeeName, employeeId } = target;
  return employeeName ? { name: employeeName, ...(employeeId && { employeeId }) } : undefined;
}

function fromSaves(world: World, saves: Saves, { rule, severity, key }: Named): Finding {
  const main = mainOf(saves);
  const city = cityOf(world, main);
  return {
    key: key ?? keyOfSaves(saves),
    rule,
    severity,
    city,
    right: main.right,
    saves: [saves],
    holds: stillHolds(world, rule, saves),
    sum: Math.abs(movedSum(saves)) || undefined,
    target: targetOf(main),
    businessDate: main.target.businessDate || cityDateIso(city?.timezone, new Date(momentOf(main))),
    at: momentOf(main),
    subject: subjectOf(main),
  };
}

function keyOfSaves({ events }: Saves): string {
  return `audit_event:${events[0]?.id}`;
}

const RANKS: readonly IssueRule[] = ["unresolved_critical_audit", "financial_change_timing"];

const ruled = new WeakMap<Saves, { length: number; named?: Named }>();

/** The reason that says most: a rule of its own goes before the general ones. Only a burst that grew is asked again. */
function namedOf(world: World, saves: Saves): Named | undefined {
  const { length } = saves.events;
  const known = ruled.get(saves);
  if (known?.length === length) return known.named;
  const named = saves.events
    .flatMap((event) => ruleOf(world, event) ?? [])
    .sort((one, other) => RANKS.indexOf(one.rule) - RANKS.indexOf(other.rule))[0];
  ruled.set(saves, { length, named });
  return named;
}

interface Underpaid {
  shiftId: string;
  name: string;
  employeeId: string;
  sum: number;
  at: number;
}

const examined = new WeakMap<Day, { revision: number; found: Underpaid[] }>();

/** A day that nobody has opened is as its seed made it, and there every check is in the takings. */
function underpaidOn(day: Day): Underpaid[] {
  const known = examined.get(day);
  if (known?.revision === day.revision) return known.found;
  const found = liveShifts(day).flatMap((shift) => {
    const checks = activeChecks(day, shift);
    const { revenue, employee_name: name, employee_id: employeeId } = shift.fields;
    const sum = sumOf(checks, ({ amount }) => amount) - revenue;
    const at = momentOn(day.city, day.date, checks.at(-1)?.time ?? "12:00");
    return sum > 0 ? { shiftId: shift.id, name, employeeId, sum: sum * 100, at } : [];
  });
  examined.set(day, { revision: day.revision, found });
  return found;
}

function isShortOfChecks(city: City): Finding[] {
  const from = trackingStart(city.world);
  runningDay(city.world, city);
  return daysOpened(city)
    .filter(({ date }) => date >= from)
    .flatMap((day) =>
      underpaidOn(day).map(({ shiftId, name, employeeId, sum, at }) => ({
        key: `issue:checks_above_revenue.${shiftId}`,
        rule: "checks_above_revenue" as const,
        severity: "critical" as const,
        city,
        right: isManagement,
        saves: [],
        holds: true,
        sum,
        at,
        businessDate: day.date,
        subject: { name, employeeId },
        target: {
          route: "today",
          city: city.code,
          businessDate: day.date,
          businessDayId: day.id,
          entityType: "work_shift",
          entityId: shiftId,
          shiftId,
          employeeId,
          employeeName: name,
        },
      })),
    );
}

/** Somebody who has left cannot bring it along to the next shift. */
function heldByFired(city: City): Finding[] {
  const { world } = city;
  return unitsOf(city).flatMap((unit) => {
    const holder = unit.employeeId ? cardOf(world, unit.employeeId)?.employee : undefined;
    if (holder?.status !== "fired") return [];
    const { id: employeeId, fullName: name } = holder;
    return {
      key: `issue:equipment_inactive_holder.${unit.id}`,
      rule: "equipment_inactive_holder",
      severity: "review",
      city,
      right: isManagement,
      saves: [],
      holds: true,
      sum: Math.round(unit.cost * 100) || undefined,
      at: world.startedAt,
      businessDate: cityDateIso(city.timezone, new Date(world.startedAt)),
      subject: { name, employeeId },
      target: {
        route: "inventory",
        city: city.code,
        entityType: "equipment",
        entityId: unit.id,
        employeeId,
        employeeName: name,
        recordLabel: unit.name,
      },
    };
  });
}

function miscounted(city: City): Finding[] {
  const from = trackingStart(city.world);
  return inventoryOf(city).revisions.flatMap((revision) =>
    revision.lines.flatMap((line): Finding[] => {
      const date = line.checkedAt?.slice(0, 10) ?? "";
      const difference = differenceOf(line);
      if (!difference || date < from) return [];
      return [
        {
          key: `issue:inventory_revision_mismatch.${revision.id}-${line.itemId}`,
          rule: "inventory_revision_mismatch",
          severity: "critical",
          city,
          right: isManagement,
          saves: [],
          holds: true,
          isSurplus: difference > 0,
          sum: Math.abs(difference) * (line.priceMinor ?? 0) || undefined,
          businessDate: date,
          at: cityWallClockToMs(date, line.checkedAt?.slice(11, 16) ?? "12:00", city.timezone),
          target: {
            route: "inventory",
            city: city.code,
            entityType: "inventory",
            entityId: line.itemId,
            recordLabel: line.name,
          },
        },
      ];
    }),
  );
}

/** What was once found in the records: when it is mended, it does not vanish. */
const seen = worldRecords("history.seen", () => new Map<string, Finding>());
const latest = worldRecords("history.latest", (): { cursor: number; found: Map<string, Finding> } => ({
  cursor: -1,
  found: new Map(),
}));

function joined(earlier: Finding | undefined, later: Finding): Finding {
  if (!earlier) return later;
  const saves = [...earlier.saves, ...later.saves];
  return { ...later, saves, at: Math.max(earlier.at, later.at) };
}

function findAll(world: World): Map<string, Finding> {
  const found = new Map<string, Finding>();
  const from = Date.parse(trackingStart(world));
  for (const saves of savesIn(world).all) {
    const named = momentOf(mainOf(saves)) >= from ? namedOf(world, saves) : undefined;
    if (!named) continue;
    const finding = fromSaves(world, saves, named);
    found.set(finding.key, joined(found.get(finding.key), finding));
  }
  const inRecords = world.cities.flatMap((city) => [
    ...isShortOfChecks(city),
    ...heldByFired(city),
    ...miscounted(city),
  ]);
  for (const finding of inRecords) seen(world).set(finding.key, finding);
  const present = new Map(inRecords.map((finding) => [finding.key, finding]));
  for (const [key, known] of seen(world)) {
    const event = found.get(key);
    found.set(key, { ...joined(event, known), holds: present.has(key) });
  }
  // The records alone say whether these still hold.
  for (const [key, finding] of found) if (key.startsWith("issue:")) finding.holds = present.has(key);
  return found;
}

/** By key. Every change of a record raises the cursor, and until then nothing is looked for again. */
export function findingsOf(world: World): Map<string, Finding> {
  const last = latest(world);
  if (last.cursor !== world.cursor) Object.assign(last, { cursor: world.cursor, found: findAll(world) });
  return last.found;
}

/** The review of an event is that of its case, and else of its burst. */
export function reviewKeyOf(world: World, event: AuditEvent): string {
  // What was said about a case is no case of its own: whoever decides on it decides on the case.
  if (event.entity === "audit_review") return event.entityId;
  const saves = savesIn(world).byEvent.get(event.id);
  if (!saves) return `audit_event:${event.id}`;
  const named = namedOf(world, saves);
  return named?.key ?? keyOfSaves(saves);
}

export const stampOf = ({ at }: Finding): string => utcTime(at);
