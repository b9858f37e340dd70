/*
 * Checks the way of an edit from a field to the server's row, with the failures that can meet it:
 * held replies, conflicts, refusals, a lost network, full storage and a second window. A test
 * types into the mounted editor, disturbs the server, the outbox or the device's storage, and then
 * compares the screen with what savedRow reads back. Opening the editor again with the same server
 * plays a reload, so what survives there comes from the device. The status line is awaited before
 * rows are read, because saving goes on after the field is left.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { durableKeys, readDurable, writeDurable } from "../../lib/durable-storage";
import { PLAN_PATH } from "../../server/day-plan/plan.fixture";
import {
  COMMANDS,
  fieldOf,
  find,
  isOpen,
  mountEditor,
  openEditor,
  press,
  QUEUED,
  SAVED,
  saysStatus,
  shows,
  textOf,
  typeAndLeave,
  waitingEntries,
} from "./editor.fixture";

/**
 * Carries no sign of a conflict, so the editor treats it as a plain refusal and offers no choice
 * between two texts.
 */
const REFUSAL = { ok: false, error: "Такой точки в городе нет" };

// Set before each test because one of them shrinks the window to 1366 × 700.
beforeEach(() => page.viewport(1440, 900));

it("saves three rows typed while the first is on its way, without a conflict and without moving the caret", async () => {
  const { server, first, second, third, savedRow, sent, toasts } = await openEditor();
  // While this reply is held the first command stays pending, so the values typed next have to
  // wait as drafts.
  const held = server.switches.holdReply(COMMANDS);
  await typeAndLeave(fieldOf(first.id, "minimumTarget"), "7000");
  await held.hit;
  await userEvent.fill(fieldOf(first.id, "minimumTarget"), "7100");
  // Enter goes to the same field one row down: 7200 lands in the second row and 730 in the third.
  await userEvent.keyboard("{Enter}7200{Enter}730{ArrowLeft}");
  // A check changes the server's side in the meantime, and the edits must still go through without
  // a conflict.
  server.switches.deliverCheck({ employee: "101", amount: 500 });
  held.off();

  await saysStatus(SAVED);
  // After 730 and one ArrowLeft the caret stands at 2. A render that replaced the field or its
  // value would lose the focus or this position.
  expect([document.activeElement, fieldOf(third.id, "minimumTarget").selectionStart]).toEqual([
    fieldOf(third.id, "minimumTarget"),
    2,
  ]);
  const rows = await Promise.all([first, second, third].map(savedRow));
  // Minor units again: 7100 gives 710_000, and the 7000 sent first has been overtaken by the later
  // text.
  expect(rows.map(({ targets }) => targets.minimumMinor)).toEqual([710_000, 720_000, 73_000]);
  // The set leaves the number of commands open and demands only that they were row patches
  // answered with 200.
  expect(new Set(sent())).toEqual(new Set(["patch_row 200"]));
  expect(toasts).toEqual([]);
});

it("keeps a wrong time out, saves the other rows, and sends its correction made behind a waiting command", async () => {
  const { server, first, second, savedRow } = await openEditor();
  await typeAndLeave(fieldOf(first.id, "plannedStartLocal"), "25:00");
  await shows("[data-dp-failure]", `${first.name}: время в формате 14, 1430 или 14:30`);
  await typeAndLeave(fieldOf(second.id, "note"), "У фонтана");
  await shows(`[data-dp-save-state="${second.id}"]`, "Сохранено");
  expect(textOf(`[data-dp-save-state="${first.id}"]`)).toBe("Исправить");
  // The second row's successful save must not wipe the first row's error.
  expect(textOf("[data-dp-failure]")).toContain("время в формате");
  // The notice goes on with whoever's time is wrong now.
  await userEvent.fill(fieldOf(second.id, "plannedStartLocal"), "77");
  await userEvent.keyboard("{Tab}");
  await shows(`[data-dp-save-state="${second.id}"]`, "Исправить");
  // The first time is now valid without leaving the field, so the notice has to pass to the second
  // row, where 77 is still wrong.
  await userEvent.fill(fieldOf(first.id, "plannedStartLocal"), "11");
  await shows("[data-dp-failure]", `${second.name}: время в формате`);
  await typeAndLeave(fieldOf(second.id, "plannedStartLocal"), "11");
  await typeAndLeave(fieldOf(first.id, "plannedStartLocal"), "25:00");
  await shows("[data-dp-failure]", `${first.name}: время в формате`);

  // With the second row's note on its way, the corrected time can only wait behind it; it must go
  // out by itself after the release.
  const held = server.switches.hold(COMMANDS);
  await typeAndLeave(fieldOf(second.id, "note"), "У моста");
  await held.hit;
  await typeAndLeave(fieldOf(first.id, "plannedStartLocal"), "930");
  held.off();
  await saysStatus(SAVED);
  // 930 is read as 09:30. The end is compared too, though the test never types one.
  expect(await savedRow(first)).toMatchObject({ plannedStartLocal: "09:30", plannedEndLocal: "14:30" });
});

it.each([
  ["mine", "Моя"],
  ["server", "Чужая"],
])("after a conflict the choice «%s» holds, and the other draft and the next edit are saved", async (choice, note) => {
  const { colleague, first, second, third, savedRow, setOnline } = await openEditor();
  setOnline(false);
  await typeAndLeave(fieldOf(first.id, "note"), "Моя");
  await saysStatus(QUEUED);
  // The state has room for one pending command, so this note stays a draft behind the queued first
  // one.
  await typeAndLeave(fieldOf(second.id, "note"), "Вторая");
  await colleague.patch(first.name, { note: "Чужая" });
  // The question comes to somebody who is typing, too, with what they would overwrite.
  fieldOf(third.id, "note").focus();
  setOnline(true);
  await shows("[data-dp-failure]", "План изменился в другом окне");
  await expect.poll(() => textOf("[data-dp-theirs]")).toMatch(/^[А-Я].+, .*\d\d:\d\d: Чужая$/);
  // The question appears without taking the focus from the field in use.
  expect(document.activeElement).toBe(fieldOf(third.id, "note"));
  expect(textOf("[data-dp-failure]")).toMatch(new RegExp(`${first.name}\\s*комментарий Моя · .+: Чужая`));

  await press(choice);
  await saysStatus(SAVED);
  expect(fieldOf(first.id, "note").value).toBe(note);
  await typeAndLeave(fieldOf(first.id, "minimumTarget"), "100");
  await saysStatus(SAVED);
  // A further edit of the disputed row shows that the choice left no stale revision behind: 100 is
  // saved as 10_000 beside the chosen note.
  expect(await savedRow(first)).toMatchObject({ note, targets: { minimumMinor: 10_000 } });
  expect([(await savedRow(second)).note, await waitingEntries()]).toEqual(["Вторая", []]);
});

it("what a colleague stores while the question stands is shown before it is written over, wherever the person has scrolled", async () => {
  await page.viewport(1366, 700);
  const { colleague, first, third, savedRow } = await openEditor();
  await colleague.patch(first.name, { note: "Чужая" });
  await typeAndLeave(fieldOf(first.id, "note"), "Моя");
  await expect.poll(() => textOf("[data-dp-theirs]")).toMatch(/: Чужая$/);
  await colleague.patch(first.name, { note: "Новая чужая" });
  // 9999 lies beyond the content, so the body stops at its end; the button must still not have
  // slid above the window.
  find(".dp-body").scrollTo(0, 9999);
  expect(find("[data-dp-mine]").getBoundingClientRect().top).toBeGreaterThan(0);
  // The first press meets a text the person has not seen yet, so it only shows the newer one. The
  // second press, with that text on screen, writes over it.
  await press("mine");
  await expect.poll(() => textOf("[data-dp-theirs]")).toMatch(/: Новая чужая$/);
  expect((await savedRow(first)).note).toBe("Новая чужая");
  await press("mine");
  await saysStatus(SAVED);
  expect([(await savedRow(first)).note, (await savedRow(third)).note]).toEqual(["Моя", ""]);
});

it.each([
  ["delete_row", "Эту строку удалили."],
  ["replace_row", "Сотрудник уже заменён"],
] as const)("a draft whose row a colleague has taken away by %s can only be given up", async (command, text) => {
  const { colleague, first } = await openEditor();
  const successor = { employeeId: "110", minimumTargetMinor: 0, reason: "Заболела" };
  // Both commands get the successor's fields, so one call serves the deletion and the replacement.
  await colleague.send(command, { ...(await colleague.rowOf(first.name)).target, ...successor });
  await typeAndLeave(fieldOf(first.id, "note"), "Моя");
  await shows("[data-dp-failure]", "План изменился в другом окне");
  // The row to write to is gone, so insisting on one's own text ends in an explanation; only the
  // server's side brings the editor back to saved.
  await press("mine");
  await shows("[data-dp-failure]", text);
  await press("server");
  await saysStatus(SAVED);
});

it("the server's data can be chosen while one's own are still being applied", async () => {
  const { server, colleague, first } = await openEditor();
  await colleague.send("delete_row", (await colleague.rowOf(first.name)).target);
  await typeAndLeave(fieldOf(first.id, "note"), "Моя");
  await shows("[data-dp-failure]", "Эту строку удалили.");
  // Holding the plan read stops «mine» halfway. The answer arrives after «server» was pressed and
  // must not bring the abandoned choice back.
  const held = server.switches.holdReply({ method: "GET", path: PLAN_PATH });
  await press("mine");
  await held.hit;
  await press("server");
  held.off();
  await saysStatus(SAVED);
});

it("a refusal is shown, again after a reload, and locks nothing", async () => {
  const { server, first, second, savedRow } = await openEditor();
  server.switches.refuse({ ...COMMANDS, times: 1 }, 422, REFUSAL);
  await typeAndLeave(fieldOf(first.id, "locationName"), "Луна");
  await shows("[data-dp-failure]", REFUSAL.error);

  // The same server with a newly opened editor: the refusal and the typed text have to come from
  // what the device kept.
  await openEditor("manager", server);
  await shows("[data-dp-failure]", REFUSAL.error);
  expect(fieldOf(first.id, "locationName").value).toBe("Луна");
  // A refused row must not block the others. Its own correction then passes, since the server was
  // told to refuse only once.
  await typeAndLeave(fieldOf(second.id, "note"), "Дальше");
  await expect.poll(async () => (await savedRow(second)).note).toBe("Дальше");
  await typeAndLeave(fieldOf(first.id, "locationName"), "Причал");
  await saysStatus(SAVED);
  expect([(await savedRow(first)).locationName, await waitingEntries()]).toEqual(["Причал", []]);
});

it("leaving without saving takes a refused command out of the queue and its draft off the device", async () => {
  const { server, first, openPlan } = await openEditor();
  server.switches.refuse({ ...COMMANDS, times: 1 }, 422, REFUSAL);
  await typeAndLeave(fieldOf(first.id, "note"), "Лишнее");
  await shows("[data-dp-failure]", REFUSAL.error);
  await press("close");
  await shows(".dp-prompt", "Сохранить изменения?");
  await press("close-anyway");
  // The refused entry would otherwise stay in the outbox, and takeover at the next opening could
  // bring the text back.
  await expect.poll(waitingEntries).toEqual([]);
  await openPlan();
  expect([fieldOf(first.id, "note").value, textOf("[data-dp-status]")]).toEqual(["", SAVED]);
});

it("a command that has left the queue unconfirmed keeps its draft and waits for the person", async () => {
  const { server, first, savedRow, sent } = await openEditor();
  server.switches.refuse({ ...COMMANDS, times: 1 }, 422, REFUSAL);
  await typeAndLeave(fieldOf(first.id, "note"), "Вернуть");
  await shows("[data-dp-failure]", REFUSAL.error);
  // Takes the entry out behind the editor's back, leaving a stored draft with no command whose
  // outcome could be learned.
  for (const entry of await waitingEntries()) await globalThis.TarkelPWA?.discardRejected(entry);

  await openEditor("manager", server);
  await shows("[data-dp-failure]", "Восстановили неподтверждённый черновик.");
  // Gives an unasked send 300 ms to show itself; after a restore only «retry» may send the draft.
  await sleep(300);
  expect(sent()).toEqual([]);
  await press("retry");
  await saysStatus(SAVED);
  expect((await savedRow(first)).note).toBe("Вернуть");
});

it("the drafts behind a command that somebody has taken out of the queue are sent all the same", async () => {
  const { first, second, savedRow, setOnline } = await openEditor();
  setOnline(false);
  await typeAndLeave(fieldOf(first.id, "note"), "Снятая");
  await saysStatus(QUEUED);
  await typeAndLeave(fieldOf(second.id, "note"), "Вторая");
  for (const { id, actorRef, body } of await waitingEntries()) {
    await globalThis.TarkelPWA?.deleteQueued(id);
    // The removal is announced by hand with the entry's client key, the key under which
    // followQueued follows its command.
    const detail = { kind: "operation-command" as const, actorRef, clientKey: String(body.clientKey), body };
    dispatchEvent(new CustomEvent("tarkel:offline-actions-removed", { detail }));
  }
  setOnline(true);
  await expect.poll(async () => (await savedRow(second)).note).toBe("Вторая");
  // The removed text is not on the server but still stands in its field. The second draft went out
  // because the removal was heard while the plan was open, not during a restore.
  expect([(await savedRow(first)).note, fieldOf(first.id, "note").value]).toEqual(["", "Снятая"]);
});

it("what the device could not store is not called queued, and a retry sends it", async () => {
  const { first, savedRow } = await openEditor();
  // Taken before the spy is installed, so that reads can still reach the real method without
  // calling the mock again.
  const { transaction } = IDBDatabase.prototype;
  const full = vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(function (
    this: IDBDatabase,
    stores,
    mode,
  ) {
    // Only writes fail, as on a full device; read transactions keep working.
    if (mode === "readwrite") throw new DOMException("Нет места", "QuotaExceededError");
    return transaction.call(this, stores, mode);
  });
  await typeAndLeave(fieldOf(first.id, "note"), "Важно");
  await shows("[data-dp-failure]", "Изменения не подтверждены");
  await press("close");
  await shows(".dp-prompt", "Сохранить изменения?");
  // Storage works again before the retry, which therefore can succeed.
  full.mockRestore();
  await press("keep-editing");
  await press("retry");
  await saysStatus(SAVED);
  expect((await savedRow(first)).note).toBe("Важно");
});

it("two rows edited without a network survive a reload, and both arrive at the next opening", async () => {
  const { server, first, second, savedRow, setOnline, sent } = await openEditor();
  await globalThis.TarkelOfflineOperations?.whenReadSaved("/api/operations/day-plan?city=severogorsk&date=2026-07-17");
  setOnline(false);
  await typeAndLeave(fieldOf(first.id, "note"), "Первая");
  await saysStatus(QUEUED);
  // Filled but never left, so the text must reach the device's storage without a blur.
  await userEvent.fill(fieldOf(second.id, "note"), "Вторая");

  const reloaded = await mountEditor("manager", server);
  reloaded.setOnline(true);
  // The queue empties with no plan open: the first row's command needs no editor. The second row
  // was only a draft and leaves once its plan is opened.
  await expect.poll(waitingEntries).toEqual([]);
  await reloaded.openPlan("tomorrow");
  await saysStatus(SAVED);
  expect([(await savedRow(first)).note, (await savedRow(second)).note]).toEqual(["Первая", "Вторая"]);
  expect(sent()).toEqual(["patch_row 200", "patch_row 200"]);
});

it("what a second window has typed into the same plan outlives this one's saves", async () => {
  const { first, second, openPlan } = await openEditor();
  // An invalid time is not sent, which keeps a draft record on the device for the next lines to
  // extend.
  await userEvent.fill(fieldOf(first.id, "plannedStartLocal"), "25:00");
  const [key = ""] = durableKeys("tarkel:day-plan:autosave:");
  const record = JSON.parse(readDurable(key) ?? "");
  // Copies the first row's draft for its form and replaces the values, then writes the record
  // straight to storage as another window would.
  record.drafts[second.id] = { ...record.drafts[first.id], values: { note: "Из другого окна" } };
  writeDurable(key, JSON.stringify(record));

  await typeAndLeave(fieldOf(first.id, "plannedStartLocal"), "930");
  await saysStatus(SAVED);
  await openPlan();
  // Saving the first row rewrites the shared record; had it been written from this window's memory
  // alone, the other draft would be gone.
  expect(fieldOf(second.id, "note").value).toBe("Из другого окна");
  expect(textOf(`[data-dp-row="${first.id}"]`)).toContain("Сохранено");
});

it("the device's saved copy is editable, and the close prompt goes once its change has arrived", async () => {
  const { first, savedRow, setOnline, openPlan } = await mountEditor();
  await openPlan("tomorrow");
  await press("close");
  setOnline(false);
  // Without a network this opening is answered from the copy that the earlier one left on the
  // device.
  await openPlan();
  expect([textOf("[data-dp-status]"), textOf("[data-dp-approval]")]).toEqual([
    "Офлайн · сохранённый план",
    expect.stringContaining("Сохранённый статус · офлайн"),
  ]);
  await typeAndLeave(fieldOf(first.id, "note"), "Из метро");
  await saysStatus(QUEUED);
  await press("close");
  await shows(".dp-prompt", "Изменение сохранено в очереди");
  setOnline(true);
  await saysStatus(SAVED);
  // The confirmation clears the prompt, as nothing is unconfirmed any more, but the editor itself
  // stays open.
  expect([isOpen(), textOf(".dp-prompt"), (await savedRow(first)).note]).toEqual([true, "", "Из метро"]);
});

it("the city's two sums make its target, and each confirmation is announced once", async () => {
  const { colleague, host } = await openEditor();
  const announced: number[] = [];
  addEventListener("tarkel:day-plan-updated", ({ detail }) => announced.push(detail.cityPlan.amountMinor), {
    signal: host.signal,
  });
  await typeAndLeave(find("[name=teamPlan]"), "50 000");
  await saysStatus(SAVED);
  await typeAndLeave(find("[name=pdPlan]"), "5000,50");
  await saysStatus(SAVED);
  // 50 000 + 5000,50 = 55 000,50, or 5_500_050 in minor units. Two saves give two events, and the
  // last one carries the same sum that the colleague reads.
  expect([announced.length, announced.at(-1), (await colleague.read()).cityPlan.amountMinor]).toEqual([
    2, 5_500_050, 5_500_050,
  ]);
});
