/*
 * Drives one attendance sync after another through a mocked door: two rejected loads, a load
 * overtaken by a new profile object, a successful bind, and a sync without fresh rights. The steps
 * share the state kept inside the service's module, so their order matters.
 */
import { expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import { door } from "../door";
import { state } from "../state";
import "./hiring-attendance";

test("the attendance service: one toast for two failures, no binding for a replaced profile, no reads under stale rights", async () => {
  document.body.innerHTML = `<section id="leadsPage"></section>`;
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(door, "has").mockReturnValue(true);
  const ensure = vi.spyOn(door, "ensure").mockRejectedValue(new Error("cut"));
  vi.stubGlobal("currentCity", () => "a");
  vi.stubGlobal("showToast", vi.fn());
  Object.assign(state, { profile: { role: "admin" }, route: "leads" });
  await globals.syncHiringAttendanceService();
  await globals.syncHiringAttendanceService();
  expect(globals.showToast).toHaveBeenCalledOnce();
  expect(document.querySelector("#leadsPage button")?.textContent).toBe("Повторить");

  const service = { bind: vi.fn(), refresh: vi.fn(), render: vi.fn() };
  ensure.mockImplementation(async () => void vi.stubGlobal("TarkelHiringAttendance", service));
  const overtaken = globals.syncHiringAttendanceService();
  // A new object with the same role is enough. Sessions are told apart by the identity of the
  // profile, so the key changes while the load is pending.
  state.profile = { role: "admin" };
  await overtaken;
  expect(service.bind).not.toHaveBeenCalled();

  await globals.syncHiringAttendanceService();
  vi.stubGlobal("liveResumeAuthRequired", true);
  await globals.syncHiringAttendanceService();
  // The sync that loads accounts for `bind` and `refresh`; the one under unconfirmed rights only
  // renders.
  expect(Object.values(service).map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
  expect(document.querySelector("#leadsPage button")).toBeNull();
});
