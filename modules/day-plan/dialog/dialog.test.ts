/*
 * Drives the day plan dialog in a browser page against an in-process server. A case mounts or
 * opens the editor through the fixture, acts with clicks and keys, and then compares what the
 * dialog shows with what the server holds, read back through the colleague or savedRow. The
 * server's switches hold, drop, cut or refuse requests; a switch has to be set before the action
 * whose request it should catch, and awaiting its hit proves that the request is under way. Cases
 * that depend on the minute refresh replace the clock and the intervals before they open the
 * editor.
 */
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import type { planAt } from "../../../server/day-plan/plan.fixture";
import { TEST_DATE, TEST_NOW } from "../../../server/in-process";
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
} from "../editor.fixture";

/**
 * The path is the one that COMMANDS names too, so the method is what narrows a switch to readings
 * of the plan.
 */
const READS = { method: "GET", path: COMMANDS.path };
/**
 * Looks the box up anew at every call, so that an expectation after a repaint does not read an
 * element of the earlier paint.
 */
const approvalBox = () => find<HTMLInputElement>("[name=regionalApproval]");

// The key and pointer handlers branch on mobile(), so every test starts from the same wide
// viewport.
beforeEach(() => page.viewport(1440, 900));

it("adds a person once although the reply is lost, leads into the new row, and the end follows the start", async () => {
  const { server, colleague } = await openEditor();
  const before = (await colleague.read()).roster.length;
  await press("focus-add");
  await shows(".dp-add", "Кирилл Беляев");
  // Set before Enter, because the command leaves with that key. One dropped reply is enough to
  // reach the queued state, and the repeat then gets its answer.
  const lost = server.switches.dropReply({ ...COMMANDS, times: 1 });
  await userEvent.keyboard("беляев{Enter}");
  await lost.hit;
  await saysStatus(QUEUED);
  expect(textOf("[data-dp-add]")).toContain("Добавляю…");
  await saysStatus(SAVED);

  const { roster } = await colleague.read();
  // The new row is expected at the end of the roster; its id comes from the server and is what the
  // field lookups below need.
  const id = roster.at(-1)?.id ?? "";
  expect([roster.length, textOf(".dp-add")]).toEqual([before + 1, ""]);
  // The next keys are typed without a click, so they land in the start field only if the focus was
  // led there.
  expect(document.activeElement).toBe(fieldOf(id, "plannedStartLocal"));
  // "930" is read as 9:30 and the end follows five hours later, at 14:30. The check does not poll,
  // so the end has to follow during the typing itself.
  await userEvent.keyboard("930");
  expect([fieldOf(id, "plannedEndLocal").value, textOf(`[data-dp-row="${id}"] [data-dp-duration]`)]).toEqual([
    "14:30",
    "5 ч",
  ]);
  // An end typed by hand stops following: after the start moves to 10 it stays 18:00, where an end
  // that still followed would be 15:00.
  await userEvent.keyboard("{Tab}18");
  await userEvent.fill(fieldOf(id, "plannedStartLocal"), "10");
  await saysStatus(SAVED);
  expect((await colleague.read()).roster.at(-1)).toMatchObject({
    plannedStartLocal: "10:00",
    plannedEndLocal: "18:00",
  });
});

it("adds everybody who was picked, also before the server has answered for the first of them", async () => {
  const { server, colleague } = await openEditor();
  const before = (await colleague.read()).roster.length;
  await press("focus-add");
  await shows(".dp-add", "Кирилл Беляев");
  // The first command is kept waiting while the other two people are picked, so those clicks
  // happen before any answer.
  const held = server.switches.hold(COMMANDS);
  for (const name of ["Кирилл Беляев", "Вера Зимина", "Илья Громов"])
    await userEvent.click(page.getByRole("button", { name: new RegExp(name) }));
  await held.hit;
  held.off();
  // Releasing the first command starts the rest of the work, so the roster is polled until all
  // three rows have arrived.
  await expect.poll(async () => (await colleague.read()).roster.length).toBe(before + 3);
  await saysStatus(SAVED);
  // New rows are appended, so cutting off the first `before` rows leaves the added ones, in the
  // order in which they were clicked.
  const added = (await colleague.read()).roster.slice(before).map(({ person }) => person.name);
  expect([added, textOf(".dp-add")]).toEqual([["Кирилл Беляев", "Вера Зимина", "Илья Громов"], ""]);
});

// Each entry gives the words for %s and the change that the colleague makes between the opening of
// the add panel and the pick. Employee 110 is the person whom the editor adds as well.
it.each([
  ["has changed another row", (colleague, other) => colleague.patch(other, { note: "Чужая" })],
  ["has added the same person", (colleague) => colleague.send("upsert_row", { employeeId: "110" })],
  [
    "has also called them off",
    async (colleague) => {
      await colleague.send("upsert_row", { employeeId: "110" });
      // The row must exist before it can be called off: rowOf finds it by name and supplies the
      // target that the outcome command is sent with.
      await colleague.send("set_outcome", { ...(await colleague.rowOf("Кирилл Беляев")).target, outcome: "cancelled" });
    },
  ],
] as [string, (colleague: ReturnType<typeof planAt>, other: string) => Promise<unknown>][])(
  "whoever adds somebody after a colleague %s is asked nothing, and loses nothing that they typed",
  async (_change, change) => {
    const { colleague, second } = await openEditor();
    await press("focus-add");
    await shows(".dp-add", "Кирилл Беляев");
    // By now the panel is painted from the plan as it was before this change, so the pick that
    // follows is made on an outdated plan.
    await change(colleague, second.name);
    await press(`add="110"`);
    // Until the server's id is in use, the new row goes by the key "add:" and the employee's id.
    // Typing starts at once, without waiting for the add to be saved.
    await userEvent.fill(fieldOf("add:110", "plannedStartLocal"), "10");
    await userEvent.fill(find("[data-dp-row]:last-of-type [name=minimumTarget]"), "4000");
    await saysStatus(SAVED);
    // In the third case the person has two rows, the cancelled one and the new one. Rows with an
    // outcome are left out, and the match below then demands exactly one live row.
    const rows = (await colleague.read()).roster.filter(
      ({ person, outcome }) => person.employeeId === "110" && !outcome,
    );
    // The typed 10 becomes 10:00, the end follows to 15:00, and 4000 is stored in minor units as
    // 400 000.
    expect(rows).toMatchObject([
      { plannedStartLocal: "10:00", plannedEndLocal: "15:00", targets: { minimumMinor: 400_000 } },
    ]);
    // The focus is still in the sum field; the panel is expected to empty once it has left.
    find(":focus").blur();
    await expect.poll(() => textOf(".dp-add")).toBe("");
  },
);

it("of two people who plan the same newcomer differently the second chooses between the hours of both", async () => {
  const { colleague } = await openEditor();
  await press("focus-add");
  await shows(".dp-add", "Кирилл Беляев");
  // The colleague's row arrives after the panel was opened and before the person is picked, so
  // both plan the same newcomer, one from 14:00 and the other from 10.
  await colleague.send("upsert_row", { employeeId: "110", plannedStartLocal: "14:00", minimumTargetMinor: 300_000 });
  await press(`add="110"`);
  await userEvent.fill(fieldOf("add:110", "plannedStartLocal"), "10");
  await shows("[data-dp-failure]", "Кирилл Беляев");
  // The message quotes the own value as it was typed, "10", next to the colleague's stored 14:00.
  expect(textOf("[data-dp-failure]")).toMatch(/начало 10 · .+: 14:00/);
  await press("mine");
  await saysStatus(SAVED);
  // Choosing "mine" settles the disputed start alone. The colleague's minimum of 300 000 was not
  // typed over here, so it has to survive.
  expect((await colleague.rowOf("Кирилл Беляев")).row).toMatchObject({
    plannedStartLocal: "10:00",
    targets: { minimumMinor: 300_000 },
  });
});

it("removes a row, replaces another and recalculates the target", async () => {
  const { first, second, colleague, savedRow, sent } = await openEditor();
  await press(`delete="${first.id}"`);
  // The second click of the pair must not send another deletion; the list of sent commands at the
  // end of the test holds just one.
  await userEvent.dblClick(find("[data-dp-delete-confirm]"));
  await expect.poll(() => textOf(`[data-dp-row="${first.id}"]`)).toBe("");
  expect(textOf("[data-dp-warning]")).toBe("");

  await press(`replace="${second.id}"`);
  await userEvent.keyboard("Беляев{Enter}");
  await shows(".dp-preview", "Кирилл Беляев");
  // The space groups thousands and the comma starts the fraction, so the saved target below is 150
  // 050 minor units.
  await userEvent.fill(find("[name=replacementAmount]"), "1 500,50");
  // Enter in the amount presses the confirm button. With no reason given yet, the panel asks for
  // one and no command goes out.
  await userEvent.keyboard("{Enter}");
  await shows(".dp-replacement", "Укажите причину замены");
  await userEvent.fill(find("[name=replacementReason]"), "Заболел");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => textOf(".dp-replacement")).toBe("");
  expect((await savedRow(second)).outcome).toBe("replaced");
  expect((await savedRow({ name: "Кирилл Беляев" })).targets.minimumMinor).toBe(150_050);

  await press("calculate");
  await press("calculate-confirm");
  await expect.poll(() => textOf("[data-dp-calculate-confirm]")).toBe("");
  const { cityPlan, calculation } = await colleague.read();
  // The city's target has to equal the sum of the two personal parts of the calculation, both in
  // minor units.
  expect(cityPlan.amountMinor).toBe(calculation.team.personalMinor + calculation.pd.personalMinor);
  // The exact list shows that the double click and the Enter without a reason added no request,
  // and that the commands went in the order of the steps.
  expect(sent()).toEqual(["delete_row 200", "preview_replacement 200", "replace_row 200", "set_plan_components 200"]);
});

it("marks who did not come, takes that back, and offers it for a day to come only as called off", async () => {
  const { colleague, openPlan } = await mountEditor("manager", undefined, TEST_DATE);
  const name = "Кирилл Беляев";
  // The row is added before the plan is opened, so the editor reads it with the plan and its id is
  // known from the start.
  await colleague.send("upsert_row", { employeeId: "110" });
  const { id } = (await colleague.rowOf(name)).row;
  const outcome = async () => (await colleague.rowOf(name)).row.outcome;
  await openPlan();
  // The no-show is pressed without waiting for this sum to be saved. The check on the server's row
  // then demands both the outcome and the 400 000 minor units.
  await userEvent.fill(fieldOf(id, "minimumTarget"), "4000");
  await press(`no-show="${id}"`);
  await shows(`[data-dp-row="${id}"] .dp-row-status`, "Не вышел");
  expect((await colleague.rowOf(name)).row).toMatchObject({ outcome: "no_show", targets: { minimumMinor: 400_000 } });
  await press(`expect="${id}"`);
  await expect.poll(outcome).toBe(null);
  await shows(`[data-dp-row="${id}"] .dp-person-more`, "Отменён");

  // Opened without a date, the editor shows tomorrow's plan, where a row may be called off but not
  // marked as a no-show.
  const tomorrow = await openEditor();
  expect(textOf(`[data-dp-row="${tomorrow.first.id}"] .dp-person-more`)).toContain("Отменён");
  expect(textOf(`[data-dp-row="${tomorrow.first.id}"] .dp-person-more`)).not.toContain("Не вышел");
});

it("ticks the approval only once the server has, and never for a changed sum", async () => {
  const { server, first } = await openEditor("regional");
  // Holding the reply keeps the approval unanswered, which gives time to look at the box between
  // the click and the confirmation.
  const held = server.switches.holdReply(COMMANDS);
  await userEvent.click(approvalBox());
  await held.hit;
  // The click alone must not leave a tick: the box stays empty and the status line says that the
  // approval is on its way.
  expect([approvalBox().checked, textOf("[data-dp-approval] [role=status]")]).toEqual([false, "Подтверждаю…"]);
  held.off();
  await expect.poll(() => approvalBox().checked).toBe(true);

  await userEvent.fill(fieldOf(first.id, "minimumTarget"), "1");
  // Checked without polling: the tick has to go as soon as the sum is typed, before the server
  // hears of the change.
  expect(approvalBox().checked).toBe(false);
  await shows("[data-dp-approval]", "Нужно одобрить заново");
  // Looked at again after the status has changed, since a later paint could have brought the old
  // tick back.
  expect(approvalBox().checked).toBe(false);
});

it("an approval pressed right after a sum is of the plan with that sum; one that was followed by another sum is taken back", async () => {
  const { colleague, first, sent } = await openEditor("regional");
  const type = (sum: string) => userEvent.fill(fieldOf(first.id, "minimumTarget"), sum);
  // The sum is not awaited. It is still unsaved or on its way when the approval is clicked.
  await type("7000");
  await userEvent.click(approvalBox());
  expect(textOf("[data-dp-approval] [role=status]")).toBe("Подтверждаю…");
  await expect.poll(() => approvalBox().checked).toBe(true);
  // The row goes first and the approval second, so what gets approved is the plan that already
  // contains 7000.
  expect(sent()).toEqual(["patch_row 200", "set_regional_approval 200"]);
  expect((await colleague.rowOf(first.name)).row.targets.minimumMinor).toBe(700_000);
  expect((await colleague.read()).header.regionalApproval.state).toBe("approved");

  await type("8000");
  await userEvent.click(approvalBox());
  // This sum comes after the click, so the approval may not stand for it: the box ends up empty
  // and the server reports "changed".
  await type("9000");
  await saysStatus(SAVED);
  expect([approvalBox().checked, (await colleague.read()).header.regionalApproval.state]).toEqual([false, "changed"]);
});

it("an approval pressed while a replacement is being saved is of the plan with that person", async () => {
  const { server, second, sent } = await openEditor("regional");
  await press(`replace="${second.id}"`);
  await userEvent.keyboard("Беляев{Enter}");
  await shows(".dp-preview", "Кирилл Беляев");
  await userEvent.fill(find("[name=replacementAmount]"), "1500");
  await userEvent.fill(find("[name=replacementReason]"), "Заболел");
  // Set after the preview has been shown, so that the request it catches is the replacement
  // itself.
  const held = server.switches.hold(COMMANDS);
  await userEvent.keyboard("{Enter}");
  await held.hit;
  // Clicked while the replacement is held. The order of the sent commands below shows that the
  // approval waited for it.
  await userEvent.click(approvalBox());
  held.off();
  await expect.poll(() => approvalBox().checked).toBe(true);
  expect(sent()).toEqual(["preview_replacement 200", "replace_row 200", "set_regional_approval 200"]);
});

it("an approval that a colleague's change has overtaken says so, and is given to the new version", async () => {
  const { colleague, first } = await openEditor("regional");
  // The open editor does not know of this change, so the approval that follows refers to a version
  // that is out of date.
  await colleague.patch(first.name, { minimumTargetMinor: 123_400 });
  await userEvent.click(approvalBox());
  await shows("[data-dp-failure]", "Одобрение плана");
  // Pushing one's own version through is not offered here, because the approval would cover a plan
  // that the person has not seen.
  expect(textOf("[data-dp-failure]")).not.toContain("Применить мои");
  await userEvent.click(page.getByRole("button", { name: "Показать новую версию" }));
  await saysStatus(SAVED);
  // The colleague's 123 400 minor units appear as 1234, and the box is empty: the earlier click
  // does not carry over to the new version.
  expect([fieldOf(first.id, "minimumTarget").value, approvalBox().checked]).toEqual(["1234", false]);
  await userEvent.click(approvalBox());
  await expect.poll(() => approvalBox().checked).toBe(true);
});

it("a manager cannot approve, and an observer can only look", async () => {
  const { server } = await openEditor("manager");
  expect(approvalBox().disabled).toBe(true);
  // The second editor shares the first one's server; its requests are told apart by the login.
  const { first } = await openEditor("observer", server);
  expect(textOf(".dp-header")).toContain("История дня · только просмотр");
  expect([fieldOf(first.id, "note").disabled, server.switches.requests({ ...COMMANDS, login: "observer" })]).toEqual([
    true,
    [],
  ]);
});

it("a draft holds the date, another opening and Escape, until it is given up", async () => {
  const { first, openPlan } = await openEditor();
  // "много" is not a sum, so the field cannot be saved and stays a draft that every way out below
  // runs into.
  await typeAndLeave(fieldOf(first.id, "minimumTarget"), "много");
  await shows("[data-dp-failure]", "проверьте сумму плана");
  expect(textOf(), "another try of what only typing can mend").not.toContain("Повторить");
  await press(`date="${TEST_DATE}"`);
  await shows("[data-dp-warning]", "Сначала сохраните изменения или выйдите без сохранения.");
  // An opening from outside answers false, and the plan with the draft stays where it was.
  expect(await openPlan("today")).toBe(false);
  await press("save-close");
  await userEvent.keyboard("{Escape}");
  await shows(".dp-prompt", "Сохранить изменения?");
  expect([isOpen(), textOf("#dayPlanDialogTitle")]).toEqual([true, "План на завтра"]);
  // Giving the draft up is what frees the dialog: the same opening that was refused above now
  // succeeds.
  await press("close-anyway");
  expect(await openPlan("today")).toBe(true);
});

it("a remark that is saved stays when Escape closes the plan", async () => {
  const { colleague } = await openEditor();
  const note = find("[name=summaryNote]");
  // The note sits inside a details element, which has to be open before the field can be clicked.
  note.closest("details")?.setAttribute("open", "");
  await userEvent.click(note);
  await userEvent.keyboard("Забрать ключи");
  const saved = async () => (await colleague.read()).header.summaryNote;
  await expect.poll(saved).toBe("Забрать ключи");
  // Waits for the editor to learn of the save as well, so that Escape does not meet a change that
  // it still holds for unsaved.
  await saysStatus(SAVED);
  await userEvent.keyboard("{Escape}");
  await expect.poll(isOpen).toBe(false);
  // Read once more after the closing, to show that leaving the dialog did not take the remark
  // back.
  expect(await saved()).toBe("Забрать ключи");
});

it("what is typed last is saved by the press that leaves the plan, without a question", async () => {
  const { first, savedRow, openPlan } = await openEditor();
  // Each name doubles as the text that is typed and as the message of a failed poll, so a failure
  // tells which way out it was.
  const ways: Record<string, () => unknown> = {
    "another date": () => press(`date="${TEST_DATE}"`),
    "the cross": () => press("close"),
    "a phone's back gesture": () => find("").dispatchEvent(new Event("cancel", { cancelable: true })),
  };
  for (const [text, leave] of Object.entries(ways)) {
    await openPlan();
    await userEvent.fill(fieldOf(first.id, "note"), text);
    // Follows the typing directly, so saving the note is up to the press itself and not to an
    // autosave that had already finished.
    await leave();
    // Moving to another date leaves the dialog open under a new title, while the other two ways
    // close it; either counts as having left.
    await expect
      .poll(() => isOpen() && textOf("#dayPlanDialogTitle") === "План на завтра", { message: text })
      .toBe(false);
    expect((await savedRow(first)).note).toBe(text);
  }
});

it("Escape closes the add panel before the dialog, and the focus returns to what opened it", async () => {
  const { openPlan } = await mountEditor();
  const opener = document.body.appendChild(document.createElement("button"));
  onTestFinished(() => opener.remove());
  // Focused before the opening, because the closing has to lead the focus back to the element that
  // had it then.
  opener.focus();
  await openPlan();
  await press("focus-add");
  // The add panel takes the first Escape and the dialog stays; with nothing open inside, the
  // second one closes the dialog.
  await userEvent.keyboard("{Escape}");
  expect([isOpen(), textOf(".dp-add")]).toEqual([true, ""]);
  await userEvent.keyboard("{Escape}");
  await expect.poll(isOpen).toBe(false);
  expect(document.activeElement).toBe(opener);
});

it("a point is chosen with the arrows or the pointer and saved at once, and a typed one takes the old one's place", async () => {
  const { first, second, third, savedRow } = await openEditor();
  await press(`point-toggle="${first.id}"`);
  await expect.poll(() => textOf("[data-dp-point-pick]")).not.toBe("");
  const last = textOf("[data-dp-point-pick]:last-child");
  // With nothing highlighted yet, ArrowUp goes to the end of the list: of four points it picks
  // index (0 + 4 - 1) % 4 = 3. Enter then chooses it.
  await userEvent.keyboard("{ArrowUp}{Enter}");
  await press(`point-toggle="${second.id}"`);
  await userEvent.click(find("[data-dp-point-pick]:last-child"));
  await saysStatus(SAVED);
  expect([(await savedRow(first)).locationName, (await savedRow(second)).locationName]).toEqual([last, last]);
  await press(`point-toggle="${second.id}"`);
  // Nothing in the list is highlighted after typing, so Enter moves down the column and "У арки"
  // lands in the third row. "У моста" has to replace the point chosen above, not extend it.
  await userEvent.keyboard("У моста{Enter}У арки");
  await saysStatus(SAVED);
  expect([(await savedRow(second)).locationName, (await savedRow(third)).locationName]).toEqual(["У моста", "У арки"]);
});

it("the newest opening wins, and one that a change of city overtakes closes", async () => {
  const { server, openPlan, selectCity } = await mountEditor("owner");
  // One reply is held, so the reading of the second opening passes at once and overtakes the
  // first.
  const slow = server.switches.holdReply({ ...READS, times: 1 });
  const overtaken = openPlan("today");
  // Makes sure that the first opening is already waiting for its plan when the second begins.
  await slow.hit;
  expect(await openPlan()).toBe(true);
  slow.off();
  expect([await overtaken, isOpen(), textOf("#dayPlanDialogTitle")]).toEqual([false, true, "План на завтра"]);

  const next = server.switches.holdReply(READS);
  const stale = openPlan("today");
  await next.hit;
  // The city changes while the plan is still being read. The late reply must not bring the dialog
  // back, and the opening answers false.
  await selectCity("kedrovsk");
  next.off();
  expect([await stale, isOpen()]).toEqual([false, false]);
});

it("a failed opening keeps the stored draft for the next try", async () => {
  const { server, first } = await openEditor();
  // "9:" is an unfinished time. It has to come back from the device exactly as it was typed.
  await userEvent.fill(fieldOf(first.id, "plannedStartLocal"), "9:");
  const { openPlan } = await mountEditor("manager", server);
  // A single refusal makes the first opening fail and lets the retry through.
  server.switches.refuse({ ...COMMANDS, times: 1 });
  expect(await openPlan()).toBe(false);
  expect(textOf()).toContain("План не загрузился");
  await press("retry-open");
  await shows("[data-dp-failure]", "Восстановили неподтверждённый черновик.");
  expect(fieldOf(first.id, "plannedStartLocal").value).toBe("9:");
});

it("only shows the plan while the workday holds unconfirmed changes", async () => {
  const { first, openPlan } = await mountEditor();
  // The first opening hears that the workday is not settled, every later one that it is.
  const beforeOpen = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  // The other members of the bridge are kept, since a blocked opening also asks it for the error
  // of the pending save.
  vi.stubGlobal("TarkelDayPlanBridge", { ...globalThis.TarkelDayPlanBridge, beforeOpen });
  onTestFinished(() => void vi.unstubAllGlobals());
  await openPlan();
  expect(textOf(".dp-blocked")).toContain("Сервер не подтвердил изменения Рабочего дня.");
  expect(fieldOf(first.id, "note").disabled).toBe(true);
  // The retry asks the bridge again, gets true, and the fields are open for editing.
  await press("retry-open");
  await saysStatus(SAVED);
  expect([textOf(".dp-blocked"), fieldOf(first.id, "note").disabled]).toEqual(["", false]);
});

it("is not opened without its styles", async () => {
  const { openPlan, toasts } = await mountEditor();
  // The inline value overrides the stylesheet's own, so the dialog looks as though its styles had
  // not arrived.
  find("").style.setProperty("--tk-day-plan-css-ready", "0");
  expect([await openPlan(), isOpen()]).toEqual([false, false]);
  expect(toasts).toEqual(["Не удалось загрузить оформление плана. Обновите CRM и повторите."]);
});

it("the live refresh brings a colleague's change only into an idle editor", async () => {
  const { colleague, first } = await openEditor();
  await colleague.patch(first.name, { note: "От коллеги" });
  // Focus is enough to make the editor busy, even with nothing typed, so the refresh below leaves
  // the old note in place.
  fieldOf(first.id, "minimumTarget").focus();
  await globals.refreshDayPlanEditor({});
  expect(fieldOf(first.id, "note").value).toBe("");
  fieldOf(first.id, "minimumTarget").blur();
  await globals.refreshDayPlanEditor({});
  expect(fieldOf(first.id, "note").value).toBe("От коллеги");
});

it("refreshes its sources every minute, never offline, and a failed or silent refresh passes for no unsaved change", async () => {
  // Timeouts stay real, so that sleeps and polls go on working, while the minute interval can be
  // driven by hand.
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"], now: TEST_NOW, shouldAdvanceTime: true });
  const { server, setOnline } = await openEditor(undefined, undefined, TEST_DATE);
  // The manager's minute refresh is a command, prepare_workflow, which is why commands are counted
  // here and not readings.
  const sources = () => server.switches.requests(COMMANDS).length;
  const before = sources();
  setOnline(false);
  vi.advanceTimersByTime(60_000);
  // Gives a request that should not exist some real time to show up before the count is compared.
  await sleep(50);
  expect([textOf("[data-dp-status]"), sources()]).toEqual([SAVED, before]);

  setOnline(true);
  server.switches.cut({ ...COMMANDS, times: 1 });
  vi.advanceTimersByTime(60_000);
  await shows("[data-dp-approval]", "Статус требует сверки");
  // The cut covered one request, so the next minute's refresh succeeds and clears the warning.
  vi.advanceTimersByTime(60_000);
  await expect.poll(() => textOf("[data-dp-approval]")).not.toContain("Статус требует сверки");
  server.switches.cut({ ...COMMANDS, times: 1 });
  vi.advanceTimersByTime(60_000);
  await shows("[data-dp-approval]", "Статус требует сверки");
  // This refresh gets no answer at all. Closing must work all the same, because it carries nothing
  // that the person typed.
  const silence = server.switches.hold(COMMANDS);
  vi.advanceTimersByTime(60_000);
  await silence.hit;
  await press("close");
  await expect.poll(isOpen).toBe(false);
});

it("an editor that stays open over 08:00 with something typed calls no day of yesterday today", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"], now: TEST_NOW, shouldAdvanceTime: true });
  const { first, server } = await openEditor(undefined, undefined, TEST_DATE);
  // With the commands cut off the note cannot be saved, so the editor keeps it as an unsaved
  // change.
  server.switches.cut(COMMANDS);
  const today = () => textOf('[data-dp-date][aria-pressed="true"]');
  expect([today(), textOf("#dayPlanDialogTitle")]).toEqual([expect.stringContaining("Сегодня"), "План на сегодня"]);
  const note = fieldOf(first.id, "note");
  await userEvent.fill(note, "Позвонить");
  const morning = Date.parse("2026-07-17T08:01:00+03:00");
  // Both clocks move past 08:00 together, the server's and the browser's, so that the two agree on
  // which day is running.
  server.switches.setClock(morning);
  vi.setSystemTime(morning);
  vi.advanceTimersByTime(60_000);
  // The interval has fired, but the field in use must remain the same element with its text
  // untouched.
  expect([document.activeElement, note.value]).toEqual([note, "Позвонить"]);
  note.blur();
  // Once the field is left the paint may follow: no date button is pressed as today's, and the
  // title no longer names the day.
  await expect.poll(() => [today(), textOf("#dayPlanDialogTitle")]).toEqual(["", "План на день"]);
});

it("an observer's open editor hears within a minute that the approval is gone", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"], now: TEST_NOW, shouldAdvanceTime: true });
  const { colleague } = await openEditor("observer", undefined, TEST_DATE);
  expect(find<HTMLInputElement>("[name=regionalApproval]").checked).toBe(true);
  await colleague.setTarget(100_000);
  // An observer cannot send prepare_workflow, so this minute goes through the branch that merely
  // reads the plan again.
  vi.advanceTimersByTime(60_000);
  await shows("[data-dp-approval]", "Нужно одобрить заново");
});
