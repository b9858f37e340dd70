/*
 * Checks what `ensureRouteModules` answers and which toasts it shows for one route, with the
 * globals around it stubbed. Each row names only what departs from the defaults in the callback's
 * parameters.
 */
import { expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import "./route-modules";

const TOAST = ["Не удалось открыть раздел «Настройки». Проверь соединение и повтори.", "error"];

// `opens` defaults to false, so the first row alone expects the route to open.
test.each([
  { name: "everything came", opens: true, toasts: [] },
  { name: "a module gave nothing", module: null, toasts: [TOAST] },
  { name: "the leaf module gave nothing", leaf: null, toasts: [TOAST] },
  { name: "the block has told the person itself", module: null, announcesFailure: true, toasts: [] },
  { name: "the person has moved on", module: null, wanted: false, toasts: [] },
])("$name", async ({ module = {}, leaf = {}, announcesFailure, wanted = true, opens = false, toasts }) => {
  const showToast = vi.fn();
  const surroundings = {
    showToast,
    ROUTES: { settings: { title: "Настройки" } },
    ensureRouteStyles: async () => {},
    ensureRouteLeafModule: async () => leaf,
    TarkelBridgeRuntime: { loaderOf: () => ({ load: async () => module, announcesFailure }) },
  };
  for (const [name, value] of Object.entries(surroundings)) vi.stubGlobal(name, value);
  // The second argument says whether the route is still wanted. A no silences the toast but does
  // not change the answer.
  expect(await globals.ensureRouteModules("settings", () => wanted)).toBe(opens);
  expect(showToast.mock.calls).toEqual(toasts);
});
