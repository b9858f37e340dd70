import { describe, expect, test } from "vitest";
import type { Mishap } from "../line.fixture";
import { startEvening } from "../workday.fixture";
import { workdayReadOwner } from ".";
import type { ArenaListeners } from "./read-tools";

const CITY_DUELS = "/api/work-day/city-duels";
const RATINGS = "/api/ratings/employees";
const INBOX = "/api/check-delivery-inbox";
const GUARD = "/api/check-guard/events";

const ok = (body: object): Mishap => ({ status: 200, body: { ok: true, ...body } });

async function openReads(route = "today", arena: ArenaListeners = {}) {
  const { open, clock } = startEvening();
  const { state, line, context } = await open({ login: "admin", unloaded: true });
  Object.assign(state, { route, summaryCity: "primorsk" });
  const answers = new Map<string, Mishap>();
  line.mishapOf = ({ path }) => answers.get(path);
  const asked = (path: string) => line.sent.filter((request) => request.path === path).length;
  return { state, clock, answers, asked, context, reads: workdayReadOwner.create(context, arena) };
}

test("a read is joined while it runs, trusted for 15 s, and repeated at once after a failure", async () => {
  const { reads, clock, asked, answers } = await openReads();
  const load = async () => [await clock.until(reads.loadCityDuels()), asked(CITY_DUELS)];
  reads.loadCityDuels();
  expect(await load()).toEqual([true, 1]);
  await clock.pass(10_000);
  expect(await load()).toEqual([true, 1]);
  await clock.pass(6000);
  answers.set(CITY_DUELS, "busy");
  expect(await load()).toEqual([false, 2]);
  answers.clear();
  expect(await load()).toEqual([true, 3]);
});

test.each(["a forced read", "an invalidation", "another city"])(
  "an answer overtaken by %s is dropped",
  async (what) => {
    const { reads, clock, state, answers } = await openReads();
    answers.set(RATINGS, ok({ rows: [{ employeeId: 1, score: 90 }] }));
    const first = reads.loadWorkdayEmployeeRatings();
    answers.set(RATINGS, "silence");
    if (what === "a forced read") reads.loadWorkdayEmployeeRatings(true);
    else if (what === "an invalidation") reads.invalidateEmployeeRatings();
    else state.summaryCity = "severogorsk";
    expect([await clock.until(first), state.workdayEmployeeRatings]).toEqual([false, {}]);
  },
);

test("one denial empties all duels and ratings", async () => {
  const { reads, clock, state, answers } = await openReads();
  answers.set(CITY_DUELS, ok({ duels: [{ id: 1 }] }));
  await clock.until(reads.loadCityDuels());
  expect(state.workdayCityDuels).toEqual([{ id: 1 }]);
  answers.set(RATINGS, { status: 403, body: {} });
  expect(await clock.until(reads.loadWorkdayEmployeeRatings())).toBe(false);
  expect([state.workdayCityDuels, state.workdayArenaNetwork?.error]).toEqual([
    [],
    "Нет доступа к данным. Обнови страницу и проверь выбранный город.",
  ]);
});

test("the duels in a day read fill a gap, but never replace the city duels' own read", async () => {
  const { reads, clock, state, answers } = await openReads();
  const scope = `primorsk|${state.date}`;
  const day = { duels: [{ status: " Canceled " }, { status: "active" }], cityDuels: { items: [{ id: "embedded" }] } };
  reads.admitDayDuels(day, scope, reads.cityGeneration());
  expect([state.workdayDuels, state.workdayCityDuels]).toEqual([[{ status: "active" }], [{ id: "embedded" }]]);
  answers.set(CITY_DUELS, ok({ items: [{ id: "own" }] }));
  await clock.until(reads.loadCityDuels());
  reads.admitDayDuels(day, scope, reads.cityGeneration());
  expect(state.workdayCityDuels).toEqual([{ id: "own" }]);
});

describe("the arena's workspace", () => {
  test("it reads the day once, and the network, the pilot and the city duels beside it", async () => {
    const { reads, clock, state, asked } = await openReads("duels");
    expect(await clock.until(Promise.all([reads.loadDuelsWorkspace(), reads.loadDuelsWorkspace()]))).toEqual([
      true,
      true,
    ]);
    await clock.pass();
    const metas = [
      state.workdayDuelWorkspace,
      state.workdayArenaNetwork,
      state.workdayArenaPilot,
      state.workdayCityDuelData,
    ];
    expect(metas.map((meta) => [meta?.loading, meta?.error ?? ""])).toEqual(metas.map(() => [false, ""]));
    expect([asked("/api/work-day"), state.workdayDuelRows.length > 0]).toEqual([1, true]);
  });

  test("a silent server frees the page after 20 s, in Russian", async () => {
    const { reads, clock, state, answers } = await openReads("duels");
    answers.set("/api/work-day", "silence");
    expect(await clock.until(reads.loadDuelsWorkspace())).toBe(false);
    expect(state.workdayDuelWorkspace).toMatchObject({ loading: false, error: "Сервер не ответил за 20 секунд" });
  });

  test("a transport that ignores the abort is given up after 21 s, and its late answer still fills the page", async () => {
    const { reads, clock, state, answers, context } = await openReads("duels");
    const { requestJson } = context;
    context.requestJson = (url) => requestJson(url);
    answers.set("/api/work-day", { lateByMs: 25_000 });
    const loading = reads.loadDuelsWorkspace();
    await clock.pass(21_000);
    expect(state.workdayDuelWorkspace).toMatchObject({ loading: false, error: expect.stringContaining("«Повторить»") });
    expect([await clock.until(loading), state.workdayDuelWorkspace?.error]).toEqual([true, ""]);
    expect(state.workdayDuelRows).not.toEqual([]);
  });

  test("a date switched while the editor's draft is restored drops the answer", async () => {
    const { reads, clock, state } = await openReads("duels", {
      async arenaRestoreEditorDraft() {
        state.date = "2026-07-10";
      },
    });
    expect([await clock.until(reads.loadDuelsWorkspace()), state.workdayDuelRows]).toEqual([false, []]);
  });

  test("a failed reload keeps the rows of the same day, never those of another city", async () => {
    const { reads, clock, state, answers } = await openReads("duels");
    await clock.until(reads.loadDuelsWorkspace());
    const rows = state.workdayDuelRows;
    answers.set("/api/work-day", { status: 500, body: {} });
    expect(await clock.until(reads.loadDuelsWorkspace({ force: true }))).toBe(false);
    expect([rows.length > 0, state.workdayDuelRows]).toEqual([true, rows]);
    state.summaryCity = "severogorsk";
    await clock.until(reads.loadDuelsWorkspace());
    expect([state.workdayDuelRows, state.workdayDuelWorkspace?.error]).toEqual([[], "Арена временно недоступна"]);
  });
});

test("the pilot's failed half keeps its old data beside the other half's new", async () => {
  const { reads, clock, state, answers } = await openReads("duels");
  const answer = (round: number) => {
    for (const half of ["practice", "metrics"]) answers.set(`/api/work-day/arena-${half}`, ok({ round }));
  };
  answer(1);
  await clock.until(reads.loadArenaPilot());
  answer(2);
  answers.set("/api/work-day/arena-metrics", { status: 500, body: {} });
  expect(await clock.until(reads.loadArenaPilot({ force: true }))).toBe(false);
  expect(state.workdayArenaPilot).toMatchObject({
    practice: { round: 2 },
    metrics: { round: 1 },
    metricsError: "Не удалось загрузить данные",
  });
});

test.each([
  ["another city", { summaryCity: "severogorsk" }, true],
  ["another date", { date: "2026-07-10" }, false],
])("the network's duels, asked for before a switch to %s", async (_what, change, admitted) => {
  const { reads, clock, state } = await openReads("duels");
  const loading = reads.loadArenaNetwork();
  Object.assign(state, change);
  expect(await clock.until(loading)).toBe(admitted);
});

describe("the delivery inbox", () => {
  test("a complete read is trusted; one whose guard half failed keeps the old events and is repeated", async () => {
    const { reads, clock, state, asked, answers } = await openReads();
    await clock.until(reads.loadCheckDeliveryInbox());
    await clock.until(reads.loadCheckDeliveryInbox());
    const events = state._checkGuardInbox;
    expect([asked(INBOX), events?.length]).toEqual([1, expect.toSatisfy((count) => count > 0)]);

    answers.set(GUARD, "cut");
    await clock.until(reads.loadCheckDeliveryInbox(true));
    await clock.until(reads.loadCheckDeliveryInbox());
    expect([asked(INBOX), state._checkGuardInbox]).toEqual([3, events]);
  });

  test.each(["a denial", "another city"])("%s empties the lists", async (what) => {
    const { reads, clock, state, answers } = await openReads();
    await clock.until(reads.loadCheckDeliveryInbox());
    expect(state._checkDeliveryInbox).not.toEqual([]);
    answers.set(INBOX, what === "a denial" ? { status: 401, body: {} } : "cut");
    if (what === "another city") state.summaryCity = "severogorsk";
    await clock.until(reads.loadCheckDeliveryInbox(true));
    expect([state._checkDeliveryInbox, state._checkGuardInbox]).toEqual([[], []]);
  });
});
