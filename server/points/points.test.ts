/*
 * Checks the point directory through its routes: changes to cards, the analysis that counts by
 * them, undoing in the audit history, repeated and stale commands, and rights. Each test starts
 * its own server through one helper, which reads the current revision before each command.
 * Commands that should be repeats or stale set the revision and key themselves. Several tests
 * compare with a state read earlier, so the order of reads and commands matters.
 */
import { expect, test } from "vitest";
import type { RankedSheet } from "../../contracts/analysis";
import type { AuditFeedReply } from "../../contracts/history";
import type { PointCommandReply, PointDirectoryReply } from "../../contracts/points";
import { shownEvents } from "../../lib/domain/audit/merge";
import { changeRows } from "../../lib/domain/audit/rows";
import { startInProcess } from "../in-process";
import { businessDate, dayOf } from "../workday/days";

/**
 * The login decides the rights and the index the city; reads include archived cards unless another
 * query is given.
 */
function directoryAt(login: string, cityIndex = 0) {
  const server = startInProcess();
  const city = server.world.cities[cityIndex];
  if (!city) throw new Error("No such city");
  const api = server.api(login);
  const read = async (query = "&includeArchived=1") =>
    (await api.get<PointDirectoryReply>(`/api/points?city=${city.code}${query}`)).body;
  async function send(change: object) {
    // A fresh revision and a random key make each command a new and current one; fields in change
    // come later and win, which the repeat test relies on.
    const usual = { city: city?.code, expectedRevision: (await read()).revision, commandKey: crypto.randomUUID() };
    return api.post<PointCommandReply>("/api/points", { ...usual, ...change });
  }
  const idOf = async (name: string) => (await read()).items.find((card) => card.name === name)?.id;
  // Reads the names straight from the shifts, past the directory, to show what was really
  // recorded.
  const places = () => dayOf(city, businessDate(city)).shifts.map(({ fields }) => fields.location_name);
  return { api, city, read, send, idOf, places };
}

// Four changes on one directory, followed by an import that should find nothing new.
test("a renamed or merged point keeps its old names as variants, and shifts keep theirs", async () => {
  const { read, send, idOf, places } = directoryAt("regional");
  const recorded = places();
  const id = await idOf("Набережная");
  // The spaces around the new name must be gone in the result.
  await send({ action: "rename", id, name: " Речной бульвар " });
  // Uses the id found before the rename: a card keeps its id when its name changes.
  await send({ action: "merge", sourceId: await idOf("Причал"), targetId: id });
  await send({ action: "archive", id: await idOf("Вокзальная") });
  await send({ action: "restore", id: await idOf("Старый рынок") });

  // Without the archive in the query, Вокзальная is missing and the restored Старый рынок is back.
  const { points, items } = await read("");
  const untouched = ["Сквер у фонтана", "Парк «Сосны»", "Аллея мастеров", "Смотровая площадка"];
  expect(points).toEqual(["Речной бульвар", ...untouched, "Старый рынок"]);
  expect(items.map(({ name }) => name)).toEqual(points);
  // The variant from the seed comes first, then the former name, then the merged point, in the
  // order in which they were added.
  expect(items[0]?.aliases).toEqual(["Наба", "Набережная", "Причал"]);
  expect(places()).toEqual(recorded);
  // The old names are known, so they do not come back as new cards.
  expect((await send({ action: "import" })).body).toMatchObject({ revision: 6, points });
});

test("a point counts for all its names, and a wrong merge is taken back in the history", async () => {
  const { api, city, read, send, idOf } = directoryAt("owner");
  const [first, second] = dayOf(city, businessDate(city)).shifts;
  // Written in small letters and as a variant, to show that the analysis still finds the card
  // Набережная.
  if (first) first.fields.location_name = "наба";
  if (second) second.fields.location_name = "Причал";
  const path = `/api/points-analysis?city=${city.code}&month=${businessDate(city).slice(0, 7)}`;
  // The names are in the second cell of each row. They are read anew each time and sorted by the
  // callers, as ranks may move.
  const names = async () => (await api.get<RankedSheet>(path)).body.rows.map(({ cells }) => String(cells[1]));
  const before = { names: (await names()).sort(), items: (await read()).items };
  // The variant has no row of its own; its shift is counted under Набережная.
  expect([before.names.includes("Причал"), before.names.includes("Набережная"), before.names.includes("наба")]).toEqual(
    [true, true, false],
  );

  await send({ action: "merge", sourceId: await idOf("Причал"), targetId: await idOf("Набережная") });
  // A later change to the same directory, so that the undo has to take back the merge alone.
  await send({ action: "create", name: "Маяк" });
  // After the merge the shift at Причал counts for Набережная, so one row goes and no other name
  // changes.
  expect((await names()).sort()).toEqual(before.names.filter((name) => name !== "Причал"));
  const { events } = (await api.get<AuditFeedReply>("/api/audit")).body;
  const merge = shownEvents(events).find(({ action }) => action === "point.merge");
  // The label names source and target, and the change is shown on the target's variants.
  expect(merge?.target?.recordLabel).toBe("Причал → Набережная");
  expect(merge && changeRows(merge, [])).toMatchObject([
    { label: "Набережная · Варианты названия", before: "Наба", after: "Наба, Причал" },
  ]);
  expect((await api.post("/api/audit/undo", { auditId: merge?.id, reason: "" })).status).toBe(200);
  // The shifts kept their own names, so taking the merge back brings the row of Причал back as
  // well.
  expect((await names()).sort()).toEqual(before.names);
  // Маяк was created after the merge and is left out of the comparison; all other cards are
  // exactly as before.
  expect((await read()).items.filter(({ name }) => name !== "Маяк")).toEqual(before.items);
});

test("a repeat answers its first revision, also after later changes; a stale command is a conflict", async () => {
  const { read, send } = directoryAt("owner");
  // Fixed revision and key, so that sending the same object again is a true repeat.
  const command = { action: "create", name: "Маяк", expectedRevision: 1, commandKey: "first" };
  expect((await send(command)).body).toMatchObject({ revision: 2, commandKey: "first", idempotentReplay: false });
  await send({ action: "create", name: "Мост" });
  // The directory is at 3 by now, yet the repeat answers 2, the revision that its first run led
  // to.
  expect((await send(command)).body).toMatchObject({ revision: 2, commandKey: "first", idempotentReplay: true });
  // A new key with revision 1 is no repeat but a command based on an old state.
  expect((await send({ ...command, name: "Пляж", commandKey: "second" })).status).toBe(409);
  // One Маяк and no Пляж: neither the repeat nor the refused command added a card.
  expect((await read()).points.slice(-2)).toEqual(["Маяк", "Мост"]);
});

// The rows differ in what is wrong, not in the revision: send gives each a current one, so the
// status comes from the action itself.
test.each([
  ["an empty name", { action: "create", name: "  " }, 400],
  ["another card's variant", { action: "create", name: "ФОНТАН" }, 400],
  ["a merge into itself", { action: "merge", sourceId: "1-1", targetId: "1-1" }, 400],
  ["a merge into the archive", { action: "merge", sourceId: "1-1", targetId: "1-0" }, 400],
  ["another city's card", { action: "archive", id: "2-1" }, 404],
])("%s is refused and changes nothing", async (_case, change, status) => {
  const { read, send } = directoryAt("regional");
  const before = await read();
  // The whole reply is compared, so a refusal may not raise the revision either.
  expect([(await send(change)).status, await read()]).toEqual([status, before]);
});

// The fourth city starts without cards, and its points come from the seed and from recorded
// shifts.
test("a city without a directory offers its old names, and makes its cards from them", async () => {
  const { city, read, send } = directoryAt("regional2", 3);
  const [shift] = dayOf(city, businessDate(city)).shifts;
  // A name that only a shift knows; it is expected after the seeded ones.
  if (shift) shift.fields.location_name = "У ёлки";
  const before = await read();
  expect(before).toMatchObject({ initialized: false, items: [], points: [...city.seed.points, "У ёлки"] });
  // Before initialize, no other action is accepted.
  expect((await send({ action: "create", name: "Маяк" })).status).toBe(400);
  const { initialized, items } = (await send({ action: "initialize" })).body;
  // The cards get the names that were offered before, in the same order.
  expect([initialized, items.map(({ name }) => name)]).toEqual([true, before.points]);
});

// The manage flag and the real answer to a command are checked together, so the client is not
// offered what the server refuses.
test.each([
  ["manager", false, 403],
  ["observer", false, 403],
  ["regional", true, 200],
  ["owner", true, 200],
])("%s is offered exactly what is allowed", async (login, manage, status) => {
  const { read, send } = directoryAt(login);
  // Import suits this test because it needs no card id and is accepted even when there is nothing
  // to add.
  expect([(await read()).capabilities.manage, (await send({ action: "import" })).status]).toEqual([manage, status]);
});
