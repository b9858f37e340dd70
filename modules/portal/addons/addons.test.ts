/*
 * Drives add-on sales through the real cabinet in a browser against an in-process server, from the
 * typed price to the list that the server keeps. Two tests check the draft arithmetic alone; the
 * others open the cabinet, press the dialog's own buttons and then compare the server's sales with
 * the screen or the device's storage. Networks, replies and clocks are disturbed through the
 * server's switches and the fixture. The order of those steps is the point of each scenario: a
 * read cut too early or a clock moved too late would test something else.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { PortalAddonSales } from "../../../contracts/portal-checks";
import { sleep } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { durableKeys, writeDurable } from "../../../lib/durable-storage";
import { globals } from "../../../lib/globals";
import { type InProcessServer, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { drainOutbox, openChecks, press, textOf } from "../checks/checks.fixture";
import { addonSaleUnitMinor, linesOf, myAddonSaleDraft } from "./draft";

const SALE = { method: "POST", path: "/api/my/addon-sales" };
const QUEUED = "Допродажа ожидает подтверждения · сохранена на устройстве";
const FRAME = '[data-product-id="2"]';
const PRODUCT = {
  id: "1",
  name: "Магнит",
  image_url: "",
  category_label: "",
  recommended_price_minor: 40_000,
  alert_price_minor: 0,
  qty_remaining: 3,
  commission_pct: 10,
};

const page = () => findElements({ addonSaleDialog: "dialog", addonSaleForm: "form" });

/**
 * The form is busy until the dialog has dealt with the delivery's ending or has turned the press
 * away. That ending may be a queued sale, so tests that need the server to have it drain the
 * outbox as well.
 */
async function submit(): Promise<void> {
  press("#addonSaleSubmit");
  await vi.waitUntil(() => !page().addonSaleForm.ariaBusy, { interval: 5 });
}

/**
 * Choosing a line gives one frame at the recommended price and the step makes it two. At 500 ₽
 * each this is the sale of 100_000 minor units that the tests below expect.
 */
async function chooseFrames(): Promise<void> {
  await globals.openAddonSaleDialog();
  press(`${FRAME} [data-addon-select]`);
  press(`${FRAME} [data-addon-qty-step="1"]`);
}

/**
 * Asks the server and not the screen. Sales without a client key are left out, so only those sent
 * with one are counted. Where the sums differ, the tests expect the later recorded sale first.
 */
async function sold(server: InProcessServer): Promise<number[]> {
  const { sales } = (await server.api("photographer").get<PortalAddonSales>(SALE.path)).body;
  return sales.flatMap(({ client_key, total_minor }) => (client_key ? [total_minor] : []));
}

// A comma counts as a point, and at most two decimals are taken. A space inside, a sign or a
// missing whole part makes the text no price, which is 0 and not an error.
test.each([
  ["1500", 150_000],
  ["1500,5", 150_050],
  ["0.07", 7],
  ["1 500", 0],
  ["1.505", 0],
  ["-5", 0],
  [".5", 0],
  ["", 0],
])("the unit price «%s» is %i minor units", (typed, minor) => {
  expect(addonSaleUnitMinor(typed)).toBe(minor);
});

// 1000 over 3 pieces shows as 3.33, and 3 × 333 would give back only 999. The restored total must
// therefore win over the price on screen, or a repeat would differ from the sale first sent.
test("a restored line keeps a total that its quantity does not divide", () => {
  const items = [{ product_id: "1", quantity: 3, line_total_minor: 1000 }];
  const lines = linesOf([PRODUCT], items);
  expect([lines[0]?.price, myAddonSaleDraft(lines).items]).toEqual(["3.33", items]);
  // The restored quantity is not cut down to the stock: 3 pieces with 2 left stay 3 and bring an
  // error.
  expect(myAddonSaleDraft(linesOf([{ ...PRODUCT, qty_remaining: 2 }], items)).errors).toEqual([
    "Доступно только 2 шт.: Магнит",
  ]);
});

test("a sale takes its goods from the stock and brings the photographer's share", async () => {
  const { server, toasts } = await openChecks();
  await chooseFrames();
  await userEvent.fill(document.querySelector("[data-addon-unit-price]") ?? document.body, "350,50");
  // The threshold only warns. 350,50 is below 400 ₽, yet the sale goes through as 2 × 35_050 =
  // 70_100.
  expect(textOf("[data-addon-price-note]")).toContain("Ниже порога 400 ₽");
  await submit();
  expect([toasts, await sold(server)]).toEqual([["Допродажа 701\u00a0₽ сохранена"], [70_100]]);
  expect(server.switches.requests(SALE)[0]?.body).toMatchObject({ expected_city: "severogorsk" });
  // Polled, because the dialog reports the sale before the cabinet has read its list again.
  await expect.poll(() => globals.state.myAddon?.totals.commission_minor).toBe(20_000 + 17_500);
  expect(globals.state.myAddon?.products.map(({ qty_remaining }) => qty_remaining)).toEqual([3, 1]);
});

test("a sale that was put together last night is recorded on that day, after asking", async () => {
  const { server } = await openChecks();
  await chooseFrames();
  vi.setSystemTime(Date.parse("2026-07-17T09:00:00+03:00"));
  await submit();
  expect(textOf("#addonSaleHint")).toContain("Продажа введена 16 июля");
  await submit();
  // A single request proves that the first press only asked, and its date that the second kept the
  // day of entry.
  expect(server.switches.requests(SALE).map(({ body }) => String(body.source_event_at).slice(0, 10))).toEqual([
    "2026-07-16",
  ]);
  expect(textOf("#addonSaleDialog[open]")).toBeUndefined();
});

test("without a network the next customer's sale waits beside the first, and each is there once", async () => {
  const { server, toasts, setOnline } = await openChecks();
  await chooseFrames();
  // Back to one frame, so that both sales are equal at 50_000. Equal lines must not be taken for a
  // repeat of the same sale.
  press(`${FRAME} [data-addon-qty-step="-1"]`);
  setOnline(false);
  await submit();
  await globals.openAddonSaleDialog();
  // The usual hint shows that the queued sale is not offered again: once the outbox holds it, the
  // form has let it go.
  expect(textOf("#addonSaleHint")).toContain("Цена вводится за одну штуку");
  press(`${FRAME} [data-addon-select]`);
  await submit();
  expect([page().addonSaleDialog.open, toasts]).toEqual([false, Array(2).fill(QUEUED)]);
  setOnline(true);
  await drainOutbox();
  expect([await sold(server), durableKeys("tarkel:addon-sale:pending:")]).toEqual([[50_000, 50_000], []]);
});

test("a sale that left in a moment of signal is listed, and off the stock, once the cabinet is opened without a network", async () => {
  const { server } = await openChecks();
  await globals.loadMyAddonSales();
  await globalThis.TarkelOfflineOperations?.whenReadSaved(SALE.path);
  // The screen is renewed sooner than the copy.
  vi.setSystemTime(Date.now() + 20_000);
  await globals.loadMyAddonSales();
  // Only reads are cut. The sale itself still reaches the server, and the list has to be completed
  // from its receipt.
  const reads = server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  await chooseFrames();
  await submit();
  await vi.waitUntil(() => !page().addonSaleDialog.open);
  await expect.poll(() => globals.state.myAddon?.sales.length).toBe(2);

  await openChecks(server);
  await globals.loadMyAddonSales();
  const copy = globals.state.myAddon;
  reads.off();
  await globals.loadMyAddonSales();
  // The list put together without a network must equal the server's in full, stock and totals
  // included.
  expect([copy?.sales.length, copy]).toEqual([2, globals.state.myAddon]);
});

test("last night's sale that leaves this morning is none of today's when the network is gone again", async () => {
  const { server, setOnline } = await openChecks();
  await chooseFrames();
  setOnline(false);
  await submit();
  const morning = Date.parse("2026-07-17T09:00:00+03:00");
  // The browser and the server have separate clocks, and both must move to the new day.
  vi.setSystemTime(morning);
  server.switches.setClock(morning);
  setOnline(true);
  await globals.loadMyAddonSales();
  await globalThis.TarkelOfflineOperations?.whenReadSaved(SALE.path);
  server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  await drainOutbox();
  await globals.loadMyAddonSales();
  // The sale was made on 16 July and the list is that of 17 July, so a late delivery must not
  // carry it over.
  expect(globals.state.myAddon?.sales).toEqual([]);
});

test("today's first sale begins its list, although the device knows only yesterday's", async () => {
  const { server } = await openChecks();
  await globals.loadMyAddonSales();
  await globalThis.TarkelOfflineOperations?.whenReadSaved(SALE.path);
  const morning = Date.parse("2026-07-17T11:00:00+03:00");
  vi.setSystemTime(morning);
  server.switches.setClock(morning);
  // The new day needs an open shift with goods issued to it before a sale can be accepted, hence
  // the check here and the two frames below.
  await server.api("photographer").post("/api/my/check", { amount: 500, client_key: "opens the shift" });
  const [city] = server.world.cities;
  if (city) dayOf(city, "2026-07-17").shifts.at(-1)?.issued.set("2", 2);
  const reads = server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  await openChecks(server);
  await chooseFrames();
  await submit();
  await vi.waitUntil(() => !page().addonSaleDialog.open);
  await globals.loadMyAddonSales();
  const copy = globals.state.myAddon;
  reads.off();
  await globals.loadMyAddonSales();
  // Only sales and totals are compared here, not the products.
  expect([copy?.sales, copy?.totals]).toEqual([globals.state.myAddon?.sales, globals.state.myAddon?.totals]);
});

test("the next customer's sale does not wait for the last one's answer", async () => {
  const { server } = await openChecks();
  // Holds just the first sale; the second passes while the first is still without an answer.
  const held = server.switches.hold({ ...SALE, times: 1 });
  await chooseFrames();
  press(`${FRAME} [data-addon-qty-step="-1"]`);
  press("#addonSaleSubmit");
  await held.hit;
  press("#addonSaleDialog [data-dialog-dismiss]");
  await globals.openAddonSaleDialog();
  // Reopening must free the form: not busy, and with no line chosen, although the first write has
  // not ended.
  expect([page().addonSaleForm.ariaBusy, textOf("#addonSaleSubmitLabel")]).toEqual([null, "Выбери товар"]);
  press(`${FRAME} [data-addon-select]`);
  await submit();
  held.off();
  await drainOutbox();
  expect([page().addonSaleDialog.open, await sold(server)]).toEqual([false, [50_000, 50_000]]);
});

test("a sale whose reply was lost is released by the read that lists it, and is there once", async () => {
  const { server } = await openChecks();
  // The server records the sale but its reply never arrives. Opening the dialog reads the list,
  // finds the sale's client key there and confirms it, so nothing is left to repeat.
  const losing = server.switches.dropReply(SALE);
  await chooseFrames();
  await submit();
  await globals.openAddonSaleDialog();
  expect(textOf("#addonSaleHint")).toContain("Цена вводится за одну штуку");
  losing.off();
  await drainOutbox();
  expect(await sold(server)).toEqual([100_000]);
});

test("a sale whose page was killed on the way is delivered at the next start, without anybody opening its dialog", async () => {
  const { server } = await openChecks();
  // One request is held, so the sale that the restarted page sends is let through.
  const cut = server.switches.hold({ ...SALE, times: 1 });
  await chooseFrames();
  press("#addonSaleSubmit");
  await cut.hit;
  await openChecks(server);
  await expect.poll(() => sold(server)).toEqual([100_000]);
  await expect.poll(() => durableKeys("tarkel:addon-sale:pending:")).toEqual([]);
  // Or the page that is gone would go on within the next test.
  cut.off();
});

test("a sale of a closed day waits for its opening, and does not hold up the next customer's equal one", async () => {
  const { server, toasts } = await openChecks();
  await chooseFrames();
  const [city] = server.world.cities;
  const day = city && dayOf(city, TEST_DATE);
  // The day is closed on the server alone; the page learns of it from the refusal.
  Object.assign(day ?? {}, { closedWith: city?.seed.terms });
  await submit();
  expect([page().addonSaleDialog.open, toasts]).toEqual([
    false,
    [expect.stringMatching(/^Допродажа 1\s000\s₽ не принята и ждёт на устройстве\. День закрыт/)],
  ]);
  Object.assign(day ?? {}, { closedWith: undefined });
  // A press that follows at once is the second half of a double click.
  await sleep(400);
  await chooseFrames();
  expect(textOf("#addonSaleHint")).toContain("Цена вводится за одну штуку");
  press(`${FRAME} [data-addon-qty-step="-1"]`);
  await submit();
  expect(await sold(server)).toEqual([50_000]);
  // The manager has handed out one more.
  for (const { issued } of day?.shifts ?? []) issued.set("2", 5);
  // The refused sale is sent again on request, after the day is open and the stock suffices for
  // it.
  await globalThis.TarkelPWA?.retryFailed();
  await drainOutbox();
  expect(await sold(server)).toEqual([100_000, 50_000]);
});

test("a sale that an earlier release left without its lines, owner and moment is sent again, and the next one goes", async () => {
  const { server } = await openChecks();
  const slot = `tarkel:addon-sale:pending:emp:${server.account("photographer").employeeId}`;
  // The old record has no items, but its signature holds them: product 2, one piece, 45_000 in
  // all. The lines are rebuilt from it, so the form can be submitted without choosing anything.
  const signature = JSON.stringify([["2", 1, 45_000]]);
  writeDurable(slot, JSON.stringify({ key: "sale-of-old", signature, at: Date.now() }));
  await globals.openAddonSaleDialog();
  await submit();
  await expect.poll(() => sold(server)).toEqual([45_000]);
  // With neither key nor signature there is nothing to send again, so the dialog asks before it
  // goes on.
  writeDurable(slot, JSON.stringify({ total: 45_000 }));
  // Not awaited yet, because the opening itself waits for the answer to the question.
  const opening = globals.openAddonSaleDialog();
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Старую продажу отправить нельзя");
  press("#confirmOkBtn");
  await opening;
  press(`${FRAME} [data-addon-select]`);
  await submit();
  expect(await sold(server)).toHaveLength(2);
});

test("after a refusal the sale may take other lines", async () => {
  const { server } = await openChecks();
  await chooseFrames();
  const items = [{ product_id: "2", quantity: 2, line_total_minor: 90_000 }];
  // Another phone takes two frames while this screen still shows the old stock, so the draft finds
  // no error and only the server can refuse.
  await server.api("photographer").post(SALE.path, { items, client_key: "from another phone" });
  await submit();
  expect(textOf("#addonSaleHint")).toContain("Столько товара на смену не выдано");
  press(`${FRAME} [data-addon-qty-step="-1"]`);
  await submit();
  expect(await sold(server)).toEqual([50_000, 90_000]);
});
