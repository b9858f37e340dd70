/*
 * Mounts real screens against a server in the same process and checks how a day's payments are
 * marked, doubted, reviewed and given receipts. A test acts on a cell and compares what the cell
 * shows, what the toasts say and what the server has stored. The server's switches refuse, hold or
 * lose requests, which lets a test fix the order in which a mark and a read meet. Results arrive
 * later than the press and are polled for; pauses keep separate presses from being taken for one
 * double click.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { FinanceReceiptsRequest } from "../../../contracts/receipts";
import { sleep } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { storeMark } from "../../../lib/screen/payments/stores";
import { expensesOf } from "../../../server/expenses/records";
import { cityByCode } from "../../../server/ground/rights";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { expense } from "../../../server/summary/summary.fixture";
import { dayOf } from "../../../server/workday/days";
import { financeOf } from "../../../server/workday/finance";
import { mountScreen } from "../../../tests/support/mount-screen";
import { amountIn, dayCell, find, textOf } from "../summary.fixture";

const CITY = "severogorsk";
/**
 * Carries a shipment mark from the start, while the other day has none, so the two show a known
 * and an open state side by side.
 */
const SENT = "2026-07-13";
const UNSENT = "2026-07-15";
/**
 * These pairs of method and path pick out the requests that a switch acts on or that a test
 * counts.
 */
const MARKS_READ = { method: "GET", path: "/api/shipment-marks" };
const MARK = { method: "POST", path: "/api/shipment-marks" };
const PAYOUTS_READ = { method: "GET", path: "/api/regional-salary-marks" };
const PAYOUT = { method: "POST", path: "/api/regional-salary-marks" };
const UPLOAD = { method: "POST", path: "/api/shipment-receipt" };
const PNG = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";

/**
 * Hands out the server's own record, not a snapshot: tests hold on to it, see later marks appear
 * in it and change its figures directly.
 */
const storedDay = (server: InProcessServer, date = UNSENT) => dayOf(cityByCode(server.world, CITY), date);
/**
 * Matches the sign for an unknown mark as well as the switch, so the same lookup works while a
 * cell is in doubt.
 */
const toggle = (date = UNSENT, column = "sent") => find(`${dayCell(date, column)} :is(.ship-toggle, .ship-unknown)`);
const cell = (date = UNSENT) => find(`${dayCell(date, "sent")} .ship-cell`);
const dialog = () => document.querySelector<HTMLDialogElement>("#receiptsDialog[open]");
/**
 * Stays empty while the dialog is busy, so a poll on its text waits for the upload to end.
 */
const dialogText = () => (dialog()?.dataset.busy === "false" ? textOf("#receiptsDialog") : "");
/**
 * Decoding gives a string with one character per byte, and the character codes turn it back into
 * bytes for the file.
 */
const screenshot = (name = "перевод.png") =>
  new File([Uint8Array.from(atob(PNG), (letter) => letter.charCodeAt(0))], name, { type: "image/png" });

/**
 * Joins whichever states are set, so a cell that claimed two at once would give
 * "is-sent,ship-unknown" and fail the comparison.
 */
function look(date = UNSENT, column = "sent"): string {
  const { classList } = toggle(date, column);
  return ["is-sent", "is-waiting", "ship-unknown"].filter((name) => classList.contains(name)).join();
}

function carrying(files: File[]): DataTransfer {
  const transfer = new DataTransfer();
  for (const file of files) transfer.items.add(file);
  return transfer;
}

function drop(target: Element, ...files: File[]): void {
  target.dispatchEvent(new DragEvent("drop", { bubbles: true, cancelable: true, dataTransfer: carrying(files) }));
}

/**
 * Goes to whatever has the focus, as a real paste does; the gallery test relies on this to paste
 * into a note.
 */
function paste(file: File): void {
  const event = new ClipboardEvent("paste", { bubbles: true, cancelable: true, clipboardData: carrying([file]) });
  document.activeElement?.dispatchEvent(event);
}

test("a sent day shows a dash, never the clock, until its own month is read", async () => {
  const server = startInProcess();
  // Refused before the screen is mounted, so its very first read of the marks fails.
  const failing = server.switches.refuse(MARKS_READ, 500);
  const { reload, open } = await mountScreen("summary", "owner", { server });
  // There must be no button either: a press on an unread mark could not know whether it sets or
  // clears.
  expect([textOf(dayCell(SENT, "sent")), cell(SENT).querySelector("button")]).toEqual(["—", null]);
  failing.off();
  await reload();
  expect([look(SENT), look(UNSENT)]).toEqual(["is-sent", "is-waiting"]);

  server.switches.refuse(MARKS_READ, 500);
  await open("summary");
  expect(look(SENT)).toBe("ship-unknown");
  // As the workday leaves the store after a day of June.
  Object.assign(globals.state, {
    summaryMarksMonthByCity: { [CITY]: "2026-06" },
    summaryMarksByCity: { [CITY]: {} },
    summaryReceiptsByCity: { [CITY]: {} },
  });
  // The state now holds an empty set of marks for June. That a July day is missing from it proves
  // nothing, so the cell has to stay in doubt.
  await reload();
  expect(look(SENT)).toBe("ship-unknown");
});

test("a colleague's mark that could not be read leaves the tick to be tried again", async () => {
  const { server, reload } = await mountScreen("summary", "manager");
  // Made through the server directly, so the open screen does not know of it yet.
  await server.api("owner").post(MARK.path, { city: CITY, date: UNSENT, sent: true });
  const failing = server.switches.refuse(MARKS_READ, 500);
  // False tells the caller that the refresh is not complete, which is what makes it try again.
  expect(await reload()).toBe(false);
  failing.off();
  // The entries are evaluated in order, so the look is taken after the reload has ended.
  expect([await reload(), look()]).toEqual([true, "is-sent"]);
});

test("a press says what the switch offers, also when a colleague's mark was read and is not painted yet", async () => {
  const { server } = await mountScreen("summary", "owner");
  // Changes the state without a paint: the switch still offers to mark, though the state already
  // says sent.
  storeMark(globals.state, { city: CITY, date: UNSENT, kind: "shipment" }, true);
  toggle().click();
  await expect.poll(() => storedDay(server).payments.shipment.markedAmount).toBeDefined();
  // Sending the opposite of the stored state would give false here and take the colleague's mark
  // off.
  expect(server.switches.requests(MARK).map(({ body }) => body.sent)).toEqual([true]);
});

test("takings raised after the mark ask for a comparison until the rest is marked; who may mark it is told once", async () => {
  const { server, reload, open, toasts } = await mountScreen("summary", "owner");
  const day = storedDay(server);
  // Kept as a number before the takings rise, because the day's record changes in place.
  const before = financeOf(day).transfer;
  toggle().click();
  expect(look()).toBe("is-sent");
  await expect.poll(() => day.payments.shipment.markedAmount).toBe(before);

  await server.api("owner").post("/api/work-day/reopen", { city: CITY, date: UNSENT, reason: "Нашёлся чек" });
  // Raises the transfer on the server while the mark keeps the earlier sum; the gap between them
  // is what asks for a comparison.
  for (const { fields } of day.shifts) fields.revenue += 1000;
  await reload();
  const sign = () => cell().querySelector<HTMLElement>(".ship-review");
  const amounts = `${globals.formatMoney(before)} → ${globals.formatMoney(financeOf(day).transfer)}`;
  expect([look(), sign()?.dataset.hint]).toEqual(["is-sent", `Сумма отправки изменилась после отметки: ${amounts}`]);
  const told = () => (find("#summaryChanges").hidden ? "" : textOf("#summaryChanges"));
  // The news stands in the notice above the figures and raises no toast.
  expect([toasts, told()]).toEqual([[], expect.stringMatching(/^Сумма отправки изменилась: .*15\.07.*Галочка/)]);

  // Once it has been in sight.
  await expect.poll(() => localStorage.getItem("tk:sum-changes-told")).toContain(UNSENT);
  await open("summary");
  // Opening the screen anew drops the notice that was seen, but the sign in the cell remains until
  // the rest is marked.
  expect([told(), sign()]).toEqual(["", expect.anything()]);
  // A second rise makes another sum, and that is news although the same day was told before.
  for (const { fields } of day.shifts) fields.revenue += 1000;
  await reload();
  expect(told()).toMatch(/изменилась: 15\.07 ср\./);
  // Sooner, it would pass for the second half of a double click.
  await sleep(400);
  toggle().click();
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Отметить доплату");
  find("#confirmOkBtn").click();
  // Marking the rest settles the comparison, so the sign and the notice go together.
  await expect.poll(() => [sign(), told()]).toEqual([null, ""]);

  // Neither login may mark shipments: both see the sign in the table and get no notice.
  for (const login of ["manager", "observer"]) {
    await mountScreen("summary", login, { server });
    expect([find("#summaryTable .ship-review"), told()]).toEqual([expect.anything(), ""]);
  }
});

/**
 * The two columns word a refusal differently: a shipment has its own text, while a payout repeats
 * the error the server sent.
 */
const SWITCHES = [
  { column: "sent", write: MARK, read: MARKS_READ, refusal: "Не удалось сохранить отметку" },
  { column: "regional", write: PAYOUT, read: PAYOUTS_READ, refusal: "Нельзя" },
];

test.each(SWITCHES)(
  "a failed $column mark is reported and ends on what the server holds",
  async ({ column, write, refusal }) => {
    const { server, toasts } = await mountScreen("summary", "owner");
    const refusing = server.switches.refuse(write, 403, { ok: false, error: "Нельзя" });
    toggle(UNSENT, column).click();
    await expect.poll(() => toasts).toContain(refusal);
    // The tick must not outlive the refusal; the cell returns to what the server holds.
    expect(look(UNSENT, column)).toBe("is-waiting");
    refusing.off();
  },
);

test.each(SWITCHES)(
  "a $column mark whose answer was lost cannot be taken off by pressing again, and one thing is said of it",
  async ({ column, write, read }) => {
    const { server, toasts } = await mountScreen("summary", "owner");
    // The server carries out the write and just its answer is lost, so the mark exists while the
    // screen cannot know it.
    server.switches.dropReply(write);
    // Holding the read that would settle the matter keeps the cell in doubt long enough for a
    // second press.
    const reading = server.switches.hold(read);
    toggle(UNSENT, column).click();
    await expect.poll(() => look(UNSENT, column)).toBe("ship-unknown");
    toggle(UNSENT, column).click();
    expect(toasts).toEqual([]);
    reading.off();
    await expect.poll(() => look(UNSENT, column)).toBe("is-sent");
    // One write shows that the second press sent nothing, and the single toast comes after the
    // read has confirmed the mark.
    expect([toasts, server.switches.requests(write).length]).toEqual([
      [expect.stringMatching(/^Отметка сохранена · Северогорск, .*₽$/)],
      1,
    ]);
  },
);

test.each(SWITCHES)(
  "a double click sets the $column mark, and another press takes it off",
  async ({ column, write }) => {
    const { server } = await mountScreen("summary", "owner");
    // The two routes name the flag differently, "sent" for shipments and "paid" for payouts.
    const sent = () => server.switches.requests(write).map(({ body }) => body.sent ?? body.paid);
    // No sooner than a hand: a press right after the last one would pass for its second half.
    await sleep(400);
    await userEvent.dblClick(toggle(UNSENT, column));
    // A second request would have cleared the mark at once, so the list must hold one true.
    await expect.poll(sent).toEqual([true]);
    await sleep(400);
    await userEvent.click(toggle(UNSENT, column));
    await expect.poll(sent).toEqual([true, false]);
  },
);

test.each(SWITCHES)(
  "a $column mark that a colleague has made meanwhile warns, and comes off only by name",
  async (mark) => {
    const { column, write } = mark;
    const { server, toasts } = await mountScreen("summary", "owner");
    const { transfer, regionalShare } = financeOf(storedDay(server));
    const amount = column === "sent" ? transfer : regionalShare;
    // Carries the fields of both routes, so one body serves either column.
    const paid = { city: CITY, date: UNSENT, sent: true, paid: true, amount };
    expect((await server.api("director").post(write.path, paid)).status).toBe(200);
    // The screen still offers to mark, so this press asks the server to pay what the director has
    // already marked.
    toggle(UNSENT, column).click();
    await expect.poll(() => toasts.at(-1)).toContain("проверь, не ушли ли деньги дважды");
    await expect.poll(() => look(UNSENT, column)).toBe("is-sent");
    const payment = storedDay(server).payments[column === "sent" ? "shipment" : "regional"];
    expect(payment.markedAmount).toBe(amount);

    // Cancelling comes first, because confirming clears the mark that both rounds need. The kept
    // amount is what the server must hold after each answer.
    for (const [answer, kept] of [
      ["#confirmCancelBtn", amount],
      ["#confirmOkBtn", undefined],
    ] as const) {
      await sleep(400);
      toggle(UNSENT, column).click();
      // The question names who made the mark, so nobody takes off another person's mark unawares.
      await expect.poll(() => textOf("#confirmDialog[open]")).toContain(server.account("director").fullName);
      find(answer).click();
      await expect.poll(() => look(UNSENT, column)).toBe(kept ? "is-sent" : "is-waiting");
      await expect.poll(() => payment.markedAmount).toBe(kept);
    }
  },
);

test.each(SWITCHES)("a $column mark with no answer and no read is in doubt", async ({ column, write, read }) => {
  const { server, reload } = await mountScreen("summary", "owner");
  server.switches.dropReply(write);
  const failing = server.switches.refuse(read, 500);
  toggle(UNSENT, column).click();
  // Waits until the follow-up read has been refused; before that, the doubt would not yet be the
  // final state.
  await failing.hit;
  expect(look(UNSENT, column)).toBe("ship-unknown");
  failing.off();
  await reload();
  // The write had reached the server after all, so the first read that works shows it as sent.
  expect(look(UNSENT, column)).toBe("is-sent");
});

test.each(SWITCHES)("a read that left before a $column mark does not undo it", async ({ column, read }) => {
  const { server, reload } = await mountScreen("summary", "owner");
  // The server answers before the mark is made and the reply is then kept back, so it carries the
  // old state. One time is enough: the read that follows the mark must pass.
  const held = server.switches.holdReply({ ...read, times: 1 });
  const reloading = reload();
  await held.hit;
  toggle(UNSENT, column).click();
  const { payments } = storedDay(server);
  await expect.poll(() => payments[column === "sent" ? "shipment" : "regional"].markedAmount).toBeDefined();
  // Waits until the switch is free again, so the old reply arrives after the mark has been fully
  // settled.
  await expect.poll(() => toggle(UNSENT, column).ariaDisabled).toBeNull();
  held.off();
  await reloading;
  expect(look(UNSENT, column)).toBe("is-sent");
});

/**
 * Names, for each column, the payment in the stored day, the figure it is due and the words of the
 * question, written without spaces because the test strips them.
 */
const PAYMENTS = [
  { column: "sent", kind: "shipment", figure: "transfer", write: MARK, sums: ["Отправлено", "котправке"] },
  { column: "regional", kind: "regional", figure: "regionalShare", write: PAYOUT, sums: ["Выплачено", "начислено"] },
] as const;

test.each(PAYMENTS)(
  "a $column mark stands for the sum on screen, and one that has moved by then is up for review",
  async ({ column, kind, figure }) => {
    const { server, reload } = await mountScreen("summary", "owner");
    const day = storedDay(server);
    const paid = financeOf(day)[figure];
    // Lowers the sum on the server after the screen was painted, so the press is made on a figure
    // that has gone out of date.
    expensesOf(cityByCode(server.world, CITY)).push(expense(UNSENT, 1000));
    toggle(UNSENT, column).click();
    // The mark must hold the sum the person saw and not the one the server now works out.
    await expect.poll(() => day.payments[kind].markedAmount).toBe(paid);
    expect(financeOf(day)[figure]).toBeLessThan(paid);
    // The server has the mark before this device has its answer.
    await expect
      .poll(async () => {
        // Reloads within the poll, as a single reload might come before the mark has settled on
        // this device.
        await reload();
        return find(`${dayCell(UNSENT, column)} .ship-cell`).className;
      })
      .toContain("needs-review");
  },
);

test.each(PAYMENTS)(
  "a $column mark whose sum has grown since keeps what was paid, and a press marks the difference alone",
  async ({ column, kind, figure, write, sums }) => {
    const { server, reload } = await mountScreen("summary", "owner");
    const payment = storedDay(server).payments[kind];
    const due = financeOf(storedDay(server))[figure];
    // Removes all white space, including the kind that may group digits, so sums can be compared
    // as plain numbers.
    const question = () => document.querySelector("#confirmDialog[open]")?.textContent?.replace(/\s/g, "") ?? "";
    // Stands for a sum that grew by 250 after the director marked it: the mark stays, and 250 is
    // left to pay.
    Object.assign(payment, { markedAmount: due - 250, markedBy: server.account("director").id });
    await reload();
    expect(find(`${dayCell(UNSENT, column)} .ship-cell`)).toHaveClass("needs-review");
    // Of the two columns, the payout also shows beside its share what has been paid so far.
    if (kind === "regional") expect(amountIn(`${dayCell(UNSENT, column)} small`)).toBe(due - 250);
    toggle(UNSENT, column).click();
    await expect.poll(question).toContain("Отметитьдоплату250₽?");
    find("#confirmCancelBtn").click();
    await expect.poll(question).toBe("");
    // Cancelling must leave the sum already paid as it was.
    expect(payment.markedAmount).toBe(due - 250);
    await sleep(400);

    toggle(UNSENT, column).click();
    await expect.poll(question).toContain(`${sums[0]}${due - 250}₽,${sums[1]}${due}₽`);
    // A partner was quicker: the same rest must not be paid twice.
    payment.markedAmount = due;
    // The question was asked when 250 was still open. The server now holds the full sum and
    // answers 409, so the rest is not counted twice.
    find("#confirmOkBtn").click();
    await expect.poll(() => server.switches.requests(write)).toMatchObject([{ status: 409 }]);
    // Puts the gap back, so the same press can be tried once more without a rival.
    payment.markedAmount = due - 250;
    await reload();
    await sleep(400);
    toggle(UNSENT, column).click();
    await expect.poll(question).toContain("250₽?");
    find("#confirmOkBtn").click();
    await expect.poll(() => payment.markedAmount).toBe(due);
    await expect.poll(() => find(`${dayCell(UNSENT, column)} .ship-cell`)).not.toHaveClass("needs-review");
  },
);

test("the device's older copy does not take back a confirmed mark", async () => {
  const { server, toasts } = await mountScreen("summary", "owner");
  // The copy has to be saved before the press; it then holds the day without its mark.
  await globalThis.TarkelOfflineReads?.whenReadSaved(`/api/shipment-marks?city=${CITY}&month=2026-07`);
  // From here the read of the marks gets no fresh answer, and the older copy is what is left to
  // fall back on.
  server.switches.cut(MARKS_READ);
  toggle().click();
  await expect.poll(() => toasts.at(-1)).toBe("Отметка сохранена. Свежие данные пока недоступны — повтори обновление");
  expect(look()).toBe("is-sent");
});

test("of a mark that got no answer the person hears also after they have left", async () => {
  const { server, toasts, open } = await mountScreen("summary", "owner");
  // The write is held until the person has left, and its reply is then lost, so the outcome has to
  // be found out from another screen.
  const held = server.switches.hold(MARK);
  server.switches.dropReply(MARK);
  toggle().click();
  await open("tasks");
  held.off();
  await expect.poll(() => toasts).toEqual([expect.stringMatching(/^Отметка сохранена · Северогорск, .*₽$/)]);
});

// Attaching is a right of its own: the manager may add receipts without being able to switch. All
// three see the mark itself.
test.each([
  ["owner", true, true],
  ["manager", false, true],
  ["observer", false, false],
])("%s may switch: %s, may attach: %s", async (login, switches, attaches) => {
  await mountScreen("summary", login);
  const has = (selector: string) => document.querySelector(`#summaryTable ${selector}`) !== null;
  expect([has("button.ship-toggle:enabled"), has(".receipt-attach"), look(SENT)]).toEqual([
    switches,
    attaches,
    "is-sent",
  ]);
});

test("a saved month shows its marks and grants nothing", async () => {
  const { setOnline, open } = await mountScreen("summary", "owner");
  // The three reads are saved separately; going offline before the last one is stored would leave
  // a part of the month unknown.
  for (const path of ["summary", "shipment-marks", "regional-salary-marks"])
    await globalThis.TarkelOfflineReads?.whenReadSaved(`/api/${path}?city=${CITY}&month=2026-07`);
  setOnline(false);
  await open("summary");
  expect([look(SENT), look("2026-07-03", "regional")]).toEqual(["is-sent", "is-sent"]);
  // The marks of a saved copy can be read but not acted on, even by the owner.
  expect(document.querySelector("#summaryTable :is(button.ship-toggle:enabled, .receipt-attach)")).toBeNull();
});

test("the payouts are asked three times at most when the server wants a repeat", async () => {
  const server = startInProcess();
  server.switches.refuse(PAYOUTS_READ, 503, { ok: false, code: "FINANCIAL_READ_RETRY", retryable: true });
  await mountScreen("summary", "owner", { server });
  // Below this read, the edge route repeats every 503 once.
  expect(server.switches.requests(PAYOUTS_READ)).toHaveLength(3 * 2);
  await expect.poll(() => textOf("#summaryWarning")).toContain("Не удалось сверить начисление регионалу");
});

test("a month whose payouts cannot be read is shown with its own shares, says so, and takes the payouts once they answer", async () => {
  const server = startInProcess();
  const broken = server.switches.refuse(PAYOUTS_READ, 500);
  const { reload } = await mountScreen("summary", "owner", { server });
  const seen = () => [
    amountIn(dayCell("2026-07-03", "regional")),
    look("2026-07-03", "regional"),
    textOf("#summaryWarning"),
  ];
  // Taken from the server's own reckoning, so the test shows that the fallback share is the right
  // sum and not just some number.
  const share = financeOf(storedDay(server, "2026-07-03")).regionalShare;
  expect(seen()).toEqual([share, "ship-unknown", expect.stringContaining("Показана доля по расчёту месяца")]);
  // The live refresh comes back for them.
  expect(await reload()).toBe(false);
  broken.off();
  expect([await reload(), ...seen()]).toEqual([true, share, "is-sent", ""]);
});

test("a dropped screenshot whose reply is lost is attached once, also after the dialog was closed", async () => {
  const { server, toasts } = await mountScreen("summary", "manager");
  // A file of the wrong type is turned away with a toast before the dialog opens.
  drop(cell(), new File(["не чек"], "заметка.txt", { type: "text/plain" }));
  expect([toasts.at(-1), dialog()]).toEqual(["Нужен скриншот (PNG/JPEG) или PDF", null]);

  const lost = server.switches.dropReply(UPLOAD);
  // The server stores the picture but its reply is lost, so the dialog has to offer the upload
  // again.
  drop(cell(), screenshot());
  await expect.poll(dialogText).toContain("Повторить оставшиеся");
  lost.off();
  find("#receiptsDialog [data-dialog-dismiss]").click();
  find(`${dayCell(UNSENT, "sent")} [data-ship-attach]`).click();
  // Closing the dialog did not forget the unfinished file; opening it for the same day brings the
  // offer back.
  await expect.poll(dialogText).toContain("Повторить оставшиеся");
  find("[data-receipts-retry]").click();
  // The text must show one receipt with no offer to repeat after it, or the retry has not truly
  // ended.
  await expect.poll(dialogText).toMatch(/Прикреплено: 1(?!.*Повторить)/);
  // The file was sent twice, yet the day holds one receipt: the repeat is recognised as the same
  // upload.
  expect(storedDay(server).payments.shipment.receipts).toHaveLength(1);
  expect(cell().querySelectorAll("a[aria-label='Открыть Чек']")).toHaveLength(1);
});

test("a paste goes to the day last pointed at, unless a note is being typed; its pictures make a gallery", async () => {
  const { server } = await mountScreen("summary", "manager");
  const names = () => storedDay(server).payments.shipment.receipts.map(({ name }) => name);
  // Pointing at the cell is what chooses the day for a later paste.
  cell().dispatchEvent(new PointerEvent("pointerover", { bubbles: true }));
  const note = find(`${dayCell(SENT, "comment")} input`);
  note.focus();
  // With the focus in the note, the paste belongs to the note, and its picture is missing from the
  // names checked below.
  paste(screenshot("в заметку.png"));
  note.blur();
  paste(screenshot("1.png"));
  await expect.poll(dialogText).toContain("Прикреплено: 1");
  drop(find("#receiptsDialog"), screenshot("2.png"), screenshot("3.png"));
  await expect.poll(dialogText).toContain("Прикреплено: 3");
  expect(names()).toEqual(["1.png", "2.png", "3.png"]);
  const chips = [...cell().querySelectorAll<HTMLElement>(".receipt-chip")];
  // Two receipts get a chip of their own, and the third is folded into "+1".
  expect(chips.map(({ textContent }) => textContent)).toEqual(["Чек 1", "Чек 2", "+1"]);

  find("#receiptsDialog [data-dialog-dismiss]").click();
  chips[0]?.click();
  await expect.poll(() => textOf("#mediaLightboxCount")).toBe("1 / 3");
  // Going left from the first picture wraps round to the last, here from 1 to 3.
  await userEvent.keyboard("{ArrowLeft}");
  expect([textOf("#mediaLightboxCount"), find<HTMLImageElement>("#mediaLightboxImg").alt]).toEqual(["3 / 3", "3.png"]);
  await userEvent.keyboard("{Escape}");
});

test("the dialog serves one record at a time, and nothing once its opener is gone", async () => {
  // Mounted on another screen, to show that the dialog does not depend on the summary.
  const { server, toasts } = await mountScreen("receipts", "owner");
  let isCurrent = true;
  const ask = (more: Partial<FinanceReceiptsRequest>) =>
    globals.openFinanceReceipts({
      city: CITY,
      date: UNSENT,
      // Reads the variable at each call, so a test can make the opener go away while the dialog is
      // open.
      isCurrent: () => isCurrent,
      canAttach: () => true,
      ...more,
    });
  expect(await ask({ isCurrent: () => false })).toBeUndefined();

  const held = server.switches.hold(UPLOAD);
  await ask({ files: [screenshot("1.png")] });
  await held.hit;
  await userEvent.keyboard("{Escape}{Escape}");
  // While the first upload is held, another date is refused. The open record may still take more
  // files, as the next request shows.
  expect([await ask({ date: SENT }), toasts]).toEqual([undefined, ["Дождись завершения загрузки чеков"]]);
  // The upload succeeds but telling the opener fails. The receipts then count as saved, and the
  // person is asked to refresh the main screen.
  await ask({ files: [screenshot("2.png")], onChange: () => Promise.reject(new Error("no screen")) });
  held.off();
  await expect.poll(dialogText).toMatch(/Чеки сохранены\. Обнови основной экран\..*1\.png.*2\.png/);

  // The record is named by the parameters alone here, with city and date left empty, so the dialog
  // also serves routes of another shape.
  await ask({ endpoint: UPLOAD.path, params: { city: CITY, date: SENT }, title: "Квитанции", city: "", date: "" });
  await expect.poll(dialogText).toMatch(/^Квитанции До 10 чеков.*Прикреплено: 1/);
  // The opener is gone from now on, so adding a file must end in the request to reopen the dialog.
  isCurrent = false;
  find("[data-receipts-add]").click();
  expect(dialogText()).toMatch(/Закрой окно и открой чеки заново\. Обновить/);
});

test("the workday marks a payout without the summary", async () => {
  const { server } = await mountScreen("today", "owner");
  const control = () => document.querySelector<HTMLElement>("#workdayRegionalSalary .regpay-toggle");
  await expect.poll(control).not.toBeNull();
  control()?.click();
  // The date comes from the shared state, since this screen works on its own current day and not
  // on the fixed ones above.
  await expect.poll(() => storedDay(server, globals.state.date).payments.regional.markedAmount).toBeDefined();
  await expect.poll(() => control()?.ariaPressed).toBe("true");
  // Confirms that the payout was marked with no summary page present.
  expect(document.querySelector("#summaryPage")).toBeNull();
});
