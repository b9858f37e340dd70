/*
 * Mounts the workday screen in a browser against a server that runs in the same process, works it
 * as a manager would, and compares what the page shows with what the server has recorded. A test
 * usually prepares the server's day first, then mounts, then types and presses, and polls until
 * both sides have caught up. The server's switches hold, refuse or lose single requests, which
 * fixes the order of events: a switch is set before the action it concerns, and a held request is
 * released before anything that depends on it is awaited. Server records are read directly, so the
 * page is not the witness of its own saves.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { RosterEmployee } from "../../contracts/team";
import { sleep } from "../../lib/async";
import { MEANT_MS } from "../../lib/dom/not-taken";
import { addDaysIso } from "../../lib/domain/dates";
import { parseMoney } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import { cityByCode } from "../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { financeOf } from "../../server/workday/finance";
import { activeChecks } from "../../server/workday/records";
import { choose, explain, PATIENTLY, press, pressUntil, ready, shows, type } from "../../tests/faults/hands";
import { mountScreen } from "../../tests/support/mount-screen";
import { find, textOf } from "../../tests/support/on-page";

test("a live reload reads the day's checks before its shifts", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  const dayReads = () => server.switches.requests({ method: "GET", path: /^\/api\/work-day\?/ }).length;
  const before = dayReads();
  // With the reply to the checks held, a reload that asked for the shifts at the same time would
  // show up as one more day read. The reload is not awaited here, because it cannot end before
  // held.off().
  const held = server.switches.hold({ path: /^\/api\/checks\?/ });
  const reloading = reload();
  await held.hit;
  expect(dayReads()).toBe(before);
  held.off();
  await reloading;
  expect(dayReads()).toBe(before + 1);
});

test("a bot's check that could not be recorded shows on the open day, although no other check has come", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  const guardReads = () => server.switches.requests({ path: "/api/check-guard/events" });
  // The first read of these events must have been answered before the delivery fails. Otherwise
  // that read could bring the event by itself, and the test would say nothing about the reload.
  await expect.poll(() => guardReads().filter(({ status }) => status)).toHaveLength(1);
  server.switches.failDelivery({ employee: "Вера Зимина", amount: 4321 });
  await reload();
  await expect.poll(() => textOf("#checkDeliveryAttention")).toContain("4 321");
});

test("a day with more checks than the server lists still tells whose takings are too low", async () => {
  const server = startInProcess();
  const deliver = (employee: string, amount: number) => server.switches.deliverCheck({ employee, amount });
  // A thousand checks of another photographer go in ahead of the one that matters, so a total
  // added up from a shortened list would be wrong. The expected count is taken from the server's
  // records, not from the list that the page was given.
  for (let count = 0; count < 1000; count++) deliver("Вера Зимина", 500);
  deliver("Марья Ёлкина", 100);
  await mountScreen("today", "manager", { server });
  await expect.poll(() => textOf("#checksMismatch")).toContain("Марья Ёлкина: Сбор 4 700 ₽ ≠ чеки 5 300 ₽");
  const count = activeChecks(dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE)).length;
  expect(textOf(".workday-checks-summary")).toContain(`${count} чек`);
});

test("a closed day keeps the pay and the shares by which it was closed, also when it cannot be read again", async () => {
  const server = startInProcess();
  const owner = server.api("owner");
  // The order matters: the day is closed first, and only then do the rates and the city's share
  // change. Changed before the commit, they would belong to the day.
  await owner.post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  await owner.post("/api/rates", { city: "severogorsk", tiers: { ПРО: [70, 80, 90] } });
  await owner.send("PATCH", "/api/cities/1", { admin_pct: 0.5 });
  const { reload } = await mountScreen("today", "manager", { server });
  const shares = () => textOf("#betaStrip .tile-lines");
  const confirmed = shares();
  // Makes sure that there is a share to compare. Two missing or zero values would also be equal
  // further down.
  expect(confirmed).toMatch(/Админ[1-9]/);
  // Both reads of the day fail from here on, so the reload can bring nothing, and the page has to
  // stand by the figures it already has.
  server.switches.refuse({ path: /^\/api\/(work-day\?|checks)/ });
  await reload();
  expect(textOf("[data-workday-read-status]")).toContain("Не удалось обновить");
  expect(shares()).toBe(confirmed);
  await userEvent.click(find(".beta-row [data-beta-toggle]"));
  expect(textOf(".beta-row")).toContain("Анна Ветрова");
  expect(textOf('.beta-row [data-computed="totalSalary"]')).toBe("5 900 ₽");
});

test("what a typed sum makes of the day's money is what the server then counts", async () => {
  const server = startInProcess();
  const post = (path: string, body: object) =>
    server.api("owner").post(path, { city: "severogorsk", date: TEST_DATE, ...body });
  const helpers = { trainee_name: "Анна Ветрова", referral_enabled: true, referrer_employee_id: "101" };
  await post("/api/work-day/shift", { level_code: "P", revenue: 6010, bonus: 300, ...helpers });
  for (const [kind, amount] of Object.entries({ expense: -240, ad: 4000 }))
    await post("/api/expenses", { kind, amount, category: "Прочее", comment: "возврат" });
  // Lists the server's figures in the order in which the strip prints them, since shown() knows
  // the numbers only by their place. The salaries of the photographer and the trainee are one
  // figure there, hence the sum.
  const counted = () => {
    const money = financeOf(dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE));
    const { net, photoSalary, traineeSalary, referralBonus, adminShare, regionalShare, transfer } = money;
    return [net, photoSalary + traineeSalary, referralBonus, adminShare, regionalShare, transfer];
  };
  const before = counted();
  await mountScreen("today", "manager", { server });
  // Takes each number that stands before a "₽" behind the words "Чистыми в кассу", without its
  // spaces: "5 900 ₽" becomes 5900. If those words are missing the list is empty, which no
  // comparison here accepts.
  const shown = () => {
    const [, money = ""] = textOf("#betaStrip")?.split("Чистыми в кассу") ?? [];
    return Array.from(money.matchAll(/(\d[\d ]*) ₽/g), ([, digits = ""]) => Number(digits.replaceAll(" ", "")));
  };
  await expect.poll(shown).toEqual(before);

  // While the save is held the server still counts with the old sum, so whatever the strip changes
  // to is the page's own reckoning. It is noted before the release and compared once the server
  // has counted too.
  const held = server.switches.hold({ method: "POST", path: "/api/work-day/shift" });
  await type('.beta-row [data-field="revenue"]', "15350");
  find('.beta-row [data-field="revenue"]').blur();
  await held.hit;
  await expect.poll(shown).not.toEqual(before);
  const foreseen = shown();
  held.off();
  await expect.poll(counted).not.toEqual(before);
  expect(foreseen).toEqual(counted());
});

test("new rates of the city reach the cards of a day that has been open since before", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  await userEvent.click(find(".beta-row [data-beta-toggle]"));
  const salary = () => textOf('.beta-row [data-computed="totalSalary"]');
  expect(salary()).toBe("5 900 ₽");
  // With the three shares at 0, 5 700 of the 5 900 roubles fall away. The card was unfolded before
  // the change, so the reload has to count it anew and not only the cards drawn later.
  await server.api("owner").post("/api/rates", { city: "severogorsk", tiers: { ПРО: [0, 0, 0] } });
  await reload();
  // What is left is the part of the add-on sales, which has no such rate.
  expect(salary()).toBe("200 ₽");
});

// "1 500,50" has a no-break space and a decimal comma and is rounded up to 1501. "1.500" could be
// read in two ways, so it is turned down with a message instead of being taken for 1500 or for
// 1.5.
test.each([
  ["1\u00a0500,50 ₽", 1501],
  ["1.500", "Введи сумму цифрами"],
])("a check is corrected to a pasted %j by what that means, or the manager is told", async (pasted, outcome) => {
  const server = startInProcess();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  const { toasts } = await mountScreen("today", "manager", { server });
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  // Looks the check up again at each call, so that the poll sees the corrected amount.
  const check = () => activeChecks(day).at(-1);
  await pressUntil(`[data-edit-check-adm="${check()?.id}"]`, ".check-editor input");
  await type(".check-editor input", pasted);
  find(".check-editor input").blur();
  // The amount and the toasts are polled as one list, so the same line serves the row that expects
  // a number and the row that expects a message. The 500 from before is neither.
  await expect.poll(() => [check()?.amount, ...toasts]).toContain(outcome);
});

test("half a corrected amount is not recorded when the manager looks the sum up in another window", async () => {
  const server = startInProcess();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 5000 });
  await mountScreen("today", "manager", { server });
  const check = () => activeChecks(dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE)).at(-1);
  await pressUntil(`[data-edit-check-adm="${check()?.id}"]`, ".check-editor input");
  await type(".check-editor input", "1500");
  // As the browser tells of it: the field stays the page's active one.
  find(".check-editor input").dispatchEvent(new FocusEvent("blur"));
  // Behind the timer that the editor has set by then.
  await sleep(0);
  // The editor must still be open with the caret in it; the 1500 was only on its way to 15000.
  await type(".check-editor input", "15000");
  find(".check-editor input").blur();
  // Waits for any change, not for the right one. Had the 1500 been recorded on the way, the poll
  // would stop there and the next line would fail.
  await expect.poll(() => check()?.amount).not.toBe(5000);
  expect(check()?.amount).toBe(15_000);
});

test("who leaves the day with a check's lower sum typed is asked about it first", async () => {
  const server = startInProcess();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 5000 });
  const { open } = await mountScreen("today", "manager", { server });
  const check = () => activeChecks(dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE)).at(-1);
  await pressUntil(`[data-edit-check-adm="${check()?.id}"]`, ".check-editor input");
  await userEvent.fill(find(".check-editor input"), "4500");
  // Leaving is not awaited yet: it waits for the answer to the question, which explain() gives.
  // Awaited here, the test would wait for itself.
  const leaving = open("summary");
  await explain();
  expect(await leaving).toBe(true);
  await expect.poll(() => check()?.amount).toBe(4500);
});

test("whoever goes from lowered takings on to a check's sum types it there, and is asked about the takings afterwards", async () => {
  const server = startInProcess();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await mountScreen("today", "manager", { server });
  const { id } = activeChecks(dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE)).at(-1) ?? {};
  const takings = [...document.querySelectorAll<HTMLInputElement>('.beta-row [data-field="revenue"]')];
  const pencil = `#betaChecks [data-edit-check-adm="${id}"]`;
  // The editor is opened and left once in advance, so that the single click further down meets a
  // pencil that already answers. Repeated presses would not do there, as the first one has to be
  // enough.
  await pressUntil(pencil, ".check-editor input");
  await userEvent.keyboard("{Escape}");
  // Picks a card whose takings are above 1000, so that 900 lowers them and calls for a reason.
  await userEvent.fill(takings.find(({ value }) => parseMoney(value) > 1000) ?? expect.unreachable(), "900");
  await userEvent.click(find(pencil));
  // They look at the check first.
  await sleep(2500);
  // The keys go to whatever has the focus. Had the question about the takings opened during the
  // pause, the 700 would not have reached the check's field.
  await userEvent.keyboard("{Control>}a{/Control}700");
  expect(find<HTMLInputElement>(".check-editor input").value).toBe("700");
  // Enter finishes the check, and only now may the question about the 900 come up.
  await userEvent.keyboard("{Enter}");
  await expect
    .poll(() => document.querySelector("dialog[open]")?.textContent, PATIENTLY)
    .toContain("Уменьшить сбор выхода?");
});

test("an answer whose sum one more check has just changed takes no press", async () => {
  const server = startInProcess();
  const { city, date, shifts } = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  const shift = shifts.find(({ fields }) => fields.employee_name === "Вера Зимина");
  const deliver = (amount: number) => server.switches.deliverCheck({ employee: "Вера Зимина", amount });
  // The takings are set to 5000 by hand before the check of 700 comes, so the card has a question
  // with the stored sum as one of its answers.
  await server.api("manager").post("/api/work-day/shift", { city: city.code, date, id: shift?.id, revenue: 5000 });
  deliver(700);
  const { reload } = await mountScreen("today", "manager", { server });
  const answer = `[data-saved-id="${shift?.id}"] .workday-note button:last-child`;
  const told = () => document.querySelector(answer)?.textContent?.replace(/\s/g, " ");
  await expect.poll(told, PATIENTLY).toBe("Сбор 5 000 ₽");
  await userEvent.hover(find(answer));
  deliver(4900);
  // The press has to fall right after the label changes, so the reload runs on unawaited and the
  // label is looked at every millisecond. The new sum is 700 + 4900 = 5600, which the manager has
  // had no time to read.
  const reloading = reload();
  await vi.waitUntil(() => told() === "Сбор 5 600 ₽", { ...PATIENTLY, interval: 1 });
  // On a busy machine a real press would come too late to be too soon.
  find(answer).dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  find(answer).dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1 }));
  // The answer is still on offer, so the early press was not taken. Half a second after the reload
  // the same button works, and the shift gets 5600.
  expect(told()).toBe("Сбор 5 600 ₽");
  await reloading;
  await sleep(500);
  await userEvent.click(find(answer));
  await expect.poll(() => shift?.fields.revenue, PATIENTLY).toBe(5600);
});

test("a key that changes nothing in an empty sum leaves the takings to the checks", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  const shift = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE).shifts.find(
    ({ fields }) => fields.employee_name === "Вера Зимина",
  );
  const takings = `[data-saved-id="${shift?.id}"] .rev-cell`;
  const deliver = async (amount: number) => {
    server.switches.deliverCheck({ employee: "Вера Зимина", amount });
    await reload();
  };
  // The caret goes into the sum while it is empty; the takings shown there come from the checks.
  (await ready(`${takings} input`)).focus();
  await deliver(600);
  await expect.poll(() => textOf(takings)).toBe("600 ₽");
  // Deleting in an empty field leaves it empty, so it must not count as typing. If it did, the
  // next check would not be added, and the cell would not reach 600 + 900 = 1500.
  await userEvent.keyboard("{Backspace}");
  await deliver(900);
  await expect.poll(() => textOf(takings)).toBe("1 500 ₽");
});

test("the reason for lower takings is kept also when a city gets another share while it is typed", async () => {
  const { server } = await mountScreen("today", "manager");
  const [shift] = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE).shifts;
  await type('.beta-row [data-field="revenue"]', "900");
  find('.beta-row [data-field="revenue"]').blur();
  await expect.poll(() => textOf("dialog[open]"), PATIENTLY).toContain("Уменьшить сбор выхода?");
  // Puts a new list of cities with another share into the page's state while the question is open.
  // The answer has to find its way to the same shift all the same, or the 900 would stay unsaved.
  globals.state.cities = globals.state.cities.map((city) => ({ ...city, admin_eff: 0.5 }));
  await explain();
  await expect.poll(() => shift?.fields.revenue).toBe(900);
});

test("a colleague's close puts the server's sum back, also where the typed one was not drawn yet", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  // The typed 900 must not reach the server, so that the close finds it as an edit that is only on
  // the page.
  server.switches.refuse({ method: "POST", path: "/api/work-day/shift" });
  const takings = await vi.waitUntil(() =>
    [...document.querySelectorAll(".beta-row")]
      .find((row) => row.textContent?.includes("Вера Зимина"))
      ?.querySelector<HTMLInputElement>('[data-field="revenue"]'),
  );
  // Holds back what the page wants to draw. The list's new length, which push() returns, serves as
  // the number of the frame.
  const waiting: FrameRequestCallback[] = [];
  const frames = vi.spyOn(globalThis, "requestAnimationFrame").mockImplementation((frame) => waiting.push(frame));
  await userEvent.fill(takings, "900");
  await server.api("owner").post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  await reload();
  frames.mockRestore();
  // The spy has to be gone by now: with it in place, each frame would be pushed back into the list
  // that this loop walks, and the loop would not end.
  for (const frame of waiting) requestAnimationFrame(frame);
  takings.blur();
  // The sum that could not be kept is named to the manager, and only the field goes back to the
  // server's value, which is empty here.
  await expect.poll(() => textOf("dialog[open]"), { timeout: 10_000 }).toContain("Вера Зимина — 900");
  await vi.waitFor(() => expect(takings.value).toBe(""));
});

test("who comes back to the day finds its checks as they were left, and then what has come since", async () => {
  const { server, open } = await mountScreen("today", "manager");
  const feed = () => find("#betaChecksContent");
  await expect.poll(() => feed().textContent).toContain("Софья Лунина");
  // Kept as an element, not as text. Finding the very same one after the return shows that the
  // list was left standing, where a redrawn copy with equal words would not pass.
  const [row] = feed().children;
  await open("tasks");
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 7777 });
  const held = server.switches.hold({ path: /^\/api\/checks\?/ });
  // Not awaited, because the checks' read is held: this is the moment in which a returning manager
  // would otherwise look at an empty list.
  const opened = open("today", false);
  await held.hit;
  expect(feed().children[0]).toBe(row);
  held.off();
  await opened;
  await expect.poll(() => feed().textContent?.replace(/\s/g, "")).toContain("7777");
  // The dots stand for whatever kind of space separates the digits and the sign.
  expect(textOf(".workday-checks-people")).toMatch(/Вера Зимина ?7.777.₽ ?1 чек/);
});

test("«Внести чек», pressed before the shifts have come, opens its form with them", async () => {
  const server = startInProcess();
  const held = server.switches.hold({ path: /^\/api\/work-day\?/ });
  // The shifts' read is held, so the screen cannot settle, and the mount is told not to wait for
  // that.
  const { toasts } = await mountScreen("today", "manager", { server, settled: false });
  await held.hit;
  await expect.poll(() => textOf(".workday-checks-summary")).toContain("чек");
  await userEvent.click(find("[data-workday-manual-check-open]"));
  // The press opens nothing yet, since the form would have nobody to choose from. It is
  // remembered, and the form comes up once the shifts are there, without a second press and
  // without a message.
  expect(document.querySelector("dialog[open]")).toBeNull();
  held.off();
  await expect.poll(() => textOf("#workdayManualCheck[open] option:nth-child(2)")).toContain("Анна Ветрова");
  expect(toasts).toEqual([]);
});

test("a sum that was left in the check's form does not become the next city's", async () => {
  const { selectCity } = await mountScreen("today", "owner");
  const amount = () => find<HTMLInputElement>("#workdayManualCheckAmount").value;
  const reopen = () => pressUntil("[data-workday-manual-check-open]", "#workdayManualCheck[open]");
  await reopen();
  await type("#workdayManualCheckAmount", "5000");
  await press("#workdayManualCheckClose");
  await reopen();
  // Closing the form within the same city keeps the sum; only the change of city below clears it.
  expect(amount()).toBe("5000");
  await press("#workdayManualCheckClose");
  await selectCity("aksai");
  // The tenge sign tells that the other city's day is drawn. Reopened earlier, the form could
  // still belong to the first city.
  await expect.poll(() => textOf("#betaChecks")).toContain("₸");
  await reopen();
  expect([amount(), textOf("#workdayManualCheckUnit")]).toEqual(["", "₸"]);
});

test("a check whose reply was lost counts once, also when others have got through before its repeat", async () => {
  const { server } = await mountScreen("today", "manager");
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  // Counts only checks entered by hand and above 5000, which tells the sums of this test, 5001 to
  // 5003, from smaller ones that the day may hold already.
  const taken = (name: string) =>
    activeChecks(day).flatMap(({ employeeName, source, amount }) =>
      employeeName === name && source === "manual" && amount > 5000 ? amount : [],
    );
  const shiftId = (name: string) => day.shifts.find(({ fields }) => fields.employee_name === name)?.id ?? "";
  async function enter(name: string, amount: string): Promise<void> {
    await choose("#workdayManualCheckEmployee", shiftId(name));
    await type("#workdayManualCheckAmount", amount);
    await press("#workdayManualCheckSubmit");
  }

  await pressUntil("[data-workday-manual-check-open]", "#workdayManualCheck[open]");
  // The server records the check but its reply gets lost, and the list of checks cannot be read
  // either. The page therefore has no way to learn that the 5001 has arrived, and reports an
  // error.
  const lost = server.switches.dropReply({ path: "/api/checks/manual" });
  const unread = server.switches.cut({ method: "GET", path: "/api/checks" });
  await enter("Анна Ветрова", "5001");
  await expect.poll(() => find("#workdayManualCheckHint").dataset.state).toBe("error");
  lost.off();
  unread.off();
  // Two other checks get through first, one of them for the same photographer. The last entry
  // repeats the lost one with the same name and sum, and must be recognised although it is no
  // longer the latest.
  for (const [name, amount] of [
    ["Вера Зимина", "5002"],
    ["Анна Ветрова", "5003"],
    ["Анна Ветрова", "5001"],
  ] as const) {
    await pressUntil("[data-workday-manual-check-open]", "#workdayManualCheck[open]");
    await enter(name, amount);
    await expect.poll(() => document.querySelector("#workdayManualCheck[open]")).toBeNull();
  }
  // The 5001 is there once and stands before the 5003: it was recorded at the first try, and the
  // repeat added nothing.
  expect([taken("Анна Ветрова"), taken("Вера Зимина")]).toEqual([[5001, 5003], [5002]]);
});

test("a check that the server refuses once its day was left is named, with its sum and its photographer", async () => {
  const { server, toasts, open } = await mountScreen("today", "manager");
  await pressUntil("[data-workday-manual-check-open]", "#workdayManualCheck[open]");
  // The request is both held and refused: it stays under way until the manager has gone to another
  // page, and gets its 409 only then.
  const held = server.switches.hold({ path: "/api/checks/manual" });
  server.switches.refuse({ path: "/api/checks/manual" }, 409, { ok: false, error: "День уже закрыт" });
  const choice = find<HTMLSelectElement>("#workdayManualCheckEmployee");
  const anna = [...choice.options].find(({ text }) => text.includes("Анна Ветрова"))?.value ?? "";
  await choose("#workdayManualCheckEmployee", anna);
  await type("#workdayManualCheckAmount", "3000");
  await press("#workdayManualCheckSubmit");
  await held.hit;
  await open("tasks");
  held.off();
  // The form is out of sight by now, so the server's reason alone would not tell which check it
  // means.
  await expect.poll(() => toasts.join()).toMatch(/Чек 3.000.₽ · Анна Ветрова: День уже закрыт/);
});

test("whoever has moved to the city since the day was opened is found by name, and the shift gets their level", async () => {
  const { server } = await mountScreen("today", "manager");
  // Waits until the page has its list of employees. Only someone who moves after that is missing
  // from it.
  await vi.waitUntil(() => globals.findEmployeeByIdentity("Анна Ветрова"));
  const owner = server.api("owner");
  const { employees } = (await owner.get<{ employees: RosterEmployee[] }>("/api/employees?city=primorsk")).body;
  const mover = employees.find(({ status, level_code }) => status === "active" && level_code === "PRO");
  // Posting the same record with another city is what moves the person. The status is checked here
  // so that a failed move does not look like a failed search later.
  expect((await owner.post("/api/employees", { ...mover, city: "severogorsk" })).status).toBe(200);

  await press("[data-workday-add-row]");
  await type('[data-field="employee"]:focus', mover?.full_name ?? "");
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  const added = () => day.shifts.find(({ fields }) => fields.employee_name === mover?.full_name)?.fields;
  // The id and the level cannot come from the list that the page read at the start, in which this
  // person was not yet one of the city's.
  await expect.poll(added).toMatchObject({ employee_id: mover?.id, level_code: "PRO" });
});

/**
 * The page is told twice that its visibility has changed. The first time it reads "hidden" from
 * the spy; the second time the spy is gone and it finds itself visible again.
 */
function hideTab(): void {
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  document.dispatchEvent(new Event("visibilitychange"));
  hidden.mockRestore();
  document.dispatchEvent(new Event("visibilitychange"));
}

test.each(["the network comes back", "the tab is hidden"])(
  "takings are asked about whole and once they are left, although %s after their first digit",
  async (what) => {
    const { server, setOnline } = await mountScreen("today", "manager");
    const [takings, next] = document.querySelectorAll<HTMLInputElement>('#betaList [data-field="revenue"]');
    if (!takings || !next) return expect.unreachable();
    await userEvent.click(takings);
    await userEvent.keyboard("5");
    // The interruption falls between the "5" and the "200", and each must leave the half-typed sum
    // alone. The pause after it gives a premature save or question time to show.
    if (what === "the tab is hidden") hideTab();
    else for (const online of [false, true]) setOnline(online);
    await sleep(1000);
    await userEvent.keyboard("200");
    await userEvent.click(next);
    // The second field is now being typed in, again with a pause after the first digit. The
    // question about the first card has to wait, or it would swallow the remaining zeros.
    await userEvent.keyboard("7");
    await sleep(1000);
    await userEvent.keyboard("00000");
    expect([takings.value, next.value, textOf("dialog[open]")]).toEqual(["5200", "700000", undefined]);
    next.blur();
    // The question speaks of 5 200, not of the 5 that stood there at the interruption.
    await expect.poll(() => textOf("dialog[open]"), { timeout: 5000 }).toContain("11 400 ₽ → 5 200 ₽");
    // The raised sum of the next card, whole.
    const sent = () => server.switches.requests({ method: "POST", path: "/api/work-day/shift" });
    // The list holds everything that was sent: neither a 5 nor a 7 went out on the way, and the
    // lowered 5 200 still waits for its reason.
    await expect.poll(() => sent().map(({ body }) => asRecord(body).revenue)).toEqual([700_000]);
  },
);

test("a sum that was taken back after a pause is not stored, and nobody is asked why it goes down", async () => {
  const { server } = await mountScreen("today", "manager");
  const takings = find<HTMLInputElement>('#betaList [data-field="revenue"]');
  const sent = () =>
    server.switches.requests({ method: "POST", path: "/api/work-day/shift" }).map(({ body }) => asRecord(body).revenue);
  await userEvent.click(takings);
  await userEvent.keyboard("114000");
  // The sum goes out in a pause, while the caret is still in the field, so it does not count as
  // finished.
  await expect.poll(sent, { timeout: 5000 }).toEqual([114_000]);
  // Replaces the slip of one zero too many. Going down from an unfinished 114 000 to 11 400 is
  // sent without a question.
  await userEvent.keyboard("{Control>}a{/Control}11400{Tab}");
  await expect.poll(sent, { timeout: 5000 }).toEqual([114_000, 11_400]);
  expect([takings.value.replace(/\s/, ""), textOf("dialog[open]")]).toEqual(["11400", undefined]);

  // What was finished is asked about as ever.
  await userEvent.click(takings);
  await userEvent.keyboard("114000");
  await expect.poll(sent, { timeout: 5000 }).toHaveLength(3);
  // Enter finishes the 114 000, after it was sent for the second time. This makes the step down to
  // 12 000 a lowering that needs a reason, unlike the one above.
  await userEvent.keyboard("{Enter}");
  await userEvent.click(takings);
  await userEvent.keyboard("12000{Tab}");
  await expect.poll(() => textOf("dialog[open]"), { timeout: 5000 }).toContain("114 000 ₽ → 12 000 ₽");
});

test("the day's arrows go on from the day that was chosen, while a typed sum is still being saved", async () => {
  const { server } = await mountScreen("today", "manager");
  const held = server.switches.hold({ method: "POST", path: "/api/work-day/shift" });
  await type('[data-field="revenue"]', "20000");
  // Three presses in a row, with no wait between them and the save still held. Counted from the
  // day last chosen they lead to -1, -2 and back to -1; counted from the day on the screen, the
  // last one would lead to the day after.
  for (const step of ["-1", "-1", "1"]) find(`[data-date-step="${step}"]`).click();
  await held.hit;
  held.off();
  await expect.poll(() => globals.state.date).toBe(addDaysIso(TEST_DATE, -1));
});

test("who works through the morning is told that a new day has begun, and goes on to it with a press", async () => {
  // Only the date and the intervals are faked. Timeouts stay real, so the polls and the browser's
  // own waiting go on as usual.
  vi.useFakeTimers({ toFake: ["Date", "setInterval"], now: Date.parse(`${TEST_DATE}T23:30:00+03:00`) });
  await mountScreen("today", "manager");
  vi.setSystemTime(Date.parse(`${addDaysIso(TEST_DATE, 1)}T07:59:30+03:00`));
  await userEvent.click(find("#betaChecks"));
  expect(textOf("#workdayTurned")).toBe("");
  // Takes the clock from 07:59:30 to 08:00:30, past the point at which the next working day
  // begins. Before it, the press on the page brought no notice.
  vi.advanceTimersByTime(60_000);
  expect(textOf("#workdayTurned")).toContain("Начался новый рабочий день");
  await press("[data-workday-manual-check-open]");
  // The notice changes nothing by itself: the form still enters checks for the day on the screen
  // until the notice's button is pressed.
  await expect.poll(() => textOf("#workdayManualCheck")).toContain("Чеки за 16 июля");
  await press("#workdayManualCheckClose");
  await press("#workdayTurned button");
  await expect.poll(() => [globals.state.date, textOf("#workdayTurned")]).toEqual([addDaysIso(TEST_DATE, 1), ""]);
});

test("a shift that came while the caret was in a field is told of as new only for as long as it is there", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  // Typing leaves the caret in the field, and that is what keeps the colleague's shift from being
  // put among the cards. It is only counted.
  await type('.beta-row [data-field="revenue"]', "12000");
  const colleague = server.api("admin");
  const about = { city: "severogorsk", date: TEST_DATE, client_key: "new", employee_name: "Дарья Соколова" };
  const { body } = await colleague.post<{ shift: { id: string } }>("/api/work-day/shift", about);
  await reload();
  await expect.poll(() => textOf(".new-rows")).toBe("Новых: 1");
  await colleague.post(`/api/work-day/shift/${body.shift.id}/cancel`, { reason: "не вышла" });
  await reload();
  // The count follows the server: once the colleague has cancelled the shift there is nothing left
  // to show, and the line goes without a press.
  await expect.poll(() => document.querySelector(".new-rows")).toBeNull();
});

test("the question that a check brings moves no card while the pointer is among them", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  const [first, second] = [0, 1].map((at) => document.querySelectorAll('.beta-row [data-field="revenue"]')[at]);
  await userEvent.fill(first ?? expect.unreachable(), "90000");
  await userEvent.tab();
  // The 90000 must be stored before the check comes, so that the check meets saved takings and not
  // an open edit.
  await globals.flushWorkdayPending();
  await userEvent.hover(second ?? expect.unreachable());
  const asks = () => document.querySelector(".beta-row .workday-note") !== null;
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  await reload();
  // The new sum, 90 000 + 700, is shown at once, as it takes no extra room. The question would
  // push the cards below away from under the pointer, so it is not there yet.
  expect([textOf(".beta-row .rev-shown"), asks()]).toEqual([expect.stringMatching(/^90\s700/), false]);
  // The pointer leaves the cards, and the question that was held back appears.
  await userEvent.hover(find("#closeShiftButton"));
  await expect.poll(asks).toBe(true);
});

test("an archived city's workday offers nothing that the server would refuse, and still takes the proof of a payment", async () => {
  const server = startInProcess();
  await server.api("owner").post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  // Set directly on the server's city, after the commit has closed the day. The receipt that the
  // test looks for belongs to that closed day.
  cityByCode(server.world, "severogorsk").isArchived = true;
  await mountScreen("today", "manager", { server });
  // Looks only at buttons that can be seen, and returns the part of each label that names one of
  // these actions. Other buttons give nothing, so an empty list means that none of the actions is
  // on offer.
  const offered = () =>
    [...document.querySelectorAll<HTMLElement>("#todayPage button")]
      .filter((button) => button.checkVisibility())
      .flatMap(
        (button) => /Добавить выход|Изменить|(?:Открыть|Закрыть) смену|Прикрепить чек/.exec(button.textContent) ?? [],
      );
  await expect.poll(() => textOf("#workdayReceipt")).toContain("Чек отправки");
  await press("#workdayReceipt summary");
  await expect.poll(offered).toEqual(["Прикрепить чек"]);
  // The next day was not closed by the commit above, so there is no payment to prove, and not even
  // the receipt may be offered.
  await globals.openBusinessDate(addDaysIso(TEST_DATE, 1));
  await expect.poll(() => textOf("#betaList")).toContain("Город в архиве");
  await expect.poll(offered).toEqual([]);
  expect(find<HTMLInputElement>("#planInput").readOnly).toBe(true);
});

// The two ways differ in where the caret is when the new row is asked for: still in another card's
// sum, or away from the cards for a while.
test.each([
  ["at once", false],
  ["through a menu", true],
])("a photographer whose first check waited for the caret gets no second shift by hand, %s", async (_way, hasMenu) => {
  const { server, reload } = await mountScreen("today", "manager");
  await type('.beta-row [data-field="revenue"]', "12000");
  // Enter leaves the caret in the field, so the shift that the check opens is counted as new and
  // not drawn as a card.
  await userEvent.keyboard("{Enter}");
  server.switches.deliverCheck({ employee: "Дарья Соколова", amount: 1300 });
  await reload();
  await expect.poll(() => textOf(".new-rows")).toBe("Новых: 1");
  if (hasMenu) {
    find('.beta-row [data-field="revenue"]:focus').blur();
    await sleep(2 * MEANT_MS);
  }
  await userEvent.click(find("#addRowButton"));
  await userEvent.keyboard("Дарья Соколова{Enter}");
  // Asks the focus where the name has led, instead of assuming a new card: it may be the one of
  // the shift that was waiting.
  const card = `[data-row-id="${document.activeElement?.closest<HTMLElement>("[data-row-id]")?.dataset.rowId}"]`;
  await userEvent.fill(find(`${card} [data-field="revenue"]`), "4500");
  // The takings typed by hand meet the check's 1 300 in one card, so the manager is asked whether
  // the 4 500 already include it.
  await shows(card, "Пришёл чек на 1 300 ₽. Он уже в твоих 4 500 ₽?");
  const { shifts } = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  expect(shifts.filter(({ fields }) => fields.employee_name === "Дарья Соколова")).toHaveLength(1);
});
