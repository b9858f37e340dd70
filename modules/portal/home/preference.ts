// Whether "today" is the board or the classic dashboard. It travels with the frame, which asks before any tab is there.
import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { readStored, writeStored } from "../../../lib/storage";

const CHOICE_KEY = "tarkel.portal.homeBeta";
const COHORT_KEY = "tarkel.portal.homeBeta.v2";

/** The choice that the device refused to store. */
let unstored: boolean | undefined;

function store(isOn: boolean): boolean {
  return writeStored(CHOICE_KEY, isOn ? "1" : "0") && writeStored(COHORT_KEY, "2");
}

/** Everybody is moved to the board once, whatever they had chosen before it. */
export function isBoardEnabled(): boolean {
  if (unstored !== undefined) return unstored;
  if (readStored(COHORT_KEY) === "2") return readStored(CHOICE_KEY) !== "0";
  store(true);
  return true;
}

export function syncPreferenceUi(): void {
  const isOn = isBoardEnabled();
  const toggle = document.getElementById("portalHomeBetaToggle");
  if (toggle instanceof HTMLInputElement) Object.assign(toggle, { checked: isOn, ariaChecked: String(isOn) });
  const status = isOn ? "Бета включена на этом устройстве" : "Сейчас используется обычная версия";
  paintText(document.getElementById("portalHomeBetaStatus"), status);
  document.getElementById("portalRoot")?.classList.toggle("portal-beta-enabled", isOn);
  document.getElementById("portalMoreTab")?.toggleAttribute("hidden", !isOn);
}

export async function setBoardEnabled(host: Pick<Host, "toast">, isOn: boolean): Promise<void> {
  unstored = store(isOn) ? undefined : isOn;
  syncPreferenceUi();
  if (isOn) host.toast("Бета-главная включена", "success");
  else host.toast("Вернулась обычная главная", "info");
  await globals.setPortalTab("today");
}

/** Once, into an element that nobody else paints. */
export function mountHomeSwitch(host: Pick<Host, "toast" | "signal">, place: HTMLElement): void {
  paint(
    place,
    html`<label class="card choice home-switch">
      <span><b>Пульт смены</b><span id="portalHomeBetaStatus" class="note"></span></span>
      <input id="portalHomeBetaToggle" class="switch" type="checkbox" role="switch">
    </label>`,
  );
  const onChange = ({ target }: Event) => target instanceof HTMLInputElement && setBoardEnabled(host, target.checked);
  place.addEventListener("change", onChange, { signal: host.signal });
  syncPreferenceUi();
}
