/*
 * Checks the order and folding of the stock's cards, the recognition of bundles, the counts of
 * what is missing and the reading of prices. `item` fills in a whole row, so that a test names
 * only the fields it is about. The folding tests flatten each entry to a short text or number, so
 * one list shows both the order and what was grouped.
 */
import { expect, test } from "vitest";
import type { InventoryItem } from "../../../contracts/inventory";
import { readPrice } from "../price";
import { coverageOf, doubledSerials, needsBundleSplit } from "./figures";
import { isGroup, projected } from "./projection";

/**
 * Shared by the tests of this file, so an id depends on what ran before; a test that needs a
 * certain id passes its own.
 */
let lastId = 0;

function item(name: string, fields: Partial<InventoryItem> = {}): InventoryItem {
  return {
    id: String(++lastId),
    name,
    category: "camera",
    qty: 1,
    status: "working",
    comment: "",
    serial: "",
    repair_qty: 0,
    repair_note: "",
    price: 1,
    priceSource: "",
    priceUpdatedAt: "",
    filesCount: 1,
    aliases: [],
    ...fields,
  };
}

test("single bodies of one model fold into a group, which stands by its number among the cameras", () => {
  const shown = projected([
    item("Переходник", { category: "accessory", qty: 9 }),
    item("Canon 700D", { qty: 3 }),
    item("sony  a6000", { serial: "3", status: "repair" }),
    item("Sony A6000", { serial: "2" }),
    item("Canon 1D"),
    item("Sony A6000", { serial: "1" }),
    item("Sony A6000", { qty: 2 }),
    item("Nikon D1", { qty: 0 }),
    item("Фикс 50", { category: "lens" }),
  ]);
  // Three bodies of quantity 1 share the key `sony a6000` despite case and spacing. Their group
  // counts as 3, so it ties with the Canon 700D and follows it by name, while the row of quantity
  // 2 stays apart. The nine adapters come last, as category outweighs quantity.
  expect(shown.map((entry) => (isGroup(entry) ? entry.items.map(({ serial }) => serial).join() : entry.name))).toEqual([
    "Canon 700D",
    "1,2,3",
    "Sony A6000",
    "Canon 1D",
    "Nikon D1",
    "Фикс 50",
    "Переходник",
  ]);
});

test("a body that still waits on this device stands alone: its group's controls could name no row of the server", () => {
  const shown = projected([item("Sony A57"), item("Sony A57"), item("Sony A57", { id: "local-1" })]);
  // The group counts as 2 and the waiting body as 1, hence this order.
  expect(shown.map((entry) => (isGroup(entry) ? entry.items.length : entry.id))).toEqual([2, "local-1"]);
});

test.each([
  ["Sony A57 + 18-55", true],
  ["Canon 700D с объективом", true],
  ["Камера с фиксом", true],
  ["Камера с ремнём", false],
  ["Sony A57", false],
])("%s is a bundle: %s", (name, isBundle) => {
  expect(needsBundleSplit({ category: "camera", name })).toBe(isBundle);
  // Each name is tried again as a lens: the category alone rules a split out.
  expect(needsBundleSplit({ category: "lens", name })).toBe(false);
});

test("what is missing is counted by row; a price of 0 is a price; only cameras share serials", () => {
  const items = [
    item("A", { serial: " 7 ", price: null, filesCount: 0 }),
    item("B", { serial: "7" }),
    item("C", { serial: "8", category: "lens" }),
    item("D", { serial: "8" }),
    item("E", { category: "other", price: 0 }),
  ];
  // One row ready out of five gives the 20 percent.
  expect(coverageOf(items)).toMatchObject({
    total: 5,
    outstanding: 4,
    ready: 1,
    percent: 20,
    counts: { price: 1, "state-photo": 1 },
  });
  // The spaces around the first 7 do not count. The 8 is shared by a lens and a camera, so it is
  // no double.
  expect([...doubledSerials(items)]).toEqual(["7"]);
  // An empty list counts as complete, not as 0 percent.
  expect(coverageOf([])).toMatchObject({ outstanding: 0, percent: 100 });
});

// An empty text gives null, for no price, while undefined means that the text was refused. Spaces,
// the currency sign and invisible direction marks are passed over, and the comma parts the
// fraction.
test.each([
  ["1 500,5", 1500.5],
  ["12\u00a0345,50\u00a0₽", 12345.5],
  ["\u2068900\u2069", 900],
  ["", null],
  ["0", 0],
  ["-5", undefined],
  ["5о0", undefined],
  ["1.500", undefined],
])("the price «%s» is read as %s", (text, price) => expect(readPrice(text)).toBe(price));
