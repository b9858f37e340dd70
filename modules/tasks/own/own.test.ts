/*
 * Drives the photographer's task sheet in a browser page against a server that runs in the same
 * process. `openSheet` mounts the screen, and handing it the server of an earlier mount stands for
 * a reload, because the records live on while the page starts anew. `writes` reduces the server's
 * request log to action names in their order, and the tests compare that list with what the cards
 * say. Network, device storage, replies and clock are bent through switches, which have to be set
 * before the press that they are meant to affect.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { OwnTasksReply } from "../../../contracts/tasks";
import type { RosterEmployee } from "../../../contracts/team";
import { globals } from "../../../lib/globals";
import { startInProcess } from "../../../server/in-process";
import { tasksOf } from "../../../server/tasks/records";
import { type MountOptions, mountScreen } from "../../../tests/support/mount-screen";
import { pressOnce } from "../../../tests/support/second-press";
import { fillDevice } from "../../offline/resources/resources.fixture";

/** Several writes of the outbox, each with a read after it. */
const SOON = 5000;

/**
 * Waits for the first card whose text contains the title. Tests hold on to the element through
 * many repaints, so they also rely on a card being patched in place and not replaced.
 */
const cardOf = (title: string) =>
  vi.waitUntil(() =>
    [...document.querySelectorAll<HTMLElement>("#myTasksDialog .tsk-card")].find((card) =>
      card.textContent?.includes(title),
    ),
  );

/**
 * Waits for the element to appear but not for what the press brings about; that is up to the
 * caller. It clicks without a pointer, so it does not notice whether something covers the button.
 */
async function press(card: HTMLElement, selector: string): Promise<void> {
  (await vi.waitUntil(() => card.querySelector<HTMLElement>(selector))).click();
}

/**
 * The options pass through to `mountScreen`; without a server in them, the result carries the one
 * that was mounted. The sheet is open, and its first read over, when this returns.
 */
async function openSheet(options: MountOptions = {}) {
  const mounted = await mountScreen("tasks.own", "photographer", options);
  await globals.openMyTasksDialog();
  const writes = () =>
    mounted.server.switches.requests({ method: "WRITE" }).flatMap(({ path, body }) => {
      // `Object` turns a missing body into an empty object, on which `Reflect.get` gives undefined
      // instead of throwing. A write without an action is called "upload", so a take followed by a
      // photo reads as "take", "upload".
      const action = Reflect.get(Object(body), "action");
      return path.startsWith("/api/tasks") ? [action ?? "upload"] : [];
    });
  return { ...mounted, writes };
}

/**
 * An empty canvas as a PNG file. Another width gives another picture, for tests that need two that
 * differ.
 */
async function picture(width = 40): Promise<File> {
  const canvas = Object.assign(document.createElement("canvas"), { width, height: 30 });
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  return new File([blob ?? ""], "стенд.PNG", { type: "image/png" });
}

async function pastePicture(dialog: HTMLElement, width?: number): Promise<void> {
  const clipboardData = new DataTransfer();
  clipboardData.items.add(await picture(width));
  // It has to bubble, since the listener may sit on an element further out, and to be cancelable,
  // so that whoever takes the picture can keep the browser from pasting it too.
  dialog.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
}

test("what is done without a network arrives once and in order, and a half-typed comment outlives it, its folded card and a reload", async () => {
  const { server, writes, setOnline } = await openSheet();
  const card = await cardOf("Оформить стенд");
  await press(card, "[data-tsk-toggle]");
  await press(card, "[data-tsk-act=take]");
  // The take must have reached the card before the network goes, so that what follows is the only
  // work done offline.
  await vi.waitFor(() => expect(card.textContent).toContain("В работе"), SOON);

  setOnline(false);
  await press(card, "[data-tsk-check-idx='0']");
  await press(card, "[data-tsk-check-idx='1']");
  const field = await vi.waitUntil(() => card.querySelector<HTMLInputElement>("[data-tsk-cbox]"));
  await userEvent.fill(field, "Готово");
  await userEvent.keyboard("{Enter}");
  // The emptied field shows that the first comment has been taken. Typing earlier would mix the
  // next text into it.
  await vi.waitFor(() => expect(field.value).toBe(""));
  await userEvent.fill(field, "И ещё");
  // Folded and unfolded again with half a comment in the field, which must survive that as well.
  await press(card, "[data-tsk-toggle]");
  await press(card, "[data-tsk-toggle]");
  await press(card, "[data-tsk-act=submit]");
  await vi.waitFor(() => expect(card.textContent).toContain("Сдана на проверку · ожидает подтверждения сервера"));

  setOnline(true);
  // Both parts must be there, the count first; the `s` flag lets the dot run across line breaks.
  await vi.waitFor(() => expect(card.textContent).toMatch(/2\/3.*На проверке/s), SOON);
  // The whole list is compared, so a repeated, lost or overtaking write fails here. "И ещё" was
  // never entered and therefore adds no second comment.
  expect(writes()).toEqual(["take", "check", "check", "comment", "submit"]);
  expect(card.querySelector<HTMLInputElement>("[data-tsk-cbox]")?.value).toBe("И ещё");

  // The same server under a new mount: the text can only come from what the device has kept.
  await openSheet({ server });
  const anew = await cardOf("Оформить стенд");
  await press(anew, "[data-tsk-toggle]");
  await vi.waitFor(() => expect(anew.querySelector<HTMLInputElement>("[data-tsk-cbox]")?.value).toBe("И ещё"));
});

test("an impatient second press on «Взял в работу» does not hand the task in", async () => {
  const { writes } = await openSheet();
  const card = await cardOf("Оформить стенд");
  await press(card, "[data-tsk-toggle]");
  // A press through the browser's own input, as a person makes it, and not the bare click of
  // `press`.
  await userEvent.click(await vi.waitUntil(() => card.querySelector("[data-tsk-act=take]")));
  // The button that hands the task in appears once the take has gone through, and a second press
  // would land on it.
  const handIn = await vi.waitUntil(() => card.querySelector("[data-tsk-act=submit]"), SOON);
  // A busy machine presses late.
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now());
  await pressOnce(handIn);
  // The refusal must also be visible: the button plays the animation with this id.
  expect(handIn.getAnimations().map(({ id }) => id)).toContain("not-taken");
  // Here `performance.now()` already gives the frozen time, so a clock that stood at 5000 moves to
  // exactly 6001, however long the machine took.
  clock.mockReturnValue(performance.now() + 1001);
  await userEvent.click(handIn);
  // A single "submit" proves that the refused press sent nothing.
  await vi.waitFor(() => expect(writes()).toEqual(["take", "submit"]), SOON);
});

test("a photographer who has moved to another city goes on with the tasks that they had", async () => {
  // Started here and not by `openSheet`, because the move has to be finished before the
  // photographer's screen is mounted.
  const server = startInProcess();
  const admin = server.api("admin");
  const { employees } = (await admin.get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk")).body;
  const mover = employees.find(({ id }) => id === server.account("photographer").employeeId);
  // The whole record goes back with nothing but the city changed. The status is checked at once,
  // as a refused move would let the rest pass without testing anything.
  expect((await admin.post("/api/employees", { ...mover, city: "primorsk" })).status).toBe(200);
  await openSheet({ server });
  const task = await cardOf("Оформить стенд");
  await press(task, "[data-tsk-toggle]");
  await press(task, "[data-tsk-act=take]");
  // Looked up once and then watched, which works only as long as the server changes this very
  // record and does not put another in its place.
  const stored = tasksOf(server.world).find(({ id }) => String(id) === task.dataset.tskId);
  await vi.waitFor(() => expect(stored?.status).toBe("in_progress"), SOON);
});

test("a task that asks for a photo is not handed in without one, and a pasted one is added once", async () => {
  const { server, writes } = await openSheet();
  const card = await cardOf("Снять витрину");
  await press(card, "[data-tsk-toggle]");
  await press(card, "[data-tsk-act=submit]");
  const dialog = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>("#taskSubmitDialog[open]"));
  await press(dialog, "#taskSubmitBtn");
  expect(dialog.textContent).toContain("Приложи хотя бы одно фото");
  // The form refuses before anything is sent, so the log is still empty.
  expect(writes()).toEqual([]);

  await pastePicture(dialog);
  // Exactly one picture: a paste that two listeners took would show two.
  await vi.waitFor(() => expect(dialog.querySelectorAll("#taskShots img")).toHaveLength(1));
  await press(dialog, "#taskSubmitBtn");
  await vi.waitFor(() => expect(card.textContent).toContain("На проверке"), SOON);
  // The dialog has closed, and the photo went ahead of the submit that refers to it.
  expect([dialog.open, writes()]).toEqual([false, ["upload", "submit"]]);
  await vi.waitFor(() => expect(card.querySelectorAll(".task-pictures img").length).toBeGreaterThan(0));
  // Checks two things at once: there was one upload, and the file that was pasted as PNG arrived
  // under a .jpg name.
  expect(server.switches.requests({ path: "/api/tasks/photo" })).toMatchObject([{ body: { name: "стенд.jpg" } }]);
});

/**
 * The part of a stored row that the cases below look at. Rows without a body exist too, hence the
 * optional field.
 */
interface StoredRow {
  id: string;
  body?: { file?: Blob; clientKey: string };
}

// Each case says which rows still fit. In the last one the set counts photos by key: the first key
// makes its size 1 and fits, even when it is written again, while a second key makes it 2 and is
// turned away. Rows without a file always fit there.
test.each([
  ["anything", () => false],
  ["a photo", ({ body }: StoredRow) => !body?.file],
  ["a second photo", ({ body }: StoredRow, files: Set<unknown>) => !body?.file || files.add(body.clientKey).size < 2],
])("on a phone without room for %s a task is handed in with its photos all the same", async (_, hasRoom) => {
  const { server, writes } = await openSheet();
  const card = await cardOf("Снять витрину");
  await press(card, "[data-tsk-toggle]");
  // Made anew for each case, so that keys counted in one do not use up the room of another.
  const files = new Set();
  // Filled only after the sheet is open and the card unfolded, so that the first read is not
  // disturbed.
  fillDevice((row) => hasRoom(row, files));
  // Some read or draft has met the full device before.
  await globalThis.TarkelPWA?.snapshotRow("draft", {}).catch(() => undefined);
  await press(card, "[data-tsk-check-idx='1']");
  // Ticking must work on the full device as well, and it has to be through before the task is
  // handed in.
  await vi.waitFor(() => expect(card.textContent).toContain("2/2"), SOON);
  await press(card, "[data-tsk-act=submit]");
  const dialog = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>("#taskSubmitDialog[open]"));
  // Widths of 40 and 80 make two different pictures. Each must be visible before the next is
  // pasted, or the count would not tell them apart.
  for (const count of [1, 2]) {
    await pastePicture(dialog, 40 * count);
    await vi.waitFor(() => expect(dialog.querySelectorAll("#taskShots img")).toHaveLength(count));
  }
  await press(dialog, "#taskSubmitBtn");
  await vi.waitFor(() => expect(card.textContent).toContain("На проверке"), SOON);
  // Both photos come before the submit, in all three cases, whether they could be stored or not.
  expect(writes()).toEqual(["check", "upload", "upload", "submit"]);
  // The log shows what was sent; this shows that the task really ended up with both files.
  expect(tasksOf(server.world).find(({ id }) => String(id) === card.dataset.tskId)?.files).toHaveLength(2);
});

test("on a full phone, whoever leaves while their photos are on the way is asked before any is lost", async () => {
  const { server } = await openSheet();
  const card = await cardOf("Снять витрину");
  await press(card, "[data-tsk-toggle]");
  // No row fits any more, so the photo exists only in the open dialog.
  fillDevice(() => false);
  await globalThis.TarkelPWA?.snapshotRow("draft", {}).catch(() => undefined);
  await press(card, "[data-tsk-act=submit]");
  const dialog = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>("#taskSubmitDialog[open]"));
  const shots = () => dialog.querySelectorAll("#taskShots img").length;
  await pastePicture(dialog);
  await vi.waitFor(() => expect(shots()).toBe(1));
  // The upload is held and set to be refused before the button is pressed, so the person leaves
  // while it is still on its way.
  const upload = server.switches.hold({ path: "/api/tasks/photo" });
  server.switches.refuse({ path: "/api/tasks/photo" });
  await press(dialog, "#taskSubmitBtn");
  await upload.hit;
  // A random value is sure to differ from the present one, and only a changed hash raises the
  // event.
  location.hash = crypto.randomUUID();
  // The event comes later than the assignment, so a listener added right after it does not miss
  // it.
  await new Promise((heard) => addEventListener("hashchange", heard, { once: true }));
  upload.off();
  await vi.waitUntil(() => document.querySelector("#confirmDialog[open]"));
  // The question is open, yet nothing has been given up: the dialog still stands and holds its
  // photo.
  expect([dialog.open, shots()]).toEqual([true, 1]);
});

test("on a full phone, too, what waits for a task goes before it is handed in", async () => {
  const { server, writes, setOnline } = await openSheet();
  const card = await cardOf("Оформить стенд");
  await press(card, "[data-tsk-toggle]");
  await press(card, "[data-tsk-act=take]");
  await vi.waitFor(() => expect(card.textContent).toContain("В работе"), SOON);
  // From here the comment can only wait in the outbox, which the card then says.
  setOnline(false);
  await userEvent.fill(await vi.waitUntil(() => card.querySelector("[data-tsk-cbox]")), "Ключ на вахте");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(card.textContent).toContain("ожидает подтверждения сервера"), SOON);
  // Only the row named "draft" is turned away, so the write two steps on fails while the waiting
  // comment remains stored.
  fillDevice(({ id }) => id !== "draft");
  // Set before the network returns, so that the very first answer is already slow and the submit
  // is pressed early.
  server.switches.delay({ path: "/api/me" }, 500);
  setOnline(true);
  await globalThis.TarkelPWA?.snapshotRow("draft", {}).catch(() => undefined);
  await press(card, "[data-tsk-act=submit]");
  await vi.waitFor(() => expect(card.textContent).toContain("На проверке"), SOON);
  // The order is compared only after the queue has run empty; until then a late write could still
  // be missing.
  await vi.waitFor(async () => expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]), SOON);
  expect(writes()).toEqual(["take", "comment", "submit"]);
});

test("a photo that was handed in without a network arrives although the manager has edited the task meanwhile", async () => {
  const { server, writes, setOnline } = await openSheet();
  const card = await cardOf("Снять витрину");
  await press(card, "[data-tsk-toggle]");
  setOnline(false);
  await press(card, "[data-tsk-act=submit]");
  const dialog = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>("#taskSubmitDialog[open]"));
  await pastePicture(dialog);
  await vi.waitFor(() => expect(dialog.querySelectorAll("#taskShots img")).toHaveLength(1));
  await press(dialog, "#taskSubmitBtn");
  // The dialog closes without a network, so the photo and the submit have been taken over by the
  // device.
  await vi.waitFor(() => expect(dialog.open).toBe(false));
  // The edit goes straight to the server while the page is still offline, so what waits there was
  // made from an older state of the task.
  await server.api("manager").send("PATCH", `/api/tasks/${card.dataset.tskId}`, { descr: "И вид сбоку" });
  setOnline(true);
  // The card must show both the photographer's step and the manager's new description; neither may
  // undo the other.
  await vi.waitFor(() => expect(card.textContent).toMatch(/На проверке.*И вид сбоку/s), SOON);
  // An edit carries no action and would be called "upload" too, so only the end of the list is
  // compared.
  expect(writes().slice(-2)).toEqual(["upload", "submit"]);
});

test("photos and a comment that were not handed in yet come back after a reload, and go once they are handed in", async () => {
  // Called without a server it begins from nothing; called with one it plays the reload and walks
  // the same way to the dialog.
  async function openProof(server?: MountOptions["server"]) {
    const mounted = await openSheet({ server });
    const card = await cardOf("Снять витрину");
    await press(card, "[data-tsk-toggle]");
    await press(card, "[data-tsk-act=submit]");
    const dialog = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>("#taskSubmitDialog[open]"));
    const comment = await vi.waitUntil(() => dialog.querySelector<HTMLTextAreaElement>("#taskSubmitComment"));
    return { ...mounted, dialog, comment, shots: () => dialog.querySelectorAll("#taskShots img").length };
  }
  const first = await openProof();
  await pastePicture(first.dialog);
  await userEvent.fill(first.comment, "Стекло протёр");
  // Given no files, the call only reads. It asks the store directly, since the dialog would show
  // its photo whether or not it was kept.
  const stored = async () => (await (await globals.offlineResources())?.taskDraftFiles(proofKey()))?.length;
  const proofKey = () => `task-proof:${document.querySelector<HTMLElement>(".tsk-card.is-open")?.dataset.tskId}`;
  // The reload has to wait for this: storing runs behind the paste, and a mount right away could
  // come too early.
  await vi.waitFor(async () => expect(await stored()).toBe(1), SOON);

  const second = await openProof(first.server);
  await vi.waitFor(() => expect([second.shots(), second.comment.value]).toEqual([1, "Стекло протёр"]), SOON);
  await press(second.dialog, "#taskSubmitBtn");
  await vi.waitFor(() => expect(second.dialog.open).toBe(false), SOON);
  // Handing in must also clear the device's copy, or the old photo would turn up in the next
  // attempt.
  await vi.waitFor(async () => expect(await stored()).toBe(0), SOON);
});

test("a task that is opened from its chat leads whoever has to do it to the card where they take it, and nobody else", async () => {
  const { server } = await openSheet();
  // Otherwise `dialog[open]` below could match the sheet instead of the linked task.
  document.querySelector<HTMLDialogElement>("#myTasksDialog")?.close();
  const { tasks } = (await server.api("photographer").get<OwnTasksReply>("/api/my/tasks")).body;
  // Fails the test at once if the prepared data holds no new task.
  const task = tasks.find(({ status }) => status === "new") ?? expect.unreachable();
  const work = () => document.querySelector<HTMLElement>("dialog[open] [data-linked-work]");
  // The same task under another assignee: the title shows, but there is no button.
  await globals.openLinkedTask({ ...task, assignee: { id: "103", name: "Марья Ёлкина" } });
  expect([document.querySelector("dialog[open] .title")?.textContent, work()]).toEqual([task.title, null]);
  // Opened over the earlier one, which has to close first, or `work` might look into the wrong
  // dialog.
  await globals.openLinkedTask(task);
  work()?.click();
  await press(await cardOf(task.title), "[data-tsk-act=take]");
  // The record is searched for again on each try, so a replaced one is found as well.
  await expect
    .poll(() => tasksOf(server.world).find(({ id }) => id === task.id)?.status, { timeout: SOON })
    .toBe("in_progress");
});
