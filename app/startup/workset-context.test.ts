import { expect, test, vi } from "vitest";
import { state } from "../../shell/state";
import { bindOfflineWorkset } from "./workset-context";

test.each([
  [{ role: "employee", emp_city: "b" }, "", ["photographer", "b", "Asia/Almaty", false]],
  [{ role: "employee", city: "c", timezone: "Asia/Omsk" }, "", ["photographer", "c", "Asia/Omsk", false]],
  [{ role: "admin", city: "b" }, "leads", ["hr", "a", "Europe/Moscow", false]],
  [{ role: "admin", hiring_only: true, cities: ["a"] }, "recruiting", ["hr", "a", "Europe/Moscow", false]],
  [{ role: "admin", read_only_admin: true }, "today", ["manager", "a", "Europe/Moscow", true]],
])("%j on «%s» prepares %j", (profile, route, expected) => {
  const bind = vi.fn();
  vi.stubGlobal("TarkelOfflineWorkset", { bind });
  bindOfflineWorkset();
  const cities = [
    { code: "a", timezone: "Europe/Moscow" },
    { code: "b", timezone: "Asia/Almaty" },
  ];
  Object.assign(state, { profile, route, cities });
  const { profileKind, city, timeZone, preview } = bind.mock.calls[0]?.[0].getContext() ?? {};
  expect([profileKind, city, timeZone, preview]).toEqual(expected);
});
