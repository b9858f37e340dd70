/*
 * Drives the notifications through an in-process server: people act by its API, the switches move
 * the clock, deliver checks or take rights away, and the bells of others are then read back. Most
 * of what is checked is who hears of an event, who does not, and when a notice stops asking for
 * action. Rights and choices take effect on notices already sent, so several tests read the same
 * bell before and after a change. The later tests cover presets, edited texts, the alert below
 * plan and the notices that come by the clock.
 */
import { expect, test } from "vitest";
import type {
  NotificationExtras,
  NotificationItem,
  NotificationPrefsReply,
  NotificationsReply,
  NotificationTemplatesReply,
} from "../../contracts/notifications";
import type { WorkDayReply } from "../../contracts/workday-api";
import { asRecord } from "../../lib/parse";
import { auditLog } from "../ground/audit";
import { visibleCities } from "../ground/rights";
import { type ApiClient, startInProcess, TEST_DATE } from "../in-process";

const CITY = "severogorsk";

/**
 * The limit of 50 is what the busy evening's test runs into with its 60 checks.
 */
const feed = async (api: ApiClient) => (await api.get<NotificationsReply>("/api/notifications?limit=50")).body;
const bell = async (api: ApiClient) => (await feed(api)).items;
const kinds = (items: NotificationItem[]) => items.map(({ kind }) => kind);

/**
 * Closes the day as the given person and returns its takings. The default plan is replaced by a
 * far higher one where a shortfall is wanted.
 */
async function closeDay(api: ApiClient, city = CITY, plan = 50_000): Promise<number> {
  // The day is read first because the commit has to name the revision it was based on.
  const { body } = await api.get<WorkDayReply>(`/api/work-day?city=${city}&date=${TEST_DATE}`);
  const commit = { city, date: TEST_DATE, status: "closed", plan, expectedRevision: body.revision };
  expect((await api.post("/api/work-day/commit", commit)).body).toMatchObject({ ok: true });
  return body.finance.sum;
}

/**
 * The body of a closing begins with its date, so a closing of some other day is not mistaken for
 * this one.
 */
const isOfToday = ({ kind, body }: NotificationItem) => kind === "shift_closed" && body.startsWith("16.07.2026");

test("closing a day tells its takings to the colleagues who have the city, until they lose it", async () => {
  const { api, switches } = startInProcess();
  const takings = await closeDay(api("manager"));
  const told = (await bell(api("admin"))).find(isOfToday);
  expect(told).toMatchObject({ city: CITY, linkRoute: "today", read: false });
  // Formatted by the same locale instead of typed out, since Russian grouping uses a no-break
  // space that looks like a plain one.
  expect(told?.body).toContain(takings.toLocaleString("ru-RU"));
  // The person who closed the day is not told of it.
  expect((await bell(api("manager"))).filter(isOfToday)).toEqual([]);

  switches.takeCity("admin", CITY);
  expect((await bell(api("admin"))).filter(({ city }) => city === CITY)).toEqual([]);
  // An id remembered from before opens nothing once the city is gone: the notice is looked up anew
  // among those the person may see.
  expect((await api("admin").post(`/api/notifications/${told?.id}/read`)).status).toBe(404);
  // The count must come from the same filtered bell, or the lost city's notices would linger in
  // the number.
  expect((await feed(api("admin"))).unread_count).toBe((await bell(api("admin"))).length);
});

test("an interview that was moved names both times: people know it by the first", async () => {
  const { api } = startInProcess();
  const candidate = { city: CITY, name: "Нина", phone: "+79005550123", sourceCode: "avito" };
  const meeting = { scheduledDate: "2026-07-18", time: "12:00" };
  const { interview } = (await api("manager").post("/api/interviews", { ...candidate, ...meeting })).body;
  const { id } = asRecord(interview);
  const move = { action: "reschedule", scheduledDate: "2026-07-20", time: "15:30" };
  await api("manager").send("PATCH", `/api/interviews/${id}`, move);
  const told = (await bell(api("recruiter"))).filter(({ entityId }) => entityId === id);
  // The newest stands first. The recruiter has opened nothing, so the first notice can be read
  // only because the move settled it.
  expect(told.map(({ title, body, read }) => [title, body, read])).toEqual([
    ["Собеседование перенесено: Нина", "Северогорск · 18.07.2026 12:00 → 20.07.2026 15:30", false],
    ["Собеседование: Нина", "Северогорск · 18.07.2026 · 12:00", true],
  ]);
});

test("whatever happens, nobody hears of a city they lack, and a recruiter of no sum", async () => {
  const { api, world, account, switches } = startInProcess();
  const [manager, owner] = [api("manager"), api("owner")];
  const [person] = world.cities[0]?.employees ?? [];
  const employee = person?.id ?? "";
  const check = switches.deliverCheck({ employee, amount: 700 });
  switches.failDelivery({ employee, amount: 800 });
  // In minor units: the check of 700 is 70,000 here.
  const seen = { expected_amount_minor: 70_000, reason: "Пробит дважды" };
  const expense = { city: CITY, date: TEST_DATE, amount: 950, category: "Прочее" };
  const interview = { city: CITY, name: "Нина", phone: "+79005550123", sourceCode: "avito" };
  const replies = [
    await manager.send("DELETE", `/api/checks/${check.id}`, seen),
    await manager.post("/api/expenses", expense),
    await manager.post("/api/leads", interview),
    await manager.post("/api/interviews", { ...interview, scheduledDate: "2026-07-18", time: "12:00" }),
    await owner.post("/api/employee-bonuses", { city: CITY, employee, amount: 1000, reason: "Лучший день" }),
  ];
  // Whole lists are compared, so a failure shows which of the five requests was refused and with
  // what error.
  expect(replies.map(({ status, body }) => [status, body.error])).toEqual(replies.map(() => [200, undefined]));
  await closeDay(manager);
  // In a city at UTC+3 this is exactly the time for employees' dates, and dueDate counts a moment
  // equal to now as due.
  switches.setClock("2026-07-17T10:00:00+03:00");

  const heard = new Set<string>();
  for (const { login } of world.accounts) {
    const items = await bell(api(login));
    const own = visibleCities(world, account(login));
    const foreign = world.cities.filter((city) => !own.includes(city));
    const texts = items.map(({ title, body, city }) => `${title} ${body} ${city}`).join("\n");
    const isPhotographer = account(login).role === "employee";
    // Only accounts with the employee role have an empty bell. For the others this makes sure that
    // the checks below have texts to look at.
    expect(items.length > 0, login).toBe(!isPhotographer);
    // Neither the title nor the code of a city outside the person's own may occur anywhere in the
    // joined texts.
    for (const { title, code } of foreign) for (const name of [title, code]) expect(texts, login).not.toContain(name);
    if (login === "recruiter") expect(texts).not.toMatch(/₽|₸/);
    for (const kind of kinds(items)) heard.add(kind);
  }
  const expected = ["check", "system_observability", "expense_pending", "lead", "interview", "bonus", "shift_closed"];
  // Proves that the events above did reach somebody; without it, silence would pass for
  // discretion. Further kinds are allowed.
  expect([...heard]).toEqual(expect.arrayContaining(expected));
});

test("an expense waits for its approvers only, and is settled for all of them by one", async () => {
  const { api } = startInProcess();
  const expense = { city: CITY, date: TEST_DATE, amount: 950, category: "Прочее" };
  const { body } = await api("manager").post<{ item: { id: string } }>("/api/expenses", expense);
  const { id } = body.item;
  // Notices about the expense are found by its id, which they carry as entityId.
  const about = async (login: string) => (await bell(api(login))).filter(({ entityId }) => entityId === id);
  expect([await about("admin"), await about("manager")]).toEqual([[], []]);
  expect(await about("director")).toMatchObject([{ kind: "expense_pending", group: "active", read: false }]);
  await api("owner").post(`/api/expenses/${id}/approval`, { approval: "approved" });
  // The director did nothing, yet the notice is read and out of the active group, because the
  // owner's decision settled it for everyone.
  expect(await about("director")).toMatchObject([{ kind: "expense_pending", group: "", read: true }]);
  expect(await about("manager")).toMatchObject([{ kind: "expense_decided", read: false }]);
});

test("what waits for somebody, and what came back to them, requires their action until it is done", async () => {
  const { api, switches } = startInProcess();
  const [manager, owner, admin] = [api("manager"), api("owner"), api("admin")];
  // Joins the texts that are both active and unread, the same pair of conditions by which the feed
  // keeps an item past its limit.
  async function asked(login: string): Promise<string> {
    const open = (await bell(api(login))).filter(({ group, read }) => group === "active" && !read);
    return open.map(({ title, body }) => `${title} · ${body}`).join("; ");
  }

  const post = { title: "Закат", city: CITY, submit: true };
  const { id } = (await manager.post<{ post: { id: string } }>("/api/posts", post)).body.post;
  expect(await asked("regional")).toContain("Пост ждёт согласования: Закат");
  await owner.post(`/api/posts/${id}/decide`, { status: "rejected", note: "Без цен" });
  expect(await asked("regional")).not.toContain("Закат");
  expect(await asked("manager")).toContain("Пост отклонён: Закат · Виктор Лерант: Без цен");

  const entered = { city: CITY, date: TEST_DATE, amount: 950, category: "Прочее" };
  const expense = (await manager.post<{ item: { id: string } }>("/api/expenses", entered)).body.item;
  await owner.post(`/api/expenses/${expense.id}/approval`, { approval: "rejected" });
  // The dot stands for whichever space character comes before the rouble sign.
  expect(await asked("manager")).toMatch(/Расход отклонён: 950.₽ · Северогорск · Прочее · Виктор Лерант/);
  // Changing the rejected expense is the action that was asked for, so the demand goes away.
  await manager.send("PATCH", `/api/expenses/${expense.id}`, { comment: "С чеком" });
  expect(await asked("manager")).not.toContain("Расход отклонён");

  const bonus = { city: CITY, employee: "101", amount: 1000, reason: "За рекорд" };
  const proposed = (await admin.post<{ item: { id: string } }>("/api/employee-bonuses", bonus)).body.item;
  expect(await asked("owner")).toContain("За рекорд");
  await owner.post(`/api/employee-bonuses/${proposed.id}/decide`, { status: "rejected" });
  expect(await asked("director")).not.toContain("За рекорд");
  // A rejected bonus is a plain text in the list of kinds, not a request, so it is looked for in
  // the whole bell.
  expect((await bell(admin)).map(({ title }) => title).join()).toContain("Бонус отклонён");

  // An offset of -180 is what Date.getTimezoneOffset gives at UTC+3, so 09:00 has passed when the
  // clock below shows 10:00.
  await manager.post("/api/reminders", { text: "Ключи", kind: "daily", timeHm: "09:00", tzOffsetMin: -180 });
  for (const day of [17, 18]) {
    switches.setClock(`2026-07-${day}T10:00:00+03:00`);
    // Exactly one on the second day too: yesterday's reminder must stop asking when today's comes.
    // With none at all, match gives null and the check fails as well.
    expect((await asked("manager")).match(/Ключи/g)).toHaveLength(1);
  }
});

test("what needs action is never cut off by a busy evening's checks, and read marks are one's own", async () => {
  const { api, world, switches } = startInProcess();
  const admin = api("admin");
  const isUrgent = ({ group, read }: NotificationItem) => group === "active" && !read;
  const urgent = (await bell(admin)).filter(isUrgent);
  const employee = world.cities[0]?.employees[0]?.id ?? "";
  for (let count = 0; count < 60; count++) switches.deliverCheck({ employee, amount: 100 + count });
  const { items, unread_count } = await feed(admin);
  // Urgent items are taken out of the limit first and the rest fill what is left: with 3 urgent
  // ones, 47 places remain. All that were there before the checks must still be present, in the
  // same order.
  expect([items.length, items.filter(isUrgent)]).toEqual([50, urgent]);
  // Counts the whole bell, not just the 50 items that were returned.
  expect(unread_count).toBeGreaterThan(60);

  const first = await admin.post(`/api/notifications/${urgent[0]?.id}/read`);
  expect(first.body.item).toMatchObject({ id: urgent[0]?.id, read: true });
  expect((await feed(admin)).unread_count).toBe(unread_count - 1);
  await admin.post("/api/notifications/read-all");
  expect((await feed(admin)).unread_count).toBe(0);
  // The admin has read everything, and the regional's count is untouched, since marks are kept per
  // account.
  expect((await feed(api("regional"))).unread_count).toBeGreaterThan(60);
});

test("a person's choice goes before the role's preset, and only the owner edits presets and texts", async () => {
  const { api, world } = startInProcess();
  const [owner, admin] = [api("owner"), api("admin")];
  const choiceOf = async (login: string) =>
    (await api(login).get<NotificationPrefsReply>("/api/notifications/prefs")).body.items.find(
      ({ kind }) => kind === "lead",
    );
  const off = [{ kind: "lead", inApp: false, push: false }];
  expect((await admin.post("/api/notifications/role-defaults", { role: "admin", prefs: off })).status).toBe(403);
  expect((await admin.get("/api/notifications/templates")).status).toBe(403);
  await owner.post("/api/notifications/role-defaults", { role: "admin", prefs: off });
  expect(auditLog(world).at(-1)).toMatchObject({ action: "notification_settings.role", entityId: "admin" });
  // A preset for one role leaves the others on the factory's channels.
  expect([await choiceOf("admin"), await choiceOf("manager")]).toMatchObject([{ inApp: false }, { inApp: true }]);
  expect(kinds(await bell(admin))).not.toContain("lead");
  await admin.post("/api/notifications/prefs", { prefs: [{ kind: "lead", inApp: true, push: false }] });
  // The leads come back although none was sent anew: switching a kind off hides its notices and
  // does not delete them.
  expect(kinds(await bell(admin))).toContain("lead");
});

test("an own text keeps its lines, reaches only its tester, and gives way to the factory's", async () => {
  const { api } = startInProcess();
  const owner = api("owner");
  // Saves the given fields for one template and returns its row from the reply. An empty title and
  // body bring the factory's text back.
  const text = async (fields: object) => {
    const { body } = await owner.post<NotificationTemplatesReply>("/api/notifications/templates", {
      key: "shift_closed",
      ...fields,
    });
    return body.items.find(({ key }) => key === "shift_closed");
  };
  const factory = await text({ title: "", body: "" });
  expect(factory).toMatchObject({ title: "Смена закрыта: {city}", isCustom: false, sample: { exits: "7" } });
  expect(await text({ title: "{city}: всё", body: "Сбор {sum}\n{unknown}" })).toMatchObject({ isCustom: true });
  await owner.post("/api/notifications/templates/test", { key: "shift_closed" });
  const [test] = await bell(owner);
  // The line break survives, and a placeholder that nobody knows stays as it was typed.
  expect(test).toMatchObject({ title: "Северогорск: всё", body: "Сбор 4 500 ₽\n{unknown}" });
  expect((await bell(api("director"))).some(({ id }) => id === test?.id)).toBe(false);
  expect(await text({ title: "", body: "" })).toEqual(factory);
});

/**
 * Builds the complete set, because saving replaces all extras at once. Each group in `changed`
 * replaces the default group whole, so it must carry all its fields.
 */
function extras(changed: Partial<NotificationExtras>): NotificationExtras {
  return {
    quietHours: { enabled: false, from: "23:00", to: "09:00" },
    dailyDigest: { enabled: false, time: "09:00" },
    belowPlanAlert: { enabled: false, threshold: null },
    ...changed,
  };
}

// Without a threshold, any shortfall from 0% up is told. A threshold of 100 asks for a day with no
// takings at all, and this one has some.
test.each([
  [false, null, false],
  [true, null, true],
  [true, 100, false],
])("the alert below plan: switched on %s, from %s%%, comes: %s", async (enabled, threshold, comes) => {
  const { api, switches } = startInProcess();
  switches.usePlainPlan();
  const belowPlanAlert = { enabled, threshold };
  await api("admin").post("/api/notifications/extras", { extras: extras({ belowPlanAlert }) });
  await closeDay(api("manager"), CITY, 1_000_000);
  expect(kinds(await bell(api("admin"))).includes("plan_below")).toBe(comes);
});

test("the turn of the hour tells those who see all cities the rouble cities' checks, once", async () => {
  const { api, world, switches, account } = startInProcess({ now: "2026-07-16T18:58:00+03:00" });
  const checkOf = (city: string, amount: number) => {
    const employee = world.cities.find(({ code }) => code === city)?.employees[0]?.id ?? "";
    return switches.deliverCheck({ city, employee, amount });
  };
  switches.setClock("2026-07-17T03:10:00+03:00");
  await bell(api("owner"));
  checkOf("severogorsk", 5000);
  checkOf("primorsk", 2000);
  checkOf("aksai", 90_000);
  // Five seconds past the turn, so the window told of is 03:00 to 04:00.
  switches.setClock("2026-07-17T04:00:05+03:00");
  const hourly = async (login: string) =>
    (await bell(api(login))).filter(({ hourlyCash }) => hourlyCash?.bucket === "2026-07-17T03");
  const { id } = account("owner");
  const entityId = `digest:hourly:all:${id}:2026-07-17T03`;
  // The rouble checks make 5000 + 2000 = 7000, or 700,000 in minor units, and the 90,000 of the
  // third city is left out. The window's end, 04:00 at UTC+3, is 01:00 in UTC.
  const cash = { amountMinor: 700_000, recipientUid: id, entityId, windowEndUtc: "2026-07-17T01:00:00.000Z" };
  expect(await hourly("owner")).toMatchObject([{ kind: "digest", entityId, hourlyCash: cash }]);
  for (const login of ["admin", "manager", "regional"]) expect(await hourly(login), login).toEqual([]);
  // The right is asked again at reading, so a digest already sent disappears with it.
  switches.setRights("director", { can_view_all: false });
  expect(await hourly("director")).toEqual([]);
});

test("the daily digest comes at its time with counts alone", async () => {
  const { api, switches } = startInProcess();
  const admin = api("admin");
  await admin.post("/api/notifications/extras", { extras: extras({ dailyDigest: { enabled: true, time: "20:00" } }) });
  const digests = async () => (await bell(admin)).filter(({ kind }) => kind === "digest");
  expect(await digests()).toEqual([]);
  switches.setClock("2026-07-16T20:00:30+03:00");
  // The first reading's result is dropped on purpose: the next one must still find a single
  // digest, not a second.
  await digests();
  expect(await digests()).toMatchObject([{ title: "Сводка дня", city: "" }]);
  // The pattern is closed at both ends, so no name, city or sum can slip in beside the two
  // numbers.
  expect((await digests())[0]?.body).toMatch(/^Уведомлений: \d+ · требуют действия: \d+$/);
});
