import { expect, test } from "vitest";
import { cityByCode } from "../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { agree, at, PATIENTLY, press, ready, shows, type } from "../../tests/faults/hands";
import { mountScreen } from "../../tests/support/mount-screen";
import { engine } from "./page";

const NAME = "Вера Зимина";
const HOUR_MS = 3_600_000;

async function openCard() {
  const server = startInProcess();
  const shift = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE).shifts.find(
    ({ fields }) => fields.employee_name === NAME,
  );
  const card = `.beta-row[data-saved-id="${shift?.id}"]`;
  const { reload: read, toasts } = await mountScreen("today", "manager", { server });
  // Or the next test would find the sum among its own drafts.
  const untilSaved = () => expect.poll(() => engine.hasPendingWorkdayWrites()).toBe(false);
  return {
    server,
    shift,
    card,
    toasts,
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
  await shows(`${card} .workday-note`, `К введённым 7 000 ₽ прибавлен чек 1 000 ₽, ${time}`);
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
    await shows(`${card} .workday-note`, new RegExp(`Верно, ${now} ₽ ?Должно быть ${withoutThem} ₽$`));
  }
  // The press says why the takings go down.
  await answer(10_000);
  expect(shift?.fields.revenue).toBe(10_000);
});

test.each([3500, 4200])(
  "a check that was on its way while the total was typed keeps the day open until somebody has answered %i",
  async (answered) => {
    const { server, shift, card, toasts, reload, typeTotal, answer } = await openCard();
    for (const { fields } of dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE).shifts)
      fields.end_time ||= "21:00";
    server.switches.deliverCheck({ employee: NAME, amount: 2000 });
    await reload();
    await typeTotal(3500);
    await press("#closeShiftButton");
    await ready("#confirmDialog[open] #confirmOkBtn");
    const madeAt = server.world.now() - HOUR_MS;
    const { time } = server.switches.deliverCheck({ employee: NAME, amount: 700, madeAt });
    await agree();
    const told = () => toasts.filter((text) => text === `${NAME}: ответь на карточке, какой сбор верный`).length;
    await expect.poll(told, PATIENTLY).toBe(1);
    await shows(`${card} .workday-note`, `К введённым 3 500 ₽ не прибавлен чек 700 ₽, ${time}`);
    expect(shift?.fields.revenue).toBe(3500);
    await press("#closeShiftButton");
    await expect.poll(told).toBe(2);
    expect(at("#confirmDialog[open]")).toBeNull();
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
  await shows(`${card} .workday-note`, "Чеки исправили после ввода сбора: было 150 ₽, стало 1 500 ₽");
  expect(shift?.fields.revenue).toBe(3500);
  await answer(4850);
  expect(shift?.fields.revenue).toBe(4850);
});

test("the closing asks about checks on top of typed takings, once, and again only about a check that comes meanwhile", async () => {
  const { server, shift, reload, typeTotal } = await openCard();
  for (const { fields } of dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE).shifts)
    fields.end_time ||= "21:00";
  await typeTotal(7000);
  server.switches.deliverCheck({ employee: NAME, amount: 1000 });
  await reload();
  await press("#closeShiftButton");
  await shows("#confirmDialog[open]", `${NAME}: 7 000 ₽ + 1 000 ₽`);
  server.switches.deliverCheck({ employee: NAME, amount: 500 });
  await reload();
  await agree();
  await shows("#confirmDialog[open]", `${NAME}: 7 000 ₽ + 1 500 ₽`);
  await agree();
  await shows("#confirmDialog[open]", "Закрыть смену");
  await agree();
  await shows("#dayStatus", "Смена закрыта");
  expect(shift?.fields.revenue).toBe(8500);
});
