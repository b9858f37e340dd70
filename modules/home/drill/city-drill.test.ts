/*
 * Opens the city card through `openHomebCityDrill` in a mounted screen and compares its text with
 * the `finance` part of the `/api/work-day` reply, so the expected sums follow the server's data
 * instead of being written down here. One test reopens the card after a new check, then with the
 * dashboard read cut, then with it refused. The others cover the picked date and currency, the
 * arithmetic of the finance lines, and Home, where the same call leads to the workday.
 */
import { expect, test } from "vitest";
import type { WorkDayReply } from "../../../contracts/workday-api";
import { sumOf } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { type InProcessServer, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { DASHBOARD_READ, find, findAll, pickDate, textOf, written } from "../home.fixture";

/**
 * Asks as the owner whatever role the screen is mounted for; the first test mounts a manager.
 */
async function financeOf(server: InProcessServer, city: string, date: string) {
  return (await server.api("owner").get<WorkDayReply>(`/api/work-day?city=${city}&date=${date}`)).body.finance;
}

test("every opening shows the workday's money as it is now, and a failed one shows none", async () => {
  const { server, toasts } = await mountScreen("summary", "manager");
  await globals.openHomebCityDrill("severogorsk");
  find("#homebCityDrill [data-dialog-dismiss]").click();
  await expect.poll(() => findAll("#homebCityDrill[open]")).toEqual([]);

  // The check arrives between two openings, so a card that kept the figures of the first opening
  // would fail the comparison below.
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  await globals.openHomebCityDrill("severogorsk");
  const { oborot, transfer } = await financeOf(server, "severogorsk", TEST_DATE);
  expect(textOf(".drill-figures")).toContain(`Сбор ${written(oborot)}`);
  expect(textOf('[data-key="finance"]')).toMatch(new RegExp(`^Финансы дня .*Отправка ${written(transfer)}$`));
  expect(server.switches.requests({ path: "/api/live-board" })).toEqual([]);
  find("#homebCityDrill [data-dialog-dismiss]").click();
  await expect.poll(() => findAll("#homebCityDrill[open]")).toEqual([]);

  // The saved copy has to exist before the read is cut, or the next opening would have nothing to
  // fall back on.
  await globalThis.TarkelOfflineReads?.whenReadSaved(`/api/dashboard?date=${TEST_DATE}&fin=1`);
  const cut = server.switches.cut(DASHBOARD_READ);
  await globals.openHomebCityDrill("severogorsk");
  expect(textOf("#homebCityDrill")).toMatch(/Сохранённые данные.*Сбор \d/);
  // Lifted before the next step, so that the last opening meets the 500 and not the cut.
  cut.off();
  find("#homebCityDrill [data-dialog-dismiss]").click();
  await expect.poll(() => findAll("#homebCityDrill[open]")).toEqual([]);

  server.switches.refuse(DASHBOARD_READ, 500);
  // Counted before the opening: an equal count afterwards shows that the refusal added no toast.
  const told = toasts.length;
  await globals.openHomebCityDrill("severogorsk");
  expect([textOf(".drill-figures"), toasts.length]).toEqual([
    "Сбор — Выходы — Чистыми — Отправка — в кассу компании",
    told,
  ]);
});

test("the card is of the date picked on Home, in its city's currency, and leads to that workday", async () => {
  const { server, host, open } = await mountScreen("home", "owner");
  pickDate("2026-07-10");
  await open("summary");
  await globals.openHomebCityDrill("aksai");
  const { oborot, transfer } = await financeOf(server, "aksai", "2026-07-10");
  expect(textOf("#homebCityDrill")).toContain("Город · 10 июля Аксай");
  expect(textOf(".drill-figures")).toContain(`Сбор ${written(oborot, "₸")}`);
  expect(textOf('[data-key="finance"]')).toContain(`Отправка ${written(transfer, "₸")}`);

  find('[data-homeb-drill-go="#today"]').click();
  await expect.poll(() => host.state).toMatchObject({ route: "today", summaryCity: "aksai", date: "2026-07-10" });
  expect(findAll("#homebCityDrill[open]")).toEqual([]);
});

test("the lines account for the way from the turnover to the transfer, with referrals and a regional director", async () => {
  const { server, open } = await mountScreen("home", "owner");
  pickDate("2026-07-04");
  await open("summary");
  await globals.openHomebCityDrill("primorsk");
  const { oborot, transfer, referralBonus, regionalDirectorShare } = await financeOf(server, "primorsk", "2026-07-04");
  // The smaller of the two being above zero means that both are, so the sum below really includes
  // a referral and a director's share.
  expect(Math.min(referralBonus, regionalDirectorShare)).toBeGreaterThan(0);
  // Everything but digits goes, a minus sign too, so each line counts by its size: «−1 200 ₽»
  // becomes 1200.
  const amounts = findAll('[data-key="finance"] b').map(({ textContent }) => Number(textContent?.replace(/\D/g, "")));
  // `pop` also takes the transfer off the list, which the next sum relies on. With a turnover of
  // 1000 and a transfer of 600, the remaining lines must make 400.
  expect(amounts.pop()).toBe(transfer);
  expect(sumOf(amounts, Number)).toBe(oborot - transfer);
});

test("on Home there is no card: the city's workday opens", async () => {
  const { host } = await mountScreen("home", "owner");
  await globals.openHomebCityDrill("aksai");
  expect(host.state).toMatchObject({ route: "today", summaryCity: "aksai", date: TEST_DATE });
  expect(findAll("#homebCityDrill[open]")).toEqual([]);
});
