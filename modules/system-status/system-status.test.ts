/*
 * Drives the settings screen in a real browser against a server running in the same process.
 * `openSystem` mounts the screen as the owner and opens the tab; its `stored` asks the server
 * directly, so a test can compare what is shown with what was saved. Failures and races are staged
 * through the server's switches, which cut or hold replies. Drawing follows the replies, so most
 * expectations poll, and a plain `expect` comes after a poll has shown that the step is done.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { UnclosedPenaltyJournal } from "../../contracts/approvals";
import { globals } from "../../lib/globals";
import { installWorker } from "../../lib/net/installation";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

const PENALTIES = { path: "/api/system/unclosed-penalties" };

const amount = () => find<HTMLInputElement>("#systemPenaltyAmount");
/**
 * `\s` also matches no-break spaces, so amounts such as «1 000 ₽» can be expected with plain ones.
 */
const textOf = (selector: string) => (find(selector).textContent ?? "").replace(/\s+/g, " ").trim();
const press = (selector: string) => find(selector).click();

async function openSystem(server = startInProcess()) {
  const mounted = await mountScreen("settings", "owner", { server });
  press("#systemStatusTabBtn");
  const stored = async () => (await server.api("owner").get<UnclosedPenaltyJournal>(PENALTIES.path)).body.config;
  return { ...mounted, stored };
}

test("the verdict, the stuck checks and each check in its city's currency", async () => {
  const server = startInProcess();
  const employee = server.world.cities.find(({ code }) => code === "aksai")?.employees[0]?.fullName ?? "";
  server.switches.deliverCheck({ employee, city: "aksai", amount: 4200 });
  const { state } = globals;
  const { host } = await openSystem(server);
  await expect.poll(() => textOf("#systemStatusSummary")).toContain("1/3 контуров зелёные · 2 проверить");
  expect(textOf("#systemStatusQueue")).toBe("6 требуют ручной проверки · 7 тех. событий");
  // The name runs straight into «Аксай» because they sit in neighbouring elements and
  // `textContent` joins these without a gap.
  expect(textOf("[data-system-check]")).toMatch(new RegExp(`^${employee}Аксай · Telegram 4 200 ₸`));

  press("[data-system-check]");
  await expect.poll(() => [state.route, host.city.code()]).toEqual(["today", "aksai"]);
  await expect.poll(() => textOf("#betaChecks .is-revealed")).toContain("4 200 ₸");
});

test("what could not be checked anew is not shown as healthy, and comes back by «Повторить»", async () => {
  const { server } = await openSystem();
  await expect.poll(() => textOf("#systemStatusComponents")).toContain("Работает");
  const down = server.switches.cut({ path: "/api/system/health" });
  press("#systemStatusRefresh");
  await expect.poll(() => textOf("#systemStatusComponents")).toContain("Статус не загрузился");
  // Needs no poll: the error and the rows share one container, so once the error stands there the
  // rows have been replaced.
  expect(textOf("#systemStatusComponents")).not.toContain("Работает");
  down.off();
  press("#systemStatusComponents [data-error-retry]");
  await expect.poll(() => textOf("#systemStatusComponents")).toContain("Работает");
});

// With an increment of 250 and a cap of 1000, 1500 is refused and 600 is shown as 600, 850 and
// 1000.
test("the rule is saved within its cap, and switching it off is never held up by a slip", async () => {
  const { toasts, stored } = await openSystem();
  await expect.poll(() => amount().value).toBe("500");
  expect([amount().disabled, textOf("#systemPenaltyState")]).toEqual([true, "Выключено"]);
  // The switch has to come first, since the amount is locked while the penalty is off.
  press("#systemPenaltyEnabled");
  await userEvent.fill(amount(), "1500");
  press("#systemPenaltySave");
  await expect.poll(() => textOf("#systemPenaltyConfig")).toContain("Первый штраф не может быть больше лимита 1 000 ₽");
  await userEvent.fill(amount(), "600");
  press("#systemPenaltySave");
  await expect.poll(() => textOf("#systemPenaltyState")).toBe("600 ₽ → 850 ₽ → 1 000 ₽ · 09:00");
  // Exactly one toast: the refused attempt with 1500 announced nothing.
  expect(toasts).toEqual(["Настройка штрафа сохранена"]);

  // Leaves a sum above the cap in the field and then switches off. The save must go through and
  // drop the 1500, so the stored amount is still the 600 from before.
  await userEvent.fill(amount(), "1500");
  press("#systemPenaltyEnabled");
  press("#systemPenaltySave");
  await expect.poll(() => textOf("#systemPenaltyState")).toBe("Выключено");
  expect(await stored()).toMatchObject({ enabled: false, amountRub: 600, incrementRub: 250, maxRub: 1000 });
});

test("a refresh leaves unsaved settings alone, and a read from before a save does not undo it", async () => {
  const { server, stored } = await openSystem();
  await expect.poll(() => amount().value).toBe("500");
  press("#systemPenaltyEnabled");
  await userEvent.fill(amount(), "700");
  await globals.loadSystemStatus();
  expect(amount().value).toBe("700");

  // Holds one read of the rule so that it answers with the state from before the save. Waiting for
  // `hit` makes sure that the request is under way before the button is pressed; otherwise the
  // order would be left to chance.
  const late = server.switches.holdReply({ ...PENALTIES, times: 1 });
  void globals.loadSystemStatus();
  await late.hit;
  press("#systemPenaltySave");
  await expect.poll(async () => (await stored()).amountRub).toBe(700);
  // Lets the outdated answer, which still says 500, arrive after the save of 700.
  late.off();
  await expect.poll(() => textOf("#systemPenaltyState")).toContain("700 ₽");
  await globals.loadSystemStatus();
  expect(amount().value).toBe("700");
});

test("an open form never switches the penalty on again that a colleague has switched off", async () => {
  const { server, stored } = await openSystem();
  await expect.poll(() => amount().value).toBe("500");
  press("#systemPenaltyEnabled");
  press("#systemPenaltySave");
  await expect.poll(() => textOf("#systemPenaltyState")).toContain("500 ₽");
  await userEvent.fill(amount(), "700");
  // The colleague writes straight to the server, so the open form still believes that the penalty
  // is on.
  await server.api("owner").send("PUT", "/api/system/unclosed-penalty-config", { ...(await stored()), enabled: false });
  press("#systemPenaltySave");
  await expect.poll(() => textOf("#systemPenaltyConfig")).toContain("уже изменил эти значения");
  expect(await stored()).toMatchObject({ enabled: false, amountRub: 500 });
  // The checkbox, not touched since the save, takes over the colleague's value, while the typed
  // 700 stays for the user to decide on.
  expect([find<HTMLInputElement>("#systemPenaltyEnabled").checked, amount().value]).toEqual([false, "700"]);
});

// The sum is stored without its coins, so the text typed differs from the value that comes back.
// "500,4" is the harder case: it ends as 500, the very amount the form began with.
test.each(["400,4", "500,4"])("a sum with small coins, %s, never puts a colleague's amount back", async (typed) => {
  const { server, stored } = await openSystem();
  await expect.poll(() => amount().value).toBe("500");
  press("#systemPenaltyEnabled");
  await userEvent.fill(amount(), typed);
  press("#systemPenaltySave");
  await expect.poll(async () => (await stored()).enabled).toBe(true);
  await expect.poll(() => amount().value).toBe(typed.slice(0, 3));
  const config = { ...(await stored()), amountRub: 800 };
  await server.api("owner").send("PUT", "/api/system/unclosed-penalty-config", config);
  // After this load the form must hold 800. Only the time is edited next, so a leftover of the
  // typed sum would show as a wrong amount in the store.
  await globals.loadSystemStatus();
  await userEvent.fill(find<HTMLInputElement>("#systemPenaltyTime"), "10:00");
  press("#systemPenaltySave");
  await expect.poll(async () => (await stored()).time).toBe("10:00");
  expect((await stored()).amountRub).toBe(800);
});

test("without its settings the penalty form cannot be used", async () => {
  const server = startInProcess();
  // Cut before the screen opens, so the form has had no rule at all.
  server.switches.cut(PENALTIES);
  await openSystem(server);
  await expect.poll(() => textOf("#systemPenaltyState")).toBe("Недоступно");
  // `:disabled` also matches a button that is disabled through its fieldset, which the button's
  // own `disabled` property does not tell.
  expect(find<HTMLButtonElement>("#systemPenaltySave").matches(":disabled")).toBe(true);
});

test("a browser that could not keep the app is told of, although the server is well", async () => {
  // The worker's registration is made to fail before the screen opens, because the failure is
  // looked up when the health reply is parsed.
  vi.spyOn(navigator.serviceWorker, "register").mockRejectedValue(new Error("no room"));
  await installWorker("/sw.js");
  await openSystem();
  await expect.poll(() => textOf("[data-system-component=installation]")).toMatch(/не установлено.*Перезагрузить/);
});
