import { expect, onTestFinished, test, vi } from "vitest";
import { sleep } from "../../lib/async";
import { OUTBOX_WRITES } from "../../lib/domain/outbox-place";
import { mountScreen } from "../../tests/support/mount-screen";
import { isReloadAsked } from "../../tests/support/on-page";
import { at, click, explain, showCatalog, stockOf, textOf, type } from "./inventory.fixture";

const SAVE = { method: "POST", path: "/api/inventory" };
const BAG = "Зонт на отражение";

const card = (id: string, inside = "") => `#inbList [data-inb-id="${id}"] ${inside}`;
const quantity = (id: string) => textOf(card(id, ".inv-stepper b"));
const press = (id: string, action: string) => click(card(id, `[data-inv-action=${action}]`));

async function openCard(login = "manager", options?: Parameters<typeof mountScreen>[2]) {
  const screen = await mountScreen("inventory", login, options);
  showCatalog();
  const stock = stockOf(screen.server);
  const items = await stock.items();
  const item = items.find(({ category, qty }) => category === "battery" && qty > 3);
  if (!item) throw new Error("fixture: no batteries");
  return { ...screen, stock, item, id: item.id };
}

test("a smaller quantity needs a reason; header, chip and server agree, and a colleague's change shows", async () => {
  const { stock, item, id, reload } = await openCard();
  const pieces = (await stock.items()).reduce((sum, { qty }) => sum + qty, 0);
  press(id, "qty-dec");
  await explain(`${item.qty} → ${item.qty - 1}. Укажи, куда делась единица.`);
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(item.qty - 1);
  await expect.poll(() => quantity(id)).toBe(String(item.qty - 1));
  expect(textOf("#invWorkspaceMeta")).toContain(`${pieces - 1} ед.`);
  expect(textOf("[data-inb-filter=all]")).toBe(`Все ${pieces - 1}`);

  await stock.change(item, { qty: 40 });
  await reload();
  expect(quantity(id)).toBe("40");
  expect(textOf("#invWorkspaceMeta")).toContain(`${pieces - item.qty + 40} ед.`);
});

test("a city whose stock cannot be read is not shown with the figures of the city before", async () => {
  const { server, selectCity } = await openCard("owner", { city: "severogorsk" });
  expect(textOf("#inbStrip")).toMatch(/На складе ?\d.*Стоимость парка/);
  server.switches.refuse({ method: "GET", path: "/api/inventory" }, 500);
  await selectCity("primorsk");
  await expect.poll(() => textOf("#invWorkspaceMeta")).toBe("Склад недоступен");
  expect(textOf("#inbStrip")).toBe("На складе —");
});

test("a «＋» on an outdated card is refused, and the colleague's quantity shows", async () => {
  const { stock, item, id, toasts } = await openCard();
  await stock.change(item, { qty: 40 });
  press(id, "qty-inc");
  await expect.poll(() => toasts.join()).toContain("Позиция изменена на другом устройстве");
  await expect.poll(() => quantity(id)).toBe("40");
  press(id, "qty-inc");
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(41);
});

test("a «＋» whose answer was lost asks for a look at the count, and not for another press", async () => {
  const { server, item, id, toasts } = await openCard();
  server.switches.dropReply({ ...SAVE, times: 1 });
  press(id, "qty-inc");
  await expect.poll(() => toasts).toEqual(["Сервер не ответил. Сверь количество: изменение могло сохраниться"]);
  await expect.poll(() => quantity(id)).toBe(String(item.qty + 1));
});

test("a «＋» that the device's storage has stopped is taken back, and the card can be used again", async () => {
  const { stock, item, id, toasts } = await openCard();
  const broken = vi.spyOn(IDBObjectStore.prototype, "getAll").mockImplementation(() => {
    throw new DOMException("Internal error", "UnknownError");
  });
  const [otherTab, page] = [new BroadcastChannel(OUTBOX_WRITES), new BroadcastChannel(OUTBOX_WRITES)];
  const isHeard = new Promise((resolve) => page.addEventListener("message", resolve));
  // It has written there, or the page would know that nothing waits.
  otherTab.postMessage(null);
  await isHeard;
  for (const channel of [otherTab, page]) channel.close();
  press(id, "qty-inc");
  await expect.poll(() => toasts.join()).toContain("Локальное хранилище недоступно");
  broken.mockRestore();
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  expect(quantity(id)).toBe(String(item.qty));
  press(id, "qty-inc");
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(item.qty + 1);
});

test.each([
  ["on a slow line", true],
  ["without a network", false],
])("whoever counts faster than the answers come has each press taken, %s", async (_where, isOnline) => {
  const { server, stock, item, id, setOnline } = await openCard();
  server.switches.delay(SAVE, 200);
  setOnline(isOnline);
  for (let presses = 0; presses < 3; presses++) press(id, "qty-inc");
  expect(isReloadAsked()).toBe(true);
  press(id, "qty-dec");
  await explain("Уменьшить");
  await expect.poll(() => quantity(id)).toBe(String(item.qty + 2));
  press(id, "qty-inc");
  expect(quantity(id)).toBe(String(item.qty + 3));
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  expect(isReloadAsked()).toBe(false);
  setOnline(true);
  await expect.poll(async () => (await stock.only(item.name)).qty, { timeout: 10_000 }).toBe(item.qty + 3);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("whoever counts and goes on to the form is not told of their own count as another device's change", async () => {
  const { server, stock, item, id } = await openCard();
  click("[data-presentation=classic]");
  const act = (action: string) => click(`#invTable [data-inb-id="${id}"] [data-inv-action=${action}]`);
  const reply = server.switches.holdReply({ ...SAVE, times: 1 });
  act("qty-inc");
  act("qty-inc");
  await reply.hit;
  act("edit");
  reply.off();
  await expect.poll(() => at("#inventoryDialog[open]")).not.toBeNull();
  type("#inventoryForm", { comment: "В сейфе" });
  await expect.poll(() => stock.only(item.name)).toMatchObject({ qty: item.qty + 2, comment: "В сейфе" });
  click("[data-presentation=board]");
});

test("whoever counts and goes on to another city has each press taken", async () => {
  const { server, stock, item, id, selectCity } = await openCard("owner", { city: "severogorsk" });
  const reply = server.switches.holdReply({ ...SAVE, times: 1 });
  for (let presses = 0; presses < 3; presses++) press(id, "qty-inc");
  await reply.hit;
  await selectCity("primorsk");
  reply.off();
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(item.qty + 3);
});

test("what was counted on one that is refused later is refused with it", async () => {
  const { server, stock, item, id, setOnline, reload } = await openCard();
  setOnline(false);
  press(id, "qty-inc");
  await expect.poll(() => textOf(card(id))).toContain("Ждёт отправки");
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  await stock.change(item, { comment: "В сейфе" });
  const saves = server.switches.hold(SAVE);
  setOnline(true);
  await saves.hit;
  await reload();
  press(id, "qty-inc");
  // By then it waits to hear what has become of the first.
  await sleep(1000);
  saves.off();
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  await expect.poll(() => textOf(card(id, ".field-error"))).not.toBe("");
  await expect.poll(() => quantity(id)).toBe(String(item.qty));
  expect((await stock.only(item.name)).qty).toBe(item.qty);
});

test("what was counted behind a change that is refused is not sent without it", async () => {
  const { server, stock, item, id } = await openCard();
  const refusal = server.switches.refuse({ ...SAVE, times: 1 }, 422);
  press(id, "qty-inc");
  press(id, "qty-inc");
  await refusal.hit;
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  expect([(await stock.only(item.name)).qty, quantity(id)]).toEqual([item.qty, String(item.qty)]);
});

test("what waits outlives a reload, the next change builds on it, and all of it arrives", async () => {
  const { server, item, id, setOnline, toasts } = await openCard();
  setOnline(false);
  press(id, "qty-inc");
  await expect.poll(() => toasts.join()).toContain("Изменение сохранено на устройстве · ожидает отправки");
  await expect.poll(() => at(card(id))?.className).toContain("is-local");
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  press(id, "qty-inc");
  await expect.poll(() => quantity(id)).toBe(String(item.qty + 2));
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");

  server.switches.refuse(SAVE, 503);
  const again = await openCard("manager", { server });
  await expect.poll(() => quantity(id)).toBe(String(item.qty + 2));
  expect(textOf(card(id))).toContain("Ждёт отправки");
  server.switches.heal();
  again.setOnline(true);
  await expect.poll(() => at(card(id))?.className).not.toContain("is-local");
  expect([(await again.stock.only(item.name)).qty, quantity(id)]).toEqual([item.qty + 2, String(item.qty + 2)]);
});

test("a change right behind one that has just arrived is not taken for a colleague's, though no read has shown it", async () => {
  const { server, stock, item, id, setOnline, toasts } = await openCard();
  setOnline(false);
  press(id, "qty-inc");
  await expect.poll(() => textOf(card(id))).toContain("Ждёт отправки");
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  const arriving = server.switches.holdReply({ ...SAVE, times: 1 });
  setOnline(true);
  await arriving.hit;
  const reads = server.switches.hold({ method: "GET", path: "/api/inventory" });
  arriving.off();
  const queued = async () => (await globalThis.TarkelPWA?.queuedEntries())?.length ?? 0;
  await expect.poll(queued).toBe(0);
  press(id, "qty-inc");
  await expect.poll(async () => server.switches.requests(SAVE).length + (await queued())).toBe(2);
  reads.off();
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(item.qty + 2);
  expect(toasts.join()).not.toContain("на другом устройстве");
});

test("a refused waiting change counts for nothing, says why and holds nothing up", async () => {
  const { stock, item, id, setOnline } = await openCard();
  setOnline(false);
  press(id, "qty-inc");
  await expect.poll(() => textOf(card(id))).toContain("Ждёт отправки");
  await stock.change(item, { qty: 40 });
  setOnline(true);
  await expect.poll(() => textOf(card(id, ".field-error"))).not.toBe("");
  await expect.poll(() => quantity(id)).toBe("40");
  press(id, "qty-inc");
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(41);
  await expect.poll(() => textOf(card(id, ".field-error"))).toBe("");
});

test("a write-off behind a refused change is refused with it, and the next change does not throw it away", async () => {
  const { stock, item, id, setOnline } = await openCard();
  const queued = async () =>
    (await globalThis.TarkelPWA?.queuedEntries())?.map(({ status, body }) => [status, body.offlineOperation]);
  setOnline(false);
  press(id, "qty-inc");
  await expect.poll(queued).toHaveLength(1);
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  click("[data-presentation=classic]");
  click(`#invTable [data-inb-id="${id}"] [data-inv-action=delete]`);
  await explain("Списать");
  await expect.poll(queued).toHaveLength(2);
  click("[data-presentation=board]");
  await stock.change(item, { qty: 40 });
  setOnline(true);
  await expect.poll(queued).toEqual([
    ["failed", "inventory.upsert"],
    ["failed", "inventory.writeoff"],
  ]);
  await expect.poll(() => textOf(card(id, ".field-error"))).not.toBe("");
  await expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  press(id, "qty-inc");
  await expect.poll(async () => (await stock.only(item.name)).qty).toBe(41);
  await expect.poll(queued).toEqual([["failed", "inventory.writeoff"]]);
});

test("a refused change leaves only once a later one has arrived that decides it anew", async () => {
  const { server, stock, item, id, setOnline } = await openCard();
  const refused = async () =>
    (await globalThis.TarkelPWA?.queuedEntries())?.map(({ status, body }) => [status, body.qty, body.status]);
  const more = String(item.qty + 1);
  const isFree = () => expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  const choose = async (status: string) => {
    click("[data-presentation=classic]");
    const select = at<HTMLSelectElement>(`#invTable [data-inv-status="${id}"]`) ?? expect.unreachable();
    select.value = status;
    select.dispatchEvent(new Event("change", { bubbles: true }));
    click("[data-presentation=board]");
  };
  setOnline(false);
  press(id, "qty-inc");
  await expect.poll(refused).toHaveLength(1);
  await isFree();
  await choose("reserve");
  await expect.poll(refused).toHaveLength(2);
  await stock.change(item, { comment: "В сейфе" });
  setOnline(true);
  const both = [
    ["failed", more, "working"],
    ["failed", more, "reserve"],
  ];
  await expect.poll(refused).toEqual(both);
  await expect.poll(() => quantity(id)).toBe(String(item.qty));
  await isFree();

  const refusal = server.switches.refuse({ ...SAVE, times: 1 }, 422);
  press(id, "qty-inc");
  await refusal.hit;
  await isFree();
  expect(await refused()).toEqual(both);
  press(id, "qty-inc");
  await expect.poll(refused).toEqual(both.slice(1));
  await isFree();
  await choose("reserve");
  await expect.poll(refused).toEqual([]);
  expect(await stock.only(item.name)).toMatchObject({ qty: item.qty + 1, status: "reserve", comment: "В сейфе" });
});

test("a new position whose reply was lost is there once", async () => {
  const { server, stock, toasts } = await openCard();
  click("[data-inb-add]");
  server.switches.dropReply({ ...SAVE, times: 1 });
  type("#inventoryForm", { name: BAG, qty: "1.5" });
  expect(textOf("#inventoryForm [data-form-problem]")).toBe("Количество — целое число, ноль или больше");
  type("#inventoryForm", { qty: "2", price: "1 500,5" });
  await expect.poll(() => textOf("#inventoryForm [data-form-problem]")).not.toBe("");
  await expect.poll(() => at("#inventoryForm [type=submit]")?.ariaBusy).toBe(null);
  type("#inventoryForm", {});
  await expect.poll(() => toasts.join()).toContain("Позиция сохранена");
  expect(await stock.only(BAG)).toMatchObject({ qty: 2, price: 1500.5 });
});

test("a new position changed after its reply was lost is corrected by the next press", async () => {
  const { server, stock, toasts } = await openCard();
  const problem = () => textOf("#inventoryForm [data-form-problem]");
  click("[data-inb-add]");
  server.switches.dropReply({ ...SAVE, times: 1 });
  type("#inventoryForm", { name: BAG, qty: "2", comment: "В сейфе" });
  await expect.poll(problem).not.toBe("");
  type("#inventoryForm", { qty: "3", comment: "" });
  await expect.poll(() => toasts.join()).toContain("Позиция сохранена");
  expect(await stock.only(BAG)).toMatchObject({ qty: 3, comment: "" });
});

test("what lost its answer with the network and is pressed again without it is not refused later, nor what follows", async () => {
  const { server, stock, item, id, toasts, setOnline } = await openCard();
  const isFree = () => expect.poll(() => at(card(id))?.className).not.toContain("is-busy");
  const lost = server.switches.dropReply({ ...SAVE, times: 1 });
  press(id, "qty-inc");
  await lost.hit;
  setOnline(false);
  await expect.poll(() => toasts.length).toBeGreaterThan(0);
  for (const more of [1, 2]) {
    await isFree();
    press(id, "qty-inc");
    await expect.poll(() => quantity(id)).toBe(String(item.qty + more));
  }
  await isFree();
  setOnline(true);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  await expect.poll(() => quantity(id)).toBe(String(item.qty + 2));
  expect([(await stock.only(item.name)).qty, textOf(card(id, ".field-error"))]).toEqual([item.qty + 2, ""]);
});

test("a form keeps what was typed after a conflict, and goes over only what the person has changed", async () => {
  const { stock, item, id } = await openCard();
  click("[data-presentation=classic]");
  click(`#invTable [data-inb-id="${id}"] [data-inv-action=edit]`);
  await stock.change(item, { qty: 40 });
  type("#inventoryForm", { comment: "В сейфе" });
  await expect.poll(() => textOf("#inventoryForm [data-form-problem]")).toContain("на другом устройстве");
  type("#inventoryForm", {});
  await expect.poll(() => stock.only(item.name)).toMatchObject({ comment: "В сейфе", qty: 40, price: item.price });
  click("[data-presentation=board]");
});

test("without a network a form saves everything but a price, and says so at the price", async () => {
  const { item, id, setOnline } = await openCard();
  click("[data-presentation=classic]");
  setOnline(false);
  click(`#invTable [data-inb-id="${id}"] [data-inv-action=edit]`);
  const { value: price = "" } = at<HTMLInputElement>("#inventoryForm [name=price]") ?? {};
  type("#inventoryForm", { comment: "В сейфе", price: "77" });
  expect(textOf("#inventoryForm [data-form-problem]")).toContain("Без сети не сохраняется только цена. Верни");
  type("#inventoryForm", { price });
  await expect.poll(() => at("#inventoryDialog[open]")).toBeNull();
  const [waiting] = (await globalThis.TarkelPWA?.queuedEntries()) ?? [];
  expect(waiting?.body).toMatchObject({ comment: "В сейфе", price: item.price });
  click("[data-presentation=board]");
});

/**
 * A busy device tells its screens of the queue seconds late. To be called before the screen is there; from the call of its
 * answer on, they hear nothing.
 */
function queueHusher(): () => void {
  const ended = new AbortController();
  let isUnheard = false;
  const hush = (event: Event) => isUnheard && event.stopImmediatePropagation();
  addEventListener("tarkel:offline-actions-outbox-changed", hush, { signal: ended.signal });
  onTestFinished(() => ended.abort());
  return () => {
    isUnheard = true;
  };
}

test.each(["saved over them", "given up for them"])(
  "a form's save that was refused after it had waited comes back beside the colleague's values, and is %s",
  async (end) => {
    const hushQueue = queueHusher();
    const { stock, item, id, setOnline, reload } = await openCard();
    click("[data-presentation=classic]");
    const edit = () => click(`#invTable [data-inb-id="${id}"] [data-inv-action=edit]`);
    setOnline(false);
    edit();
    type("#inventoryForm", { qty: String(item.qty + 50) });
    await expect.poll(() => at("#inventoryDialog[open]")).toBeNull();
    await expect.poll(() => textOf(`#invTable [data-inb-id="${id}"]`)).toContain("Ждёт отправки");
    const isSaved = end === "saved over them";
    if (isSaved) {
      edit();
      type("#inventoryForm", { comment: "В сейфе" });
      await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toHaveLength(2);
    }
    hushQueue();
    await stock.change(item, { qty: 40 });
    setOnline(true);
    await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.[0]?.status).toBe("failed");
    await reload();
    edit();
    await expect.poll(() => textOf("#inventoryForm .field-theirs")).toContain("40");
    if (isSaved) type("#inventoryForm", {});
    else {
      click("#inventoryForm [data-take-theirs]");
      click("#inventoryForm [data-dialog-dismiss]");
    }
    await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
    const held = isSaved ? { qty: item.qty + 50, comment: "В сейфе" } : { qty: 40 };
    await expect.poll(() => stock.only(item.name)).toMatchObject(held);
    click("[data-presentation=board]");
  },
);

test("whoever takes a colleague's quantity and saves the rest of a refused form has dealt with it", async () => {
  const { stock, item, id, setOnline, reload } = await openCard();
  click("[data-presentation=classic]");
  const edit = () => click(`#invTable [data-inb-id="${id}"] [data-inv-action=edit]`);
  setOnline(false);
  edit();
  type("#inventoryForm", { qty: String(item.qty + 50), comment: "В сейфе" });
  await expect.poll(() => at("#inventoryDialog[open]")).toBeNull();
  await expect.poll(() => textOf(`#invTable [data-inb-id="${id}"]`)).toContain("Ждёт отправки");
  await stock.change(item, { qty: 40 });
  setOnline(true);
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.[0]?.status).toBe("failed");
  await reload();
  edit();
  await expect.poll(() => textOf("#inventoryForm .field-theirs")).toContain("40");
  click("#inventoryForm [data-take-theirs]");
  type("#inventoryForm", {});
  await expect.poll(() => stock.only(item.name)).toMatchObject({ qty: 40, comment: "В сейфе" });
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  click("[data-presentation=board]");
});

test("where a thing is repaired is sent again with the refused save that comes back", async () => {
  const { stock, item, id, setOnline, reload } = await openCard();
  click("[data-presentation=classic]");
  setOnline(false);
  const select = at<HTMLSelectElement>(`#invTable [data-inv-status="${id}"]`) ?? expect.unreachable();
  select.value = "repair";
  select.dispatchEvent(new Event("change", { bubbles: true }));
  await expect.poll(() => at("#invRepairDialog[open]")).not.toBeNull();
  type("#invRepairForm", { repairQty: "2", repairNote: "Мастерская" });
  await expect.poll(() => textOf(`#invTable [data-inb-id="${id}"]`)).toContain("Ждёт отправки");
  await stock.change(item, { comment: "В сейфе" });
  setOnline(true);
  await expect.poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.[0]?.status).toBe("failed");
  await reload();
  click(`#invTable [data-inb-id="${id}"] [data-inv-action=edit]`);
  // Until its text is back, the form shows what the list does.
  await expect.poll(() => textOf("#inventoryForm [data-theirs]")).toContain("Изменено");
  type("#inventoryForm", {});
  await expect
    .poll(() => stock.only(item.name))
    .toMatchObject({ status: "repair", repair_qty: 2, repair_note: "Мастерская", comment: "В сейфе" });
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  click("[data-presentation=board]");
});

test("a repair that was thought better of leaves the condition as it was", async () => {
  const { stock, item, id } = await openCard();
  click("[data-presentation=classic]");
  const choose = (status: string) => {
    const select = at<HTMLSelectElement>(`#invTable [data-inv-status="${id}"]`);
    if (select) select.value = status;
    select?.dispatchEvent(new Event("change", { bubbles: true }));
    return select;
  };
  const select = choose("repair");
  await expect.poll(() => textOf("#invRepairDialog[open]")).toContain("В ремонте");
  click("[data-inv-repair-cancel]");
  await expect.poll(() => select?.value).toBe("working");
  choose("repair");
  await expect.poll(() => at("#invRepairDialog[open]")).not.toBe(null);
  Object.assign(at("#repairQty") ?? {}, { value: "99" });
  type("#invRepairForm", { repairNote: " Мастерская " });
  await expect
    .poll(() => stock.only(item.name))
    .toMatchObject({ status: "repair", repair_qty: item.qty, repair_note: "Мастерская" });
  click("[data-presentation=board]");
});

test("an observer changes nothing", async () => {
  await mountScreen("inventory", "observer");
  showCatalog();
  expect(textOf("#inbList")).toContain("Открыть карточку");
  expect(
    document.querySelectorAll("#inventoryPage :is([data-inv-action], [data-inb-add], [data-inb-addequip])"),
  ).toHaveLength(0);
  click("[data-inv-segment=equipment]");
  click("#inbEquipment [data-inv-detail]");
  expect(textOf("#invAssetDetailBody")).toContain("На руках");
  expect(document.querySelectorAll("[data-equip-action]")).toHaveLength(0);
});
