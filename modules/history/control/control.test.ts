/*
 * Drives the real screens against an in-process server and checks what is told about changes to
 * shifts, stock, checks and expenses: the strip on a screen, the dialog that closes a change, the
 * undo, and the jump to the record behind a change. A test first writes straight to the server,
 * then mounts a screen and acts on it through its buttons or through `globals`. Results are read
 * from the page, from the collected toasts, or from the server again. What arrives after a request
 * is mostly polled, so a plain `expect` on the page means that the text must already be there.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { AuditFeedReply, IntegrityCenterReply } from "../../../contracts/history";
import type { StockReply } from "../../../contracts/inventory";
import { shownEvents } from "../../../lib/domain/audit/merge";
import { globals } from "../../../lib/globals";
import { recordHistory } from "../../../server/history/seed";
import { startInProcess, TEST_DATE, TEST_NOW } from "../../../server/in-process";
import { openWorkday } from "../../../server/workday/workday.fixture";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";

/**
 * Her shift starts with takings of 11 400: the first test reads that sum as the old value in the
 * strip, and the undo test expects it back.
 */
const ANNA = "Анна Ветрова";
/**
 * A function, so that a poll reads the page anew each time. Runs of white space become one plain
 * space, and as `\s` also matches a no-break space, a sum such as "11 400 ₽" can be compared with
 * ordinary spaces.
 */
const strip = () => find("#workdayChangeStrip").textContent?.replace(/\s+/g, " ");
const dialog = () => find("#auditContextDialog").textContent?.replace(/\s+/g, " ");

/**
 * Adds to the workday fixture what these tests share: the id of Anna's shift, the log as the owner
 * reads it, and her takings. `events` and `takings` ask the server on each call, so they show the
 * state after the latest write and not the one at the opening.
 */
async function openDay() {
  const workday = openWorkday();
  const { id } = await workday.shiftOf(ANNA);
  const owner = workday.server.api("owner");
  const events = async (query = "") => (await owner.get<AuditFeedReply>(`/api/audit?${query}`)).body.events;
  return { ...workday, id, events, takings: async () => (await workday.shiftOf(ANNA)).revenue };
}

test("the strip counts quick saves as one change, and an approver closes it with words", async () => {
  const { server, save, id, events } = await openDay();
  // The saves are awaited in turn, so their order is fixed: 11 400 → 12 000 → 13 000. With the
  // later save of 9 000 they still count as one change, told from the first old value to the last
  // new one: 11 400 → 9 000.
  for (const revenue of [12_000, 13_000]) await save({ id, revenue });
  const { reload, toasts } = await mountScreen("today", "owner", { server });
  await expect.poll(strip).toContain("1 изменение Автор: Ольга Громова");
  await save({ id, revenue: 9000, reason: "опечатка" });
  // The save went straight to the server and not through the mounted screen, so the screen is made
  // to read again before the strip is checked.
  await reload();
  await expect.poll(strip).toContain("Сбор 11 400 ₽ → 9 000 ₽");

  find("[data-audit-context-open]").click();
  expect(dialog()).toContain("объединено сохранений: 3");
  find("[data-audit-event-resolve]").click();
  // Pressed with neither words nor a picture: the form must refuse and stay open, so that the same
  // dialog can be filled in and sent below.
  find("#auditReviewSubmit").click();
  await expect.poll(() => find("#auditReviewForm").textContent).toContain("Напиши причину или прикрепи скрин");
  await userEvent.fill(find("#auditReviewReason"), "Сверено");
  find("#auditReviewSubmit").click();
  await expect.poll(() => toasts).toContain("Разбор закрыт");
  find("[data-audit-context-open]").click();
  await expect.poll(dialog).toContain("Проверено");
  // The review may hang on the first or the second row of the log: the second is looked at when
  // the first carries none.
  expect((await events())[0]?.review ?? (await events())[1]?.review).toMatchObject({
    resolved: true,
    reason: "Сверено",
  });
});

test("a change of the stock stays in its strip, however often shifts are corrected after it", async () => {
  const { server, api, save, id } = await openDay();
  const [item] = (await api.get<StockReply>("/api/inventory?city=severogorsk")).body.items;
  await api.post(`/api/inventory/${item?.id}/serial`, { city: "severogorsk", serial: "LOST-1" });
  // Each of the 300 saves has a sum of its own, 12 001 to 12 300, so none repeats the one before.
  // The stock strip asks for 300 rows, so these newer ones can fill its whole first page, and the
  // earlier stock change must be fetched by its kind.
  for (let edit = 1; edit <= 300; edit++) await save({ id, revenue: 12_000 + edit });
  await mountScreen("inventory", "owner", { server });
  await expect.poll(() => find("#inbChangeStrip").textContent).toContain("1 изменение");
});

test("what is changed a week later shows in the strip of its own day", async () => {
  const server = startInProcess();
  // The strip of 9 July first asks for the log from 8 to 10 July. The changes below are made later
  // than that, so they can be found only by the further read that starts on 11 July.
  const [owner, day] = [server.api("owner"), { city: "severogorsk", date: "2026-07-09" }];
  const { body } = await owner.get<{ items: { id: string; amount: number }[] }>(
    `/api/checks?city=${day.city}&date=${day.date}`,
  );
  const [check] = body.items;
  // The reopening is itself a change of that day: with the deletion of the check it makes the two
  // that the strip must count.
  await owner.post("/api/work-day/reopen", { ...day, reason: "Лишний чек" });
  // The expected sum is sent in minor units, a hundred to one: a check of 500 goes as 50 000.
  const seen = { expected_amount_minor: (check?.amount ?? 0) * 100, reason: "Пробит дважды" };
  expect((await owner.send("DELETE", `/api/checks/${check?.id}`, seen)).body).toMatchObject({ ok: true });
  await mountScreen("today", "owner", { server });
  await globals.openBusinessDate(day.date);
  await expect.poll(strip).toContain("2 изменения");
});

test("whoever presses at a deleted shift sees that change alone, with the mouse left where it was", async () => {
  const { server, save, shiftOf, post, id } = await openDay();
  const gone = await shiftOf("Вера Зимина");
  await save({ id: gone.id, revenue: 1000 });
  await post(`/api/work-day/shift/${gone.id}/cancel`, { reason: "не вышла" });
  await save({ id, revenue: 9000, reason: "опечатка" });
  await mountScreen("today", "owner", { server });
  // Three writes to two shifts: Vera's takings, the cancelling of her shift, and Anna's takings.
  // They stay three changes, since merging does not cross from one shift to another or swallow a
  // deletion.
  await expect.poll(strip).toContain("3 изменения");
  await userEvent.click(find("[data-audit-context-open]"));
  const cards = () => [...document.querySelectorAll("#auditContextBody article")];
  const deletion = cards().find(({ textContent }) => textContent?.includes("Удалили выход"));
  // `userEvent` moves the pointer and leaves it over the dialog while the list is redrawn beneath
  // it, which a bare `click()` would not do. If the card is missing, the press lands on the body
  // and the poll for the new title fails.
  await userEvent.click(deletion?.querySelector("[data-audit-goto-event]") ?? document.body);
  await expect.poll(() => find("#auditContextTitle").textContent).toBe("Что именно изменилось");
  expect(cards().map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining("Удалили выход: Вера Зимина"),
  ]);
});

test("how long ago the last change was stays true while nothing happens", async () => {
  // Just the date and the intervals are faked. `setTimeout` stays real, so polling and other waits
  // go on working. The clock is set before the day is opened and the save is made, so that the age
  // of the change is counted on the same clock.
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"], now: TEST_NOW, shouldAdvanceTime: true });
  const { server, save, id } = await openDay();
  await save({ id, revenue: 12_000 });
  await mountScreen("today", "manager", { server });
  await expect.poll(strip).toContain("только что");
  // The due interval callbacks run inside this call, so the next line can look at the strip at
  // once, without a poll and without a new read.
  vi.advanceTimersByTime(10 * 60_000);
  expect(strip()).toContain("10 минут назад");
});

test("a change that came between the opening and the first look at the cursor is told, too", async () => {
  const { server, save, id } = await openDay();
  const { reload } = await mountScreen("today", "manager", { server });
  await expect.poll(strip).toContain("Изменений не было");
  await save({ id, revenue: 12_000 });
  // The reload is told that nothing has moved, though a save came after the screen was mounted.
  // The strip has to find that change by asking again.
  await reload({ moved: false, cursorPrimed: true, currentSince: performance.now() });
  await expect.poll(strip).toContain("1 изменение");
});

test("a failed quiet read leaves the changes, a failed repeat says so", async () => {
  const { server, save, id } = await openDay();
  await save({ id, revenue: 12_000 });
  const { toasts } = await mountScreen("today", "manager", { server });
  await expect.poll(strip).toContain("1 изменение");
  // Reads of the log are refused with a 500 until `off()` is called, so the quiet read and the
  // repeat below meet the same failure and differ just in how they tell it.
  const broken = server.switches.refuse({ path: "/api/audit" }, 500);
  await globals.loadAuditContext("workday", true, { quiet: true });
  expect(strip()).toContain("1 изменение");
  // Without `quiet` the same failure takes the place of the changes, although the earlier data has
  // been read.
  await globals.loadAuditContext("workday", true);
  expect(strip()).toContain("История недоступна");
  broken.off();
  find("[data-audit-context-refresh]").click();
  await expect.poll(strip).toContain("1 изменение");
  // The failures are told in the strip itself, and no toast repeats them.
  expect(toasts).toEqual([]);
});

test("undoing a merged change asks once and brings back the first sum, though a reply is lost", async () => {
  const { server, save, id, events, takings } = await openDay();
  // Three saves that show as one change. The undo must go back past 13 000 and 12 000 to the 11
  // 400 from before the first of them.
  for (const revenue of [12_000, 13_000, 14_000]) await save({ id, revenue });
  const { toasts } = await mountScreen("history", "owner", { server });
  // The server does the undo but its answer gets lost, so the client cannot know whether it was
  // done and has to repeat it.
  const lost = server.switches.dropReply({ method: "POST", path: "/api/audit/undo" });
  // The switch goes off as soon as it has caught one reply, so that the later requests get their
  // answers.
  void lost.hit.then(lost.off);
  find("[data-history-open]").click();
  find("[data-history-undo]").click();
  await expect.poll(() => document.querySelector("dialog[open] #confirmOkBtn")).not.toBeNull();
  await userEvent.click(find("#confirmOkBtn"));
  await expect.poll(() => find("dialog[open]").textContent).toContain("Причина отмены");
  find("dialog[open] [type=submit]").click();
  await expect.poll(takings).toBe(11_400);
  // It is not called done while one of its saves still waits.
  await expect.poll(() => toasts[0]).toBe("Отмена сохранена на устройстве · ожидает подтверждения сервера");
  // One undo row for each of the three saves. A fourth would mean that the repeat after the lost
  // reply was carried out a second time.
  expect((await events()).filter(({ detail }) => detail.undoes)).toHaveLength(3);
});

test("an undo never takes a colleague's later sum: the server's refusal is told", async () => {
  const { server, save, id, events, takings } = await openDay();
  await save({ id, revenue: 12_000 });
  const { toasts } = await mountScreen("history", "owner", { server });
  // Taken from the log before the colleague's save, so the undo starts from a change whose last
  // known sum is 12 000 while the server already holds 15 000.
  const [shown] = shownEvents(await events());
  await save({ id, revenue: 15_000 });
  if (!shown) throw new Error("the log is empty");
  // Not awaited here: the promise waits for the two dialogs that are answered below, and awaiting
  // it at once would block the test.
  const undoing = globals.undoAuditChange(shown);
  await expect.poll(() => document.querySelector("dialog[open] #confirmOkBtn")).not.toBeNull();
  await userEvent.click(find("#confirmOkBtn"));
  await expect.poll(() => find("dialog[open]").textContent).toContain("Причина отмены");
  find("dialog[open] [type=submit]").click();
  await undoing;
  await expect.poll(() => toasts.join()).toContain("Запись с тех пор изменили");
  expect(await takings()).toBe(15_000);
});

test("from another city «Открыть выход» opens that card; a deleted shift is told as deleted", async () => {
  const { server, save, id, post, shiftOf, events } = await openDay();
  await save({ id, revenue: 12_000 });
  // The screen opens in another city than the shift's, so opening the source has to switch the
  // city as well as the route and the date.
  const { host, toasts } = await mountScreen("history", "owner", { server, city: "primorsk" });
  const [change] = await events();
  if (!change) throw new Error("the log is empty");
  await globals.openAuditSource(change);
  expect([host.state.route, host.city.code(), host.state.date]).toEqual(["today", "severogorsk", TEST_DATE]);
  expect([...find(`[data-saved-id="${id}"]`).classList]).toEqual(expect.arrayContaining(["open", "is-revealed"]));
  expect(toasts).toEqual([]);

  const gone = await shiftOf("Данияр Касымов");
  // While the hand is in the list, the deleted card stays there, greyed.
  const goneCard = `[data-saved-id="${gone.id}"]`;
  // The card must be on the page before the pointer is put on it, and the pointer must rest there
  // before the shift is cancelled.
  await expect.poll(() => document.querySelector(goneCard)).not.toBeNull();
  await userEvent.hover(find(goneCard));
  await post(`/api/work-day/shift/${gone.id}/cancel`, { reason: "не вышел" });
  // The query narrows the log to shifts, so that the first row is the deletion just made.
  const [deletion] = await events("entityGroup=work_shift");
  if (!deletion) throw new Error("the deletion is not in the log");
  await globals.openAuditSource(deletion);
  // With no record left to open, the person is told so and gets the dialog with the change itself.
  expect(toasts.join()).toContain("Точная запись уже удалена или изменилась");
  expect(dialog()).toContain("Что именно изменилось");
});

test("a submitted review that is closed from «История» closes its case, and leads to the record that it is about", async () => {
  const server = startInProcess();
  await recordHistory(server);
  const owner = server.api("owner");
  // Reads the cases in one queue of the integrity center, to see on the server, and not just on
  // the screen, where the case has gone.
  const caseOf = async (queue: string) =>
    (await owner.get<IntegrityCenterReply>(`/api/integrity-center?status=${queue}`)).body.issues;
  const { host, toasts } = await mountScreen("history", "owner", { server });
  const submission = (await owner.get<AuditFeedReply>("/api/audit")).body.events.find(
    ({ action }) => action === "audit_review.submit",
  );
  if (!submission) throw new Error("nothing was submitted");
  find(`[data-history-open="${submission.id}"]`).click();
  find("[data-history-review]").click();
  await expect.poll(() => document.querySelector("dialog[open] #auditReviewReason")).not.toBeNull();
  await userEvent.fill(find("#auditReviewReason"), "Сверено");
  find("#auditReviewSubmit").click();
  await expect.poll(() => toasts).toContain("Разбор закрыт");
  await expect.poll(() => find("#historyBoard .inspector").textContent).toContain("Проверено");
  // The submission's `entity_id` is the id of its case, so closing the review from the history
  // must move that case to the resolved queue.
  expect((await caseOf("resolved")).map(({ id }) => id)).toContain(submission.entity_id);

  // The jump goes to the expense that the review is about, not to the review: hence the finance
  // screen, with that expense marked as revealed.
  find("#historyBoard .inspector [data-history-goto]").click();
  await expect.poll(() => host.state.route).toBe("finance");
  await expect.poll(() => document.querySelector(".is-revealed")?.outerHTML).toContain(submission.target?.expenseId);
});

test("several changes with a picture that the server refuses: the dialog stays with the words, and none is closed", async () => {
  const server = startInProcess();
  const owner = server.api("owner");
  const { items } = (await owner.get<StockReply>("/api/inventory?city=severogorsk")).body;
  // Two items with one piece more each give two stock changes, so that «Закрыть» in the strip has
  // several to close with one set of words.
  for (const item of items.slice(0, 2))
    await owner.post("/api/inventory", { ...item, city: "severogorsk", qty: item.qty + 1 });
  const { toasts } = await mountScreen("inventory", "owner", { server });
  // One entry for each stock change: the reason of its review, or `undefined` while it is still
  // open.
  const reviews = async () =>
    (await owner.get<AuditFeedReply>("/api/audit?entityGroup=inventory")).body.events.map(
      ({ review }) => review?.reason,
    );
  // Gives the dialog a file the way a pasted screenshot arrives. The event bubbles, so a listener
  // higher up in the dialog gets it too.
  const attach = (file: File) => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(file);
    find("#auditReviewReason").dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
  };
  await expect.poll(() => document.querySelector("[data-audit-context-resolve]")).not.toBeNull();
  find("[data-audit-context-resolve]").click();
  await expect.poll(() => document.querySelector("dialog[open] #auditReviewReason")).not.toBeNull();
  await userEvent.fill(find("#auditReviewReason"), "Сверено");
  // Name and type say PNG, so the dialog takes the file, but its content is a single letter. The
  // refusal therefore comes after sending.
  attach(new File(["x"], "скрин.png", { type: "image/png" }));
  find("#auditReviewSubmit").click();
  await expect.poll(() => find("#auditReviewDialog").textContent).toContain("Можно прикрепить PNG, JPEG или PDF");
  expect([
    find<HTMLDialogElement>("#auditReviewDialog").open,
    find<HTMLTextAreaElement>("#auditReviewReason").value,
  ]).toEqual([true, "Сверено"]);
  // The picture goes with the first change and sending stops at a refusal, so the second change
  // was not closed without it either.
  expect([await reviews(), toasts]).toEqual([[undefined, undefined], []]);

  // The content begins as a PDF although name and type still say PNG, and this one is accepted. It
  // takes the place of the refused file, while the words stay as they were typed.
  attach(new File(["%PDF-1.7"], "акт.png", { type: "image/png" }));
  find("#auditReviewSubmit").click();
  await expect.poll(reviews).toEqual(["Сверено", "Сверено"]);
  // Closing two changes ends in one toast.
  await expect.poll(() => toasts).toEqual(["Разбор закрыт"]);
});

test("whoever closes a change that a colleague has closed meanwhile hears whose words stay", async () => {
  const { server, save, id } = await openDay();
  await save({ id, revenue: 9000, reason: "опечатка" });
  const { toasts } = await mountScreen("history", "owner", { server });
  find("[data-history-open]").click();
  const change = find("[data-history-open]").dataset.historyOpen;
  find("[data-history-review]").click();
  await expect.poll(() => document.querySelector("dialog[open] #auditReviewReason")).not.toBeNull();
  await userEvent.fill(find("#auditReviewReason"), "Моё слово");
  const theirs = {
    targetKind: "audit_event",
    targetKey: `audit_event:${change}`,
    reason: "Слово коллеги",
    clientKey: "k",
  };
  // The colleague closes the change after the dialog was opened, so the first press works from
  // outdated knowledge and is answered with the colleague's words.
  await server.api("director").post("/api/audit-review/resolve", { ...theirs, city: "severogorsk" });
  find("#auditReviewSubmit").click();
  await expect.poll(() => find("#auditReviewForm").textContent).toContain("Слово коллеги");
  // The second press goes on from the state that came with the refusal. It is accepted, but the
  // toast names the words that stand, which are not those typed here.
  find("#auditReviewSubmit").click();
  await expect.poll(() => toasts).toEqual(["Изменение уже закрыто · Причина — Слово коллеги · Глеб Зорвика"]);
});

test("undoing the deletion of an expense that was entered anew asks about that one first", async () => {
  const server = startInProcess();
  const manager = server.api("manager");
  const expense = { city: "severogorsk", date: TEST_DATE, amount: 8000, category: "Аренда", comment: "Зал" };
  const enter = async (comment: string) =>
    (await manager.post<{ item: { id: string } }>("/api/expenses", { ...expense, comment })).body.item.id;
  // The same date, sum and category are entered twice, with a deletion between. Bringing back the
  // first would count the 8 000 for the hall twice, so the question must name the second by its
  // comment.
  const id = await enter("Зал");
  await manager.send("DELETE", `/api/expenses/${id}`, { reason: "не та дата" });
  await enter("Зал, за июль");
  const { toasts } = await mountScreen("history", "owner", { server });
  const { events } = (await server.api("owner").get<AuditFeedReply>("/api/audit")).body;
  const [deletion] = shownEvents(events.filter(({ action }) => action === "expense.delete"));
  if (!deletion) throw new Error("the deletion is not in the log");
  // Left running on purpose, since the dialogs it opens are answered below. The final toast shows
  // that it has ended.
  void globals.undoAuditChange(deletion);
  await expect.poll(() => find("dialog[open]").textContent).toContain("«Зал, за июль»");
  await userEvent.click(find("#confirmOkBtn"));
  await expect.poll(() => find("dialog[open]").textContent).toContain("Причина отмены");
  find("dialog[open] [type=submit]").click();
  await expect.poll(() => toasts).toContain("Изменение отменено, запись добавлена в журнал");
});
