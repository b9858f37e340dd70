/*
 * Checks over an in-process server how rates, operating settings, chats and bonuses are saved and
 * what they do to work days. `setUp` starts a server of its own for each test, so saved values do
 * not leak into the next. The requests go out as the owner, but for one read as the admin. Pay and
 * offered bonuses are read straight from the records in `server.world`, past the routes.
 */
import { expect, test } from "vitest";
import type { CityChatsReply, RateConfig } from "../../contracts/rates";
import { bonusesOf } from "../bonuses/records";
import { startInProcess } from "../in-process";
import { workOn } from "../summary/periods";
import { financeOf } from "../workday/finance";

function setUp() {
  const server = startInProcess();
  const owner = server.api("owner");
  const rates = async (query = "") => (await owner.get<RateConfig>(`/api/rates${query}`)).body;
  const save = (body: object) => owner.post<RateConfig & { error: string }>("/api/rates", body);
  return { server, owner, rates, save };
}

test("a city keeps its own values and follows the network in the rest", async () => {
  const { rates, save } = setUp();
  const tenge = (await rates("?city=aksai")).bounds;
  await save({ city: "primorsk", tiers: { Ш: [35, 41.5, 45] } });
  await save({ tiers: { Ш: [36, 42, 46] }, bounds: { Н: [5000, 11_000] } });
  // Only 41.5 is the city's own. 35 and 45 equalled the network's values when they were saved, so
  // they were not kept for the city and now follow to 36 and 46.
  expect((await rates("?city=primorsk")).tiers.Ш).toEqual([36, 41.5, 46]);
  expect((await rates("?city=primorsk")).bounds.Н).toEqual([5000, 11_000]);
  // This city's bounds differ from the network's from the start, so the network's new bounds leave
  // them alone.
  expect((await rates("?city=aksai")).bounds).toEqual(tenge);
  const { defaults } = await rates();
  // Puts the network back to its defaults; the city's 41.5 must survive that as well.
  await save({ ...defaults });
  expect((await rates("?city=primorsk")).tiers.Ш).toEqual([35, 41.5, 45]);
});

// Each body breaks one rule: equal bounds, a fraction, a bound below 100, a percentage above 100.
test.each([
  [{ bounds: { Н: [12_000, 12_000] } }, "Н: первая граница должна быть меньше второй"],
  [{ bounds: { Н: [6000.5, 12_000] } }, "Границы должны быть целым числом"],
  [{ bounds: { Н: [50, 12_000] } }, "Граница должна быть в диапазоне 100…9999999"],
  [{ tiers: { Н: [30, 101, 40] } }, "Процент — от 0 до 100"],
])("%o is refused", async (body, error) => {
  const { save, rates } = setUp();
  const before = await rates();
  expect((await save(body)).body.error).toContain(error);
  // The whole configuration is compared, so a refused body may not leave even a part of itself
  // behind.
  expect(await rates()).toEqual(before);
});

test.each([
  ["/api/rates", { trainee: 10 }, { trainee: 12 }],
  ["/api/rates?city=primorsk", { trainee: 10 }, { trainee: 12 }],
  ["/api/ops-settings", { traineeBonus: 0 }, { traineeBonus: 700 }],
])("%s: a form drawn from older values changes nothing, one sent again does", async (path, drawn, wanted) => {
  const { owner } = setUp();
  const { tiers, bounds } = (await owner.get<RateConfig>("/api/rates?city=primorsk")).body;
  // `before` is what the form showed when it was drawn. The rates form holds tiers and bounds too,
  // so they belong in it; the settings need only their one field.
  const before = "trainee" in drawn ? { tiers, bounds, ...drawn } : drawn;
  const save = async (body: object) => (await owner.post(path, { before, ...body })).status;
  // The saves run in this order. The first meets the values the form was drawn from. The second
  // has an outdated `before` but wants what is already stored, so it passes. The third wants the
  // old value back over a newer one and gets 409.
  expect([await save(wanted), await save(wanted), await save(drawn)]).toEqual([200, 200, 409]);
  expect((await owner.get(path)).body).toMatchObject(wanted);
});

test("an open day is counted with the new rates at once, a closed one keeps its own", async () => {
  const { server, save } = setUp();
  const [city] = server.world.cities;
  if (!city) throw new Error("The seed has changed");
  const [today, yesterday] = ["2026-07-16", "2026-07-15"];
  const pay = (date: string) => financeOf(workOn(city, date)).basePhotoSalary;
  const before = [pay(today), pay(yesterday)];
  // An empty save changes nothing and serves to read the current tiers; five points are then added
  // to every percentage.
  const raised = Object.entries((await save({})).body.tiers).map(([level, tiers]) => [
    level,
    tiers.map((pct) => pct + 5),
  ]);
  await save({ tiers: Object.fromEntries(raised) });
  // Today must rise and yesterday must stay exactly equal, which shows that a closed day is not
  // counted anew.
  expect([pay(today) > (before[0] ?? 0), pay(yesterday)]).toEqual([true, before[1]]);
});

test("the chats take an id with a topic, and a changed administrators' chat waits for the bot's restart", async () => {
  const { server, owner } = setUp();
  const put = (body: object) => owner.send("PUT", "/api/admin/tg-chats", { city: "severogorsk", ...body });
  expect((await put({ adminChat: "@chat" })).status).toBe(422);
  expect((await put({ adminChat: "-1001234567890:7" })).body).toMatchObject({ adminNeedsRestart: true });
  // Only the work chat changes here, yet the answer stays true: the earlier change of the
  // administrators' chat still waits for the restart.
  expect((await put({ workChat: "-1001234567891" })).body).toMatchObject({ adminNeedsRestart: true });
  await owner.post("/api/admin/tg-bot-restart", {});
  // After the restart the bot's chat and the stored one agree. Empty text is a valid value and
  // clears the work chat.
  expect((await put({ workChat: "" })).body).toMatchObject({ adminNeedsRestart: false });
  const admin = await server.api("admin").get<CityChatsReply>("/api/admin/tg-chats?titles=0");
  expect(admin.body.cities[0]).toMatchObject({ adminChat: "-1001234567890:7", workChat: "" });
});

test("closing a day offers the month's bonuses, each once", async () => {
  const { server, owner } = setUp();
  // Set before the day is closed, because closing is what makes the offers.
  await owner.post("/api/ops-settings", { shiftsBonusN: 1, shiftsBonusAmount: 500 });
  const [city] = server.world.cities;
  if (!city) throw new Error("The seed has changed");
  const offers = () => bonusesOf(city).filter(({ offeredFor }) => offeredFor);
  // The commit names the revision it was drawn from, so the day is read first.
  const day = (await owner.get<{ revision: number }>("/api/work-day?city=severogorsk&date=2026-07-16")).body;
  const close = {
    city: "severogorsk",
    date: "2026-07-16",
    status: "closed",
    plan: 50_000,
    expectedRevision: day.revision,
  };
  expect((await owner.post("/api/work-day/commit", close)).body).toMatchObject({ ok: true });
  const offered = offers().length;
  // Makes sure that the comparison at the end is not one of two empty lists.
  expect(offered).toBeGreaterThan(3);
  await owner.post("/api/work-day/reopen", { city: "severogorsk", date: "2026-07-16", reason: "Проверка" });
  // The day was reopened since `close` was built, so the old revision is overridden with undefined
  // and not sent again.
  await owner.post("/api/work-day/commit", { ...close, expectedRevision: undefined });
  // The second closing finds the offers of the first and adds none.
  expect(offers()).toHaveLength(offered);
});
