/*
 * Drives the checks tab in a browser against an in-process server and follows sums from the form
 * to the server's records. Switches hold, cut, drop or refuse chosen requests, which lets a test
 * stop between saving on the device, sending and the receipt. Assertions compare the waiting and
 * confirmed rows, the intent in durable storage and what `entered` reads from the server. Opening
 * the tab again with the same server plays a restart: the page is mounted anew while the device's
 * storage stays. Several tests move the clock, so days and outbox delays pass without real
 * waiting.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PortalCheckReceipt, PortalChecksReply } from "../../../contracts/portal-checks";
import { mostPerCheck } from "../../../lib/domain/usual-money";
import { durableKeys, readDurable, writeDurable } from "../../../lib/durable-storage";
import { globals } from "../../../lib/globals";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { mountScreen } from "../../../tests/support/mount-screen";
import { setHoursAhead } from "../../../tests/support/wrong-clock";
import { mountCabinet } from "../cabinet.fixture";
import {
  CHECK,
  confirmedAmounts,
  dialog,
  drainOutbox,
  entered,
  INTENT_PREFIX,
  leaveUnconfirmed,
  openChecks,
  openDialog,
  press,
  punch,
  shownTotal,
  submit,
  textOf,
  waitingAmounts,
} from "./checks.fixture";

/**
 * The shift's total before a test enters anything, in whole units. Expected totals build on it: a
 * check of 500 gives 11 900.
 */
const SEEDED = 11_400;
const QUEUED = "Чек ожидает подтверждения · сохранён на устройстве";
const RESTORED = "Восстановлен неподтверждённый чек. Повтор использует исходный ключ.";
const ANOTHER_AMOUNT =
  "Предыдущий чек ещё не подтверждён. Повтори исходную сумму или сверь её с сервером перед новым чеком. Чек не отправлен.";

test("a check is on the device before it leaves, goes out once for two taps, and counts only when proven", async () => {
  const { server, toasts } = await openChecks();
  const held = server.switches.holdReply(CHECK);
  await openDialog();
  press('[data-quick="500"]');
  submit();
  submit();
  await held.hit;
  // One comparison proves two things while the reply is held: the two submits made a single
  // request, and its body equals the stored intent to the letter, field order included.
  const sent = server.switches.requests(CHECK).map(({ body }) => JSON.stringify(body));
  expect(sent).toEqual(durableKeys(INTENT_PREFIX).map(readDurable));
  expect([waitingAmounts(), shownTotal(), toasts]).toEqual([[500], SEEDED, []]);

  // Up to here the sum is listed as waiting and left out of the total. The receipt moves it to the
  // confirmed rows and removes the intent.
  held.off();
  await expect.poll(shownTotal).toBe(SEEDED + 500);
  expect([waitingAmounts(), confirmedAmounts()[0], toasts[0], durableKeys(INTENT_PREFIX)]).toEqual([
    [],
    500,
    "Чек сохранён: 500\u00a0₽",
    [],
  ]);
});

test("without a network the next customer's equal check waits beside the first, and each arrives once after a restart", async () => {
  const { server, toasts, setOnline } = await openChecks();
  setOnline(false);
  await punch("700");
  // The same sum is asked for on purpose. The hidden notice shows that the form takes it as a new
  // customer's check, not as a repeat of the waiting one.
  await globals.openCheckDialogForToday(700);
  expect([dialog().checkAmountInput.value, document.querySelector<HTMLElement>("#checkRestored")?.hidden]).toEqual([
    "700",
    true,
  ]);
  await punch();
  await expect.poll(waitingAmounts).toEqual([700, 700]);
  expect([toasts.at(-1), shownTotal(), textOf(".is-waiting .check-time")]).toEqual([
    QUEUED,
    SEEDED,
    "⏳ не подтверждён",
  ]);

  vi.restoreAllMocks();
  // Two checks of 700 must give 12 800. A total of 12 100 would mean that the equal sums were
  // merged.
  await openChecks(server);
  await expect.poll(() => [shownTotal(), waitingAmounts()]).toEqual([SEEDED + 1400, []]);
  expect([await entered(server), durableKeys(INTENT_PREFIX)]).toEqual([[700, 700], []]);
});

test.each([0, 24])(
  "what left in a moment of signal is still listed once the cabinet is opened without a network, on a clock %i hours ahead",
  async (hours) => {
    const { server } = await openChecks();
    // With 24 hours the device's date is a whole day off, so the list must not depend on the
    // device's own idea of today.
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    setHoursAhead(server, hours);
    await openChecks(server);
    // The saved copy must be complete before reads are cut, or the later opening would have no
    // list to start from.
    await globalThis.TarkelOfflineOperations?.whenReadSaved("/api/my/checks");
    const ownReads = { method: "GET", path: /^\/api\/my\// };
    const reads = server.switches.cut(ownReads);
    await punch("500");
    // The 500 has gone out directly; cutting one POST sends the 700 through the outbox. Both ways
    // of arriving must leave a receipt that the list can use.
    server.switches.cut({ ...CHECK, times: 1 });
    await punch("700");
    await drainOutbox();
    await expect.poll(waitingAmounts).toEqual([]);

    const listed = () => [confirmedAmounts().slice(0, 2), shownTotal(), waitingAmounts()];
    await openChecks(server);
    expect([textOf("#checkNotice"), ...listed()]).toEqual([
      expect.stringContaining("Сохранённые данные"),
      [700, 500],
      SEEDED + 1200,
      [],
    ]);
    // With reads back, the server's own list holds both checks. The total must stay at 12 600, so
    // the receipts are not added a second time.
    reads.off();
    await openChecks(server);
    await expect.poll(listed).toEqual([[700, 500], SEEDED + 1200, []]);
  },
);

test("a waiting check that leaves while the list is on its way stays listed when the signal is gone again", async () => {
  const { server, setOnline } = await openChecks();
  setOnline(false);
  await punch("700");
  setOnline(true);
  vi.restoreAllMocks();
  // The list's reply is held while the outbox delivers the 700. When it is let through it does not
  // know that check, which has to come from the receipt.
  const list = server.switches.holdReply({ method: "GET", path: "/api/my/checks", times: 1 });
  await mountCabinet("checks", "photographer", { server, settled: false });
  await list.hit;
  await drainOutbox();
  server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  list.off();
  const listed = () => [confirmedAmounts()[0], shownTotal(), waitingAmounts()];
  await vi.waitUntil(() => confirmedAmounts().length, { interval: 5, timeout: 20_000 });
  expect(listed()).toEqual([700, SEEDED + 700, []]);
  // The second opening reads what the device has saved, so the check must survive there and not
  // just on the first screen.
  await globalThis.TarkelOfflineOperations?.whenReadSaved("/api/my/checks");
  await openChecks(server);
  expect(listed()).toEqual([700, SEEDED + 700, []]);
});

test("a waiting check that leaves while another screen is open is listed in the cabinet without a network", async () => {
  const { server, setOnline } = await openChecks();
  await globalThis.TarkelOfflineOperations?.whenReadSaved("/api/my/checks");
  setOnline(false);
  await punch("700");
  vi.restoreAllMocks();
  // With another screen mounted, the checks tab is not there to see the delivery. What the outbox
  // records must be enough for the tab to list the check later.
  await mountScreen("academy", "photographer", { server });
  await drainOutbox();
  server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  await openChecks(server);
  expect([confirmedAmounts()[0], shownTotal(), waitingAmounts()]).toEqual([700, SEEDED + 700, []]);
});

test.each(["after", "before"])(
  "a corrected check keeps its new sum when the signal goes right away and the next check comes %s the answer",
  async (turn) => {
    const { server } = await openChecks();
    await punch("500");
    // The correction has reached the server but its answer has not come back. Reads are cut in
    // between, so the new sum can reach the screen through that answer alone.
    const correction = server.switches.holdReply({ method: "PATCH", path: /^\/api\/my\/checks\// });
    await correct("900");
    await correction.hit;
    server.switches.cut({ method: "GET", path: /^\/api\/my\// });
    // Closing the dialog lets the next check overtake the answer to the correction; the other turn
    // enters it afterwards.
    if (turn === "before") {
      press("#closeCheckDialog");
      await punch("700");
    }
    correction.off();
    await expect.poll(() => confirmedAmounts().includes(900)).toBe(true);
    if (turn === "after") await punch("700");
    // The first pass looks at the page as it stands, the second at one opened again from what the
    // device kept. The 900 replaces the 500, so the total is 11 400 + 700 + 900 = 13 000.
    for (const reopen of [() => undefined, () => openChecks(server)]) {
      await reopen();
      expect([confirmedAmounts().slice(0, 2), shownTotal()]).toEqual([[700, 900], SEEDED + 1600]);
    }
  },
);

test("the first check of a day begins its list, although the device knows only yesterday's", async () => {
  const { server } = await openChecks();
  await globalThis.TarkelOfflineOperations?.whenReadSaved("/api/my/checks");
  const morning = Date.parse("2026-07-17T11:00:00+03:00");
  vi.setSystemTime(morning);
  // Device and server both move to the next morning, so this is a real change of day and not a
  // wrong clock.
  server.switches.setClock(morning);
  server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  await openChecks(server);
  await punch("500");
  for (const reopen of [() => undefined, () => openChecks(server)]) {
    await reopen();
    // The total is 500, not 11 900: yesterday's saved list must not be carried into the new day.
    expect([confirmedAmounts(), shownTotal(), waitingAmounts()]).toEqual([[500], 500, []]);
  }
});

test("while a check waits, the next one does not try the silent line anew", async () => {
  const { server, toasts } = await openChecks();
  server.switches.cut({ ...CHECK, times: 1 });
  await punch("700");
  // A POST that was tried now would hang. `punch` returns all the same, which shows that the 300
  // joined the waiting 700 without a try of its own.
  const silent = server.switches.hold(CHECK);
  await punch("300");
  await expect.poll(waitingAmounts).toEqual([300, 700]);
  expect([dialog().checkDialog.open, toasts]).toEqual([false, [QUEUED, QUEUED]]);
  silent.off();
  await drainOutbox();
  // The order of arrival does not matter here, hence the sorting. It compares as text, which
  // equals numeric order for sums with the same number of digits.
  expect((await entered(server)).sort()).toEqual([300, 700]);
});

test("whoever was told that a check waits hears that it has arrived, at whichever try", async () => {
  const { server, toasts } = await openChecks();
  // The server has taken the check and just its answer is lost, so the delivery is a repeat of
  // something already entered. The person must still hear of it, and once.
  server.switches.dropReply({ ...CHECK, times: 1 });
  await punch("700");
  await drainOutbox();
  await expect.poll(() => toasts).toEqual([QUEUED, "Отложенная запись синхронизирована"]);
});

test.each(["answers late", "never answers"])(
  "the next customer's check does not wait for a server that %s",
  async (end) => {
    const { server, toasts } = await openChecks();
    const held = server.switches.hold({ ...CHECK, times: 1 });
    const lost = end === "never answers" && server.switches.dropReply({ ...CHECK, times: 2 });
    await openDialog();
    submit("700");
    await held.hit;
    press("#closeCheckDialog");
    await globals.openCheckDialogForToday(700);
    // The first 700 is still under way. The form must come back with a free button and the new
    // customer's sum, not locked by the earlier request.
    expect([dialog().checkAmountInput.value, dialog().checkSubmit.disabled]).toEqual(["700", false]);
    await punch();
    await punch("900");
    expect([dialog().checkDialog.open, toasts.includes(RESTORED)]).toEqual([false, false]);
    held.off();
    await drainOutbox();
    if (lost) lost.off();
    // Two equal sums from two customers must both arrive, while the retries of one check must not
    // add a third: 700 + 700 + 900 = 2300.
    expect((await entered(server)).sort()).toEqual([700, 700, 900]);
    await expect.poll(() => [waitingAmounts(), shownTotal()]).toEqual([[], SEEDED + 2300]);
  },
);

test("a check whose reply was lost stands once, also while the outbox still holds it", async () => {
  const { server, toasts } = await openChecks();
  const losing = server.switches.dropReply(CHECK);
  await punch("650");
  expect([toasts[0], waitingAmounts()]).toEqual([QUEUED, [650]]);
  // Opening the tab reads the list anew. The server's list already has the check, so the waiting
  // row gives way to the confirmed one although the outbox still has its entry.
  await globals.setPortalTab("checks");
  await expect.poll(() => [shownTotal(), waitingAmounts()]).toEqual([SEEDED + 650, []]);
  expect(await globalThis.TarkelPWA?.queuedEntries()).toHaveLength(1);
  losing.off();
  await drainOutbox();
  // The seed accounts for 14 rows; a fifteenth is this check, and the outbox's repeat must not
  // make a sixteenth.
  expect([await entered(server), confirmedAmounts().length]).toEqual([[650], 15]);
});

test("a receipt that names another sum proves nothing: the check waits and ends as one", async () => {
  const { server, toasts } = await openChecks();
  const line = globalThis.fetch;
  // The receipt is altered to say 6500 minor units, 65 instead of 650. A matching key is not
  // enough: the sum has to agree before the check counts as confirmed.
  const lying = vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const response = await line(input, init);
    return init?.method === "POST"
      ? new Response((await response.text()).replace('"amountMinor":65000', '"amountMinor":6500'))
      : response;
  });
  await punch("650");
  expect([toasts, waitingAmounts(), shownTotal()]).toEqual([[QUEUED], [650], SEEDED]);
  lying.mockRestore();
  await drainOutbox();
  await expect.poll(() => [shownTotal(), waitingAmounts()]).toEqual([SEEDED + 650, []]);
  expect(await entered(server)).toEqual([650]);
});

test("a sum that the server does not take is put right in the form", async () => {
  const { server, toasts } = await openChecks();
  await punch("0");
  // This entry has a letter where a zero should be. It must be refused as not being digits, not
  // read as 50 or 5.
  await punch("5о0");
  await punch("5 000 000");
  const tooMuch = expect.stringContaining("Сумма чека");
  // The refused sum stays in the field so that the person can correct it, and none of the three
  // refusals leaves a waiting check.
  expect([textOf("#betaCheckError"), dialog().checkAmountInput.value]).toEqual([tooMuch, "5 000 000"]);
  await punch("500");
  expect(toasts).toEqual(["Введи сумму больше нуля", "Введи сумму цифрами", tooMuch, "Чек сохранён: 500\u00a0₽"]);
  expect([waitingAmounts(), await entered(server)]).toEqual([[], [500]]);
});

test("what a full device can neither send nor hand over is not given up", async () => {
  const { server, toasts } = await openChecks();
  server.switches.refuse(CHECK, 422);
  // IndexedDB transactions throw, so the outbox cannot take over what the server refuses. The
  // stored intent is then the sole trace of the 800.
  const full = vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await punch("800");
  full.mockRestore();
  // Space is back, but the fate of the 800 is still open, so neither another sum nor the button
  // for a new check may push it aside.
  await punch("900");
  expect(toasts.at(-1)).toBe(ANOTHER_AMOUNT);
  press("[data-new-check-intent]");
  await expect.poll(() => toasts.at(-1)).toContain("Сначала сверь или повтори предыдущий чек");
  expect([waitingAmounts(), textOf(".is-waiting .btn")]).toEqual([[800], "Повторить"]);
});

test("a check that a full device cannot keep blames the device, not the network", async () => {
  const { server } = await openChecks();
  // Both the line and the storage fail here. The message has to name the storage, because waiting
  // for a signal would not save this check.
  server.switches.cut(CHECK);
  const full = vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await punch("800");
  full.mockRestore();
  expect(textOf("#betaCheckError")).toContain("Память устройства заполнена. Новые данные не сохранены");
});

test.each(["the list", "the next start"])(
  "a check that a full phone could not note on a silent line holds up no other once %s has it",
  async (place) => {
    const { server } = await openChecks();
    // The server has the 800, but the device neither got the answer nor could put the check in its
    // outbox.
    server.switches.dropReply({ ...CHECK, times: 1 });
    const lists = place === "the list" ? undefined : server.switches.cut({ method: "GET", path: "/api/my/checks" });
    const full = vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(() => {
      throw new DOMException("full", "QuotaExceededError");
    });
    await punch("800");
    full.mockRestore();
    lists?.off();
    if (lists) await openChecks(server);
    // Finding the check in the server's list settles the intent, either at once or at the next
    // opening. Until it is gone a check of 900 would be stopped.
    await expect.poll(() => durableKeys(INTENT_PREFIX)).toEqual([]);
    await punch("900");
    await expect.poll(() => entered(server)).toEqual([800, 900]);
  },
);

test("a check left over from the city before a move is given up after a question, and the next one goes", async () => {
  const { server } = await openChecks();
  const actor = `emp:${server.account("photographer").employeeId}`;
  const made = { client_key: "before-the-move", source_event_at: "2026-07-15T10:00:00Z", expected_actor: actor };
  // The intent names a city other than the photographer's present one, which is what sets it apart
  // from an ordinary unconfirmed check.
  writeDurable(INTENT_PREFIX + actor, JSON.stringify({ ...made, amount: 800, expected_city: "primorsk" }));
  await openDialog();
  press("[data-new-check-intent]");
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Чек из прежнего города");
  // The question alone must remove nothing; the intent goes after the person has agreed.
  expect(durableKeys(INTENT_PREFIX)).toHaveLength(1);
  press("#confirmOkBtn");
  await expect.poll(() => durableKeys(INTENT_PREFIX)).toEqual([]);
  await punch("500");
  await expect.poll(() => entered(server)).toEqual([500]);
});

test("a check of an earlier release that can never be sent is named, and holds up no other once it is settled", async () => {
  const { server } = await openChecks();
  const actor = `emp:${server.account("photographer").employeeId}`;
  // This record has no client_key, owner or moment, so it cannot be repeated as a proper check.
  // Its amount is enough to name it in the question.
  writeDurable(INTENT_PREFIX + actor, JSON.stringify({ amount: 800, key: "old" }));
  press("#checkAddBtn");
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Старый чек на 800 ₽ отправить нельзя");
  press("#confirmOkBtn");
  await vi.waitUntil(() => dialog().checkDialog.open);
  await punch("500");
  await expect.poll(() => entered(server)).toEqual([500]);
});

test.each(["with", "without"])(
  "checks of a closed day, entered %s a network, say why they wait, take no next customer's place and go out by a press",
  async (line) => {
    const { server, setOnline, toasts } = await openChecks();
    const [city] = server.world.cities;
    const day = city && dayOf(city, TEST_DATE);
    setOnline(line === "with");
    if (line === "without") await punch("1000");
    // The day closes on the server between the two cases: the offline 1000 was entered before it,
    // the online one after it. Both must end up waiting with a reason.
    Object.assign(day ?? {}, { closedWith: city?.seed.terms });
    if (line === "with") await punch("1000");
    expect(toasts.at(-1)).toContain(
      line === "with" ? "Чек на 1\u00a0000\u00a0₽ не принят и ждёт в «Чеках». День закрыт" : QUEUED,
    );
    // The refused 1000 must not return as a restored sum when the form opens for the next
    // customer.
    await globals.openCheckDialogForToday(500);
    expect([dialog().checkAmountInput.value, textOf("#checkRestored:not([hidden])")]).toEqual(["500", undefined]);
    await punch();
    setOnline(true);

    vi.restoreAllMocks();
    await openChecks(server);
    const reasons = () =>
      [...document.querySelectorAll(".is-waiting .is-problem")].map(({ textContent }) => textContent);
    await expect.poll(reasons).toEqual(Array(2).fill(expect.stringContaining("День закрыт. Попроси руководителя")));
    // On the next morning a waiting row has to name its day, since it no longer belongs to today.
    vi.setSystemTime(Date.parse("2026-07-17T09:00:00+03:00"));
    await globals.setPortalTab("checks");
    await expect.poll(() => textOf(".is-waiting .check-note")).toBe("16 июля");

    Object.assign(day ?? {}, { closedWith: undefined });
    // The newest waiting row stands first, so the first press sends the 500 and the second the
    // 1000. That is why the day ends with them in this order.
    press(".is-waiting [data-check-retry]");
    await expect.poll(waitingAmounts).toEqual([1000]);
    press(".is-waiting [data-check-retry]");
    await expect.poll(waitingAmounts).toEqual([]);
    expect(day?.checks.slice(-2).map(({ amount }) => amount)).toEqual([500, 1000]);
  },
);

test("what an earlier release left unconfirmed waits for the person: it may have been entered by hand since", async () => {
  const { server } = await openChecks();
  leaveUnconfirmed(server, 700);
  // Without these marks the stored check looks like one left by an earlier release, which must not
  // be sent on its own.
  for (const key of Object.keys(localStorage))
    if (/^tarkel:(told|resumes-writes):/.test(key)) localStorage.removeItem(key);
  await openChecks(server);
  await expect.poll(() => document.querySelector(".is-waiting [data-check-add]")).not.toBeNull();
  // Even with the outbox drained nothing may have been sent: the row offers a button and leaves
  // the decision to the person.
  await drainOutbox();
  expect([waitingAmounts(), await entered(server)]).toEqual([[700], []]);
});

test("yesterday's unconfirmed check does not pass for today's customer of an equal sum", async () => {
  const { server, toasts } = await openChecks();
  const [city] = server.world.cities;
  const yesterday = city && dayOf(city, "2026-07-15");
  // Yesterday is opened again so that the server can accept the old check on its own day.
  Object.assign(yesterday ?? {}, { closedWith: undefined });
  leaveUnconfirmed(server, 700, { source_event_at: "2026-07-15T15:00:00.000Z" });
  await openChecks(server);
  await openDialog();
  expect(textOf("#checkRestoredText")).toContain("неподтверждённый чек за 15 июля");
  // Sending the restored sum settles yesterday's check. The dialog stays open and says so, because
  // today's customer has not been entered yet.
  await punch();
  expect([dialog().checkDialog.open, textOf("#betaCheckError")]).toEqual([
    true,
    expect.stringContaining("Прежний чек уже сохранён"),
  ]);
  expect([yesterday?.checks.at(-1)?.amount, toasts.some((text) => text.startsWith("Чек сохранён"))]).toEqual([
    700,
    false,
  ]);
  await punch("700");
  // `entered` reads today's list, so the one 700 in it is the second entry; the first went to 15
  // July.
  expect(await entered(server)).toEqual([700]);
});

test("a sum that was typed last night is entered on that day, after asking, and one typed anew today", async () => {
  const { server } = await openChecks();
  const [city] = server.world.cities;
  const amountsOn = (date: string) =>
    city
      ? dayOf(city, date)
          .checks.slice(-1)
          .map(({ amount }) => amount)
      : [];
  await openDialog();
  await userEvent.fill(dialog().checkAmountInput, "700");
  // The form stays open overnight: the sum was typed on the 16th and is submitted on the 17th.
  vi.setSystemTime(Date.parse("2026-07-17T09:00:00+03:00"));
  submit();
  expect(textOf("#betaCheckError")).toContain("Сумма введена 16 июля");
  // The first submit just warns about the date; this second one counts as consent, and the check
  // goes to the day on which it was typed.
  submit();
  await expect.poll(() => amountsOn(TEST_DATE)).toEqual([700]);

  await openDialog();
  await userEvent.fill(dialog().checkAmountInput, "300");
  submit();
  // Typing a new sum starts from the present day, so the consent given before does not carry over.
  await expect.poll(() => amountsOn("2026-07-17")).toEqual([300]);
});

test("a sum that is being sent takes no further digit, and the next customer's waits for no answer", async () => {
  const { server } = await openChecks();
  const { checkAmountInput } = dialog();
  const held = server.switches.holdReply({ method: "POST", path: "/api/my/check", times: 1 });
  await openDialog();
  await userEvent.fill(checkAmountInput, "700");
  submit();
  await held.hit;
  // Neither a key nor a quick sum may change the field while its 700 is under way, or the screen
  // would show another sum than the one sent.
  checkAmountInput.focus();
  await userEvent.keyboard("5");
  press('[data-quick="500"]');
  expect(checkAmountInput.value).toBe("700");
  await userEvent.keyboard("{Escape}");
  await openDialog();
  await userEvent.fill(checkAmountInput, "900");
  // The late answer belongs to the 700. It must not close the dialog that is now open for the 900,
  // nor clear what has been typed.
  held.off();
  await expect.poll(() => dialog().checkSubmit.disabled).toBe(false);
  expect([dialog().checkDialog.open, checkAmountInput.value]).toEqual([true, "900"]);
  submit();
  await expect.poll(() => entered(server)).toEqual([700, 900]);
});

test("an equal sum does not pass for the repeat of a check that another tab stored meanwhile", async () => {
  const { server, toasts } = await openChecks();
  await openDialog();
  // The intent appears after the dialog has opened, so the person has not seen it and cannot mean
  // to repeat it.
  leaveUnconfirmed(server, 300);
  await punch("300");
  expect(toasts).toContainEqual(expect.stringMatching(/^Восстановлен.*Чек не отправлен\.$/));
  // The first press was stopped and the stored check shown. Pressing again is now a knowing
  // repeat, and a single 300 is entered.
  await punch("300");
  expect([await entered(server), durableKeys(INTENT_PREFIX)]).toEqual([[300], []]);
});

test("a screen that fails after the receipt sends nothing again", async () => {
  const { server, toasts } = await openChecks();
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Parsing a lone brace throws, so the celebration fails after the receipt has come. That must be
  // told as a screen problem and must not lead to a second request.
  vi.stubGlobal("celebrateCheck", () => JSON.parse("{"));
  await punch("450");
  vi.unstubAllGlobals();
  const failed = "Чек сохранён. Обновление экрана не удалось — обнови список чеков.";
  expect(toasts).toEqual(["Чек сохранён: 450\u00a0₽", failed]);
  expect([server.switches.requests(CHECK).length, durableKeys(INTENT_PREFIX)]).toEqual([1, []]);
});

async function openCorrection(): Promise<void> {
  await vi.waitUntil(() => document.querySelector("[data-edit-check]"));
  press("[data-edit-check]");
  await vi.waitUntil(() => dialog().checkDialog.open, { interval: 5 });
}

/**
 * Unlike `punch`, this does not wait for the answer, so a caller can act while the correction is
 * under way and has to poll for its result.
 */
async function correct(amount: string): Promise<void> {
  await openCorrection();
  submit(amount);
}

test("a correction, which has only a minute, does not wait for the next check's answer", async () => {
  const { server } = await openChecks();
  await punch("500");
  const silent = server.switches.hold({ ...CHECK, times: 1 });
  await openDialog();
  submit("700");
  await silent.hit;
  // Closing the dialog leaves the 700 under way and frees the form for the correction.
  press("#closeCheckDialog");
  await correct("900");
  // Both sums must be on the server before the hold is released, so the correction did not queue
  // behind the silent request.
  await expect.poll(async () => (await entered(server)).sort()).toEqual([700, 900]);
  silent.off();
});

test("a fresh check is corrected through the outbox: up at once, down with a reason, and not after its minute", async () => {
  const { server, toasts } = await openChecks();
  await punch("500");
  const slow = server.switches.hold({ method: "PATCH", path: /^\/api\/my\/checks\//, times: 1 });
  await correct("900");
  await slow.hit;
  expect(dialog().checkSubmit.ariaBusy, "the open dialog shows that it waits").toBe("true");
  slow.off();
  await expect.poll(() => [dialog().checkDialog.open, shownTotal()]).toEqual([false, SEEDED + 900]);
  expect(toasts).toContain("Чек изменён на 900\u00a0₽");

  // Going down from 900 to 600 asks for a reason first, whereas going up from 500 to 900 went
  // straight through.
  await correct("600");
  await vi.waitUntil(() => document.querySelector(".danger-action-dialog[open]"));
  await userEvent.fill(document.querySelector(".danger-action-dialog textarea") ?? document.body, "ошибся");
  document.querySelector<HTMLFormElement>(".danger-action-form")?.requestSubmit();
  await expect.poll(() => [dialog().checkDialog.open, shownTotal()]).toEqual([false, SEEDED + 600]);

  await openCorrection();
  // One second past the minute the server refuses. The queue must also be empty afterwards, or the
  // outdated correction would be tried again.
  vi.setSystemTime(Date.now() + 61_000);
  submit("700");
  await expect.poll(() => textOf("#betaCheckError")).toBe("Время правки чека истекло");
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length).toBe(0);
  expect(await entered(server)).toEqual([600]);

  // Whoever has gone on reads which one it was.
  press("#closeCheckDialog");
  await punch("800");
  await openCorrection();
  vi.setSystemTime(Date.now() + 61_000);
  submit("850");
  // With the dialog closed there is no form to show the error in, so the refusal comes as a
  // message that names the sum.
  press("#closeCheckDialog");
  const told = "Правка чека на 850\u00a0₽ отклонена. Время правки чека истекло";
  await expect.poll(() => toasts).toContain(told);
  // The phone may have been in a pocket, and its page gone since.
  const again = await mountCabinet("checks", "photographer", { server });
  await expect.poll(() => again.toasts).toContain(told);
  const row = () => textOf("[data-check-id]:has([data-check-refusal-read])");
  // The row keeps the 800 that still stands and carries the refusal until the person marks it as
  // read.
  await expect.poll(row).toMatch(/^800.*отклонена. Время правки чека истекло/);
  press("[data-check-refusal-read]");
  expect(textOf("#checkList")).not.toContain("отклонена");
});

test("a correction after the manager's says what the check is by now and then goes through, and after its deletion that it is gone", async () => {
  const { server } = await openChecks();
  await punch("500");
  const id = (await server.api("photographer").get<PortalChecksReply>("/api/my/checks")).body.checks[0]?.id;
  const manager = server.api("manager");
  await openCorrection();
  // The sum changes behind the open dialog. `expected_amount_minor` names the sum that the sender
  // believes is current, here 500 as 50 000 minor units.
  await manager.send("PATCH", `/api/checks/${id}`, { amount: 5000, expected_amount_minor: 50_000 });
  // This correction still starts from 500 and is refused with the present sum of 5 000. The next
  // one starts from that sum and goes through.
  submit("900");
  await expect.poll(() => textOf("#betaCheckError")).toContain("теперь 5 000 ₽");
  submit("9000");
  await expect.poll(async () => [await entered(server), dialog().checkDialog.open]).toEqual([[9000], false]);

  await openCorrection();
  // The check now stands at 9 000, so the deletion expects 900 000 minor units.
  await manager.send("DELETE", `/api/checks/${id}`, { reason: "дважды", expected_amount_minor: 900_000 });
  submit("9100");
  await expect.poll(() => textOf("#betaCheckError")).toBe("Чек тем временем удалили. Править больше нечего.");
  expect(dialog().checkDialog.open).toBe(true);
  // A correction of a deleted check can never succeed, so it must not stay in the outbox.
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.length).toBe(0);
});

test("a preview shows the photographer's checks and writes nothing", async () => {
  const server = startInProcess();
  const as = server.account("photographer").employeeId;
  const { toasts } = await mountCabinet("checks", "manager", { server, as });
  await expect.poll(shownTotal).toBe(SEEDED);
  press("#checkAddBtn");
  await globals.openAddonSaleDialog();
  // A check and an extra sale are each tried once, which gives the two refusals. No dialog opens
  // and no write request leaves.
  expect(toasts).toEqual(Array(2).fill("Просмотр как фотограф — запись недоступна"));
  expect([document.querySelector("dialog[open]"), server.switches.requests({ method: "WRITE" })]).toEqual([null, []]);
  // Looking into someone else's cabinet must not overwrite the manager's own remembered tab.
  expect(Object.keys(localStorage).filter((key) => key.startsWith("tq:portal:last-tab"))).toEqual([]);
});

test("a check that the manager has corrected says which sum it had and why, in the day's list and in the history", async () => {
  const server = startInProcess();
  const entry = { amount: 500, client_key: "a" };
  const { check } = (await server.api("photographer").post<PortalCheckReceipt>("/api/my/check", entry)).body;
  // This local helper goes straight to the server and hides the one above that uses the form.
  // `from` is in whole units and is sent as minor ones, so 500 becomes 50 000.
  const correct = (login: string, path: string, from: number, amount: number, reason = "") =>
    server.api(login).send("PATCH", `${path}/${check.id}`, { amount, expected_amount_minor: from * 100, reason });
  await correct("photographer", "/api/my/checks", 500, 5000);
  await openChecks(server);
  // The photographer's own correction from 500 to 5 000 is not reported as a change by someone
  // else.
  expect(textOf("#checkList")).not.toContain("Было");
  await correct("manager", "/api/checks", 5000, 50, "лишние нули");
  // The manager's second correction gives no reason. The row must still show 5 000, the sum before
  // the manager's first change, with the reason given then.
  await correct("manager", "/api/checks", 50, 501);
  await globals.setPortalTab("checks");
  const { fullName } = server.account("manager");
  for (const list of ["#checkList", "#checkHistoryDays"])
    await expect.poll(() => textOf(list)).toContain(`Было 5 000 ₽: лишние нули · ${fullName}`);
});

test("a city that counts in tenge sees its own sign", async () => {
  const server = startInProcess();
  // The currency is changed before the cabinet opens, so the total, the form and the history are
  // all drawn with it from the start.
  Object.assign(server.world.cities[0] ?? {}, { currencyCode: "KZT" });
  await openChecks(server);
  await openDialog();
  await expect.poll(() => textOf("#checkHistoryDays")).toContain("₸");
  expect([textOf("#checkShiftTotal"), textOf("#checkAmountSign")]).toEqual(["11 400 ₸", "₸"]);
  expect(textOf("#checkList")).not.toContain("₽");
});

test("on a phone the highest sum of a check stands whole beside a currency without a sign", async () => {
  // The viewport outlives a test, so its return to the wide size is registered before it is
  // narrowed and happens even if an assertion fails.
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(360, 740);
  const server = startInProcess();
  Object.assign(server.world.cities[0] ?? {}, { currencyCode: "UZS" });
  await openChecks(server);
  await openDialog();
  const { checkAmountInput: field } = dialog();
  const highest = mostPerCheck("UZS");
  await userEvent.fill(field, String(highest));
  expect([textOf("#checkAmountSign"), Number(field.value.replace(/\D/g, ""))]).toEqual(["UZS", highest]);
  // Text that did not fit would make scrollWidth larger than clientWidth; equal widths mean that
  // the whole sum is visible beside the three-letter code.
  expect(field.scrollWidth).toBe(field.clientWidth);
});
