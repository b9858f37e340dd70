/*
 * Checks when the notice about a city without new checks is given, and which watched hours can be
 * saved. The first test moves the server's clock forward and counts matching notifications at each
 * stop, so the stops have to stay in order of time. The second saves hours through the same
 * settings call and looks at the status alone.
 */
import { expect, test } from "vitest";
import { startInProcess } from "../in-process";

test.each([
  { hours: "the usual ones", settings: {}, quietAt: "19:30", toldAt: "20:30" },
  {
    hours: "later than the silence",
    settings: { checksSilenceMin: 15, checksSilenceFrom: 20, checksSilenceTill: 24 },
    quietAt: "19:55",
    toldAt: "20:05",
  },
])("a city without new checks is told of once, in the watched hours: $hours", async ({ settings, quietAt, toldAt }) => {
  const server = startInProcess();
  const owner = server.api("owner");
  await owner.post("/api/ops-settings", settings);
  // Counts from the whole list, so results are compared with `before`, not with zero. The pattern
  // accepts any number of minutes, as the cases differ in it.
  const alertsAt = async (time: string) => {
    server.switches.setClock(Date.parse(`2026-07-16T${time}:00+03:00`));
    const { items } = (await owner.get<{ items: { title: string }[] }>("/api/notifications")).body;
    return items.filter(({ title }) => /^Нет чеков \d+ мин · Северогорск$/.test(title)).length;
  };
  const before = await alertsAt("18:43");
  expect(await alertsAt(quietAt)).toBe(before);
  expect(await alertsAt(toldAt)).toBe(before + 1);
  // Still one more than before: the silence goes on, but its last check is the same.
  expect(await alertsAt("20:50")).toBe(before + 1);
});

// From 22 until 21 would need an hour that is at least 22 and below 21. From 20 until 21 leaves
// hour 20, and is accepted.
test("hours with nothing between them are refused, for nobody would ever be told", async () => {
  const owner = startInProcess().api("owner");
  const save = async (settings: object) => (await owner.post("/api/ops-settings", settings)).status;
  const hours = { checksSilenceFrom: 22, checksSilenceTill: 21 };
  expect([await save(hours), await save({ checksSilenceFrom: 20, checksSilenceTill: 21 })]).toEqual([400, 200]);
});
