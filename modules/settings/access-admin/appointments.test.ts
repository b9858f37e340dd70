/*
 * Checks the appointments list on the settings screen as the owner. A colleague's change is made
 * behind the screen's back, so that the owner's choice meets data newer than what is shown. The
 * other tests look at what stays in the list when the city changes and at the link that opens it
 * unfolded.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { globals } from "../../../lib/globals";
import { find } from "../../../page/page.fixture";
import { leaderOf } from "../../../server/cities/leaders";
import { cityByCode } from "../../../server/ground/rights";
import { mountScreen } from "../../../tests/support/mount-screen";

/** Answers what was asked first. */
async function appoint(name: string, person: string): Promise<string | null> {
  // Row keys end in a space and the post's name, so the suffix selector finds the post whichever
  // city is shown.
  await userEvent.selectOptions(find(`#cityAppointments [data-key$=" ${name}"] select`), person);
  find(`[data-city-post="${name}"]`).click();
  await expect.poll(() => find<HTMLDialogElement>("#confirmDialog").open).toBe(true);
  // Read before the click, because a second question may replace the text in the same dialog.
  const { textContent } = find("#confirmDialog");
  find("#confirmOkBtn").click();
  return textContent;
}

test("the owner names a city's leader and who holds its region; a colleague's choice is not overwritten unseen", async () => {
  const { server, toasts } = await mountScreen("settings", "owner");
  const city = cityByCode(server.world, "kedrovsk");
  find("#usersTabBtn").click();
  await page.getByLabelText("Показать аккаунты города").selectOptions("Кедровск");
  const summary = find("#cityAppointments summary");
  await expect.poll(() => summary.textContent).toContain("Руководитель города: Никто не назначен");
  summary.click();
  const { id: tgId } = server.account("regional2");
  // The owner's list is already loaded, so this appointment is unknown to it and has to surface as
  // a second question.
  await server.api("director").post("/api/director/city-leader", { city: city.code, tgId });
  await appoint("leader", "Инна Ракитина");
  await expect.poll(() => find("#confirmDialog").textContent).toContain("Глеб Зорвика: «Айгуль Сарсенова»");
  find("#confirmOkBtn").click();
  await expect.poll(() => toasts).toEqual(["Назначение сохранено"]);
  expect(leaderOf(city)?.fullName).toBe("Инна Ракитина");

  // Changes the server's city directly. The first question still names the holder on show, and the
  // second one the colleague's. That login is not among the candidates, so it appears as it is.
  city.regionalTelegram = "regional";
  expect(await appoint("regional_tg", "Никто не назначен")).toContain("Сейчас: Айгуль Сарсенова.");
  await expect.poll(() => find("#confirmDialog").textContent).toContain("Коллега: «regional»");
  find("#confirmOkBtn").click();
  await expect.poll(() => toasts[1]).toBe("Назначение сохранено");
  expect(city.regionalTelegram).toBe("");
});

test("a person who was chosen for one city does not stand as another's", async () => {
  await mountScreen("settings", "owner");
  find("#usersTabBtn").click();
  const cities = page.getByLabelText("Показать аккаунты города");
  const regional = () => find<HTMLSelectElement>('#cityAppointmentsBody [data-key$=" regional_tg"] select');
  await cities.selectOptions("Заречье");
  await expect.poll(() => regional().selectedOptions[0]?.text).toBe("Роман Юрьев");
  await cities.selectOptions("Северогорск");
  // Sets the select without saving. Coming back to the first city must show its stored holder, not
  // this leftover.
  regional().value = "";
  await cities.selectOptions("Заречье");
  expect(regional().selectedOptions[0]?.text).toBe("Роман Юрьев");
});

test("whoever comes to name a city's leader finds the list unfolded", async () => {
  await mountScreen("settings", "owner");
  await globals.openTeamAccessCity("aksai", { section: "appointments" });
  expect(find("#cityAppointments").matches("[open]")).toBe(true);
});
