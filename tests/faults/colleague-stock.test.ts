// The inventory's forms and the lines of a stock-take.
import type { EquipmentReply, RevisionReply, StockReply } from "../../contracts/inventory";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { at, press } from "./hands";

const CITY = "severogorsk";
const BATTERY = "Аккумулятор NP-FM500H";
const LAMP = "Кольцевая лампа";

const colleague = (server: InProcessServer) => server.api("owner");

/**
 * The row is picked by name from the city's list on each call, so its id and values are the
 * server's current ones. It is undefined once the list has no such row.
 */
async function rowIn(server: InProcessServer) {
  const { items } = (await colleague(server).get<StockReply>(`/api/inventory?city=${CITY}`)).body;
  return items.find(({ name }) => name === BATTERY);
}

/**
 * Works in two stages: the fields are fixed when the table of forms is built, while the row's id
 * is read when the change runs, because every test starts a server of its own. The spread comes
 * last, so a caller's field replaces one set here.
 */
const changeRow = (fields: object) => async (server: InProcessServer) =>
  colleague(server).post("/api/inventory", { city: CITY, id: (await rowIn(server))?.id, reason: "Забрали", ...fields });

async function unitIn(server: InProcessServer) {
  const { items } = (await colleague(server).get<EquipmentReply>(`/api/equipment?city=${CITY}`)).body;
  // Takes the first unit in stock, not a named one. Opening, changing and reading mean the same
  // unit only while its status and its place in the reply stay put.
  return items.find(({ status }) => status === "in_stock");
}

/**
 * The revision is read right before the write, so the colleague's change names the unit's current
 * version and not the one that the open page holds.
 */
const changeUnit = (fields: object) => async (server: InProcessServer) => {
  const { id, revision } = (await unitIn(server)) ?? {};
  return colleague(server).post("/api/equipment", { city: CITY, id, revision, ...fields });
};

async function countIn(server: InProcessServer) {
  const { audit } = (await colleague(server).get<RevisionReply>(`/api/inventory/audit?city=${CITY}`)).body;
  // Before a stock-take has started there may be no audit, and then both lines come out undefined.
  const lineOf = (wanted: string) => audit?.lines.find(({ name }) => name === wanted);
  return { audit, battery: lineOf(BATTERY), lamp: lineOf(LAMP) };
}

/**
 * The computed key picks one of the two lines that countIn returns. The line's current checked_at
 * goes along as the base of the mark, so mark("battery", 2) builds on the latest state of that
 * line.
 */
const mark = (name: "battery" | "lamp", qty: number) => async (server: InProcessServer) => {
  const { audit, [name]: line } = await countIn(server);
  const body = { audit_id: audit?.id, line_id: line?.id, base_checked_at: line?.checked_at };
  const counted = { verdict: "diff", qty_actual: qty, comment: "Остальные у мастера" };
  return colleague(server).post("/api/inventory/audit/check", { ...body, ...counted });
};

/**
 * Each press reveals what the next one needs: the catalog, its segment, the card of the record,
 * then the action inside the card's dialog.
 */
async function openCard(server: InProcessServer, segment: string, id: string | undefined, action: string) {
  const mounted = await mountScreen("inventory", "manager", { server });
  await press("[data-inv-mode=catalog]");
  await press(`[data-inv-segment=${segment}]`);
  await press(`[data-inb-id="${id}"] [data-inv-detail]`);
  await press(`#invAssetDetailDialog ${action}`);
  return mounted;
}

const FORMS: SharedForms = {
  "a row of the stock": {
    async open(server) {
      return openCard(server, "stock", (await rowIn(server))?.id, "[data-inv-action=edit]");
    },
    field: "#inventoryForm [name=qty]",
    mine: { text: "60", held: 60 },
    save: () => press("#inventoryForm [type=submit]"),
    // The typed field comes first and the other one second, the order in which the shared tests
    // compare them. After a colleague's comment and the person's own save they expect [60, "В
    // сейфе"].
    async held(server) {
      const row = await rowIn(server);
      return [row?.qty, row?.comment];
    },
    same: { change: changeRow({ qty: 2 }), held: 2, shown: /Виктор Лерант, сегодня .*: 2 ?Взять/ },
    other: { change: changeRow({ comment: "В сейфе" }), held: "В сейфе" },
    gone: {
      change: async (server) =>
        colleague(server).post(`/api/inventory/${(await rowIn(server))?.id}/cancel`, { reason: "Сгорели" }),
      said: /Этой записи больше нет/,
    },
  },
  "a unit of equipment": {
    async open(server) {
      return openCard(server, "equipment", (await unitIn(server))?.id, "[data-equip-action=edit]");
    },
    field: "#equipmentForm [name=note]",
    mine: { text: "Без крышки", held: "Без крышки" },
    save: () => press("#equipmentForm [type=submit]"),
    async held(server) {
      const unit = await unitIn(server);
      return [unit?.note, unit?.serial];
    },
    same: {
      change: changeUnit({ note: "Разбит экран" }),
      held: "Разбит экран",
      shown: /Виктор Лерант, сегодня .*: Разбит экран/,
    },
    other: { change: changeUnit({ serial: "НОВЫЙ-1" }), held: "НОВЫЙ-1" },
    gone: {
      async change(server) {
        const { id, revision } = (await unitIn(server)) ?? {};
        return colleague(server).post(`/api/equipment/${id}/cancel`, { revision, reason: "Сгорел" });
      },
      said: /Этой записи больше нет/,
    },
  },
  "a line of the stock-take": {
    // The stock-take starts before the page is mounted, and its line is read in between, because
    // the button's selector needs the line's id.
    async open(server) {
      await colleague(server).post("/api/inventory/audit/start", { city: CITY });
      const { battery } = await countIn(server);
      const mounted = await mountScreen("inventory", "manager", { server });
      await press(`[data-inva-line="${battery?.id}"] [data-inva-verdict=diff]`);
      return mounted;
    },
    field: "[data-inva-qty]",
    mine: { text: "60", held: 60 },
    // It has gone once the mark is on its way.
    save: async () => at("[data-inva-diff-save]:enabled")?.click(),
    // Here the "other field" is another line of the same stock-take: the person counts the battery
    // while the colleague counts the lamp, and both numbers have to survive, as [60, 1].
    async held(server) {
      const { battery, lamp } = await countIn(server);
      return [battery?.qty_actual, lamp?.qty_actual];
    },
    same: { change: mark("battery", 2), held: 2, shown: /Факт 2 шт\. · Остальные у мастера/ },
    other: { change: mark("lamp", 1), held: 1 },
    gone: "a line stays as long as its stock-take",
  },
};

// The stock-take's line gives a reason in place of a deletion, so it runs in three tests and the
// other two forms in four, 11 in all.
testSharedForms(FORMS);
