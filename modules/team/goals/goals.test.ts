/*
 * Drives the goals screen in a real browser against a server that runs in the same process. The
 * tests type and click as a user would, then compare what the page and its toasts say with the
 * server's own records and payroll totals. `openAdmitted` opens the screen with the permission
 * stubbed and hands back the city, so that its records can be inspected directly.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { payrollRange } from "../../../lib/domain/calendar";
import { bonusRulesOf, targetsOf } from "../../../server/goals/records";
import { startInProcess } from "../../../server/in-process";
import { totalsByPerson } from "../../../server/pay/people";
import { mountScreen } from "../../../tests/support/mount-screen";

const button = (name: string) => page.getByRole("button", { name, exact: true });
const pageText = () => document.getElementById("goalsPage")?.textContent;

/**
 * Grants the permission before mounting, because the screen asks for it on opening, and withdraws
 * it when the test ends. `place` is an index into the server's cities; one that does not exist
 * fails at once.
 */
async function openAdmitted(place = 0) {
  vi.stubGlobal("canSeeGoals", () => true);
  onTestFinished(() => void vi.unstubAllGlobals());
  const server = startInProcess();
  const city = server.world.cities[place];
  if (!city) throw new Error(`no city ${place}`);
  return { ...(await mountScreen("goals", "owner", { server, city: city.code })), city };
}

/**
 * Tabbing away makes the browser fire the change event, and that event is what saves the target;
 * filling alone would send nothing.
 */
async function typeTarget(label: string, text: string): Promise<void> {
  await page.getByRole("textbox", { name: label }).fill(text);
  await userEvent.tab();
}

// Mounted without `openAdmitted`, so the screen's real permission check applies, even to an owner.
test("the screen reads nothing for anybody", async () => {
  const { server } = await mountScreen("goals", "owner");
  expect(server.switches.requests().filter(({ path }) => path.startsWith("/api/goals"))).toEqual([]);
});

test("a comma is a decimal point, and letters leave the plan alone", async () => {
  const { city, toasts } = await openAdmitted();
  await typeTarget("Цель: Сбор за месяц", "1500,50");
  await expect.poll(pageText).toContain("цель достигнута");
  await typeTarget("Цель: Сбор за месяц", "много");
  expect(toasts).toEqual(["Цель сохранена", "Введи сумму цифрами"]);
  // 1500.50 is stored as the whole number 1501, and the rejected letters have not overwritten it.
  expect(targetsOf(city)).toMatchObject([{ employeeId: "", target: 1501 }]);
});

test("a reached plan earns its percentage, and awarding twice pays it once", async () => {
  const { city, toasts } = await openAdmitted();
  // A function, not a value: it works out the person's payroll totals afresh at each call, so it
  // can be compared before and after the awards.
  const own = () =>
    totalsByPerson(city, payrollRange("2026-07", "month")).find(({ employeeId }) => employeeId === "101");
  // Taken before a target or a rule exists, as the base for the sums below.
  const { payout = 0, revenue = 0 } = own() ?? {};
  await typeTarget("Цель выходов: Анна Ветрова", "2");
  await page.getByRole("combobox", { name: "Сотрудник" }).selectOptions("101");
  await page.getByRole("combobox", { name: "Показатель" }).selectOptions("exits");
  await page.getByRole("combobox", { name: "Вид бонуса" }).selectOptions("percent");
  await page.getByRole("textbox", { name: "Размер, %" }).fill("2,5");
  await button("Сохранить").click();
  await expect.poll(pageText).toContain("цель достигнута — бонус заработан");
  // The typed 2,5 percent is stored as the fraction 0.025. A bonus that is earned but not awarded
  // leaves the payout unchanged.
  expect([bonusRulesOf(city)[0]?.reward, own()?.payout]).toEqual([0.025, payout]);

  // The button is renamed after the first award, hence two labels. `turn` starts at 0, so one
  // toast is awaited in the first round and two in the second, while the payout stays at the base
  // plus a single bonus.
  for (const [turn, label] of ["Начислить бонусы в ЗП", "Пересчитать и начислить"].entries()) {
    await button(label).click();
    document.getElementById("confirmOkBtn")?.click();
    await expect.poll(() => toasts.filter((toast) => toast.endsWith("теперь в ЗП"))).toHaveLength(turn + 1);
    expect(own()?.payout).toBe(payout + Math.round(revenue * 0.025));
  }
});

test("bonuses that have changed under the question are asked about anew, and only what was agreed is awarded", async () => {
  const { server, city, toasts } = await openAdmitted();
  const question = () => document.querySelector("#confirmDialog[open]")?.textContent ?? "";
  // Writes a rule straight through the API, so the open screen does not learn of it. Both calls
  // have the same aim, and the later reward replaces the earlier one: the total goes from 500 to
  // 900, not to 1400.
  const rule = (reward: number) => {
    const aim = { city: city.code, month: "2026-07", scope: "employee", employeeId: "101", metric: "exits" };
    return server
      .api("owner")
      .send("PUT", "/api/goals/bonus-rules", { ...aim, rewardKind: "fixed", reward, enabled: true });
  };
  // Comes before the target is typed, because saving the target reloads the month and thereby
  // brings the rule onto the screen.
  await rule(500);
  await typeTarget("Цель выходов: Анна Ветрова", "2");
  await button("Начислить бонусы в ЗП").click();
  await expect.poll(question).toContain("500");
  // Changed while the question about 500 is open, which makes the agreed sum outdated before the
  // confirmation is clicked.
  await rule(900);
  document.getElementById("confirmOkBtn")?.click();
  await expect.poll(question).toContain("900");
  // The second question is already showing, yet no award has been announced: the first
  // confirmation paid nothing.
  expect(toasts.filter((toast) => toast.endsWith("теперь в ЗП"))).toEqual([]);
  document.getElementById("confirmOkBtn")?.click();
  await expect.poll(() => toasts.at(-1)).toMatch(/^Начислено 900.*теперь в ЗП$/);
});

test("a city that counts in tenge shows no roubles, and a closed month takes no award", async () => {
  const { server, city } = await openAdmitted(4);
  expect(pageText()).toContain("Сбор за месяц, ₸");
  expect(document.getElementById("goalsPage")?.innerHTML).not.toContain("₽");
  // Sent to the API directly, so this checks the server's own refusal and not a state of the
  // screen.
  const award = await server.api("owner").send("PUT", "/api/goals/apply-bonus", { city: city.code, month: "2026-04" });
  expect(award.body.code).toBe("MONEY_LOCKED");
});
