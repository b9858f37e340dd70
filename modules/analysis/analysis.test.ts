/*
 * Checks the analysis screen in a real browser page against an in-process server. Each test mounts
 * the screen for a role, acts through the same controls a person has, and reads figures back from
 * the text on the page. Several compare one figure in different places: tile, journal total, sum
 * of the rows and the summary's own reply. The server's switches refuse reads, deliver checks and
 * list the requests made.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { SummaryMonthPayload } from "../../contracts/summary";
import type { WorkDayReply } from "../../contracts/workday-api";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { lookIn } from "../../tests/support/on-page";
import { startClock } from "../../tests/support/running-clock";

const { find, textOf } = lookIn("#analysisPage");

/**
 * Matches the month's sheet only; the `?` right after the name keeps `/api/analysis/insights` out.
 */
const SHEET_READ = { path: /^\/api\/analysis\?/ };

/**
 * Turns the typographic minus into a plain one, then drops all but digits and minus signs: "−1 200
 * ₽" gives -1200. An empty text gives 0, so a missing figure can pass for zero.
 */
const numberIn = (text = "") => Number(text.replace("−", "-").replace(/[^\d-]/g, ""));
/**
 * Finds a tile by how its caption begins. A tile that is not there gives "", which the tests use
 * to prove that no figure is shown.
 */
const tile = (caption: string) => {
  const found = [...document.querySelectorAll("#analysisPage .tile")].find((each) =>
    each.querySelector(".caption")?.textContent?.trim().startsWith(caption),
  );
  return found?.querySelector("strong")?.textContent?.trim() ?? "";
};
/**
 * Takes only the last child node of the cell, so anything placed before the figure is not read as
 * part of it.
 */
const cell = (row: string, column: string) => {
  const { lastChild } = find(`#analysisJournal ${row} [data-col="${column}"]`);
  return numberIn(lastChild?.textContent ?? "");
};
/**
 * Adds up the rows themselves, independently of the total row, so that the two can be compared.
 */
const journalSum = (column: string) =>
  [...document.querySelectorAll<HTMLElement>("#analysisJournal tbody .ledger-row")].reduce(
    (sum, { dataset }) => sum + cell(`tr[data-key="${dataset.key}"]`, column),
    0,
  );

// A fixed wide viewport, so that the layout is the same in each test.
beforeEach(() => page.viewport(1440, 900));

it("the month agrees with its journal and with the summary", async () => {
  const { server } = await mountScreen("analysis", "manager");
  const { totals } = (await server.api("manager").get<SummaryMonthPayload>("/api/summary?city=severogorsk")).body;
  const shown = [numberIn(tile("Сбор за месяц")), numberIn(tile("В кассу"))];
  expect(shown).toEqual([totals.total.baseSum, totals.total.net]);
  expect([cell(".ledger-total", "takings"), cell(".ledger-total", "net")]).toEqual(shown);
  expect([journalSum("takings"), journalSum("net")]).toEqual(shown);
});

it("on the 1st, while its first day runs, a month has no average day yet", async () => {
  // The clock of the page and that of the server must be set to the same moment, or they would
  // disagree on which day is running.
  const now = Date.parse("2026-08-01T20:00:00+03:00");
  startClock(now);
  await mountScreen("analysis", "manager", { server: startInProcess({ now }) });
  expect(numberIn(tile("Сбор за месяц"))).toBeGreaterThan(0);
  // Takings are already there, but the average for an active day must be a dash.
  expect(textOf(".hero-cards .tile .note")).toMatch(/ · —\/активный день$/);
});

// With the insights refused, the strip must say that the plans are not read yet and show a dash
// for the pace, and not claim that data is missing.
it("a pace that is not read is not said to lack data", async () => {
  const server = startInProcess();
  server.switches.refuse({ path: /^\/api\/analysis\/insights/ }, 500);
  await mountScreen("analysis", "manager", { server });
  expect(textOf(".strip-compact")).toMatch(/Планы дней ещё не прочитаны.*Темп ?— ?\d+ дн/);
});

it("asks nothing while no city is known: the usual one may not be this person's", async () => {
  const { server } = await mountScreen("analysis", "manager2", { city: "" });
  // The screen must not fall back to a default city, so not a single analysis request may go out.
  expect(server.switches.requests({ path: /^\/api\/analysis/ })).toEqual([]);
});

it("a check from elsewhere raises the takings and the goal, and the open day stays open", async () => {
  const { server, reload } = await mountScreen("analysis", "manager");
  const before = numberIn(tile("Сбор за месяц"));
  // Opened before the check arrives, to see at the end that the reload has not closed or changed
  // it.
  find(`[data-day="${TEST_DATE}"]`).click();
  await expect.poll(() => textOf("[data-day-card] header strong")).toBe("16 июля, чт");
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  expect(await reload()).toBe(true);
  expect(numberIn(tile("Сбор за месяц"))).toBe(before + 500);
  // Cuts the note at "из" and keeps the digits before it: "1 200 ₽ из 5 000 ₽" gives "1200".
  // Polled, as the plans come from another read than the takings.
  await expect
    .poll(() =>
      textOf(".strip-compact .tile .note")
        ?.replace(/\D*из.*/, "")
        .replace(/\D/g, ""),
    )
    // The month's add-on sales count towards the plans.
    .toBe(String(before + 500 + 30_100));
  expect(textOf("[data-day-card] header strong")).toBe("16 июля, чт");
});

// The plan is changed through the API and not on the screen, so only the reload can bring the new
// goal.
it("a changed plan moves the goal, though the month's sheet stays the same", async () => {
  const { server, reload } = await mountScreen("analysis", "manager");
  const goal = () => textOf(".strip-compact .tile .note");
  await expect.poll(goal).toContain("из");
  const before = goal();
  server.switches.usePlainPlan();
  const api = server.api("manager");
  const day = (await api.get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${TEST_DATE}`)).body.day;
  // The day is read first because the change has to name the revision it is based on.
  const plan = { day_id: day.id, plan: day.plan + 50_000, expectedRevision: day.revision };
  expect((await api.post("/api/work-day/plan", plan)).status).toBe(200);
  expect(await reload()).toBe(true);
  await expect.poll(goal).not.toBe(before);
});

it("a kind of day and a point narrow every figure; a person takes the point's place", async () => {
  await mountScreen("analysis", "manager");
  find('[data-day-mode="weekend"]').click();
  find("#analysisPeople [data-point]").click();
  const takings = numberIn(tile("Сбор по фильтру"));
  // With a filter on, the tile, the total row and the sum of the rows must agree, while the till
  // has no figure for a part of the month.
  expect([cell(".ledger-total", "takings"), journalSum("takings"), tile("В кассу")]).toEqual([takings, takings, "—"]);
  // Today is a Thursday.
  expect(tile("Сегодня")).toBe("вне фильтра");

  // Back to all kinds of day, so that the point's takings can be compared with the figure on its
  // own button.
  find("[data-day-mode=all]").click();
  const point = find("#analysisPeople [data-point][aria-pressed=true] b");
  expect(numberIn(tile("Сбор по фильтру"))).toBe(numberIn(point.textContent ?? ""));
  const person = find("#analysisPeople [data-dossier]");
  const name = person.querySelector(".ranked-label")?.textContent ?? "";
  person.click();
  const dossier = page.getByRole("dialog", { name });
  // Noted while the dialog is open, since the button below closes it.
  const whole = numberIn(dossier.element().querySelector(".tile .figure")?.textContent ?? "");
  await dossier.getByRole("button", { name: "Показать весь месяц через него" }).click();
  await expect.element(dossier).not.toBeInTheDocument();
  // Choosing the person has released the point: the filters replace each other and do not add up.
  expect(document.querySelector("#analysisPeople [data-point][aria-pressed=true]")).toBeNull();
  expect([numberIn(tile("Сбор по фильтру")), cell(".ledger-total", "takings")]).toEqual([whole, whole]);
  find("[data-filter-reset]").click();
  expect(tile("Сбор за месяц")).not.toBe("");
});

// The July figure is noted first. A failed June must leave the tile empty, not show July's sum
// under another month.
it("a month that fails shows no figure of another one, and the picker leads back", async () => {
  const { server } = await mountScreen("analysis", "manager");
  const current = tile("Сбор за месяц");
  const refused = server.switches.refuse(SHEET_READ, 500);
  await userEvent.click(find('[data-month="2026-06"]'));
  await expect.poll(() => textOf("#analysisNotice")).toContain("Не удалось загрузить анализ выбранного города.");
  expect(tile("Сбор за месяц")).toBe("");
  // Lifted before going back, so that July can be read again if the screen asks for it.
  refused.off();
  find('[data-month="2026-07"]').click();
  await expect.poll(() => tile("Сбор за месяц")).toBe(current);
});

it("failed sources are told, and «Повторить» mends them", async () => {
  const server = startInProcess();
  const refused = server.switches.refuse({ path: /^\/api\/analysis\/insights/ }, 500);
  await mountScreen("analysis", "manager", { server });
  await expect.poll(() => textOf(".analysis-findings")).toContain("Не удалось проверить источники");
  // The refusal has to end before the retry is pressed, or the second read would fail as well.
  refused.off();
  find("[data-sources-retry]").click();
  await expect.poll(() => textOf(".analysis-findings")).not.toContain("источник");
});

it("checks without an exit lead to the day's checks, also after a failed read", async () => {
  const { server } = await mountScreen("analysis", "owner", { city: "primorsk" });
  await expect.poll(() => textOf(".notice-row")).toContain("Найдены чеки без выхода");
  // Set only after the notice has appeared, so that the refusal meets the dialog's own read.
  const refused = server.switches.refuse({ path: /^\/api\/checks/ }, 500);
  find("[data-analysis-checks]").click();
  const dialog = page.getByRole("dialog", { name: "Исходные чеки · primorsk" });
  const retry = dialog.getByRole("button", { name: "Повторить" });
  await expect.element(retry).toBeVisible();
  refused.off();
  await retry.click();
  await expect.element(dialog.getByText("17:40")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(dialog).not.toBeInTheDocument();
});
