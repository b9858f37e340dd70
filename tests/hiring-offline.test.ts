import { expect, test } from "./support/app";
import { untilLatePage } from "./support/late-parts";
import { saw } from "./support/messages";

const SLOW = { timeout: 40_000 };

test("a recruiter's lead waits through a reload and arrives once, and a manager sees it without reloading", async ({
  app,
}) => {
  test.slow();
  const manager = await app.open("manager", { route: "leads" });
  const page = await app.open("recruiter", { route: "leads" });
  const pending = page.locator('#leadsPage [data-hiring-pending="leads"]');
  await expect(page.locator("#hireSegLeads")).toContainText("45 в воронке");
  const form = page.locator("#leadForm");
  await page.locator("#addLeadButton").click();
  await form.locator("[name=name]").fill("Зоя Ким");
  await form.getByRole("button", { name: "Avito" }).click();
  await expect(form).toContainText("Черновик сохранён на телефоне");
  await page.reload();
  await app.booted(page);
  await page.locator("#addLeadButton").click();
  await expect(form.locator("[name=name]")).toHaveValue("Зоя Ким");

  await untilLatePage(page);
  const outage = app.switches.cut({ method: "POST", path: "/api/leads" });
  await page.context().setOffline(true);
  await form.getByRole("button", { name: "Сохранить" }).click();
  await saw(page, "Лид сохранён на телефоне. Отправится автоматически при связи");
  await expect(page.locator("#pwaSyncChip")).toHaveText("Офлайн · 1 в очереди", SLOW);
  await page.context().setOffline(false);
  await page.reload();
  await app.booted(page);
  await expect(pending).toContainText("Зоя Ким");

  app.switches.dropReply({ method: "POST", path: "/api/leads", times: 1 });
  outage.off();
  await expect(pending).toBeHidden({ timeout: 60_000 });
  for (const each of [page, manager]) await expect(each.locator("#hireSegLeads")).toContainText("46 в воронке", SLOW);
});
