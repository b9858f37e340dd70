/*
 * Drives the schedule through its HTTP routes on a server that runs in process, with the manager,
 * two photographers and other logins acting on the same board. Each test calls setUp for a server
 * of its own and mostly works on one cell of next week, changing it as one person and reading the
 * result as another. Where no route shows or allows what is needed, a test reaches into the
 * server's world: for the offers to the day plan, for a stored slot's status, or to hand over one
 * card's slots. The expected values lean on the seed, so a change there can break tests here.
 */
import { expect, test } from "vitest";
import type { HomeDashboardReply, MyDayReply } from "../../contracts/home";
import type { AvailabilityReply, OpenSlotsReply, ShiftSlot, ShiftWeekReply } from "../../contracts/shifts";
import { mondayOf } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { seedPlan } from "../day-plan/seed";
import { takeOffers } from "../day-plan/sources";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { BELONGINGS, handoverOf } from "../team/belongings";
import { scheduleOffers } from "./places";
import { slotsOfWeek } from "./records";

const city = "severogorsk";
const NEXT_WEEK = "2026-07-20";
/**
 * Sunday evening has exactly one place in the usual week, and the seed books nobody on later
 * Sundays. The cell therefore starts free, and a single booking fills it.
 */
const CELL = { slotDate: "2026-07-26", slotTime: "17:00" };
const ANNA = "Анна Ветрова";

/**
 * The helpers return replies and do not check them, so a test can expect a refusal as easily as a
 * success.
 */
function setUp() {
  const server = startInProcess();
  const [manager, anna, other] = [server.api("manager"), server.api("photographer"), server.api("photographer2")];
  // Without an id this creates a booking, with one it changes that booking.
  const save = (fields: object) =>
    manager.post<{ slot: ShiftSlot; error: string }>("/api/shift-slots", { city, ...fields });
  // Names the person but no employee id, so that linking the booking to a card is left to the
  // server. Given fields override the defaults.
  const book = (fields: object = {}) =>
    save({ name: ANNA, slot_date: CELL.slotDate, slot_time: CELL.slotTime, ...fields });
  const week = async () => (await manager.get<ShiftWeekReply>(`/api/shift-slots?city=${city}&week=${NEXT_WEEK}`)).body;
  const own = async (monday = NEXT_WEEK) => (await anna.get<OpenSlotsReply>(`/api/my/open-slots?week=${monday}`)).body;
  let commands = 0;
  // Imitates a command that was queued offline: it carries the state its sender last saw. The
  // counter gives each command a key of its own, so that none passes for a repeat of another.
  // Fields in body come last and win.
  const queue = (path: string, seen: ShiftWeekReply, operation: string, expectedCurrent: unknown, body: object) =>
    manager.post(path, {
      city,
      offlineProtocol: 3,
      offlineOperation: `shift.${operation}`,
      clientKey: `op:command-number-${++commands}`,
      expectedActor: seen.offlineOperations?.actor,
      expectedCity: city,
      expectedCurrent,
      ...body,
    });
  return { server, manager, anna, other, save, book, week, own, queue };
}

// The name is typed in lower case with spaces around it, and must still lead to the card, both for
// the person's own view and for the check for twins.
test("a booking links by name, keeps what a save leaves out, and never stands twice in a cell", async () => {
  const { book, save, own } = setUp();
  const { slot } = (await book({ name: " анна ветрова ", phone: "8 (900) 555-01-01" })).body;
  expect((await own()).mine.map(({ id }) => id)).toContain(slot.id);
  expect((await book()).status).toBe(409);
  const later = (await book({ slot_time: "18:00" })).body.slot;
  // Moving a booking from 18:00 into the occupied 17:00 cell must fail just as creating one there
  // does.
  expect((await save({ id: later.id, slot_time: CELL.slotTime })).status).toBe(409);

  // Only the status is sent, so time and phone must come from the stored slot. A rescheduled
  // booking holds no place, which is why it then leaves the person's own list.
  const moved = await save({ id: slot.id, status: "rescheduled" });
  expect(moved.body.slot).toMatchObject({ slot_time: "17:00", phone: "8 (900) 555-01-01", employee_id: "101" });
  expect((await own()).mine.map(({ id }) => id)).not.toContain(slot.id);
});

test("a photographer learns of a booking that a manager has taken from them, until they are booked at that time again", async () => {
  const { anna, manager, book, save, own, week } = setUp();
  const remove = (id?: string) => manager.post("/api/shift-slots/bulk-delete", { city, ids: [id] });
  const times = async () => (await own()).calledOff?.map(({ slot_date, slot_time }) => `${slot_date} ${slot_time}`);
  await anna.post("/api/my/enroll", CELL);
  // Looks the id up on the manager's board each time, because every new request is a new slot.
  const request = async () =>
    (await week()).slots.find(({ status, name }) => status === "requested" && name === ANNA)?.id;
  // The person's own withdrawal leaves no notice.
  await anna.send("DELETE", `/api/my/enroll/${await request()}`);
  expect(await times()).toEqual([]);
  await anna.post("/api/my/enroll", CELL);
  await remove(await request());
  expect(await times()).toEqual([`${CELL.slotDate} ${CELL.slotTime}`]);
  // The notice is still stored at this point, and is hidden only because a booking at the same
  // time exists. Removing that booking brings back one entry and not two, as notes are keyed by
  // person, date and time.
  const { slot } = (await book()).body;
  expect(await times()).toEqual([]);
  await remove(slot.id);
  expect(await times()).toEqual([`${CELL.slotDate} ${CELL.slotTime}`]);
  // Giving up the new request also deletes the older notice for that time, so the list stays empty
  // this time and does not fall back to the manager's removal.
  await anna.post("/api/my/enroll", CELL);
  await anna.send("DELETE", `/api/my/enroll/${await request()}`);
  expect(await times()).toEqual([]);
  // Handing the slot to somebody else takes it from the first person as much as a removal does:
  // changeSlot compares the booked employee before and after, and notes the old state.
  await save({ id: (await book()).body.slot.id, name: "Кто-то другой", phone: "" });
  expect(await times()).toEqual([`${CELL.slotDate} ${CELL.slotTime}`]);
});

test("a request of earlier today still counts among those of other weeks", async () => {
  const { server, book, week } = setUp();
  // 11:30 has passed by the test clock, which stands between 18:30 and 20:00 on that day.
  const { slot } = (await book({ slot_date: TEST_DATE, slot_time: "11:30" })).body;
  const stored = slotsOfWeek(cityByCode(server.world, city), mondayOf(TEST_DATE));
  // Set in the store, because the route refuses a new booking with the status requested, as the
  // next test shows.
  Object.assign(stored.find(({ id }) => id === slot.id) ?? {}, { status: "requested" });
  expect((await week()).requestsElsewhere?.map(({ id }) => id)).toContain(slot.id);
});

// Each case spoils one field of a booking that would otherwise pass, so a 400 can be put down to
// that field.
test.each([{ phone: "123456789012" }, { slot_time: "20:30" }, { status: "requested" }, { name: " " }])(
  "a booking with %o is refused",
  async (fields) => expect((await setUp().book(fields)).status).toBe(400),
);

test("after a colleague's change a creation passes, and all that would remove or replace is a conflict", async () => {
  const { week, queue, save, manager } = setUp();
  // Read before the colleague's changes below, so every queued command carries a state that is out
  // of date.
  const seen = await week();
  const [slot] = seen.slots;
  const { rows = [], auditRevision } = seen.offlineCurrent ?? {};
  // Two changes are needed: this one outdates the slot and its week, and applying the template
  // outdates the norm, which has a revision of its own.
  await save({ id: slot?.id, status: "no_answer" });
  await manager.post("/api/shift-templates/apply", { city, week: NEXT_WEEK, templateId: "t1-2" });
  const ofWeek = { entityKey: `slots:${city}:${NEXT_WEEK}`, week: NEXT_WEEK };
  const ofNorm = { entityKey: `capacity:${city}:${NEXT_WEEK}`, week: NEXT_WEEK, templateId: "t1-1" };
  const selection = { entityKey: `slots-selected:${city}`, ids: [slot?.id] };
  // The array awaits its items one after another, so the creation has gone through before the
  // others are tried. The last command names the template's revision correctly, and only its view
  // of the capacity is stale.
  const replies = [
    await queue("/api/shift-slots", seen, "slot.create", seen.offlineCurrent, {
      ...ofWeek,
      name: "Гость",
      slot_date: NEXT_WEEK,
      slot_time: "11:00",
    }),
    await queue("/api/shift-slots", seen, "slot.update", slot?._offlineCurrent, {
      entityKey: `slot:${slot?.id}`,
      id: slot?.id,
    }),
    await queue(
      "/api/shift-slots/bulk-delete",
      seen,
      "slot.bulk-delete",
      { rows: rows.slice(0, 1), auditRevision },
      selection,
    ),
    await queue("/api/shift-slots/clear-week", seen, "slot.clear-week", seen.offlineCurrent, ofWeek),
    await queue("/api/shift-templates/clear-week", seen, "template.clear-week", seen.offlineCapacityCurrent, ofNorm),
    await queue(
      "/api/shift-templates/apply",
      seen,
      "template.apply",
      { template: { id: "t1-1", revision: 1 }, capacity: seen.offlineCapacityCurrent },
      ofNorm,
    ),
  ];
  expect(replies.map(({ status }) => status)).toEqual([200, 409, 409, 409, 409, 409]);
  // One more than before: the creation was stored, and none of the refused commands removed
  // anything.
  expect((await week()).slots).toHaveLength(seen.slots.length + 1);
});

test("a template's free times are those still ahead, not full and not the caller's own", async () => {
  const { manager, book, save, own } = setUp();
  // Each cell stands for one reason. Thursday is today: 18:30 has passed and 20:00 is ahead. On
  // Sunday 11:30 has one place, which a guest takes, and 19:30 has two, so that it still has one
  // free after the caller's own booking and is left out for that booking alone.
  const cells = [
    [3, "18:30"],
    [3, "20:00"],
    [6, "11:30"],
    [6, "19:30"],
  ].map(([weekday, slotTime]) => ({ weekday, slotTime, capacity: slotTime === "19:30" ? 2 : 1 }));
  const { id: templateId } = (await manager.post("/api/shift-templates", { city, name: "Проба", cells })).body;
  await manager.post("/api/shift-templates/apply", { city, templateId, week: "2026-07-13" });
  const guest = (await book({ name: "Гость", slot_date: "2026-07-19", slot_time: "11:30" })).body.slot;
  await book({ slot_date: "2026-07-19", slot_time: "19:30" });
  const times = async () =>
    (await own("2026-07-13")).openSlots.map(({ slotDate, slotTime }) => `${slotDate} ${slotTime}`);
  expect(await times()).toEqual(["2026-07-16 20:00"]);
  // A no-show gives the place back: 1 minus 0 held leaves one free, so 11:30 appears.
  await save({ id: guest.id, status: "no_show" });
  expect(await times()).toEqual(["2026-07-16 20:00", "2026-07-19 11:30"]);
});

test("the last place goes to one person, and only an own unanswered request can be withdrawn", async () => {
  const { anna, other, save, manager } = setUp();
  const { slot } = (await anna.post<{ slot: ShiftSlot }>("/api/my/enroll", CELL)).body;
  const conflict = { status: 409, body: { code: "SHIFT_REQUEST_CONFLICT" } };
  // Asking twice is no error for the same person and gives back the first slot. Without the dedup
  // branch the person would be refused because of their own request.
  expect((await anna.post("/api/my/enroll", CELL)).body).toMatchObject({
    dedup: true,
    slot: { id: slot.id, status: "requested" },
  });
  expect(await other.post("/api/my/enroll", CELL)).toMatchObject(conflict);
  expect(await other.send("DELETE", `/api/my/enroll/${slot.id}`)).toMatchObject(conflict);
  // A manager may save other fields of a request without answering it. Here requested is accepted
  // because the slot already has that status.
  expect((await save({ id: slot.id, phone: "9005550000", status: "requested" })).body.slot.status).toBe("requested");
  await save({ id: slot.id, status: "confirmed" });
  expect(await anna.send("DELETE", `/api/my/enroll/${slot.id}`)).toMatchObject(conflict);
  // The manager only previews the cabinet, and gets a 400 in place of a conflict or a lost right.
  expect(await manager.post("/api/my/enroll", CELL)).toMatchObject({
    status: 400,
    body: { error: "Просмотр как фотограф — запись недоступна" },
  });
});

test("photographers and recruiters cannot read the board, and an observer only reads it", async () => {
  const { server } = setUp();
  const read = (login: string) =>
    server.api(login).get<ShiftWeekReply>(`/api/shift-slots?city=${city}&week=${NEXT_WEEK}`);
  expect([(await read("photographer")).status, (await read("recruiter")).status]).toEqual([403, 403]);
  expect((await read("observer")).body.offlineOperations?.readOnly).toBe(true);
  // The observer's read succeeds, so the refusal has to come from the write itself.
  const refused = await server.api("observer").post("/api/shift-slots/clear-week", { city, week: NEXT_WEEK });
  expect(refused.body.error).toBe("Режим наблюдателя: изменения недоступны");
});

test("every day of an availability read has a baseline", async () => {
  const { anna } = setUp();
  await anna.post("/api/my/availability", { day: NEXT_WEEK, status: "unavailable" });
  const { body } = await anna.get<AvailabilityReply>(`/api/my/availability?from=${NEXT_WEEK}&to=2026-07-26`);
  expect(body.days).toEqual([{ day: NEXT_WEEK, status: "unavailable", note: "" }]);
  // Both ends of the range count, Monday to Sunday, and the six days without an answer need a
  // baseline too.
  expect(Object.keys(body.offlineCurrent ?? {})).toHaveLength(7);
});

test("the day plan takes those who confirmed, and the seed adds nobody to any seeded plan", async () => {
  const { server, book } = setUp();
  for (const each of server.world.cities) {
    // The three seeded weeks, in every city. A date stays in the filtered list if taking the
    // schedule's offers would change its plan, so an empty list means that slots and plans agree.
    const dates = Array.from({ length: 21 }, (_, step) => addDaysIso("2026-07-06", step));
    expect(dates.filter((date) => takeOffers(seedPlan(each, date), scheduleOffers(each, date)))).toEqual([]);
  }
  // The later arrival is booked first, so the expected 17:00 shows that the order is by time and
  // not by creation. The callback booking is no confirmation and yields no offer.
  await book({ slot_time: "19:00" });
  await book({ status: "early" });
  await book({ name: "Глеб Орлов", status: "callback" });
  expect(scheduleOffers(cityByCode(server.world, city), CELL.slotDate)).toMatchObject([
    { employeeId: "101", start: "17:00" },
  ]);
});

test.each([
  ["they had a card", false],
  ["they came back on a new card", true],
])(
  "whoever was booked before %s sees the booking in their cabinet, and the day plan takes them",
  async (_when, hasLeft) => {
    const { server, book } = setUp();
    const owner = server.api("owner");
    const card = { city, full_name: "Нина Озёрная", level_code: "P", status: "active" };
    // A dismissed card of the same name already exists in this case, and the booking must go to
    // the new active card instead.
    if (hasLeft) await owner.post("/api/employees", { ...card, status: "fired" });
    const { slot } = (await book({ name: card.full_name })).body;
    const { id } = (await owner.post<{ id: string }>("/api/employees", card)).body;
    // The owner opens the new person's cabinet by id, as no login belongs to that card.
    const { mine } = (await owner.get<OpenSlotsReply>(`/api/my/open-slots?as=${id}&week=${NEXT_WEEK}`)).body;
    expect(mine).toMatchObject([{ id: slot.id }]);
    expect(scheduleOffers(cityByCode(server.world, city), CELL.slotDate)).toMatchObject([{ employeeId: id }]);
  },
);

// Being dismissed gives the place up and frees it. A move to another city only puts the booking
// back to a status that needs a call, so it still fills the single place.
test.each([
  { left: { status: "fired" }, status: "quit", isFree: true },
  { left: { city: "primorsk" }, status: "prearrange", isFree: false },
])("nobody counts on the bookings ahead of somebody with $left, until they are back", async (expected) => {
  const { server, book, save, week, other } = setUp();
  const owner = server.api("owner");
  const { slot } = (await book()).body;
  const card = { id: "101", city, full_name: ANNA, status: "active" };
  const isOffered = (date: string) =>
    scheduleOffers(cityByCode(server.world, city), date).some(({ employeeId }) => employeeId === card.id);
  // Asks as another photographer, because open places leave out those at which the caller is
  // booked.
  const seen = async () => {
    const { openSlots } = (await other.get<OpenSlotsReply>(`/api/my/open-slots?week=${NEXT_WEEK}`)).body;
    const isFree = openSlots.some(({ slotDate, slotTime }) => slotDate === CELL.slotDate && slotTime === CELL.slotTime);
    return { status: (await week()).slots.find(({ id }) => id === slot.id)?.status, isFree };
  };
  const { left, ...whileAway } = expected;

  expect((await owner.post("/api/employees", { ...card, ...left })).status).toBe(200);
  expect(await seen()).toEqual(whileAway);
  // Today's has begun.
  expect([isOffered(CELL.slotDate), isOffered(TEST_DATE)]).toEqual([false, true]);

  // Coming back restores the status that was kept in statusBefore when they left.
  expect((await owner.post("/api/employees", card)).status).toBe(200);
  expect(await seen()).toEqual({ status: "confirmed", isFree: false });

  await owner.post("/api/employees", { ...card, ...left });
  // A manager's save while the person is away drops statusBefore, so their return has nothing to
  // restore and the new status stands.
  await save({ id: slot.id, status: "rescheduled" });
  await owner.post("/api/employees", card);
  expect((await seen()).status).toBe("rescheduled");
});

test("a typed booking is its person's also when they leave after it began, or their card is deleted and made anew", async () => {
  const { server, book } = setUp();
  const owner = server.api("owner");
  const card = { city, full_name: "Нина Озёрная", level_code: "P", status: "active" };
  const hire = async () => (await owner.post<{ id: string }>("/api/employees", card)).body.id;
  const offered = (date: string) =>
    scheduleOffers(cityByCode(server.world, city), date).map(({ employeeId }) => employeeId);
  // Typed before the card exists and for a time that has already begun, so a later dismissal must
  // leave it with its person.
  await book({ name: card.full_name, slot_date: TEST_DATE, slot_time: "11:00" });
  const first = await hire();
  await book({ name: card.full_name });
  expect((await owner.send("DELETE", `/api/employees/${first}`)).status).toBe(200);
  const second = await hire();
  expect(offered(CELL.slotDate)).toEqual([second]);
  // followPerson writes the id into a typed slot before it asks whether the slot is ahead. That
  // keeps today's booking tied to the card once its holder is dismissed.
  expect((await owner.post("/api/employees", { ...card, id: second, status: "fired" })).status).toBe(200);
  expect(offered(TEST_DATE)).toContain(second);
});

// The second spelling has a plain е for ё, which must count as the same name when a request is
// matched to the new card.
test.each(["Озёрная", "Озерная"])("a request stays its person's on a card made anew as %s", async (surname) => {
  const { server } = setUp();
  const owner = server.api("owner");
  const cell = { ...CELL, slotTime: "13:00" };
  const card = { city, full_name: "Нина Озёрная", level_code: "P", status: "active" };
  async function hire(full_name = card.full_name) {
    const { id } = (await owner.post<{ id: string }>("/api/employees", { ...card, full_name })).body;
    // Points the photographer login at the new card and keeps it open, so the same account goes on
    // with the request.
    Object.assign(server.account("photographer"), { employeeId: id, isClosed: false });
    return { id, own: server.api("photographer") };
  }
  const first = await hire();
  const { slot } = (await first.own.post<{ slot: ShiftSlot }>("/api/my/enroll", cell)).body;
  expect((await owner.send("DELETE", `/api/employees/${first.id}`)).status).toBe(200);
  const { id, own } = await hire(`Нина ${surname}`);
  // Saves the first spelling on the new card, which must not detach the request either.
  expect((await owner.post("/api/employees", { ...card, id })).status).toBe(200);
  // Asking again and withdrawing both compare the slot's stored employeeId with the card. They
  // succeed only if the slot has taken over the new id, as a match by name would not be enough
  // here.
  expect((await own.post("/api/my/enroll", cell)).body).toMatchObject({ dedup: true, slot: { id: slot.id } });
  expect((await own.send("DELETE", `/api/my/enroll/${slot.id}`)).status).toBe(200);
});

test("Home counts the free places and the open calls of today and tomorrow", async () => {
  const { manager, book } = setUp();
  async function counts() {
    const { attention } = (await manager.get<HomeDashboardReply>("/api/dashboard")).body;
    const { checklist } = (await manager.get<MyDayReply>("/api/my-day")).body;
    return { free: attention.openShifts, uncalled: checklist.shiftsUncalled[0]?.openSlots ?? 0 };
  }
  const before = await counts();
  // Tomorrow is a Friday, whose norm has one place at 17:00. The booking fills it, so one free
  // place less, and callback is not a confirmation, so one call more.
  await book({ name: "Гость", slot_date: addDaysIso(TEST_DATE, 1), status: "callback" });
  expect(await counts()).toEqual({ free: before.free - 1, uncalled: before.uncalled + 1 });
});

test("a renamed employee's slots follow the card", async () => {
  const { server, book, week } = setUp();
  const { id } = (await book()).body.slot;
  // The booking was made by name alone, so the renaming has to reach it and also give it the
  // card's id, or the new name would no longer lead to it.
  await server.api("owner").post("/api/employees", { city, id: "101", full_name: "Анна Светлова" });
  expect((await week()).slots.find((slot) => slot.id === id)).toMatchObject({
    name: "Анна Светлова",
    employee_id: "101",
  });
});

test("a merged card's slots go to the main one, and a time at which both were booked stays one booking", async () => {
  const { server, book, week } = setUp();
  const [main, , , second] = cityByCode(server.world, city).employees;
  if (!main || !second) throw new Error("The seeded team is too small");
  await book();
  // One booking clashes with the main card's at 17:00 and one does not, so both branches of
  // moveSlots are run.
  for (const slot_time of ["17:00", "18:00"]) await book({ name: second.fullName, slot_time });
  // Calls the handover of slots directly, from the second card to the first, without the rest of a
  // merge.
  BELONGINGS.find(({ table }) => table === "shift_slots")?.move?.(handoverOf(server.world, second, main));
  const { slots } = await week();
  expect(slots.filter(({ employee_id }) => employee_id === second.id)).toEqual([]);
  // The array must match in length as well, so a leftover twin at 17:00 would fail the test. Both
  // bookings there hold a place, so the main card's stays.
  expect(slots.filter(({ slot_date }) => slot_date === CELL.slotDate)).toMatchObject([
    { name: ANNA, slot_time: "17:00" },
    { name: ANNA, slot_time: "18:00", employee_id: main.id },
  ]);
});
