/*
 * Runs the audit feed end to end: most tests change records through the in-process server, read
 * `/api/audit` back and compare what it tells. The feed comes newest first, so expected lists run
 * backwards from the order of the requests unless a test turns them round. `shownEvents` then
 * folds a burst of saves into one item, and `changeRows` turns an event into a label with its
 * values before and after. The last two tests need no server and give `readyRows` plain records.
 */
import { expect, test } from "vitest";
import type { LeadsReply } from "../../contracts/hiring";
import type { AuditFeedReply } from "../../contracts/history";
import type { PostsReply } from "../../contracts/posts";
import type { TaskListReply } from "../../contracts/tasks";
import { shownEvents } from "../../lib/domain/audit/merge";
import { severityOf } from "../../lib/domain/audit/rank";
import { changeRows } from "../../lib/domain/audit/rows";
import { addDaysIso } from "../../lib/domain/dates";
import { planAt } from "../day-plan/plan.fixture";
import { driveOf } from "../documents/records";
import { TEST_DATE } from "../in-process";
import { openWorkday } from "../workday/workday.fixture";
import { readyRows } from "./fields";
import { recordHistory } from "./seed";

const ANNA = "Анна Ветрова";

/**
 * Opens a workday of its own on each call, so the log of one test never counts in another. The
 * shift of `ANNA` is looked up once, and its `id` is what the tests save against.
 */
async function openHistory() {
  const workday = openWorkday();
  const { id } = await workday.shiftOf(ANNA);
  // The query goes into the address as it is written, so callers put a plus where a space is
  // meant. The owner reads unless another login is given.
  const feed = async (query = "", login = "owner") =>
    (await workday.server.api(login).get<AuditFeedReply>(`/api/audit?${query}`)).body;
  return { ...workday, id, feed };
}

test("quick saves of a shift are one item, from the first value to the last, though they share a second", async () => {
  const { save, id, feed } = await openHistory();
  // Each save is awaited before the next is sent. Sent together, they could land in another order,
  // and neither the first nor the last value would be certain.
  for (const revenue of [12_000, 13_000, 14_000]) await save({ id, revenue });
  // Taking the rest into `others` proves that there is exactly one item, where a look at the first
  // alone would let a second pass.
  const [item, ...others] = shownEvents((await feed()).events);
  expect(others).toEqual([]);
  // Revenue is sent in whole units and logged in hundredths: 14 000 becomes 1 400 000. `before` is
  // what stood ahead of the first save, 11 400, and the values between, 12 000 and 13 000, are not
  // told.
  expect(item).toMatchObject({
    action: "work_day.shift_edit",
    actor_name: "@manager",
    actorPerson: { name: "Ольга Громова" },
    detail: { _burstCount: 3, before: { revenueMinor: 1_140_000 }, after: { revenueMinor: 1_400_000 } },
  });
  // Severity is judged on the joined item, a rise from 11 400 to 14 000. Were the item missing,
  // the expression would be undefined and the test would still fail.
  expect(item && severityOf(item).key).toBe("normal");
});

// Each row asks about a log in which one shift was saved, so the total is 1 or 0. Both date bounds
// include their day: from and to 2026-07-16 keep the save, from 2026-07-17 drops it. The critical
// preset keeps it because revenue falls from 11 400 to 9 000.
test.each([
  ["q=сбор+9+000", 1],
  ["q=ветрова+изменил+выход", 1],
  ["q=опечатка", 1],
  ["q=расход", 0],
  ["entityGroup=work_shift", 1],
  ["entityGroup=expense", 0],
  ["user=3", 1],
  ["city=primorsk", 0],
  ["from=2026-07-17", 0],
  ["from=2026-07-16&to=2026-07-16", 1],
  ["preset=history-critical&city=severogorsk&from=2026-07-15&to=2026-07-17", 1],
])("the feed with %s has %i", async (query, total) => {
  const { save, id, feed } = await openHistory();
  await save({ id, revenue: 9000, reason: "опечатка" });
  // `Array(total).fill` gives an empty list for 0, so a row without matches must have no events as
  // well as a zero total. For 1 it asks for one event, and that of this very shift.
  expect(await feed(query)).toMatchObject({ total, events: Array(total).fill({ target: { shiftId: id } }) });
});

test("a candidate's steps are told in the words of hiring", async () => {
  const { server, feed } = await openHistory();
  const recruiter = server.api("recruiter");
  // The first lead of the city has to be a new one, since the expected row starts from "Новый".
  const [lead] = (await recruiter.get<LeadsReply>("/api/leads?city=severogorsk")).body.leads;
  await recruiter.post(`/api/leads/${lead?.id}/status`, { status: "callback" });
  const [moved] = (await feed()).events;
  expect(moved?.presentation?.diff).toMatchObject([{ label: "Статус", beforeText: "Новый", afterText: "Перезвонить" }]);
});

test("whoever is paid, and by what rules, is told with who and what it was before", async () => {
  const { server, save, shiftOf, feed } = await openHistory();
  const owner = server.api("owner");
  const { id } = await shiftOf("Софья Лунина");
  // Both saves carry the same level and the same switch, so the second differs from the first in
  // the referrer alone.
  const referral = { id, level_code: "P", referral_enabled: true };
  await save({ ...referral, referrer_employee_id: "103" });
  await save({ ...referral, referrer_employee_id: "104", reason: "ошибка" });
  const leader = { city: "severogorsk", tgId: String(server.account("admin").id) };
  await owner.post("/api/director/city-leader", leader);
  await owner.send("PATCH", "/api/cities/1", { regional_tg: "regional2" });
  await owner.post("/api/ops-settings", { newCityRegionalPct: 1, traineeBonus: 700 });
  const member = { tgId: String(server.account("manager").id), username: "manager", adminRole: "member" };
  await owner.post("/api/cities/5/team", { items: [{ ...member, expiresOn: "2026-07-18" }] });
  // Six changes were made and five are asked for, which leaves out the first referral save. An
  // event without a diff adds no line. The seven lines below come from five events, as the team
  // and the settings give two each.
  const told = (await feed("limit=5")).events.flatMap(({ presentation }) =>
    (presentation?.diff ?? []).map(({ label, beforeText, afterText }) => `${label}: ${beforeText} → ${afterText}`),
  );
  expect(told).toEqual([
    "Админ-чат: regional2 → manager (18.07.2026)",
    "Команда: aksai_foto1, aksai_foto2, regional2 → manager",
    "Доля регионала: 0% → 1%",
    "Бонус за стажировку: 0 → 700",
    "Регионал ТГ: regional → regional2",
    "Руководитель: Ольга Громова → Оксана Селезнёва",
    "Кто привёл сотрудника: Марья Ёлкина → Глеб Орлов",
  ]);
});

test("new pay rates and a person's new city are told field by field", async () => {
  const { server, feed } = await openHistory();
  const owner = server.api("owner");
  const { employees } = (await owner.get("/api/employees?city=severogorsk")).body as { employees?: { id: string }[] };
  await owner.post("/api/rates", { city: "severogorsk", tiers: { Ш: [36, 41.5, 45] } });
  // The employee's record is sent back as it was read with only the city replaced, so that no
  // other field differs.
  await owner.post("/api/employees", { ...employees?.find(({ id }) => id === "103"), city: "primorsk" });
  // The person's bookings change with the move.
  const events = (await feed()).events.filter(({ action }) => action !== "shift_slot.update");
  // Rows stay grouped by event here, so a row that slipped into the wrong event would show.
  const rows = events.map(({ presentation }) =>
    presentation?.diff?.map(({ label, beforeText, afterText }) => [label, beforeText, afterText]),
  );
  // Only the percentages of one level were sent: 35 / 40 / 45 become 36 / 41.5 / 45, while 6000 /
  // 12000 stay as they were.
  expect(rows).toEqual([
    [["Город", "Северогорск", "Приморск"]],
    [["Процент ЗП Ш", "35 / 40 / 45% · 6000 / 12000", "36 / 41.5 / 45% · 6000 / 12000"]],
  ]);
});

test("later pages are cut from the log as it was at the first", async () => {
  const { save, id, feed } = await openHistory();
  for (const revenue of [12_000, 13_000, 14_000]) await save({ id, revenue });
  // Two of the three events are read, and `boundaryMaxId` fixes where the log ended at that
  // moment. The next page has to send it back.
  const first = await feed("limit=2");
  await save({ id, revenue: 15_000 });
  // Without the boundary the fourth save would push everything down by one, and offset 2 would
  // begin with event 2 again. With it the page holds event 1 alone, the total stays 3 and the next
  // offset is 2 + 1 = 3.
  const second = await feed(`limit=2&offset=2&boundaryMaxId=${first.boundaryMaxId}`);
  expect(second).toMatchObject({ total: 3, nextOffset: 3, hasMore: false, boundaryMaxId: first.boundaryMaxId });
  // The feed itself sends the saves of a burst one by one; joining them is left to `shownEvents`.
  expect([...first.events, ...second.events].map((event) => event.id)).toEqual([3, 2, 1]);
});

test("what was changed a minute ago is told with its values, joined saves and those of other fields included", async () => {
  const { server, feed } = await openHistory();
  const manager = server.api("manager");
  const { documents, folders } = driveOf(server.world);
  const note = documents.find(({ isNote, city }) => isNote && city?.code === "severogorsk");
  // The folder must be in the note's city and not the one it lies in already, or the move would
  // change nothing.
  const folder = folders.find(({ id, city }) => city === note?.city && id !== note?.folderId);
  const { tasks } = (await server.api("owner").get<TaskListReply>("/api/tasks")).body;
  const task = tasks.find(({ status }) => status === "in_progress");

  const post = { title: "Пирс", body: "Снимаем", city: "severogorsk" };
  await manager.post("/api/posts", post);
  const { id } = (await manager.get<PostsReply>("/api/posts")).body.items[0] ?? {};
  // These two saves become one item, from "Снимаем" to "Снимаем до девяти"; the text between them
  // is lost.
  for (const body of ["Снимаем до десяти", "Снимаем до девяти"])
    await manager.post("/api/posts", { ...post, id, body });
  await manager.post(`/api/documents/${note?.id}/note`, { title: note?.title, body: "Новый текст" });
  await manager.post(`/api/documents/${note?.id}/move`, { folderId: folder?.id });
  await server.api("owner").post(`/api/tasks/${task?.id}/action`, { action: "return", comment: "Переделай" });

  const told = shownEvents((await feed()).events).map((event) => [
    event.action,
    ...changeRows(event, []).map(({ label, before, after }) => `${label}: ${before} → ${after}`),
  ]);
  // The last item is the oldest, the creation of the post, and is cut off because only changes are
  // compared. The edit and the move of the same note stay two items.
  expect(told.slice(0, -1)).toEqual([
    ["task.return", "Возвращена раз: 0 → 1"],
    ["document.move", `Папка: Без папки → ${folder?.name}`],
    ["document.note.edit", expect.stringMatching(/^Текст: .+ → Новый текст$/)],
    ["post.update", "Текст: Снимаем → Снимаем до девяти"],
  ]);
});

/** What is read where a value has no word. */
const WORDLESS = /состав данных изменён|(статус|тип|категория) измен[её]на?$|^[a-z]+_[a-z_]+$/;

test("whatever was done is told in the words of its own screen, with what differs in a list", async () => {
  const { server, feed } = await openHistory();
  await recordHistory(server);
  const [owner, photographer] = [server.api("owner"), server.api("photographer")];
  // The highest id before this test's own actions, by which they are told apart from the recorded
  // history further down.
  const known = (await feed()).boundaryMaxId ?? 0;
  const { tasks } = (await owner.get<TaskListReply>("/api/tasks")).body;
  const task = tasks.find(({ status }) => status === "review");
  await owner.post(`/api/tasks/${task?.id}/action`, { action: "done" });
  const plan = planAt({ date: addDaysIso(TEST_DATE, 1) }, server);
  await plan.patch(ANNA, { locationName: "Причал" });
  const { galleries } = (await photographer.get<{ galleries: { id: string }[] }>("/api/my/galleries")).body;
  await photographer.post(`/api/my/galleries/${galleries[0]?.id}/extend`);
  const payIn = { mode: "add", month: "2026-07", partner: "owner", paid: 1000, comment: "" };
  await owner.post("/api/dir-settlement", payIn);
  const shares = [
    ["owner", "Лерант", 0.5],
    ["zorvik", "Зорвика", 0.5],
  ].map(([key, label, pct]) => ({ key, label, pct }));
  await owner.send("PUT", "/api/dir-config", { partners: shares });
  await owner.post("/api/check-delivery-inbox/resolve", { city: "primorsk", id: 1, note: "дубль" });

  const told = shownEvents((await feed("limit=200")).events).map((event) => ({
    id: event.id,
    action: event.action,
    rows: changeRows(event, []).map(({ label, before, after }) => ({ label, before, after })),
  }));
  // Rows that fall back to a general phrase or a bare code are kept with their action, so a
  // failure names what lacks a word.
  const wordless = told.flatMap(({ action, rows }) =>
    rows
      .filter(({ before, after }) => [before, after].some((text) => WORDLESS.test(text)))
      .map((row) => ({ action, ...row })),
  );
  expect(wordless).toEqual([]);
  // Turned oldest first, so the expected lines follow the order of the requests above.
  const fresh = told.filter(({ id }) => id > known).toReversed();
  expect(fresh.flatMap(({ rows }) => rows.map(({ label, before, after }) => `${label}: ${before} → ${after}`))).toEqual(
    [
      "Статус: На проверке → Выполнена",
      `${ANNA} · Точка: Аллея мастеров → Причал`,
      "Действует до: 19.07.2026, 17:42 → 21.07.2026, 17:42",
      "Партнёр: не было → Лерант",
      "Месяц: не было → Июль 2026",
      "Сумма: не было → 1 000 ₽",
      "Лерант · Доля: 60% → 50%",
      "Зорвика · Доля: 40% → 50%",
      "Статус: Конфликт данных → Закрыт с причиной",
      "Заметка: — → дубль",
    ],
  );
});

test("a change of fields that have no words is no old log", () => {
  // An unknown field must still give a row: an empty answer would hide that something changed.
  expect(readyRows({ colour: "a1" }, { colour: "b2" })).toMatchObject([{ label: "Другие данные" }]);
});

test("codes, moments and long lists are told as people say them", () => {
  const push = ["Лиды", "Задачи", "Закрытие дня", "Нет чеков", "Сбои SMS", "Напоминания"];
  const before = {
    priority: "normal",
    schedule_kind: "weekly",
    callbackAt: null,
    push,
    levels: [{ name: "Новичок", from: 0 }],
  };
  const after = {
    priority: "important",
    schedule_kind: "monthly",
    callbackAt: "2026-07-20 10:30",
    push: push.slice(1),
    levels: [{ name: "Новичок", from: 5 }],
  };
  // Only what differs is told. Of six `push` entries the dropped one is named and the other five
  // are not, and a level found under the same name shows just its number, 0 to 5. Null reads as a
  // dash.
  expect(readyRows(before, after)?.map(({ beforeText, afterText }) => [beforeText, afterText])).toEqual([
    ["Обычный", "Важный"],
    ["по дням недели", "по дням месяца"],
    ["—", "20.07.2026, 10:30"],
    ["Лиды", "—"],
    ["0", "5"],
  ]);
  // The dates lie on both sides of New Year, and each must keep its own year.
  const moved = readyRows({ date: "2027-01-01" }, { date: "2026-12-27" });
  expect(moved).toMatchObject([{ beforeText: "01.01.2027", afterText: "27.12.2026" }]);
  const scope = { kind: "all" };
  expect(readyRows(undefined, { scope }, { entity: "broadcast" })).toMatchObject([{ afterText: "Все" }]);
  // The entity picks the word for a field: `name` of a lead is "Имя".
  expect(readyRows({ name: "Пётр" }, { name: "Пётр Новый" }, { entity: "lead" })).toMatchObject([{ label: "Имя" }]);
});
