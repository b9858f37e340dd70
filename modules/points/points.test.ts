/*
 * Mounts the points screen in a real browser against a server running in the same process, and
 * judges it by the page's text and elements, the toasts and what the server holds. Leaflet is put
 * in place before each test, and the keyed provider is played by small classes in the one test
 * that needs it. Where a test mounts again with the same server, it checks what outlives a mount.
 * Whatever arrives after the mount is awaited with `expect.poll`, so a plain `expect` belongs only
 * where the state is already settled.
 */
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { AnalysisSheet, PointCoordsReply } from "../../contracts/analysis";
import { MAPS } from "../../lib/settings";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { lookIn } from "../../tests/support/on-page";

const { find } = lookIn("#pointsPage");

const COORDS = { path: /^\/api\/point-coords/ };
const UNBOUND = "[data-pb-bind]";

const count = (selector: string) => document.querySelectorAll(`#pointsPage ${selector}`).length;
/**
 * A missing element reads as empty text, so a poll can wait for one that isn't drawn yet.
 */
const textOf = (selector: string) => document.querySelector(`#pointsPage ${selector}`)?.textContent ?? "";
/**
 * Joins all digits, so "12 345" gives 12345 and text without digits gives 0. A decimal mark is
 * dropped too, "1,5" becoming 15, so use it for whole sums.
 */
const digits = (text: string | null | undefined) => Number((text ?? "").replace(/\D/g, ""));

/**
 * The path is put together at run time, and the mark inside keeps Vite from trying to analyse the
 * import.
 */
function importSource(path: string): Promise<object> {
  return import(/* @vite-ignore */ `/node_modules/leaflet/dist/${path}`);
}

/** On free ground, `right` of the map's centre. */
function clickMap(right: number): void {
  // The events are sent to the map's own element, so a pin that happens to lie at that spot
  // doesn't receive them. In a map 600 wide that starts at 100, `right` of 30 gives an x of 430.
  const map = find("#pbMapHost > div");
  const { left, top, width } = map.getBoundingClientRect();
  const at = { clientX: left + width / 2 + right, clientY: top + 12, bubbles: true };
  for (const type of ["mousedown", "mouseup", "click"]) map.dispatchEvent(new MouseEvent(type, at));
}

beforeEach(async () => {
  await page.viewport(1440, 900);
  // The stubbed asset loader below only answers true, while the tile map takes the library from
  // this global; both are needed for it to start.
  Reflect.set(globalThis, "L", await importSource("leaflet-src.esm.js"));
  await importSource("leaflet.css");
  vi.stubGlobal("TarkelEnsureMapAssets", async () => true);
  MAPS.tiles = "";
});

it("the points add up to the month's takings, on the board, in the table and in its rail", async () => {
  const { server } = await mountScreen("points", "manager");
  const sheet = (await server.api("manager").get<AnalysisSheet>("/api/analysis?city=severogorsk")).body;
  // The server's own total row is the measure for all three places on the page.
  const takings = sheet.rows.find(({ isTotal }) => isTotal)?.cells[9];
  expect(digits(textOf("#pbStrip .figure"))).toBe(takings);

  find("[data-presentation=classic]").click();
  const cells = [...document.querySelectorAll<HTMLElement>('#pointsTable tbody [data-col="4"]')];
  // Just the last node of each cell is read, so other text in the cell doesn't get into the sum.
  expect(cells.reduce((sum, { lastChild }) => sum + digits(lastChild?.textContent), 0)).toBe(takings);
  expect(digits(textOf("#pointsRail strong"))).toBe(takings);
  await userEvent.fill(find("[data-note-key]"), "Ремонт на Причале");
  // A second mount with the same server: the table must still be the chosen presentation and the
  // note must still be there.
  await mountScreen("points", "manager", { server });
  expect(count("#pointsBoard:not([hidden])")).toBe(0);
  expect(find("[data-note-key]")).toHaveProperty("value", "Ремонт на Причале");
});

it("another month or city that fails shows no figure of the last one", async () => {
  const { server, selectCity } = await mountScreen("points", "owner");
  // Refused only after the mount, so the first month is already drawn and could be left standing
  // by mistake.
  server.switches.refuse({ path: /^\/api\/points-analysis/ }, 500);
  find('[data-month="2026-06"]').click();
  await expect.poll(() => textOf("#pointsNotice")).toContain("Не удалось загрузить лист «Анализ Точек».");
  expect(count("#pointsBoard:not([hidden])")).toBe(0);
  find('[data-month="2026-07"]').click();
  // The refusal is still in force, so the new city's month fails as well.
  await selectCity("primorsk");
  expect(count("#pointsBoard:not([hidden])")).toBe(0);
});

it("a click on the map binds a point for good; a lost reply says so and leaves the next click to succeed", async () => {
  const { server, toasts } = await mountScreen("points", "manager");
  await expect.poll(() => count(".map-pin")).toBeGreaterThan(1);
  expect(textOf("#pbMapGround")).toBe("Подложка карты недоступна");
  const [pins, missing] = [count(".map-pin"), count(UNBOUND)];
  // Read before the click, since the name is needed later for the toast and for the saved
  // coordinates.
  const name = find(UNBOUND).dataset.pbBind ?? "";
  find(UNBOUND).click();
  // The first click loses its reply and must be reported as not saved; the point stays chosen, so
  // the second click needs no new press of the bind button.
  const lost = server.switches.dropReply({ ...COORDS, method: "POST" });
  clickMap(30);
  await expect.poll(() => toasts.at(-1)).toMatch(/^Координаты НЕ сохранились: ./);
  lost.off();
  clickMap(60);
  await expect.poll(() => toasts.at(-1)).toBe(`Точка «${name}» привязана к карте`);
  // One point changes sides: 5 pins with 3 unbound become 6 with 2.
  expect([count(".map-pin"), count(UNBOUND)]).toEqual([pins + 1, missing - 1]);
  const { coords } = (await server.api("manager").get<PointCoordsReply>("/api/point-coords?city=severogorsk")).body;
  expect(coords[name]).toBeDefined();
  // A fresh mount draws from what the server kept, not from what the page remembered.
  await mountScreen("points", "manager", { server });
  await expect.poll(() => count(".map-pin")).toBe(pins + 1);
});

it("Enter on the map puts the point in its middle", async () => {
  const { toasts } = await mountScreen("points", "manager");
  await expect.poll(() => count(".map-pin")).toBeGreaterThan(1);
  find(UNBOUND).click();
  // Focus goes to the map itself, so the whole binding is done without a pointer on it.
  find("#pbMapHost > [tabindex]").focus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => toasts.at(-1)).toMatch(/привязана к карте$/);
});

it("another city ends the binding: no point gets its place in the wrong one", async () => {
  const { server, selectCity } = await mountScreen("points", "owner");
  await expect.poll(() => count(UNBOUND)).toBeGreaterThan(0);
  find(UNBOUND).click();
  expect(count(".points-bind")).toBe(1);
  await selectCity("primorsk");
  // Waits until the new city's map is visible with its pins; otherwise the click could come too
  // early to prove anything.
  await expect.poll(() => count("#pointsBoard:not([hidden]) .map-place:not([hidden]) .map-pin")).toBeGreaterThan(0);
  expect(count(".points-bind")).toBe(0);
  clickMap(30);
  // Had the binding survived, the click would have sent a POST with the old city's point.
  expect(server.switches.requests({ ...COORDS, method: "POST" })).toEqual([]);
});

it("the link to the map opens it also for whoever reads the list, and exits without a point have no place on it", async () => {
  const { server, host } = await mountScreen("points", "manager");
  // Leaves the list as the remembered presentation, which the link then has to override.
  find("[data-presentation=classic]").click();
  const shift = { client_key: "row", employee_name: "Гость", location_name: "" };
  const city = "severogorsk";
  await server.api("manager").post("/api/work-day/shift", { city, date: host.city.businessDate(), ...shift });
  // The address must be set before the mount that reads it, and is put back afterwards for the
  // tests that follow.
  history.replaceState(null, "", "#points-map");
  onTestFinished(() => history.replaceState(null, "", "#"));
  await mountScreen("points-map", "manager", { server });
  await expect.poll(() => count("#pointsBoard:not([hidden]) .map-pin")).toBeGreaterThan(1);
  expect(textOf("#pbLeague")).toContain("Без точки");
  // The note holds two numbers, the points on the map and all of them. With 12 of 15 the
  // difference of 3 must equal the bind buttons, so an exit without a point is not counted among
  // them.
  const [onMap, all] = textOf("#pbMapHead .note").match(/\d+/g) ?? [];
  expect(Number(all) - Number(onMap)).toBe(count(UNBOUND));
});

it("a point keeps its place in a month that spells its name otherwise", async () => {
  const server = startInProcess();
  const { post } = server.api("manager");
  const city = "severogorsk";
  // The date doubles as the client key, which gives the two shifts different keys.
  const work = (date: string, location_name: string) =>
    post("/api/work-day/shift", { city, date, client_key: date, employee_name: "Гость", location_name });
  await work("2026-07-17", "Новая аллея");
  await work("2026-07-16", "НОВАЯ АЛЛЕЯ");
  await post("/api/point-coords", { city, name: "Новая аллея", lat: 58, lon: 56.2 });
  await mountScreen("points", "manager", { server });
  // The coordinates were saved under the other spelling, so a link that goes to this one shows
  // that the two were matched.
  await expect.poll(() => count('[data-pb-goto="НОВАЯ АЛЛЕЯ"]')).toBe(1);
});

it("coordinates that fail are told and can be read again; until then no point can be bound", async () => {
  const server = startInProcess();
  // Set before the mount, so that the very first read of the coordinates fails.
  const refused = server.switches.refuse(COORDS, 500);
  await mountScreen("points", "manager", { server });
  await expect.poll(() => textOf("#pbMapNotes")).toContain("Не удалось загрузить координаты точек");
  expect(count(UNBOUND)).toBe(0);
  refused.off();
  find("[data-pb-coords-retry]").click();
  await expect.poll(() => count(UNBOUND)).toBeGreaterThan(0);
});

it("a quiet refresh that finds nothing new does not announce itself", async () => {
  const { reload } = await mountScreen("points", "manager");
  const seen = [textOf("#pointsStatus")];
  // Records each change, so a message that flashes up and vanishes between two looks is caught as
  // well.
  const observer = new MutationObserver(() => seen.push(textOf("#pointsStatus")));
  observer.observe(find("#pointsStatus"), { subtree: true, childList: true, characterData: true });
  expect(await reload()).toBe(true);
  observer.disconnect();
  // Every recorded text must have the form "Обновлено 12:05"; anything else is left in the list
  // and shown by the failure.
  expect(seen.filter((text) => !/^Обновлено \d\d:\d\d$/.test(text.trim()))).toEqual([]);
});

it("who comes back finds the same map, and never a second one", async () => {
  // The library's own book of what listens to the window, one line for a living map.
  const maps = () => Object.values(Reflect.get(window, "_leaflet_events") ?? {}).filter(Boolean).length;
  // Taken before the mount, so maps left by earlier tests don't count.
  const before = maps();
  const { open, screen } = await mountScreen("points", "manager");
  await expect.poll(() => count(".map-pin")).toBeGreaterThan(0);
  const pin = find(".map-pin");
  for (const visit of ["second", "third"]) {
    screen()?.close?.();
    await open("points");
    await expect.poll(() => textOf("#pbMapHead")).toContain("на карте");
    // Exactly one map more than at the start, and the very same pin element, not an equal one
    // drawn anew. The visit's name tells which round failed.
    expect([maps() - before, find(".map-pin") === pin], visit).toEqual([1, true]);
  }
});

it("an observer sees the map, and is offered no binding", async () => {
  await mountScreen("points", "observer");
  await expect.poll(() => count(".map-pin")).toBeGreaterThan(0);
  expect(count(UNBOUND)).toBe(0);
});

it("with a key the provider's map is used, which writes the longitude first; when it refuses, the free one shows", async () => {
  // Collects the constructor's options first and any bounds after them, which is why the check
  // below looks at the first entry.
  const asked: object[] = [];
  // Holds the listener the screen registers, so that the test can play a click of the provider's
  // map.
  let click: (event: { lngLat: [number, number] }) => void = () => {};
  class KeyedMap {
    constructor(_element: HTMLElement, options: object) {
      asked.push(options);
    }
    on(_event: string, listener: typeof click) {
      click = listener;
    }
    fitBounds(bounds: object) {
      asked.push(bounds);
    }
    invalidateSize() {}
    destroy() {}
  }
  // Puts the pin's element into the page, where the count below can find it. It can do without
  // `setCoordinates`, since a pin whose place is unchanged isn't moved.
  class HtmlMarker {
    constructor(_map: KeyedMap, { html }: { html: HTMLElement }) {
      document.querySelector("#pbMapHost > div")?.append(html);
    }
    setZIndex() {}
    destroy() {}
  }
  vi.stubGlobal("mapgl", { Map: KeyedMap, HtmlMarker });
  const server = startInProcess({ mapKey: "public-key" });
  const { toasts } = await mountScreen("points", "manager", { server });
  await expect.poll(() => count(".is-keyed")).toBeGreaterThan(1);
  expect(asked[0]).toMatchObject({ key: "public-key", center: [56.24, 58] });
  const name = find(UNBOUND).dataset.pbBind ?? "";
  find(UNBOUND).click();
  // Longitude 56.1 comes first here and must be saved as `lon`, with 58.1 as `lat`; a swap on the
  // way would show in the last check.
  click({ lngLat: [56.1, 58.1] });
  await expect.poll(() => toasts.at(-1)).toContain("привязана");
  const { coords } = (await server.api("manager").get<PointCoordsReply>("/api/point-coords?city=severogorsk")).body;
  expect(coords[name]).toEqual({ lat: 58.1, lon: 56.1 });

  // Still has a `Map` to call, so it passes as the vendor and fails only when the map is built.
  // That is the case in which the screen must turn to the free map.
  vi.stubGlobal("mapgl", {
    Map: class {
      constructor() {
        throw new Error("Unknown key");
      }
    },
  });
  await mountScreen("points", "manager", { server });
  await expect.poll(() => count(".leaflet-container .map-pin")).toBeGreaterThan(1);
  expect(textOf("#pbMapNotes")).toContain("Карта 2ГИС не инициализировалась — карта OpenStreetMap.");
});
