/*
 * Drives the inventory screen through its DOM against a test server and judges serials, splits and
 * moves by the stock that server ends up with, as well as by what the screen shows. Apart from the
 * table for bundleOf, the tests start in openDetail, which mounts the screen, reads one row from
 * the server and opens its detail dialog. Replies are then dropped, held or refused through
 * server.switches, or the device goes offline, to catch the moments when server and screen
 * disagree. Results arrive asynchronously, so a test polls for a visible sign before it takes the
 * next step or compares quantities.
 */
import { expect, test } from "vitest";
import { mountScreen } from "../../tests/support/mount-screen";
import { at, click, showCatalog, stockOf, textOf, type } from "./inventory.fixture";
import { bundleOf } from "./movements/bundles";

/**
 * The tests count on this row holding three pieces: the split question names 3 and three rows come
 * out of it.
 */
const THREE_BODIES = "Canon 1100D";
const BUNDLE = "Sony A65 + 18-55 mm";
const DETAIL = "#invAssetDetailDialog";

/**
 * The returned item is the row as it stood before the test acted, so item.qty is the baseline for
 * the sums further down.
 */
async function openDetail(name: string, login = "manager") {
  const screen = await mountScreen("inventory", login);
  showCatalog();
  const stock = stockOf(screen.server);
  const item = await stock.only(name);
  click(`#inbList [data-inb-id="${item.id}"] [data-inv-detail]`);
  return { ...screen, stock, item };
}

const press = (action: string) => click(`${DETAIL} [data-inv-action=${action}]`);

/**
 * Setting a value from script fires no event, so the change is dispatched by hand, bubbling to
 * reach listeners on a containing element. A missing field is passed over silently and shows up
 * only in the poll that follows.
 */
async function typeSerial(field: string, serial: string): Promise<void> {
  const input = at<HTMLInputElement>(field);
  if (input) input.value = serial;
  input?.dispatchEvent(new Event("change", { bubbles: true }));
}

async function chooseCity(code: string): Promise<void> {
  // The options come from a read that starts when the dialog opens. A select given a value it has
  // no option for stays without a choice, so the option must be there first.
  await expect.poll(() => at(`#invMoveCity option[value=${code}]`)).not.toBe(null);
  const select = at<HTMLSelectElement>("#invMoveCity");
  if (select) select.value = code;
  select?.dispatchEvent(new Event("change", { bubbles: true }));
}

// The amount starts at 1 and one step makes it 2, so the row loses 2 and Primorsk gains 2. Had the
// repeat counted as a new command, 4 would have gone.
test("two batteries whose move lost its reply go once, and both cities agree", async () => {
  const { server, stock, item, toasts, reload } = await openDetail("Аккумулятор NP-FM500H");
  const there = stockOf(server, "owner", "primorsk");
  const before = (await there.only(item.name)).qty;
  press("move");
  expect(at<HTMLButtonElement>("#invMoveConfirm")?.disabled).toBe(true);
  await chooseCity("primorsk");
  click("[data-inv-move-step='1']");
  // Only the first reply is lost: the server has carried out the move, while the form can merely
  // say that no answer came.
  server.switches.dropReply({ method: "POST", path: "/api/inventory/move", times: 1 });
  click("#invMoveConfirm");
  await expect.poll(() => textOf("#invMoveForm [data-form-problem]")).not.toBe("");
  // The list has moved on meanwhile; the repeat is still the same command.
  await reload();
  await expect.poll(() => at("#invMoveConfirm")?.ariaBusy).toBe(null);
  click("#invMoveConfirm");
  await expect.poll(() => toasts.join()).toContain("Перемещено 2 шт → Приморск");
  expect([(await stock.only(item.name)).qty, (await there.only(item.name)).qty]).toEqual([item.qty - 2, before + 2]);
});

test("a move without a network waits on its row; one on an outdated row is tried again on the newest", async () => {
  const { stock, item, toasts, setOnline } = await openDetail("Аккумулятор NP-FM500H");
  press("move");
  await chooseCity("primorsk");
  // The dialog already holds the row as it was opened, so this change makes its copy outdated and
  // the first confirm is refused.
  await stock.change(item, { qty: 20 });
  click("#invMoveConfirm");
  await expect.poll(() => textOf("#invMoveForm [data-form-problem]")).toContain("на другом устройстве");
  expect(textOf("#invMoveItem")).toContain("20 шт");
  setOnline(false);
  click("#invMoveConfirm");
  await expect.poll(() => toasts.join()).toContain("Перемещение сохранено на устройстве · ожидает отправки");
  const card = `#inbList [data-inb-id="${item.id}"]`;
  await expect.poll(() => textOf(card)).toContain("Перемещение ждёт отправки");
  // 20 pieces less the 1 that waits: the card subtracts a queued move before the server has heard
  // of it.
  expect(textOf(`${card} .inv-stepper b`)).toBe("19");
  setOnline(true);
  await expect.poll(() => textOf(card)).not.toContain("Перемещение ждёт отправки");
  // Still 19 and not 18, so sending the queued move did not subtract it twice.
  expect((await stock.only(item.name)).qty).toBe(19);
});

// Three rounds move one piece each, and they differ in what the device has read by the time the
// reply is let through.
test("a move that has just arrived counts once, whether the lists are still read or could not be", async () => {
  const { server, stock, item, reload, setOnline } = await openDetail("Аккумулятор NP-FM500H");
  const card = `#inbList [data-inb-id="${item.id}"]`;
  const shown = () => textOf(`${card} .inv-stepper b`);
  /** `before` runs when the server has it and the device does not know yet. */
  async function moveOne(before: () => unknown): Promise<void> {
    press("move");
    await chooseCity("primorsk");
    setOnline(false);
    click("#invMoveConfirm");
    await expect.poll(() => textOf(card)).toContain("Перемещение ждёт отправки");
    // The hold must be in place before the device goes online, or the queued move could be sent
    // and answered first.
    const arriving = server.switches.holdReply({ method: "POST", path: "/api/inventory/move", times: 1 });
    setOnline(true);
    await arriving.hit;
    await before();
    arriving.off();
  }

  // With this read held the lists cannot finish loading, yet the card must already show one piece
  // less.
  await moveOne(() => server.switches.hold({ method: "GET", path: "/api/equipment" }));
  await expect.poll(() => textOf(card)).not.toContain("Перемещение ждёт отправки");
  expect(shown()).toBe(String(item.qty - 1));
  server.switches.heal();
  await reload();

  const refuseStock = () => server.switches.refuse({ method: "GET", path: "/api/inventory" }, 422);
  const isOutdated = () => expect.poll(() => textOf("[data-inv-notice=stock]")).toContain("показаны прежние данные");
  // Here the reload comes first, so the stock on the device already includes the move while its
  // reply is still out. Later reads are refused, and the card must show two less in all, not
  // three.
  await moveOne(async () => {
    await reload();
    refuseStock();
  });
  await isOutdated();
  expect(shown()).toBe(String(item.qty - 2));
  server.switches.heal();
  await reload();

  // This time nothing is read after the move arrives, so the last good stock lacks it and the card
  // must subtract it by itself.
  await moveOne(refuseStock);
  await isOutdated();
  expect(shown()).toBe(String(item.qty - 3));
  // The step starts from the number shown: three less plus one gives item.qty - 2 on the server.
  click(`${card} [data-inv-action=qty-inc]`);
  server.switches.heal();
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(item.qty - 2);
});

test("a row of three bodies becomes a group whose serials are checked for doubles", async () => {
  const { stock, toasts } = await openDetail(THREE_BODIES);
  const taken = (await stock.items()).find(({ category, serial }) => category === "camera" && serial)?.serial ?? "";
  press("split");
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("на 3 отдельных единиц");
  click("#confirmOkBtn");
  // One of the three pieces stays in the old row, which leaves two new rows to report.
  await expect.poll(() => toasts.join()).toContain("Разбито на единицы (+2)");
  expect((await stock.named(THREE_BODIES)).map(({ qty }) => qty)).toEqual([1, 1, 1]);
  await expect.poll(() => at(`${DETAIL} [data-inv-serial]`)).not.toBe(null);
  // The spaces around the serial must not hide the double, and they are gone from what is stored.
  // The double is only reported: the serial is saved all the same.
  await typeSerial(`${DETAIL} [data-inv-serial]`, ` ${taken} `);
  await expect.poll(() => toasts.join()).toContain("Такой серийник уже есть в этом городе — проверь");
  expect((await stock.named(THREE_BODIES)).map(({ serial }) => serial)).toContain(taken);
});

test("a split and a serial that have arrived without an answer are not called undone", async () => {
  const { server, stock, toasts } = await openDetail(THREE_BODIES);
  server.switches.dropReply({ method: "POST", path: /split$/, times: 1 });
  press("split");
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("на 3 отдельных единиц");
  click("#confirmOkBtn");
  // The whole list is compared, so an error shown before the success would fail here too.
  await expect.poll(() => toasts).toEqual(["Разбито на единицы (+2). Впиши серийник на каждой."]);
  const field = `${DETAIL} [data-inv-serial]`;
  await expect.poll(() => at(field)).not.toBe(null);
  server.switches.dropReply({ method: "POST", path: /serial$/, times: 1 });
  await typeSerial(field, "НОВЫЙ-2");
  await expect.poll(async () => (await stock.named(THREE_BODIES)).map(({ serial }) => serial)).toContain("НОВЫЙ-2");
  // The field is enabled again once the attempt is over; counting toasts earlier could miss a late
  // one.
  await expect.poll(() => at<HTMLInputElement>(field)?.disabled).toBe(false);
  expect(toasts).toHaveLength(1);
});

test("a refused serial gives the field back its old one", async () => {
  const { server, stock, item, toasts } = await openDetail("Canon 650D");
  const field = `${DETAIL} [data-inv-serial]`;
  server.switches.refuse({ method: "POST", path: `/api/inventory/${item.id}/serial` }, 422);
  await typeSerial(field, "НОВЫЙ-1");
  await expect.poll(() => toasts.length).toBe(1);
  await expect.poll(() => at<HTMLInputElement>(field)?.value).toBe(item.serial);
  server.switches.heal();
  await expect.poll(() => at<HTMLInputElement>(field)?.disabled).toBe(false);
  // The same text is typed again on purpose: a refused serial must not count as one already saved.
  await typeSerial(field, "НОВЫЙ-1");
  await expect.poll(async () => (await stock.only(item.name)).serial).toBe("НОВЫЙ-1");
});

test("whoever types a serial and goes on to the condition is not told of a colleague", async () => {
  const { server, stock, item, toasts } = await openDetail("Canon 650D");
  const reply = server.switches.holdReply({ method: "POST", path: /serial$/ });
  await typeSerial(`${DETAIL} [data-inv-serial]`, "НОВЫЙ-1");
  await reply.hit;
  const condition = at<HTMLSelectElement>(`${DETAIL} [data-inv-status]`) ?? expect.unreachable();
  condition.value = "reserve";
  condition.dispatchEvent(new Event("change", { bubbles: true }));
  // The reply comes back only after the condition was changed, so the two changes overlap on one
  // row.
  setTimeout(reply.off, 200);
  await expect.poll(() => stock.only(item.name)).toMatchObject({ serial: "НОВЫЙ-1", status: "reserve" });
  expect(toasts).toEqual(["Серийник изменён — отправлено уведомление"]);
});

test("a bundle becomes a body and a lens without a price", async () => {
  const { stock, toasts } = await openDetail(BUNDLE);
  press("split-bundle");
  type("#invSplitForm", { lensName: "Sony 18-55" });
  await expect.poll(() => toasts.join()).toContain("Корпус и объектив разделены");
  expect(await stock.only("Sony 18-55")).toMatchObject({ category: "lens", price: null, qty: 1 });
  // The bundle's own name is gone from the stock, so the old row does not remain beside the two
  // new ones.
  expect(await stock.named(BUNDLE)).toEqual([]);
  expect(at(`${DETAIL}[open]`)).toBe(null);
  await expect.poll(() => textOf("#inbList")).toContain("Нет цены");
});

// Each row starts from a price of 700. Sony A65 gets 18 000 only in RUB, because the known prices
// are in roubles; in KZT it keeps 700, as do the bodies that are not in the list.
test.each([
  ["Sony A65 + 55mm f3,5", "RUB", "Sony A65", 18_000, "Объектив 55mm F3.5 · модель уточнить"],
  ["Sony A65 + 55mm f3,5", "KZT", "Sony A65", 700, "Объектив 55mm F3.5 · модель уточнить"],
  ["Canon 650D с телевиком", "RUB", "Canon 650D", 700, "Телеобъектив · модель уточнить"],
  ["Nikon D5100 + 30 мм 2.8", "RUB", "Nikon D5100", 700, "Объектив 30mm F2.8 · модель уточнить"],
])("%s in %s is split as its name tells", (name, currency, bodyName, price, lensName) => {
  expect(bundleOf({ name, price: 700 }, currency)).toEqual({ body: { name: bodyName, price }, lensName });
});

test("a serial goes over a colleague's change of the row, and over their serial only when the person says so", async () => {
  const { stock, item } = await openDetail("Canon 650D");
  const held = async () => (({ serial, comment }) => [serial, comment])(await stock.only(item.name));
  // Only the comment differs on the server, so the serial goes through without a question and the
  // comment survives.
  await stock.change(item, { comment: "В сейфе" });
  await typeSerial(`${DETAIL} [data-inv-serial]`, "МОЙ-1");
  await expect.poll(held).toEqual(["МОЙ-1", "В сейфе"]);

  await expect.poll(() => at<HTMLInputElement>(`${DETAIL} [data-inv-serial]`)?.disabled).toBe(false);
  await stock.serial(item, "ЧУЖОЙ-1");
  await typeSerial(`${DETAIL} [data-inv-serial]`, "МОЙ-2");
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("ЧУЖОЙ-1");
  // While the question is open nothing has been written: the colleague's serial stands until OK is
  // pressed.
  expect(await held()).toEqual(["ЧУЖОЙ-1", "В сейфе"]);
  click("#confirmOkBtn");
  await expect.poll(held).toEqual(["МОЙ-2", "В сейфе"]);
});
