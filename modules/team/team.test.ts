/*
 * Checks the team screen as its users meet it: mountScreen opens it for a login, the server's
 * switches and API change what lies behind it, and reload lets the screen catch up. Expectations
 * then read the page's text, attributes and buttons, or ask the server what it has stored. Polls
 * stand where a result may arrive after a request; plain expectations follow steps whose effect is
 * already on the page. The formatters are tested on their own, without a screen.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { shortTenure, tmbFmtK } from "./format";
import { agreeTo, at, cardsNamed, click, textOf, type } from "./team.fixture";

const ROSTER = { method: "GET", path: "/api/employees" };

const names = () => [...document.querySelectorAll("#tmbList h3")].map(({ textContent }) => textContent);
const chip = () => textOf('[data-emp-id="101"] .team-autumn');

test("sums and tenures are written short", () => {
  // The edges matter here: 999 stays whole and 1000 gets a decimal, 99 950 rounds up to 100,0к yet
  // keeps its decimal, and from 100 000 the decimal goes. A negative sum is not shortened.
  expect([999, 1000, 1050, 99_949, 99_950, 100_000, -5000].map(tmbFmtK).join(" ")).toBe(
    "999 1,0к 1,1к 99,9к 100,0к 100к -5000",
  );
  // Days give way to months at 45 and months to years at 365. 380 days are a year and 15 days,
  // which already counts as one month, while 725 days read as two years and not as one year and
  // twelve months.
  expect([44, 45, 364, 365, 380, 725].map(shortTenure)).toEqual([
    "44 дня",
    "2 мес",
    "12 мес",
    "1 г",
    "1 г 1 мес",
    "2 г",
  ]);
});

test("a quiet reload keeps the page, its cards and an open menu; a filter starts at the first page", async () => {
  const { server, reload } = await mountScreen("team", "manager");
  click("#tmbList [data-page-key=next]");
  // The node itself is kept, so that the comparison after the reload proves the card was updated
  // in place. A rebuilt card with the same text would fail it.
  const card = at("#tmbList .pass");
  click("#tmbList .tmb-more summary");
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  // The new name proves that the reload brought fresh data; without a change, a reload that did
  // nothing would pass as well.
  const [paused] = await cardsNamed(server, "Захар Филатов");
  await server.api("admin").post(ROSTER.path, { ...paused, full_name: "Захар Фомин" });
  await reload();
  expect(names()).toContain("Захар Фомин");
  expect(textOf("#tmbList .pager .note")).toContain("Страница 2 из 2");
  expect([at("#tmbList .pass") === card, card?.querySelector("details.tmb-more")?.hasAttribute("open")]).toEqual([
    true,
    true,
  ]);

  // The list still stands on page 2 here, so page 1 in the next expectation can come only from the
  // filter.
  click("#tmbFilters [data-tmb-filter=active]");
  expect(textOf("#tmbList .pager .note")).toContain("Страница 1 из 2");
  await userEvent.fill(at("#teamSearch") ?? document.body, "никто");
  await expect.poll(() => textOf("#tmbList")).toContain("По запросу «никто» совпадений нет.");
  click("[data-tmb-reset]");
  await userEvent.selectOptions(at("#tmbSort") ?? document.body, "new");
  // A bare count means that nothing narrows the list: the reset has cleared the search. With a
  // filter on, the same place reads "из 18".
  expect([textOf("#tmbCount"), names()[0]]).toEqual(["18 человек", "Софья Лунина"]);
  click("#tmbFilters [data-tmb-lvl]");
  expect(textOf("#tmbCount")).toContain("из 18");
  // The "all" filter must clear the chosen level too, or the count would keep its "из 18".
  click("#tmbFilters [data-tmb-filter=all]");
  expect(textOf("#tmbCount")).toBe("18 человек");
});

test("in a low window the tiles that are being chosen are in sight", async () => {
  await mountScreen("team", "manager");
  await page.getByRole("button", { name: "Плитки" }).click();
  expect(at("#tmbStrip")?.checkVisibility()).toBe(true);
});

test("takings that a broken server kept away come with the next refresh of the roster", async () => {
  const server = startInProcess();
  // The refusal has to be in force before the screen mounts, because its first read is the one
  // that must fail. That is why the server is started here and handed to mountScreen.
  const broken = server.switches.refuse({ method: "GET", path: "/api/analytics/leaderboard" }, 500);
  const { reload } = await mountScreen("team", "admin", { server });
  const hasTakings = () => textOf("#tmbList")?.includes("₽/час");
  // An empty list has no takings either, so the cards must be there before their absence means
  // anything.
  await expect.poll(() => names().length).toBeGreaterThan(0);
  expect(hasTakings()).toBe(false);
  broken.off();
  await reload();
  await expect.poll(hasTakings).toBe(true);
});

// The columns are the login, the actions of card 101 in page order joined by spaces, and whether
// this login sees figures. A reordered button fails the test just as a missing one does.
test.each([
  ["manager", "autumn docs edit delete portal assign", false],
  ["admin", "autumn analyze docs edit delete portal assign onboarding", true],
  ["observer", "autumn analyze docs portal", true],
])("%s is offered: %s", async (login, actions, seesFigures) => {
  await mountScreen("team", login);
  const buttons = document.querySelectorAll<HTMLElement>('[data-emp-id="101"] [data-team-action]');
  expect([...buttons].map(({ dataset }) => dataset.teamAction).join(" ")).toBe(actions);
  // The city's fourth takes no tasks.
  await expect.poll(() => at('[data-emp-id="104"] [data-team-action=assign]')).toBeNull();
  // Without the right to figures the element is not there at all, and textOf then gives undefined.
  // With it, a cold card shows a dash in place of a sum.
  await expect.poll(() => textOf(".is-cold .pass-metrics div:last-child")).toBe(seesFigures ? "₽/час—" : undefined);
});

test("a city that counts in tenge has no rouble sign", async () => {
  await mountScreen("team", "owner", { city: "aksai" });
  await expect.poll(() => textOf("#tmbList")).toContain("₸/час");
  click("[data-presentation=classic]");
  expect(textOf("#teamGrid")).toContain("₸/час");
  // A bonus that waits in another city stays in that city's money.
  at("#teamBonuses")?.remove();
  expect(textOf("#teamPage")).not.toContain("₽");
});

test("a failed reload keeps the roster and says so; a withdrawn right takes it away", async () => {
  const { server, reload } = await mountScreen("team", "admin");
  // One refusal is enough: the second reload goes through and must hide the message again.
  server.switches.refuse({ ...ROSTER, times: 1 }, 500);
  await reload();
  expect([names().length, textOf("#teamReadStatus")]).toEqual([
    12,
    "Не удалось обновить команду. Показан последний подтверждённый список.",
  ]);
  await reload();
  expect(at("#teamReadStatus")?.hidden).toBe(true);
  // Unlike the 500 above, which left twelve names standing, a 403 must empty the list.
  server.switches.refuse({ ...ROSTER, times: 1 }, 403);
  await reload();
  expect(names()).toEqual([]);
});

test("the cabinet's seasonal answer shows on the card, and a manager's goes over it only at the second press", async () => {
  const { server, reload } = await mountScreen("team", "manager");
  const answer = (body: object) => server.api("photographer").post("/api/my/autumn-status", body);
  await expect.poll(chip).toBe("Не определился");
  await answer({ status: "stay" });
  await reload();
  await expect.poll(chip).toBe("Остаётся");

  // The form is opened before the next answer arrives, so it is filled in on top of a state that
  // is no longer current. Swap these two steps and there would be no conflict to report.
  click('[data-emp-id="101"] .team-autumn');
  await answer({ status: "undecided" });
  type("#autumnStatusForm", { status: "leaving", lastWorkday: "2026-09-01" });
  click("#autumnStatusForm [type=submit]");
  await expect.poll(() => textOf("#autumnStatusForm [data-form-problem]")).toContain("График уже изменён");
  click("#autumnStatusForm [type=submit]");
  await expect.poll(chip).toBe("Уходит");
  const { body } = await server.api("photographer").get("/api/my/autumn-status");
  // Revision 3 matches the three accepted answers: stay, undecided and leaving. The refused first
  // press adds none.
  expect(body.item).toMatchObject({ status: "leaving", lastWorkday: "2026-09-01", revision: 3 });
});

test("a card is deleted after a question", async () => {
  const { server } = await mountScreen("team", "manager");
  const [idle] = await cardsNamed(server, "Борис Шилов");
  click(`[data-emp-id="${idle?.id}"] [data-team-action=delete]`);
  await agreeTo("Удалить сотрудника «Борис Шилов»?");
  await expect.poll(names).not.toContain("Борис Шилов");
});
