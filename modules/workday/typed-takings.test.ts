import { expect, test } from "vitest";
import { HOUR_MS } from "../../lib/durations";
import { cityByCode } from "../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { agree, at, press, ready, shows, type } from "../../tests/faults/hands";
import { mountScreen } from "../../tests/support/mount-screen";
import { engine } from "./page";

const NAME = "Вера Зимина";

async function openCard() {
  const server = startInProcess();
  const shift = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE).shifts.find(
    ({ fields }) => fields.employee_name === NAME,
  );
  const card = `.beta-row[data-saved-id="${shift?.id}"]`;
  const { reload: read, setOnline, toasts } = await mountScreen("today", "manager", { server });
  // Or the next test would find the sum among its own drafts.
  const untilSaved = () => expect.poll(() => engine.hasPendingWorkdayWrites()).toBe(false);
  return {
    server,
    shift,
    card,
    toasts,
    setOnline,
    untilSaved,
    /** Beside another read it answers no, and the page asks again. */
    reload: () => expect.poll(() => read()).toBe(true),
    async typeTotal(sum: number): Promise<void> {
      await type(`${card} [data-field=revenue]`, String(sum));
      await expect.poll(() => shift?.fields.revenue).toBe(sum);
      at(`${card} [data-field=revenue]`)?.blur();
      await untilSaved();
    },
    async answer(sum: number): Promise<void> {
      await press(`${card} [data-workday-set-takings="${sum}"]`);
      await expect.poll(() => at(`${card} .workday-note`)).toBeNull();
      await untilSaved();
    },
  };
}

test("a check on top of typed takings is told until somebody agrees", async () => {
  const { server, shift, card, reload, typeTotal, answer } = await openCard();
  await typeTotal(7000);
  const { time } = server.switches.deliverCheck({ employee: NAME, amount: 1000 });
  await reload();
  await shows(`${card} .workday-note`, `Введено 7 000 ₽, потом чек 1 000 ₽ в ${time}. Всего чеков на 1 000 ₽`);
  await answer(8000);
  await reload();
  await ready(`${card} [data-field=revenue]`);
  expect([at(`${card} .workday-note`), shift?.fields.revenue]).toEqual([null, 8000]);

  // Nobody is offered takings that are lower than the checks.
  for (const [amount, now, withoutThem] of [
    [6000, "14 000", "8 000"],
    [3000, "17 000", "10 000"],
  ] as const) {
    server.switches.deliverCheck({ employee: NAME, amount });
    await reload();
    await shows(`${card} .workday-note`, new RegExp(`Сбор ${now} ₽ ?Сбор ${withoutThem} ₽$`));
  }
  // The press says why the takings go down.
  await answer(10_000);
  expect(shift?.fields.revenue).toBe(10_000);
});

test.each([
  [7000, true],
  [12_000, false],
])(
  "a street check that is just a session's sum may be its payment: the street's takings are %i",
  async (sum, isMoved) => {
    const { server, shift, card, reload, answer } = await openCard();
    const session = {
      city: "severogorsk",
      date: TEST_DATE,
      employee_name: NAME,
      level_code: "IF",
      level_touched: true,
    };
    await server.api("admin").post("/api/work-day/shift", { ...session, client_key: "session", revenue: 5000 });
    for (const amount of [5000, 2000, 5000]) server.switches.deliverCheck({ employee: NAME, amount });
    await reload();
    await shows(`${card} .workday-note`, /^В 12 000 ₽ есть 5 000 ₽ за фотосессию\? ?Сбор 7 000 ₽ ?Сбор 12 000 ₽$/);
    await answer(sum);
    // Of the other check of that sum nothing is asked any more.
    await reload();
    expect(at(`${card} .workday-note`)).toBeNull();
    const { shifts, checks } = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
    const takings = [shift, shifts.at(-1)].map((each) => each?.fields.revenue);
    expect([takings, checks.at(-1)?.shiftId !== shift?.id]).toEqual([[sum, 5000], isMoved]);
  },
);

test.each([
  ["pressed, and refused for a later check", 2600, true],
  ["typed", 2000, false],
  ["typed with sales that nobody has punched", 2300, false],
])("takings without the check that may have paid a session send it there: %s", async (_case, takings, isAnswer) => {
  const { server, shift, card, reload, setOnline, untilSaved } = await openCard();
  const session = { city: "severogorsk", date: TEST_DATE, employee_name: NAME, level_code: "IF", level_touched: true };
  await server.api("admin").post("/api/work-day/shift", { ...session, client_key: "session", revenue: 5000 });
  const payment = server.switches.deliverCheck({ employee: NAME, amount: 5000 });
  server.switches.deliverCheck({ employee: NAME, amount: 2000 });
  await reload();
  if (isAnswer) {
    setOnline(false);
    await press(`${card} [data-workday-set-takings="2000"]`);
    await expect.poll(async () => (await globalThis.TarkelPWA?.queueRecords())?.length).toBe(1);
    server.switches.deliverCheck({ employee: NAME, amount: 600 });
    setOnline(true);
    await globalThis.TarkelPWA?.flushQueue();
    await press(`${card} [data-workday-takings=both]`);
  } else {
    await type(`${card} [data-field=revenue]`, String(takings));
    at(`${card} [data-field=revenue]`)?.blur();
  }
  await expect.poll(() => shift?.fields.revenue).toBe(takings);
  await untilSaved();
  expect(payment.shiftId).not.toBe(shift?.id);
});

test("whoever types a sum that the card offers, or one between, is not asked for a reason", async () => {
  const { server, shift, reload, typeTotal } = await openCard();
  await typeTotal(7000);
  for (const [amount, next] of [
    [1000, 7000],
    [1200, 7300],
  ] as const) {
    server.switches.deliverCheck({ employee: NAME, amount });
    await reload();
    await typeTotal(next);
  }
  expect([at("dialog[open]"), shift?.fields.revenue]).toEqual([null, 7300]);
});

test.each([3500, 4200])(
  "a check that was on its way while the total was typed keeps the day open until somebody has answered %i",
  async (answered) => {
    const { server, shift, card, reload, typeTotal, answer } = await openCard();
    const city = cityByCode(server.world, "severogorsk");
    for (const { fields } of dayOf(city, TEST_DATE).shifts) fields.end_time ||= "21:00";
    server.switches.deliverCheck({ employee: NAME, amount: 2000 });
    await reload();
    await typeTotal(3500);
    await press("#closeShiftButton");
    await ready("#confirmDialog[open] #confirmOkBtn");
    const madeAt = server.world.now() - HOUR_MS;
    const { time } = server.switches.deliverCheck({ employee: NAME, amount: 700, madeAt });
    await agree();
    const question = `Введено 3 500 ₽, чек 700 ₽ за ${time} пришёл позже. Всего чеков на 2 700 ₽`;
    await shows("#closingTakings[open]", question);
    await shows(`${card} .workday-note`, question);
    expect([shift?.fields.revenue, dayOf(city, TEST_DATE).closedWith]).toEqual([3500, undefined]);
    await press("#closingTakings [data-dialog-dismiss]");
    // Answered on the card, it is not asked again.
    await answer(answered);
    expect(shift?.fields.revenue).toBe(answered);
    await press("#closeShiftButton");
    await agree();
    await shows("#dayStatus", "Смена закрыта");
  },
);

test("a check that is corrected after the total was typed is told on the card", async () => {
  const { server, shift, card, reload, typeTotal, answer } = await openCard();
  const { id } = server.switches.deliverCheck({ employee: NAME, amount: 150 });
  await reload();
  await typeTotal(3500);
  await server.api("manager").send("PATCH", `/api/checks/${id}`, { amount: 1500, expected_amount_minor: 15_000 });
  await reload();
  await shows(`${card} .workday-note`, "Введено 3 500 ₽, чеки исправили: было 150 ₽, стало 1 500 ₽");
  expect(shift?.fields.revenue).toBe(3500);
  await answer(4850);
  expect(shift?.fields.revenue).toBe(4850);
});

test("the closing asks of each person which takings are right, and again only about a check that comes meanwhile", async () => {
  const { server, shift, reload, typeTotal } = await openCard();
  const { shifts } = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  for (const { fields } of shifts) fields.end_time ||= "21:00";
  const other = shifts.find(({ fields }) => fields.employee_name === "Данияр Касымов");
  const typed = (other?.fields.revenue ?? 0) + 450;
  const total = { city: "severogorsk", date: TEST_DATE, id: other?.id, revenue: typed };
  await server.api("manager").post("/api/work-day/shift", total);
  await typeTotal(7000);
  // A sale that was told by phone, and punched later.
  server.switches.deliverCheck({ employee: "Данияр Касымов", amount: 450 });
  server.switches.deliverCheck({ employee: NAME, amount: 1000 });
  await reload();
  await press("#closeShiftButton");
  const chosen = () => [...document.querySelectorAll<HTMLInputElement>("#closingTakings :checked")];
  await shows("#closingTakings[open]", /Осталось ответить: 1/);
  expect(chosen().map(({ value }) => value)).toEqual([String(typed)]);
  // The closing waits for the other one.
  await press("#closingTakings [type=submit]");
  expect(document.activeElement?.closest("fieldset")?.textContent).toContain(NAME);
  await press('#closingTakings [value="7000"]');
  // Whoever looks something up on a card finds it chosen.
  await press("#closingTakings [data-dialog-dismiss]");
  await press("#closeShiftButton");
  await ready("#closingTakings[open] [type=submit]");
  expect(chosen().map(({ value }) => value)).toEqual([String(typed), "7000"]);
  server.switches.deliverCheck({ employee: NAME, amount: 500 });
  await reload();
  await press("#closingTakings [type=submit]");
  await shows("#closingTakings[open]", /^Какой сбор верный\? ?Вера Зимина ?Введено 7 000 ₽, потом чеки на 1 500 ₽/);
  await press('#closingTakings [value="8500"]');
  await press("#closingTakings [type=submit]");
  await shows("#confirmDialog[open]", "Закрыть смену");
  await agree();
  await shows("#dayStatus", "Смена закрыта");
  expect([shift?.fields.revenue, other?.fields.revenue]).toEqual([8500, typed]);
});
