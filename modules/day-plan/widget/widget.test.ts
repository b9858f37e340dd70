/*
 * Runs the widgets against an in-process server and judges them by the text on the page and by the
 * number of plan reads. A test mounts a widget, changes the plan through another account or makes
 * the server hold or refuse a reply, and then looks at what is painted. Holds and refusals have to
 * be in place before the call they should affect. Calls that return a promise are awaited, while
 * the effect of a click is polled for or awaited through a later mount that joins the same read.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { PLAN_PATH, planAt } from "../../../server/day-plan/plan.fixture";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { planOptions } from "../options";

/**
 * The login is part of the match, so requests made by the colleague's account do not add to the
 * count.
 */
const READ = { method: "GET", path: PLAN_PATH, login: "manager" };
const TODAY = { city: "severogorsk", cityTitle: "Северогорск", date: TEST_DATE };

/**
 * Folds every run of white space into one plain space. That covers the markup's line breaks and
 * the non-breaking spaces a formatted sum may hold, so "52 000 ₽" can be typed plainly in a
 * pattern.
 */
const textOf = (element: Element | null) => element?.textContent?.replace(/\s+/g, " ") ?? "";
/**
 * The mark completes an attribute selector: widget-date="tomorrow" becomes
 * [data-dp-widget-date="tomorrow"]. A button that is absent or disabled is passed over silently,
 * so the expectation after it has to notice.
 */
const press = (element: Element, mark: string) => element.querySelector<HTMLElement>(`[data-dp-${mark}]`)?.click();
/**
 * 31 seconds is just past the 30 for which an answer holds.
 */
const halfAMinuteLater = () => vi.setSystemTime(Date.now() + 31_000);

function newPlace(): HTMLElement {
  const place = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => place.remove());
  return place;
}

async function mountWidgets(login = "manager") {
  const { server } = await mountScreen("day-plan.widget", login);
  const colleague = planAt({ login: "regional" }, server);
  return { server, colleague, place: newPlace(), reads: () => server.switches.requests(READ).length };
}

test("widgets share one read, which holds for 30 seconds; the tab and the roster outlive a repeated mount", async () => {
  const { place, reads, colleague } = await mountWidgets();
  // Both mounts start before either answer is in, so the second has to join the first one's read.
  await Promise.all([place, newPlace()].map((each) => globals.mountDayPlanKpi(each, TODAY)));
  expect(textOf(place)).toMatch(/План на сегодня.*16 июля.*52 000 ₽.*Одобрен регионалом.*Сотрудников в плане: 9/);
  await colleague.setTarget(5_000_000, 500_000, 1);
  await globals.refreshDayPlanKpis({});
  // Still one: the refresh is not forced and the first answer is less than 30 seconds old, so the
  // colleague's change is not seen yet.
  expect(reads()).toBe(1);
  halfAMinuteLater();
  await globals.refreshDayPlanKpis({});
  expect(textOf(place)).toMatch(/55 000 ₽.*Нужно одобрить заново/);

  press(place, 'widget-date="tomorrow"');
  press(place, "widget-toggle");
  // The same scope keeps the chosen tab and the open roster. Awaiting this mount also waits for
  // the read that the tab click began.
  await globals.mountDayPlanKpi(place, TODAY);
  expect(textOf(place)).toMatch(/План на завтра.*17 июля.*Лев КарповОжидается · Первый день 14:00–19:00/);
  // Another date is another scope, so the card starts anew: today's tab, and a closed roster whose
  // text ends in "Состав".
  await globals.mountDayPlanKpi(place, { ...TODAY, date: "2026-07-10" });
  expect(textOf(place)).toMatch(/План на сегодня.*Состав $/);
});

test("what the editor had acknowledged is not overwritten by a read from before it", async () => {
  const { place, server, colleague } = await mountWidgets();
  const early = server.switches.holdReply(READ);
  const mounting = globals.mountDayPlanKpi(place, TODAY);
  // The order is the point of the test: the read reaches the server, the editor's newer plan is
  // stored, and then the old reply is let go. It must find that it no longer stands for the scope.
  await early.hit;
  globals.showDayPlanInWidgets(planOptions(TODAY), (await colleague.setTarget(6_000_000)).body);
  early.off();
  await mounting;
  expect(textOf(place)).toContain("60 000 ₽");
});

test("a failed read keeps the plan without its approval, and a denial keeps nothing", async () => {
  const { place, server, reads } = await mountWidgets();
  await globals.mountDayPlanKpi(place, TODAY);
  const failure = server.switches.refuse(READ, 500);
  await globals.mountDayPlanKpi(place, { ...TODAY, force: true });
  // A failure holds for 30 seconds as well, so this unforced mount adds no read and the count
  // stays at 2.
  await globals.mountDayPlanKpi(place, TODAY);
  expect(textOf(place)).toMatch(/52 000 ₽.*Статус требует сверки.*Не обновлён/);
  expect(reads()).toBe(2);

  failure.off();
  // Losing the city is a denial, unlike the 500 before it, so the retry must remove the plan that
  // the failure had left on view.
  server.switches.takeCity("manager", "severogorsk");
  press(place, "widget-retry");
  await expect.poll(() => textOf(place)).toContain("Нет доступа к этому городу");
  expect(textOf(place)).not.toContain("₽");
});

test("the board and the button show each city in its own money, and open the editor on their surface", async () => {
  const { place, server } = await mountWidgets("regional2");
  const button = newPlace();
  const open = vi.spyOn(globals, "openDayPlan").mockResolvedValue(true);
  await globals.mountDayPlans(place, { surface: "regional" });
  await globals.mountDayPlanKpi(button, { city: "aksai", date: TEST_DATE, surface: "regional", workdayClosed: true });
  expect(textOf(button)).toMatch(/План на завтра 252 000 (₸|KZT) 5 в плане/);
  press(place, 'city="aksai"');
  press(button, "open");
  // The row opens on the date of its plan, the button on the following day, because its workday is
  // closed.
  expect(open.mock.calls).toMatchObject([
    [{ city: "aksai", date: TEST_DATE, surface: "regional" }],
    [{ city: "aksai", date: "2026-07-17", surface: "regional" }],
  ]);

  server.switches.refuse({ path: `${PLAN_PATH}s` }, 500);
  await globals.refreshDayPlan({ force: true });
  // The three rows outlive the failed read, and the single status line is the error above them.
  expect([place.querySelectorAll("li").length, place.querySelectorAll("[role=status]").length]).toEqual([3, 1]);
});

test("the workday's target stays in sight while its plan is read", async () => {
  const server = startInProcess();
  // Held before the screen mounts, so the sum expected next can only be the one the workday
  // brought along.
  const reading = server.switches.hold(READ);
  await mountScreen("today", "manager", { server });
  await expect.poll(() => textOf(document.querySelector(".dp-widget"))).toMatch(/52 000 ₽ Загружаю план…/);
  reading.off();
  await expect.poll(() => textOf(document.querySelector(".dp-widget"))).toMatch(/52 000 ₽.*Сотрудников в плане: 9/);
});

test("on the workday a colleague's target reaches the card, the widget and the percentage at once; keys cost no read", async () => {
  const { server, reload } = await mountScreen("today", "manager");
  const card = document.getElementById("dayPlanCard");
  await expect.poll(() => textOf(card?.querySelector(".dp-widget") ?? null)).toContain("52 000 ₽");
  expect(document.getElementById("planInput")?.checkVisibility()).toBe(false);
  // The bar is today's.
  for (const date of ["tomorrow", "today"]) {
    press(card ?? document.body, `widget-date="${date}"`);
    const showsBar = () => document.getElementById("dayPlanBar")?.checkVisibility();
    await expect.poll(showsBar).toBe(date === "today");
  }
  // Watched from here on, after the first mounts, so that just the repaint is judged.
  const mount = vi.spyOn(globals, "mountDayPlanKpi");
  globals.repaintWorkday();
  expect(mount).not.toHaveBeenCalled();

  await planAt({ login: "admin" }, server).setTarget(5_000_000, 500_000, 1);
  await reload();
  await expect.poll(() => textOf(card?.querySelector(".dp-widget") ?? null)).toContain("55 000 ₽");
  expect(textOf(document.querySelector(".hero-line"))).toContain("76%");
});
