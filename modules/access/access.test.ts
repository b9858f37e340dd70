/*
 * Runs the settings screen in a browser as the owner, against a test server whose state the tests
 * read directly. Two tests lend and take back cities, and one creates a key. What the page paints
 * is compared with what the server holds, and a dropped reply stands for a lost connection. Texts
 * that depend on a request are polled, since they appear some time after the press.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { globals } from "../../lib/globals";
import { find } from "../../page/page.fixture";
import { tokensOf } from "../../server/tokens/routes";
import { mountScreen } from "../../tests/support/mount-screen";

/**
 * The same name, «Дать город», both opens the dialog and sends its form, so the last match is the
 * one to press while the dialog is open.
 */
const press = (name: string) => page.getByRole("button", { name, exact: true }).last().click();
/**
 * A missing element reads as no text instead of throwing, so a poll may begin before the element
 * is painted.
 */
const textOf = (selector: string) => document.querySelector(selector)?.textContent?.replace(/\s+/g, " ") ?? "";
const lent = () => textOf("#accessDelegationsList");
const secret = () => textOf("#apiTokenSecret code");

test("a city is lent once although the first reply was lost, and is taken back", async () => {
  const { server, toasts } = await mountScreen("settings", "owner");
  find("#usersTabBtn").click();
  await expect.poll(lent).toContain("Инна Ракитина");
  await press("Дать город");
  await page.getByLabelText("Кому").selectOptions("Ольга Громова");
  const cities = [...find<HTMLSelectElement>("#accessDelegationForm [name=city]").options].map(({ text }) => text);
  // The city that the manager already holds, severogorsk, is not among the options.
  expect(cities).toEqual(["Выбери город", "Приморск", "Заречье", "Кедровск", "Аксай"]);
  await page.getByRole("dialog").getByLabelText("Город").selectOptions("Аксай");
  await page.getByLabelText("Последний день").fill("2026-07-18");
  const lost = server.switches.dropReply({ path: "/api/access-delegations", method: "POST", times: 1 });
  await press("Дать город");
  await expect.poll(() => textOf("#accessDelegationForm [role=alert]")).not.toBe("");
  lost.off();
  await press("Дать город");
  await expect.poll(lent).toMatch(/Ольга Громовадо 18 июля включительно .*Аксай/);
  // Two presses leave one toast and one "aksai": the repeat after the lost reply neither lends
  // twice nor reports twice.
  expect([toasts, server.account("manager").cities]).toEqual([["Город открыт на время"], ["severogorsk", "aksai"]]);

  find("[data-delegation-revoke]").click();
  await page.getByRole("dialog").getByRole("button").last().click();
  await expect.poll(lent).not.toContain("Ольга Громова");
  expect(server.account("manager").cities).toEqual(["severogorsk"]);
});

test("a city that was lent once more is taken back once more, also after a press that got no answer", async () => {
  const { server, toasts } = await mountScreen("settings", "owner");
  const { accountId, cities } = server.account("manager2");
  const grant = { targetRef: `a:${accountId}`, city: "primorsk", expiresOn: "2026-07-20" };
  find("#usersTabBtn").click();
  // Limited to one reply, so only the first turn's revoke goes unanswered and the second gets
  // through normally.
  server.switches.dropReply({ path: /^\/api\/access-delegations\/.*revoke$/, times: 1 });
  for (const turn of [1, 2]) {
    await expect.poll(lent).toContain("Приморск");
    find("[data-delegation-revoke]").click();
    await page.getByRole("dialog").getByRole("button").last().click();
    // Both presses leave a toast, the unanswered one too, so the number of toasts equals the turn
    // and shows that the handler has finished.
    await expect.poll(() => toasts).toHaveLength(turn);
    expect(server.account("manager2").cities).toEqual(cities.filter((code) => code !== "primorsk"));
    if (turn === 2) return;
    expect((await server.api("owner").post("/api/access-delegations", grant)).status).toBe(200);
    // The loan was made through the API, past the page, so the list has to be read again before
    // the next turn can find its row.
    await globals.loadAccessDelegations();
  }
});

test("a key's secret is shown until it is put away, and never again", async () => {
  const { server, reload } = await mountScreen("settings", "owner");
  find("#integrationsTabBtn").click();
  await press("Создать ключ");
  expect(textOf("#tokenCreateForm [role=alert]")).toBe("Назови, для чего этот ключ");
  await page.getByLabelText("Для чего ключ").fill("Табло");
  await press("Создать ключ");
  await expect.poll(secret).toMatch(/^tarkel_\w{48}$/);
  const shown = secret();
  // The secret must still be on screen after this; only «Готово» puts it away.
  await reload();
  expect(secret()).toBe(shown);
  await press("Готово");
  await expect.poll(() => textOf("#apiTokensList")).toContain(`Табло …${shown.slice(-4)}`);
  expect(document.body.innerHTML).not.toContain(shown);
  // One key, not two: the press with an empty name created nothing.
  expect(tokensOf(server.world)).toHaveLength(1);
});
