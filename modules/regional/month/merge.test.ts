/*
 * Checks when mergeMonth joins a reply to the month on display and when it hands the reply back
 * untouched. The tests share one drawn month and vary a single reply against it, so each refusal
 * has one cause.
 */
import { expect, test } from "vitest";
import type { RegionalSummary } from "../../../contracts/regional";
import { mergeMonth } from "./merge";

const FRAME = "2026-07-16T18:43";
/**
 * Only the commit differs between two boundaries, so 7 against 8 stands for a later state of the
 * data with the same clock.
 */
const boundary = (commit: number) => ({
  version: 1,
  stable: true,
  state: "confirmed",
  epoch: "a",
  commit,
  scope: "0".repeat(64),
  temporalReuse: false,
  startedAt: `${FRAME}:01Z`,
  completedAt: `${FRAME}:02Z`,
  clockFrame: `UTCminute:${FRAME}`,
});

/** Only what the merge looks at. */
function reply(sections: string[], regional: object, more: object = {}): RegionalSummary {
  // `regional` is laid over the default person, while `more` comes last and replaces whole fields;
  // a case that passes its own regional must therefore repeat uid and cityCodes.
  const sectionState = Object.fromEntries(sections.map((section) => [section, { state: "ready" }]));
  const person = { uid: 5, cityCodes: ["sever", "prim"] };
  return {
    ok: true,
    month: "2026-07",
    loadedSections: sections,
    sectionState,
    readBoundary: boundary(7),
    regional: { ...person, ...regional },
    ...more,
  } as unknown as RegionalSummary;
}

const CITIES = [
  { code: "sever", title: "Север", salary: 100 },
  { code: "prim", title: "Прим", salary: 50 },
];
const drawn = reply(["base", "summary"], { cities: CITIES, plans: [1] });

test("sections of one state of the data are put together", () => {
  const merged = mergeMonth(drawn, reply(["workday"], { cities: CITIES, workdays: [2] }));
  expect(merged.loadedSections).toEqual(["base", "summary", "workday"]);
  expect(merged.regional).toMatchObject({ plans: [1], workdays: [2] });
});

test("the team brings names and no figures", () => {
  const names = [
    { code: "prim", title: "Приморск" },
    { code: "sever", title: "Север" },
  ];
  const merged = mergeMonth(drawn, reply(["base", "team"], { cities: names, leaders: [3] }));
  expect(merged.regional).toMatchObject({ leaders: [3], plans: [1] });
  // Order and titles come from the team's reply, salaries from the drawn month. The reply has no
  // id, and toEqual ignores the undefined one that the merge writes.
  expect(merged.regional.cities).toEqual([{ code: "prim", title: "Приморск", salary: 50 }, CITIES[0]]);
});

test.each([
  ["a later state of the data", { readBoundary: boundary(8) }],
  ["another month", { month: "2026-06" }],
  ["a saved copy", { offlineSavedAt: 1 }],
  ["other cities", { regional: { uid: 5, cityCodes: ["sever"], cities: [] } }],
  ["another manager", { regional: { uid: 6, cityCodes: ["sever", "prim"], cities: [] } }],
  [
    "a team with a city that is not drawn",
    { regional: { uid: 5, cityCodes: ["sever", "prim"], cities: [{ code: "zar" }] } },
  ],
])("%s replaces the month whole", (_case, more) => {
  // The sections make this a team-only reply, so the last case passes the scope check and is
  // refused only when its city "zar" is not found. toBe demands the very same object, not an equal
  // one.
  const next = reply(["base", "team"], { cities: CITIES }, more);
  expect(mergeMonth(drawn, next)).toBe(next);
});
