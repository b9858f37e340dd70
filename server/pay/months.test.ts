/*
 * Checks that pay sums kept by month agree with sums made day by day, and that the kept ones are
 * really reused. The first test sends a chain of late changes through the API of one in-process
 * server and after each compares both ways of counting for its cities and periods. The second
 * counts how often days are made, then compares results by identity before and after a day is
 * opened. Each test starts its own server, since opened days stay opened.
 */
import { expect, test } from "vitest";
import type { DayChecksData } from "../../contracts/checks";
import type { MergePreview } from "../../contracts/duplicates";
import type { RosterEmployee } from "../../contracts/team";
import type { WorkDayReply } from "../../contracts/workday-api";
import { payrollRange } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { archiveCity } from "../cities/archive.fixture";
import type { City } from "../ground/world";
import { startInProcess, TEST_DATE } from "../in-process";
import { recallHistory } from "../summary/recall";
import { dayOf, knownDates } from "../workday/days";
import { personKey } from "./day-people";
import { untouchedWork } from "./months";
import { sumsByPerson, totalsByPerson } from "./people";
import { duelPostingsOf } from "./postings";

const EVER = { from: "2000-01-01", to: TEST_DATE };
/**
 * The second period cuts into May and July, so only June can come from a kept month; the days at
 * both ends have to be counted singly.
 */
const PERIODS = [EVER, { from: "2026-05-20", to: "2026-07-09" }];
const HOME = "severogorsk";
/**
 * A day of June, the month that lies whole within both periods, so changing it touches the kept
 * sums of each.
 */
const CHANGED = "2026-06-15";

/** By person, as equal takings have no order. */
function table(people: ReturnType<typeof sumsByPerson>) {
  const rows = people.map(({ days, ...sums }) => {
    // Just the fields of a `WorkedDay`, in their order, so that fuller day rows from the other way
    // of counting compare equal.
    const worked = days.map((day) => [day.date, day.revenue, day.minutes, day.checkCount, day.checkSum]);
    return [personKey(sums), { ...sums, worked }] as const;
  });
  return Object.fromEntries(rows);
}

/**
 * Days without a shift of one's own, such as a trainer's, are dropped here because `addUp` keeps
 * only days with `exits` above zero.
 */
function countedByDay(city: City, ...how: [(typeof PERIODS)[number], object]) {
  return totalsByPerson(city, ...how).map((own) => ({ ...own, days: own.days.filter(({ exits }) => exits > 0) }));
}

test("whatever is changed late, the sums of months are those of their days, to the rouble", async () => {
  const server = startInProcess();
  const [owner, admin] = [server.api("owner"), server.api("admin")];
  const at = { city: HOME, date: CHANGED };
  const reason = "сверка";
  async function demand<Body>(reply: Promise<{ status: number; body: Body }>): Promise<Body> {
    const { status, body } = await reply;
    // The body is compared with itself so that a refusal prints its text beside the status.
    expect([status, body]).toEqual([200, body]);
    return body;
  }
  const shiftsThen = async () =>
    (await demand(owner.get<WorkDayReply>(`/api/work-day?city=${HOME}&date=${CHANGED}`))).shifts;
  async function edit(id: string, change: object) {
    const path = `/api/employees?city=${HOME}`;
    const { employees } = await demand(owner.get<{ employees: RosterEmployee[] }>(path));
    await demand(owner.post("/api/employees", { ...employees.find((card) => card.id === id), ...change }));
  }

  // The changes build on one another and run in the order written: the day is reopened before its
  // check and shifts are altered, and closed again afterwards.
  const changes: Record<string, () => Promise<unknown>> = {
    "nothing yet": async () => undefined,
    "a closed day is opened again": () => demand(owner.post("/api/work-day/reopen", { ...at, reason })),
    "a check is deleted": async () => {
      const { items = [] } = await demand(owner.get<DayChecksData>(`/api/checks?city=${HOME}&date=${CHANGED}`));
      const [{ id, amount } = { id: "", amount: 0 }] = items;
      // The amount is read in whole units and sent in hundredths: 1500 goes out as 150000.
      await demand(owner.send("DELETE", `/api/checks/${id}`, { reason, expected_amount_minor: amount * 100 }));
    },
    "two shifts were mixed up": async () => {
      const [one, other] = await shiftsThen();
      // Both people come from the one read above. Reading again after the first post would find
      // the second person on both shifts.
      for (const [shift, person] of [
        [one, other],
        [other, one],
      ] as const) {
        const { employee_id, employee_name } = person ?? {};
        await demand(owner.post("/api/work-day/shift", { ...at, id: shift?.id, employee_id, employee_name, reason }));
      }
    },
    "the day is closed again": () => demand(owner.post("/api/work-day/commit", { ...at, status: "closed" })),
    "somebody is renamed": () => edit("101", { full_name: "Анна Новая" }),
    "somebody moves": () => edit("102", { city: "zarechye" }),
    "two cards are merged": async () => {
      const cards = { keepId: "201", dropIds: ["291"] };
      const { previewToken } = await demand(admin.post<MergePreview>("/api/employees/merge/preview", cards));
      const conflictResolutions = { photoGamif: "combine" };
      await demand(admin.post("/api/employees/merge", { ...cards, conflictResolutions, previewToken }));
    },
    "a duel ends": async () => {
      // Dated today, not on the changed day: postings are left out of the month sums and must be
      // added on top of them. The same goes for the bonus below.
      const sides = { participantAId: "103", participantBId: "104", stakeAmount: 500 };
      const today = { city: HOME, date: TEST_DATE };
      const { id } = (await demand(owner.post("/api/work-day/duels", { ...today, ...sides }))) as { id?: string };
      await demand(owner.post(`/api/work-day/duels/${id}/action`, { ...today, action: "finish" }));
    },
    "a bonus is granted": async () => {
      const proposal = { city: HOME, employee: "103", amount: 1000, reason: "Рекорд" };
      const { item } = (await demand(admin.post("/api/employee-bonuses", proposal))) as { item?: { id: string } };
      await demand(owner.post(`/api/employee-bonuses/${item?.id}/decide`, { city: HOME, status: "approved" }));
    },
    "a city is archived": () => demand(archiveCity(server, "aksai")),
  };

  // Four reads for each city: two periods, each with and without open days. The list is made
  // before the changes, so the archived city is still read.
  const all = server.world.cities.flatMap((city) =>
    PERIODS.flatMap((period) => [false, true].map((withOpenDays) => [city, period, { withOpenDays }] as const)),
  );
  const summedUp = () => all.map((how) => table(sumsByPerson(...how)));
  const before = summedUp();
  for (const [change, make] of Object.entries(changes)) {
    await make();
    expect([change, summedUp()]).toEqual([change, all.map((how) => table(countedByDay(...how)))]);
  }

  const after = summedUp();
  // Without this, changes that had no effect would pass the loop unnoticed.
  expect(after).not.toEqual(before);
  // Opening the known days takes them out of the month sums, so the same figures must now come
  // from the day records.
  for (const city of server.world.cities) for (const date of knownDates(city, EVER)) dayOf(city, date);
  expect(summedUp()).toEqual(after);
});

test("each day of the history is made once, and no month is added up again before somebody opens a day of it", async () => {
  const { world } = startInProcess();
  const [city] = world.cities;
  if (!city) throw new Error("no city");
  // The arena's finals are scored from days of their own.
  duelPostingsOf(city);
  let made = 0;
  // Read before the property is replaced; a getter that asked `city.seed.time` itself would call
  // itself without end.
  const { time } = city.seed;
  Object.defineProperty(city.seed, "time", {
    get() {
      // Only who makes a day asks for it.
      made += 1;
      return time;
    },
  });
  await recallHistory(world, async () => undefined);

  const [june, july] = ["2026-06", "2026-07"].map((month) => payrollRange(month, "month"));
  const oneDay = { from: "2026-07-10", to: "2026-07-10" };
  // The whole history comes first and single months follow, so a month that pushed out the
  // remembered join would show in the next round.
  const read = () => [EVER, june ?? EVER, july ?? EVER, oneDay].map((period) => untouchedWork(city, period));
  const [ever, ofJune, ofJuly, ofDay] = read();
  const lists = () => sumsByPerson(city, EVER).flatMap(({ days }) => (days.length ? [days] : []));
  expect(sumOf(lists(), ({ length }) => length)).toBeGreaterThan(1000);
  // Compared by identity: every call of `lists` reads anew, yet must hand back the very same
  // arrays.
  expect(lists().every((days, place) => days === lists()[place])).toBe(true);
  const areSame = () => read().map((work, place) => work === [ever, ofJune, ofJuly, ofDay][place]);
  expect(areSame()).toEqual([true, true, true, true]);
  // One making for each known date, with the recall and all the reads above counted together.
  expect(made).toBe(knownDates(city, EVER).length);

  dayOf(city, "2026-07-10");
  // Opening 10 July leaves that month one date fewer than its kept sum, so July and the whole
  // history are made anew. June keeps its object, and the one-day period holds no whole month, so
  // it gets the shared empty result both times.
  expect(areSame()).toEqual([false, true, false, true]);
});
