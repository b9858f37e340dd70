// Somebody who went out before they had a card, and whose name was typed by hand.
import { expect, test } from "vitest";
import type { PayrollReport } from "../../contracts/payroll";
import { planOf } from "../day-plan/plans";
import { takeOffers } from "../day-plan/sources";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { dayOf } from "../workday/days";
import { firstShiftDate } from "../workday/first-shift";
import { liveShifts } from "../workday/records";

/**
 * Starts a server in process and checks what a shift counts for when it carries only a typed name:
 * for closing the day, for the level of the next shift, for the payroll and for who may take that
 * name. The tests act through the owner's requests and read either the answers or the days the
 * server holds. Order is part of each case: a card made before the shift asks something else than
 * one made after it, and the clock moves before anything happens on the second day.
 */
const CITY = "severogorsk";
const NAME = "Артём Королёв";
const NEXT_DATE = "2026-07-17";

/**
 * Called once in each test, so that shifts and cards from one do not count in another.
 */
function setUp() {
  const server = startInProcess();
  const owner = server.api("owner");
  const city = cityByCode(server.world, CITY);
  // The body is spread last, so a caller's own date replaces TEST_DATE.
  const post = (path: string, body: object) => owner.post(path, { city: CITY, date: TEST_DATE, ...body });
  return {
    server,
    city,
    owner,
    post,
    // A fresh key each time keeps two shifts under one name from passing for a repeat of one
    // request.
    goOut: (employee_name: string, more: object = {}) =>
      post("/api/work-day/shift", { employee_name, client_key: crypto.randomUUID(), revenue: 5000, ...more }),
    hire: async (full_name = NAME) =>
      (await owner.post<{ id: string }>("/api/employees", { city: CITY, full_name, status: "active" })).body.id,
    close: (more: object = {}) => post("/api/work-day/commit", { status: "closed", plan: 50_000, ...more }),
    payroll: async () =>
      (await owner.get<PayrollReport>(`/api/payroll?city=${CITY}&from=2026-07-01&to=2026-07-31`)).body.rows,
  };
}

test.each([
  ["before there is a card", NAME, false],
  ["once there is one", NAME, true],
  ["where the plan has half of it", "Артём", false],
])("a planned newcomer whose shift has only their name is no absentee %s", async (_when, name, hasCard) => {
  const { city, goOut, hire, close } = setUp();
  const newcomer = {
    kind: "hiring",
    candidateId: "c7",
    name,
    start: "10:00",
    end: "",
    locationName: "",
  } as const;
  takeOffers(planOf(city, TEST_DATE), [newcomer]);
  // Closing must fail once first: otherwise the success below would not show that the shift made
  // the difference.
  expect((await close()).body).toMatchObject({ unresolved: [{ name }] });
  // Small letters, "е" for "ё" and a doubled space: the name has to match however it was typed.
  await goOut("артем  королев");
  if (hasCard) await hire();
  expect((await close()).body.error).toBeUndefined();
});

test("the first day was the one before the card: the second is paid as a newcomer's", async () => {
  const { server, city, goOut, hire } = setUp();
  await goOut("Артем Королев");
  const id = await hire();
  // A day later the check opens a shift on NEXT_DATE, under the card. Its level can be "N" only if
  // yesterday's shift, which has no card id, counts as the first.
  server.switches.setClock(server.world.now() + 24 * 3_600_000);
  server.switches.deliverCheck({ employee: id, amount: 500 });
  expect(liveShifts(dayOf(city, NEXT_DATE)).at(-1)?.fields).toMatchObject({ employee_id: id, level_code: "N" });
});

test.each([
  ["as a newcomer's", {}, "N"],
  ["as a first day where somebody teaches them", { trainee_name: "Нина Учитель" }, "P"],
  ["by the level that somebody has chosen", { level_touched: true }, "P"],
])("the second shift of somebody who still has no card begins %s", async (_case, more, level) => {
  const { server, city, goOut } = setUp();
  await goOut(NAME, { level_code: "P" });
  server.switches.setClock(server.world.now() + 24 * 3_600_000);
  // Each case sends "P", so an "N" in the record is the server's choice; `more` holds what makes
  // it keep "P".
  await goOut("Артем Королев", { date: NEXT_DATE, level_code: "P", ...more });
  expect(dayOf(city, NEXT_DATE).shifts.at(-1)?.fields.level_code).toBe(level);
});

test("a newcomer's pay stays theirs when a photographer tries on their name", async () => {
  const { server, city, goOut, hire, close, payroll } = setUp();
  const own = server.account("photographer").fullName;
  await goOut(NAME, { revenue: 7000 });
  await goOut("Кто Обучал", { trainee_name: "Нина Учитель" });
  await close();
  const rename = (full_name: string) => server.api("photographer").post("/api/my/profile", { full_name });
  const before = await payroll();
  const taken = [NAME, "артем  Королев", "Нина Учитель", "Марья Елкина"];
  const statuses = await Promise.all(taken.map(async (name) => (await rename(name)).status));
  expect(statuses).toEqual(taken.map(() => 422));
  expect((await rename(`${own}-Лис`)).status).toBe(200);
  // Back to the old name before the payroll is compared, since its rows carry names.
  expect((await rename(own)).status).toBe(200);
  expect(await payroll()).toEqual(before);

  const id = await hire("Артем Королев");
  // The 7000 earned under the typed name now stands in a row with the card's spelling, "е" for
  // "ё".
  expect((await payroll()).find(({ employee }) => employee === "Артем Королев")).toMatchObject({ revenue: 7000 });
  expect(city.employees.at(-1)?.id).toBe(id);
});

test("what stands under the name of two people with cards is nobody's, until somebody says whose", async () => {
  const { server, city, goOut, hire, close } = setUp();
  const ids = [await hire("Артём Королёв"), await hire("Артем Королев")];
  const offers = ids.map(
    (employeeId) => ({ kind: "schedule", employeeId, start: "", end: "", locationName: "" }) as const,
  );
  takeOffers(planOf(city, TEST_DATE), offers);
  await goOut("Артём Королёв");
  // One shift fits both cards, so it settles neither offer.
  expect((await close()).body).toMatchObject({ unresolved: [{ name: "Артём Королёв" }, { name: "Артем Королев" }] });
  expect(ids.map((id) => firstShiftDate(server.world, id))).toEqual(["", ""]);
  for (const id of ids) server.switches.deliverCheck({ employee: id, amount: 500 });
  // The typed shift came first, then one for each check in the order of ids. Had a check joined
  // the typed one, it would show 5500 instead of 5000.
  const [typed, ...own] = dayOf(city, TEST_DATE).shifts.slice(-3);
  expect(typed?.fields).toMatchObject({ employee_id: "", revenue: 5000 });
  expect(own.map(({ fields }) => [fields.employee_id, fields.revenue])).toEqual(ids.map((id) => [id, 500]));
});
