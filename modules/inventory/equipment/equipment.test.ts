/*
 * Drives the mounted inventory screen against an in-process server, pressing controls as a person
 * would, then compares what is painted with what the server holds. Writes and reads finish later
 * than the click, so their results are polled; a plain `expect` right after a click claims that
 * the effect is immediate. A second change made through the server's API plays the colleague on
 * another device. Most checks lean on the fixture city and its named cameras.
 */
import { expect, test, vi } from "vitest";
import type { EquipmentReply } from "../../../contracts/inventory";
import { globals } from "../../../lib/globals";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { at, click, explain, showCatalog, stockOf, textOf, type } from "../inventory.fixture";

/**
 * Presses OK in the confirmation dialog, which has to be open by then.
 */
const agree = () => click("#confirmOkBtn");

/**
 * Without `inside` it finds the card itself. Give it one selector, not a comma list: the prefix
 * would bind just the first of them.
 */
const card = (id: string, inside = "") => `#inbEquipment [data-inb-id="${id}"] ${inside}`;

/**
 * Setting `value` from code fires no event, so the change is sent by hand, and it bubbles to reach
 * listeners higher up. A select that is missing is passed over in silence, so wait for it first.
 */
function choose(select: string, value: string): void {
  const field = at<HTMLSelectElement>(select);
  if (field) field.value = value;
  field?.dispatchEvent(new Event("change", { bubbles: true }));
}

/**
 * Opens the equipment and picks the first unit in stock. `unit` is a snapshot with the revision of
 * that moment, while `now` asks the server again and gives undefined once the unit has left the
 * list.
 */
async function openUnits(login = "manager", options?: Parameters<typeof mountScreen>[2]) {
  const screen = await mountScreen("equipment", login, options);
  const api = screen.server.api(login);
  const units = async () => (await api.get<EquipmentReply>("/api/equipment?city=severogorsk")).body.items;
  const unit = (await units()).find(({ status }) => status === "in_stock");
  if (!unit) throw new Error("fixture: no unit in stock");
  const now = async () => (await units()).find(({ id }) => id === unit.id);
  return { ...screen, api, units, unit, now, id: unit.id };
}

test("a unit is issued, cannot be written off while somebody holds it, comes back and leaves the list", async () => {
  const { id, now, toasts } = await openUnits();
  click(card(id, "[data-equip-action=issue]"));
  // No fields are given, so the form goes off as it opened and must name the missing photographer
  // at once.
  type("#equipIssueForm", {});
  expect(textOf("#equipIssueForm [data-form-problem]")).toBe("Выбери фотографа");
  // The people arrive after the form opens. Option 1 is taken because the initial choice has just
  // been refused.
  await expect.poll(() => at<HTMLSelectElement>("#equipIssueEmployee")?.options.length).toBeGreaterThan(2);
  const person = at<HTMLSelectElement>("#equipIssueEmployee")?.options[1];
  type("#equipIssueForm", { employee_id: person?.value ?? "" });
  await expect.poll(() => toasts.join()).toContain("Техника выдана");
  // Label and name stand in separate elements, so their joined text has no space between them.
  await expect.poll(() => textOf(card(id))).toContain(`На руках${person?.text}`);
  expect(await now()).toMatchObject({ status: "issued", holder_name: person?.text });

  click(card(id, "[data-inv-detail]"));
  click("#invAssetDetailDialog [data-equip-action=delete]");
  // The refusal is a toast given before any dialog opens, so nobody has to explain a loss that
  // cannot be taken.
  expect([toasts.at(-1), at("#dangerActionDialog[open]")]).toEqual(["Техника на руках. Сначала прими возврат", null]);
  // The unit stays busy until the list has been read again, and its buttons are disabled until
  // then. A click made sooner would do nothing.
  await expect.poll(() => at("#invAssetDetailDialog [data-equip-action=return]:enabled")).not.toBe(null);

  click("#invAssetDetailDialog [data-equip-action=return]");
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain(`Возвращает ${person?.text}.`);
  agree();
  await expect.poll(() => toasts.join()).toContain("Техника принята");
  // The details stay open throughout and follow the change from issued to in stock.
  await expect.poll(() => textOf("#invAssetDetailBody")).toContain("На складе");
  await expect.poll(() => at("#invAssetDetailDialog [data-equip-action=delete]:enabled")).not.toBe(null);
  click("#invAssetDetailDialog [data-equip-action=delete]");
  await explain("Списать");
  await expect.poll(() => at(card(id))).toBe(null);
  // The unit is gone from the server's list, and the details have closed by themselves because
  // their asset no longer exists.
  expect([await now(), at("#invAssetDetailDialog[open]")]).toEqual([undefined, null]);
});

test("a camera is issued from the stock by a form that knows it, and its card then says who has it", async () => {
  const { server, toasts } = await mountScreen("inventory", "manager");
  const camera = await stockOf(server).only("Canon 650D");
  showCatalog();
  click(`[data-inv-detail="stock:${camera.id}"]`);
  click("#invAssetDetailDialog [data-inv-action=issue]");
  // Nothing is typed: the form passes because it was filled from the stock row.
  type("#equipmentForm", {});
  await expect
    .poll(() => at<HTMLSelectElement>("#equipIssueDialog[open] #equipIssueEmployee")?.options.length ?? 0)
    .toBeGreaterThan(2);
  const person = at<HTMLSelectElement>("#equipIssueEmployee")?.options[1];
  type("#equipIssueForm", { employee_id: person?.value ?? "" });
  await expect.poll(() => toasts.join()).toContain("Техника выдана");
  // The row finds its new unit by the serial, so the holder appears in the stock details that were
  // left open.
  await expect.poll(() => textOf("#invAssetDetailBody")).toContain(`На руках: ${person?.text}`);
  const { items } = (await server.api("manager").get<EquipmentReply>("/api/equipment?city=severogorsk")).body;
  // Matching against an array of one also checks the length, so a second unit with this serial
  // would fail the test. The cost comes from the row's price.
  expect(items.filter(({ serial }) => serial === camera.serial)).toMatchObject([
    { name: camera.name, cost: camera.price, status: "issued", holder_name: person?.text },
  ]);
});

// Each pair is a camera of the fixture and the reason its details must give: the first has no
// serial, the second shares one.
test.for([
  ["Canon 1100D", "Чтобы выдать, нужен серийный номер"],
  ["Sony A65", "Такой серийник уже есть в этом городе"],
])("%s: a camera that nobody could find again by its serial is not issued", async ([name, reason]) => {
  await mountScreen("inventory", "manager");
  showCatalog();
  click(`article:has([title="${name}"]) .inv-card-foot .btn`);
  expect(textOf("#invAssetDetailBody")).toContain(reason);
  expect(at("#invAssetDetailBody [data-inv-action=issue]")).toBeNull();
});

test("while nobody knows who holds what, no camera is issued from the stock", async () => {
  const server = startInProcess();
  // Holds the replies about equipment until `off`, so the stock is on screen while the holders are
  // still unknown.
  const units = server.switches.hold({ path: /^\/api\/equipment/ });
  // Not waiting for the screen to settle, since the held read would keep it from doing so.
  await mountScreen("inventory", "manager", { server, settled: false });
  await expect.poll(() => at("[data-inv-mode=catalog]")).not.toBeNull();
  showCatalog();
  const issue = "#invAssetDetailBody [data-inv-action=issue]";
  await expect.poll(() => at('article:has([title="Canon 650D"]) .inv-card-foot .btn')).not.toBeNull();
  click('article:has([title="Canon 650D"]) .inv-card-foot .btn');
  // The first value proves that the details are really painted; without it, a missing button would
  // prove nothing.
  expect([textOf("#invAssetDetailBody").includes("Категория"), at(issue)]).toEqual([true, null]);
  // Once the read is let through, the open details gain the button without being opened again.
  units.off();
  await expect.poll(() => at(issue)).not.toBeNull();
});

test("a new unit whose reply was lost is there once; an edit leaves a colleague's alone", async () => {
  const { server, api, units, unit, id, now, toasts } = await openUnits();
  click("[data-inb-addequip]");
  // The server carries out the write but its answer is lost, once, so the form cannot know that
  // the unit exists.
  server.switches.dropReply({ method: "POST", path: "/api/equipment", times: 1 });
  // The cost is typed with a space and a comma, and must arrive as 7500.5.
  type("#equipmentForm", { name: "Вспышка Godox", kind: "flash", cost: "7 500,5" });
  await expect.poll(() => textOf("#equipmentForm [data-form-problem]")).not.toBe("");
  // The same form is pressed again unchanged. The list below must then hold one such unit, not
  // two.
  type("#equipmentForm", {});
  await expect.poll(() => toasts.join()).toContain("Единица сохранена");
  const added = (await units()).filter(({ name }) => name === "Вспышка Godox");
  expect(added).toMatchObject([{ kind: "flash", cost: 7500.5, status: "in_stock" }]);

  click(card(id, "[data-inv-detail]"));
  click("#invAssetDetailDialog [data-equip-action=edit]");
  // A colleague saves a serial while the form is open, so the form's revision is now out of date.
  await api.post("/api/equipment", { city: "severogorsk", id, revision: unit.revision, serial: "НОВЫЙ-1" });
  type("#equipmentForm", { note: "Без рассеивателя" });
  await expect.poll(() => textOf("#equipmentForm [data-form-problem]")).toContain("на другом устройстве");
  // The first press was refused with the news of the other device; the second saves the note. The
  // new serial must survive, which shows that fields not touched here are not sent back with their
  // old values.
  type("#equipmentForm", {});
  await expect.poll(now).toMatchObject({ note: "Без рассеивателя", serial: "НОВЫЙ-1", cost: unit.cost });
});

test("a new unit changed after its reply was lost is corrected by the next press", async () => {
  const { server, units, toasts } = await openUnits();
  const problem = () => textOf("#equipmentForm [data-form-problem]");
  click("[data-inb-addequip]");
  server.switches.dropReply({ method: "POST", path: "/api/equipment", times: 1 });
  type("#equipmentForm", { name: "Вспышка Godx", kind: "flash" });
  await expect.poll(problem).not.toBe("");
  type("#equipmentForm", { name: "Вспышка Godox" });
  await expect.poll(() => toasts.join()).toContain("Единица сохранена");
  // Filtered by the beginning that both spellings share, so a leftover «Вспышка Godx» would show
  // up as a second unit.
  const added = (await units()).filter(({ name }) => name.startsWith("Вспышка God"));
  expect(added).toMatchObject([{ name: "Вспышка Godox", kind: "flash" }]);
});

test("a new unit changed after its reply was lost is no second one, and the next equal one is", async () => {
  const { server, units } = await openUnits();
  const added = async () => (await units()).filter(({ name }) => name === "Вспышка Godox").length;
  const problem = () => textOf("#equipmentForm [data-form-problem]");
  click("[data-inb-addequip]");
  server.switches.dropReply({ method: "POST", path: "/api/equipment", times: 1 });
  type("#equipmentForm", { name: "Вспышка Godox", kind: "flash" });
  await expect.poll(problem).not.toBe("");
  type("#equipmentForm", { note: "Без рассеивателя" });
  await expect.poll(() => at("#equipmentDialog[open]")).toBe(null);
  // The note changed the contents between the two presses, yet both belong to one opening of the
  // form, so there is still one unit.
  expect(await added()).toBe(1);
  // After a success the form starts afresh: the same name and kind now mean another unit, and the
  // count goes to 2.
  click("[data-inb-addequip]");
  type("#equipmentForm", { name: "Вспышка Godox", kind: "flash" });
  await expect.poll(added).toBe(2);
});

test("filters and search narrow the units, and a filter goes with its last unit", async () => {
  const { api, unit, id, units, reload } = await openUnits();
  const shown = () => document.querySelectorAll("#inbEquipment [data-inb-id]").length;
  click("[data-equip-status=in_stock]");
  expect(shown()).toBe(1);
  // Takes the single unit in stock away from under the chosen filter.
  await api.post("/api/equipment", { city: "severogorsk", id, revision: unit.revision, status: "repair" });
  await reload();
  // With no unit left for it, the filter falls back to "all" instead of leaving an empty list.
  expect([shown(), at("[data-equip-status=all]")?.ariaPressed]).toEqual([(await units()).length, "true"]);
  // A unit in repair can be neither issued nor returned, so its card has no handover button.
  expect(at(card(id, "[data-equip-action]"))).toBe(null);
  const search = at<HTMLInputElement>("#inbSearch");
  // Lower case on purpose: the search must not mind the case of a serial.
  if (search) search.value = unit.serial.toLowerCase();
  search?.dispatchEvent(new Event("input", { bubbles: true }));
  await expect.poll(shown).toBe(1);
});

test("a closed city refuses the stock's changes but not a repair, and only who may switch it sees the button", async () => {
  const { server, toasts } = await mountScreen("inventory", "owner");
  click("[data-inv-access]");
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Закрыть инвентаризацию города Северогорск?");
  agree();
  await expect.poll(() => toasts.join()).toContain("Инвентаризация закрыта · Северогорск");
  await expect.poll(() => textOf("[data-inv-access]")).toBe("Открыть город");

  // A second person on the same server, who meets the city that the owner has just closed.
  const manager = await mountScreen("inventory", "manager", { server });
  showCatalog();
  expect(textOf("#invAccess")).toBe("");
  const stock = stockOf(server);
  const item = (await stock.items()).find(({ category }) => category === "battery");
  if (!item) throw new Error("fixture: no batteries");
  const row = `#inbList [data-inb-id="${item.id}"]`;
  click(`${row} [data-inv-action=qty-inc]`);
  await expect.poll(() => manager.toasts.join()).toContain("Инвентаризация города закрыта");
  // The number may be shown ahead of the answer, so after the refusal it has to return to what it
  // was.
  await expect.poll(() => textOf(`${row} .inv-stepper b`)).toBe(String(item.qty));

  click(`${row} [data-inv-detail]`);
  const status = `#invAssetDetailDialog [data-inv-status="${item.id}"]`;
  await expect.poll(() => at(`${status}:enabled`)).not.toBe(null);
  // Marking as lost is refused in a closed city, and the select must go back to "working". Waiting
  // for it to be enabled again keeps the next choice from falling into the write still under way.
  choose(status, "lost");
  await expect.poll(() => at<HTMLSelectElement>(`${status}:enabled`)?.value).toBe("working");
  // Repair goes through its own form and is accepted, on the server as well as in the select.
  choose(status, "repair");
  await expect.poll(() => at("#invRepairDialog[open]")).not.toBe(null);
  type("#invRepairForm", {});
  await expect.poll(async () => (await stock.only(item.name)).status).toBe("repair");
  await expect.poll(() => at<HTMLSelectElement>(status)?.value).toBe("repair");
});

test("one status for several rows: only what was saved is counted, and the error stays", async () => {
  const { server, toasts } = await mountScreen("inventory", "manager");
  // Replaced so that no task dialog opens and its argument can be read.
  const given = vi.spyOn(globals, "openTaskDialogWith").mockReturnValue(undefined);
  showCatalog();
  const stock = stockOf(server);
  const [first, second, third] = (await stock.items()).filter(
    ({ category, status }) => category === "accessory" && status === "working",
  );
  if (!first || !second || !third) throw new Error("fixture: too few accessories");
  click("[data-inv-selecting]");
  for (const { id } of [first, second, third]) click(`[data-inv-select="${id}"]`);
  expect(textOf("#invBulkBar [role=status]")).toBe("Выбрано: 3");
  click("[data-inv-bulk-task]");
  expect(given.mock.calls[0]?.[0].descr).toContain(`Инвентаризация: ${first.name}`);

  // Changes the second row behind the screen's back, so that its revision is stale when the common
  // status is sent.
  await stock.change(second, { qty: 40 });
  choose("[data-inv-bulk-status]", "reserve");
  // The last toast must carry both the refusal and the count: three were chosen, one was refused,
  // two are reported.
  await expect
    .poll(() => toasts.at(-1))
    .toMatch(/^Позиция изменена на другом устройстве.* · Статус обновлён у 2 позиций$/);
  const statuses = await Promise.all([first, second, third].map(async ({ name }) => (await stock.only(name)).status));
  expect(statuses).toEqual(["reserve", "working", "reserve"]);

  // The selection is shared by both segments, so the three stock rows are cleared before all units
  // are chosen; otherwise they would mix in the count.
  click("[data-inv-segment=equipment]");
  click("[data-inv-select-clear]");
  click("[data-inv-select-all]");
  expect(textOf("#invBulkBar [role=status]")).toBe("Выбрано: 5");
});

test("a jump opens the property at the unit, the row or its serial group, whatever was searched for", async () => {
  const { server, host, unit } = await openUnits();
  const search = at<HTMLInputElement>("#inbSearch");
  const bodies = (await stockOf(server).items()).filter(({ category, qty }) => category === "camera" && qty === 1);
  // Finds a body whose name has already occurred earlier in the list, which makes it part of a
  // group. With the names A, B, A the third is taken, since the first A stands at 0 and not at 2.
  const body = bodies.find(({ name }, place) => bodies.findIndex((other) => other.name === name) !== place);
  const revealed = () => at("#inventoryPage .is-revealed");
  // Leaves a search without results in place, so the jumps below have to get past it.
  await host.reveal("inventory", { kind: "search", text: " Ничего такого " });
  expect([at("#inbList [data-inb-id]"), document.activeElement]).toEqual([null, search]);
  expect(await host.reveal("inventory", { kind: "inventory", id: body?.id })).toBe(true);
  // The body is shown through its group's card, so the name is compared and not the id.
  expect(revealed()?.querySelector("h2")?.textContent).toBe(body?.name);
  expect(await host.reveal("inventory", { kind: "equipment", id: unit.id })).toBe(true);
  expect(revealed()?.dataset.inbId).toBe(unit.id);
  await host.reveal("inventory", { kind: "search" });
  // An element that is not displayed has no `offsetParent`, so this checks that the stock is
  // visible again and not merely in the page.
  expect(at("#inbList [data-inb-id]")?.offsetParent).not.toBe(null);
});
