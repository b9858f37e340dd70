import { expect, test } from "vitest";
import { joinPref } from "./joined-pref";

const NOTE = "tq:dirnote:2026-07";

test.each([
  ["lines added on both", NOTE, "касса", "касса\nбумага", "касса\nзвонок", "касса\nбумага\nзвонок"],
  ["a line done with on the other", NOTE, "касса\nзвонок", "касса\nзвонок\nбумага", "звонок", "звонок\nбумага"],
  ["a note emptied here", NOTE, "касса", "", "касса\nзвонок", "звонок"],
  ["the same line reworded on both", NOTE, "касса", "касса 5", "касса 7", "касса 5\nкасса 7"],
  ["two choices of one record", "tk:prefs", '{"a":1,"b":1}', '{"a":2,"b":1}', '{"a":1,"c":3}', '{"a":2,"c":3}'],
  ["a choice taken back here", "tk:prefs", '{"a":1,"b":1}', '{"b":1}', '{"a":1,"b":2}', '{"b":2}'],
  ["one single choice", "tq:staffView", "table", "board", "cards", "cards"],
])("%s", (_case, key, before, own, theirs, both) => {
  expect(joinPref(key, before, own, theirs)).toBe(both);
});
