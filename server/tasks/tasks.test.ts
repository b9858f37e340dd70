import { expect, test } from "vitest";
import type {
  TaskAssigneesReply,
  TaskListReply,
  TaskRecord,
  TaskReply,
  TaskRuleReply,
  TaskRulesReply,
  TaskStatus,
} from "../../contracts/tasks";
import type { RosterEmployee } from "../../contracts/team";
import { principalOf } from "../../lib/domain/identity";
import { actorOf } from "../../lib/domain/offline-actor";
import { asText } from "../../lib/parse";
import { noticesFor } from "../ground/notifications";
import { profileOf } from "../ground/profile";
import { startInProcess, TEST_DATE, TEST_NOW } from "../in-process";
import { tasksOf } from "./records";
import { baselineOf, outlivesEdits } from "./views";

const HOUR = 3_600_000;
const PNG = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
const [ANNA, TIMUR] = ["101", "102"];

/** One task of Анна Ветрова, who signs in as `photographer`, given by `manager`. */
async function startWithTask(more: object = {}) {
  const server = startInProcess();
  const [manager, photographer, stranger] = ["manager", "photographer", "photographer2"].map(server.api);
  if (!manager || !photographer || !stranger) throw new Error("nobody signed in");
  const body = { title: "Стенд", due_date: TEST_DATE, assignee_employee_ids: [ANNA], checklist: ["Свет"], ...more };
  const { ids } = (await manager.post<{ ids: number[] }>("/api/tasks", body)).body;
  const path = `/api/tasks/${ids[0]}`;
  const stored = tasksOf(server.world).find(({ id }) => id === ids[0]);
  if (!stored) throw new Error("no task was made");
  const act = (api: typeof manager, action: string, fields: object = {}) =>
    action === "edit"
      ? api.send<TaskReply>("PATCH", path, fields)
      : api.post<TaskReply>(`${path}/action`, { action, ...fields });
  const upload = async (api: typeof manager, name = "стенд.png", data = PNG) =>
    api.post<{ id: string }>("/api/tasks/photo", { name, data: `data:image/png;base64,${data}` });
  const shown = async (api = manager, list = "/api/tasks"): Promise<TaskRecord | undefined> =>
    (await api.get<TaskListReply>(list)).body.tasks.find(({ id }) => id === ids[0]);
  const told = (login: string) =>
    noticesFor(server.world, server.account(login))
      .filter(({ entityId }) => entityId === `task:${ids[0]}`)
      .map(({ template }) => template);
  return { server, manager, photographer, stranger, path, stored, act, upload, shown, told };
}

const FIELDS = {
  take: {},
  submit: {},
  done: {},
  return: { comment: "Переделай" },
  cancel: {},
  reassign: { assignee_employee_id: TIMUR },
  comment: { comment: "Иду" },
  check: { index: 0, done: true },
  attach: { photo_ids: [] },
  edit: { title: "Иначе" },
  nudge: {},
};
const SHARED = "check attach comment";

/** What each may do; after the bar, what is accepted again and changes nothing. */
const POWERS: Record<TaskStatus, [photographer: string, manager: string]> = {
  new: [`take ${SHARED}`, `edit nudge reassign cancel ${SHARED}`],
  in_progress: [`submit ${SHARED} | take`, `edit nudge return reassign cancel ${SHARED}`],
  review: [`${SHARED} | take submit`, `done return reassign cancel ${SHARED}`],
  done: ["| take submit", ""],
  cancelled: ["", ""],
};

test.each(Object.entries(POWERS) as [TaskStatus, [string, string]][])(
  "a task in the status %s takes exactly what its people may do",
  async (status, powers) => {
    const { act, stored, shown, photographer, manager, stranger } = await startWithTask();
    const fresh = { ...stored, status };
    const reset = () => Object.assign(stored, fresh, { remindedAt: undefined });
    const people = [
      [photographer, "/api/my/tasks", powers[0]],
      [manager, "/api/tasks", powers[1]],
    ] as const;
    for (const [api, list, power] of people) {
      const [offered = "", repeated = ""] = power.split("|").map((part) => part.trim());
      const expected = offered.split(" ").filter((action) => action && action !== "nudge");
      reset();
      const { offlineActions = [] } = (await shown(api, list)) ?? {};
      expect([...offlineActions].sort()).toEqual([...expected, ...(expected.length ? ["upload"] : [])].sort());
      const accepted: string[] = [];
      for (const [action, fields] of Object.entries(FIELDS)) {
        reset();
        const { status: code } = await act(api, action, fields);
        if (code === 200) accepted.push(action);
        else expect([action, code]).toEqual([action, code === 403 && api === photographer ? 403 : 422]);
        if (repeated.includes(action)) expect(stored.status).toBe(status);
      }
      expect(accepted.sort()).toEqual(`${offered} ${repeated}`.split(" ").filter(Boolean).sort());
    }
    expect((await act(stranger, "comment", FIELDS.comment)).status).toBe(404);
  },
);

test("whoever only looks is offered nothing, and a photographer sees no list but their own", async () => {
  const { server, photographer, stranger, path, shown } = await startWithTask();
  expect((await shown(server.api("observer")))?.offlineActions).toEqual([]);
  expect((await shown(server.api("manager"), `/api/my/tasks?as=${ANNA}`))?.offlineActions).toEqual([]);
  expect((await photographer.get("/api/tasks")).status).toBe(403);
  expect((await stranger.get(`${path}/events`)).status).toBe(404);
  expect(await shown(server.api("regional2"))).toBeUndefined();
});

test("a task with a proof goes back and forth, and each side hears of it", async () => {
  const { act, upload, photographer, stranger, manager, shown, told, path, server } = await startWithTask({
    need_photo: true,
  });
  await act(photographer, "take");
  expect((await act(photographer, "submit")).status).toBe(422);
  const foreign = (await upload(stranger)).body.id;
  expect((await act(photographer, "submit", { photo_ids: [foreign] })).status).toBe(422);
  const { id } = (await upload(photographer)).body;
  const { task } = (await act(photographer, "submit", { photo_ids: [id] })).body;
  expect(task).toMatchObject({ status: "review", photos: [{ name: "стенд.png", mime: "image/png" }] });
  expect(told("manager")).toEqual(["task_submitted"]);

  const file = task.photos[0]?.url ?? "";
  const served = await server.connect("manager")(file);
  expect(served.headers.get("Content-Disposition")).toMatch(/^inline/);
  expect((await stranger.get(file)).status).toBe(404);

  expect((await act(manager, "return", { comment: " " })).status).toBe(422);
  await act(manager, "return", { comment: "Слишком темно" });
  expect(await shown(photographer, "/api/my/tasks")).toMatchObject({
    status: "in_progress",
    last_comment: "Слишком темно",
  });
  expect(told("photographer")).toEqual(["task_returned", "task_assigned"]);
  const { body } = await photographer.get<{ events: { kind: string }[] }>(`${path}/events`);
  expect(body.events.map(({ kind }) => kind)).toEqual(["created", "take", "submit", "return"]);
});

test.each([
  ["page.html", "<script>alert(1)</script>", 422],
  ["picture.svg", "<svg xmlns='http://www.w3.org/2000/svg'/>", 422],
  ["program.txt", "MZ\0\0", 422],
  ["list.csv", "a;b", 200],
  ["report.pdf", "%PDF-1.4\n", 200],
])("of an uploaded %s the content decides", async (name, text, status) => {
  const { upload, act, manager, server } = await startWithTask();
  const { status: answered, body } = await upload(manager, name, btoa(text));
  expect(answered).toBe(status);
  if (status !== 200) return;
  const { task } = (await act(manager, "attach", { photo_ids: [body.id] })).body;
  const served = await server.connect("manager")(task.photos[0]?.url ?? "");
  expect(served.headers.get("Content-Disposition")).toMatch(/^attachment/);
});

test("only what an edit could overwrite outdates a command, but every event shows in the record", async () => {
  const { act, upload, manager, photographer, shown } = await startWithTask();
  const { id } = (await upload(manager)).body;
  let last = await shown();
  const steps = [
    [manager, "comment", { comment: "Иду" }, true],
    [manager, "attach", { photo_ids: [id] }, true],
    [manager, "nudge", {}, true],
    [photographer, "check", { index: 0, done: true }, false],
    [manager, "edit", { descr: "Иначе" }, false],
    [manager, "edit", { descr: "Иначе", need_photo: false, due_time: "" }, true],
    [photographer, "take", {}, false],
  ] as const;
  for (const [api, action, fields, isSame] of steps) {
    await act(api, action, fields);
    const next = await shown();
    expect([action, next?.offlineBaseline === last?.offlineBaseline]).toEqual([action, isSame]);
    last = next;
  }
  const before = last?.updated_at;
  await act(manager, "comment", { comment: "Ещё" });
  expect((await shown())?.updated_at).not.toBe(before);
});

test("what a photographer did without a network outlives an edit, and what they have only added a step of the task, too", async () => {
  const { act, manager, photographer, stored } = await startWithTask();
  const known = baselineOf(stored);
  const outliving = () =>
    ["submit", "comment", "upload", "check", "edit", "cancel"].filter((action) =>
      outlivesEdits(stored, action, (baseline) => baseline === known),
    );
  await act(manager, "edit", { descr: "Иначе" });
  expect(outliving()).toEqual(["submit", "comment", "upload", "check"]);
  await act(manager, "edit", { checklist: ["Тень", "Свет"] });
  expect(outliving()).toEqual(["submit", "comment", "upload"]);
  await act(photographer, "take");
  expect(outliving()).toEqual(["comment", "upload"]);
});

test.each([
  ["manager", "owner", "edit", { due_date: "2026-08-12" }, { action: "edit", due_date: "2026-08-09" }],
  ["photographer", "manager", "return", { comment: "Темно" }, { action: "submit" }],
] as const)(
  "a comment that the %s made without a network outlives what the %s does, and what follows it is still refused",
  async (login, colleague, action, fields, next) => {
    const { server, act, photographer, stored } = await startWithTask();
    await act(photographer, "take");
    const profile = profileOf(server.world, server.account(login));
    const queued = {
      offlineProtocol: 2,
      expectedActorId: principalOf(profile),
      expectedEmployeeId: asText(actorOf(profile).employeeId),
      expectedCity: stored.city.code,
      expectedBaseline: baselineOf(stored),
    };
    await act(server.api(colleague), action, fields);
    const left = baselineOf(stored);
    const comment = { ...queued, clientKey: "task:comment", action: "comment", comment: "Спрошу" };
    expect((await act(server.api(login), "comment", comment)).status).toBe(200);
    const chained = { ...queued, ...next, clientKey: "task:next-one", previousClientKey: comment.clientKey };
    expect((await act(server.api(login), next.action, chained)).status).toBe(409);
    expect(baselineOf(stored)).toBe(left);
  },
);

test("a task that moves to a person of another city leaves the first one", async () => {
  const { server, act, stored, shown, photographer } = await startWithTask();
  await act(photographer, "take");
  const regional = server.api("regional");
  expect((await act(server.api("manager"), "reassign", { assignee_employee_id: "301" })).status).toBe(409);
  const { task } = (await act(regional, "reassign", { assignee_employee_id: "301" })).body;
  expect(task).toMatchObject({ city: "zarechye", status: "new", assignee: { id: "301" } });
  expect([await shown(), await shown(photographer, "/api/my/tasks")]).toEqual([undefined, undefined]);
  expect(stored.takenAt).toBeUndefined();
});

test("a reminder goes out once an hour", async () => {
  const { server, act, manager, told } = await startWithTask();
  const remind = async () => (await act(manager, "nudge")).body.throttled;
  expect([await remind(), await remind()]).toEqual([false, true]);
  server.switches.setClock(server.world.now() + HOUR);
  expect(await remind()).toBe(false);
  expect(told("photographer").filter((template) => template === "task_reminder")).toHaveLength(2);
});

test("a task is late by its own city's clock: after its time, or after the whole day", async () => {
  const { server, stored, shown, act, photographer, manager } = await startWithTask();
  const lateAt = async (moment: string, due_time: string) => {
    stored.due_time = due_time;
    server.switches.setClock(moment);
    return (await shown())?.overdue;
  };
  expect(await lateAt(`${TEST_DATE}T19:00:00+03:00`, "18:59")).toBe(true);
  expect(await lateAt(`${TEST_DATE}T19:00:00+03:00`, "19:00")).toBe(false);
  expect(await lateAt(`${TEST_DATE}T23:59:00+03:00`, "")).toBe(false);
  await act(photographer, "take");
  await act(photographer, "submit");
  // Its review may take as long as it likes; only what comes back is late.
  expect(await lateAt("2026-07-17T00:01:00+03:00", "")).toBe(false);
  await act(manager, "return", { comment: "Слишком темно" });
  expect((await shown())?.overdue).toBe(true);
});

const WEEKLY = { schedule_kind: "weekly", assignee_mode: "employee", assignee_employee_id: ANNA };
const MONTHLY = { schedule_kind: "monthly", assignee_mode: "city_lead", city_code: "severogorsk" };

// TEST_DATE is a Thursday.
test.each([
  ["today and on Mondays", { ...WEEKLY, schedule_days: [4, 1] }, ["2026-07-16", "2026-07-20", "2026-07-23"]],
  ["only later", { ...WEEKLY, schedule_days: [6] }, ["2026-07-18", "2026-07-25"]],
  ["on a month's last day", { ...MONTHLY, schedule_days: [31] }, ["2026-07-31"]],
  ["on the 16th and the last day", { ...MONTHLY, schedule_days: [31, 16] }, ["2026-07-16", "2026-07-31"]],
])("a rule that is due %s makes one task for each of these days", async (_when, schedule, dates) => {
  const { server, manager } = await startWithTask();
  const { rule } = (await manager.post<TaskRuleReply>("/api/tasks/recurring", { title: "Размен", ...schedule })).body;
  const made = async () => {
    const { tasks } = (await manager.get<TaskListReply>("/api/tasks")).body;
    return tasks.filter(({ recurring_id }) => recurring_id === rule.id);
  };
  expect((await made()).map(({ due_date }) => due_date)).toEqual(dates.filter((date) => date === TEST_DATE));
  for (const enabled of [false, true]) await manager.send("PATCH", `/api/tasks/recurring/${rule.id}`, { enabled });
  const last = dates.at(-1) ?? "";
  server.switches.setClock(`${last}T00:01:00+03:00`);
  expect((await made()).map(({ due_date }) => due_date)).toEqual(dates);
  // The city's leader is the one whom the director's board names.
  const name = schedule.assignee_mode === "employee" ? "Анна Ветрова" : "Ольга Громова";
  expect((await made())[0]?.assignee?.name).toBe(name);
});

test("a rule whose person has left makes no tasks and says so, and goes on once they are back", async () => {
  const { server, manager } = await startWithTask();
  const body = { title: "Размен", ...WEEKLY, schedule_days: [1, 2, 3, 4, 5, 6, 7] };
  const { rule } = (await manager.post<TaskRuleReply>("/api/tasks/recurring", body)).body;
  const city = server.world.cities.find(({ code }) => code === rule.city);
  const anna = city?.employees.find(({ id }) => id === ANNA);
  const made = () => tasksOf(server.world).filter(({ ruleId }) => ruleId === rule.id);
  const seen: unknown[] = [];
  for (const [day, [changed, fields]] of [
    [anna, { status: "fired" }] as const,
    [anna, { status: "active" }] as const,
    [city, { isArchived: true }] as const,
  ].entries()) {
    Object.assign(changed ?? {}, fields);
    server.switches.setClock(TEST_NOW + (day + 1) * 24 * HOUR);
    const { rules } = (await server.api("owner").get<TaskRulesReply>("/api/tasks/recurring")).body;
    seen.push([made().length, rules.find(({ id }) => id === rule.id)?.holder?.id]);
  }
  expect(seen).toEqual([
    [1, undefined],
    [2, ANNA],
    [2, undefined],
  ]);
  expect(made().every(({ employeeId }) => employeeId === ANNA)).toBe(true);
});

test("whoever is hired in a new city can be given tasks", async () => {
  const owner = startInProcess().api("owner");
  const city = { code: "novy_gorod", title: "Новый", timezone: "Europe/Moscow", country_code: "RU", team: [] };
  await owner.post("/api/cities", city);
  const card = { city: city.code, full_name: "Ада Новикова", status: "active" };
  const { employee } = (await owner.post<{ employee: RosterEmployee }>("/api/employees", card)).body;
  const { targets } = (await owner.get<TaskAssigneesReply>("/api/tasks/assignees")).body;
  const [target, ...others] = targets.filter((each) => each.city === city.code);
  expect([target, others]).toEqual([{ id: employee.id, name: card.full_name, city: city.code, role: "Фотограф" }, []]);
  const task = { title: "Стенд", due_date: TEST_DATE, assignee_employee_ids: [target?.id] };
  expect((await owner.post("/api/tasks", task)).status).toBe(200);
});

test("the seeded world shows every status, and two reads of it are equal", async () => {
  const server = startInProcess();
  const read = async () => (await server.api("manager").get<TaskListReply>("/api/tasks")).body;
  const { tasks, counts } = await read();
  expect(new Set(tasks.map(({ status }) => status)).size).toBe(5);
  const own = tasks.filter(({ assignee, status }) => assignee?.id === ANNA && status !== "done");
  expect(own).toHaveLength(4);
  expect(counts.attention).toBe(2);
  server.switches.setClock(TEST_NOW + 2 * HOUR);
  expect((await read()).tasks).toEqual(tasks);
});
