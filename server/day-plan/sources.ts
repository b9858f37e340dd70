// People whom other domains send out on a date. `prepare_workflow` takes them into the plan.
import { type City, cardOfPerson } from "../ground/world";
import { firstDaysOn } from "../hiring/first-day";
import { bookingsOn, scheduleOffers } from "../shifts/places";
import { addRow, type Outing, type Plan, type PlannedPerson, personKeys, type Row } from "./records";

/** It names the person by at least one id. */
export interface Offer extends Partial<PlannedPerson>, Outing {
  kind: NonNullable<Row["source"]>["kind"];
  /** It adds nobody to the plan any more. Whoever is in it stays. */
  isTooLate?: boolean;
}

type Source = (city: City, date: string) => Offer[];

/**
 * The shift schedule belongs here with its confirmed people (`kind: "schedule"`, by `employeeId`), and hiring with
 * its first days (`kind: "hiring"`, by `candidateId` unless they have worked here before). A source only reads.
 */
const SOURCES: readonly Source[] = [firstDaysOn, scheduleOffers];

function withdrawalLabel({ city, date }: Plan, { employeeId }: Row, kind: Offer["kind"]): string {
  if (kind === "hiring") return "Выход изменился в Найме";
  return bookingsOn(city, date).has(employeeId) ? "Запись в Сменах ещё не подтверждена" : "Выход снят в Сменах";
}

const OUTING_FIELDS = ["start", "end", "locationName"] as const;

export function offersFor({ city, date }: Plan): Offer[] {
  return SOURCES.flatMap((source) => source(city, date));
}

function isSamePerson(row: Row, offer: Offer): boolean {
  return personKeys(offer).some((key) => personKeys(row).includes(key));
}

function sourceOf({ kind, start, end, locationName }: Offer): NonNullable<Row["source"]> {
  return { kind, start, end, locationName };
}

/** Only a candidate has a first day, and with it a mentor. */
function roleOf({ kind, candidateId = "" }: Offer): Pick<Row, "roleKind" | "candidateId"> {
  return { roleKind: kind === "hiring" && candidateId ? "pd" : "employee", candidateId };
}

/** False when the source says what it said before. A field that somebody has corrected stays as it is. */
function followSource(plan: Plan, row: Row, offer: Offer | undefined): boolean {
  const { source } = row;
  if (!source || row.outcome) return false;
  if (!offer) {
    const label = withdrawalLabel(plan, row, source.kind);
    if (source.isWithdrawn && (!row.review || row.review.label === label)) return false;
    source.isWithdrawn = true;
    row.review = { label, targetDate: "" };
    return true;
  }
  const { employeeId = "" } = offer;
  // Also in place of one that was deleted.
  const gainsCard = employeeId !== "" && employeeId !== row.employeeId && !cardOfPerson(plan.city, row.employeeId);
  const moved = OUTING_FIELDS.filter((field) => offer[field] !== source[field]);
  // Their first day has become another one.
  const isOtherKind = offer.kind !== source.kind;
  if (!moved.length && !source.isWithdrawn && !gainsCard && !isOtherKind) return false;
  if (isOtherKind) Object.assign(row, roleOf(offer));
  for (const field of moved) if (row[field] === source[field]) row[field] = offer[field];
  if (source.isWithdrawn) row.review = undefined;
  if (gainsCard) row.employeeId = employeeId;
  row.source = sourceOf(offer);
  return true;
}

/** Whether it changed anything. */
export function takeOffers(plan: Plan, offers: readonly Offer[]): boolean {
  let hasChanged = false;
  for (const row of plan.rows) {
    const offer = offers.find((each) => isSamePerson(row, each));
    if (!followSource(plan, row, offer)) continue;
    row.revision += 1;
    hasChanged = true;
  }
  for (const offer of offers) {
    const wasRemoved = personKeys(offer).some((key) => plan.removed.has(key));
    const { kind, isTooLate, ...person } = offer;
    if (isTooLate || wasRemoved || plan.rows.some((row) => isSamePerson(row, offer))) continue;
    addRow(plan, { ...person, ...roleOf(offer), source: sourceOf(offer) });
    hasChanged = true;
  }
  return hasChanged;
}

/** As it will be once its editor is opened, for the people whom it is about. A read changes no plan and takes no approval away. */
export function upToDate(plan: Plan): Plan {
  const copy = { ...plan, rows: structuredClone(plan.rows) };
  takeOffers(copy, offersFor(copy));
  return copy;
}
