/*
 * Tests the choice of the weakest city on made-up rows, and then the tabs of cities and region on
 * a mounted screen with a test server. The expected sums are mostly asked from that same server
 * through its API, so they follow its data instead of being written down here. The screen tests
 * click, wait with expect.poll until the page has caught up, and compare figures read back from
 * the text. Failures are brought about by switching the server to refuse the league's address.
 */
import { beforeEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import type { CityLeague, LeagueCity, RegionAnalysis } from "../../../contracts/analysis";
import { sumOf } from "../../../lib/domain/money";
import { mountScreen } from "../../../tests/support/mount-screen";
import { lookIn } from "../../../tests/support/on-page";
import { standingsOf } from "./standing";

const { find, textOf } = lookIn("#analysisPage");

/**
 * Matches the league's address whatever its query, so a refusal holds for every month.
 */
const LEAGUE_READ = { path: /^\/api\/analysis\/cities/ };

/**
 * Drops spaces and the currency sign and turns the typographic minus into a plain one: "−1 234 ₽"
 * becomes -1234. A decimal separator would be dropped too, so it suits whole amounts only.
 */
const numberIn = (text = "") => Number(text.replace("−", "-").replace(/[^\d-]/g, ""));
const takingsOf = (city: string) => textOf(`.board-row[data-key=${city}] .amount`);
const networkSum = () => numberIn(textOf(".strip .figure-hero"));

beforeEach(() => page.viewport(1440, 900));

/**
 * A row that can take part in the comparison as it stands: 100 hours, all 10 exits timed, 500 per
 * hour. hours and timed are shortcuts into timeCoverage; whatever else is given replaces the field
 * of that name.
 */
function city(name: string, over: Partial<LeagueCity> & { hours?: number; timed?: number }): LeagueCity {
  const { hours = 100, timed = 10, ...fields } = over;
  const coverage = { total: 10, eligible: timed, eligibleHours: hours, eligibleRevenue: 0, excludedRevenue: 0 };
  return {
    city: name,
    title: name,
    currencyCode: "RUB",
    exits: 10,
    revenue: 1000,
    daysActive: 5,
    people: 3,
    points: 2,
    revPerHour: 500,
    revPerExit: 100,
    currentSame: 0,
    prevSame: 0,
    trendPct: null,
    bestWeekday: null,
    worstWeekday: null,
    daily: [],
    timeCoverage: { ...coverage, open: 0, missing: 0, invalid: 0, excluded: 0, rate: 500 },
    checkConsistency: { orphanCount: 0, orphanTotal: 0, checksQueries: [] },
    ...fields,
  };
}

it.each([
  ["the lowest takings per hour, the earlier of equals", [{}, { revPerHour: 400 }, { revPerHour: 400 }], "1"],
  ["nobody, where only one can be compared", [{}, { revPerHour: 400, hours: 39 }], undefined],
  ["nobody whose time is mostly unknown", [{}, { revPerHour: 300 }, { revPerHour: 100, timed: 7 }], "1"],
  ["nobody of another currency", [{}, { revPerHour: 400 }, { revPerHour: 1, currencyCode: "KZT" }], "1"],
])("the weak link is %s", (_, cities, expected) => {
  // The index serves as the city's code, so an expected "1" means the second row. The first
  // standing is the one in the currency passed, here rubles.
  const [network] = standingsOf(
    cities.map((over, index) => city(String(index), over)),
    "RUB",
  );
  // In the cases above, 39 hours are too few to be compared, and so are 7 timed exits of 10. The
  // second leaves one comparable city, so nobody is named; the third skips the 100 per hour and
  // names the city with 300.
  expect(network.weakest?.city).toBe(expected);
});

it("tenge stand in tenge, outside the network's sum, and a row opens its city's days", async () => {
  const { server, host } = await mountScreen("analysis?tab=cities", "owner");
  const { cities } = (await server.api("owner").get<CityLeague>("/api/analysis/cities?month=2026-07")).body;
  // Sums the server's own rows for one currency, to be compared with the large figure on the
  // screen.
  const sumIn = (currency: string) =>
    sumOf(
      cities.filter(({ currencyCode }) => currencyCode === currency),
      ({ revenue }) => revenue,
    );
  expect(takingsOf("aksai")).toContain("₸");
  expect(networkSum()).toBe(sumIn("RUB"));

  // Choosing a tenge city makes tenge the network's currency, so the same tile must now show the
  // tenge sum and the ruble cities move outside it.
  await host.city.select("aksai");
  await expect.poll(networkSum).toBe(sumIn("KZT"));
  // Kept as text before the click, because the click leaves this tab and the row goes with it.
  const shown = takingsOf("primorsk");
  expect(shown).toContain("₽");
  find("[data-open-city=primorsk]").click();
  await expect.poll(() => numberIn(textOf(".hero-cards .figure-hero"))).toBe(numberIn(shown));
  // The click has to do both: choose the row's city and open its days.
  expect([host.city.code(), textOf("[role=tab][aria-selected=true]")]).toEqual(["primorsk", "Дни"]);
});

it("checks without an exit open from their city's row, marked and before the others", async () => {
  await mountScreen("analysis?tab=cities", "owner");
  find("[data-analysis-checks]").click();
  await expect.poll(() => document.querySelectorAll("#analysisChecksBody li").length).toBeGreaterThan(0);
  expect(document.querySelector("#analysisChecksTitle")?.textContent).toContain("primorsk");
  const marked = [...document.querySelectorAll("#analysisChecksBody li")].map(
    (row) => row.querySelector(".chip") !== null,
  );
  // Without this, a list with no marked check at all would pass the order check below.
  expect(marked.filter(Boolean).length).toBeGreaterThan(0);
  // Sorting puts true before false and changes nothing in a list that is already so ordered, so
  // equality means the marked rows come first.
  expect(marked).toEqual(marked.toSorted((one, other) => Number(other) - Number(one)));
});

it("a live reload renews the league, and a failure keeps what is shown", async () => {
  const { server, reload } = await mountScreen("analysis?tab=cities", "owner");
  const before = networkSum();
  const refused = server.switches.refuse(LEAGUE_READ, 500);
  // The reload reports the failure as false, and the figure on the screen must stay what it was.
  expect(await reload()).toBe(false);
  expect(networkSum()).toBe(before);
  // The refusal lasts until it is switched off, and the next reload would fail as well.
  refused.off();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  expect(await reload()).toBe(true);
  // The delivered check is 500, so the sum must grow by exactly that.
  expect(networkSum()).toBe(before + 500);
});

it("another month that fails leaves no figure of the last one", async () => {
  const { server } = await mountScreen("analysis?tab=cities", "owner");
  server.switches.refuse(LEAGUE_READ, 500);
  find('[data-month="2026-06"]').click();
  // Waiting for the failure text first matters: checked too early, the rows of the earlier month
  // could still be on the page.
  await expect.poll(() => textOf("#analysisTabs")).toContain("Не удалось загрузить данные");
  expect(document.querySelector("#analysisPage .board-row")).toBeNull();
});

it("the region keeps its currencies apart, and who has no region is not offered it", async () => {
  const { server } = await mountScreen("analysis?tab=regional", "regional2");
  const path = "/api/reg-summary?month=2026-07&date=2026-07-01&detail=analysis";
  const { regional } = (await server.api("regional2").get<RegionAnalysis>(path)).body;
  const shown = [...document.querySelectorAll("#analysisPage .strip .figure-hero")].map((each) => each.textContent);
  // Compares order as well as amounts: one figure for each currency bucket, as the server lists
  // them.
  expect(shown.map((text) => numberIn(text ?? ""))).toEqual(regional.currencyBuckets.map(({ oborot }) => oborot));
  expect(shown.at(-1)).toContain("₸");

  // The same server is passed on, so only the person differs between the two halves of the test.
  await mountScreen("analysis?tab=regional", "manager", { server });
  const tabs = [...document.querySelectorAll("#analysisPage [role=tab]")].map((tab) => tab.textContent?.trim());
  // The address asks for the regional tab, but it is not among this person's tabs, and the screen
  // falls back to the days.
  expect(tabs).toEqual(["Дни", "Точки", "Инсайты", "Темп кассы", "Найм"]);
  expect(textOf("[role=tab][aria-selected=true]")).toBe("Дни");
});
