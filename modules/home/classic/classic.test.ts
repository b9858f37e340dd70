/*
 * Runs the classic Home in a real browser page against an in-process server and checks what each
 * role sees, what it requests and how the screen recovers from refused reads. Each test starts
 * through openClassic, which stores the classic presentation before opening Home. Faults, held
 * replies and changed plans are set on the server, and a refresh or reload then makes the screen
 * read again. A test that needs the state to survive a second mount passes the same server on.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { cityByCode } from "../../../server/ground/rights";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { mountScreen } from "../../../tests/support/mount-screen";
import { DASHBOARD_READ, find, findAll, MY_DAY_READ, textOf } from "../home.fixture";

const LIVE_READ = { path: "/api/live-board" };

/**
 * Asks the browser whether the element is rendered, so one inside a hidden container counts as not
 * shown even without a hidden attribute of its own.
 */
const isShown = (selector: string) => find(selector).checkVisibility();
/**
 * Reads the tiles in document order and cuts the prefix, so "kpi.total" becomes "total" and the
 * result can be compared as a plain sequence.
 */
const kpiKeys = () => findAll("#tnKpi > *").map((tile) => tile.dataset.hblock?.slice("kpi.".length));

async function openClassic(login: string, server?: InProcessServer) {
  const mounted = await mountScreen("home", login, { server });
  // Has to come before open, so that the opening finds the presentation already chosen.
  localStorage.setItem("tk:presentation:home", "classic");
  await mounted.open("home");
  return mounted;
}

beforeEach(() => page.viewport(1440, 1000));

it("a city's manager gets My Day and the blocks, and asks for nothing that would be refused", async () => {
  const { server, reload } = await openClassic("manager");
  expect(textOf("#myDayTitle")).toMatch(/^Добр.+, Ольга$/);
  expect(textOf("#myDayChecklist")).toContain("Ничего не забыть");
  expect(["#homeTotals", "#tnBoard", "#homeInsightsCard", "#homeHrCard"].map(isShown)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  // The server's request log must hold no call to these three paths: hiding the blocks is not
  // enough if the manager's page still asks for their data.
  expect(server.switches.requests({ path: /live-board|insights|hr\/reminders/ })).toEqual([]);

  // While My Day cannot be read, the totals take its place; once the fault is lifted, a reload
  // brings the greeting back.
  const fault = server.switches.refuse(MY_DAY_READ, 500);
  await userEvent.click(find("#refreshHomeButton"));
  await expect.poll(() => ["#myDayHero", "#homeTotals"].map(isShown)).toEqual([false, true]);
  fault.off();
  await reload();
  expect(isShown("#myDayHero")).toBe(true);
});

it.each([
  ["regional", ["#myDaySnapshot", "#homeTotals"]],
  ["owner", ["[data-hblock='kpi.plan']"]],
])("%s is told why the takings and the plan don't make up the percentage", async (login, parts) => {
  // The server is made here so that the test can change its data between two reads of the same
  // screen.
  const server = startInProcess();
  const unplanned = "без плана 1 город";
  await openClassic(login, server);
  // Waiting for the word about the plan first proves that the part is filled; otherwise the
  // absence checked next would also hold for an empty block.
  for (const part of parts) await expect.poll(() => textOf(part)).toMatch(/план/i);
  for (const part of parts) expect(textOf(part)).not.toContain(unplanned);
  dayOf(cityByCode(server.world, "primorsk"), TEST_DATE).plan = 0;
  await userEvent.click(find("#refreshHomeButton"));
  for (const part of parts) await expect.poll(() => textOf(part)).toContain(unplanned);
});

it("what failed on opening comes with the next live refresh", async () => {
  // This first mount supplies the server and leaves the classic choice in storage. The second
  // mount below then opens with both reads already refused.
  const { server } = await openClassic("manager");
  const faults = [DASHBOARD_READ, MY_DAY_READ].map((read) => server.switches.refuse(read, 500));
  const { reload } = await mountScreen("home", "manager", { server });
  const parts = ["#myDayHero", "#homeTotals"];
  expect(parts.map(isShown)).toEqual([false, false]);
  for (const fault of faults) fault.off();
  await reload();
  expect(parts.map(isShown)).toEqual([true, true]);
});

it("the observer gets everything, each city in its own currency; a failed card goes without a word", async () => {
  const { server, toasts } = await openClassic("observer");
  await expect.poll(() => ["#tnBoard", "#homeInsightsCard", "#homeHrCard"].map(isShown)).toEqual([true, true, true]);
  expect(textOf(".home-hr-item.bad")).toContain("срок истёк");
  await userEvent.click(find("[data-tn-city=aksai]"));
  await userEvent.click(find("[data-tn-an-toggle]"));
  for (const part of ["[data-tn-city=aksai]", "#tnDetail", "[data-city-go=aksai]"])
    expect(textOf(part)).toMatch(/^[^₽]+₸[^₽]*$/);
  // Both currencies must stand in the totals, roubles before tenge, followed by the note that they
  // are shown apart.
  expect(textOf("#homeTotals")).toMatch(/₽.*₸.*валюты показаны раздельно/);

  server.switches.refuse({ path: "/api/insights" }, 500);
  await userEvent.click(find("#refreshHomeButton"));
  await expect.poll(() => ["#homeInsightsCard", "#homeHrCard"].map(isShown)).toEqual([false, true]);
  expect(toasts).toEqual([]);
});

it("the owner hides a tile, drags another and widens the panel, and a reload keeps all three", async () => {
  const { server } = await openClassic("owner");
  expect([textOf("#homeDateTitle"), isShown("#myDayCockpit"), isShown("#homeTotals")]).toEqual([
    "Tarkel Live",
    true,
    false,
  ]);
  await userEvent.click(find("#homeBlocksBtn"));
  await userEvent.click(find("[data-hblock-key='kpi.plan']"));
  const exits = find("[data-hblock='kpi.exits']");
  // The drop point is 4 pixels from the right edge of the exits tile, so the dragged total lands
  // after it, not before.
  await userEvent.dragAndDrop(find("[data-hblock='kpi.total']"), exits, {
    targetPosition: { x: exits.offsetWidth - 4, y: 20 },
  });
  find("#tnSplit").focus();
  // Presses the arrow twenty times on the focused divider; the width this gives is measured after
  // the next mount.
  await userEvent.keyboard("{ArrowLeft>20/}");

  await openClassic("owner", server);
  expect([kpiKeys(), find("#tnDetail").offsetWidth]).toEqual([["percent", "exits", "total", "avg", "per"], 560]);
  await userEvent.click(find("#homeBlocksBtn"));
  await userEvent.click(find("[data-hblock-key='kpi.plan']"));
  // The plan tile returns in second place, behind percent, while the dragged total keeps its new
  // place after exits.
  expect(kpiKeys()).toEqual(["percent", "plan", "exits", "total", "avg", "per"]);
  await userEvent.click(find("[data-hblocks-reset]"));
  expect(kpiKeys()).toEqual(["total", "plan", "percent", "exits", "avg", "per"]);
  find("[data-hblock='kpi.total']").focus();
  await userEvent.keyboard("{ArrowRight}{ArrowRight}");
  expect(kpiKeys()).toEqual(["plan", "percent", "total", "exits", "avg", "per"]);
  await userEvent.click(find("#tnHealth"));
  // A click elsewhere on the page closes the block settings, and with them the tiles stop being
  // draggable.
  expect([isShown("#homeBlocksPop"), findAll("#tnBoard [draggable=true]")]).toEqual([false, []]);
});

it("the live board follows a check, keeps the chosen city, and outlasts a failed read", async () => {
  const { server, reload } = await openClassic("owner");
  await userEvent.click(find("[data-tn-city=severogorsk]"));
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 77_700 });
  await reload();
  expect(textOf(".tn-feed > li")).toContain("Анна Ветрова 77 700 ₽");

  // A failed refresh makes reload return false but leaves the five cities already drawn. A fresh
  // mount has nothing to keep, so it shows the error text instead.
  server.switches.refuse(LIVE_READ, 503);
  expect([await reload(), findAll(".tn-city").length]).toEqual([false, 5]);
  await openClassic("owner", server);
  expect(textOf(".tn-empty")).toBe("Сервер временно недоступен");
});

it("an unclosed day's row opens that city's workday on that day", async () => {
  const { host } = await openClassic("regional");
  const row = find("[data-myday-date]");
  const { mydayCity, mydayDate } = row.dataset;
  row.click();
  // Route, city and date are polled together, since the click's navigation finishes later and all
  // three must agree.
  await expect
    .poll(() => [host.state.route, host.city.code(), host.state.date])
    .toEqual(["today", mydayCity, mydayDate]);
});

it("«Выход» adds its row to the day that has loaded, however long that takes", async () => {
  const { host, server } = await openClassic("manager");
  // Holding the reply keeps the day loading after the click. Waiting for the hit proves that the
  // request has arrived before it is released.
  const held = server.switches.holdReply({ method: "GET", path: "/api/work-day" });
  find("[data-myday-act=exit]").click();
  await held.hit;
  held.off();
  await expect.poll(() => [host.state.route, host.state.rows.length]).toEqual(["today", 10]);
});
