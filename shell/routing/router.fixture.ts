import { vi } from "vitest";
import type { AppState } from "../../contracts/state";
import { state } from "../state";
import { openScreensFrom, type ScreenSource } from "./router";

const startingState = structuredClone(state);

/** A manager's page with the given state, whose neighbours keep still and whose screens are all ready. */
export function startPage(fields: Partial<AppState> = {}) {
  Object.assign(state, structuredClone(startingState), { profile: { role: "admin" } }, fields);
  for (const name of ["presenceTouch", "syncHiringAttendanceService"]) vi.stubGlobal(name, () => undefined);
  const screens = {
    ensure: vi.fn<ScreenSource["ensure"]>(async () => true),
    screenOf: vi.fn<ScreenSource["screenOf"]>(),
  };
  openScreensFrom(screens);
  return screens;
}

export function setAddress(tail: string): void {
  history.replaceState(null, "", location.pathname + tail);
}
