// Who stays for the autumn. One record per person, whether they answer in the cabinet or a manager does for them.
import type { AutumnStatusRecord } from "../../contracts/portal-profile";
import type { SeasonalAnswer } from "../../contracts/team";
import { addDaysIso } from "../../lib/domain/dates";
import { AUTUMN_DAYS, AUTUMN_STATUS_LABELS } from "../../lib/domain/employees";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandRevision, isClockTime, readChoice, readDate, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, World } from "../ground/world";
import { cabinetRead, cabinetWrite } from "../portal/photographer";
import { type Card, namedCard } from "./cards";

/**
 * Stands in for a person without a record. Revision 0 makes their first saved answer revision 1.
 * Copies made by spreading share the `availableDays` array, so replace that array, never push into
 * it.
 */
const UNANSWERED: AutumnStatusRecord = {
  status: "undecided",
  desiredShiftsPerWeek: 0,
  lastWorkday: null,
  availableDays: [],
  availableFrom: null,
  availableTo: null,
  canHelpOtherCity: false,
  revision: 0,
};

/** Of every four people one stays and one leaves. */
function seedAnswers({ seed }: City): [string, AutumnStatusRecord][] {
  const answered = { ...UNANSWERED, desiredShiftsPerWeek: 3, availableDays: ["fri", "sat", "sun"], revision: 1 };
  // In a team of eight, places 2 and 6 stay and places 3 and 7 leave. The rest yield an empty
  // list, which `flatMap` drops, so they have no record and read as undecided.
  return seed.team.flatMap(({ id }, place): [string, AutumnStatusRecord][] => {
    if (place % 4 === 2) return [[id, { ...answered, status: "stay", availableFrom: "12:00", availableTo: "20:00" }]];
    return place % 4 === 3 ? [[id, { ...answered, status: "leaving", lastWorkday: addDaysIso(seed.today, 40) }]] : [];
  });
}

/** By employee id, so that an answer moves with its person. */
export const seasonalAnswersOf = worldRecords(
  "team.seasonalAnswers",
  (world) => new Map(world.cities.flatMap(seedAnswers)),
);

/**
 * The year is that of the world's start in UTC, not of the current clock, so the key stays the
 * same however long the world runs.
 */
const seasonKeyOf = ({ startedAt }: World) => `autumn-${new Date(startedAt).getUTCFullYear()}`;

function answerOf({ city: { world }, employee }: Card): SeasonalAnswer {
  const answer = seasonalAnswersOf(world).get(employee.id) ?? UNANSWERED;
  const statusLabel = AUTUMN_STATUS_LABELS[answer.status];
  return { ...answer, statusLabel, employeeId: employee.id, seasonKey: seasonKeyOf(world) };
}

const trail = auditTrail<Card>({
  entity: "autumn_status",
  right: isManagement,
  // Looks the record up anew at each call, so a description made after a save shows the new
  // answer.
  describe: ({ city, employee }) => ({
    id: employee.id,
    city,
    fields: { ...(seasonalAnswersOf(city.world).get(employee.id) ?? UNANSWERED) },
    target: { route: "team", employeeId: employee.id, employeeName: employee.fullName },
  }),
});

/**
 * Empty input means no time given and becomes null; other text must be a clock time.
 */
function readTime(value: unknown): string | null {
  const time = asText(value);
  if (time && !isClockTime(time)) throw new Refusal(400, "Укажи время как 09:30");
  return time || null;
}

/**
 * The revision is left out because `apply` counts it from the stored record, not from the input.
 */
function readAnswer(input: Body): Omit<AutumnStatusRecord, "revision"> {
  const status = readChoice(input.status, "Статус", ["stay", "leaving", "undecided"]);
  if (status === "leaving" && !input.lastWorkday) throw new Refusal(400, "Укажи последний рабочий день");
  // `flat` lets a single "fri" pass like a list of one, and a missing value matches no day.
  // Filtering `AUTUMN_DAYS` then drops unknown days and duplicates and keeps its order.
  const days = [input.availableDays].flat();
  return {
    status,
    desiredShiftsPerWeek: readWhole(input.desiredShiftsPerWeek ?? 0, "Смен в неделю", 0, AUTUMN_DAYS.length),
    lastWorkday: input.lastWorkday ? readDate(input.lastWorkday) : null,
    availableDays: AUTUMN_DAYS.filter((day) => days.includes(day)),
    availableFrom: readTime(input.availableFrom),
    availableTo: readTime(input.availableTo),
    canHelpOtherCity: input.canHelpOtherCity === true,
  };
}

/**
 * Shared by the cabinet's and the manager's write, so both work against the same record and
 * revision.
 */
const answering = {
  guard(call: Call, card: Card) {
    const current = answerOf(card);
    demandRevision(call.input.expectedRevision, current.revision, "График уже изменён. Проверь и сохрани ещё раз", {
      ...trail.lastChange(call, card.employee.id),
      current,
    });
  },
  apply(call: Call, card: Card) {
    // The new record replaces the old one whole: a field missing from the input falls back to its
    // default instead of keeping its earlier value. Input that is refused throws here, before
    // anything is stored.
    const answer = { ...readAnswer(call.input), revision: answerOf(card).revision + 1 };
    trail.changed(call, card, { action: "employee.autumn_status" }, () =>
      seasonalAnswersOf(call.world).set(card.employee.id, answer),
    );
    return { ok: true as const, item: answerOf(card) };
  },
};

export const seasonalRoutes = [
  read("GET /api/my/autumn-status", { ...cabinetRead, reply: (_call, card) => ({ ok: true, item: answerOf(card) }) }),
  write("POST /api/my/autumn-status", { ...cabinetWrite, ...answering }),
  read("GET /api/autumn-status", {
    who: isManagement,
    find: namedCity,
    reply({ world }, { city }) {
      // People without a record count as undecided, so the three counts add up to the number of
      // the city's employees.
      const items = city.employees.map((employee) => answerOf({ city, employee }));
      const counts = { stay: 0, leaving: 0, undecided: 0 };
      for (const { status } of items) counts[status] += 1;
      return { ok: true, seasonKey: seasonKeyOf(world), items, counts };
    },
  }),
  write("POST /api/autumn-status/:id", { who: isManagement, find: namedCard, ...answering }),
];
