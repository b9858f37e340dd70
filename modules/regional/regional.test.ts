/*
 * Drives the regional screen in a browser against an in-process server, and compares what the page
 * shows with what that server holds. A test usually opens a tab through `openView`, presses what a
 * person would press, polls until the answer is drawn, and then checks the page, the toasts or the
 * server's records. `server.switches` sets the clock, refuses, holds or drops replies, and lists
 * the requests made. Reads and writes end in their own time, so a step that needs an answer has to
 * poll for it first.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { DirectorPayrollReply } from "../../contracts/director";
import type { RegionalSummary } from "../../contracts/regional";
import type { SummaryMonthPayload } from "../../contracts/summary";
import type { WorkDayReply } from "../../contracts/workday-api";
import { sleep } from "../../lib/async";
import { sumOf } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { shipmentsOf, storeShipments } from "../../lib/screen/payments/stores";
import { expensesOf } from "../../server/expenses/records";
import { cityByCode } from "../../server/ground/rights";
import { expense } from "../../server/summary/summary.fixture";
import { dayOf } from "../../server/workday/days";
import { financeOf } from "../../server/workday/finance";
import { mountScreen } from "../../tests/support/mount-screen";
import * as inPage from "../../tests/support/on-page";
import { find, openView, textOf } from "./region.fixture";

const YESTERDAY = "2026-07-15";
const TODAY = "2026-07-16";
const MONTH_READ = { path: "/api/reg-summary" };
const dayRow = (date: string) => `[data-reg-summary-date="${date}"]`;

/**
 * Takes the first number in the text, so "1 234,5 ₽" gives 1234.5. `textOf` has already turned
 * non-breaking spaces into plain ones, which the pattern relies on. Text without a number gives
 * NaN, which matches no real amount.
 */
const amountIn = (selector: string) =>
  Number(/-?\d[\d ]*(?:,\d+)?/.exec(textOf(selector))?.[0].replaceAll(" ", "").replace(",", "."));

/**
 * The drawer is the row's next sibling, so the wait is for this day's shifts and not for those of
 * another open day.
 */
async function openDay(date: string): Promise<void> {
  find(dayRow(date)).click();
  await expect.poll(() => textOf(`${dayRow(date)} + .ledger-drawer .region-shifts`)).not.toBe("");
}

test("a day's cities show their own summaries, and the month what the director's card accrues", async () => {
  const { server } = await openView("regional", "summary", dayRow(YESTERDAY));
  await openDay(YESTERDAY);
  const cities = [...document.querySelectorAll<HTMLElement>("[data-reg-summary-city]")];
  const shown = cities.map(({ dataset }) => amountIn(`[data-reg-summary-city="${dataset.regSummaryCity}"] dd`));
  // `Promise.all` keeps the order of the cities, so the two lists can be compared place by place.
  // A city without that day in its summary counts as 0.
  const own = await Promise.all(
    cities.map(async ({ dataset }) => {
      // The city's code is the part after the first colon of the attribute.
      const city = dataset.regSummaryCity?.split(":")[1];
      const address = `/api/summary?city=${city}&month=2026-07`;
      const { days } = (await server.api("regional").get<SummaryMonthPayload>(address)).body;
      return days.find(({ date }) => date === YESTERDAY)?.sum ?? 0;
    }),
  );
  expect(shown).toEqual(own);
  // The same figures once more as a sum: the day's row has to equal its cities added up.
  expect(amountIn(`${dayRow(YESTERDAY)} [data-col=oborot] b`)).toBe(sumOf(own, Number));

  find("[data-reg-view=transfers]").click();
  await expect.poll(() => textOf("[data-region-view=transfers] .figure")).not.toBe("");
  const name = textOf(".region-name h2");
  const payroll = (await server.api("owner").get<DirectorPayrollReply>("/api/dir-payroll?month=2026-07")).body;
  // The director's card is matched by the region's name as the page shows it, and only its first
  // currency bucket is compared.
  const card = payroll.regionalPayroll.groups.find(({ displayName }) => displayName === name);
  expect(amountIn("[data-region-view=transfers] .figure")).toBe(card?.currencyBuckets[0]?.salary);
});

test("tenge and roubles have no common sum", async () => {
  await openView("regional2", "summary", dayRow(YESTERDAY));
  const rows = [...document.querySelectorAll("#regionalRoot .ledger-total, #regionalRoot .ledger-row")];
  // Totals and day rows must hold no tenge at all, while the amounts above and the day's drawer
  // show both currencies. The patterns can span several elements because `textOf` leaves no line
  // breaks.
  expect(rows.filter((row) => row.textContent?.includes("₸"))).toEqual([]);
  expect(textOf(".region-hint")).toContain("только города с валютой ₽");
  expect(textOf(".region-amounts")).toMatch(/₽.*₸/);
  await openDay(YESTERDAY);
  expect(textOf(".ledger-drawer")).toMatch(/₽.*₸/);
});

test("a city that has left the region is listed among the payouts and not counted as one of its cities", async () => {
  const { server, reload } = await openView("regional2", "transfers", ".region-city-head");
  const listed = () => document.querySelectorAll("#regionalRoot [data-reg-salary-city]").length;
  // Counted before the city leaves. Afterwards the payouts must still list this many, while the
  // region's own count is one lower: 4 listed cities go with "3 города".
  const before = listed();
  const { id } = cityByCode(server.world, "primorsk");
  await server.api("owner").send("PATCH", `/api/cities/${id}`, { regional_director_tg: "" });
  await reload();
  await expect.poll(() => textOf(".region-name + .note")).toContain(`${before - 1} города`);
  expect(listed()).toBe(before);
  // Every further read of the month is refused, so the summary tab has to take its count from the
  // month that the page already holds.
  server.switches.refuse(MONTH_READ, 500);
  find("[data-reg-view=summary]").click();
  await expect.poll(() => textOf(".ledger-total [data-col=cities]")).toBe(`Города${before - 1}`);
});

test("whoever looks at the first manager's region stays there when the server comes to name another one first", async () => {
  const { server, reload } = await openView("owner", "summary", dayRow(YESTERDAY));
  const name = textOf(".region-name h2");
  const earlier = server.account("manager");
  const { id } = cityByCode(server.world, "primorsk");
  await server.api("owner").send("PATCH", `/api/cities/${id}`, { regional_tg: "manager" });
  const { body } = await server.api("owner").get<RegionalSummary>("/api/reg-summary");
  // Makes sure that the server really names the other manager first by now. Without this the test
  // would also pass if the change had done nothing.
  expect(body.regional.displayName).toBe(earlier.fullName);
  await reload();
  // The reload has to ask for the region on screen, not for whichever one the server would pick.
  expect(textOf(".region-name h2")).toBe(name);
});

test("marks can be pressed again after every change of view and of day", async () => {
  const { server } = await openView("regional", "summary", dayRow(YESTERDAY));
  // Counts the buttons in any open drawer. Readers without the right get words in their place, so
  // one button is enough to show that marking is open.
  const canPress = () => document.querySelectorAll("#regionalRoot .ledger-drawer [data-reg-ship-toggle]").length > 0;
  find("[data-reg-expand-days]").click();
  await expect.poll(() => textOf(`${dayRow(TODAY)} + .ledger-drawer .region-shifts`)).not.toBe("");
  expect(canPress()).toBe(true);
  // The running day is held, so choosing it reads nothing that could bring the buttons back.
  const reads = server.switches.requests(MONTH_READ).length;
  // Pressed twice, and the buttons must outlast both presses with the number of reads unchanged.
  find(dayRow(TODAY)).click();
  find(dayRow(TODAY)).click();
  expect(canPress()).toBe(true);
  expect(server.switches.requests(MONTH_READ)).toHaveLength(reads);
  find("[data-reg-view=transfers]").click();
  await expect.poll(() => document.querySelectorAll("[data-reg-salary-toggle]:enabled").length).toBeGreaterThan(0);
  find("[data-reg-view=summary]").click();
  await expect.poll(canPress).toBe(true);
});

test("a failed background read keeps the figures and the typed text, and closes the marks until the next one", async () => {
  const { server, reload } = await openView("regional", "summary", dayRow(YESTERDAY));
  // Where the day plan's own commands keep the plan, it has no field.
  server.switches.usePlainPlan();
  await openDay(TODAY);
  await userEvent.fill(find('[data-reg-day-plan] input[name="plan"]'), "77000");
  const figure = textOf(".figure-hero");

  // Refused once only: the reload below fails, and the read after the change of tab succeeds and
  // opens the marks again.
  server.switches.refuse({ ...MONTH_READ, times: 1 }, 500, { ok: false, error: "База занята" });
  expect(await reload()).toBe(false);
  expect(textOf("[data-reg-transport-state=stale]")).toBe(
    "Свежие данные не получены. Показан последний успешный снимок: База занята",
  );
  expect(textOf(".figure-hero")).toBe(figure);
  // An unconfirmed month takes away `marksShipments`, so the toggles give way to plain words
  // although the figures stay.
  expect(document.querySelectorAll("[data-reg-ship-toggle]")).toHaveLength(0);

  find("[data-reg-view=transfers]").click();
  await expect.poll(() => textOf("[data-region-view=transfers] .figure")).not.toBe("");
  find("[data-reg-view=summary]").click();
  await expect.poll(() => document.querySelectorAll("[data-reg-ship-toggle]").length).toBeGreaterThan(0);
  // The typed plan has to outlive the failed read, the change of tab and the redraw after it.
  expect(find('[data-reg-day-plan] input[name="plan"]')).toHaveProperty("value", "77000");
});

test("an unchanged reload touches nothing, and a changed one only marks what changed", async () => {
  const { server, reload } = await openView("regional", "summary", dayRow(YESTERDAY));
  const touched: Node[] = [];
  const observer = new MutationObserver((changes) => touched.push(...changes.map(({ target }) => target)));
  // An empty selector makes `find` return the region's root, so every node, attribute and text
  // below it is watched.
  observer.observe(find(""), { subtree: true, childList: true, attributes: true, characterData: true });
  expect(await reload()).toBe(true);
  // An observer's records are delivered in a microtask. This wait lets them arrive before the list
  // is checked.
  await Promise.resolve();
  expect(touched).toEqual([]);
  observer.disconnect();

  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  const marked = [...document.querySelectorAll(".reg-live-changed")].map((figure) => figure.closest("tr")?.dataset.key);
  // A set, because one change may mark several figures. `undefined` stands for figures outside a
  // keyed table row. Any other date in the set would mean that an untouched day was marked.
  expect(new Set(marked)).toEqual(new Set([undefined, TODAY]));
});

test("the device's copy is shown with its time and changes no mark", async () => {
  const { server } = await openView("regional", "summary", dayRow(YESTERDAY));
  const copy = "/api/reg-summary?month=2026-07&detail=summary";
  // The copy has to be on the device before the second mount goes offline, or there would be
  // nothing to show.
  await expect.poll(() => globalThis.TarkelOfflineReads?.getSaved(copy)).toBeTruthy();
  const { setOnline } = await mountScreen("regional", "regional", { server });
  // Goes offline only after mounting, so the screen itself has come up and just the reads after
  // this fail.
  setOnline(false);
  find("[data-reg-view=summary]").click();
  await expect
    .poll(() => textOf("[data-reg-transport-state=stale]"))
    .toMatch(/снимок: Сохранённые данные на устройстве$/);
  find(dayRow(YESTERDAY)).click();
  // Either wording will do: what counts is that the state is told in words and not by a button.
  expect(textOf(".ledger-drawer")).toMatch(/Отправка (не )?отмечена/);
  expect(document.querySelectorAll("#regionalRoot :is([data-reg-ship-toggle], .receipt-attach)")).toHaveLength(0);
});

test("a withdrawn right leaves no figure on the page", async () => {
  const { server, reload } = await openView("regional", "summary", dayRow(YESTERDAY));
  // A 403 is treated unlike the 500 of the background read above: the figures are erased, not kept
  // as an older snapshot.
  server.switches.refuse(MONTH_READ, 403, { ok: false, error: "Недостаточно прав" });
  await reload();
  expect(textOf("")).toMatch(/Регион не загрузился ?Недостаточно прав/);
  expect(textOf("")).not.toContain("₽");
});

test("the reply to an older choice is dropped", async () => {
  const { server, reload } = await openView("regional", "summary", dayRow(YESTERDAY));
  // June's answer is held back, so that it can arrive after July has been chosen again.
  const held = server.switches.holdReply({ path: /reg-summary\?month=2026-06/ });
  const previous = find("[data-reg-month='-1']");
  previous.click();
  // Waits until June is really being loaded. Going back any sooner might leave no older request to
  // drop.
  await expect.poll(() => textOf("")).toContain("Собираю регион");
  find("[data-reg-month='1']").click();
  await expect.poll(() => textOf(dayRow(YESTERDAY))).not.toBe("");
  // Let go only once July is drawn. The stepper and July's row must then stay as they are.
  held.off();
  await reload();
  expect(textOf(".stepper")).toBe("Июль 2026");
  expect(textOf(dayRow(YESTERDAY))).not.toBe("");
});

test("a transfer marked here is marked in the city's summary, with the sum that was on screen", async () => {
  const { server } = await openView("regional", "summary", dayRow(YESTERDAY));
  await openDay(YESTERDAY);
  // Looked up anew each time, since a redraw may put another element in its place.
  const toggle = () => find(".ledger-drawer [data-reg-ship-toggle]");
  const { city = "" } = toggle().dataset;
  const before = toggle().ariaPressed;
  // As the summary has left it. It shows this first, and for as long as its own read fails.
  storeShipments(globals.state, city, "2026-07", { marks: { [YESTERDAY]: before === "true" }, receipts: {} });
  const home = cityByCode(server.world, city);
  const day = dayOf(home, YESTERDAY);
  // Taken before the expense is added. The server's day then moves on while the page still shows
  // the older sum, and the mark must carry the sum that the person saw.
  const paid = financeOf(day).transfer;
  expensesOf(home).push(expense(YESTERDAY, 1000));
  toggle().click();
  await expect.poll(() => toggle().ariaPressed).not.toBe(before);
  // The stored mark is a boolean and `ariaPressed` a string, hence the conversion.
  await expect
    .poll(() => String(shipmentsOf(globals.state, city, "2026-07")?.marks[YESTERDAY]))
    .toBe(toggle().ariaPressed);
  const address = `/api/shipment-marks?city=${city}&month=2026-07`;
  const { marks } = (await server.api("owner").get<{ marks: Record<string, boolean> }>(address)).body;
  expect(String(marks[YESTERDAY] ?? false)).toBe(toggle().ariaPressed);
  expect([before, day.payments.shipment.markedAmount]).toEqual(["false", paid]);
});

test("a transfer's mark whose answer was lost is said to be saved, and nothing else", async () => {
  const { server, toasts } = await openView("regional", "summary", dayRow(YESTERDAY));
  await openDay(YESTERDAY);
  // This finds unpressed toggles only. Once the mark is made it would match another city or
  // nothing, so the city is kept and the button is found by that below.
  const toggle = () => find(".ledger-drawer [data-reg-ship-toggle][aria-pressed=false]");
  const { city = "" } = toggle().dataset;
  server.switches.dropReply({ method: "POST", path: "/api/shipment-marks" });
  // No sooner than a hand: a press right after the last one would pass for its second half.
  await sleep(400);
  // Two quick presses have to count as one: a second request would take the mark off again or
  // bring another toast.
  await userEvent.dblClick(toggle());
  await expect.poll(() => toasts).toEqual([expect.stringMatching(/^Отметка сохранена · Северогорск, .*₽$/)]);
  const sent = find(`.ledger-drawer [data-reg-ship-toggle][data-city="${city}"]`);
  expect([sent.ariaPressed, server.switches.requests({ method: "POST", path: "/api/shipment-marks" }).length]).toEqual([
    "true",
    1,
  ]);
});

test("a plan that a colleague has changed is not replaced unasked", async () => {
  const screen = await mountScreen("regional", "regional");
  const { server, toasts, reload } = screen;
  server.switches.usePlainPlan();
  find("[data-reg-view=summary]").click();
  await expect.poll(() => textOf(dayRow(TODAY))).not.toBe("");
  await openDay(TODAY);
  // The element itself is kept, not looked up again, so the later checks also show that the reload
  // left the same field in place.
  const field = find('form[data-reg-day-plan][data-city="severogorsk"] [name=plan]');
  await userEvent.fill(field, "61000");

  const api = server.api("owner");
  const planOf = async () => (await api.get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${TODAY}`)).body.day;
  const { id, revision } = await planOf();
  // Saved with the current revision, so the server accepts it, and the form on the page now stands
  // on an older plan.
  await api.post("/api/work-day/plan", { day_id: id, plan: 58000, expectedRevision: revision });
  await reload();

  // The field still has the focus from being filled, so Enter sends its form.
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => toasts.at(-1)).toMatch(/План дня изменён другим пользователем: сейчас 58/);
  // The refusal loses nothing on either side: the field keeps 61000 and the server keeps 58000.
  expect([field, (await planOf()).plan]).toMatchObject([{ value: "61000" }, 58000]);
  // The form has to be done with the first attempt, or the second Enter might be taken as part of
  // it.
  await expect.poll(() => field.closest("form")?.ariaBusy).toBe(null);
  // By now the person has been told of the colleague's 58000, so sending the same text again is a
  // decision and goes through.
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => toasts.at(-1)).toContain("План дня сохранён · Северогорск, ");
  expect((await planOf()).plan).toBe(61000);
});

test("an open day's plan stays its own, whatever working date is chosen beside it", async () => {
  const screen = await mountScreen("regional", "regional");
  const { server, toasts } = screen;
  server.switches.setClock("2026-07-16T18:43:00+03:00");
  server.switches.usePlainPlan();
  find("[data-reg-view=summary]").click();
  await expect.poll(() => textOf(dayRow(TODAY))).not.toBe("");
  await openDay(TODAY);
  const field = () => find<HTMLInputElement>('form[data-reg-day-plan][data-city="severogorsk"] [name=plan]');
  await userEvent.fill(field(), "61000");

  const date = find<HTMLInputElement>("[data-reg-date]");
  date.value = "2026-07-20";
  // Setting `value` from a script fires no event, so the change is announced by hand, and it
  // bubbles to reach listeners further up.
  date.dispatchEvent(new Event("change", { bubbles: true }));
  const canPress = () => document.querySelectorAll("#regionalRoot .ledger-drawer [data-reg-ship-toggle]").length > 0;
  await expect.poll(() => server.switches.requests({ path: /reg-summary.*date=2026-07-20/ }).length).toBe(1);
  await expect.poll(canPress).toBe(true);
  expect(field().value).toBe("61000");
  // Unlike `submit()`, `requestSubmit()` fires the submit event, which a handler on the page
  // needs.
  field().form?.requestSubmit();
  await expect.poll(() => toasts.at(-1)).toContain("План дня сохранён · Северогорск, ");
  const planOn = async (day: string) =>
    (await server.api("owner").get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${day}`)).body.day.plan;
  // The plan has to land on the day whose drawer is open. The 20th, chosen only as the working
  // date, stays at 0.
  expect([await planOn(TODAY), await planOn("2026-07-20")]).toEqual([61000, 0]);
});

test("a director's payout is marked once it has a receipt, and the rest falls by it", async () => {
  const { server } = await openView("regional2", "transfers", "[data-reg-salary-row$=':director']");
  const place = find("[data-reg-salary-row$=':director'] [data-reg-salary-toggle][aria-pressed=false]").dataset;
  // Pins the row by city and date. The selector above asks for an unpressed toggle and would no
  // longer match this one after the press.
  const row = `[data-reg-salary-row="${place.city}:${place.date}:director"]`;
  const rest = () => amountIn("[data-region-view=transfers] .tile:nth-child(3) .figure");
  const toggle = () => find(`${row} [data-reg-salary-toggle]`);
  const saysWhy = () => find(row).textContent?.includes("Нужен скрин перевода");
  // Without a receipt `needsReceipt` holds the payout back: the title gives the reason, the button
  // is disabled and the note stands below.
  expect([toggle().title, toggle().matches(":disabled"), saysWhy()]).toEqual([
    "Сначала прикрепи скрин перевода",
    true,
    true,
  ]);

  find(`${row} [data-reg-salary-receipt-attach]`).click();
  const dialog = () => document.querySelector<HTMLDialogElement>("#receiptsDialog[open]");
  // The dialog must have finished loading before a file is dropped on it.
  await expect.poll(() => dialog()?.dataset.busy).toBe("false");
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(["%PDF-1.4"], "payout.pdf", { type: "application/pdf" }));
  dialog()?.dispatchEvent(new DragEvent("drop", { bubbles: true, cancelable: true, dataTransfer }));
  await expect.poll(() => toggle().matches(":enabled")).toBe(true);
  expect(saysWhy()).toBe(false);
  dialog()?.close();

  // Both are read before the press, because the rest is what changes. With 5000 left and a payout
  // of 2000, 3000 must remain.
  const [before, amount] = [rest(), amountIn(`${row} .amount`)];
  toggle().click();
  await expect.poll(() => toggle().textContent).toBe("Выплата отмечена");
  expect(rest()).toBe(before - amount);
  expect(server.switches.requests({ path: "/api/regional-salary-marks", method: "POST" })).toHaveLength(1);
});

test("a chat's card opens its payout, and never asks for a region that the person may not see", async () => {
  const { server, reload } = await openView("regional2", "summary", dayRow(YESTERDAY));
  const uid = server.account("regional2").id;
  const context = {
    city: "primorsk",
    date: YESTERDAY,
    month: "2026-07",
    payoutKind: "director" as const,
    regionalUid: uid,
  };
  // Not awaited yet, so that the reload starts in the middle of it. `openPaymentContext` has to
  // wait for that read as well before it looks for the row.
  const opening = globals.openPaymentContext(context);
  void reload();
  expect(await opening).toBe(true);
  // `outline` moves the focus to the row, which shows that exactly this payout was found.
  expect(document.activeElement).toBe(find(`[data-reg-salary-row="primorsk:${YESTERDAY}:director"]`));

  const reads = server.switches.requests(MONTH_READ).length;
  const other = server.account("regional").id;
  // The first two fail on their form: the month is not that of the date, and an account number may
  // not begin with 0. The third is well formed but belongs to somebody else.
  const refusals = [
    [{ month: "2026-06" }, "Не удалось определить выплату из карточки"],
    [{ regionalUid: `0${uid}` }, "Не удалось определить выплату из карточки"],
    [{ regionalUid: other }, "Эта выплата недоступна в текущем регионе"],
  ] as const;
  for (const [change, message] of refusals)
    await expect(globals.openPaymentContext({ ...context, ...change })).rejects.toThrow(message);
  // All three are turned down before any navigation or choice, so not one read has gone out.
  expect(server.switches.requests(MONTH_READ)).toHaveLength(reads);
  // Comes after the count because this one passes the early checks. It fails only once the month
  // is there and holds no such payout.
  await expect(globals.openPaymentContext({ ...context, city: "severogorsk" })).rejects.toThrow(refusals[2][1]);
});

test("the team names everybody's share, and gives a task to whoever has an employee card", async () => {
  await openView("regional", "team", ".region-team");
  // Searches one city's lines by their text. `textContent` keeps the markup's own spacing, so the
  // pattern below allows for any whitespace.
  const person = (name: string) => {
    const lines = [...document.querySelectorAll<HTMLElement>("[data-reg-team-city=severogorsk] li")];
    return lines.find(({ textContent }) => textContent?.includes(name));
  };
  expect(person("Ольга Громова")?.textContent).toMatch(/Администратор · 30% от чистой\s*@manager/);
  expect(person("Ольга Громова")?.querySelector("[title='Нет карточки сотрудника']")).not.toBe(null);
  expect(document.querySelectorAll("[data-reg-manage-team]")).toHaveLength(0);
  person("Анна Ветрова")?.querySelector("button")?.click();
  await expect.poll(() => document.querySelector("dialog[open]")?.textContent).toContain("Анна Ветрова");
});

test("a colleague's mark of a transfer comes off only when the person knows whose it is", async () => {
  const { server } = await openView("regional", "summary", dayRow(YESTERDAY));
  const place = { city: "severogorsk", date: YESTERDAY };
  const { shipment } = dayOf(cityByCode(server.world, place.city), place.date).payments;
  // Clears the mark, so that the page is drawn with the transfer unsent, whatever the prepared
  // data says.
  shipment.markedAmount = undefined;
  const api = server.api("owner");
  await openDay(YESTERDAY);
  const question = () => inPage.textOf("#confirmDialog[open]");
  const toggle = () => find(`[data-reg-ship-toggle][data-city="${place.city}"][data-date="${YESTERDAY}"]`);
  // The colleague marks it after the page was drawn, so the page still shows it as unsent.
  await api.post("/api/shipment-marks", { ...place, sent: true });
  const sent = shipment.markedAmount;
  // Sends a mark that is already there. No question is asked for this, and the toggle simply comes
  // to show it as sent.
  toggle().click();
  await expect.poll(() => toggle().ariaPressed).toBe("true");
  await sleep(400);
  toggle().click();
  // Taking the mark off is what needs consent, and the question has to name the colleague who made
  // it.
  await expect.poll(question).toContain(server.account("owner").fullName);
  inPage.find("#confirmCancelBtn").click();
  await expect.poll(() => toggle().ariaBusy).toBe(null);
  // The type is checked as well: had the colleague's mark stored no sum, undefined would equal
  // undefined and prove nothing.
  expect([shipment.markedAmount, typeof sent]).toEqual([sent, "number"]);
  await sleep(400);
  toggle().click();
  await expect.poll(question).toContain("отметку");
  inPage.find("#confirmOkBtn").click();
  await expect.poll(() => toggle().ariaPressed).toBe("false");
  // Only the confirmed answer clears the sum on the server.
  expect(shipment.markedAmount).toBe(undefined);
});
