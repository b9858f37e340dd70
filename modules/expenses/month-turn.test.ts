/*
 * Checks which month and which day the screens take as current around the turn of a month. Each
 * test sets the clock first and only then starts an in-process server with the same time and
 * mounts the finance screen, so that both sides agree on the day. The first test walks through
 * several screens and looks at what they show or request; the second opens the expense forms and
 * looks at the date they offer. Results that arrive later are polled for.
 */
import { expect, test } from "vitest";
import { groupedDigits } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { startClock } from "../../tests/support/running-clock";

// Two in the morning at +03:00 is still 23:00 UTC on July 31. The expectations below are all of
// July, so the working day has not turned yet.
test("after midnight on the first, the screens of money open the month whose last day still runs", async () => {
  startClock(Date.parse("2026-08-01T02:00:00+03:00"));
  const server = startInProcess({ now: Date.now() });
  const { body } = await server.api("owner").get("/api/finance/report?city=severogorsk&month=2026-07");
  // Both this figure and the page's text have their whitespace turned into plain spaces, since
  // digit groups may be parted by another kind of space.
  const spent = groupedDigits(Number(body.expenseApproved)).replace(/\s/g, " ");

  const { open } = await mountScreen("finance", "owner", { server });
  const shown = () => document.querySelector("[data-route-page]:not([hidden])");
  await expect.poll(() => shown()?.textContent?.replace(/\s+/g, " ")).toContain(`Расход ${spent}`);
  for (const route of ["analysis", "staff"]) {
    await open(route);
    expect(shown()?.querySelector<HTMLSelectElement>("[data-month-select]")?.value, route).toBe("2026-07");
  }
  await open("dir");
  expect(shown()?.querySelector("#dirbMonthTitle")?.textContent).toBe("Июль 2026");
  // Takes the latest request to the path, so an earlier one for another month does not decide the
  // result. It polls because the request follows the click only after a while.
  const asked = (path: string) => expect.poll(() => server.switches.requests({ path }).at(-1)?.query);
  await open("team-beta");
  document.querySelector<HTMLElement>("[data-tmb-mode=rank]")?.click();
  for (const path of ["/api/analytics/leaderboard", "/api/ratings/employees"])
    await asked(path).toContain("month=2026-07");
  await open("regional");
  document.querySelector<HTMLElement>("[data-reg-view=inventory]")?.click();
  await asked("/api/regional/inventory/audits-overview").toContain("month=2026-07");
});

test("while the month that has just ended is on screen, a new expense is offered its last day", async () => {
  startClock(Date.parse("2026-08-02T12:00:00+03:00"));
  const { open } = await mountScreen("finance", "owner", { server: startInProcess({ now: Date.now() }) });
  // A selector that finds nothing is passed over silently; the mistake then shows in the next
  // `offered`.
  const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
  const offered = (field: string) => expect.poll(() => document.querySelector<HTMLInputElement>(field)?.value);
  press("[data-finb-add]");
  await offered("#expenseDate").toBe("2026-08-02");
  press("#cancelExpenseButton");
  // With the past month on screen the form offers July 31, the last day of that month, instead of
  // today's August 2.
  press("[data-finb-period=prev]");
  press("[data-finb-add]");
  await offered("#expenseDate").toBe("2026-07-31");
  press("#cancelExpenseButton");
  // As the page's «+» does.
  await globals.openExpenseDialog("expense");
  await offered("#expenseDate").toBe("2026-07-31");
  press("#cancelExpenseButton");
  // Once the finance screen is left, the same form must fall back to today, even though July was
  // the last period chosen there.
  await open("dir");
  await globals.openExpenseDialog("expense");
  await offered("#expenseDate").toBe("2026-08-02");
  press("#cancelExpenseButton");
  press("[data-dirb-prev]");
  press("[data-ddbt-view=finance]");
  // The button appears only after the view has been drawn. Pressing at once could miss it without
  // any error.
  await expect.poll(() => document.querySelector("[data-dirb-direxp-add]")).not.toBeNull();
  press("[data-dirb-direxp-add]");
  await offered("#dirExpenseDate").toBe("2026-07-31");
});
