/*
 * Exercises the late loaders with script elements that never reach the network.
 * `document.head.append` is mocked to collect them, and `deliver` waits for the expected number,
 * publishes the globals and fires an event on the newest. The list is emptied before each test,
 * while the loaders keep their state inside their modules.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import { state } from "../state";
import "./galleries-screen";
import "./hiring-attendance";
import "./hiring-screen";
import "./regional-screen";

// These screens are not in the manifest yet; their loaders have to work on the day they are.
vi.mock("../../lib/net/module-files", async (original) => ({ ...(await original<object>()), isBuilt: () => true }));

let requested: HTMLScriptElement[] = [];

/**
 * `count` is the total for the test so far, so a retry is awaited with 2, not 1. The globals are
 * set before the event, as they would be by a script that has run.
 */
async function deliver(count: number, event: "load" | "error", published: object = {}): Promise<void> {
  await vi.waitFor(() => expect(requested).toHaveLength(count));
  for (const [name, module] of Object.entries(published)) vi.stubGlobal(name, module);
  requested.at(-1)?.dispatchEvent(new Event(event));
}

beforeEach(() => {
  requested = [];
  vi.spyOn(document.head, "append").mockImplementation(
    (script) => script instanceof HTMLScriptElement && requested.push(script),
  );
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("loadRouteStyle", async () => {});
  vi.stubGlobal("currentCity", () => "a");
  vi.stubGlobal("showToast", vi.fn());
  Object.assign(state, { profile: { role: "admin" }, route: "summary" });
});

test("callers share one request, a failure says why, and the next use asks again", async () => {
  // Both calls end in the same loader, so one script answers both. It publishes nothing, and its
  // load event therefore leads to the message about the missing public API.
  const both = Promise.allSettled([globals.loadRegional(), globals.loadRegionalScreenModule()]);
  await deliver(1, "load");
  expect(await both).toMatchObject(Array(2).fill({ reason: { message: "Модуль Рег загрузился без публичного API" } }));

  const again = globals.loadRegional({ force: true });
  // This `load` returns its options, which shows that `force` passes through the loader to the
  // bound screen.
  await deliver(2, "load", { TarkelRegionalScreen: { bind: () => ({ load: (options: object) => options }) } });
  expect(await again).toEqual({ force: true });
});

test("galleries that arrive after the person has left are not activated", async () => {
  const screen = { activate: vi.fn(), deactivate: vi.fn() };
  state.route = "galleries";
  const activation = globals.activateGalleries();
  // The route changes while the script is still pending, so the activation finds another route
  // when it resumes.
  state.route = "tasks";
  await deliver(1, "load", { TarkelManagerGalleries: { bind: () => screen } });
  await activation;
  expect([screen.activate.mock.calls.length, screen.deactivate.mock.calls.length]).toEqual([0, 1]);
});

test("the new hiring screen gets a second try per script, and its core first", async () => {
  const configure = vi.fn();
  const ready = globals.ensureHiringV2Module();
  // The first core request fails and the second succeeds; only then does the screen become the
  // third script.
  await deliver(1, "error");
  await deliver(2, "load", { TarkelHiringV2Core: {} });
  await deliver(3, "load", { TarkelHiringV2: { activate() {}, configure } });
  await ready;
  // Both modules are present now, so this call adds no script but configures the screen a second
  // time.
  await globals.ensureHiringV2Module();
  expect(requested.map(({ src }) => src.match(/[\w-]+(?=\.js)/)?.[0])).toEqual([
    "hiring-v2-core",
    "hiring-v2-core",
    "hiring-v2",
  ]);
  expect(configure).toHaveBeenCalledTimes(2);
});

test("the attendance service: one toast for two failures, no binding for a replaced profile, no reads under stale rights", async () => {
  document.body.innerHTML = `<section id="leadsPage"></section>`;
  state.route = "leads";
  // The sync cannot finish before the event that `deliver` fires, so the two have to run together.
  // Awaiting the sync first would hang.
  for (const count of [1, 2]) await Promise.all([globals.syncHiringAttendanceService(), deliver(count, "error")]);
  expect(globals.showToast).toHaveBeenCalledOnce();
  expect(document.querySelector("#leadsPage button")?.textContent).toBe("Повторить");

  const service = { bind: vi.fn(), refresh: vi.fn(), render: vi.fn() };
  const overtaken = globals.syncHiringAttendanceService();
  // The role stays the same; the new object alone makes the pending sync stale.
  state.profile = { role: "admin" };
  await Promise.all([overtaken, deliver(3, "load", { TarkelHiringAttendance: service })]);
  expect(service.bind).not.toHaveBeenCalled();

  // Script 3 has left its global behind, so this sync binds without a fourth request.
  await globals.syncHiringAttendanceService();
  vi.stubGlobal("liveResumeAuthRequired", true);
  await globals.syncHiringAttendanceService();
  expect(Object.values(service).map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
  expect(document.querySelector("#leadsPage button")).toBeNull();
});
