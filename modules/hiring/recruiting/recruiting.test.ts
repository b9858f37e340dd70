/*
 * Drives the recruiting screen in a browser against an in-process server, and runs the parser
 * directly on a reply from it. Tests change records in the server's world or through its API, then
 * compare what the screen shows with what the server holds. Several expected numbers come from the
 * server's starting data, so a change there needs new numbers here.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { RecruitingWorkspace } from "../../../contracts/recruiting";
import { cityByCode } from "../../../server/ground/rights";
import { interviewsOf, leadsOf } from "../../../server/hiring/records";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { textOf } from "../../../tests/support/on-page";
import { inCity, parseWorkspace } from "./workspace";

const PATH = "/api/recruiting/workspace";
const press = (name: string) => page.getByRole("button", { name, exact: true }).first().click();
const search = (text: string) => page.getByRole("searchbox", { name: "Найти кандидата" }).fill(text);

test("a city's card agrees with the sidebar's count, also after a booking", async () => {
  const { server, reload } = await mountScreen("recruiting", "recruiter");
  const manager = server.api("manager");
  const booking = { city: "severogorsk", name: "Зоя", sourceCode: "avito", scheduledDate: TEST_DATE, time: "07:00" };
  await manager.post("/api/interviews", booking);
  await reload();
  // The sidebar's number comes from its own endpoint, so the test catches the two counts drifting
  // apart.
  const { interviewsToday } = (await manager.get(`/api/nav-counts?city=severogorsk&date=${TEST_DATE}`)).body;
  expect([interviewsToday, textOf("[data-city=severogorsk][data-scope=today] .figure")]).toEqual([3, "3"]);
});

test("whoever has waited longest for a promised call stands first, whichever city they live in", async () => {
  const server = startInProcess();
  // Deliberately out of order over the first three cities: the third city holds the oldest
  // promise, so a list grouped by city would fail.
  const promised = ["2026-06-03 18:00", "2026-06-04 09:00", "2026-06-02 12:00"];
  for (const [place, callbackAt] of promised.entries()) {
    // If a city had no lead, the assignment below would change a throwaway object and the check of
    // the names would fail.
    const lead = leadsOf(cityByCode(server.world, server.world.cities[place]?.code)).at(-1);
    Object.assign(lead ?? {}, { name: `Ждёт с ${callbackAt}`, status: "callback", callbackAt });
  }
  await mountScreen("recruiting", "owner", { server });
  await page.getByRole("tab", { name: "Сегодня" }).click();
  await page.getByRole("button", { name: /^Связаться/ }).click();
  const rows = [...document.querySelectorAll("#recruitingContent .board-row")];
  const names = rows.map((row) => row.querySelector(".candidate-name b")?.textContent);
  // Sorting as text is enough, since these dates run from year to minute with fixed widths.
  expect(names.slice(0, 3)).toEqual(promised.toSorted().map((callbackAt) => `Ждёт с ${callbackAt}`));
  const isDue = rows.map(({ textContent }) => textContent?.includes("Пора связаться"));
  // The due rows must form one block at the top. For true, true, false the last index 1 equals 2 -
  // 1; for true, false, true it is 2 and fails.
  expect(isDue.lastIndexOf(true)).toBe(isDue.filter(Boolean).length - 1);
});

test("a mark enters the meeting's city, and never overwrites a colleague's", async () => {
  const { server, host } = await mountScreen("recruiting", "owner");
  const code = host.state.cities[2]?.code;
  const [first, second] = interviewsOf(cityByCode(server.world, code));
  // Pressing the card's tile narrows the list to this city without entering it; the mark below
  // does the entering.
  document.querySelector<HTMLElement>(`[data-city=${code}][data-scope=today]`)?.click();
  await page.getByLabelText("Ещё", { exact: true }).first().click();
  await press("Пришёл");
  // A completed meeting leaves the list of those still ahead, so one row remains.
  await expect.poll(() => document.querySelectorAll("#recruitingContent .board-row").length).toBe(1);
  expect([host.city.code(), first?.status]).toEqual([code, "completed"]);

  // Changed behind the screen's back: the page still offers marks for a meeting that is already
  // cancelled.
  await server.api("owner").send("PATCH", `/api/interviews/${second?.id}`, { status: "cancelled" });
  await page.getByLabelText("Ещё", { exact: true }).first().click();
  await press("Не пришёл");
  await expect.poll(() => textOf("#recruitingStatus")).toContain("Изменение не подтверждено");
  // The colleague's status must survive, not merely the message appear.
  expect(second?.status).toBe("cancelled");
});

test("the search pages over all cities, finds a phone however it is written, and outlives a failed read", async () => {
  const { setOnline } = await mountScreen("recruiting", "owner");
  await page.getByRole("tab", { name: "Кандидаты" }).click();
  await press("Далее");
  expect(textOf("#recruitingContent .board-foot")).toContain("· 61–");
  await search("556 00 02");
  // No polling is needed, for typing redraws from data already read.
  expect(document.querySelectorAll("#recruitingContent .board-row")).toHaveLength(2);
  expect(textOf("#recruitingContent")?.match(/Есть другие записи/g)).toHaveLength(2);
  setOnline(false);
  await press("Обновить");
  await expect.poll(() => textOf("#recruitingStatus")).toContain("Показаны последние полученные данные");
  // The failed read must keep both the old rows and the search.
  expect(document.querySelectorAll("#recruitingContent .board-row")).toHaveLength(2);
});

test("a reply with a foreign city or a missing count is refused whole, and a booked lead is no duplicate", async () => {
  const { body } = await startInProcess().api("owner").get<RecruitingWorkspace>(PATH);
  const codes = body.cities.map(({ code }) => code);
  const { records } = inCity(parseWorkspace({ ...body }, codes), "severogorsk");
  expect(records.filter(({ isDuplicate }) => isDuplicate)).toHaveLength(2);
  // Leaving out the first code makes that city foreign to the reader.
  expect(() => parseWorkspace({ ...body }, codes.slice(1))).toThrow();
  // One null in one city is enough to refuse the whole reply.
  const statsByCity = { ...body.statsByCity, severogorsk: { ...body.statsByCity.severogorsk, noShowToday: null } };
  expect(() => parseWorkspace({ ...body, statsByCity }, codes)).toThrow();
});

test("a manager of one city gets no overview", async () => {
  // This role lacks the right to the overview, though it does have a city.
  await mountScreen("recruiting", "manager");
  expect(textOf("#recruitingStatus")).toBe("Сводка недоступна для этого профиля.");
});
