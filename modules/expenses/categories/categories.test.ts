/*
 * Runs the expense category editor on the mounted settings screen and checks what a person sees,
 * along with the option markup that an expense is offered. The owner's tests begin with
 * `openEditor`, then act through `press`, which waits for the write to end before anything is
 * asserted. The manager's test goes round the editor and asks the server directly.
 */
import { expect, test } from "vitest";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../form/dialogs.fixture";
import { expenseCategoryOptionsHtml, loadExpenseCategories } from "./catalogue";

const status = () => document.getElementById("expenseCategoryStatus")?.textContent;
const nameOf = (id: string) => find(`[data-expense-category-id=${id}] input`);

/**
 * The hint in the status line shows that the editor is ready, so rows are looked up only after it.
 * The mounted screen is handed back for tests that need its host or server.
 */
async function openEditor() {
  const mounted = await mountScreen("settings", "owner");
  find("#expenseCategoriesTabBtn").click();
  await expect.poll(status).toContain("Сохраняйте названия отдельно");
  return mounted;
}

/**
 * Relies on the click putting "Сохраняем…" in the status at once; if that came later, the first
 * poll would pass on the old text.
 */
async function press(selector: string): Promise<void> {
  find(selector).click();
  await expect.poll(status).not.toBe("Сохраняем…");
}

test("saving one name keeps what is typed in another, and a refused one stays in its field", async () => {
  await openEditor();
  nameOf("c1").value = "Черновик";
  nameOf("c2").value = "  Аренда точки ";
  await press("[data-expense-category-save=c2]");
  expect([nameOf("c1").value, nameOf("c2").value]).toEqual(["Черновик", "Аренда точки"]);
  // Differs from the existing "Техника" only in case, so the refusal shows that names are compared
  // without it.
  nameOf("c1").value = "техника";
  await press("[data-expense-category-save=c1]");
  expect([status(), nameOf("c1").value]).toEqual(["Такая категория уже есть", "техника"]);
});

test("a new category is offered, and a switched-off one only to the expense that carries it", async () => {
  const { host } = await openEditor();
  find("#expenseCategoryNew").value = "Обучение";
  await press("[data-expense-category-add]");
  await press("[data-expense-category-toggle=c3]");
  // One category was added and one switched off, so the active count ends where it began, at 9,
  // and the disabled count goes from 1 to 2.
  expect(find("#expenseCategoryCount").textContent).toBe("Активных: 9 · Отключённых: 2");
  await loadExpenseCategories(host);
  expect(expenseCategoryOptionsHtml("обучение").markup).toContain('value="Обучение" selected');
  expect(expenseCategoryOptionsHtml("").markup).not.toContain("Техника");
  expect(expenseCategoryOptionsHtml("Техника").markup).toContain("selected>История · Техника");
});

test("a saved change whose list does not come offers to load it again", async () => {
  const { server } = await openEditor();
  // Only the read that follows the write fails. With `times: 1` the retry button's read gets
  // through.
  server.switches.refuse({ method: "GET", path: "/api/expense-categories", times: 1 }, 500);
  await press("[data-expense-category-toggle=c1]");
  expect(status()).toContain("Изменение сохранено. Не удалось обновить список");
  find("#expenseCategoryRetry").click();
  await expect.poll(() => find("[data-expense-category-id=c1]").textContent).toContain("Отключена");
});

test("a manager has no tab, no editor and no write", async () => {
  const { server } = await mountScreen("settings", "manager");
  expect([find("#expenseCategoriesTabBtn").hidden, await globals.openExpenseCategoryEditor?.()]).toEqual([true, false]);
  expect((await server.api("manager").post("/api/expense-categories", { name: "Своя" })).status).toBe(403);
});
