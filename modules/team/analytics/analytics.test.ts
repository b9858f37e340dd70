/*
 * Drives the analytics dialog in a real browser page against an in-process server, signed in under
 * different logins, and reads the painted text back. Server switches lose, hold, cut or refuse
 * replies, so each test can stop the page halfway through an exchange. The bonus tests compare two
 * sides, what the screen says and what the server's records hold, because after a lost reply the
 * two can differ. The table at the top is the exception: it calls the rate comparison directly,
 * with no screen.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { globals } from "../../../lib/globals";
import { bonusesOf } from "../../../server/bonuses/records";
import { removeWhere } from "../../../server/ground/records";
import { cityByCode } from "../../../server/ground/rights";
import { type InProcessServer, TEST_NOW } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { compareRate } from "./month-view";

/**
 * Runs of whitespace, no-break spaces included, become one plain space, so amounts can be matched
 * as typed here. A missing element reads as "", the same as an empty one.
 */
const text = (selector: string) => document.querySelector(selector)?.textContent?.replace(/\s+/g, " ") ?? "";
const button = (name: string) => page.getByRole("button", { name, exact: true });

/**
 * Handing in the server of an earlier mount lets a second login see the records that the first one
 * left. The returned open gives back a promise, so a test can start an opening and look at the
 * screen before it ends.
 */
async function openAnalytics(login: string, place: number, server?: InProcessServer) {
  const mounted = await mountScreen("team.analytics", login, { server });
  const city = cityByCode(mounted.server.world, "severogorsk");
  const open = (next: number) => globals.openEmployeeAnalytics({ id: city.employees[next]?.id });
  await open(place);
  return { ...mounted, city, open };
}

// 75 against 100 is a gap of exactly -25 and gets no tone; 74 gives -26 and is the first to warn.
// An average of 0 gives no comparison at all.
test.each([
  [100, 100, "good", "город в среднем 100 — выше на 0%"],
  [75, 100, undefined, "город в среднем 100 — ниже на 25%"],
  [74, 100, "warn", "город в среднем 100 — ниже на 26%"],
  [74, 0, undefined, undefined],
  [null, 100, undefined, "мало данных — нужны смены с полными часами"],
])("%s an hour against the city's %s", (value, cityAvg, tone, note) => {
  // toEqual treats an undefined key as absent, so the empty object returned for an average of 0
  // matches a row with neither tone nor note.
  expect(compareRate({ value, cityAvg })).toEqual({ tone, note });
});

test("a proposal whose reply was lost stands once, and only somebody else approves it", async () => {
  const { server, city, toasts: told } = await openAnalytics("admin", 0);
  // The comma is a decimal mark and the currency sign is tolerated; the record checked below holds
  // 1000, a whole sum.
  await userEvent.fill(page.getByLabelText("Сумма бонуса"), "999,50 ₽");
  // The server still records the proposal and just its answer is lost, so the page has to find the
  // record by reading the list.
  server.switches.dropReply({ method: "POST", path: "/api/employee-bonuses", times: 1 });
  await button("Предложить").click();
  await expect.poll(() => text("#empAnBonusList")).toContain("ждёт одобрения регионала");
  expect(told.at(-1)).toBe("Сервер не ответил, но запись дошла. Бонус предложен — ждёт одобрения");
  expect(bonusesOf(city).filter(({ amount }) => amount === 1000)).toHaveLength(1);

  // The proposer sees a waiting note in place of the buttons, so another login on the same server
  // has to decide.
  const { toasts } = await openAnalytics("owner", 0, server);
  // Taken before the approval; the later poll for a different text proves that the month was read
  // again, not just the bonus list.
  const figures = text(".emp-an-figures");
  await button("Одобрить").click();
  document.getElementById("confirmOkBtn")?.click();
  await expect.poll(() => text("#empAnBonusHead")).toContain("Одобрено: 1 000 ₽");
  await expect.poll(() => text(".emp-an-figures")).not.toBe(figures);
  expect(toasts).toEqual(["Бонус одобрен"]);
});

test("an offer that a corrected day has withdrawn leaves the list with the press that it refuses", async () => {
  const { city, toasts } = await openAnalytics("owner", 5);
  await expect.element(button("Одобрить")).toBeVisible();
  // The record goes from the server behind the page's back, so the button pressed next belongs to
  // a list that is out of date.
  removeWhere(bonusesOf(city), ({ decision }) => !decision);
  await button("Одобрить").click();
  document.getElementById("confirmOkBtn")?.click();
  await expect.poll(() => button("Одобрить").elements()).toEqual([]);
  expect(toasts).toEqual(["Бонус не найден"]);
});

test("a proposal corrected after its reply was lost is no second bonus, and the first one shows", async () => {
  const { server, city } = await openAnalytics("admin", 0);
  const before = bonusesOf(city).length;
  await userEvent.fill(page.getByLabelText("Сумма бонуса"), "777");
  server.switches.dropReply({ method: "POST", path: "/api/employee-bonuses", times: 1 });
  // With the list unreadable as well, the page cannot learn whether the proposal arrived, and the
  // form has to show an error.
  const unread = server.switches.cut({ method: "GET", path: "/api/employee-bonuses" });
  await button("Предложить").click();
  await expect.poll(() => text("#bonusProposeForm .field-error")).not.toBe("");
  unread.off();
  // The changed sum still counts as the earlier proposal. The server refuses it as recorded with
  // other data, and that refusal makes the page reload the list, where 777 appears.
  await userEvent.fill(page.getByLabelText("Сумма бонуса"), "888");
  await button("Предложить").click();
  await expect.poll(() => text("#bonusProposeForm .field-error")).toContain("уже записана с другими данными");
  await expect.poll(() => text("#empAnBonusList")).toContain("777 ₽");
  // One more than before: the 777 was stored at the first press and the 888 was not.
  expect(bonusesOf(city)).toHaveLength(before + 1);
});

test("an equal proposal after one whose reply was lost says that it was taken for a repeat; the next is a second", async () => {
  const { server, city, toasts } = await openAnalytics("admin", 0);
  const before = bonusesOf(city).length;
  server.switches.dropReply({ method: "POST", path: "/api/employee-bonuses", times: 1 });
  const unread = server.switches.cut({ method: "GET", path: "/api/employee-bonuses" });
  // What each of three equal presses should say: the first has no toast to wait for, just a form
  // error; the second is taken for a repeat; the third is a new bonus.
  const said = ["", "Такой бонус уже был предложен", "Бонус предложен"];
  // The loop's text hides the helper of the same name, which is why the error is looked up through
  // document here.
  for (const [presses, text] of said.entries()) {
    await userEvent.fill(page.getByLabelText("Сумма бонуса"), "777");
    await button("Предложить").click();
    if (text) await expect.poll(() => toasts.at(-1)).toContain(text);
    else await expect.poll(() => document.querySelector("#bonusProposeForm .field-error")).not.toBeNull();
    unread.off();
    // The records above the starting count go 1, 1, 2: the repeat adds nothing and the third press
    // adds the second bonus.
    expect(bonusesOf(city)).toHaveLength(before + (presses === 2 ? 2 : 1));
  }
});

test("nothing of one person stays under the next one's name, and the figures show without a rating", async () => {
  const { server, city, open } = await openAnalytics("owner", 5);
  await expect.element(button("Одобрить")).toBeVisible();
  const late = server.switches.hold({ path: "/api/employee-bonuses" });
  server.switches.refuse({ path: /ratings\/employees/ }, 500);
  // Not awaited, because the opening cannot finish while the bonus reply is held. Once late.hit
  // resolves, the request is under way and the screen must already be empty of the former person.
  const opened = open(1);
  await late.hit;
  expect([text("#empAnBonusList"), text(".emp-an-rating")]).toEqual(["", ""]);
  late.off();
  await opened;
  expect([text("#empAnName"), text(".emp-an-rating")]).toEqual([city.employees[1]?.fullName, ""]);
  expect(text(".emp-an-figures")).toContain("Сбор");
});

test("a rating that never answers does not keep the figures away", async () => {
  // Set before mounting, so that the page's own timeouts run on the fake clock. That clock also
  // advances with real time, otherwise anything waiting on a timeout would hang.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: TEST_NOW, shouldAdvanceTime: true });
  const { server, open } = await openAnalytics("owner", 5);
  const silent = server.switches.hold({ path: /ratings\/employees/ });
  const opened = open(1);
  await silent.hit;
  // The month would push it down under somebody's hand.
  await expect.element(button("Предложить")).not.toBeInTheDocument();
  // Eight seconds outlast the page's wait for the rating: the opening settles although the held
  // reply is let go just at the end of the test.
  await vi.advanceTimersByTimeAsync(8000);
  await opened;
  await expect.element(button("Предложить")).toBeVisible();
  expect(text(".emp-an-figures")).toContain("Сбор");
  silent.off();
});

test("an opening skips an empty month, a step by hand does not", async () => {
  const { server, city } = await openAnalytics("owner", 0);
  // January 2025 has nothing to show, so the opening lands on July instead.
  await globals.openEmployeeAnalytics({ id: city.employees[0]?.id }, { month: "2025-01" });
  expect(text("#empAnMonth")).toMatch(/июль/i);
  // A successful reply without totals reads as an empty month, yet it names July as the last
  // active one. The step back must stay on June all the same.
  server.switches.refuse({ path: /analytics\/employee/, times: 1 }, 200, { ok: true, lastActiveMonth: "2026-07" });
  await button("Предыдущий месяц").click();
  await expect.poll(() => text("#empAnBody")).toContain("Нет закрытых выходов за месяц");
  expect(text("#empAnMonth")).toMatch(/июнь/i);
});

test("an observer simulates and saves nothing", async () => {
  await openAnalytics("observer", 5);
  await expect.poll(() => text("#empAnBonusList")).toContain("На одобрении");
  // The observer sees that a bonus waits for approval, but gets neither the deciding buttons nor
  // the form's.
  expect([button("Одобрить").elements(), button("Предложить").elements()]).toEqual([[], []]);

  const score = text(".rating-score");
  // Dropping one target to 0 pulls the weighted mean down, so the forecast must fall below the
  // present score.
  await userEvent.fill(page.getByLabelText("Цель Планы"), "0");
  expect(Number(text("[data-rating-forecast]"))).toBeLessThan(Number(score));
  await button("Сбросить").click();
  await button("Проверить формулой").click();
  await expect.poll(() => text("[data-rating-simulator]")).toContain("Расчёт по формуле 2.");
  // After the reset the present component scores are sent as targets, so the formula must arrive
  // at the present score.
  expect(text("[data-rating-forecast]")).toBe(score);
});
