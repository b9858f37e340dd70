/*
 * Checks the wording of dates, the standings and the ranking on fixed values, then drives the
 * progress pane in a browser against an in-process server. The browser tests mount the settings
 * screen as the owner, open the pane by its tab and look rows up by name. Cutting a request,
 * counting requests and changing the server's world let them observe when the pane reads people
 * again. The steps of the first browser test build on one another, so their order matters.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { AcademyOverview } from "../../../contracts/academy";
import { academyOf } from "../../../server/academy/academy";
import { readLesson } from "../../../server/academy/progress";
import { cityByCode } from "../../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";
import { lastActivityText } from "./everyone";
import { ranked, standingOf } from "./progress";

const row = (name: string) => page.getByRole("group").filter({ hasText: name });

// "Now" is fixed at 15:00 on 2026-07-16, local time. Noon of the 17th is 21 hours ahead, -0.875 of
// a day, which rounds to -1 and reads as today. Noon of the 14th is 51 hours back, 2.125, which
// gives 2.
test.each([
  ["", "не начинал"],
  ["2026-07-17", "сегодня"],
  ["2026-07-16", "сегодня"],
  ["2026-07-15", "вчера"],
  ["2026-07-14", "2 дня назад"],
  ["2026-07-11", "5 дней назад"],
])("who studied last on «%s» is shown as «%s»", (date, text) => {
  expect(lastActivityText(date, new Date("2026-07-16T15:00:00").getTime())).toBe(text);
});

// The limit for this day is 2026-07-09, so the 10th is recent and the 8th is not. The third case
// has the same old date but 80%, which rules out being stuck; the fourth has no passed test, which
// is decided before any date.
test.each([
  [1, 20, "2026-07-10", "в процессе"],
  [1, 20, "2026-07-08", "застрял"],
  [4, 80, "2026-07-08", "в процессе"],
  [0, 0, "", "не начал"],
])(
  "whoever has passed %i tests (%i%%) and last studied on «%s» is shown as «%s»",
  (testsPassed, pct, lastActivity, label) => {
    expect(standingOf({ testsPassed, pct, lastActivity }, "2026-07-16")[0]).toBe(label);
  },
);

test("equal shares are ordered by points, and then by the city's list", () => {
  const person = (id: string, pct: number, points: number) => ({
    id,
    pct,
    points,
    name: id,
    rankTitle: "",
    testsTotal: 5,
    testsPassed: 1,
    certs: 0,
  });
  // "c" leads with 80%, "b" follows with 9 points, and "a" and "d" tie on both figures, so they
  // keep the order given here.
  const order = ranked([person("a", 40, 5), person("b", 40, 9), person("c", 80, 0), person("d", 40, 5)]);
  expect(order.map(({ id }) => id).join("")).toBe("cbad");
});

test("the team's progress agrees with each one's own, and is read anew only when somebody has studied", async () => {
  const server = startInProcess();
  // Losing the overview of one photographer is enough to make the first result partial.
  const missing = server.switches.cut({ path: /overview\?as=102$/ });
  const { reload, toasts } = await mountScreen("settings", "owner", { server });
  find("#academyTabBtn").click();
  await page.getByRole("tab", { name: "Прогресс команды" }).click();
  await expect.element(page.getByText("Показаны не все: часть данных не пришла")).toBeVisible();
  expect(row("Тимур Садыков").elements()).toHaveLength(0);

  missing.off();
  // The partial result was not remembered, so this reload asks for everybody again and now gets a
  // whole list.
  expect(await reload()).toBe(true);
  await expect.element(row("Тимур Садыков")).toHaveTextContent(/0\/5 тестов\s*0%\s*не начал/);
  // Read with the photographer's own login, to compare the pane's row with what that person's
  // academy says. 3 of 5 passed makes 60%, which is too high to be stuck.
  const own = (await server.api("photographer").get<AcademyOverview>("/api/academy/overview")).body;
  const figures = `${own.profile.rankTitle} · 3/5 тестов · 🏅${own.certificates.length} 60% в процессе`;
  // Each space matches any amount of white space or none, since the text of neighbouring elements
  // may be joined without a gap.
  await expect.element(row("Анна Ветрова")).toHaveTextContent(new RegExp(figures.replaceAll(" ", "\\s*")));

  const reads = () => server.switches.requests({ login: "owner", path: /academy|employees/ }).length;
  const before = reads();
  expect(await reload()).toBe(true);
  // The one request is the team report: its signature matches the remembered one, so neither the
  // employees nor any overview is read.
  expect(reads() - before).toBe(1);

  const academy = academyOf(server.world);
  // Reading a lesson changes this person's entry in the team report and with it the signature, so
  // the next reload goes through the employees and every overview again.
  readLesson(academy, "102", academy.lessons[0]?.id ?? "", TEST_DATE);
  await reload();
  expect(reads() - before).toBeGreaterThan(10);
  expect(toasts).toEqual([]);
});

test("those who have left take nobody's place in the team's progress", async () => {
  const server = startInProcess();
  const { employees } = cityByCode(server.world, "severogorsk");
  const [anna] = employees;
  if (!anna) throw new Error("nobody is seeded");
  // The 80 copies are put ahead of Anna and would fill the whole limit of 80 if the list were cut
  // before those who left are moved to its end.
  for (let id = 1; id <= 80; id++)
    employees.unshift({ ...anna, id: `left-${id}`, status: "fired", fullName: `Бывший ${id}` });
  await mountScreen("settings", "owner", { server });
  find("#academyTabBtn").click();
  await page.getByRole("tab", { name: "Прогресс команды" }).click();
  await expect.element(row("Анна Ветрова")).toBeVisible();
});
