/*
 * Drives the real settings screen as the owner, entering both times through `openTeamAccessCity`,
 * and checks the server's accounts afterwards. One test takes away a manager's cities and follows
 * the warnings up to the closed account; the other creates an account for a city without a manager
 * and expects a blank form after it.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { globals } from "../../../lib/globals";
import { cityByCode } from "../../../server/ground/rights";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find } from "../../../tests/support/on-page";

test("whoever takes the last city reads what is left behind, and is asked before the account closes", async () => {
  const { server } = await mountScreen("settings", "owner");
  const account = server.account("manager");
  // Makes the manager this city's regional as well, a duty that unticking the city does not end.
  cityByCode(server.world, "kedrovsk").regionalTelegram = "manager";
  await globals.openTeamAccessCity("kedrovsk", { section: "access", login: "manager" });
  const dialog = find<HTMLDialogElement>("#accessDialog");
  await expect.poll(() => dialog.open).toBe(true);
  // `querySelectorAll` gives a static list, so unticking in the loop does not shorten it despite
  // the `:checked` selector.
  const ticked = document.querySelectorAll<HTMLInputElement>("#accessCities :checked");
  // The own city, and the one from which the dialog was opened.
  expect(ticked.length).toBe(2);
  for (const city of ticked) city.click();
  expect(find("#accessOutcome").textContent).toContain("Без руководителя останется: Северогорск.");
  expect(find("#accessOutcome").textContent).toContain("Доля регионала и дальше пойдёт этому человеку: Кедровск.");

  find("#accessForm [type=submit]").click();
  await expect.poll(() => find("#confirmDialog").textContent).toContain("Закрыть вход этому человеку?");
  // Until the question is answered the account has to stay open.
  expect(account.isClosed).toBeFalsy();
  find("#confirmOkBtn").click();
  await expect.poll(() => account.isClosed).toBe(true);
});

test("the link from a city without a manager ends with their account, and an empty form for the next one", async () => {
  const { server } = await mountScreen("settings", "owner");
  await globals.openTeamAccessCity("aksai", { section: "access", lacksManager: true });
  const dialog = page.getByRole("dialog", { name: "Доступ и безопасность" });
  const login = dialog.getByLabelText("Логин", { exact: true });
  const name = dialog.getByLabelText("Имя и фамилия");
  // Whoever begins to type at once must not choose another action.
  await expect.element(name).toHaveFocus();
  await userEvent.fill(name, "Ида Новикова");
  // Typed with capitals on purpose: the account is created as "ida.n".
  await userEvent.fill(login, "Ida.N");
  await userEvent.fill(dialog.getByLabelText("Новый пароль"), "тайна-1234");
  await dialog.getByRole("button", { name: "Сохранить предложение" }).click();
  await expect.element(dialog.getByRole("status")).toHaveTextContent("Аккаунт создан: @ida.n");
  expect(server.account("ida.n")).toMatchObject({ fullName: "Ида Новикова", cities: ["aksai"] });
  // The form starts over for the next person, so the city that came with the link is not ticked
  // again.
  await expect.element(login).toHaveValue("");
  await expect.element(dialog.getByRole("checkbox", { name: "Аксай" })).not.toBeChecked();
});
