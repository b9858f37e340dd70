/*
 * Checks the reply validator from both sides: replies of the server, started in-process, must
 * pass, and a good reply with something spoiled in it must be refused. The good reply is read once
 * at load and shared by the refusal cases, each of which spoils its own clone. The server's data
 * matters to them, since some name a particular month, category or day.
 */
import { expect, test } from "vitest";
import type { ExpenseAggregateReply } from "../../../contracts/expenses";
import { startInProcess } from "../../../server/in-process";
import { validCompactExpense } from "./contract";

/**
 * Mirrors the query behind the sound reply, which names neither limit nor offset. The validator
 * compares both exactly, so these must equal what the server takes by default.
 */
const ASKED = { city: "severogorsk", kind: "expense", limit: 100, offset: 0, snapshot: "", selected: [] } as const;
const owner = startInProcess().api("owner");
const read = async (query: string) => (await owner.get<ExpenseAggregateReply>(`/api/expenses?compact=1&${query}`)).body;
const sound = await read("city=severogorsk&kind=expense");

test.each(["period=", "period=2026-07&pending=1", "period=2020-01", "category=—&sort=sum"])(
  "the server keeps the contract for %s",
  async (query) => {
    for (const [city, kind] of [
      ["severogorsk", "expense"],
      ["aksai", "ad"],
    ] as const) {
      expect(validCompactExpense(await read(`city=${city}&kind=${kind}&${query}`), { ...ASKED, city, kind })).toBe(
        true,
      );
    }
  },
);

// In the case of a row twice, copyWithin puts row 1 over row 0, so the length still fits the page
// and the repeated id gives it away.
test.each<[string, (reply: ExpenseAggregateReply) => unknown]>([
  ["another city's row", ({ items }) => Object.assign(items[0] ?? {}, { city: "aksai" })],
  ["a row twice", ({ items }) => items.copyWithin(0, 1, 2)],
  ["a missing row", ({ items }) => items.pop()],
  ["a selected row that was not asked for", ({ items, selected }) => selected.push(...items.slice(0, 1))],
  ["a wrong word on further pages", ({ page }) => Object.assign(page, { hasMore: false })],
  ["months that do not add up", ({ aggregates }) => delete aggregates.months["2026-01"]],
  ["a category without a label", ({ aggregates }) => delete aggregates.categoryLabels.техника],
  ["a total of its own", (reply) => Object.assign(reply, { total: reply.total + 1 })],
  ["days that do not add up", ({ rail }) => Object.assign(rail.days, { "2026-07-07": 1 })],
  ["the largest records out of order", ({ rail }) => rail.approved.topExpenses.reverse()],
  [
    "a largest record unlike its row",
    ({ rail }) => Object.assign(rail.approved.topExpenses[0] ?? {}, { comment: "?" }),
  ],
])("a reply with %s is refused", (_, spoil) => {
  const reply = structuredClone(sound);
  spoil(reply);
  expect(validCompactExpense(reply, ASKED)).toBe(false);
});
