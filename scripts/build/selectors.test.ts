import { expect, test } from "vitest";
import { spreadLists } from "./selectors";

test.each([
  [".a :is(.b, .c) {}", ".a :is(.b), .a :is(.c) {}"],
  [":where(ul, ol.x) > li, p {}", ":where(ul) > li, :where(ol.x) > li, p {}"],
  [
    "& > :is(th, td):not(:first-child, .a) {}",
    "& > :is(th):not(:first-child, .a), & > :is(td):not(:first-child, .a) {}",
  ],
  [":is(.a, .b) :is(i, b) {}", ":is(.a) :is(i), :is(.a) :is(b), :is(.b) :is(i), :is(.b) :is(b) {}"],
  // The list gives the lighter member the weight of the heavier one.
  [".a:is(.b, #c) {}", ".a:is(.b, #c) {}"],
  [".a > :is(b, .note) {}", ".a > :is(b, .note) {}"],
  // One that excludes, or looks into an element, means all of its members together.
  [":not(:is(.a, .b)) {}", ":not(:is(.a, .b)) {}"],
  [".a:has(:is(.b, .c)) {}", ".a:has(:is(.b, .c)) {}"],
  [
    "/* :is(.a, .b) { */ .c { top: 0; :is(.a, .b) { left: 0 } }",
    "/* :is(.a, .b) { */ .c { top: 0; :is(.a), :is(.b) { left: 0 } }",
  ],
])("%s", (sheet, built) => {
  expect(spreadLists(sheet)).toBe(built);
});
