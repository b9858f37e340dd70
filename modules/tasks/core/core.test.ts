/*
 * Runs the tasks that a mounted screen shares against a test server, and checks what the server
 * stores, what still waits on the device and which toasts appear. `manage` mounts the screen as a
 * manager and loads the list; a test then takes a record from it, often lets a colleague change
 * the same task through `server.api("owner")`, and writes from the older copy. A queued write is
 * settled after its promise resolves, so such results are polled with `vi.waitFor`. The last test
 * only parses text and needs no server.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { TaskRecord } from "../../../contracts/tasks";
import { tasksOf as storedTasks } from "../../../server/tasks/records";
import { mountScreen } from "../../../tests/support/mount-screen";
import { tasksOf } from ".";
import { sourceAddress } from "./source-link";
import { pinTask, renewPin } from "./writes";

const EDIT = { method: "PATCH" };

/**
 * The list must have loaded before a test goes on, since `only` and `tasks.find` answer from what
 * was read.
 */
async function manage() {
  const mounted = await mountScreen("tasks.badge", "manager");
  const tasks = tasksOf(mounted.host);
  expect(await tasks.list.load()).toBe(true);
  // Reads `sent` anew at each call, so after a refresh it gives the newer record. These are the
  // server's records without the ticks that wait; `tasks.find` adds those.
  const only = (status: string): TaskRecord => {
    const task = tasks.list.sent?.find((each) => each.status === status && each.city === "severogorsk");
    if (!task) throw new Error(`No task is ${status}`);
    return task;
  };
  return { ...mounted, tasks, only };
}

/** The form as a dialog would send it, whole. */
function formOf({ title, descr, due_date, due_time, priority, need_photo, checklist }: TaskRecord) {
  return { title, descr, due_date, due_time, priority, need_photo, checklist };
}

test("of two managers' edits the later one is refused, and goes through when it is sent again", async () => {
  const { server, tasks, only } = await manage();
  const opened = pinTask(only("new"));
  const other = server.api("owner");
  // Goes to the server alone: this device's list is not read again, so its copy still has the old
  // `descr`.
  await other.send("PATCH", `/api/tasks/${opened.id}`, { descr: "Правка коллеги" });

  const form = { ...formOf(opened), title: "Моя правка" };
  // "queued" says only that the device holds the edit. The refusal comes later and shows in
  // `waitingOf`.
  expect(await tasks.writes.edit(opened, form)).toMatchObject({ kind: "queued" });
  await vi.waitFor(() => expect(tasks.waitingOf(opened.id)).toMatchObject([{ state: "refused", action: "edit" }]));
  // The test asks for no refresh here, so the colleague's text has to arrive by a read that the
  // refusal brings about.
  await vi.waitFor(() => expect(tasks.find(opened.id)?.descr).toBe("Правка коллеги"));

  const present = tasks.find(opened.id);
  if (!present) throw new Error("The task is gone");
  // `form` still carries the old `descr` copied from `opened`. Were all its fields written, the
  // colleague's text would be lost in the next check.
  expect(await tasks.writes.edit(renewPin(opened, present), form)).toMatchObject({ kind: "queued" });
  // The colleague's field was not touched in this form, and stays.
  await vi.waitFor(() => expect(tasks.find(opened.id)).toMatchObject({ title: "Моя правка", descr: "Правка коллеги" }));
  // The refused first try must be gone too, not only the second one that went through.
  await vi.waitFor(() => expect(tasks.waitingOf(opened.id)).toEqual([]));
});

test("a form that is saved as it was opened takes back nothing that a colleague has changed since", async () => {
  const { server, tasks, only } = await manage();
  const opened = pinTask(only("new"));
  await server.api("owner").send("PATCH", `/api/tasks/${opened.id}`, { descr: "Правка коллеги" });
  // All seven fields equal those of `opened`, so there is nothing of one's own to send, and the
  // answer is a conflict at once instead of a queued edit.
  expect(await tasks.writes.edit(opened, formOf(opened))).toMatchObject({ kind: "conflict" });
  await tasks.list.refresh();
  expect(tasks.find(opened.id)?.descr).toBe("Правка коллеги");
});

test("a task that two lists differ about takes each press", async () => {
  const { server, host, tasks, only } = await manage();
  const { id, assignee } = only("new");
  // Gives `own` an address to read: a manager without `portalAs` has no cabinet list.
  host.state.portalAs = String(assignee?.id);
  // Changed behind the screen's back: `list` was read before and keeps "new", while `own` is read
  // after it and gets "in_progress".
  const stored = storedTasks(server.world).find((task) => task.id === id);
  if (stored) stored.status = "in_progress";
  await tasks.own.load();
  // `find` looks through `list` before `own`, which is why it answers "new".
  expect([tasks.find(id)?.status, tasks.own.sent?.find((task) => task.id === id)?.status]).toEqual([
    "new",
    "in_progress",
  ]);
  // From here `performance.now` stands still, five seconds on. The second read and the press thus
  // fall at one moment, and a change of status noted by that read would be as recent as can be.
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now() + 5000);
  onTestFinished(() => clock.mockRestore());
  // A list reports a change only when its records differ from those painted last. The new title
  // makes `own` report again, so the statuses of both lists are compared once more, with that of
  // `list` winning both times.
  if (stored) stored.title = "Иначе";
  await tasks.own.load();
  // `press` checks for a status that has just changed only when the event is trusted. An event
  // made by a script is not, so a plain object stands in for the click.
  const event = { isTrusted: true, target: document.body } as unknown as MouseEvent;
  // A press that is not taken answers undefined, so a promise shows that the action was reached.
  expect(tasks.press(id, "", event)).toBeInstanceOf(Promise);
});

test("while an edit waits, the same one is no second write, and another is refused instead of lost", async () => {
  const { server, tasks, only, setOnline } = await manage();
  const opened = pinTask(only("new"));
  // Offline, the first edit cannot be confirmed, so the next two calls meet it while it waits.
  setOnline(false);
  const edit = (title: string) => tasks.writes.edit(opened, { ...formOf(opened), title });
  const first = await edit("Первая");
  // Equal as a whole, so a second entry with a key of its own would fail here.
  expect(await edit("Первая")).toEqual(first);
  expect(await edit("Вторая")).toMatchObject({
    kind: "refused",
    message: "Ожидает подтверждения предыдущего действия по задаче",
  });
  setOnline(true);
  await vi.waitFor(() => expect(tasks.find(opened.id)?.title).toBe("Первая"));
  // Matching an array also checks its length: exactly one PATCH may have left.
  expect(server.switches.requests(EDIT).map(({ body }) => body)).toMatchObject([{ title: "Первая" }]);
});

test("a tick outlives every read while it waits, and goes when it is refused", async () => {
  const { server, tasks, only, setOnline } = await manage();
  const { id } = only("new");
  // Asks `find`, which lays waiting ticks over the record, so the box is ticked before the server
  // knows of it.
  const isTicked = () => Boolean(tasks.find(id)?.checklist[0]?.done);
  setOnline(false);
  await tasks.toggleCheck(id, 0);
  await tasks.list.refresh();
  expect(isTicked()).toBe(true);
  setOnline(true);
  // `sent` has no waiting ticks, so a count of 1 proves that the server has the tick. The next
  // line then checks that the box did not lose it in the change from one to the other.
  await vi.waitFor(() => expect(tasks.list.sent?.find((task) => task.id === id)?.checklist_done).toBe(1));
  expect(isTicked()).toBe(true);

  // The device still holds the old checklist, with item 0 ticked. Its next toggle therefore
  // unticks, and shows that at once. After the refusal the box must be ticked again, as item 0 is
  // done in the old list and in the colleague's alike.
  const checklist = [{ text: "Пункт коллеги", done: 1 }];
  await server.api("owner").send("PATCH", `/api/tasks/${id}`, { checklist });
  await tasks.toggleCheck(id, 0);
  expect(isTicked()).toBe(false);
  await vi.waitFor(() => expect(tasks.waitingOf(id).at(-1)).toMatchObject({ state: "refused" }));
  expect(isTicked()).toBe(true);
});

test("a reminder made right behind one's own ticks reaches its person", async () => {
  const { server, tasks, only, toasts, setOnline } = await manage();
  const { id } = only("new");
  setOnline(false);
  await tasks.toggleCheck(id, 0);
  await tasks.toggleCheck(id, 1);
  await tasks.press(id, "nudge");
  setOnline(true);
  const answers = () => server.switches.requests({ path: `/api/tasks/${id}/action` }).map(({ status }) => status);
  // Both ticks and the reminder go to the same path, so three answers are due. A 409 in third
  // place would mean that one's own ticks had made the reminder out of date.
  await vi.waitFor(() => expect(answers()).toEqual([200, 200, 200]));
  expect(toasts).not.toContainEqual(expect.stringContaining("изменена"));
});

test("a task is deleted right behind one's own tick, but not over what a colleague writes while the question stands", async () => {
  const { server, tasks, only, toasts } = await manage();
  // Deletes a task while its own tick is still on the way: the tick's request is held until the
  // dialog is open, and `meanwhile` runs between the question and the click on OK.
  const remove = async (id: number, meanwhile: () => Promise<unknown> = async () => {}) => {
    const held = server.switches.hold({ path: `/api/tasks/${id}/action` });
    await tasks.toggleCheck(id, 0);
    await vi.waitFor(() => expect(tasks.waitingOf(id)).toHaveLength(1));
    // Not awaited yet: the promise settles only once the dialog is answered, which happens further
    // down.
    const removal = tasks.press(id, "delete");
    await vi.waitFor(() => expect(document.querySelector("#confirmDialog[open]")).not.toBeNull());
    held.off();
    await meanwhile();
    document.querySelector<HTMLElement>("#confirmOkBtn")?.click();
    await removal;
  };
  const stored = (id: number) => storedTasks(server.world).find((task) => task.id === id);
  const [first, second] = [only("new").id, only("in_progress").id];
  await remove(first);
  await vi.waitFor(() => expect(stored(first)).toBeUndefined());
  await remove(second, async () => {
    // One's own tick has to be settled first, so that the colleague's edit is the one change left
    // that can stop the deletion.
    await vi.waitFor(() => expect(tasks.waitingOf(second)).toEqual([]));
    await server.api("owner").send("PATCH", `/api/tasks/${second}`, { descr: "Ещё нужно" });
  });
  await vi.waitFor(() => expect(toasts).toContainEqual(expect.stringContaining("Запись изменена на сервере")));
  expect(stored(second)?.descr).toBe("Ещё нужно");
});

test("with offline access off a change goes directly; a reminder still waits for its receipt", async () => {
  const { tasks, only, toasts } = await manage();
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
  await tasks.list.load();
  const { id } = only("review");
  await tasks.press(id, "done");
  // Needs no polling: with offline access off the server has answered by the time `press`
  // resolves.
  expect([toasts.at(-1), tasks.find(id)?.status]).toEqual(["Задача принята ✅", "done"]);
  const task = only("new");
  for (const said of ["Напоминание отправлено 🔔", "Уже напоминали — можно раз в час"]) {
    await tasks.press(task.id, "nudge");
    await vi.waitFor(() => expect(toasts.at(-1)).toBe(said));
  }
});

test("with offline access off a tick does not land on the item that a colleague has put in its place", async () => {
  const { server, tasks, only, toasts } = await manage();
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
  const { id, checklist } = only("new");
  const ticked = () =>
    storedTasks(server.world)
      .find((task) => task.id === id)
      ?.checklist.map(({ done }) => done);
  // Moves the former item 0 to place 1, while the device still shows it at place 0.
  const moved = [{ text: "Пункт коллеги", done: 0 }, ...checklist];
  await server.api("owner").send("PATCH", `/api/tasks/${id}`, { checklist: moved });
  await tasks.toggleCheck(id, 0);
  // Index 0 now belongs to the colleague's item, so neither of the two may be ticked.
  expect([ticked()?.slice(0, 2), toasts.at(-1)]).toEqual([[0, 0], "Такого пункта в чек-листе нет"]);
  await tasks.list.refresh();
  // After the refresh the same item is found at index 1, and the tick lands: [0, 1].
  await tasks.toggleCheck(id, 1);
  expect(ticked()?.slice(0, 2)).toEqual([0, 1]);
});

test("of several files those that cannot be attached are told of last, and hold nothing back", async () => {
  const { tasks, only, toasts } = await manage();
  const { id } = only("new");
  // 20 × 1,048,576 + 1 bytes, one more than 20 MB.
  const big = new File([new Uint8Array(20 * 2 ** 20 + 1)], "видео.mp4");
  // The two bad files come first, so the good one is attached only if the loop goes on after a
  // failure.
  const files = [big, new File(["MZ"], "касса.exe"), new File(["1;2"], "список.csv")];
  expect(await tasks.files.tskAttachFilesToTask(id, files)).toBe(true);
  expect(toasts.at(-1)).toMatch(/20 МБ · «касса\.exe»: такой файл приложить нельзя/);
  await vi.waitFor(() => expect(tasks.list.sent?.find((task) => task.id === id)?.photos).toHaveLength(1));
});

test("when not even the uploaded files could be attached, that is told last", async () => {
  const { server, tasks, only, toasts } = await manage();
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
  const { id } = only("new");
  // Only the first upload fails. The second yields an id, so the attach action is sent, and is
  // then refused as well.
  server.switches.refuse({ method: "POST", path: "/api/tasks/photo", times: 1 }, 422, { error: "Файл повреждён" });
  server.switches.refuse({ method: "POST", path: `/api/tasks/${id}/action` }, 409, { error: "Задача уже закрыта" });
  const files = [new File(["1"], "смета.csv"), new File(["1;2"], "список.csv")];
  expect(await tasks.files.tskAttachFilesToTask(id, files)).toBe(false);
  // The whole list is compared: the refused action returns before the problem gathered for the
  // first file is told.
  expect(toasts).toEqual(["Задача уже закрыта"]);
});

test("files for a task that has left the list meanwhile do not vanish without a word", async () => {
  const { server, tasks, only, toasts } = await manage();
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
  const { id } = only("new");
  const upload = server.switches.hold({ method: "POST", path: "/api/tasks/photo" });
  const attached = tasks.files.tskAttachFilesToTask(id, [new File(["1"], "смета.csv")]);
  // By now the record is kept as `opened`, which the attach action falls back on when `find` no
  // longer knows the task.
  await upload.hit;
  await server.api("owner").send("DELETE", `/api/tasks/${id}`);
  await tasks.list.refresh();
  expect(tasks.find(id)).toBeUndefined();
  upload.off();
  // Exactly one toast with some visible text; its wording is left open.
  expect([await attached, toasts]).toEqual([false, [expect.stringMatching(/\S/)]]);
});

test("only an exact link to a chat message of this site is a task's source", () => {
  const link = (query: string, start = `${location.origin}/`) => `Текст\nИсточник: ${start}?${query}#chats`;
  const good = "chatRoom=r:1&chatMessage=7";
  expect(sourceAddress(`${link(good)} \n`)).toBe(`${location.origin}/?${good}#chats`);
  // Each text spoils the good link in some way, such as words behind it, a foreign parameter, a
  // room of 161 characters, a leading zero, or 9007199254740992, which is 2^53 and one above the
  // largest safe integer. `descr` stands in the compared pair so that a failure shows which text
  // it was.
  for (const descr of [
    `${link(good)} и ещё`,
    `Смотри Источник: ${location.origin}/?${good}#chats`,
    link(`${good}&chatPushActor=a`),
    link("chatRoom=r&chatRoom=r"),
    link("chatRoom=r/1&chatMessage=7"),
    link(`chatRoom=${"r".repeat(161)}&chatMessage=7`),
    link("chatRoom=r&chatMessage=012"),
    link("chatRoom=r&chatMessage=9007199254740992"),
    link(good, "https://example.com/"),
    link(good, `${location.origin}/g/`),
    link(good, `${location.protocol}//user@${location.host}/`),
    link(good).replace("#chats", "#tasks"),
  ])
    expect([descr, sourceAddress(descr)]).toEqual([descr, undefined]);
});
