/*
 * Checks that what is entered in hiring without a network outlives a reload or a change of rights
 * and then reaches the server. Both tests let untilLatePage finish before the line goes, and
 * afterwards watch the queue in the sync chip. The outcome is read from the funnel's counter on
 * two pages, or from the server's own list of leads.
 */
import type { LeadsReply } from "../contracts/hiring";
import { expect, test } from "./support/app";
import { untilLatePage } from "./support/late-parts";
import { saw } from "./support/messages";

const SLOW = { timeout: 40_000 };

test("a recruiter's lead waits through a reload and arrives once, and a manager sees it without reloading", async ({
  app,
}) => {
  // Triples the time limit of the test, since single waits below may take 40 or 60 seconds.
  test.slow();
  const manager = await app.open("manager", { route: "leads" });
  const page = await app.open("recruiter", { route: "leads" });
  const pending = page.locator('#leadsPage [data-hiring-pending="leads"]');
  await expect(page.locator("#hireSegLeads")).toContainText("45 в воронке");
  const form = page.locator("#leadForm");
  await page.locator("#addLeadButton").click();
  await form.locator("[name=name]").fill("Зоя Ким");
  await form.getByRole("button", { name: "Avito" }).click();
  // The notice is awaited before the reload, which could otherwise come before the draft is
  // written.
  await expect(form).toContainText("Черновик сохранён на телефоне");
  await page.reload();
  await app.booted(page);
  await page.locator("#addLeadButton").click();
  await expect(form.locator("[name=name]")).toHaveValue("Зоя Ким");

  await untilLatePage(page);
  // Two breaks are needed. The browser goes online again so that the page can reload, while this
  // cut still refuses the lead and keeps it pending.
  const outage = app.switches.cut({ method: "POST", path: "/api/leads" });
  await page.context().setOffline(true);
  await form.getByRole("button", { name: "Сохранить" }).click();
  await saw(page, "Лид сохранён на телефоне. Отправится автоматически при связи");
  await expect(page.locator("#pwaSyncChip")).toHaveText("Офлайн · 1 в очереди", SLOW);
  await page.context().setOffline(false);
  await page.reload();
  await app.booted(page);
  await expect(pending).toContainText("Зоя Ким");

  // Armed before the cut is lifted, so that the first sending to get through loses its reply and
  // the page has to try again.
  app.switches.dropReply({ method: "POST", path: "/api/leads", times: 1 });
  outage.off();
  await expect(pending).toBeHidden({ timeout: 60_000 });
  // 45 leads and one new one make 46. A repeated sending that was stored as another lead would
  // show 47. The manager's page has not been reloaded since the start.
  for (const each of [page, manager]) await expect(each.locator("#hireSegLeads")).toContainText("46 в воронке", SLOW);
});

test("whoever is given a city goes on with hiring on the open page, and what they entered before arrives", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "leads" });
  const status = page.locator("[data-lead-status-select]");
  // Takes the lead's id from the select at that place and looks up its status on the server, so a
  // choice that only shows on the page does not pass.
  const statusOf = async (place: number) => {
    const { leads } = (await app.api("manager").get<LeadsReply>("/api/leads?city=severogorsk")).body;
    const id = await status.nth(place).getAttribute("data-lead-status-select");
    return leads.find((lead) => lead.id === id)?.status;
  };
  await untilLatePage(page);
  // A mark on the global object is gone after a reload, so finding it at the end proves that the
  // page stayed open.
  await page.evaluate(() => Object.assign(globalThis, { isSamePage: true }));
  await page.context().setOffline(true);
  await status.first().selectOption("refused");
  await expect(page.locator("#pwaSyncChip")).toContainText("1 в очереди", SLOW);
  // The city is added while the refusal is still queued: it was entered under the old set of
  // cities and arrives under the new one.
  app.account("manager").cities.push("aksai");
  await page.context().setOffline(false);
  await expect.poll(() => statusOf(0), SLOW).toBe("refused");

  await status.nth(1).selectOption("no_answer");
  await expect.poll(() => statusOf(1), SLOW).toBe("no_answer");
  expect(await page.evaluate(() => Reflect.get(globalThis, "isSamePage"))).toBe(true);
});
