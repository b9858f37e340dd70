/*
 * Runs the weather surfaces in a real browser page against an in-process server: the workday line,
 * the day editor's weather block, the hero and the strip. The tests mount a screen or a bare
 * section, then steer the server's answers through its switches, which hold, refuse or cut a
 * request. A switch has to be set before the action that asks, or the ordinary answer gets through
 * first. What a surface shows is read from the page, and whether it asked again is read from the
 * number of requests the server counted.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { WeatherReport } from "../../contracts/weather";
import { cityWallClockToMs } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { find } from "../../tests/support/on-page";

const WEATHER = { path: "/api/weather" };
const LINE = "#workdayWeatherWidget";
const UNAVAILABLE = "Погода временно недоступна";

/**
 * While the selector finds nothing the text is undefined, which fails the check and leads to
 * another try, so a surface may appear late. After 15 seconds the last failure counts.
 */
const shows = (selector: string, text: string) =>
  expect.poll(() => document.querySelector(selector)?.textContent, { timeout: 15_000 }).toContain(text);
/**
 * Counts the owner's requests only, so a direct read under another login, such as the admin's in
 * the first test, does not disturb the number.
 */
const asked = (server: InProcessServer) => server.switches.requests({ ...WEATHER, login: "owner" }).length;

function section(): HTMLElement {
  const element = document.body.appendChild(Object.assign(document.createElement("section"), { hidden: true }));
  onTestFinished(() => element.remove());
  return element;
}

function mountLine(element: HTMLElement, city: string) {
  return globals.mountWorkdayWeather(element, { city, date: TEST_DATE, title: city, hidden: false });
}

test("the workday and the editor show the same day, and the line moves nothing and is not asked for by a repaint", async () => {
  const server = startInProcess();
  const { today } = (await server.api("admin").get<WeatherReport>("/api/weather?city=primorsk")).body;
  const rain = `${today.precipitationAmountMm?.toLocaleString("ru-RU")} мм`;
  // Held before the screen is mounted, since otherwise the answer could replace the loading text
  // before the test sees it.
  const held = server.switches.hold(WEATHER);
  const { reload } = await mountScreen("today", "owner", { server, city: "primorsk" });
  // Measured from the top of the page element and not from the window, so scrolling between the
  // two readings cannot change the result.
  const boardTop = () =>
    find("#betaBoard").getBoundingClientRect().top - find("#todayPage").getBoundingClientRect().top;
  const before = boardTop();
  await shows(LINE, "Загружаю погоду сейчас");
  held.off();
  await shows(LINE, rain);
  expect(boardTop()).toBe(before);
  await reload();
  expect(asked(server)).toBe(1);

  await globals.openDayPlan({ city: "primorsk", date: "today" });
  await shows(".dp-weather", rain);
});

test("with the weather failing both say so, and each can ask again", async () => {
  const server = startInProcess();
  const failing = server.switches.refuse(WEATHER, 500);
  const { reload, toasts } = await mountScreen("today", "owner", { server });
  await shows(LINE, UNAVAILABLE);
  await reload();
  expect(asked(server)).toBe(1);
  await globals.openDayPlan({ city: "severogorsk", date: "tomorrow" });
  await shows(".dp-weather", "Не удалось загрузить прогноз");
  // A failed forecast must not block the plan itself: the note field stays usable, and the failure
  // is told in place without a toast.
  expect(find("[data-dp-row] [name=note]").matches(":disabled")).toBe(false);
  expect(toasts).toEqual([]);

  failing.off();
  await userEvent.click(find("[data-dp-weather-retry]"));
  await shows(".dp-weather", "°C");
  await globals.openDayPlan({ city: "severogorsk", date: "2026-07-25" });
  await shows(".dp-weather", "Для этой даты прогноза пока нет");
  await userEvent.click(find("[data-dp-close]"));
  await userEvent.click(find("[data-weather-refresh]"));
  await shows(LINE, "Закат");
  // The button that was clicked still has the focus after the repaint, so a keyboard user does not
  // lose their place.
  expect(document.activeElement).toBe(find("[data-weather-refresh]"));
});

test("the line drops a late answer, refuses another city's, and asks anew after the city's midnight", async () => {
  const { server } = await mountScreen("weather", "owner");
  const line = section();
  // The pattern catches only requests for primorsk. The mount for severogorsk is therefore
  // answered first, and the older call finishes last.
  const slow = server.switches.hold({ path: /city=primorsk/ });
  const late = mountLine(line, "primorsk");
  await mountLine(line, "severogorsk");
  slow.off();
  await late;
  expect(line.querySelector(".weather-update")?.textContent).toContain("Северогорск");

  // A successful status with another city's code in the body. The line asked for aksai, so it has
  // to show the absence text and not the foreign report.
  server.switches.refuse({ ...WEATHER, times: 1 }, 200, { available: true, city: { code: "severogorsk" } });
  await mountLine(line, "aksai");
  expect(line.textContent).toContain(UNAVAILABLE);

  const zone = server.world.cities[0]?.timezone;
  const counts = [];
  // 23:57, 23:59 and 00:01 by the city's clock. The second mount adds no request because the
  // report is still good; the third does, although only four minutes have passed since the first,
  // because the city's day has changed.
  for (const minutes of [-3, -1, 1]) {
    vi.setSystemTime(cityWallClockToMs("2026-07-17", "00:00", zone) + minutes * 60_000);
    await mountLine(line, "severogorsk");
    counts.push(asked(server));
  }
  expect(counts).toEqual([4, 4, 5]);
});

test("hero and strip share one request, follow the city, and stop with their visit", async () => {
  const { server, selectCity } = await mountScreen("weather", "owner");
  const [hero, strip, visit] = [section(), section(), new AbortController()];
  // Both are mounted at the same moment on purpose: the count of 1 below shows that they wait for
  // one request, and that an unforced refresh adds none.
  await Promise.all([globals.mountWeatherHero(hero, visit.signal), globals.mountWeatherStrip(strip, visit.signal)]);
  await globals.refreshWeather();
  expect(hero.textContent).toContain("Погода · Северогорск");
  expect([hero.hidden, strip.querySelectorAll(".weather-day").length, asked(server)]).toEqual([false, 3, 1]);
  const hours = [...hero.querySelectorAll(".weather-day:first-child time")].map((time) => time.textContent);
  expect([hours[0], hours.at(-1)]).toEqual(["06:00", "23:00"]);

  await selectCity("primorsk");
  await expect.poll(() => hero.textContent).toContain("Нужен план Б");
  server.switches.cut(WEATHER);
  expect(await globals.refreshWeather(true)).toBe(false);
  expect(strip.textContent).toContain(UNAVAILABLE);
  visit.abort();
  // Counted after the abort, so an equal number afterwards means that even a forced refresh asks
  // nothing once the visit has ended.
  const before = asked(server);
  await globals.refreshWeather(true);
  expect(asked(server)).toBe(before);
});

test("a recruiter gets no hero, and only a secure source becomes a link", async () => {
  const hero = section();
  const { server, host } = await mountScreen("weather", "recruiter");
  await globals.mountWeatherHero(hero, host.signal);
  // Counted without a login, so zero means that nobody asked at all, and not merely that the owner
  // did not.
  expect([hero.hidden, server.switches.requests(WEATHER).length]).toEqual([true, 0]);

  const owner = await mountScreen("weather", "owner", { server });
  await globals.mountWeatherHero(hero, owner.host.signal);
  const links = [];
  // The scheme is accepted in capitals and the address is kept as written. The script address
  // produces no link element, hence undefined in the second place.
  for (const source of ["HTTPS://example.org/", "javascript:alert(1)"]) {
    server.switches.refuse({ ...WEATHER, times: 1 }, 200, { available: true, source });
    await globals.refreshWeather(true);
    links.push(hero.querySelector("footer a")?.getAttribute("href"));
  }
  expect(links).toEqual(["HTTPS://example.org/", undefined]);
});
