/*
 * Follows the waiting bonuses from the approver's side: a list that spans cities, a decision that
 * somebody else made first, and a bonus that arrives during a visit. Other logins act through the
 * server's API while the mounted screen still shows what it read before.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { sleep } from "../../lib/async";
import { MEANT_MS } from "../../lib/dom/not-taken";
import { mountScreen } from "../../tests/support/mount-screen";
import { agreeTo, at, click, textOf } from "./team.fixture";

test("a regional manager finds the bonuses of all their cities above the team, and decides them there", async () => {
  const { server, toasts, host } = await mountScreen("team", "regional", { city: "primorsk" });
  await expect.poll(() => textOf("#teamBonuses")).toContain("Северогорск · Рекорд точки за месяц");
  // Where its notice leads: the person may be another city's.
  expect(await host.reveal("team", { kind: "bonus", id: at("[data-bonus-of]")?.dataset.bonusOf ?? "" })).toBe(true);
  expect(at("[data-bonus-of]")?.className).toContain("is-revealed");
  // The owner is faster with the first.
  await server.api("owner").post("/api/employee-bonuses/b3/decide", { status: "rejected" });
  // The row is still on the page because nothing has been reloaded since the owner's decision; the
  // press therefore meets a bonus that is already decided.
  click('[data-id="b3"][data-bonus-decide=approved]');
  await agreeTo("Данияр Касымов · 2");
  await expect.poll(() => toasts).toEqual(["По этому бонусу уже есть решение"]);
  await expect.poll(() => at("#teamBonuses")?.hidden).toBe(true);
});

test("on a phone, a bonus that comes while somebody looks at the team is in sight after one press", async () => {
  await page.viewport(390, 844);
  const { server, reload } = await mountScreen("team", "regional");
  const employee = at("[data-bonus-of]")?.dataset.bonusOf;
  // Within MEANT_MS of opening, a new bonus would join the list at once. The wait is what makes it
  // a late one.
  await sleep(MEANT_MS);
  const bonus = { city: "severogorsk", employee, amount: 700, reason: "Съёмка в метель" };
  await server.api("admin").post("/api/employee-bonuses", bonus);
  await reload();
  await expect.poll(() => textOf("#teamBonusesLate:not([hidden])")).toBe("Бонусы ждут решения 1");
  // Until the press, the newcomer is counted on the button but not listed.
  expect(textOf("#teamBonuses")).not.toContain("Съёмка в метель");
  click("#teamBonusesLate");
  expect(textOf("#teamBonuses")).toContain("Съёмка в метель");
  expect(at("#teamBonusList")?.checkVisibility()).toBe(true);
});
