/*
 * Runs the task dialogs on a mounted manager's screen against the test server: editing, returning,
 * reassigning and recurring rules. A second user, the owner, writes straight to the server while a
 * dialog is open, which makes the manager's copy outdated. Results are then compared on three
 * sides: what the dialog says, what the manager's list shows and what the server holds. Since
 * writes are confirmed later, the helpers poll instead of checking once. Merging of checklists is
 * tested as a plain function, without a screen.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { TaskListReply, TaskRecord, TaskRulesReply } from "../../../contracts/tasks";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { tasksOf } from "../core";
import { mergedChecklist } from "./edit.entry";

/** Several writes of the outbox, each with a read after it. */
const SOON = 5000;

async function manage() {
  const mounted = await mountScreen("tasks", "manager");
  const tasks = tasksOf(mounted.host);
  const { server } = mounted;
  const owner = server.api("owner");
  // Reads the server's state as the owner, past the manager's own list. It answers with every task
  // of that title, so a duplicate would show.
  const now = async (title: string): Promise<TaskRecord[]> =>
    (await owner.get<TaskListReply>("/api/tasks")).body.tasks.filter((task) => task.title === title);
  // Reads the manager's list, which may lag behind the server, and throws on an absent title so
  // that a test stops there and not at a later, vaguer failure.
  const shown = (title: string): TaskRecord => {
    const task = tasks.list.sent?.find((each) => each.title === title);
    if (!task) throw new Error(`No task is called ${title}`);
    return task;
  };
  return { ...mounted, tasks, owner, now, shown };
}

const dialog = () => vi.waitUntil(() => document.querySelector<HTMLDialogElement>("dialog[open]"));

/**
 * The prefix keeps the search inside the open dialog, and polling covers a control that is painted
 * only after an earlier step.
 */
async function find<Found extends HTMLElement = HTMLElement>(selector: string): Promise<Found> {
  return vi.waitUntil(() => document.querySelector<Found>(`dialog[open] ${selector}`), SOON);
}

const submit = async () => (await find("[type=submit]")).click();
/**
 * The dialog is looked up again on each try, so a repaint between tries does no harm.
 */
const says = async (text: string) => vi.waitFor(async () => expect((await dialog()).textContent).toContain(text), SOON);

const isOver = () => vi.waitFor(() => expect(document.querySelector("dialog[open]")).toBeNull(), SOON);

const STAND = "Оформить стенд у фонтана";

test.each([
  ["that the list does not show yet", false],
  ["that the list already shows", true],
])("an edit that was overtaken by one %s is refused, keeps its input and then goes through", async (_, isShown) => {
  const { owner, now, shown, reload } = await manage();
  // Taken before the colleague's write, so the dialog starts from a version that is outdated by
  // the time it is submitted.
  const task = shown(STAND);
  globals.openTaskEditDialog(task);
  await owner.send("POST", `/api/tasks/${task.id}/action`, { action: "check", index: 0, done: true });
  // Decides whether the manager's list learns of the tick while the dialog is still open; the
  // outcome must be the same either way.
  if (isShown) await reload();
  await userEvent.fill(await find("#taskEditDescr"), "Моё описание");
  await userEvent.fill(await find(".tsk-cl li:last-child input"), "Другой пункт");
  await submit();
  // The first press has to end in a request to compare, and the next line proves that the typed
  // text survived it.
  await vi.waitFor(async () => expect((await dialog()).textContent).toMatch(/Сверь/), SOON);
  expect((await find<HTMLTextAreaElement>("#taskEditDescr")).value).toBe("Моё описание");
  await submit();
  await isOver();
  const [changed] = await now(STAND);
  // The count of 1 is the colleague's tick, which the second press must not wipe out although the
  // edit began without it.
  expect(changed).toMatchObject({ descr: "Моё описание", checklist_done: 1 });
  // The reworded item is stored as not done.
  expect(changed?.checklist.at(-1)).toEqual({ text: "Другой пункт", done: 0 });
});

test("while an edit waits for the network, another one is neither lost nor called saved", async () => {
  const { now, shown, setOnline, toasts } = await manage();
  globals.openTaskEditDialog(shown(STAND));
  setOnline(false);
  await userEvent.fill(await find("#taskEditDescr"), "Первое");
  await submit();
  // The first edit is held while offline and the dialog stays open, which is what lets a second
  // text be typed over it.
  await says("ожидает подтверждения сервера. Ввод сохранён.");
  await userEvent.fill(await find("#taskEditDescr"), "Второе");
  await submit();
  await says("Ожидает подтверждения предыдущего действия по задаче");
  // Two presses but one toast: the second edit was turned away, and must not be reported as saved.
  expect(toasts.filter((text) => text.startsWith("Правки сохранены"))).toHaveLength(1);
  setOnline(true);
  await says("Сервер подтвердил.");
  // After reconnecting, the server holds the first text while the field still shows the second,
  // which needs a press of its own.
  expect([(await now(STAND))[0]?.descr, (await find<HTMLTextAreaElement>("#taskEditDescr")).value]).toEqual([
    "Первое",
    "Второе",
  ]);
  await submit();
  await vi.waitFor(async () => expect((await now(STAND))[0]?.descr).toBe("Второе"), SOON);
});

test("an edited checklist keeps the ticks that were made meanwhile, and an untouched one is not sent", () => {
  const [a, b, c] = ["a", "b", "c"].map((text) => ({ text, done: 0 as const }));
  // Destructuring may yield undefined as far as the types know, and this check narrows all three.
  if (!a || !b || !c) throw new Error("Three items are needed");
  const ticked = { ...a, done: 1 as const };
  // The arguments are the edited list, the list the edit started from and the current one. Equal
  // first and second lists mean nothing was edited, so the starting list comes back without the
  // newer tick.
  expect(mergedChecklist([a, b], [a, b], [ticked, b])).toEqual([a, b]);
  // One tick goes to one item: the first «a» takes it, and the repeated «a» stays undone.
  expect(mergedChecklist([a, c, a], [a, b], [ticked, b])).toEqual([ticked, c, a]);
});

test("a task is returned only with a comment, which the photographer then reads", async () => {
  const { server, tasks, shown } = await manage();
  // If no task is in review, the fallback throws instead of letting the test go on without one.
  const task = tasks.list.sent?.find(({ status }) => status === "review") ?? shown("");
  globals.openTaskReturnDialog(task);
  await submit();
  await says("Комментарий обязателен — напиши, что переделать");
  // The empty comment is stopped in the dialog, before any write for this task leaves the page.
  expect(server.switches.requests({ method: "WRITE", path: `/api/tasks/${task.id}/action` })).toEqual([]);
  await userEvent.fill(await find("#taskReturnText"), "Переснять вход");
  await submit();
  await vi.waitFor(() =>
    expect(tasks.find(task.id)).toMatchObject({ status: "in_progress", last_comment: "Переснять вход" }),
  );
});

test("of several tasks the refused one is named, and only that one is sent again", async () => {
  const { server, owner, tasks, shown, now } = await manage();
  const chosen = [STAND, "Проверить кассу и размен", "Продлить пропуск на набережную"].map(shown);
  // Four ids go in but the dialog counts three, since «0» matches no task.
  globals.openTaskReassignDialog(["0", ...chosen.map(({ id }) => String(id))]);
  await says("Выбрано задач: 3.");
  // Makes only the first of the three outdated, so its reassignment is refused while the other two
  // succeed.
  await owner.send("PATCH", `/api/tasks/${chosen[0]?.id}`, { descr: "Правка коллеги" });
  (await find("[data-tsk-asg='103']")).click();
  await submit();
  await vi.waitFor(async () => expect((await find(".task-caption.tone-bad")).textContent).toContain(STAND), SOON);
  // Counting only paths that end in /action leaves out the owner's PATCH above.
  const sent = () =>
    server.switches.requests({ method: "WRITE" }).filter(({ path }) => path.endsWith("/action")).length;
  // The refused task stays with 101 and the others have moved to 103, so a partial failure undoes
  // nothing.
  await vi.waitFor(
    () => expect(chosen.map(({ id }) => tasks.find(id)?.assignee?.id)).toEqual(["101", "103", "103"]),
    SOON,
  );
  await submit();
  await isOver();
  // Three writes at the first press and one at the second; sending all of them again would make
  // six.
  expect(sent()).toBe(4);
  expect((await now(STAND))[0]?.assignee?.id).toBe("103");
});

test("of several tasks, one that a colleague has accepted meanwhile is told with the number that went through", async () => {
  const { owner, tasks, shown } = await manage();
  const accepted = tasks.list.sent?.find(({ status }) => status === "review") ?? shown("");
  globals.openTaskReassignDialog([accepted, shown(STAND)].map(({ id }) => String(id)));
  // Accepted after the dialog was opened and without a reload, so the manager's side can learn of
  // it only from the server's refusal.
  await owner.send("POST", `/api/tasks/${accepted.id}/action`, { action: "done" });
  (await find("[data-tsk-asg='103']")).click();
  await submit();
  await says("Передано 1 из 2. Не передано:");
  await says(`${accepted.title} · Задача уже принята`);
});

test.each([
  ["told, too", true],
  ["told with the others where nothing may wait on the device", false],
])("of several tasks, one that the list already shows as accepted is %s", async (_, mayWait) => {
  const { owner, tasks, shown, reload, toasts } = await manage();
  // Switches whether writes may wait on the device, which changes what can be reported at once.
  globalThis.TarkelOfflineAccess?.setEnabled(mayWait);
  const accepted = tasks.list.sent?.find(({ status }) => status === "review") ?? shown("");
  globals.openTaskReassignDialog([accepted, shown(STAND)].map(({ id }) => String(id)));
  await owner.send("POST", `/api/tasks/${accepted.id}/action`, { action: "done" });
  // Here the list already shows the acceptance before the press, unlike in the test above.
  await reload();
  (await find("[data-tsk-asg='103']")).click();
  await submit();
  const told = `Не передано: «${accepted.title}»: Задача уже принята`;
  // Where writes may wait, the toast names only the task that was left out. Otherwise the same
  // toast also says who received the other one.
  const said = mayWait ? told : `Задача передана: Марья Ёлкина. ${told}`;
  await vi.waitFor(() => expect(toasts).toContain(said), SOON);
});

/**
 * Searches the whole page and not just a dialog, and returns the control so that the caller can
 * read its data attributes.
 */
async function press(selector: string): Promise<HTMLElement> {
  const control = await vi.waitUntil(() => document.querySelector<HTMLElement>(selector));
  control.click();
  return control;
}

test("a rule for today's weekday makes one task, and its dialog closes once the server has it", async () => {
  const { owner, now, toasts, server } = await manage();
  await press("[data-tbx-mode=recurring]");
  await press("[data-tbx-rec-add]");
  // The presses that follow walk through the checks in their order: title, then days, then
  // assignee.
  await submit();
  await says("Напиши, что делать");
  await userEvent.fill(await find("#taskRecTitle"), "Протереть витрину");
  await submit();
  await says("Выбери дни расписания");
  // Clicked as 4 and then 1, while the stored rule is expected to hold 1, 4.
  for (const day of [4, 1]) (await find(`[data-tsk-rday='${day}']`)).click();
  await submit();
  await says("Выбери исполнителя");
  (await find("[data-tsk-rmode=city_lead]")).click();
  // One write loses its reply, so the page cannot tell that the server has handled it and has to
  // send again.
  const lost = server.switches.dropReply({ method: "WRITE", times: 1 });
  await submit();
  await submit();
  await vi.waitFor(async () => {
    // Each try pushes the queue, so the resend does not depend on the queue's own timing.
    await globalThis.TarkelPWA?.flushQueue();
    expect(document.querySelector("dialog[open]") === null).toBe(true);
  }, 5000);
  expect(toasts).toContain("Правило создано 🔁");
  expect(lost.hits).toBe(1);
  const { rules } = (await owner.get<TaskRulesReply>("/api/tasks/recurring")).body;
  // Matching against a list of one also checks the length: neither the double press nor the resend
  // may create a second rule.
  expect(rules.filter(({ title }) => title === "Протереть витрину")).toMatchObject([{ schedule_days: [1, 4] }]);
  expect(await now("Протереть витрину")).toHaveLength(1);
});

test("a rule that a colleague has changed meanwhile is saved at the second press", async () => {
  const { owner } = await manage();
  const rules = async () => (await owner.get<TaskRulesReply>("/api/tasks/recurring")).body.rules;
  await press("[data-tbx-mode=recurring]");
  // The id is read from the pressed button and is therefore a string, hence the conversion of
  // rule.id in the last check.
  const id = (await press("[data-tbx-rec-edit]")).dataset.tbxRecEdit;
  await userEvent.fill(await find("#taskRecTitle"), "Новое имя");
  // Switches the rule off while the manager's dialog still holds the earlier version.
  await owner.send("PATCH", `/api/tasks/recurring/${id}`, { enabled: false });
  await submit();
  await vi.waitFor(async () => expect((await find("[data-form-problem]")).textContent).not.toBe(""));
  await submit();
  await vi.waitFor(() => expect(document.querySelector("dialog[open]") === null).toBe(true));
  // Both changes must remain: the manager's new title and the colleague's switch, which the second
  // press must not turn back on.
  expect((await rules()).find((rule) => String(rule.id) === id)).toMatchObject({ title: "Новое имя", enabled: false });
});
