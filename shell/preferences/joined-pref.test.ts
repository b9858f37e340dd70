/*
 * Checks `joinPref` by a table: after the case's name and the key come the text both devices
 * started from, this device's, the other's, and the joined one. A note is joined by lines and a
 * pair of JSON records by choices; anything else yields the other device's text.
 */
import { expect, test } from "vitest";
import { joinPref } from "./joined-pref";

const NOTE = "tq:dirnote:2026-07";
const [RAIL, HOME] = ["tq:rail:sumbstrip", "tq:home:blocks"];
const BOTH_ROWS = '{"order":{"up":["b"],"low":["d"]}}';
const rail = (hidden: string[], order: string[]) => JSON.stringify({ hidden, order });

test.each([
  ["lines added on both", NOTE, "касса", "касса\nбумага", "касса\nзвонок", "касса\nбумага\nзвонок"],
  ["a line done with on the other", NOTE, "касса\nзвонок", "касса\nзвонок\nбумага", "звонок", "звонок\nбумага"],
  ["a note emptied here", NOTE, "касса", "", "касса\nзвонок", "звонок"],
  ["the same line reworded on both", NOTE, "касса", "касса 5", "касса 7", "касса 5\nкасса 7"],
  ["two choices of one record", "tk:prefs", '{"a":1,"b":1}', '{"a":2,"b":1}', '{"a":1,"c":3}', '{"a":2,"c":3}'],
  ["a choice taken back here", "tk:prefs", '{"a":1,"b":1}', '{"b":1}', '{"a":1,"b":2}', '{"b":2}'],
  ["an order here, none chosen there", RAIL, null, rail([], ["b", "a"]), rail(["c"], []), rail(["c"], ["b", "a"])],
  ["none chosen here, an order there", RAIL, null, rail(["c"], []), rail([], ["b", "a"]), rail(["c"], ["b", "a"])],
  [
    "two orders of the same tiles",
    RAIL,
    rail([], []),
    rail([], ["b", "a"]),
    rail([], ["a", "b"]),
    rail([], ["b", "a"]),
  ],
  ["tiles hidden and shown again", RAIL, rail(["a"], []), rail(["a", "b"], []), rail(["c"], []), rail(["b", "c"], [])],
  ["rows in one record", HOME, null, '{"order":{"up":["b"],"low":[]}}', '{"order":{"up":[],"low":["d"]}}', BOTH_ROWS],
  ["one single choice", "tq:staffView", "table", "board", "cards", "cards"],
])("%s", (_case, key, before, own, theirs, both) => {
  // Compares texts, so the order of keys in the JSON counts too: the other device's keys come
  // first, then those that only this one has. A choice taken back is undefined in the join, and
  // `JSON.stringify` drops it.
  expect(joinPref(key, before, own, theirs)).toBe(both);
});
