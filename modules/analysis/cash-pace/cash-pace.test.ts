/*
 * Checks the cash pace tab of the analysis screen: its figures, the trial target, its behaviour on
 * failure and the sorting of cities. All but the last test mount the tab against an in-process
 * server and compare the page with the replies or with the requests made. The sorting test needs
 * no screen: it passes plain rows through the normaliser and then through `sortPace`.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CashPaceReply } from "../../../contracts/cash-pace";
import { normalizeHomeCashPace } from "../../../lib/screen/cash-pace/record";
import { opsSettingsOf } from "../../../server/home/ops-settings";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { lookIn } from "../../../tests/support/on-page";
import { type PaceSort, sortPace } from "./sort";

const { find } = lookIn("#analysisPage");

const PACE = "analysis?tab=cash-pace";
const PACE_READ = { path: "/api/dashboard/cash-pace" };
const SHEET_READ = { path: /^\/api\/analysis\?/ };

/**
 * A missing element gives "", so a test can also poll for something to appear or check that it is
 * gone.
 */
const textOf = (selector: string) => document.querySelector(`#analysisPage ${selector}`)?.textContent ?? "";
const numberIn = (text = "") => Number(text.replace("−", "-").replace(/[^\d-]/g, ""));
const chosenCity = () => document.querySelector<HTMLElement>("#analysisPage [aria-current=true]")?.dataset.key;
const figures = () => [...document.querySelectorAll("#analysisPage .strip strong")].map((each) => each.textContent);

beforeEach(() => page.viewport(1440, 900));

it("shows what Home reads, also after a city change elsewhere, and a tab beside it then reads its own month", async () => {
  const { server, open, selectCity } = await mountScreen(PACE, "owner");
  const { total, cities } = (await server.api("owner").get<CashPaceReply>(PACE_READ.path)).body;
  // The reply holds minor units and the page whole ones, hence the division by 100.
  expect([numberIn(figures()[0] ?? ""), numberIn(figures()[1] ?? "")]).toEqual([
    total.actualAllMinor / 100,
    (total.expectedMinor ?? 0) / 100,
  ]);
  // This tab must not load the month's sheet; it is read only once the days tab is opened further
  // down.
  expect(server.switches.requests(SHEET_READ)).toEqual([]);

  // A city other than the chosen one, so that the change made on the summary screen is visible
  // here.
  const other = cities.find(({ city }) => city !== chosenCity())?.city ?? "";
  await open("summary");
  await selectCity(other);
  await open(PACE);
  expect(chosenCity()).toBe(other);
  find("[data-tab=days]").click();
  await expect.poll(() => textOf("#analysisJournal .ledger-total")).not.toBe("");
  expect(server.switches.requests(SHEET_READ)[0]?.query).toContain(other);
});

it("a typed target is tried out and never saved, and ends with the visit", async () => {
  const server = startInProcess();
  // 30,000,000 minor units, which the field shows as 300 000.
  opsSettingsOf(server.world).cashPaceTargetMinor = 30_000_000;
  const { open } = await mountScreen(PACE, "owner", { server });
  const target = () => numberIn(document.querySelector<HTMLInputElement>("[data-cash-pace-target]")?.value);
  expect(target()).toBe(300_000);
  await userEvent.fill(find("[data-cash-pace-target]"), "400 000");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => textOf(".notice-row")).toContain("Общая цель сети не меняется");
  // The last request counts: the typed 400 000 goes out as 40000000 minor units.
  expect(server.switches.requests(PACE_READ).at(-1)?.query).toContain("targetMinor=40000000");

  // Emptying the field ends the trial and brings back the network's own target.
  await userEvent.clear(find("[data-cash-pace-target]"));
  await userEvent.tab();
  await expect.poll(target).toBe(300_000);
  // A second trial is left running, so that leaving the screen is what ends it.
  await userEvent.fill(find("[data-cash-pace-target]"), "500000");
  await expect.poll(() => textOf(".notice-row")).toContain("500");
  await open("home");
  await open(PACE);
  expect([target(), textOf(".notice-row"), server.switches.requests({ path: "/api/ops-settings" })]).toEqual([
    300_000,
    "",
    [],
  ]);
});

// After a failed reload the five figures stay, as they still belong to the chosen mode. Switching
// to `all` asks for another history, so the old figures must go.
it("a failed read keeps the figures of its own history only, and «Повторить» mends it", async () => {
  const { server, reload } = await mountScreen(PACE, "manager");
  const refusal = server.switches.refuse(PACE_READ, 500);
  expect(await reload()).toBe(false);
  expect(figures().length).toBe(5);
  find("[data-cash-pace-mode=all]").click();
  await expect.poll(() => textOf(".is-error")).toContain("Темп кассы не загрузился");
  expect(figures()).toEqual([]);
  refusal.off();
  find("[data-error-retry]").click();
  await expect.poll(() => figures().length).toBe(5);
});

// Two rows tie on purpose: А (60 against 50) and В (90 against 80) are both 10 ahead, so under
// `delta` the name decides. Г has neither figure and goes last. Under `required` only Г has a
// value, so it leads and the others follow by name.
it.each<[PaceSort, string[]]>([
  ["actual", ["Б", "В", "А", "Г"]],
  ["delta", ["А", "В", "Б", "Г"]],
  ["required", ["Г", "А", "Б", "В"]],
])("sorted by %s, equal cities go by name and those without a value last", (sort, titles) => {
  const rows = [
    { title: "Г", targetRequiredPerHour: 5 },
    { title: "В", actual: 90, expected: 80 },
    { title: "Б", actual: 100, expected: 200 },
    { title: "А", actual: 60, expected: 50 },
  ];
  // The rows go through the real normaliser, so the missing figures reach the sort in the form the
  // screen gives them.
  const { cities } = normalizeHomeCashPace({ cities: rows }, { mode: "weekday", period: "60", target: "" });
  expect(sortPace(cities, sort).map(({ title }) => title)).toEqual(titles);
});
