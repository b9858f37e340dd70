/*
 * Drives the dialog in a browser against an in-process server, and checks what the person sees as
 * well as what the server has stored. Most cases open the form through openForm, fill it with
 * fillIn and then wait for the status line of the drafts, since saving on the device and sending
 * both go on in the background. The server's switches drop, hold, delay or refuse replies to bring
 * about the awkward orders of events. One case calls taskCreateBody directly, without a screen.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { TaskListReply, TaskRecord } from "../../../contracts/tasks";
import { globals } from "../../../lib/globals";
import { type InProcessServer, TEST_DATE } from "../../../server/in-process";
import { type MountOptions, mountScreen } from "../../../tests/support/mount-screen";
import { type TaskDraft, taskCreateBody } from "./body";

const CREATE = { method: "POST", path: "/api/tasks" };

/**
 * Looked up on each call, so the helpers work with the dialog that is in the page now, also after
 * a second mount.
 */
const dialog = () => document.querySelector<HTMLDialogElement>("#taskDialog");
/**
 * Throws on a missing or unsuitable element, so a renamed field fails with its id in the message
 * and callers can use `value` without a check.
 */
const fieldOf = (id: string) => {
  const field = document.getElementById(id);
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) throw new Error(`No field ${id}`);
  return field;
};
/**
 * The status line of the drafts. It is the visible sign that a save or a restore has finished, so
 * the cases wait on it before going on.
 */
const said = () => document.querySelector("#taskDialog .task-drafts [role=status]")?.textContent;
/**
 * Takes the direct child span that is not the avatar. The city stands in a `small` and does not
 * get into the names.
 */
const pickedNames = () =>
  [...document.querySelectorAll("#taskAsgPicked li > span:not(.avatar)")].map(({ textContent }) => textContent);

/**
 * Waits until the element exists, as pickers and templates are drawn after loading. It then clicks
 * by script, without moving a pointer.
 */
async function press(selector: string): Promise<void> {
  (await vi.waitUntil(() => dialog()?.querySelector<HTMLElement>(selector))).click();
}

/**
 * Two steps: the block of drafts has to appear, and then its loading message has to give way to
 * another. Checking only the second could pass before anything is shown.
 */
async function draftsListed(): Promise<void> {
  await vi.waitFor(() => expect(dialog()?.querySelector<HTMLElement>(".task-drafts")?.hidden).toBe(false));
  await vi.waitFor(() => expect(said()).not.toBe("Загружаем черновики…"));
}

/**
 * Passing the `server` of an earlier mount gives a new screen over the same data, which serves as
 * a reload of the page.
 */
async function openForm({ login = "manager", ...options }: MountOptions & { login?: string } = {}) {
  const mounted = await mountScreen("tasks.create", login, options);
  globals.openTaskDialog();
  await draftsListed();
  return mounted;
}

/**
 * With `people` at 0 it changes just the title and the date and leaves earlier picks alone.
 */
async function fillIn(title: string, people = 1): Promise<void> {
  await userEvent.fill(fieldOf("taskTitle"), title);
  // Assigning the value fires no input event. The picks that follow save the draft, and the date
  // is stored along with them.
  fieldOf("taskDue").value = "2026-08-01";
  await press("[data-tsk-asg-search]");
  dialog()?.querySelector<HTMLElement>("[data-tsk-asg-search]")?.focus();
  // nth-child counts from 1, so with two people the first and the second button of the list are
  // pressed.
  for (let place = 1; place <= people; place++) await press(`[data-tsk-asg]:nth-child(${place})`);
}

/**
 * Asks the server itself, not the screen. A task for several people is stored as one record for
 * each, so the length of the result shows doubles.
 */
async function tasksNamed(server: InProcessServer, title: string): Promise<TaskRecord[]> {
  const { tasks } = (await server.api("manager").get<TaskListReply>("/api/tasks")).body;
  return tasks.filter((task) => task.title === title);
}

function pastePicture(): void {
  const clipboardData = new DataTransfer();
  const bytes = Uint8Array.from(atob("R0lGODdhAQABAIAAAP///////ywAAAAAAQABAAACAkQBADs="), (char) => char.charCodeAt(0));
  clipboardData.items.add(new File([bytes], "касса.gif", { type: "image/gif" }));
  // The event starts at a field and bubbles up to the dialog, where the file intake is bound.
  // Without `bubbles` it would not get there.
  fieldOf("taskNeedPhoto").dispatchEvent(
    new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
  );
}

test("a task for two people is made once for each, although the reply was lost", async () => {
  const { server, toasts, setOnline } = await openForm();
  const title = "<b>Проверить</b> кассу";
  // Blanks pass for text in the field but are trimmed in taskCreateBody, so the form refuses them
  // although two people and a date are given.
  await fillIn("   ", 2);
  await press("[type=submit]");
  expect(dialog()?.querySelector("[data-form-problem]")?.textContent).toBe("Напишите, что сделать");

  // The server carries out the first request but its answer is lost, so the device cannot know
  // that the tasks exist and has to send again.
  server.switches.dropReply({ ...CREATE, times: 1 });
  // No people are picked here: the two from the refused attempt must still be in the form.
  await fillIn(title, 0);
  await press("#taskNeedPhoto");
  await press("[data-tsk-cl-add]");
  await userEvent.keyboard("Сверить сумму");
  await press("[type=submit]");
  await vi.waitFor(() => expect(dialog()?.open).toBe(false));
  await vi.waitFor(() => expect(toasts).toEqual(["Сохранено на телефоне, ожидает отправки"]));
  await vi.waitFor(() => expect(server.switches.requests(CREATE)).toHaveLength(1));
  // Going offline and back online prompts the outbox to send again without waiting for its own
  // next attempt.
  setOnline(false);
  setOnline(true);
  await vi.waitFor(async () => expect((await globalThis.TarkelPWA?.queuedEntries())?.length).toBe(0), 20_000);
  const made = await tasksNamed(server, title);
  // Two people make two records. Had the repeated request been taken as a new task, there would be
  // four.
  expect(made).toHaveLength(2);
  expect(made[0]).toMatchObject({ need_photo: true, group_total: 2, checklist: [{ text: "Сверить сумму" }] });

  // A sent draft must be gone from the device, so the next form opens with an empty title.
  globals.openTaskDialog();
  await draftsListed();
  expect(fieldOf("taskTitle").value).toBe("");
});

test("the search for the next person begins empty; several of one search can be picked in a row", async () => {
  await openForm();
  const search = await vi.waitUntil(() => dialog()?.querySelector<HTMLInputElement>("[data-tsk-asg-search]"));
  await userEvent.fill(search, "северо");
  // Both are picked from one search. The text must survive each pick, or the second name would
  // have to be searched for again.
  for (const name of ["Анна", "Тимур"]) await userEvent.click(page.getByRole("button", { name }));
  expect([search.value, pickedNames().length]).toEqual(["северо", 2]);
  // Pressing the search field again starts a new search, so the old text goes.
  await userEvent.click(search);
  expect(search.value).toBe("");
  await userEvent.fill(search, "марья");
  // Enter picks the match and empties the field, which the result shows: no text, and three people
  // in place of two.
  await userEvent.keyboard("{Enter}");
  expect([search.value, pickedNames().length]).toEqual(["", 3]);
});

test("what was typed and pasted comes back after a reload, and the file arrives with the task", async () => {
  const { server } = await openForm();
  await fillIn("Заменить вывеску");
  pastePicture();
  // The second mount must not come before this message, or it could look for a draft that is not
  // stored yet.
  await vi.waitFor(() => expect(said()).toBe("Черновик и выбранные вложения сохранены на телефоне"));
  await vi.waitFor(() => expect(dialog()?.querySelectorAll("#taskAttachChips li")).toHaveLength(1));
  const people = pickedNames();

  // Same server, new screen: everything compared below can come only from what the device has
  // kept.
  const { toasts } = await openForm({ server });
  await vi.waitFor(() => expect(said()).toBe("Черновик восстановлен · вложений: 1"));
  expect([fieldOf("taskTitle").value, fieldOf("taskDue").value, pickedNames()]).toEqual([
    "Заменить вывеску",
    "2026-08-01",
    people,
  ]);
  await press("[type=submit]");
  await vi.waitFor(() => expect(toasts).toEqual(["Задача создана"]));
  // A GIF was pasted, but the stored photo is a JPEG: the picture is converted on its way to the
  // task.
  await vi.waitFor(async () =>
    expect(await tasksNamed(server, "Заменить вывеску")).toMatchObject([{ photos: [{ mime: "image/jpeg" }] }]),
  );
});

test("a task whose file the server refuses comes back into its form as it was, and is made once", async () => {
  const { server } = await openForm();
  await fillIn("Заменить вывеску", 2);
  const people = pickedNames();
  pastePicture();
  await vi.waitFor(() => expect(document.querySelectorAll("#taskAttachChips li")).toHaveLength(1));
  // Each attempt gets this refusal until off() is called, so the entry ends up among the refused
  // ones.
  const refusal = server.switches.refuse(CREATE, 422, { error: "Такой файл не принимается" });
  await press("[type=submit]");
  await vi.waitFor(() => expect(dialog()?.open).toBe(false));
  // The dialog closes once the task is queued, which may be before the request is made. Lifting
  // the refusal earlier could let the task through.
  await refusal.hit;
  refusal.off();
  await globals.openDeviceQueue();
  await page.getByRole("dialog").getByRole("button", { name: "Изменить" }).click();
  // An empty queue marks the end of openRefusedTask, which discards the entry after people and
  // files are back in the form.
  await vi.waitFor(async () => expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]));
  expect([fieldOf("taskTitle").value, fieldOf("taskDue").value, pickedNames()]).toEqual([
    "Заменить вывеску",
    "2026-08-01",
    people,
  ]);
  await press("[data-tsk-pending-att-del]");
  await vi.waitFor(() => expect(document.querySelectorAll("#taskAttachChips li")).toHaveLength(0));
  await press("[type=submit]");
  // Two records for two people: the refused attempt has left none behind.
  await vi.waitFor(async () => expect(await tasksNamed(server, "Заменить вывеску")).toHaveLength(2));
});

test("a draft that was left until its day has passed asks for another day", async () => {
  const { server } = await openForm();
  await userEvent.fill(fieldOf("taskTitle"), "Вынести вывеску");
  // Today is still a valid day, since parseDraft empties only a date that is earlier than today.
  await userEvent.fill(fieldOf("taskDue"), TEST_DATE);
  await vi.waitFor(() => expect(said()).toBe("Черновик и выбранные вложения сохранены на телефоне"));
  await press("#taskCancel");
  // Moves the browser's clock beyond the stored date. The server's clock is set to match on the
  // next line, so that both agree on what today is.
  vi.setSystemTime("2026-07-17T12:00+03:00");
  server.switches.setClock(Date.now());
  globals.openTaskDialog();
  await vi.waitFor(() => expect(said()).toBe("Черновик восстановлен · вложений: 0"));
  // Only the date is emptied; the title shows that the rest of the draft was restored.
  expect([fieldOf("taskTitle").value, fieldOf("taskDue").value]).toEqual(["Вынести вывеску", ""]);
});

test("a draft that was sent in another window makes no second task, but a changed one is a new task", async () => {
  const { server, host } = await openForm();
  await fillIn("Общий черновик");
  await vi.waitFor(() => expect(said()).toBe("Черновик и выбранные вложения сохранены на телефоне"));
  const device = globalThis.TarkelPWA;
  const [draft] = (await device?.listDeviceDrafts("tasks", host.city.code())) ?? [];
  if (!draft) throw new Error("No draft was kept");
  const sendAgain = async (title: string) => {
    // Writes the draft back under the clientKey it was sent with, which is the state another
    // window would leave behind. With the same title it must count as the same task.
    await device?.saveDeviceDraft("tasks", draft.city, { ...draft.fields, title }, draft.clientKey);
    globals.openTaskDialog();
    await vi.waitFor(() => expect(fieldOf("taskTitle").value).toBe(title));
    await press("[type=submit]");
  };
  // Both conditions are needed: the dialog closes as soon as the task is queued, while the empty
  // queue shows that the server has answered.
  const areSent = () =>
    vi.waitFor(async () => expect([dialog()?.open, (await device?.queuedEntries())?.length]).toEqual([false, 0]));

  await press("[type=submit]");
  await areSent();
  await sendAgain("Общий черновик");
  await areSent();
  await sendAgain("Уже другая");
  await areSent();
  // The first title was sent twice under one key and exists once. The changed title used that key
  // too, and still became a task of its own.
  expect([
    (await tasksNamed(server, "Общий черновик")).length,
    (await tasksNamed(server, "Уже другая")).length,
  ]).toEqual([1, 1]);
});

test("a form that is filled in for a purpose wins over the newest draft, which can still be chosen", async () => {
  const { host, toasts } = await openForm({ login: "admin" });
  await fillIn("Черновик");
  await vi.waitFor(() => expect(said()).toBe("Черновик и выбранные вложения сохранены на телефоне"));
  await press("#taskCancel");

  // "nobody" is in no list of targets, so preselect warns and picks no one. Of the two checklist
  // items the empty one is dropped.
  await globals.openTaskDialogWith({ descr: "Собес: Иван", assignee: { id: "nobody" }, checklist: ["", "Раз"] });
  await draftsListed();
  // The title is empty although a draft with a title is stored: what the caller passed in was not
  // overwritten by it.
  expect([fieldOf("taskTitle").value, fieldOf("taskDescr").value, pickedNames()]).toEqual(["", "Собес: Иван", []]);
  expect(toasts).toEqual(["Задачи можно поручать только админ-составу"]);

  const chooser = dialog()?.querySelector("select") as HTMLSelectElement;
  await vi.waitFor(() => expect([...chooser.options].map(({ text }) => text)).toContain("Черновик"));
  await userEvent.selectOptions(chooser, "Черновик");
  await vi.waitFor(() => expect(fieldOf("taskTitle").value).toBe("Черновик"));
  expect(pickedNames()).toHaveLength(1);

  // The form stays open while the city changes. Its draft then belongs to another city, and `read`
  // refuses before anything is sent.
  expect(await host.city.select(host.state.cities[1]?.code ?? "")).toBe(true);
  await press("[type=submit]");
  expect(dialog()?.textContent).toContain("Аккаунт или город изменился. Поля сохранены в форме");
});

test("a draft that is chosen while the present one is still being saved opens", async () => {
  await openForm();
  await fillIn("Первая");
  await vi.waitFor(() => expect(said()).toBe("Черновик и выбранные вложения сохранены на телефоне"));
  const chooser = dialog()?.querySelector("select") as HTMLSelectElement;
  await userEvent.selectOptions(chooser, "Новая задача");
  await vi.waitFor(() => expect(fieldOf("taskTitle").value).toBe(""));

  // Faster than the device can store what was typed.
  Object.assign(fieldOf("taskTitle"), { value: "Вторая" }).dispatchEvent(new Event("input", { bubbles: true }));
  // Lets just the pending microtask run, so the draft is chosen while the save of "Вторая" is
  // still under way.
  await Promise.resolve();
  chooser.value = [...chooser.options].find(({ text }) => text === "Первая")?.value ?? "";
  chooser.dispatchEvent(new Event("change", { bubbles: true }));
  await vi.waitFor(() => expect(fieldOf("taskTitle").value).toBe("Первая"));
  // Switching away must not cost the text that was being saved: it is offered as a draft of its
  // own.
  expect([...chooser.options].map(({ text }) => text)).toContain("Вторая");
});

test("a saved template fills the form, and leaves its date and people", async () => {
  const { server, toasts } = await openForm();
  await fillIn("Открыть киоск");
  const asked = { method: "POST", path: "/api/tasks/templates" };
  // Holds the answer back, so the second press falls within the time in which the first is still
  // being saved.
  const held = server.switches.hold(asked);
  await press("[data-tsk-tpl-save]");
  await vi.waitFor(() => expect(server.switches.requests(asked)).toHaveLength(1));
  // Until the server answers, a second press adds no second template.
  await press("[data-tsk-tpl-save]");
  held.off();
  await vi.waitFor(() => expect(toasts.at(-1)).toBe("Шаблон сохранён — теперь в один тап"));
  // Changes the title first. Otherwise the field would show the right text even if the template's
  // button did nothing.
  await userEvent.fill(fieldOf("taskTitle"), "Другое");
  const chips = () =>
    [...document.querySelectorAll<HTMLElement>("[data-tsk-tpl]")].filter(
      ({ textContent }) => textContent === "Открыть киоск",
    );
  // waitUntil returns the first truthy value, and an empty array is truthy. The length is
  // therefore tested before the list itself is handed over.
  const [chip] = await vi.waitUntil(() => chips().length > 0 && chips());
  chip?.click();
  // One request in all, so the second press sent nothing, neither during the hold nor after it.
  expect(server.switches.requests(asked)).toHaveLength(1);
  expect([fieldOf("taskTitle").value, fieldOf("taskDue").value, pickedNames().length]).toEqual([
    "Открыть киоск",
    "2026-08-01",
    1,
  ]);
});

test("what comes after a new task's form has opened moves none of its fields", async () => {
  const { server } = await mountScreen("tasks.create", "manager");
  // One second leaves time to measure the form before the people arrive and the drafts are
  // attached.
  server.switches.delay({ path: /assignees/ }, 1000);
  globals.openTaskDialog();
  await vi.waitUntil(() => dialog()?.open);
  const places = () =>
    ["taskTitle", "taskDue", "taskNeedPhoto"].map((id) => Math.round(fieldOf(id).getBoundingClientRect().top));
  // Positions are unsteady while the dialog is still opening. allSettled is used because
  // `finished` rejects for an animation that is cancelled.
  await Promise.allSettled(
    dialog()
      ?.getAnimations({ subtree: true })
      .map(({ finished }) => finished) ?? [],
  );
  const before = places();
  // Proves that the first measurement was taken before loading ended. Without this the two
  // measurements could both be late and agree for no reason.
  expect(said()).toBe("Загружаем черновики…");
  await draftsListed();
  // The templates must be present as well, so the comparison covers a form into which something
  // has really arrived.
  expect([places(), document.querySelectorAll("[data-tsk-tpl]").length > 0]).toEqual([before, true]);
});

test("a draft becomes a task only when it is whole and its people are where they were", () => {
  // The index becomes the id: person "0" is in city "b", "1" and "2" are in "a".
  const catalogue = ["b", "a", "a"].map((city, place) => ({ id: String(place), name: "", role: "", city }));
  const picks = (...people: object[]) => JSON.stringify(people);
  // One id is a number and the other a text, and both must match the catalogue. The blanks around
  // the title and the empty checklist item are there to be cleaned away.
  const sound: TaskDraft = {
    title: " Имя ",
    descr: "",
    due_date: "2026-08-01",
    due_time: "",
    priority: "normal",
    need_photo: "1",
    assignees: picks({ id: 0, city: "b" }, { id: "2", city: "a" }),
    checklist: '[" раз ",""]',
  };
  // The ids keep the order of picking and become texts. The cities are sorted, so "b" then "a"
  // gives ["a", "b"].
  expect(taskCreateBody(sound, catalogue)).toMatchObject({
    title: "Имя",
    need_photo: true,
    checklist: ["раз"],
    assignee_employee_ids: ["0", "2"],
    expectedCities: ["a", "b"],
  });
  const people = "Проверьте исполнителей и их города в текущем каталоге";
  // Each row spoils the sound draft. The first two spoil two fields at once and so fix the order
  // of the checks: title, then date, then people. The last has 21 blank items, which count towards
  // the limit of 20 because the length is tested before blanks are removed.
  for (const [change, refusal] of [
    [{ title: " ", due_date: "" }, "Напишите, что сделать"],
    [{ due_date: "", assignees: "[]" }, "Укажите срок"],
    [{ assignees: "[]" }, people],
    [{ assignees: "" }, people],
    [{ assignees: picks({ id: 0, city: "a" }) }, people],
    [{ assignees: picks(...Array(31).fill({ id: 0, city: "b" })) }, people],
    [{ checklist: JSON.stringify(Array(21).fill("")) }, "Максимум 20 пунктов чек-листа"],
  ] as const)
    expect(() => taskCreateBody({ ...sound, ...change }, catalogue)).toThrow(refusal);
});

test("a task that was given up does not run into the next one: typing begins anew, and it can still be chosen", async () => {
  await openForm();
  await userEvent.fill(fieldOf("taskTitle"), "Заменить батарейки");
  await userEvent.fill(fieldOf("taskDescr"), "На складе");
  await vi.waitFor(() => expect(said()).toContain("сохран"));
  document.querySelector<HTMLElement>("#taskDialog [data-dialog-dismiss]")?.click();
  await vi.waitFor(() => expect(dialog()?.open).toBe(false));
  globals.openTaskDialog();
  await vi.waitFor(() => expect(said()).toContain("Черновик восстановлен"));
  // Typed without a click, so it goes wherever the focus is after opening. It must replace the
  // restored title, not be added to it, and the old description must go too.
  await userEvent.keyboard("Протереть объективы");
  expect([fieldOf("taskTitle").value, fieldOf("taskDescr").value]).toEqual(["Протереть объективы", ""]);
  const offered = () =>
    [...document.querySelectorAll("#taskDialog .task-drafts option")].map((each) => each.textContent);
  // The earlier task is kept under its title and can be opened again from the list.
  await vi.waitFor(() => expect(offered()).toContain("Заменить батарейки"));
});

test("people who were chosen before a title was typed do not get the next task, and can be brought back", async () => {
  await openForm();
  const chooser = () => dialog()?.querySelector("select") as HTMLSelectElement;
  const offered = () => [...chooser().options].map(({ text }) => text);
  const close = () => press("#taskCancel");
  // What a press elsewhere has filled in is nobody's draft yet.
  await close();
  await globals.openTaskDialogWith({ descr: "Инвентарь: Штатив" });
  await draftsListed();
  await close();
  globals.openTaskDialog();
  await draftsListed();
  // The description passed in by openTaskDialogWith was not edited by anyone, so closing left no
  // draft and the list offers just a new task.
  expect([offered(), fieldOf("taskDescr").value]).toEqual([["Новая задача"], ""]);

  await press("[data-tsk-asg-search]");
  dialog()?.querySelector<HTMLElement>("[data-tsk-asg-search]")?.focus();
  await press("[data-tsk-asg]");
  // Picking a person is an edit, so a draft is kept even though it has no title yet.
  await vi.waitFor(() => expect(said()).toContain("сохранены"));
  const [chosen] = pickedNames();
  await close();
  globals.openTaskDialog();
  await draftsListed();
  // The untitled draft is listed under a general name but not filled in by itself, so its people
  // do not slip into another task.
  expect([offered(), pickedNames()]).toEqual([["Новая задача", "Незаконченная задача"], []]);
  await userEvent.selectOptions(chooser(), "Незаконченная задача");
  await vi.waitFor(() => expect(pickedNames()).toEqual([chosen]));
});

test("a template that is chosen over an old draft stays, whatever title the task gets", async () => {
  await openForm();
  await userEvent.fill(fieldOf("taskTitle"), "Заменить батарейки");
  await vi.waitFor(() => expect(said()).toContain("сохранены"));
  // Closed without sending, so the next opening restores this draft and the template is then
  // applied on top of it.
  document.querySelector<HTMLElement>("#taskDialog [data-dialog-dismiss]")?.click();
  await vi.waitFor(() => expect(dialog()?.open).toBe(false));
  globals.openTaskDialog();
  await vi.waitFor(() => expect(said()).toContain("Черновик восстановлен"));
  await press("[data-tsk-tpl]");
  const description = fieldOf("taskDescr").value;
  // A triple click selects the whole title, so the typing replaces it. This is the gesture that
  // would start a new task over a restored draft, and here it must leave the template's
  // description alone.
  await userEvent.tripleClick(fieldOf("taskTitle"));
  await userEvent.keyboard("Открыть киоск");
  expect([fieldOf("taskTitle").value, fieldOf("taskDescr").value]).toEqual(["Открыть киоск", description]);
  // Guards the comparison above, which would also hold if the template had filled in no
  // description.
  expect(description).not.toBe("");
});
