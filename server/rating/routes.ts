/*
 * Answers requests about ratings: a whole city's, one person's, the quality items and the formula
 * behind the scores. Handlers that need figures turn the input into a period with `readPeriod` and
 * work from the city and that period, while those for the rules take neither. Frozen scores come
 * in at two points: a person's view reads them as history, and the snapshot request writes them
 * for the last closed day of the running month. `dueWork` passes on the job that freezes closed
 * days without a request.
 */
import type { CityRatings, PersonRating } from "../../contracts/rating";
import { componentLabel, PAST_SNAPSHOT_REFUSAL } from "../../lib/domain/rating";
import { asRecord } from "../../lib/parse";
import { namedInCity } from "../employee-analytics/subject";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readChoice, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { isManagement, namedCity, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { cabinetRead } from "../portal/photographer";
import { workBetween } from "../summary/periods";
import { type Card, seesAnalytics } from "../team/cards";
import { readPeriod } from "../team/figures";
import { businessDate } from "../workday/days";
import { activateFormula, activeFormula } from "./formula";
import { qualityItems } from "./quality";
import { type Rating, ratingsOf, ratingsOfPerson } from "./ratings";
import { scoreOf } from "./score";
import { closedDaySnapshots, historyOf, takeSnapshot } from "./snapshots";

/**
 * A snapshot covers the whole city at once, so the entry is known by the city's code and the day
 * and not by a person.
 */
const snapshotTrail = auditTrail<{ city: City; date: string; inserted: number }>({
  entity: "rating_snapshot",
  right: seesAnalytics,
  describe: ({ city, date, inserted }) => ({
    id: `${city.code}:${date}`,
    city,
    fields: { inserted },
    target: { route: "team", businessDate: date },
  }),
});

/**
 * The manager's view and the person's own cabinet both send this reply, so a field added here
 * reaches the person too. The history is bounded by the end of the period alone: it goes back
 * beyond the period's start, but a past month does not show snapshots taken after it.
 */
function personRating({ input }: Call, { city, employee }: Card): { ok: true } & PersonRating {
  const period = readPeriod(input, city);
  const ratings = ratingsOf(city, period);
  const history = historyOf(city, employee.id, period.to);
  return { ok: true, ruleVersion: ratings.formula.version, ...ratingsOfPerson(ratings, employee.id), history };
}

/**
 * Picks the fields by name, so that the rest of the leader's rating, such as the components, stays
 * out of the city's list.
 */
function leaderCard({ employeeId, name, score, grade, gradeLabel }: Rating, city: City) {
  return { employeeId, name, cityTitle: city.title, score, grade, gradeLabel };
}

export const routes = [
  // Every manager: the workday asks for it, and a 403 would erase the saved reads.
  read("GET /api/ratings/employees", {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }): { ok: true } & CityRatings {
      const { formula, rows, leader } = ratingsOf(city, readPeriod(input, city));
      // The reply holds a list, though a city yields one leader or none.
      const leaders = leader ? [leaderCard(leader, city)] : [];
      // Advice is for one person's view. The workday, which sends `previous=0`, needs no components either.
      const brief = rows.map((row) => ({
        ...row,
        recommendations: [],
        ...(input.previous === "0" && { components: {} }),
      }));
      return { ok: true, ruleVersion: formula.version, minimums: formula.minimums, rows: brief, leaders };
    },
  }),
  read("GET /api/ratings/employees/:id", { who: seesAnalytics, find: namedInCity, reply: personRating }),
  read("GET /api/my/rating", { ...cabinetRead, reply: personRating }),
  read("GET /api/ratings/quality", {
    who: seesAnalytics,
    find: namedCity,
    reply: ({ input }, { city }) => ({ ok: true, items: qualityItems(city, readPeriod(input, city)) }),
  }),
  read("GET /api/ratings/rules", {
    who: seesAnalytics,
    find: noCity,
    reply: ({ world }) => ({ ok: true, ...activeFormula(world) }),
  }),
  write("POST /api/ratings/rules", {
    who: seesAnalytics,
    find: noCity,
    apply: (call) => ({ ok: true, ...activateFormula(call) }),
  }),
  write("POST /api/ratings/snapshot", {
    who: seesAnalytics,
    find: namedCity,
    apply(call, { city }) {
      const period = readPeriod(call.input, city);
      // With a business date of 2024-05-17 only a period from 2024-05-01 passes. `takeSnapshot`
      // reckons from the first of the month whatever start was asked for, so another start would
      // be answered with scores of a different period.
      if (period.from !== `${businessDate(city).slice(0, 7)}-01`) throw new Refusal(422, PAST_SNAPSHOT_REFUSAL);
      // The day asked for may still be open, and a frozen score is not computed again, so the last
      // closed day is taken instead.
      const date = workBetween(city, period).findLast(({ isClosed }) => isClosed)?.date;
      if (!date) throw new Refusal(422, "В этом месяце ещё нет закрытых дней");
      const inserted = takeSnapshot(city, date);
      // Asking twice for the same day adds nothing the second time. The answer is still a success,
      // with `inserted` at 0, but no second audit entry is made.
      if (inserted > 0) snapshotTrail.created(call, { city, date, inserted }, { action: "rating.snapshot" });
      // If the period ends on the 17th and the last closed day is the 15th, `snapshotDate` is the
      // 15th, `requestedSnapshotDate` the 17th and `canonicalized` true.
      const dates = { snapshotDate: date, requestedSnapshotDate: period.to, canonicalized: date !== period.to };
      return { ok: true, ...dates, inserted };
    },
  }),
  write("POST /api/ratings/simulate/:id", {
    who: seesAnalytics,
    // It stores nothing, so an observer may ask too.
    personal: true,
    ignoresKey: true,
    find: namedInCity,
    apply({ input }, { city, employee }) {
      const role = readChoice(input.roleKey ?? "photographer", "Роль", ["photographer", "city_leader"]);
      const ratings = ratingsOf(city, readPeriod(input, city));
      // The request and the stored snapshots say `city_leader`, while `ratingsOfPerson` keeps that
      // rating under `leader`.
      const rating = ratingsOfPerson(ratings, employee.id)[role === "city_leader" ? "leader" : role];
      if (!rating) throw new Refusal(404, "За этот период рейтинга нет");
      const asked = Object.entries(asRecord(input.targets));
      // The component's label goes along to name the field. A key that the rating lacks does no
      // harm: `scoreOf` goes through the rating's own components and looks up targets only for
      // those.
      const targets = asked.map(([key, value]) => [key, readWhole(value, componentLabel(key), 0, 100)]);
      // Raising a component of weight 20 from 50 to 80 adds 20 * 30 / 100, so the projected score
      // is 6 higher.
      const projectedScore = scoreOf(rating.components, Object.fromEntries(targets));
      return { ok: true, projectedScore, delta: projectedScore - rating.score, ruleVersion: ratings.formula.version };
    },
  }),
];

export const dueWork = [closedDaySnapshots];
