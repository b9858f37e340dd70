/*
 * Drives the board of plans in a real page against a server that runs in the same process. The
 * tests mount the screen, wait for its first figures, then change the server's data, clock or
 * answers and ask for a reload. They compare the amounts kept in data attributes, the visible text
 * and the number of requests sent. Together they cover totals, failed and incomplete replies, the
 * preview dialog, tomorrow's view and the grouping by manager.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { NetworkToday } from "../../contracts/network-today";
import { sumOf } from "../../lib/domain/money";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

const READ = { method: "GET", path: "/api/regional/network/today" };
const PLACE = "#dirNetworkHost";
const PREVIEW = "#networkPreview[open]";

function textOf(selector: string): string {
  // Runs of white space, including the non-breaking spaces of formatted money, become one plain
  // space. An element that is absent reads as an empty text.
  return (document.querySelector(selector)?.textContent ?? "").replace(/\s+/g, " ").trim();
}

/** In minor units. */
function amounts(scope: string, kind = "actual"): number[] {
  // Takes the raw minor units from the attributes in document order, so the comparisons don't
  // depend on how money is formatted.
  const figures = document.querySelectorAll<HTMLElement>(`${scope} [data-network-money=${kind}]`);
  return [...figures].map(({ dataset }) => Number(dataset.amountMinor));
}

const FIGURES = `${PLACE} .strip`;
/**
 * A card's key begins with the city's code and a bar; the date and perhaps a manager's uid follow,
 * hence the match by prefix.
 */
const cardOf = (city: string) => `${PLACE} [data-network-row^="${city}|"]`;

async function openBoard(login = "owner") {
  const server = startInProcess();
  // A whole minute lies ahead, so only the test itself moves the observation.
  server.switches.setClock("2026-07-16T18:43:00+03:00");
  const screen = await mountScreen("dir", login, { server });
  // The figures come after mounting, so a test that read them at once could find none.
  await expect.poll(() => amounts(FIGURES).length).toBeGreaterThan(0);
  return screen;
}

/**
 * Has to be called before the click that opens the day, otherwise the event has passed before
 * anybody listens. The signal removes the listener if the event never comes.
 */
function openedDay(signal: AbortSignal): Promise<unknown> {
  return new Promise((resolve) =>
    addEventListener("tarkel:network-open-city", (event) => resolve(event instanceof CustomEvent && event.detail), {
      once: true,
      signal,
    }),
  );
}

async function takingsNow(server: InProcessServer, city: string): Promise<number> {
  const { days } = (
    await server.api("owner").get<{ days: { date: string; sum: number }[] }>(`/api/summary?city=${city}&month=2026-07`)
  ).body;
  // A day that the summary doesn't list counts as 0. The sum is in whole units, so the caller
  // multiplies it by 100.
  return days.find(({ date }) => date === "2026-07-16")?.sum ?? 0;
}

test("the sums are the cities' own summaries per currency, and a tick touches only what has changed", async () => {
  const { server, reload } = await openBoard();
  const roubles = await Promise.all(
    ["severogorsk", "primorsk", "zarechye", "kedrovsk"].map((city) => takingsNow(server, city)),
  );
  // Four cities share one total and Аксай has its own, so two figures are expected. Both sides are
  // sorted alike, which makes the order of the totals on the page irrelevant.
  expect(amounts(FIGURES).sort()).toEqual(
    [sumOf(roubles, Number) * 100, (await takingsNow(server, "aksai")) * 100].sort(),
  );

  const touched: Node[] = [];
  const collect = (records: MutationRecord[]) => touched.push(...records.map(({ target }) => target));
  const watcher = new MutationObserver(collect);
  watcher.observe(find(PLACE), { subtree: true, childList: true, attributes: true, characterData: true });
  expect(await reload()).toBe(true);
  // An observer reports asynchronously, so records still in its queue are fetched by hand before
  // the check.
  collect(watcher.takeRecords());
  // A reload with equal data must not write to the page at all, not even the same value again.
  expect(touched).toEqual([]);

  const before = amounts(cardOf("severogorsk"))[0] ?? 0;
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  expect(await reload()).toBe(true);
  // The check of 700 arrives as 70 000 minor units.
  expect(amounts(cardOf("severogorsk"))[0]).toBe(before + 70_000);
  collect(watcher.takeRecords());
  // Needed before the next line, because `every` is also true of an empty list.
  expect(touched).not.toEqual([]);
  expect(touched.every((node) => !find(cardOf("primorsk")).contains(node))).toBe(true);
});

test("the clocks go on, also while nothing else changes", async () => {
  const { server, reload } = await openBoard();
  expect(textOf(cardOf("severogorsk"))).toContain("18:43 в городе");
  // Only the time moves on, by seven minutes; the check is that a reload without new figures still
  // redraws the clock.
  server.switches.setClock("2026-07-16T18:50:00+03:00");
  expect(await reload()).toBe(true);
  expect(textOf(cardOf("severogorsk"))).toContain("18:50 в городе");
});

test("ten calls during one read are answered by one more", async () => {
  const { server, reload } = await openBoard();
  const held = server.switches.hold(READ);
  const known = server.switches.requests(READ).length;
  const first = reload();
  // The first request must have reached the server before the others call, since the rule tested
  // is about a read that is already under way.
  await expect.poll(() => server.switches.requests(READ).length).toBe(known + 1);
  const others = Array.from({ length: 10 }, () => reload());
  held.off();
  expect(await Promise.all([first, ...others])).toEqual(Array(11).fill(true));
  // One held request and one for the ten that came meanwhile: two more than before, though eleven
  // callers got their answer.
  expect(server.switches.requests(READ)).toHaveLength(known + 2);
});

test("a failed read leaves the figures and says so; a withdrawn right leaves none", async () => {
  const { server, reload } = await openBoard();
  const before = textOf(FIGURES);
  const fault = server.switches.refuse(READ, 500, { ok: false, error: "Сервер занят." });
  expect(await reload()).not.toBe(true);
  expect(textOf(PLACE)).toContain("Сервер занят. Показан предыдущий снимок.");
  // The old sums stay, but the approval no longer claims a state that could be out of date.
  expect([textOf(FIGURES), textOf(`${cardOf("primorsk")} .network-approval`)]).toEqual([before, "Статус обновляется"]);

  fault.off();
  expect(await reload()).toBe(true);
  expect(textOf(PLACE)).not.toContain("Показан предыдущий снимок");
  // Unlike the 500 above, a refusal of access must clear the amounts from the whole panel, cards
  // included.
  server.switches.refuse(READ, 403, { ok: false, error: "Нет доступа" });
  expect(await reload()).not.toBe(true);
  // The heading and the message stand in neighbouring elements, so their texts meet without a
  // space.
  expect(textOf(PLACE)).toContain("Данные не загрузилисьНет доступа");
  expect(amounts(PLACE)).toEqual([]);
});

test("without the list of managers the cities come all the same, and bring the choice along", async () => {
  const server = startInProcess();
  server.switches.refuse({ path: "/api/reg-directory" }, 500, { ok: false });
  const { reload } = await mountScreen("dir", "owner", { server });
  await expect.poll(() => amounts(FIGURES)).toHaveLength(2);
  // With the directory refused, the choice can only have come with the network's own reply.
  expect(find<HTMLSelectElement>(`${PLACE} [data-network-region]`).value).toBe("all");
  expect(await reload()).toBe(true);
});

// Each row pairs the message expected on the page with a change that spoils one part of a good
// reply.
test.each<[string, (reply: NetworkToday) => unknown]>([
  ["Сервер вернул факты другого руководителя или роли", (reply) => Object.assign(reply.scope, { selection: "one" })],
  ["Сервер вернул другой контекст плана", (reply) => Object.assign(reply.planProjection, { day: "tomorrow" })],
  [
    "Неполный согласованный ответ планов",
    ({ cities: [city] }) => Object.assign(city ?? {}, { planning: { state: "error" } }),
  ],
  ["Финансовые данные требуют повторной загрузки", (reply) => Object.assign(reply.readBoundary, { stable: false })],
])("a reply that is no whole answer is not shown: %s", async (error, spoil) => {
  const { server, reload } = await openBoard();
  const query = "view_uid=all&role=regional&projection=plans&plan_day=today";
  const { body } = await server.api("owner").get<NetworkToday>(`${READ.path}?${query}`);
  spoil(body);
  // Sent with status 200, so it is the content of the reply that gets it rejected and not a failed
  // request.
  server.switches.refuse(READ, 200, { ...body });
  expect(await reload()).not.toBe(true);
  expect(textOf(PLACE)).toContain(error);
});

test("facts that come without their plans get them from the board of plans, if both are one observation", async () => {
  const { server, reload } = await openBoard();
  const whole = [amounts(PLACE, "plan"), amounts(PLACE)];
  const { body } = await server
    .api("owner")
    .get<NetworkToday>(`${READ.path}?view_uid=all&role=regional&projection=plans&plan_day=today`);
  const cities = body.cities.map((city) => ({ ...city, planning: undefined, planDate: undefined }));
  // Without `planProjection` the read fetches the plans from their own address and joins them to
  // the facts, and the result must equal the whole reply.
  const facts = { ...body, cities, planProjection: undefined };
  const apart = server.switches.refuse(READ, 200, facts);
  expect(await reload()).toBe(true);
  expect([amounts(PLACE, "plan"), amounts(PLACE)]).toEqual(whole);

  apart.off();
  // Another commit makes the facts a different observation from the plans, so the two may not be
  // shown together.
  server.switches.refuse(READ, 200, { ...facts, readBoundary: { ...body.readBoundary, commit: 0 } });
  expect(await reload()).not.toBe(true);
  expect(textOf(PLACE)).toContain("Планы и факты требуют повторной загрузки");
});

test("the preview lists the roster with its facts, follows a new target, and leads to the workday", async () => {
  const { server, host } = await openBoard();
  await userEvent.click(find(`${cardOf("primorsk")} [data-network-toggle]`));
  await expect.poll(() => document.querySelectorAll(`${PREVIEW} [data-plan-person]`).length).toBeGreaterThan(3);
  expect(textOf(PREVIEW)).toContain("Состав · ");

  // The command below names the revisions it expects, so the current ones are read first.
  const plan = (
    await server
      .api("owner")
      .get<{ header: { revision: number; businessDayRevision: number } }>(
        "/api/operations/day-plan?city=primorsk&date=2026-07-16",
      )
  ).body;
  await server.api("owner").post("/api/operations/day-plan", {
    city: "primorsk",
    date: "2026-07-16",
    command: "set_city_plan",
    payload: { amountMinor: 7_700_000, expectedBusinessDayRevision: plan.header.businessDayRevision },
    expectedPlanRevision: plan.header.revision,
    idempotencyKey: "new-target",
  });
  // Announces the change as another part of the page would. The test calls no reload, so the event
  // alone must bring the new target to both the dialog and the card.
  dispatchEvent(
    new CustomEvent("tarkel:day-plan-updated", { detail: { city: "primorsk", businessDate: "2026-07-16" } }),
  );
  await expect.poll(() => amounts(PREVIEW, "plan")).toEqual([7_700_000]);
  expect(amounts(cardOf("primorsk"), "plan")).toEqual([7_700_000]);

  const opened = openedDay(host.signal);
  await userEvent.click(find(`${PREVIEW} [data-network-city-action]`));
  expect(await opened).toMatchObject({ city: "primorsk", date: "2026-07-16", route: "#today-beta" });
  // The selector asks for an open dialog, so null means that it was closed on the way to the
  // workday.
  expect(document.querySelector(PREVIEW)).toBeNull();
});

test("the days that nobody closed are named, and lead to the first of them", async () => {
  const { host } = await openBoard();
  // Checks the same link in two places: it names both open days but has to lead to the earlier
  // one, 12 July.
  async function follow(scope: string): Promise<void> {
    const opened = openedDay(host.signal);
    expect(textOf(`${scope} .way`)).toBe("Незакрытые дни: 12.07.2026, 13.07.2026");
    await userEvent.click(find(`${scope} .way`));
    expect(await opened).toMatchObject({ city: "aksai", date: "2026-07-12", route: "#today-beta" });
  }
  await follow(cardOf("aksai"));
  await userEvent.click(find(`${cardOf("aksai")} [data-network-toggle]`));
  // In the preview the link sits inside a folded note, which must be opened before it can be
  // clicked.
  await userEvent.click(find(`${PREVIEW} .network-note:has(.network-facts) > summary`));
  await follow(PREVIEW);
});

test("tomorrow shows its plans beside today's takings, without a percentage", async () => {
  await openBoard();
  const today = amounts(FIGURES);
  await userEvent.click(find(`${PLACE} [data-network-day=tomorrow]`));
  await expect.poll(() => textOf(FIGURES)).toContain("План на завтра");
  // Only the plans move to the next day; the takings remain those of the running one.
  expect(amounts(FIGURES)).toEqual(today);
  // The card names both dates, since its plan is for the 17th and its takings are from the 16th. A
  // percentage would compare two different days.
  expect(textOf(cardOf("severogorsk"))).toMatch(/^Северогорск План на завтра: 17 июля .* Сбор · 16 июля/);
  expect(textOf(`${cardOf("severogorsk")} .network-money`)).not.toContain("%");
});

test("for the regional directors, a city that nobody holds is shown as such", async () => {
  await openBoard();
  await userEvent.click(find(`${PLACE} [data-network-role=director]`));
  await expect.poll(() => textOf(`${PLACE} [data-network-owner=unassigned]`)).toMatch(/^Назначение не подтверждено/);
});
