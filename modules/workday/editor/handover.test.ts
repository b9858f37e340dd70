// Another name over a shift with checks: they are handed on only by a person's word.
import { expect, test, vi } from "vitest";
import type { Host } from "../../../contracts/host";
import { DARYA, KIRILL, startEvening } from "../workday.fixture";

const ANSWERS: Record<string, Host["confirm"]> = {
  over: async () => true,
  async apart(_question, options) {
    options?.declined?.();
    return false;
  },
  none: async () => false,
};

test.each([
  // 1 000 ₽ are hers; 5 000 ₽ are typed once his name stands on the card.
  ["over", "before the name", { hers: [], his: [5000] }],
  ["apart", "before the name", { hers: [1000], his: [5000] }],
  ["none", "before the name", { hers: [1000], his: [] }],
  ["over", "before the save", { hers: [], his: [1000] }],
  ["apart", "before the save", { hers: [1000], his: [0] }],
  ["none", "before the save", { hers: [1000], his: [] }],
])("answered «%s», with her check %s", async (answer, comes, expected) => {
  const { server, clock, open, shiftsOf } = startEvening();
  const sell = () => server.switches.deliverCheck({ employee: DARYA, amount: 1000 });
  const page = await open();
  await page.addShift(DARYA);
  await clock.pass(3000);
  const { id } = page.row(DARYA);
  page.askConfirm.mockImplementation(ANSWERS[answer] ?? expect.unreachable);
  if (comes === "before the name") {
    sell();
    await page.merge();
    await page.type(id, "employee", KIRILL, ["input"]);
    await page.type(id, "revenue", "5000");
  }
  await page.type(id, "employee", KIRILL);
  if (comes === "before the save") sell();
  // Whoever leaves the day is let go once they have answered.
  expect(await page.flush()).toBe(true);

  const takingsOf = async (name: string) => (await shiftsOf(name)).map(({ revenue }) => revenue);
  expect({ hers: await takingsOf(DARYA), his: await takingsOf(KIRILL) }).toEqual(expected);
  expect(page.askConfirm.mock.calls.map(([question]) => question)).toEqual([
    expect.stringMatching(/^Чеки на 1.000.₽ перейдут другому фотографу\?\nДарья Соколова → Кирилл Беляев$/),
  ]);
  expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
});

test("a name that is corrected before its question has come is asked about, and the card is saved", async () => {
  const { server, clock, open } = startEvening();
  const page = await open();
  await page.addShift(DARYA);
  await clock.pass(3000);
  const { id } = page.row(DARYA);
  server.switches.deliverCheck({ employee: DARYA, amount: 1000 });
  await page.merge();
  let answerFirst: (yes: boolean) => void = () => {};
  page.askConfirm.mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        answerFirst = resolve;
      }),
  );
  const typed = [page.type(id, "employee", KIRILL)];
  await clock.pass(500);
  typed.push(page.type(id, "employee", "Анна Миронова"));
  await clock.pass(500);
  answerFirst(false);
  await clock.pass(5000);
  await Promise.all(typed);
  expect(page.askConfirm.mock.calls.map(([question]) => question?.split("→ ")[1])).toEqual([KIRILL, "Анна Миронова"]);
  expect(page.screen.hasPendingWorkdayWrites()).toBe(false);
});

test("a reload while the question stands hands nothing on, though the roster comes later than the day", async () => {
  const { server, clock, open, shiftsOf } = startEvening();
  const page = await open();
  await page.addShift(DARYA);
  await clock.pass(3000);
  const { id } = page.row(DARYA);
  server.switches.deliverCheck({ employee: DARYA, amount: 1000 });
  await page.merge();
  page.askConfirm.mockReturnValue(new Promise(() => {}));
  void page.type(id, "employee", KIRILL);
  await clock.pass(500);
  page.screen.persistDraft();
  page.close();
  const reloaded = await open({ device: page.device });
  vi.stubGlobal("findEmployeeById", () => null);
  reloaded.askConfirm.mockImplementation(ANSWERS.none ?? expect.unreachable);
  await reloaded.type(id, "camera", "R6");
  await clock.pass(5000);
  expect([page.askConfirm.mock.calls, reloaded.askConfirm.mock.calls]).toMatchObject([{ length: 1 }, { length: 1 }]);
  expect(await shiftsOf(DARYA)).toMatchObject([{ revenue: 1000 }]);
});

test.each([
  ["location", "Причал", ["Введённое после нового имени не сохранено"]],
  ["revenue", "5000", ["Введённое после нового имени не сохранено"]],
  // Nothing was typed but the name.
  ["employee", KIRILL, []],
] as const)("a name that is taken back takes along the %s typed since, and says so", async (field, text, toasts) => {
  const { server, clock, open, shiftsOf } = startEvening();
  const page = await open();
  await page.addShift(DARYA);
  await clock.pass(3000);
  const { id } = page.row(DARYA);
  server.switches.deliverCheck({ employee: DARYA, amount: 1000 });
  await page.merge();
  page.askConfirm.mockImplementation(ANSWERS.none ?? expect.unreachable);
  await page.type(id, "employee", KIRILL, ["input"]);
  await page.type(id, field, text, ["input"]);
  await page.type(id, "employee", KIRILL);
  expect(await page.flush()).toBe(true);
  expect(page.seen.toasts).toEqual(toasts);
  expect(await shiftsOf(DARYA)).toMatchObject([{ revenue: 1000, location_name: "" }]);
});
