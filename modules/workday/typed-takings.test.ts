import { expect, test } from "vitest";
import { cityByCode } from "../../server/ground/rights";
import { type Fetch, type InProcessServer, startInProcess, TEST_DATE } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { at, press, ready, shows, type } from "../../tests/faults/hands";
import { mountScreen } from "../../tests/support/mount-screen";
import { engine } from "./page";

const NAME = "Вера Зимина";

/** One that knows typed takings from others only by what any server sends. */
function silentAboutThem(server: InProcessServer): InProcessServer {
  function connect(login: string): Fetch {
    const fetch = server.connect(login);
    return async (input, init) => {
      const response = await fetch(input, init);
      if (!/\/api\/work-day\b/.test(input instanceof Request ? input.url : String(input))) return response;
      return new Response((await response.text()).replace(/,"added_to_typed":(null|\{.*?\})/g, ""), response);
    };
  }
  return { ...server, connect };
}

test.each([
  ["tells of it", (server: InProcessServer) => server],
  ["does not", silentAboutThem],
])("a check on top of typed takings is told until somebody agrees, where the server %s", async (_case, as) => {
  const server = startInProcess();
  const shift = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE).shifts.find(
    ({ fields }) => fields.employee_name === NAME,
  );
  const card = `.beta-row[data-saved-id="${shift?.id}"]`;
  const { reload: read } = await mountScreen("today", "manager", { server: as(server) });
  /** Beside another read it answers no, and the page asks again. */
  const reload = () => expect.poll(() => read()).toBe(true);
  await type(`${card} [data-field=revenue]`, "7000");
  await expect.poll(() => shift?.fields.revenue).toBe(7000);
  at(`${card} [data-field=revenue]`)?.blur();
  await expect.poll(() => engine.hasPendingWorkdayWrites()).toBe(false);

  const { time } = server.switches.deliverCheck({ employee: NAME, amount: 1000 });
  await reload();
  await shows(`${card} .workday-note`, `К введённым 7 000 ₽ прибавлен чек 1 000 ₽, ${time}`);
  await press(`${card} [data-workday-set-takings="8000"]`);
  await expect.poll(() => at(`${card} .workday-note`)).toBeNull();
  await expect.poll(() => shift?.typedTakings?.agreed?.length).toBe(1);
  await expect.poll(() => engine.hasPendingWorkdayWrites()).toBe(false);
  await reload();
  await ready(`${card} [data-field=revenue]`);
  expect([at(`${card} .workday-note`), shift?.fields.revenue]).toEqual([null, 8000]);

  // Nobody is offered takings that are lower than the checks.
  for (const [amount, withoutThem] of [
    [6000, "8 000"],
    [3000, "10 000"],
  ] as const) {
    server.switches.deliverCheck({ employee: NAME, amount });
    await reload();
    await shows(`${card} .workday-note`, new RegExp(`Верно ?Должно быть ${withoutThem} ₽$`));
  }
  // The press says why the takings go down.
  await press(`${card} [data-workday-set-takings="10000"]`);
  await expect.poll(() => shift?.fields.revenue).toBe(10_000);
  // Or the next test would find the sum among its own drafts.
  await expect.poll(() => engine.hasPendingWorkdayWrites()).toBe(false);
});
