/*
 * Sends requests to the inventory routes of an in-process server and checks status codes, replies
 * and the stock that is left. Each test opens its stock anew, reads a row or unit from it, acts on
 * it and mostly reads again, because a good reply alone does not prove what was stored. The
 * expected figures come from the seeded inventory, so a change of the seed can break tests whose
 * routes are unchanged. Steps within a test build on each other and cannot be reordered.
 */
import { expect, test } from "vitest";
import type { InventoryItem, StockItemReply, StockReply } from "../../contracts/inventory";
import type { NotificationsReply } from "../../contracts/notifications";
import type { RosterEmployee } from "../../contracts/team";
import { auditLog } from "../ground/audit";
import { startInProcess } from "../in-process";
import { HOME, openStock } from "./inventory.fixture";

/**
 * Finds the seeded row of 14 pieces at 1200 each, on which most of the sums below rest.
 */
const isBattery = ({ name }: InventoryItem) => name === "Аккумулятор NP-FM500H";
/**
 * In the seed this fits a single row, the Canon 1100D, as the team's cameras are seeded as rows of
 * one piece.
 */
const isTriple = ({ category, qty }: InventoryItem) => category === "camera" && qty === 3;
/**
 * The plus disappears with the split, so the row has to be found before it and followed by its id
 * afterwards.
 */
const isBundle = ({ name }: InventoryItem) => name.includes("+");
/**
 * Sums pieces and not rows, so that a split leaves it unchanged while a write-off or a move shows.
 */
const piecesOf = ({ totals }: StockReply) => Object.values(totals).reduce((sum, pieces) => sum + pieces, 0);

test("a lower quantity needs a reason, a member that is left out keeps its value, and a price keeps its fraction", async () => {
  const { api, stock, item } = openStock();
  const battery = await item(isBattery);
  const row = { city: HOME, id: battery.id };
  // 13 is below the 14 in stock, so without a reason it is refused; the text form itself is
  // accepted further down. A fraction of a piece fails with a different code.
  expect((await api.post("/api/inventory", { ...row, qty: "13" })).status).toBe(422);
  expect((await api.post("/api/inventory", { ...row, qty: 1.5 })).status).toBe(400);
  // Read after the two refusals, so the differences below come from the accepted write.
  const before = await stock();
  await api.post("/api/inventory", { ...row, qty: "13", price: "1500.5", reason: "Сгорел на точке" });
  const after = await stock();
  expect(await item(isBattery)).toMatchObject({ qty: 13, price: 1500.5, comment: battery.comment, status: "working" });
  expect(piecesOf(after)).toBe(piecesOf(before) - 1);
  // 16,800 leaves the park value and 19,506.50 enters it, so it rises by 2706.50 although one
  // piece is gone.
  expect(after.park_value).toBe(before.park_value - 14 * 1200 + 13 * 1500.5);
  // An explicit null clears the price, unlike a field that is left out, which keeps its value.
  await api.post("/api/inventory", { ...row, price: null });
  expect((await item(isBattery)).price).toBeNull();
  expect((await stock()).items_no_price).toBe(before.items_no_price + 1);
});

test("a stale «＋» does not undo a colleague's change, also when it comes from a queue", async () => {
  const { server, api, item, command } = openStock();
  const battery = await item(isBattery);
  // The baseline still says 14. The same body is used for both people, which makes the second
  // write outdated once the first has passed.
  const write = { city: HOME, id: battery.id, qty: 15, expectedCurrent: battery._offlineCurrent };
  const first = await api.post<StockItemReply>("/api/inventory", write);
  expect(first.status).toBe(200);
  const colleague = server.api("admin");
  // Refused although the row already has the 15 that is asked for: what counts is the baseline,
  // not the result.
  expect((await colleague.post("/api/inventory", write)).body).toMatchObject({ conflict: true });
  // The same outdated baseline, this time wrapped in a queued command, has to meet the same
  // conflict.
  const queued = await command("inventory.upsert", "1", battery.id, battery._offlineCurrent, {
    id: battery.id,
    city: HOME,
    qty: 15,
  });
  expect((await api.post("/api/inventory", queued)).body).toMatchObject({ conflict: true });
  // The reply to the first write brings the new baseline, so the next change needs no fresh read
  // of the stock.
  const renewed = { ...write, qty: 16, expectedCurrent: first.body.item._offlineCurrent };
  expect((await api.post("/api/inventory", renewed)).status).toBe(200);
});

test("queued commands of different kinds follow each other on one row", async () => {
  const { api, item, stock, command } = openStock();
  // The exact name is needed here, since the seeded bundle also begins with "Sony A65".
  const body = await item(({ name }) => name === "Sony A65");
  const { id, _offlineCurrent } = body;
  const serial = await command("inventory.serial", "1", id, _offlineCurrent, { serial: "777" });
  // Both commands are built before either is sent, as on a device without a connection. A
  // write-off compares a baseline of its own.
  const writeOff = await command("inventory.writeoff", "2", id, body._offlineWriteoffCurrent, { reason: "Утонула" });
  expect((await api.post(`/api/inventory/${id}/serial`, serial)).status).toBe(200);
  // By now the serial command has changed the row, so the write-off names its predecessor in
  // `previousClientKey` to be accepted all the same.
  const sent = { ...writeOff, previousClientKey: "op:key-1" };
  expect((await api.post(`/api/inventory/${id}/cancel`, sent)).body).toMatchObject({
    offlineReceipt: { accepted: true, operation: "inventory.writeoff" },
  });
  expect((await stock()).items.some((each) => each.id === id)).toBe(false);
});

test("a new row from a queue compares only its city", async () => {
  const { api, item, stock, command } = openStock();
  const { offlineCurrent } = await stock();
  const fields = { city: HOME, name: "Светофильтр", category: "other", qty: "2", price: null };
  // A new row has no id yet, so the command names the city's stock as its entity.
  const added = await command("inventory.upsert", "1", `inventory:${HOME}`, offlineCurrent, fields);
  // Another row is added in between, and the queued one still has to pass, because other rows are
  // not part of its baseline.
  await api.post("/api/inventory", { ...fields, name: "Бленда" });
  expect((await api.post("/api/inventory", added)).status).toBe(200);
  // The repeat is answered with success too, but the count below shows that it adds no second row.
  expect((await api.post("/api/inventory", added)).status).toBe(200);
  expect((await stock()).items.filter(({ name }) => name === "Светофильтр")).toHaveLength(1);
  expect(await item(({ name }) => name === "Светофильтр")).toMatchObject({ qty: 2, price: null });
});

test("a row of three bodies becomes three, and a known serial is reported", async () => {
  const { server, api, item, stock } = openStock();
  const triple = await item(isTriple);
  const before = piecesOf(await stock());
  // One number cannot belong to three bodies, so the row has to be split first.
  expect((await api.post(`/api/inventory/${triple.id}/serial`, { serial: "1" })).status).toBe(422);
  // Claims 2 pieces where the row has 3, so the split is refused before anything changes.
  const outdated = { expectedCurrent: { ...triple._offlineCurrent, qty: 2 } };
  expect((await api.post(`/api/inventory/${triple.id}/split`, outdated)).status).toBe(409);
  const asShown = { expectedCurrent: triple._offlineCurrent };
  expect((await api.post(`/api/inventory/${triple.id}/split`, asShown)).body).toMatchObject({ created: 2 });
  const after = await stock();
  const bodies = after.items.filter(({ name }) => name === triple.name);
  // Two rows are created and the old one stays, each with one piece. The serials are empty because
  // the seeded row had none.
  expect(bodies.map(({ qty, serial }) => [qty, serial])).toEqual([1, 1, 1].map((qty) => [qty, ""]));
  expect(piecesOf(after)).toBe(before);

  const known = await item(({ serial }) => serial !== "");
  const save = (serial: string) => api.post(`/api/inventory/${bodies[1]?.id}/serial`, { serial });
  // The spaces around the number are ignored when it is compared. The duplicate is reported but
  // still saved, which is why the next save finds a serial to replace.
  expect((await save(` ${known.serial} `)).body).toMatchObject({ dup: true, changed_nonempty: false });
  expect((await save("9001")).body).toMatchObject({ dup: false, changed_nonempty: true });
  const { items } = (await server.api("owner").get<{ items: { kind: string }[] }>("/api/notifications")).body;
  // Two saves, yet the owner is told once.
  expect(items.filter(({ kind }) => kind === "inventory_serial")).toHaveLength(1);
});

test("a bundle becomes a body and a lens without a price, once", async () => {
  const { api, item, stock } = openStock();
  const bundle = await item(isBundle);
  // Just the fields that a split compares; the id is left out, as the route takes it off its own
  // baseline.
  const { category, name, qty, status, comment, repair_qty, repair_note, serial, price } = bundle;
  const request = {
    mode: "bundle",
    expected: { category, name, qty, status, comment, repair_qty, repair_note, serial, price },
    body: { name: "Sony A65", price: "18 000,50" },
    component: { name: "Объектив · модель уточнить", price: null },
    reason: "Разделение корпуса и объектива",
  };
  // Sends the very same request each time. The second matches the state saved at the split and so
  // changes nothing.
  const split = () => api.post(`/api/inventory/${bundle.id}/split`, request);
  expect((await split()).body).toMatchObject({ outcome: "split" });
  expect((await split()).body).toMatchObject({ outcome: "noop" });
  const { items } = await stock();
  const place = items.findIndex(({ id }) => id === bundle.id);
  // The lens stands right behind the body, and the serial stays with the body.
  expect(items.slice(place, place + 2)).toMatchObject([
    { name: "Sony A65", price: 18_000.5, serial },
    { category: "lens", price: null, qty: 1, serial: "" },
  ]);
  // Matches neither the present row nor the one saved before the split, so it is a conflict and
  // not a repeat.
  const stale = { ...request, expected: { ...request.expected, name: "Другая" } };
  expect((await api.post(`/api/inventory/${bundle.id}/split`, stale)).status).toBe(409);
});

test("a move is made once in both cities and keeps the sum; a camera keeps its number", async () => {
  const server = startInProcess();
  // Both stocks share one server, otherwise a move would never show up in the other city.
  const { api, item, stock } = openStock("manager", server);
  const there = openStock("owner", server, "primorsk");
  const [home, away] = [piecesOf(await stock()), piecesOf(await there.stock())];
  const destinations = (await api.get(`/api/inventory/move-destinations?city=${HOME}`)).body;
  expect(destinations).toMatchObject({ cities: [{ code: "primorsk" }, { code: "kedrovsk" }] });

  const battery = await item(isBattery);
  const send = (body: object, key: string) =>
    api.post("/api/inventory/move", { ...body, toCity: "primorsk", clientKey: key });
  const two = { itemId: battery.id, qty: 2, expectedCurrent: battery._offlineCurrent };
  expect((await send(two, "one")).body).toMatchObject({ moved: 2 });
  // The same key gives the same reply without a second move: 12 are left, not 10.
  expect((await send(two, "one")).body).toMatchObject({ moved: 2 });
  expect((await item(isBattery)).qty).toBe(12);
  // The other city had 14 of its own. The two pieces join that row, so the filter finds one row
  // with 16.
  expect((await there.stock()).items.filter(isBattery)).toMatchObject([{ qty: 16 }]);
  // Only 12 are left, so 13 cannot go.
  expect((await send({ itemId: battery.id, qty: 13 }, "two")).status).toBe(409);

  const body = await item(({ serial }) => serial !== "");
  await send({ itemId: body.id, qty: 1 }, "three");
  // A camera with a serial moves as the same row: it is found in the other city under its old id.
  expect((await there.stock()).items.find(({ id }) => id === body.id)).toMatchObject({ serial: body.serial, qty: 1 });
  // Two batteries and one camera make three pieces, gone from one city and added in the other.
  expect([piecesOf(await stock()), piecesOf(await there.stock())]).toEqual([home - 3, away + 3]);
  // It is gone from here, which is no missing right: that would erase the device's copies.
  expect((await api.post(`/api/inventory/${body.id}/serial`, { serial: "1" })).status).toBe(404);

  const moves = auditLog(server.world).filter(({ action }) => action === "inventory.move");
  // Each move leaves two entries, one per city. The repeated send and the refused one leave none.
  expect(moves.map(({ city, before, after }) => [city, before?.qty, after?.qty])).toEqual([
    [HOME, 14, 12],
    ["primorsk", 14, 16],
    [HOME, 1, 0],
    ["primorsk", 0, 1],
  ]);
  const told = async (login: string) =>
    (await server.api(login).get<NotificationsReply>("/api/notifications")).body.items.filter(
      ({ kind }) => kind === "inventory_arrival",
    ).length;
  // The manager who sent them hears nothing, and the regional login is told of both moves.
  expect([await told("manager"), await told("regional")]).toEqual([0, 2]);
});

test("a closed city refuses all but repairs; only an approver closes it, and observers change nothing", async () => {
  const { server, api, item, units } = openStock();
  const close = { city: HOME, open: false };
  // A manager may see the state of the stock but not switch it, which the next reply says with
  // `can_toggle`.
  expect((await api.post("/api/inventory-access", close)).status).toBe(403);
  expect((await api.get(`/api/inventory-access?city=${HOME}`)).body).toMatchObject({ open: true, can_toggle: false });
  expect((await server.api("owner").post("/api/inventory-access", close)).body).toMatchObject({
    open: false,
    updated_by: "Виктор Лерант",
  });
  const battery = await item(isBattery);
  const [unit] = (await units()).items.filter(({ status }) => status === "in_stock");
  const row = { city: HOME, id: battery.id };
  // One write of each kind: change, addition, write-off and move of a row, then issue and
  // write-off of a unit.
  const refused: [string, object][] = [
    ["/api/inventory", { ...row, qty: 15 }],
    ["/api/inventory", { city: HOME, name: "Новое", category: "other" }],
    [`/api/inventory/${battery.id}/cancel`, { reason: "Списано" }],
    ["/api/inventory/move", { itemId: battery.id, toCity: "primorsk", qty: 1 }],
    [`/api/equipment/${unit?.id}/issue`, { employee_id: "102" }],
    [`/api/equipment/${unit?.id}/cancel`, { reason: "Списано" }],
  ];
  // The path is part of the compared value, so a failure shows which request it was.
  for (const [path, body] of refused) expect([path, (await api.post(path, body)).status]).toEqual([path, 409]);
  // The quantity stays at 14 and only the repair fields change, which a closed city still permits.
  const repair = { ...row, qty: "14", comment: "", status: "repair", repair_qty: 2, repair_note: "Сервис" };
  expect((await api.post("/api/inventory", repair)).status).toBe(200);
  // The way back from repair to work counts as an ordinary change and is refused.
  expect((await api.post("/api/inventory", { ...row, status: "working" })).status).toBe(409);
  // The same body passed for the manager a moment ago, so it is the observer's right that is
  // lacking.
  expect((await server.api("observer").post("/api/inventory", repair)).status).toBe(403);
  const seen = (await server.api("observer").get<StockReply>(`/api/inventory?city=${HOME}`)).body;
  // Offline baselines go to those who may write, so an observer's rows must not have them.
  expect(seen.items.some((each) => "_offlineCurrent" in each)).toBe(false);
});

test("a unit is issued from stock to somebody who works here, and is written off only once it is back", async () => {
  const { server, api, units } = openStock();
  const [unit] = (await units()).items.filter(({ status }) => status === "in_stock");
  const path = `/api/equipment/${unit?.id}`;
  // The default is the revision read at the start of the test, so a later call without an argument
  // sends an outdated one.
  const edit = (status: string, revision = unit?.revision) =>
    api.post("/api/equipment", { city: HOME, id: unit?.id, status, revision });
  // An edit cannot hand a unit out; that takes the issue route, which names the holder.
  expect((await edit("issued")).status).toBe(422);
  const fired = server.world.cities[0]?.employees.find(({ status }) => status === "fired");
  expect((await api.post(`${path}/issue`, { employee_id: fired?.id })).status).toBe(422);
  expect((await api.post(`${path}/issue`, { employee_id: "102" })).body).toMatchObject({
    item: { status: "issued", holder_name: "Тимур Садыков" },
  });
  // The issue has to show on the employee's side as well, not just in the list of units.
  const { employees } = (await api.get<{ employees: RosterEmployee[] }>(`/api/employees?city=${HOME}`)).body;
  expect(employees.find(({ id }) => id === "102")?.equipment).toMatchObject([{ name: unit?.name }]);

  // Already held by somebody else, so it has to come back before it can be issued again or written
  // off.
  expect((await api.post(`${path}/issue`, { employee_id: "101" })).status).toBe(409);
  expect((await api.post(`${path}/cancel`, { reason: "Списано" })).status).toBe(409);
  // An edit from before the issue would take it out of the holder's hands.
  expect((await edit("in_stock")).status).toBe(409);
  // Read again because the issue has changed the revision, and the return below needs the present
  // one.
  const [held] = (await units()).items.filter(({ id }) => id === unit?.id);
  // Keeps the revision of the first holding, so a second call after the next issue is out of date.
  const takeBack = () => api.post(`${path}/return`, { revision: held?.revision });
  expect((await takeBack()).status).toBe(200);
  // Somebody else has it by now, and must not lose it to a card that still names the first one.
  await api.post(`${path}/issue`, { employee_id: "101" });
  expect((await takeBack()).status).toBe(409);
  // Without a revision there is nothing to compare, and the unit is taken back from whoever holds
  // it.
  expect((await api.post(`${path}/return`, {})).status).toBe(200);
  expect((await api.post(`${path}/cancel`, { reason: "Списано" })).status).toBe(200);
  expect((await units()).items.some(({ id }) => id === unit?.id)).toBe(false);
});

test("what an archived city still has can be brought back and sent on", async () => {
  const { server, api, item, units } = openStock();
  const [unit] = (await units()).items.filter(({ status }) => status === "in_stock");
  // Issued before the city is archived, since afterwards an issue is refused.
  await api.post(`/api/equipment/${unit?.id}/issue`, { employee_id: "102" });
  const [home] = server.world.cities;
  // Set directly on the world, without a request, so the test covers what an archived city permits
  // and not how it becomes one.
  Object.assign(home ?? {}, { isArchived: true });
  expect((await api.post(`/api/equipment/${unit?.id}/return`, {})).status).toBe(200);
  expect((await api.post(`/api/equipment/${unit?.id}/issue`, { employee_id: "102" })).status).toBe(409);
  const battery = await item(isBattery);
  // Takes all 14 pieces, so nothing of the row has to stay behind in the archived city.
  const move = { itemId: battery.id, qty: 14, toCity: "primorsk" };
  expect((await api.post("/api/inventory/move", move)).body).toMatchObject({ moved: 14 });
});
