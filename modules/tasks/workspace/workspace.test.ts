/*
 * Checks the manager's task screen in a real browser against a server that runs in the same
 * process, and the pure queue and schedule functions without any screen. The screen tests mostly
 * mount through open(), act by clicks and keys, and then compare what is shown with what the
 * server holds. Faults, delays and refusals come from server.switches, and a change by a colleague
 * is made through an API of its own, behind the screen's back. Much of the screen repaints after a
 * reply, hence the waiting and the elements that are looked up anew.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { TaskListReply, TaskRecord } from "../../../contracts/tasks";
import { globals } from "../../../lib/globals";
import { startInProcess } from "../../../server/in-process";
import { tasksOf as storedTasks } from "../../../server/tasks/records";
import { mountScreen } from "../../../tests/support/mount-screen";
import { tasksOf } from "../core";
import { parseTask } from "../core/parse";
import { needsAttention } from "../core/rules";
import { countsOf, dueLabel, inScope, loadsOf, rowsOf, sectionsOf } from "./queue";
import { scheduleHtml } from "./schedule";

/**
 * Handed to the pure functions as their today, and the default due date of task(), so that a
 * record without a date of its own is due today.
 */
const TODAY = "2026-07-16";
/** A timeline is a read of its own. */
const SOON = 5000;

/**
 * Goes through parseTask, so that a test names just the fields it is about and still gets a whole
 * record. A due_date of "" replaces the default and means no date.
 */
function task(fields: Partial<TaskRecord>): TaskRecord {
  return parseTask({ id: 1, title: "Задача", city: "a", due_date: TODAY, ...fields });
}

/**
 * Searches the page and any open dialog, and takes the first match in document order. Pass a
 * single selector: after a comma, the second part would lose its prefix and match anywhere. It
 * throws on no match, which lets vi.waitFor try again and names the selector on failure.
 */
function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const found = document.querySelector<Found>(`#tasksPage ${selector}, dialog[open] ${selector}`);
  if (!found) throw new Error(`Nothing matches ${selector}`);
  return found;
}

/**
 * Runs of white space become one space, but the texts of neighbouring elements join with nothing
 * between them.
 */
const textOf = (selector: string) => find(selector).textContent?.replace(/\s+/g, " ").trim();
const titles = () => [...document.querySelectorAll("#tasksPage .board-title")].map(({ textContent }) => textContent);

/**
 * Chooses the queue of all tasks, so that no row is missing because of the queue the screen starts
 * with. The api belongs to the owner whatever the login. one() looks its row up on each call by a
 * part of the text, and so stays usable after a repaint.
 */
async function open(login = "manager") {
  const mounted = await mountScreen("tasks", login);
  const api = mounted.server.api("owner");
  find("[data-tbx-queue=all]").click();
  const one = (title: string) => {
    const row = [...document.querySelectorAll<HTMLElement>("#tasksPage .board-open")].find(({ textContent }) =>
      textContent?.includes(title),
    );
    if (!row) throw new Error(`No row is called ${title}`);
    return row;
  };
  return { ...mounted, api, one };
}

test("a group counts those who finished long ago, and a list that the server has cut says so", async () => {
  const server = startInProcess();
  const tasks = storedTasks(server.world);
  const [seeded] = tasks;
  if (!seeded) throw new Error("no task is seeded");
  const open = { ...seeded, title: "Медкнижка", groupKey: "books", status: "new" as const };
  // Two open members and one done at moment 0 make the expected 1/3. Were the old one left out of
  // the count, it would read 0/2.
  tasks.push({ ...open, id: 901 }, { ...open, id: 902 }, { ...open, id: 903, status: "done", changedAt: 0 });
  await mountScreen("tasks", "manager", { server });
  find("[data-tbx-queue=all]").click();
  expect(textOf('[data-key="g:books"] .task-progress')).toBe("1/3");
  find('[data-tbx-select="g:books"]').click();
  expect(textOf(".task-share")).toContain("1/3 исполнителей завершили");
  expect(textOf(".board-foot")).not.toContain("Не показано");

  // Five hundred more open tasks take the list past what the server sends at once. Without a
  // groupKey they stay out of the books group. The screen is then mounted again on the same
  // server.
  for (let id = 1000; id < 1500; id++) tasks.push({ ...open, id, groupKey: "" });
  await mountScreen("tasks", "manager", { server });
  expect(textOf(".board-foot")).toMatch(/Не показано открытых: \d/);
});

test("a start on this screen shows the menu how many tasks need attention, too", async () => {
  const { host } = await open();
  await host.load("tasks.badge");
  // Worked out from the list the screen holds, so the seeded tasks may change without breaking the
  // test. The check for more than zero keeps an empty list from passing.
  const count = tasksOf(host).list.sent?.filter(needsAttention).length;
  expect(count).toBeGreaterThan(0);
  expect(document.getElementById("tasksNavBadge")?.textContent).toBe(String(count));
});

test("whoever goes to another section while the tasks are read for the menu still gets their count", async () => {
  const server = startInProcess();
  // The pattern ends at /api/tasks, so other task paths are not held. The order below matters: the
  // read must have reached the server before the route changes, and is let go after that.
  const held = server.switches.hold({ path: /^\/api\/tasks$/ });
  const { host } = await mountScreen("posts", "manager", { server });
  await host.load("tasks.badge");
  const reading = tasksOf(host).list.refresh();
  await held.hit;
  globals.state.route = "shifts";
  held.off();
  expect(await reading).toBe(true);
  await expect.poll(() => Number(document.getElementById("tasksNavBadge")?.textContent)).toBeGreaterThan(0);
});

test("sections go by the most pressing member, and rows by date and time", () => {
  const group = { group_key: "k", group_total: 2 };
  // What decides is the overdue flag and not the date: task 1 is a day late without the flag and
  // lands in soon. Task 7 waits for review and takes the finished 6 along as g:k. Task 8 is
  // cancelled, so its flag does not count. Task 10 is a group of one and goes by its own number.
  // Within a section a time comes before none, as with 4 and 3, and a missing date comes last, as
  // with 9 and 2.
  const all = [
    task({ id: 1, due_date: "2026-07-15" }),
    task({ id: 2, due_date: "" }),
    task({ id: 3 }),
    task({ id: 4, due_time: "10:00" }),
    task({ id: 5, overdue: true, due_date: "2026-07-14" }),
    task({ id: 6, status: "done", ...group }),
    task({ id: 7, status: "review", ...group }),
    task({ id: 8, status: "cancelled", overdue: true }),
    task({ id: 9, due_date: "2026-07-24" }),
    task({ id: 10, group_key: "alone", group_total: 1 }),
  ];
  const sections = sectionsOf(rowsOf(all, all), TODAY).map(({ code, rows }) => [code, ...rows.map(({ key }) => key)]);
  expect(sections).toEqual([
    ["review", "g:k"],
    ["overdue", "5"],
    ["today", "4", "3", "10"],
    ["soon", "1"],
    ["later", "9", "2"],
    ["closed", "8"],
  ]);
  // Ten tasks less the done 6 and the cancelled 8 leave eight active ones. Overdue is 1 because
  // task 8 is closed in spite of its flag.
  expect(countsOf(all, TODAY)).toEqual({ all: 10, active: 8, my_day: 4, attention: 2, overdue: 1, review: 1 });
  // The finished member is in no active queue, and still counts for the group's progress.
  const queued = all.filter(({ status }) => status === "review");
  expect(rowsOf(queued, all)[0]?.tasks.map(({ id }) => id)).toEqual([6, 7]);
});

test("the search also knows people and cities; whoever needs a look leads the team", () => {
  const people = ["Яна", "Анна", "Борис"].map((name, id) => ({ id: String(id), name }));
  const all = [
    task({ id: 1, assignee: people[0], author_name: "Ольга" }),
    task({ id: 2, assignee: people[1], city: "b" }),
    task({ id: 3, assignee: people[2], overdue: true }),
    task({ id: 4 }),
  ];
  // The city's title comes from the lookup passed in, so a search for it finds tasks that carry
  // just the code b. The cases also cover case, outer spaces, a blank search that hides nothing,
  // and a city that narrows down a matching text.
  const found = (q: string, city = "") =>
    inScope(all, { q, city }, (code) => (code === "b" ? "Аксай" : "Заречье")).map(({ id }) => id);
  expect([found(" ольга"), found("АКСАЙ"), found("  "), found("задача", "b")]).toEqual([[1], [2], [1, 2, 3, 4], [2]]);
  // The person with the overdue task, p:2, comes first. The unassigned work stands as a row of its
  // own, p:none, and the numbers of the people do not set the order.
  expect(loadsOf(all, TODAY).map(({ key }) => key)).toEqual(["p:2", "p:1", "p:none", "p:0"]);
});

test("due labels and schedules", () => {
  // An overdue label drops the time, so 10:00 is not in it. A done task shows its plain date even
  // with the flag set, and the year appears once it differs from that of TODAY.
  const due = (fields: Partial<TaskRecord>) => dueLabel(task(fields), TODAY).text;
  expect([
    due({ due_date: "" }),
    due({ due_date: "2026-07-14", due_time: "10:00", overdue: true }),
    due({ due_time: "19:00" }),
    due({ due_date: "2026-01-05", status: "done", overdue: true }),
    due({ due_date: "2027-05-01" }),
  ]).toEqual(["Без срока", "Просрочено · 14 июл", "Сегодня · 19:00", "5 янв", "1 мая 2027 г."]);

  // Strips the tags, as the phrase is built from separate spans. The days are given out of order
  // on purpose, to check the sorting too.
  const schedule = (kind: "weekly" | "monthly", ...schedule_days: number[]) =>
    scheduleHtml({ schedule_kind: kind, schedule_days }).markup.replace(/<[^>]+>/g, "");
  expect([
    schedule("weekly"),
    schedule("weekly", 3, 1),
    schedule("weekly", 1, 2, 3, 4, 5, 6, 7),
    schedule("monthly", 31),
    schedule("monthly", 31, 15, 1),
  ]).toEqual([
    "Расписание не задано",
    "Каждый пн, ср",
    "Каждый день",
    "в последний день месяца",
    "1-го, 15-го числа и в последний день месяца",
  ]);
});

test("an open task follows its assignee under a half-typed comment, and the comment goes into its timeline", async () => {
  const { server, reload, one } = await open();
  one("Снять витрину").click();
  await vi.waitFor(() => expect(textOf(".timeline")).toContain("Взята в работу"), SOON);
  // Typed but not sent: the draft must outlive the reload that brings in the assignee's comment.
  await userEvent.fill(find("[data-tbx-comment]"), "Свет луч");
  const { tasks } = (await server.api("photographer").get<TaskListReply>("/api/my/tasks")).body;
  const id = tasks.find(({ title }) => title.startsWith("Снять витрину"))?.id;
  // The assignee writes straight to the server, so the open screen learns of it through reload().
  const own = server.api("photographer");
  await own.send("POST", `/api/tasks/${id}/action`, { action: "comment", comment: "Готовлю фото" });
  await reload();
  await vi.waitFor(() => expect(textOf(".timeline")).toContain("Готовлю фото"), SOON);
  const field = find<HTMLInputElement>("[data-tbx-comment]");
  // The field is looked up again after the repaint. Its text and its focus are checked together,
  // since a field that was built anew could keep the one and lose the other.
  expect([field.value, document.activeElement === field]).toEqual(["Свет луч", true]);

  // Another task has a field of its own, and the text waits for the return.
  one("Заказать фотобумагу").click();
  expect(find<HTMLInputElement>("[data-tbx-comment]").value).toBe("");
  one("Снять витрину").click();
  expect(find<HTMLInputElement>("[data-tbx-comment]").value).toBe("Свет луч");
  await userEvent.fill(find("[data-tbx-comment]"), "Свет лучше");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(textOf(".inspector")).toContain("Свет лучше"));
  // Waits until no entry is marked as local any more. After that the text must occur exactly once:
  // two would mean that the local entry stayed beside the server's.
  await vi.waitFor(() => expect(document.querySelector("#tasksPage .timeline .is-local")).toBeNull());
  expect([
    textOf(".inspector")?.match(/Свет лучше/g)?.length,
    find<HTMLInputElement>("[data-tbx-comment]").value,
  ]).toEqual([1, ""]);
});

test("a comment that was refused stays in sight when the next one is sent", async () => {
  const { server, one } = await open();
  // Refuses one write to a path ending in action. The first comment meets it, and the second goes
  // through.
  server.switches.refuse({ method: "WRITE", path: /action$/, times: 1 }, 422);
  one("Снять витрину").click();
  // Reduces the device's queue to status and text. Without TarkelPWA it counts as empty, and then
  // the comparison with the failed entry fails.
  const queue = async () =>
    ((await globalThis.TarkelPWA?.queuedEntries()) ?? []).map(({ status, body }) => [status, body.comment]);
  // Both rounds expect the same queue: the first comment stays there as failed, and the second
  // must neither remove it nor remain beside it. The field is emptied each time, after the refusal
  // as well.
  for (const text of ["Возьми лампу", "И штатив"]) {
    await userEvent.fill(find("[data-tbx-comment]"), text);
    await userEvent.keyboard("{Enter}");
    await expect.poll(queue, { timeout: SOON }).toEqual([["failed", "Возьми лампу"]]);
    await vi.waitFor(() => expect(find<HTMLInputElement>("[data-tbx-comment]").value).toBe(""));
  }
  await vi.waitFor(() => expect(textOf(".timeline")).toContain("И штатив"), SOON);
  expect(await queue()).toEqual([["failed", "Возьми лампу"]]);
  await vi.waitFor(() => expect(textOf("#tbxPending")).toContain("Возьми лампу"));
});

test("a timeline that cannot be read says so, and is read again on demand", async () => {
  const { server, one } = await open();
  // Has no number of times, so every read of events is refused until fault.off().
  const fault = server.switches.refuse({ path: /events$/ });
  one("Заказать фотобумагу").click();
  await vi.waitFor(() => expect(find(".task-failure").getAttribute("role")).toBe("alert"));
  // A failed read must not pass for a timeline without events.
  expect(textOf(".inspector")).not.toContain("Событий пока нет");
  fault.off();
  find("[data-tbx-events]").click();
  await vi.waitFor(() => expect(textOf(".timeline")).toContain("Поручена"), SOON);
});

test("ticked tasks keep their ticks under a search, and all get the new date", async () => {
  const { toasts, one, api } = await open();
  const chosen = ["Заказать фотобумагу", "Продлить пропуск", "Сдать старые рамки"];
  // The rows are looked up one by one, because a tick may repaint the board before the next.
  for (const title of chosen) one(title).closest(".board-row")?.querySelector<HTMLElement>(".tick input")?.click();
  await userEvent.fill(find("[data-tbx-search]"), "фотобумагу");
  // One row is left in sight while three stay chosen. The text reads 33 because the count 3 and
  // the words «3 новых» stand in neighbouring elements.
  expect([titles().length, textOf(".bulk-sum")]).toEqual([1, "Выбрано: 33 новых"]);
  find("[data-tbx-bulk-action=due]").click();
  find<HTMLInputElement>("[name=due_date]").value = "2026-08-20";
  find("[type=submit]").click();
  await vi.waitFor(() => expect(toasts).toContain("Срок изменён у 3 задач"));
  // Asks the server, as the toast alone would not prove that the two tasks hidden by the search
  // were changed.
  const { tasks } = (await api.get<TaskListReply>("/api/tasks?city=severogorsk")).body;
  expect(tasks.filter(({ due_date }) => due_date === "2026-08-20")).toHaveLength(3);
  expect(document.querySelector("#tasksPage .bulk-bar")).toBeNull();
});

test("of several tasks that get a new date, one whose date a colleague has just set is named before it is replaced", async () => {
  const { toasts, one, api } = await open();
  const chosen = ["Оформить стенд", "Заказать фотобумагу"];
  for (const title of chosen) one(title).closest(".board-row")?.querySelector<HTMLElement>(".tick input")?.click();
  find("[data-tbx-bulk-action=due]").click();
  // Gives the server's present records in the order of chosen, so the first is always the stand.
  const dues = async () => {
    const { tasks } = (await api.get<TaskListReply>("/api/tasks?city=severogorsk")).body;
    return chosen.map((title) => tasks.find((each) => each.title.startsWith(title)));
  };
  const [stand] = await dues();
  expect(stand?.due_time).toBe("22:00");
  // Changes the date behind the screen's back: the form was opened while the task still had its
  // former date.
  await api.send("PATCH", `/api/tasks/${stand?.id}`, { due_date: "2026-08-01" });
  find<HTMLInputElement>("[name=due_date]").value = "2026-08-20";
  find("[type=submit]").click();
  await vi.waitFor(
    () => expect(textOf("#taskBulkDueForm")).toContain("«Оформить стенд у фонтана» — 1 авг · 22:00"),
    SOON,
  );
  // The first submit moved just the task nobody else had touched. The colleague's date of 1 August
  // still stands, and the form waits for a second submit.
  expect((await dues()).map((task) => task?.due_date)).toEqual(["2026-08-01", "2026-08-20"]);
  find("[type=submit]").click();
  await vi.waitFor(() => expect(toasts).toContain("Срок изменён у 1 задачи"), SOON);
  // The second submit replaces the date and leaves the time of 22:00 alone. Its toast speaks of
  // one task, since the other was done before.
  expect((await dues())[0]).toMatchObject({ due_date: "2026-08-20", due_time: "22:00" });
});

test("«Выбрать видимые» takes no task that has come in unseen", async () => {
  const { server, reload } = await open();
  const known = titles();
  // While the pointer rests on this button, the reload below must not bring a new row into the
  // list. Otherwise the click would take a task the person has not seen.
  await userEvent.hover(find("[data-tbx-select-visible]"));
  const all = storedTasks(server.world);
  const fresh = all.find(({ status }) => status === "new");
  if (!fresh) throw new Error("no task is new");
  all.push({ ...fresh, id: 9000, title: "Невиданная" });
  await reload();
  expect(titles()).toEqual(known);
  find("[data-tbx-select-visible]").click();
  const chosen = textOf(".bulk-bar b");
  // Once the pointer has moved elsewhere the new row may come in. It must arrive without a tick,
  // and the number of chosen tasks must stay what it was.
  await userEvent.hover(document.querySelector("#tasksPage [data-tbx-refresh]") ?? document.body);
  await expect.poll(titles).toContain("Невиданная");
  expect([find<HTMLInputElement>("[data-tick='9000']").checked, textOf(".bulk-bar b")]).toEqual([false, chosen]);
});

test("whoever passes ticked tasks on by keyboard goes on in their list", async () => {
  const { one, toasts } = await open();
  for (const title of ["Заказать фотобумагу", "Продлить пропуск"])
    one(title).closest(".board-row")?.querySelector<HTMLElement>(".tick input")?.click();
  find("[data-tbx-bulk-action=reassign]").focus();
  await userEvent.keyboard("{Enter}");
  // Both waits are needed before the choice: the search field gets the focus, and the person with
  // number 101 has to be in the list by then.
  await vi.waitUntil(() => document.activeElement?.matches("[data-tsk-asg-search]"));
  await vi.waitUntil(() => document.querySelector("dialog[open] [data-tsk-asg='101']"));
  find("[data-tsk-asg='101']").click();
  await userEvent.click(find("#taskReasgSubmit"));
  await vi.waitFor(() => expect(document.querySelector("dialog[open], #tasksPage .bulk-bar")).toBeNull(), SOON);
  await vi.waitFor(() => expect(toasts).toEqual(["Передано задач: 2 · Анна Ветрова"]), SOON);
  // Enter is pressed once more after the dialog has gone. Had the focus come back to something
  // that opens a dialog, one would be open now.
  await userEvent.keyboard("{Enter}");
  expect(document.querySelector("dialog[open]")).toBeNull();
  expect(document.activeElement?.closest("#tasksPage .board")).not.toBeNull();
});

test("a run of reminders passes over what is handed in, and is told when it waits and when the server has it", async () => {
  const { toasts, one } = await open();
  // Three are ticked and two reminders reported, because one of these tasks is already handed in.
  for (const title of ["Заказать фотобумагу", "Продлить пропуск", "Показать новую точку"])
    one(title).closest(".board-row")?.querySelector<HTMLElement>(".tick input")?.click();
  find("[data-tbx-bulk-action=nudge]").click();
  await vi.waitFor(() => expect(toasts).toContain("Напоминания обработаны: 2"));
  // Compares the whole list, so a second toast about the same run would fail here. The empty queue
  // shows that nothing is left to send.
  expect(toasts).toEqual(["Напоминания обработаны: 2"]);
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("a run of reminders that the device's storage has stopped can be begun again", async () => {
  const { toasts, one } = await open();
  function remind(): void {
    one("Продлить пропуск").closest(".board-row")?.querySelector<HTMLElement>(".tick input")?.click();
    find("[data-tbx-bulk-action=nudge]").click();
  }
  // Makes every getAll of IndexedDB throw, as when the browser's storage breaks down. The spy sits
  // on the prototype and so has to be taken off again before the second run.
  const broken = vi.spyOn(IDBObjectStore.prototype, "getAll").mockImplementation(() => {
    throw new DOMException("Internal error", "UnknownError");
  });
  remind();
  await vi.waitFor(() => expect(toasts.join()).toContain("Локальное хранилище недоступно"));
  broken.mockRestore();
  // The bar must be gone first: a click on a tick that is still set would remove it, and the
  // second run would have nothing to remind of.
  await vi.waitFor(() => expect(document.querySelector("#tasksPage .bulk-bar")).toBeNull());
  remind();
  await vi.waitFor(() => expect(toasts).toContain("Напоминания обработаны: 1"));
});

test("counters that are not known yet say nothing", async () => {
  const server = startInProcess();
  // The pattern has no end, so it holds the recurring rules as well as the tasks. With settled set
  // to false the mount does not wait for reads that cannot finish yet.
  const held = server.switches.hold({ path: /^\/api\/tasks/ });
  await mountScreen("tasks", "manager", { server, settled: false });
  await held.hit;
  find("[data-tbx-queue=all]").click();
  expect([textOf("[data-tbx-queue=all]"), textOf(".board-foot [role=status]")]).toEqual(["Все", ""]);
  find("[data-tbx-mode=recurring]").click();
  expect(textOf(".board-foot [role=status]")).toBe("");
  held.off();
  await vi.waitFor(() => expect(textOf(".board-foot [role=status]")).toBe("2 регулярных правила"));
});

test("a task that only the queue hides is not called missing", async () => {
  const { server } = await open();
  const { tasks } = (await server.api("manager").get<TaskListReply>("/api/tasks")).body;
  // Dated after today and in no need of attention, so that «Мой день» leaves it out while the
  // search still finds it.
  const later = tasks.find((one) => one.due_date > TODAY && !needsAttention(one));
  await userEvent.fill(find("[data-tbx-search]"), later?.title ?? "");
  find("[data-tbx-queue=my_day]").click();
  await expect.poll(() => textOf(".empty strong")).toBe("В «Моём дне» задач нет");
  // The way out offered by the empty board changes the queue and keeps the search, which is why
  // exactly this one title is left.
  find(".empty [data-tbx-queue=all]").click();
  expect(titles()).toEqual([later?.title]);
  await userEvent.fill(find("[data-tbx-search]"), "нет такой");
  await expect.poll(() => textOf(".empty strong")).toBe("Задач не найдено");
});

test("a count is that of its queue, and a jump shows the task whatever hid it", async () => {
  const { server, host, one } = await open();
  find("[data-tbx-queue=attention]").click();
  expect(textOf("[data-tbx-queue=attention] small")).toBe(
    String(document.querySelectorAll("#tasksPage .board-row").length),
  );
  const { tasks } = (await server.api("manager").get<TaskListReply>("/api/tasks")).body;
  const wanted = tasks.find(({ title }) => title.startsWith("Продлить пропуск"));
  // The attention queue is still chosen here. The jump has to bring the task into sight all the
  // same, and answers false for a number that no task has.
  expect(await host.reveal("tasks", { kind: "task", id: wanted?.id })).toBe(true);
  expect(one("Продлить пропуск").closest(".board-row")?.className).toMatch(/is-open.*is-revealed/);
  expect(await host.reveal("tasks", { kind: "task", id: 99_999 })).toBe(false);
});

test("a rule's switch moves once the server has confirmed it", async () => {
  const { api } = await open();
  find("[data-tbx-mode=recurring]").click();
  await vi.waitFor(() => expect(titles()).toHaveLength(2));
  const box = find<HTMLInputElement>("[data-tbx-rec-toggle]");
  box.click();
  // Read straight after the click with no wait between: the box still shows the confirmed state.
  // It is looked up again for the next check, since the answer repaints it.
  expect(box.checked).toBe(true);
  await vi.waitFor(() => expect(find<HTMLInputElement>("[data-tbx-rec-toggle]").checked).toBe(false));
  const { rules } = (await api.get<{ rules: { enabled: boolean }[] }>("/api/tasks/recurring")).body;
  expect(rules.map(({ enabled }) => enabled)).toEqual([false, true]);
});

test("what waits for a rule does not hold back the task of the same number", async () => {
  const { server, toasts, setOnline, host } = await open();
  find("[data-tbx-mode=recurring]").click();
  await vi.waitFor(() => expect(titles()).toHaveLength(2));
  const box = find<HTMLInputElement>("[data-tbx-rec-toggle]");
  // The rule's number is used for a task as well, so that a queue which went by the number alone
  // would mix the two up.
  const id = box.dataset.tbxRecToggle ?? "";
  setOnline(false);
  box.click();
  // The toast tells that the rule's change is waiting. The reminder is pressed after that, which
  // settles the order in which the two paths are expected below.
  await vi.waitFor(() => expect(toasts).toHaveLength(1));
  await tasksOf(host).press(id, "nudge");
  setOnline(true);
  const sent = () => server.switches.requests({ method: "WRITE" }).map(({ path }) => path);
  await vi.waitFor(() => expect(sent()).toEqual([`/api/tasks/recurring/${id}`, `/api/tasks/${id}/action`]), SOON);
  await vi.waitFor(() => expect(toasts.at(-1)).toMatch(/синхронизирована|Синхронизировано/), SOON);
});

test("an observer reads and is offered no change", async () => {
  const { one } = await open("observer");
  one("Сдать старые рамки").click();
  await vi.waitFor(() => expect(textOf(".timeline")).toContain("Поручена"), SOON);
  // Checked after the timeline has come, so the open task is really on show. The checklist stays
  // readable, with its boxes disabled.
  expect(
    document.querySelectorAll("#tasksPage :is([data-tbx-action], [data-tick], [data-tbx-comment], [data-tbx-create])"),
  ).toHaveLength(0);
  expect(find<HTMLInputElement>("[data-tbx-check]").disabled).toBe(true);
});
