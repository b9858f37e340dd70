// Nothing typed may be lost, whatever the line and the device do.
import { describe, expect, test } from "vitest";
import { parseMoney } from "../../../lib/domain/money";
import { hasConflict } from "../../../lib/domain/workday-row";
import { MISHAPS } from "../line.fixture";
import { takingsInQuestion } from "../typed-takings";
import { ANNA, DARYA, type Evening, KIRILL, type Page, startEvening, VERA } from "../workday.fixture";

/** The same sequence for the same seed, so that a failing evening can be played again. */
function dice(seed: number) {
  let value = seed;
  const roll = (sides: number) => {
    value = (value * 48_271) % 2_147_483_647;
    return value % sides;
  };
  function pick<Item>(items: readonly Item[]): Item {
    const item = items[roll(items.length)];
    if (item === undefined) throw new Error("nothing to pick from");
    return item;
  }
  return { roll, pick };
}

const FIELDS = ["revenue", "bonus", "camera", "location"] as const;
type Sheet = Record<string, Record<string, string>>;

function sheetOf(page: Page): Sheet {
  const cell = (text: string, field: string) =>
    field === "revenue" || field === "bonus" ? String(parseMoney(text)) : text;
  return Object.fromEntries(
    page.state.rows.map((row) => [
      row.employee,
      Object.fromEntries(FIELDS.map((field) => [field, cell(row[field], field)])),
    ]),
  );
}

/** Server and screens agree, no shift is there twice, and nobody has anything left to send. */
async function expectAgreement(evening: Evening, pages: readonly Page[], typed: Sheet): Promise<void> {
  const fresh = await evening.open({ login: "owner" });
  expect(sheetOf(fresh)).toMatchObject(typed);
  expect(fresh.state.rows).toHaveLength(Object.keys(sheetOf(fresh)).length);
  for (const page of pages) {
    expect(page.screen.pendingSaveError()).toBe("");
    expect([sheetOf(page), parseMoney(page.state.plan)]).toEqual([sheetOf(fresh), parseMoney(fresh.state.plan)]);
    expect(page.state.rows).toHaveLength(fresh.state.rows.length);
  }
}

/** Two people on a slow line, on which every second write is answered late, wrongly or not at all. */
async function startBadEvening(seed: number) {
  const evening = startEvening();
  const { roll, pick } = dice(seed);
  const pages = [await evening.open(), await evening.open({ login: "admin" })] as const;
  for (const page of pages) {
    let writes = 0;
    page.line.latencyMs = 150;
    page.line.mishapOf = ({ method }) => (method === "POST" && ++writes % 2 === 0 ? pick(MISHAPS) : undefined);
    page.startTicking();
  }
  const valueFor = (field: string, edit: number) =>
    field === "revenue" || field === "bonus" ? String(100 * (1 + roll(200))) : `${field} ${edit}`;
  const pause = () => evening.clock.pass(pick([50, 300, 900, 2500]));
  return { ...evening, pages, roll, pick, valueFor, pause };
}

describe.each([1, 2, 11])("an evening of 200 edits (seed %d)", { timeout: 120_000 }, (seed) => {
  test("by two people in their own rows ends without a single conflict, with everything saved", async () => {
    const evening = await startBadEvening(seed);
    const { pages, roll, pick, server } = evening;
    const [withChecks, ...everybody] = Object.keys(sheetOf(pages[0]));
    const desks = pages.map((page, desk) => ({ page, names: everybody.filter((_, index) => index % 2 === desk) }));
    const typed: Sheet = { [ANNA]: { revenue: "11400" } };
    expect(withChecks).toBe(ANNA);

    for (let edit = 1; edit <= 200; edit++) {
      const { page, names } = pick(desks);
      if (edit % 25 === 0) {
        names.push(`Новичок ${edit}`);
        await page.addShift(`Новичок ${edit}`);
      }
      // Anna's takings come from her checks alone, while somebody keeps changing her camera.
      const isAnna = page === pages[0] && roll(5) === 0;
      const [name, field] = isAnna ? [ANNA, "camera"] : [pick(names), pick(FIELDS)];
      const value = evening.valueFor(field, edit);
      await page.type(name, field, value);
      typed[name] = { ...typed[name], [field]: value };
      if (edit % 7 === 0) {
        server.switches.deliverCheck({ employee: ANNA, amount: 300 });
        typed[ANNA] = { ...typed[ANNA], revenue: String(Number(typed[ANNA]?.revenue) + 300) };
      }
      if (edit % 30 === 0) pages[1].typePlan(String(50_000 + edit));
      await evening.pause();
    }

    await evening.clock.pass(180_000);
    await expectAgreement(evening, pages, typed);
    expect(pages[0].state.plan).toBe("50180");
    expect(pages.flatMap((page) => page.device.recoveryCopies())).toEqual([]);
  });

  test("in fields of their own of the same few rows ends with everything saved, and nobody was asked", async () => {
    const evening = await startBadEvening(seed);
    const { pages, pick, clock } = evening;
    // Each person has fields of their own, so any value that disappears was overwritten by a stale row.
    const desks = [
      { page: pages[0], fields: ["revenue", "camera"] },
      { page: pages[1], fields: ["bonus", "location"] },
    ];
    const lastTyped = new Map<string, { name: string; field: string; value: string }>();

    async function resolveConflicts(): Promise<void> {
      for (const page of pages)
        if (page.state.rows.some(hasConflict)) await clock.until(page.screen.resolveConflicts());
    }

    for (let edit = 1; edit <= 200; edit++) {
      const { page, fields } = pick(desks);
      const [name, field] = [pick(Object.keys(sheetOf(page))), pick(fields)];
      const value = evening.valueFor(field, edit);
      await page.type(name, field, value);
      lastTyped.set(`${name} ${field}`, { name, field, value });
      await evening.pause();
      if (edit % 10 === 0) await resolveConflicts();
    }
    await clock.pass(180_000);
    await resolveConflicts();
    await clock.pass(10_000);

    await expectAgreement(evening, pages, {});
    const saved = sheetOf(pages[0]);
    const lost = [...lastTyped.values()].filter(({ name, field, value }) => saved[name]?.[field] !== value);
    expect(lost.map(({ name, field, value }) => [name, field, value])).toEqual([]);
    expect(pages.flatMap((page) => page.askConfirm.mock.calls)).toEqual([]);
  });
});

test("while two people type takings ten checks arrive: one press at most sends each sum, and no colleague is made up", async () => {
  const { open, clock, server, shiftsOf } = startEvening();
  const pages = [await open(), await open({ login: "admin" })];
  for (const page of pages) page.startTicking();
  const desks = [
    { page: pages[0], names: [ANNA, "Данияр Касымов"] },
    { page: pages[1], names: [VERA, "Глеб Орлов"] },
  ];
  let [checks, presses] = [0, 0];
  for (let round = 1; round <= 5; round++) {
    for (const { page, names } of desks) {
      const name = names[round % 2] ?? VERA;
      // Above all that the checks can bring: a lower sum asks for its reason as well.
      const sum = String(50_000 + round * 1000);
      await page?.type(name, "revenue", sum.slice(0, 2), ["input"]);
      await clock.pass(900);
      server.switches.deliverCheck({ employee: name, amount: 150 });
      checks += 1;
      await page?.type(name, "revenue", sum, ["input"]);
      await clock.pass(4000);
      const row = page?.row(name) ?? expect.unreachable();
      if (hasConflict(row)) {
        expect(takingsInQuestion(row)?.checks).toEqual({ count: 1, amount: 150 });
        page?.context.parts.settlement.chooseTakings(row.id, "own", String(row._serverConflict?._revision));
        presses += 1;
        await clock.pass(2000);
      }
      expect(await shiftsOf(name)).toMatchObject([{ revenue: Number(sum) }]);
    }
  }
  expect([checks, presses > 0]).toEqual([10, true]);
});

describe("a quarter of an hour in which", { timeout: 120_000 }, () => {
  const typed: Sheet = {
    [KIRILL]: { revenue: "5500", camera: "R6" },
    [DARYA]: { revenue: "700" },
    [ANNA]: { revenue: "9000" },
  };

  const STEPS: readonly ((page: Page) => unknown)[] = [
    (page) => page.addShift(KIRILL, "5000"),
    (page) => page.type(KIRILL, "revenue", "5500"),
    (page) => page.typePlan("60000"),
    (page) => page.type(ANNA, "revenue", "9000"),
    (page) => Promise.all([page.addShift(DARYA, "700"), page.type(KIRILL, "camera", "R6")]),
    (page) => page.typePlan("61000"),
  ];

  /** Plays the steps for N = 1, 2, 3 … until the N-th operation no longer happens. */
  async function forEveryN(sabotage: (page: Page, isNth: () => boolean) => void, reloads = false): Promise<void> {
    for (let nth = 1; ; nth++) {
      const evening = startEvening();
      let page = await evening.open();
      let operations = 0;
      sabotage(page, () => ++operations === nth);
      for (const step of [...STEPS, () => undefined]) {
        if (reloads && page.state.bootHalted) page = await evening.open({ device: page.device });
        await step(page);
        await evening.clock.pass(1000);
      }
      if (operations < nth) return expect(nth).toBeGreaterThan(STEPS.length);
      page.startTicking();
      await evening.clock.pass(60_000);
      await expectAgreement(evening, [page], { ...typed, [VERA]: { revenue: "0" } });
      expect(parseMoney(page.state.plan), `N = ${nth}`).toBe(61_000);
    }
  }

  test.each(MISHAPS)("the N-th request meets %j ends with every edit saved once", (mishap) =>
    forEveryN((page, isNth) => {
      page.line.mishapOf = () => (isNth() ? mishap : undefined);
    }),
  );

  test.each(["silence", "reply-never"] as const)(
    "the page is gone during the N-th request (%s) ends the same",
    (mishap) =>
      forEveryN((page, isNth) => {
        page.line.mishapOf = () => {
          if (!isNth()) return undefined;
          page.close();
          return mishap;
        };
      }, true),
  );

  test("the N-th write to the storage fails ends the same", () =>
    forEveryN((page, isNth) => {
      page.device.refuses = isNth;
    }));
});
