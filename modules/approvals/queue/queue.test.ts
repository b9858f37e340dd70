/*
 * Works the approvals screen in a browser by keys, clicks and hovering, and compares the ids on
 * screen, the messages shown and what the server has stored. Unless a test changes them, four
 * expenses wait: a (1 000 ₽) and b (2 000 ₽) in one city, c (30 000 ₸) in Aksai and d (500 ₽)
 * elsewhere. Brackets in `shownIds` mark the current card. `server.switches` holds, refuses or
 * garbles replies, so that a test can act in between. Results that depend on a reply are mostly
 * polled. The last two tests call plain functions without a screen.
 */
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { announceExpenseChange } from "../../../lib/net/expense-notice";
import { expensesOf } from "../../../server/expenses/records";
import { cityByCode } from "../../../server/ground/rights";
import { seededFile } from "../../../server/seed/files";
import { expense } from "../../../server/summary/summary.fixture";
import { DECISION, find, findAll, mountQueue, press, QUEUE_READ, shownIds, textOf } from "../approvals.fixture";
import { fetchPdfCopy } from "../pdf-copy";
import { isOverdue } from "./items";

/**
 * Waits for the dialog, since it may open later than the press that asks for it. The question is
 * read before OK is clicked, while the dialog still shows it.
 */
async function confirmed(): Promise<string> {
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  const question = textOf("#confirmTitle");
  find("#confirmOkBtn").click();
  return question;
}

test("the queue is worked from the keyboard, and a decision is taken back", async () => {
  const { toasts, stored } = await mountQueue();
  expect(shownIds()).toBe("[a] b c d");

  // From elsewhere on the page the keys decide nothing: J comes into the queue first.
  press("KeyA");
  expect(textOf("#approvalsNavBadge")).toBe("4");
  press("KeyJ");
  press("KeyA");
  // Read without polling: the item is marked as "sending" before the reply is awaited, so the
  // badge need not wait for the server.
  expect(textOf("#approvalsNavBadge")).toBe("3");
  // Its city no longer has the oldest expense, and keeps its place all the same.
  await expect.poll(shownIds).toBe("[b] c d");
  press("KeyJ");
  press("KeyD");
  await expect.poll(shownIds).toBe("b [d]");
  // No polling is needed here, because a card leaves only after its decision was accepted.
  expect(stored()).toBe("a:approved b:pending c:rejected d:pending");
  expect(textOf(".apvb-undo-reject p")).toBe("Отклонён · 30 000 ₸ · Аксай");

  // Taking back c puts it into its old place, while the cursor stays on d.
  press("KeyZ");
  await expect.poll(shownIds).toBe("b c [d]");
  expect(stored()).toBe("a:approved b:pending c:pending d:pending");
  const told = ["Расход одобрен: 1 000 ₽", "Расход отклонён: 30 000 ₸", "Возвращено в очередь"];
  // Amounts may contain spaces of other kinds, so all white space is made plain before the texts
  // are compared.
  expect(toasts.map((text) => text.replace(/\s/g, " "))).toEqual(told);
});

// The wait of 5.5 seconds proves something only while it is longer than an unfocused notice stays.
// Moving the focus to a card must then let the notice go.
test("a decision can be taken back for as long as the focus is on the button", async () => {
  await mountQueue();
  press("KeyJ");
  press("KeyA");
  await expect.poll(() => findAll(".apvb-undo").length).toBe(1);
  find(".apvb-undo button").focus();
  await sleep(5500);
  expect(findAll(".apvb-undo")).toHaveLength(1);
  find("[data-id=b]").focus();
  await expect.poll(() => findAll(".apvb-undo")).toEqual([]);
});

test("the keys decide about the card that has the focus, and about none that has just come under them", async () => {
  const { stored } = await mountQueue();
  // The focus is on a button inside c, not on the card itself, and c still becomes the current
  // card.
  find("[data-id=c] [data-approval-action]").focus();
  expect(shownIds()).toBe("a b [c] d");
  // Pressed in the moment in which the next card comes, however busy the machine.
  const isNextThere = new Promise<void>((resolve) => {
    // An observer is called right after the change to the page, before timers run. Polling would
    // look only now and then and could miss the moment. It has to be watching before the key is
    // pressed.
    const observer = new MutationObserver(() => {
      if (shownIds() !== "a b [d]") return;
      observer.disconnect();
      resolve();
    });
    observer.observe(document.body, { subtree: true, childList: true, attributes: true });
  });
  press("KeyA");
  await isNextThere;
  press("KeyA");
  // Only c is pending, so the second press did not reach d, although d was already current.
  expect(findAll(".approval-row-pending").map(({ dataset }) => dataset.id)).toEqual(["c"]);
  // After this pause the same key counts again and approves d.
  await sleep(450);
  press("KeyA");
  await expect.poll(stored).toBe("a:pending b:pending c:approved d:approved");
});

test("a held key, a second press, a double click, a shortcut and typing decide nothing more", async () => {
  const { server, stored } = await mountQueue();
  // The first decision hangs until `off`, so the D that follows meets a card that is still being
  // sent. In the end a is approved, not rejected.
  const slow = server.switches.hold(DECISION);
  press("KeyJ");
  press("KeyA");
  press("KeyD");
  slow.off();
  await expect.poll(shownIds).toBe("[b] c d");

  // Four inputs that must come to nothing. `hotkeyOf` drops the repeated A, the D with Ctrl and
  // the A typed in an entry field. `onDecisionClick` drops the click whose `detail` is 2.
  press("KeyA", { repeat: true });
  find("[data-id=b] [data-approval-action]").dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 2 }));
  press("KeyD", { ctrlKey: true });
  press("KeyA", {}, find("[data-apvb-mobile-city]"));
  expect(shownIds()).toBe("[b] c d");
  expect(stored()).toBe("a:approved b:pending c:pending d:pending");
});

test("deciding the filter's last card puts no unseen card under the cursor", async () => {
  await mountQueue();
  // Only c is in Aksai, so approving it leaves the filtered view empty. If the filter fell away by
  // itself, another A could hit a card that nobody had looked at. Here Escape brings the others
  // back.
  find("[data-apvb-fcity=aksai]").click();
  press("KeyJ");
  press("KeyA");
  await expect.poll(shownIds).toBe("");
  press("Escape");
  expect(shownIds()).toBe("[a] b d");
});

test("tenge is never added to roubles", async () => {
  await mountQueue();
  // Roubles: 1 000 + 2 000 + 500 = 3 500. The tenge of c stand beside them as a sum of their own.
  expect(textOf("[data-apvb-summary]")).toBe("В очереди 4 на 3 500 ₽ · 30 000 ₸");
  expect(textOf("[data-id=c] .approvals-amount")).toBe("30 000 ₸");

  find("[data-presentation=classic]").click();
  expect(textOf("#approvalsSummary")).toBe("4 расхода ждут одобрения · 3 500 ₽ · 30 000 ₸");
  // Three rouble expenses make 3 500 / 3, rounded to 1 167. The only ad among them is b: 2 000 of
  // 3 500 is 57 %. There is no ad in tenge, hence 0 %.
  await expect
    .poll(() => textOf("#approvalsRail"))
    .toMatch(/Средний расход\s*1 167 ₽ · 30 000 ₸.*Доля Ад\s*57 % \(₽\) · 0 % \(₸\)/);
  find("[data-id=c] [data-approval-action=approve]").click();
  // The classic list does not sort by age, so d comes first here, though it is last on the board.
  await expect.poll(shownIds).toBe("d a b");
});

test("a refused decision gives the card back; one whose reply was lost is settled by the next read", async () => {
  const { server, toasts } = await mountQueue();
  // The refusal applies once. The card loses its "sending" mark and waits again, the badge goes
  // back to 4, and there is no notice for taking anything back.
  server.switches.refuse({ ...DECISION, times: 1 }, 409, { ok: false, error: "Месяц закрыт" });
  press("KeyJ");
  press("KeyA");
  await expect.poll(() => toasts).toEqual(["Не удалось: Месяц закрыт"]);
  await expect.poll(() => textOf("#approvalsNavBadge")).toBe("4");
  expect([shownIds(), findAll(".apvb-undo")]).toEqual(["[a] b c d", []]);

  // This time the server has applied the decision, but its reply cannot be read. The screen
  // reports a failure at first, and the read scheduled after it finds a gone.
  server.switches.garbleReply(DECISION);
  press("KeyA");
  await expect.poll(() => toasts.at(-1)).toBe("Не удалось: Нет подтверждения сервера (200)");
  await expect.poll(shownIds).toBe("[b] c d");
});

test.each([
  [{ amount: 90_000 }, "90 000 ₽"],
  [{ comment: "Личная покупка" }, "Личная покупка"],
  [{ category: "Аренда" }, "Аренда"],
])("what was corrected since the queue was read is shown before it is approved: %o", async (change, shown) => {
  const { server, toasts, stored } = await mountQueue();
  // Sent past the page, so the card still shows the old values. The decision carries the facts
  // that were on screen, and the server refuses it because they no longer match.
  await server.api("owner").send("PATCH", "/api/expenses/a", change);
  press("KeyJ");
  press("KeyA");
  await expect.poll(() => toasts).toEqual(["Не удалось: Расход уже исправили — проверь его и реши заново"]);
  await expect.poll(() => textOf("[data-id=a]")).toContain(shown);
  // The finger may have been on its way when the card changed.
  press("KeyA");
  // The second press is stopped on the device by `isJustChanged`, with a message of its own. The
  // slice takes the first nine characters, which are exactly "a:pending".
  expect([toasts.at(-1), stored().slice(0, 9)]).toEqual([
    "Расход только что исправили — проверь его и реши заново",
    "a:pending",
  ]);
  // Once the card no longer counts as just changed, the same key approves it with the new values.
  await sleep(1000);
  press("KeyA");
  await expect.poll(stored).toBe("a:approved b:pending c:pending d:pending");
});

test("a read that left before a decision does not bring the card back", async () => {
  const { server, reload } = await mountQueue();
  const late = server.switches.holdReply({ ...QUEUE_READ, times: 1 });
  // Not awaited yet: its reply is held until `off`, so waiting here would never end. The read has
  // to reach the server before a is decided, so that its answer still lists a.
  const reloaded = reload();
  await late.hit;
  press("KeyJ");
  press("KeyA");
  await expect.poll(shownIds).toBe("[b] c d");
  late.off();
  await reloaded;
  expect(shownIds()).toBe("[b] c d");
});

test("a selection includes what the filter hides, and what failed stays selected", async () => {
  const { server, toasts, stored } = await mountQueue();
  // The picks are made before the filter. Afterwards only c is in view, yet the question counts
  // all three: 1 000 + 500 roubles and 30 000 tenge.
  for (const id of ["a", "c", "d"]) find(`[data-apvb-pick=${id}]`).click();
  find("[data-apvb-fcity=aksai]").click();
  // Selected items are sent one after the other, so the second decision is the one about c. The
  // refusal does not stop d from being sent after it.
  server.switches.refuse({ ...DECISION, nth: 2 }, 409, { ok: false, error: "Месяц закрыт" });
  find("[data-apvb-sel-reject]").click();

  expect(await confirmed()).toBe("Отклонить 3 расхода на 1 500 ₽ + 30 000 ₸?");
  await expect.poll(() => toasts).toEqual(["Отклонено: 2, не удалось: 1. Месяц закрыт"]);
  expect(stored()).toBe("a:rejected b:pending c:pending d:rejected");
  expect(findAll(".apvb-card-picked").map(({ dataset }) => dataset.id)).toEqual(["c"]);
});

test("a city and then all cities are approved at once, but nothing that nobody has seen", async () => {
  const { server, toasts } = await mountQueue();
  find("[data-apvb-city=primorsk]").click();
  // The amount changes while the question is open. The question still says 3 000 ₽, and the
  // request names the facts that were seen, so b is approved and a stays with its new amount.
  const raised = expensesOf(cityByCode(server.world, "primorsk")).find(({ id }) => id === "a");
  Object.assign(raised ?? {}, { amount: 9000 });
  expect(await confirmed()).toBe("Одобрить все ожидающие расходы в городе Приморск (2 на 3 000 ₽)?");
  await expect.poll(shownIds).toBe("[a] c d");
  expect(textOf("[data-id=a]")).toContain("9 000 ₽");
  find("[data-apvb-approve-all]").click();
  await confirmed();
  await expect.poll(() => textOf("#approvalsBetaBoard .empty strong")).toBe("Всё одобрено");
  const others = "Остальные тем временем изменились — проверь их";
  // The second round covers a, c and d, and the badge is hidden once nothing waits.
  expect([toasts, find("#approvalsNavBadge").hidden]).toEqual([[`Одобрено: 1. ${others}`, "Одобрено: 3"], true]);
});

test.each(["board", "classic"])(
  "what comes in while somebody is at work in the %s is approved with no others before it shows",
  async (presentation) => {
    const { server, toasts, reload } = await mountQueue();
    find(`[data-presentation=${presentation}]`).click();
    const late = expense("2026-07-14", 77_000, { id: "late", approval: "pending" });
    expensesOf(cityByCode(server.world, "primorsk")).push(late);
    // The hover has to come before the reload. It counts as work in the list, so the new expense
    // is held back from view and left out of the question and the request.
    await userEvent.hover(find("[data-apvb-approve-all]"));
    await reload();
    find("[data-apvb-approve-all]").click();
    expect(await confirmed()).toBe("Одобрить все ожидающие расходы во всех твоих городах (4 на 3 500 ₽ + 30 000 ₸)?");
    await expect.poll(() => toasts).toEqual(["Одобрено: 4"]);
    // The server already had this expense when all were approved, and it must not have been swept
    // along.
    expect(late.approval).toBe("pending");
  },
);

test.each([
  { width: 1440, height: 480 },
  // At 400 %.
  { width: 320, height: 256 },
])("whoever decides card after card by key has each one before them, $height pixels", async ({ width, height }) => {
  // The viewport outlives a test, so it is put back even when this one fails.
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(width, height);
  const { server } = await mountQueue();
  // Eight more on top of the four make twelve cards. Five are decided, so there is always a next
  // one to move to.
  const many = Array.from({ length: 8 }, (_, index) =>
    expense("2026-06-01", 100 + index, { id: `many-${index}`, approval: "pending" }),
  );
  expensesOf(cityByCode(server.world, "primorsk")).push(...many);
  find("[data-apvb-refresh]").click();
  await expect.poll(() => findAll(".apvb-card").length).toBe(12);
  await userEvent.keyboard("j");
  find("[data-id=many-0]").focus();
  for (let decided = 1; decided <= 5; decided++) {
    await sleep(450);
    // The focused element is kept for comparison: the round is over only when the focus is on an
    // active card other than this one.
    const last = document.activeElement;
    await userEvent.keyboard("a");
    await expect.poll(() => many.filter(({ approval }) => approval === "approved").length).toBe(decided);
    // A key that comes sooner after the next card was meant for the last one.
    await expect
      .poll(() => document.activeElement?.matches(".apvb-card-active") && document.activeElement !== last)
      .toBe(true);
    // Both the amount and the buttons have to be fully inside the window, since deciding needs the
    // one as much as the other.
    for (const part of [".approvals-amount", ".approvals-actions"]) {
      const { top, bottom } = find(`.apvb-card-active ${part}`).getBoundingClientRect();
      expect([part, top >= 0, bottom <= innerHeight]).toEqual([part, true, true]);
    }
  }
});

test("whoever jumps to a long queue's end finds the last buttons there, on a phone", async () => {
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(390, 844);
  const { server } = await mountQueue();
  for (let index = 0; index < 12; index++) {
    const files = [seededFile("pdf", index, "Чек", "2026-07-15")];
    const late = expense("2026-07-15", 100 + index, { id: `late-${index}`, approval: "pending", files });
    expensesOf(cityByCode(server.world, "severogorsk")).push(late);
  }
  find("[data-apvb-refresh]").click();
  await expect.poll(() => findAll(".apvb-card").length).toBe(16);
  // Jumps to the height the page has now. If cards gained height after that, the end would move
  // out of sight, and the pause gives such a shift time to show.
  scrollTo(0, document.documentElement.scrollHeight);
  await sleep(300);
  const { top, bottom } = (findAll(".approvals-actions").at(-1) as HTMLElement).getBoundingClientRect();
  expect([top > 0, bottom <= innerHeight]).toEqual([true, true]);
});

test.each([390, 768, 1200])("the way back from a decision leaves the top bar free, %i pixels wide", async (width) => {
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(width, 844);
  await mountQueue();
  find("[data-id=a] [data-approval-action=approve]").click();
  await expect.poll(() => findAll(".apvb-undo")).toHaveLength(1);
  // The notice must lie more than 100 pixels below the top and must not run past the bottom edge.
  const { top, bottom } = find(".apvb-undo").getBoundingClientRect();
  expect([top > 100, bottom <= innerHeight]).toEqual([true, true]);
});

test("after «Отменить» the decision before it comes up under the pointer, and a double press takes back only one", async () => {
  const { stored } = await mountQueue();
  press("KeyJ");
  press("KeyA");
  await expect.poll(shownIds).toBe("[b] c d");
  // The cursor is on b, so J moves it to c. The decisions are therefore a and then c, and the
  // newer notice is the last child.
  press("KeyJ");
  press("KeyA");
  await expect.poll(() => textOf(".apvb-undo:last-child p")).toContain("30 000 ₸");
  await sleep(450);
  // The first click takes back c, and the notice for a comes up in the same place. The second
  // click lands there and must do nothing, so a is still approved.
  await userEvent.dblClick(find(".apvb-undo:last-child button"));
  await expect.poll(() => textOf(".apvb-undo:last-child p")).toContain("1 000 ₽");
  await expect.poll(stored).toBe("a:approved b:pending c:pending d:pending");
  // After the pause a fresh click on that notice counts and returns a as well.
  await sleep(450);
  await userEvent.click(find(".apvb-undo:last-child button"));
  await expect.poll(stored).toBe("a:pending b:pending c:pending d:pending");
});

test("an observer sees the queue and has neither buttons nor keys", async () => {
  await mountQueue("observer");
  press("KeyA");
  // No id is in brackets: an observer has no current card for the keys to act on.
  expect(shownIds()).toBe("a b c d");
  expect(
    findAll(
      ".approval-row-pending, [data-approval-action], [data-apvb-pick], [data-apvb-city], [data-apvb-approve-all]",
    ),
  ).toEqual([]);
});

test("on another screen the badge follows the changes of expenses", async () => {
  const { server, open } = await mountQueue();
  await open("home");
  expect(await globals.refreshApprovalsBadge()).toBe(4);
  await server.api("owner").post("/api/expenses/a/approval", { approval: "approved" });
  // The approval went past the page, so only this announcement can make the badge count again. It
  // names a city and a date, not the expense.
  announceExpenseChange({ city: "primorsk", date: "2026-07-01" });
  await expect.poll(() => textOf("#approvalsTopBadge")).toBe("3");
});

test("an open PDF outlives a quiet reload, and its copy is freed with its card", async () => {
  const { server, reload } = await mountQueue();
  find("[data-approval-pdf-preview]").click();
  await expect.poll(() => find("[data-approval-pdf-status]").dataset.state).toBe("ready");
  expect(textOf("[data-approval-pdf-status]")).toMatch(/^PDF · [1-9]/);
  // The element itself is kept. If it is still connected after the reload, the card was updated in
  // place and not rebuilt, which would have lost the open document.
  const frame = find<HTMLIFrameElement>("#approvalsPage iframe");
  await server.api("owner").post("/api/expenses/d/approval", { approval: "approved" });
  await reload();
  expect([shownIds(), frame.isConnected]).toEqual(["[a] b c", true]);

  // The filter for ads takes the card away, and clearing it brings the card back. The status is
  // then the one from before the preview, so the loaded copy did not survive.
  find("[data-apvb-fkind=ad]").click();
  find("[data-apvb-fkind='']").click();
  expect(textOf("[data-approval-pdf-status]")).toBe("PDF · предпросмотр по запросу");
});

test.each([
  [503, "application/pdf", "10", "Предпросмотр файлов недоступен через резервный маршрут"],
  [404, "application/pdf", "10", "Документ не загрузился (404)"],
  [200, "text/html", "10", "Этот формат можно открыть только отдельно"],
  [200, "application/pdf", "", "Размер PDF неизвестен — безопаснее открыть отдельно"],
  [200, "application/pdf", "5242881", "PDF больше 5 МБ — открой его отдельно"],
])("a PDF answered with %i, %s and length «%s» is not shown", async (status, type, length, problem) => {
  // The body is the same for all rows, so the refusals rest on status and headers alone. The last
  // length is 5 × 1024 × 1024 + 1, one byte over the limit.
  const request = async () =>
    new Response("%PDF-", { status, headers: { "Content-Type": type, "Content-Length": length } });
  await expect(fetchPdfCopy(request, "/file", new AbortController().signal)).rejects.toThrow(problem);
});

test("an expense of the 6th is overdue from the first minute of the 10th", () => {
  // The times have no zone and are read as local, just as `daysSince` reads the date. At 23:59 on
  // the 9th three full days have passed, which is still allowed; at midnight it is four.
  const overdueAt = (time: string) => isOverdue({ date: "2026-07-06" }, Date.parse(time));
  expect([overdueAt("2026-07-09T23:59"), overdueAt("2026-07-10T00:00")]).toEqual([false, true]);
});
