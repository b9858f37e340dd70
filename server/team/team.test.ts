/*
 * Runs staff cards through an in-process server over its own API and checks what an edit, a move,
 * a hire or a deletion does to payroll, bookings, bonuses, equipment and access. Each test opens
 * its own server with openTeam and mostly acts as the owner, with other logins where a right is in
 * question. A check usually reads a state, makes one change and reads again, so the order of the
 * calls matters. Where the API does not reach, the tests read or alter the server's world
 * directly, and what they got from it earlier shows later changes too.
 */
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import type { GameProfile } from "../../contracts/game";
import type { EquipmentReply } from "../../contracts/inventory";
import type { LeaderboardReply } from "../../contracts/leaderboard";
import type { PayrollReport } from "../../contracts/payroll";
import type { PortalLeaderboardReply, PortalStatsReply } from "../../contracts/portal-today";
import type { EmployeeBonuses } from "../../contracts/rating";
import type { ShiftSlot } from "../../contracts/shifts";
import type { RosterEmployee, StaffFigures } from "../../contracts/team";
import { sumOf } from "../../lib/domain/money";
import { bonusesOf } from "../bonuses/records";
import { auditLog } from "../ground/audit";
import { cityByCode } from "../ground/rights";
import { interviewsOf } from "../hiring/records";
import { startInProcess, TEST_DATE } from "../in-process";
import { noFigures } from "../pay/payout";
import { peopleOn } from "../pay/people";
import { dayOf } from "../workday/days";
import { takingsPerHour } from "./figures";

/**
 * The city in which card, edit and payroll look unless told otherwise, so a person who has moved
 * away is no longer found by edit.
 */
const HOME = "severogorsk";
const JUNE = "from=2026-06-01&to=2026-06-30";

function openTeam() {
  const server = startInProcess();
  const owner = server.api("owner");
  const roster = async (city = HOME) =>
    (await owner.get<{ employees: RosterEmployee[] }>(`/api/employees?city=${city}`)).body.employees;
  // Finds by exact full name and throws when there is none, so a misspelt or already renamed
  // person stops the test at once instead of passing on undefined.
  async function card(name: string, city = HOME): Promise<RosterEmployee> {
    const found = (await roster(city)).find(({ full_name }) => full_name === name);
    if (!found) throw new Error(`No card of ${name}`);
    return found;
  }
  // Sends the whole current card with the change laid over it, as a saved page would. The id goes
  // along, which makes it an edit and not a new card. The card is read as the owner whatever the
  // login, so a 403 comes from the write itself.
  async function edit(name: string, change: object, login = "owner") {
    return server.api(login).post("/api/employees", { ...(await card(name)), ...change });
  }
  const payroll = async () => (await owner.get<PayrollReport>(`/api/payroll?city=${HOME}&${JUNE}`)).body;
  return { server, owner, roster, card, edit, payroll };
}

test("a renamed and moved person keeps one payroll row where they worked, also for a shift that had only their name", async () => {
  const { server, owner, card, edit, payroll } = openTeam();
  const { id } = await card("Вера Зимина");
  const days = server.world.cities
    .slice(0, 1)
    .flatMap((city) => ["10", "11", "12", "13"].map((day) => dayOf(city, `2026-06-${day}`)));
  // Any of her shifts on these four days will do. It is the server's own object, so blanking its
  // employee_id below leaves a shift that knows her only by the typed name.
  const typed = days.flatMap(({ shifts }) => shifts).find(({ fields }) => fields.employee_id === id);
  if (!typed) throw new Error("The seed has no shift of hers");
  typed.fields.employee_id = "";
  // Read after the id was blanked, so both reports cover the same shift and differ only by what
  // the edit did.
  const before = await payroll();

  // The refused edit comes first: it must leave the name alone, or the next line would not find
  // the card under it.
  expect((await edit("Вера Зимина", { full_name: "Вера Летова", city: "primorsk" }, "manager")).status).toBe(403);
  expect((await edit("Вера Зимина", { full_name: "Вера Летова", city: "primorsk" })).status).toBe(200);
  const after = await payroll();
  // With the new surname turned back into the old one the rows must match as text, so order, sums
  // and the number of rows are all compared.
  expect(JSON.stringify(after.rows).replaceAll("Летова", "Зимина")).toBe(JSON.stringify(before.rows));
  expect(JSON.stringify(after)).not.toContain("Зимина");
  // The edit has also given the blanked shift its id back, along with the new name.
  expect(typed.fields).toMatchObject({ employee_id: id, employee_name: "Вера Летова" });
  expect((await card("Вера Летова", "primorsk")).id).toBe(id);
  // Her new city has no shifts of hers here, so the refusal rests on those in the city she left:
  // hasWorkOrMoney looks through all cities.
  expect((await owner.send("DELETE", `/api/employees/${id}`)).status).toBe(422);
});

test("whoever calls somebody reads the corrected phone on the booking and on the running shift", async () => {
  const { server, owner, card, edit } = openTeam();
  const [name, typed, corrected] = ["Анна Ветрова", "+79005559999", "+79005550001"];
  const { id, phone } = await card(name);
  const { shifts } = dayOf(cityByCode(server.world, HOME), TEST_DATE);
  const booking = { city: HOME, slot_date: "2026-07-17", name, status: "confirmed" };
  // One booking carries the phone from the card, the other a number typed for that occasion. Only
  // the first may follow a correction.
  for (const [slot_time, known] of [
    ["18:00", phone],
    ["19:00", typed],
  ])
    await owner.post("/api/shift-slots", { ...booking, slot_time, phone: known });
  expect((await edit(name, { phone: corrected })).status).toBe(200);
  const { slots } = (await owner.get<{ slots: ShiftSlot[] }>(`/api/shift-slots?city=${HOME}&week=2026-07-13`)).body;
  // Times are zero-padded text, so comparing them as strings keeps the order of the clock. Earlier
  // slots that she may have that week drop out.
  const own = slots.filter((slot) => slot.employee_id === id && slot.slot_time >= "18:00");
  expect(own.map((slot) => slot.phone)).toEqual([corrected, typed]);
  // These shifts were taken before the edit, so this proves that the running shift itself was
  // changed.
  expect(shifts.find(({ fields }) => fields.employee_id === id)?.fields.phone).toBe(corrected);
  // Nobody has looked at next week yet.
  const next = await owner.get<{ slots: ShiftSlot[] }>(`/api/shift-slots?city=${HOME}&week=2026-07-20`);
  expect(next.body.slots.find((slot) => slot.employee_id === id)?.phone).toBe(corrected);
});

test("a new level counts from the next shift on, and whoever gives it reads by which one today's is paid", async () => {
  const { server, edit } = openTeam();
  const { employeeId, fullName: employee } = server.account("photographer2");
  // What the person earned in the home city on that date, or undefined if they are not among the
  // people of that day.
  const salary = (date: string) =>
    peopleOn(cityByCode(server.world, HOME), date).find((person) => person.employeeId === employeeId)?.salary;
  const [shift] = dayOf(cityByCode(server.world, HOME), TEST_DATE).shifts.filter(
    ({ fields }) => fields.employee_id === employeeId,
  );
  // levelToday comes only with a changed level. A new phone leaves it out, while the change to PRO
  // below names the former level, by which today is still paid.
  expect((await edit(employee, { phone: "+79005550001" })).body.levelToday).toBeUndefined();
  expect((await edit(employee, { level_code: "PRO" })).body.levelToday).toBe("SSH");
  // Tops the shift up to exactly 9000 whatever it has taken so far: with 2500 already there the
  // check is 6500.
  server.switches.deliverCheck({ employee, amount: 9000 - (shift?.fields.revenue ?? 0) });
  // Moves on to the following shift's date, so the next check falls under the new level.
  server.switches.setClock(Date.parse("2026-07-17T12:00:00+03:00"));
  server.switches.deliverCheck({ employee, amount: 2000 });
  // 45 % of 9 000 as «СШ», and 45 % of 2 000 as «ПРО».
  expect([salary(TEST_DATE), salary("2026-07-17")]).toEqual([4050, 900]);
});

test("whoever moves still sees in their cabinet what the city before owes them, beside what they earn in the new one", async () => {
  const { server, owner, card, edit } = openTeam();
  const name = "Анна Ветрова";
  const { id } = await card(name);
  const period = "from=2026-07-01&to=2026-07-31";
  // A city without a row for this person owes 0, so a missing row and a zero payout look the same
  // here.
  const owedBy = async (city: string) => {
    const { rows } = (await owner.get<PayrollReport>(`/api/payroll?city=${city}&${period}`)).body;
    return rows.find(({ employee }) => employee === name)?.payout ?? 0;
  };
  // The owner opens the person's own cabinet through the "as" parameter, so no login of theirs is
  // needed.
  const own = async () => (await owner.get<PortalStatsReply>(`/api/my/stats?as=${id}&${period}`)).body;
  const before = (await own()).totals.payout;
  expect(before).toBe(await owedBy(HOME));
  await server.api("photographer").post("/api/my/gear", { camera: "Sony A77", powerbank: true });

  expect((await edit(name, { city: "primorsk" })).status).toBe(200);
  // The home city's debt has to stay in the cabinet although the card now stands elsewhere.
  expect((await own()).totals.payout).toBe(before);
  expect((await owner.get(`/api/my/gear?as=${id}`)).body).toMatchObject({ camera: "Sony A77", powerbank: true });
  // On a date on which she also worked in the first city.
  const day = { city: "primorsk", date: (await own()).breakdown.at(-1)?.date, reason: "Второй выход" };
  // The day is opened again, gets the extra shift and is closed, in that order, so that the shift
  // counts in a finished day.
  await owner.post("/api/work-day/reopen", day);
  await owner.post("/api/work-day/shift", { ...day, employee_id: id, level_code: "PRO", revenue: 4000 });
  await owner.post("/api/work-day/commit", { ...day, status: "closed" });
  const after = await own();
  // The old city still owes what it did, and the new one owes 45 % of 4000, which is 1800.
  expect([await owedBy(HOME), await owedBy("primorsk")]).toEqual([before, 1800]);
  expect([after.totals.payout, sumOf(after.breakdown, ({ payout }) => payout)]).toEqual([before + 1800, before + 1800]);
  // She worked in two cities on that date, yet the breakdown must hold one line for it: as many
  // different dates as lines.
  expect(new Set(after.breakdown.map(({ date }) => date)).size).toBe(after.breakdown.length);
});

test("whoever moves keeps experience, place and bonuses, and earns the month's bonus by both cities' shifts", async () => {
  const { server, owner, card, edit } = openTeam();
  const name = "Анна Ветрова";
  const { id } = await card(name);
  const get = async <Body>(path: string) => (await owner.get<Body>(path)).body;
  const profile = () => get<GameProfile>(`/api/my/gamification-profile?as=${id}`);
  const top = async () =>
    (await get<PortalLeaderboardReply>(`/api/my/leaderboard?as=${id}&from=2026-07-01&to=2026-07-31`)).network;
  // Keeps every row with the name instead of the first, so a person split into one row per city
  // would show up as two.
  const board = async () =>
    (await get<LeaderboardReply>("/api/gamification/leaderboard")).rows.filter(({ employee }) => employee === name);
  const proposal = { city: HOME, employee: id, amount: 1000, reason: "Рекорд" };
  // The admin only proposes the bonus. It counts as approved after the owner's decision on the
  // next line.
  const bonus = (await server.api("admin").post<{ item: { id: string } }>("/api/employee-bonuses", proposal)).body.item;
  await owner.post(`/api/employee-bonuses/${bonus.id}/decide`, { status: "approved" });
  const [before, [rowBefore]] = [await profile(), await board()];
  // Sets the goal one shift above what she has: with 12 exits it becomes 13, so a single shift in
  // the new city reaches it only if both cities are counted together.
  await owner.post("/api/ops-settings", { shiftsBonusN: Number(rowBefore?.exits) + 1, shiftsBonusAmount: 500 });

  expect((await edit(name, { city: "primorsk" })).status).toBe(200);
  expect(await profile()).toMatchObject({ xp: before.xp, achievements: before.achievements, records: before.records });
  // Asked in the new city, although the bonus was given in the old one.
  const granted = await get<EmployeeBonuses>(`/api/employee-bonuses?city=primorsk&employee=${id}`);
  expect(granted.approvedTotal).toBe(1000);

  const day = { city: "primorsk", date: "2026-07-15", reason: "Второй выход" };
  await owner.post("/api/work-day/reopen", day);
  await owner.post("/api/work-day/shift", { ...day, employee_id: id, level_code: "PRO", revenue: 4000 });
  await owner.post("/api/work-day/commit", { ...day, status: "closed" });
  const [rows, { my, rows: network }] = [await board(), await top()];
  const revenue = Number(rowBefore?.revenue) + 4000;
  // An array in toMatchObject must also have the same length, so this demands a single row with
  // the takings and names of both cities.
  expect(rows).toMatchObject([{ revenue, cities: [HOME, "primorsk"], level_code: "PRO" }]);
  expect([my?.revenue, network.filter(({ isMe }) => isMe).length]).toEqual([revenue, 1]);
  const drawer = (code: string) => owner.get(`/api/gamification/me?employee_id=${id}&city=${code}`);
  // The city she worked in before still opens her details, while a city that she has nothing to do
  // with answers as if she did not exist.
  expect([(await drawer(HOME)).status, (await drawer("zarechye")).status]).toEqual([200, 404]);
  // A bonus with offeredFor set is one that the server proposed itself, which keeps the 1000
  // approved by hand out of this check.
  const offers = bonusesOf(cityByCode(server.world, "primorsk")).filter(({ offeredFor }) => offeredFor);
  expect(offers.find(({ employeeId }) => employeeId === id)?.amount).toBe(500);
});

// The refused deletion must leave the roster as it was, so the last check looks for both ids and
// expects just the one with shifts.
test("only a person without shifts is deleted", async () => {
  const { owner, card, roster } = openTeam();
  const [worked, idle] = [await card("Анна Ветрова"), await card("Борис Шилов")];
  expect((await owner.send("DELETE", `/api/employees/${worked.id}`)).status).toBe(422);
  expect((await owner.send("DELETE", `/api/employees/${idle.id}`)).status).toBe(200);
  expect((await roster()).map(({ id }) => id).filter((id) => [worked.id, idle.id].includes(id))).toEqual([worked.id]);
});

test("a bonus keeps its card from deletion, and while it waits follows a move within one currency", async () => {
  const { server, owner, card, edit } = openTeam();
  const { id } = await card("Борис Шилов");
  // This person has no shifts, so the waiting bonus alone must account for the refusal below.
  await server.api("admin").post("/api/employee-bonuses", { city: HOME, employee: id, amount: 1000, reason: "" });
  const remove = async () => (await owner.send("DELETE", `/api/employees/${id}`)).status;
  expect(await remove()).toBe(422);

  const abroad = server.world.cities.find(({ currencyCode }) => currencyCode === "KZT");
  // The bonus cannot follow into another currency, so the whole move is refused. The next edit
  // starts from a card that is still at home.
  expect((await edit("Борис Шилов", { city: abroad?.code })).status).toBe(422);
  expect((await edit("Борис Шилов", { city: "primorsk" })).status).toBe(200);
  const waitingIn = (code: string) =>
    bonusesOf(cityByCode(server.world, code)).filter(({ employeeId }) => employeeId === id);
  // The bonus is carried over, not copied: none is left behind and one has arrived.
  expect([waitingIn(HOME).length, waitingIn("primorsk").length]).toEqual([0, 1]);

  expect(
    (await owner.post(`/api/employee-bonuses/${waitingIn("primorsk")[0]?.id}/decide`, { status: "approved" })).status,
  ).toBe(200);
  // Once approved the bonus is no longer pending, so another ground than the waiting one has to
  // hold the card now.
  expect(await remove()).toBe(422);
});

test("who has a camera stays on its card: the person is not deleted before it is back", async () => {
  const { owner, card } = openTeam();
  const { id } = await card("Борис Шилов");
  const { items } = (await owner.get<EquipmentReply>(`/api/equipment?city=${HOME}`)).body;
  // Any unit in stock will do, since only who holds it matters here.
  const unit = items.find(({ status }) => status === "in_stock");
  const hand = (action: string, body: object) => owner.post(`/api/equipment/${unit?.id}/${action}`, body);
  expect((await hand("issue", { employee_id: id })).status).toBe(200);
  const remove = async () => (await owner.send("DELETE", `/api/employees/${id}`)).status;
  // He has neither shifts nor money, so this 422 can come only from the unit he holds. After the
  // return the same call succeeds.
  expect(await remove()).toBe(422);
  await hand("return", {});
  expect(await remove()).toBe(200);
});

test("a candidate whose card was deleted can be hired again", async () => {
  const { server, owner } = openTeam();
  // The interview is the server's own object. Hiring writes the new card's id into it, which is
  // how the deletion below knows whom to delete.
  const interview = interviewsOf(cityByCode(server.world, HOME)).find(({ employeeId }) => !employeeId);
  const hire = () =>
    owner.post("/api/employees", { city: HOME, full_name: "Яна Новая", status: "active", interviewId: interview?.id });
  await hire();
  // The candidate is already linked to a card, so a second hire conflicts. Deleting that card
  // undoes the link and the third try passes.
  expect((await hire()).status).toBe(409);
  await owner.send("DELETE", `/api/employees/${interview?.employeeId}`);
  expect((await hire()).status).toBe(200);
});

// Malformed values get 400, a profile address without a numeric id 422, and an edit based on
// another state of the card 409. The last row shows the accepted forms: an address with the id and
// a day that February does have.
test.each([
  [{ phone: "12345" }, 400],
  [{ full_name: " " }, 400],
  [{ level_code: "IF" }, 400],
  [{ birth_date: "1999-02-30" }, 400],
  [{ vk_user_id: "vk.com/anna2000" }, 422],
  [{ expectedCurrent: { rows: {} } }, 409],
  [{ vk_user_id: "https://vk.com/id42", birth_date: "1999-02-28", full_name: "Анна Миронова" }, 200],
])("an edit with %j is answered %i", async (change, status) => {
  expect((await openTeam().edit("Анна Ветрова", change)).status).toBe(status);
});

test("a page from before a field was there saves the card, and leaves that field alone", async () => {
  const { card, edit } = openTeam();
  const { doc_expiry, birth_date } = await card("Анна Ветрова");
  // JSON leaves out keys that are undefined, so the server gets a card without these two fields,
  // as from an older page.
  await edit("Анна Ветрова", { telegram: "anna_new", doc_expiry: undefined, birth_date: undefined });
  // Guards the check below: with an empty expiry a wiped field would look the same as a kept one.
  expect(doc_expiry).not.toBe("");
  expect(await card("Анна Ветрова")).toMatchObject({ telegram: "anna_new", doc_expiry, birth_date });
});

test("the month's figures are the payroll's, list the idle, and are for those who see analytics", async () => {
  const { server, owner, payroll } = openTeam();
  const path = `/api/analytics/leaderboard?city=${HOME}&from=2026-06-01&to=2026-06-31`;
  const { rows } = (await owner.get<{ rows: StaffFigures[] }>(path)).body;
  const paid = (await payroll()).rows.find(({ employee }) => employee === rows[0]?.employee);
  expect(rows[0]).toMatchObject({ rank: 1, revenue: paid?.revenue });
  // Whoever had no shift still gets a row, at the end, with null in place of a rank and an hourly
  // figure.
  expect(rows.at(-1)).toMatchObject({ employee: "Борис Шилов", exits: 0, rubPerHour: null, rank: null });
  expect((await server.api("manager").get(path)).status).toBe(403);
  // Only takings with known hours count: 3000 over 180 minutes is 1000 an hour. Dividing all 9000
  // would give 3000.
  expect(takingsPerHour({ ...noFigures(), revenue: 9000, timedRevenue: 3000, minutes: 180 })).toBe(1000);
});

test.each(["gph", "act", "permission"])(
  "the document %s names the person, and its details are kept nowhere",
  async (type) => {
    const { server, card } = openTeam();
    const path = `/api/employees/${(await card("Анна Ветрова")).id}/document`;
    // The passport value holds a character that is special in XML and a control character that XML
    // does not allow.
    const init = {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ type, passport: "40<\u000111" }),
    };
    const file = await server.connect("manager")(path, init);
    // A .docx is a zip archive with its text in this entry. Were the entry absent, the text would
    // be empty and the next checks would fail.
    const text = strFromU8(
      unzipSync(new Uint8Array(await file.arrayBuffer()))["word/document.xml"] ?? new Uint8Array(),
    );
    expect(text).toContain("Анна Ветрова");
    // The bracket is escaped and the control character has become a space, so the document stays
    // readable XML.
    expect(text).toContain("40&lt; 11");
    // Making the document leaves no entry in the audit log, so the passport details cannot be
    // found there.
    expect(auditLog(server.world)).toEqual([]);
    for (const login of ["observer", "manager2"]) expect((await server.connect(login)(path, init)).status).toBe(403);
  },
);
