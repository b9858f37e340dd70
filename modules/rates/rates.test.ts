/*
 * Drives the settings page in a browser against a server in the same process, and checks both what
 * the page shows and what the server has kept. Most of the rates' tests start with `openRates`,
 * which loads the rates, opens their tab and hands back `stored`, a reading of the server that
 * goes past the page. A click on a save button returns before the save is done, so its result is
 * polled for. Only then are stored values compared.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { RateConfig } from "../../contracts/rates";
import { globals } from "../../lib/globals";
import { opsSettingsOf } from "../../server/home/ops-settings";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find, textOf } from "../../tests/support/on-page";

/**
 * Bound to the network's form, as a city's form has fields of the same names. Those are looked up
 * by #cityRatesForm.
 */
const field = (name: string) => find<HTMLInputElement>(`#ratesForm [name="${name}"]`);

/**
 * The server is started first and given to the screen, so that the page, `stored` and a
 * colleague's requests all meet the same data.
 */
async function openRates(login = "owner") {
  const server = startInProcess();
  const mounted = await mountScreen("settings", login, { server });
  await globals.setupRatesAdmin();
  find("#ratesTabBtn").click();
  // Reads as the owner whoever is signed in on the page. «?city=primorsk» asks for one city's
  // rates instead of the network's.
  const stored = async (query = "") => (await server.api("owner").get<RateConfig>(`/api/rates${query}`)).body;
  return { ...mounted, server, stored };
}

test("a fraction of a percent is kept, and bounds name their bands while they are typed", async () => {
  const { toasts, stored } = await openRates();
  await userEvent.fill(field("bound-Н-0"), "7 000");
  // The label follows the typing, before any save. The pattern takes any blank between the
  // thousands, a non-breaking one too.
  expect(find("#ratesGrid [data-rate-label='tier-Н-0']").textContent).toMatch(/^до 7\s000 ₽$/);
  // A decimal comma is typed here, and the number 32.5 is expected in the store.
  await userEvent.fill(field("tier-Н-0"), "32,5");
  find("#ratesSaveButton").click();
  await expect.poll(() => toasts).toContain("Проценты сохранены");
  expect((await stored()).tiers.Н?.[0]).toBe(32.5);
  expect((await stored()).bounds.Н?.[0]).toBe(7000);
});

// Each row gives a field, what is typed into it and the refusal expected. 101 lies just past the
// upper end, and 6000.5 must be refused, not rounded.
test.each([
  ["tier-Ш-1", "", "Все поля должны быть числом"],
  ["tier-Ш-1", "101", "Процент — от 0 до 100"],
  ["bound-Ш-0", "6000.5", "Границы должны быть целым числом (₽)"],
  ["bound-Ш-0", "12000", "Ш: первая граница должна быть меньше второй"],
])("%s of «%s»: %s", async (name, value, problem) => {
  const { stored } = await openRates();
  const before = await stored();
  await userEvent.fill(field(name), value);
  find("#ratesSaveButton").click();
  await expect.poll(() => find("#ratesForm").textContent).toContain(problem);
  // The whole config is compared, so a refused form may not have saved any part of itself.
  expect(await stored()).toEqual(before);
});

test("a colleague's new rate is not undone by a form that was open before, and what was typed beside it stays", async () => {
  const { server, stored } = await openRates();
  const { tiers } = await stored();
  // Posted after the page has drawn its form, so the form still holds the older first rate of Ш.
  await server.api("owner").post("/api/rates", { tiers: { Ш: [36, ...(tiers.Ш ?? []).slice(1)] } });
  await userEvent.fill(field("tier-Ш-0"), "20");
  await userEvent.fill(field("tier-Н-0"), "32");
  find("#ratesSaveButton").click();
  await expect.poll(() => find("#ratesForm").textContent).toContain("Другой руководитель уже изменил эти значения");
  // Н has no conflict of its own, yet it stays 30 in the store: one disputed field holds back the
  // whole save, while both typed values remain.
  expect([field("tier-Ш-0").value, field("tier-Н-0").value, (await stored()).tiers.Н?.[0]]).toEqual(["20", "32", 30]);
  expect(find("#ratesForm .field-theirs").textContent).toMatch(/^Виктор Лерант.*: 36/);
  find("#ratesForm [data-take-theirs]").click();
  expect([field("tier-Ш-0").value, document.querySelector(".field-theirs")]).toEqual(["36", null]);
  find("#ratesSaveButton").click();
  await expect.poll(async () => (await stored()).tiers.Н?.[0]).toBe(32);
  // After theirs was taken, the second save brings in 32 for Н and leaves the colleague's 36 as it
  // was.
  expect((await stored()).tiers.Ш?.[0]).toBe(36);
});

test("no rate is taken in while another is being saved; one typed right after stays, and is saved next", async () => {
  const { server, toasts, stored } = await openRates();
  // Holding the answer back keeps the form in the middle of a save for as long as the test needs.
  // `hit` is awaited first, so that the request is known to have arrived.
  const answer = server.switches.holdReply({ method: "POST", path: "/api/rates" });
  await userEvent.fill(field("tier-Н-0"), "32");
  find("#ratesSaveButton").click();
  await answer.hit;
  await expect.poll(() => field("tier-Н-1").readOnly).toBe(true);
  answer.off();
  await expect.poll(() => toasts).toContain("Проценты сохранены");
  await userEvent.fill(field("tier-Н-1"), "37.5");
  // Loads the rates again while 37.5 is typed but unsaved. The fresh reply must not overwrite it.
  await globals.setupRatesAdmin();
  expect(field("tier-Н-1").value).toBe("37.5");
  find("#ratesSaveButton").click();
  await expect.poll(async () => (await stored()).tiers.Н?.slice(0, 2)).toEqual([32, 37.5]);
});

test("the factory values take the place of what was typed and not saved", async () => {
  await openRates();
  await globals.openCitySettings({ code: "primorsk", title: "Приморск" });
  const own = find<HTMLInputElement>("#cityRatesForm [name='bound-Н-0']");
  await userEvent.fill(own, "7000");
  find("[data-reset-city-rates]").click();
  // The typed 7000 gives way to 6000, and the label beside it must follow though nobody typed that
  // number.
  expect(own.value).toBe("6000");
  expect(find("#cityRatesForm [data-rate-label='tier-Н-0']").textContent).toMatch(/^до 6\s000 ₽$/);
});

test("chats that can't be read say so in a city's settings, and come with the next try", async () => {
  const { server } = await mountScreen("settings", "owner");
  const fault = server.switches.refuse({ path: "/api/admin/tg-chats" }, 503);
  await globals.openCitySettings({ code: "primorsk", title: "Приморск" }, "chats");
  expect(textOf("#citySettingsDialog")).toContain("Не удалось загрузить чаты");
  // The refusal is lifted before the click, so the retry is the first request that can succeed.
  fault.off();
  find("#citySettingsChatsNotice [data-error-retry]").click();
  await expect.poll(() => find("#cityChatsForm").hidden).toBe(false);
});

test("one city's percent changes that city alone; who only sees rates can save none", async () => {
  const { toasts, stored, server } = await openRates();
  await globals.openCitySettings({ code: "primorsk", title: "Приморск" });
  await userEvent.fill(find("#cityRatesForm [name='tier-Н-0']"), "31");
  find("[data-save-city-rates]").click();
  await expect.poll(() => toasts).toContain("Ставки сохранены");
  // 31 for the city against 30 for the network shows that the save reached only the city.
  expect([(await stored("?city=primorsk")).tiers.Н?.[0], (await stored()).tiers.Н?.[0]]).toEqual([31, 30]);
  // The same server goes to the observer's screen, so the second half looks at the data that the
  // owner has just changed.
  await mountScreen("settings", "observer", { server });
  await globals.setupRatesAdmin();
  expect([field("tier-Н-0").disabled, find("#ratesSaveButton").hidden]).toEqual([true, true]);
  await globals.openCitySettings({ code: "primorsk", title: "Приморск" });
  expect([find("#cityRatesHint").textContent, find("#cityChatsForm").hidden]).toEqual([
    "Только просмотр ставок города",
    true,
  ]);
});

test("the share of new cities is asked about while running ones go by it, with whom it pays", async () => {
  const server = startInProcess();
  const [city] = server.world.cities;
  // A zero share makes the first city go by that of new cities. The question about running cities
  // depends on it.
  if (city) city.shares.admin = 0;
  await mountScreen("settings", "owner", { server });
  find("#ratesTabBtn").click();
  await expect.poll(() => document.querySelector("#opsSettingsForm [name=newCityAdminPct]")).not.toBeNull();
  const save = async (percent: string, answer: string) => {
    await userEvent.fill(find("#opsSettingsForm [name=newCityAdminPct]"), percent);
    find("#opsSaveButton").click();
    await expect.poll(() => textOf("#confirmDialog[open]")).toContain("Северогорск (Ольга Громова)");
    find(answer).click();
  };
  await save("20", "#confirmCancelBtn");
  // The dialog has to be gone before the stored 35 is checked and before the next attempt looks
  // for a dialog of its own.
  await expect.poll(() => document.querySelector("#confirmDialog[open]")).toBeNull();
  expect(opsSettingsOf(server.world).newCityAdminPct).toBe(35);
  await save("25", "#confirmOkBtn");
  await expect.poll(() => opsSettingsOf(server.world).newCityAdminPct).toBe(25);
});
