/*
 * Drives the history screen in a real browser against an in-process server, and checks the pure
 * filter functions directly at the end. The screen tests make changes through the server's own
 * API, mount the screen as an owner or a manager, and then read the rows and the counter from the
 * page. Each test starts its own server, so the sums and totals expected in it follow from the
 * saves made in that test. What the screen does after a click or typing is often asynchronous,
 * hence the polling before the next step.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { WorkDayReply } from "../../contracts/workday-api";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";
import { centreLink, chipsOf, filtersFrom, fragmentOf, NO_FILTERS, periodOf, rangeOf } from "./filters";

const HOME = { city: "severogorsk", date: TEST_DATE };
/**
 * `\s` also matches no-break spaces, so sums can be compared with ordinary spaces between their
 * digits.
 */
const plain = (element: Element | null) => element?.textContent?.replace(/\s+/g, " ").trim() ?? "";
const rows = () => [...document.querySelectorAll("#historyBoard .board-row")];
const count = () => plain(document.querySelector("#historyCount"));

async function shiftsOf(server: InProcessServer) {
  const query = new URLSearchParams(HOME);
  return (await server.api("manager").get<WorkDayReply>(`/api/work-day?${query}`)).body.shifts;
}

function save(server: InProcessServer, body: object) {
  return server.api("manager").post("/api/work-day/shift", { ...HOME, ...body });
}

/** Changes of two shifts in turn, so that none is merged with the one before. */
async function busyServer(saves: number) {
  // Even turns go to the first shift and odd ones to the second. The takings grow by one each
  // time, so no save repeats the values before it.
  const server = startInProcess();
  const [first, second] = await shiftsOf(server);
  for (let turn = 0; turn < saves; turn++) {
    await save(server, { id: (turn % 2 ? first : second)?.id, revenue: 20_000 + turn });
  }
  return server;
}

test("lowered takings are told with both sums, each reason and the author; quick saves are one item", async () => {
  const server = startInProcess();
  const [anna, timur] = await shiftsOf(server);
  for (const revenue of [12_000, 13_000, 14_000]) await save(server, { id: anna?.id, revenue });
  await save(server, { id: timur?.id, revenue: 5000, reason: "возврат" });
  await save(server, { id: timur?.id, revenue: 3000, reason: "<b>опечатка</b>" });
  await mountScreen("history", "owner", { server });

  // The newest stands first, so Timur's row comes before Anna's although she was saved earlier.
  const [lowered, merged, ...others] = rows().map(plain);
  // The tags are expected in the text content itself: had the reason been put in as markup, they
  // would be missing there.
  expect(lowered).toMatch(
    /^Уменьшили сбор: Тимур Садыков.*Автор: .*Ольга Громова.*Сбор 7 850 ₽ → 3 000 ₽.*Причина: <b>опечатка<\/b>/,
  );
  // A merged row spans from the value before the first save to the one after the last; 12 000 and
  // 13 000 show up only among the single saves.
  expect(merged).toMatch(/^Увеличили сбор: Анна Ветрова.*3 исходных автосохранения.*Сбор 11 400 ₽ → 14 000 ₽/);
  // Two rows stand for five saves, and the total counts the saves.
  expect([others, count()]).toEqual([[], "Показано 2 из 5"]);

  const saves = (part: string) => [...document.querySelectorAll(`.history-saves ${part}`)].map(plain);
  find(".board-row .board-open").click();
  expect(saves(".change-reason")).toEqual(["Причина: <b>опечатка</b>", "Причина: возврат"]);
  find(".board-row:nth-of-type(2) .board-open").click();
  expect(saves(".before-after")).toEqual([
    "Сбор 13 000 ₽ → 14 000 ₽",
    "Сбор 12 000 ₽ → 13 000 ₽",
    "Сбор 11 400 ₽ → 12 000 ₽",
  ]);
});

test("a live reload keeps the pages that were loaded, also when something new has come", async () => {
  const server = await busyServer(130);
  const device = await mountScreen("history", "owner", { server });
  expect(rows()).toHaveLength(60);
  // The next page fails until `off()` is called, and the error has to appear right before the
  // button.
  const broken = server.switches.refuse({ path: "/api/audit" }, 500);
  find("[data-history-more]").click();
  await expect.poll(() => find("[data-history-more]").previousElementSibling?.role).toBe("alert");
  broken.off();
  // This reload succeeds, yet it must not wipe the error of the page that is still not loaded.
  await device.reload();
  expect(find("[data-history-more]").previousElementSibling?.role).toBe("alert");
  find("[data-history-more]").click();
  await expect.poll(() => rows().length).toBe(120);

  // The log hasn't moved, so the second sixty may come from what is shown already.
  await device.reload();
  expect([rows().length, count()]).toEqual([120, "Показано 120 из 130"]);

  // A third shift, untouched so far, so its change can't merge with the newest one.
  const [, , other] = await shiftsOf(server);
  await save(server, { id: other?.id, camera: "Nord Z5" });
  // Held as an element: `isConnected` then proves that the row itself survived the reload, where
  // equal text would also fit a redrawn one.
  const last = rows().at(-2);
  await device.reload();
  // One new event on top of 120 makes 121: the oldest loaded row isn't pushed out.
  expect([rows().length, last?.isConnected, plain(rows()[0] ?? null).includes("Nord Z5")]).toEqual([121, true, true]);
  find("[data-history-more]").click();
  await expect.poll(count).toBe("Показано 131 из 131");
});

test("the filters stand in the address, and a pause in typing takes nothing from the field", async () => {
  const server = await busyServer(4);
  // The state is set beforehand to see that writing the filters into the address leaves it alone.
  history.replaceState({ visited: true }, "", "#history");
  const device = await mountScreen("history", "owner", { server });
  // The trailing space matters: the address gets the trimmed word, the field keeps what was typed.
  await userEvent.type(find("#historySearch"), "Анна ");
  await expect.poll(() => location.hash).toBe("#history?q=%D0%90%D0%BD%D0%BD%D0%B0");
  await expect.poll(count).toContain("из 2");
  expect([find<HTMLInputElement>("#historySearch").value, history.state]).toEqual(["Анна ", { visited: true }]);

  // A week is today and the six days before it, so 16 July gives 10 July as its start.
  find('[data-history-range="week"]').click();
  const link = new URL(find<HTMLAnchorElement>("#historyToIntegrity").href);
  expect([link.hash, Object.fromEntries(link.searchParams)]).toMatchObject([
    "#integrity",
    { integrityQ: "Анна", integrityFrom: "2026-07-10", integrityTo: "2026-07-16" },
  ]);

  // Opened anew from the address alone, which must bring back both filters.
  await device.open(location.hash.slice(1));
  expect([...document.querySelectorAll("[data-history-drop]")].map(plain)).toEqual([
    "10.07.2026 — 16.07.2026",
    "Поиск: Анна",
  ]);
  find('[data-history-drop="q"]').click();
  await expect.poll(count).toContain("из 4");
});

test("a manager has no way to the discrepancies; a reply without events is a failure and no empty history", async () => {
  const server = startInProcess();
  // A 200 reply without `events` makes `parseFeed` throw. It is given once, so the retry reaches
  // the real, empty log.
  server.switches.refuse({ path: "/api/audit", times: 1 }, 200, { ok: true });
  await mountScreen("history", "manager", { server });
  expect(document.querySelector("#historyToIntegrity")).toBeNull();
  expect(plain(find("#historyNotice"))).toContain("Не удалось загрузить историю");
  expect(plain(find("#historyBoard"))).not.toContain("Пока нет изменений");
  find("#historyNotice [data-error-retry]").click();
  await expect.poll(() => plain(find("#historyBoard"))).toContain("Пока нет изменений");
});

test("a saved period is paged without a network", async () => {
  const device = await mountScreen("history", "owner", { server: await busyServer(130) });
  find("[data-history-save]").click();
  // All 130 are saved though 60 are on the screen. The toast is awaited before the network goes,
  // as it marks the end of the saving.
  await expect.poll(() => device.toasts).toEqual(["Сохранено 130 из 130 записей · период загружен полностью"]);
  device.setOnline(false);
  find("[data-history-refresh]").click();
  const saved = "Сохранённые данные; выбранный период загружен";
  await expect.poll(count).toBe(`Показано 60 из 130 · ${saved} частично`);
  find("[data-history-more]").click();
  await expect.poll(() => rows().length).toBe(120);
  // The last page holds the remaining 10, and only then does the wording change from partly to
  // fully loaded.
  find("[data-history-more]").click();
  await expect.poll(count).toBe(`Показано 130 из 130 · ${saved} полностью`);
});

test("an address gives only filters that can be used", () => {
  const q = "я".repeat(200);
  // The first date is cut to ten characters and becomes valid; the second has ten but isn't in ISO
  // form, so it is dropped.
  const params = new URLSearchParams({ city: " KEDROVSK ", from: "2026-07-05T10:00", to: "05.07.2026", q });
  const filters = filtersFrom(params);
  expect(filters).toEqual({ ...NO_FILTERS, city: "kedrovsk", from: "2026-07-05", q: "я".repeat(120) });
  expect(fragmentOf({ ...NO_FILTERS, q: "  " })).toBe("#history");
  expect(chipsOf({ ...NO_FILTERS, to: "2026-07-05", user: "@olga" }, []).map(({ label }) => label)).toEqual([
    "olga",
    "начала — 05.07.2026",
  ]);
  expect(rangeOf({ ...NO_FILTERS, ...periodOf("month", "2026-07-16") }, "2026-07-16")).toBe("month");
  // Yesterday's "today" matches none of the ranges counted from the 16th.
  expect(rangeOf({ ...NO_FILTERS, ...periodOf("today", "2026-07-15") }, "2026-07-16")).toBeUndefined();
  const link = centreLink(
    { ...NO_FILTERS, entityGroup: "expense" },
    "https://crm.test/?tab=1&integritySort=city#history",
  );
  // The old `integritySort` is gone, the foreign `tab` stays, and the entity group has no
  // counterpart in the link.
  expect(link).toBe("/?tab=1#integrity");
});
