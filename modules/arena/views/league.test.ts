import { expect, test } from "vitest";
import type { DuelArchiveReply } from "../../../contracts/arena-league";
import { GLEB, MARYA, openArena } from "../../../server/arena/arena.fixture";
import { answer, cardOf, enter, has, mountArena, PATIENTLY, press, textOf } from "../arena.fixture";

const LEAGUE_ROW = `.duel-league-table [data-key="${MARYA}"]`;
const TOWER_ROW = `[data-key="tower"] [data-key="${MARYA}"]`;
const shows = (selector: string) => expect.poll(() => textOf(selector), PATIENTLY);
/**
 * Spaces that group the thousands are removed and the typographic minus becomes a hyphen, or
 * parseInt would stop too early: "−1 500 ₽" is read as -1500. In a cell such as "3–1" it stops at
 * the dash and gives the wins, 3.
 */
const numberIn = (selector: string) => Number.parseInt(textOf(selector).replace(/\s/g, "").replace("−", "-"), 10);
const historyRows = () => [...document.querySelectorAll("[data-arena-history-row]")].map((row) => row.textContent);

/** Wins and balance in the league, then in the tower. */
function standing(): number[] {
  // Wins stand at even places and balances at odd ones; the first test relies on this order to
  // know what to add to each figure.
  const cells = [
    `${LEAGUE_ROW} > :nth-child(5)`,
    `${LEAGUE_ROW} > :nth-child(6)`,
    `${TOWER_ROW} strong`,
    `${TOWER_ROW} .note .amount`,
  ];
  return cells.map(numberIn);
}

test("the card, the history, the league and the tower count the same win, whatever is sold later", async () => {
  const far = openArena();
  const id = await far.pair(MARYA, GLEB);
  const { reload } = await mountArena("manager", far);
  await press('[data-duels-section="league"]');
  // The league and the tower come in separate replies, so both rows must be there before the
  // figures are read.
  await expect.poll(() => has(LEAGUE_ROW) && has(TOWER_ROW), PATIENTLY).toBe(true);
  // One win and 500 roubles are expected on top, in both tables: [2, 1000, 2, 1000] becomes [3,
  // 1500, 3, 1500].
  const expected = standing().map((figure, index) => figure + (index % 2 ? 500 : 1));

  await press('[data-duels-section="arena"]');
  await press(`${cardOf(id)} [data-duel-action="finish"]`);
  await answer("Завершить");
  await shows(`${cardOf(id)} .match-verdict`).toBe("Финал зафиксирован · перевод 500 ₽");
  const final = textOf(cardOf(id));
  // Added after the final and followed by a reload: the text of the card must stay exactly as it
  // was.
  far.check("Глеб Орлов", 9000);
  await reload();
  expect(textOf(cardOf(id))).toBe(final);

  await press('[data-duels-section="league"]');
  await expect.poll(standing, PATIENTLY).toEqual(expected);
  await press('[data-duels-section="history"]');
  await shows(`[data-arena-history-row][data-key="${id}"]`).toMatch(/Победитель: Марья Ёлкина.*\+500 ₽/);
});

test("the history keeps each final's currency, and a shorter search brings rows back", async () => {
  await mountArena();
  await press('[data-duels-section="history"]');
  await expect.poll(() => historyRows().length, PATIENTLY).toBeGreaterThan(10);
  const all = historyRows();
  const inTenge = all.filter((row) => row?.includes("Аксай"));
  // Among the rows of this city only the cancelled ones lack the sign, and no row of another city
  // has it.
  expect(all.filter((row) => row?.includes("₸"))).toEqual(inTenge.filter((row) => !row?.includes("Отменена")));
  // The leading space and the small letter are deliberate: neither may keep the search from
  // finding the rows.
  await enter("[data-duels-history-search]", " аксай");
  await expect.poll(historyRows).toEqual(inTenge);
  await enter("[data-duels-history-search]", "");
  await press('[data-duels-history-filter="cancelled"]');
  await expect.poll(historyRows).toEqual(all.filter((row) => row?.includes("Отменена")));
});

test("a history that the server has cut says so, also to a search that finds nothing", async () => {
  const far = openArena();
  const path = "/api/work-day/duels/archive";
  const { body } = await far.server.api("manager").get<DuelArchiveReply>(`${path}?scope=network&limit=300`);
  // One real entry is copied 300 times to fill the limit asked for. Each copy gets its own id, as
  // rows are keyed by it.
  const items = Array.from({ length: 300 }, (_, place) => ({ ...body.items[0], id: `final-${place}` }));
  far.server.switches.refuse({ path }, 200, { ...body, items });
  await mountArena("manager", far);
  await press('[data-duels-section="history"]');
  await expect.poll(() => historyRows().length, PATIENTLY).toBe(200);
  await enter("[data-duels-history-search]", "такого не было");
  // With no match there is nothing for the screen's own limit of 200 to cut, so here the note can
  // come only from the size of the server's reply.
  await shows("[data-duels-history-scope]").toMatch(/Записей по фильтру нет.*Более ранние записи здесь не показаны/);
});

test("an archive that could not be read does not pass for a season without finals", async () => {
  const { switches } = await mountArena();
  switches.refuse({ path: /duels\/archive/ }, 500);
  await press('[data-duels-section="league"]');
  await shows(".duel-management").toContain("Сезонная история недоступна");
  // Only the part that failed is missing; the league's table still stands.
  expect([has(".duel-league-table"), has('[data-key="archive"]')]).toEqual([true, false]);
});

test("a server without the tower's newer address is asked at the older one", async () => {
  const { switches } = await mountArena();
  switches.refuse({ path: "/api/work-day/duels/tower" }, 404);
  await press('[data-duels-section="league"]');
  const older = { path: "/api/work-day/duels/tower/all-time" };
  // The older address must get the same scope and city, and be asked just once.
  await expect
    .poll(() => switches.requests(older).map(({ query }) => query), PATIENTLY)
    .toEqual(["?scope=city&city=severogorsk"]);
});
