import { globals } from "../../../lib/globals";
import { publish } from "../../../lib/publish";
import { readStored } from "../../../lib/storage";

/** The device's switch for work without a network. It only ever restricts, and turning it off deletes nothing. */

const KEY = "tk:offline-access";
/** The settings have it with a status line of its own. Whoever has no settings finds it elsewhere, marked. */
const SWITCHES = "#lookOfflineAccess, [data-offline-access]";

let enabled = readStored(KEY) !== "0";
let generation = 0;

/** Sets the switches from the preference. Whatever holds one calls this once it is mounted. */
function syncControl(): void {
  for (const control of document.querySelectorAll<HTMLInputElement>(SWITCHES)) control.checked = enabled;
}

/** The views come and go with their scripts, so they are found by name. */
function callView(module: string, operation: string, ...args: unknown[]): void {
  Reflect.get(globalThis, module)?.[operation]?.(...args);
}

function closeOfflineViews(): void {
  callView("TarkelOfflineReads", "close");
  callView("TarkelOfflineWorkset", "pause", "Офлайн-доступ выключен в настройках");
  callView("TarkelOfflineWorkset", "close");
}

function apply(value: boolean): void {
  const isChange = value !== enabled;
  enabled = value;
  syncControl();
  if (!isChange) return;
  generation += 1;
  if (!enabled) closeOfflineViews();
  dispatchEvent(new CustomEvent("tarkel:offline-preference-changed", { detail: { enabled } }));
}

function setEnabled(value: boolean): boolean {
  if (typeof value !== "boolean") throw new TypeError("Нужно включить или выключить офлайн-доступ");
  localStorage.setItem(KEY, value ? "1" : "0");
  apply(value);
  return enabled;
}

/** A check that stays true until the switch is turned; off and on again does not bring it back. */
function capture(): () => boolean {
  const captured = generation;
  return () => enabled && generation === captured;
}

function takeChoice(isOn: boolean): string {
  try {
    return setEnabled(isOn) ? "Офлайн-доступ включён" : "Офлайн-доступ выключен. Очередь сохранена";
  } catch {
    syncControl();
    return "Не удалось сохранить настройку на устройстве. Повтори";
  }
}

addEventListener("storage", ({ key }) => {
  if (key && key !== KEY) return;
  try {
    apply(localStorage.getItem(KEY) !== "0");
  } catch {
    // Storage that cannot be read says nothing about the preference.
  }
});

document.addEventListener("change", ({ target }) => {
  if (!(target instanceof HTMLInputElement) || !target.matches(SWITCHES)) return;
  const outcome = takeChoice(target.checked);
  if (target.id) document.getElementById(`${target.id}Status`)?.replaceChildren(outcome);
  else globals.showToast(outcome);
});

export const offlineAccess = publish("TarkelOfflineAccess", {
  isEnabled: () => enabled,
  generation: () => generation,
  capture,
  setEnabled,
  syncControl,
});

declare global {
  var TarkelOfflineAccess: typeof offlineAccess | undefined;
}
