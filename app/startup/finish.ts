import { nextPaint, showPage } from "../../lib/dom/first-frame";
import { hydrateIcons, hydrateShownIcons } from "../../shell/kit/icons";
import { state } from "../../shell/state";

/** Stops the app behind the guard's failure screen. */
export function haltBoot(reason?: { title: string; detail: string }): void {
  state.bootHalted = true;
  TarkelBootGuard?.fail(reason);
}

/** Shows the interface, but never to somebody whose role is unknown. */
export function finishBoot(): void {
  const { profile, bootHalted } = state;
  if (!profile?.role || bootHalted) {
    TarkelBootGuard?.fail();
    return;
  }
  hydrateShownIcons();
  void nextPaint().then(() => hydrateIcons());
  TarkelBootGuard?.finish();
  showPage();
}
