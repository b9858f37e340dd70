import type { AppearancePrefs } from "../../contracts/appearance";
import { asRecord } from "../../lib/parse";
import { readPrefs, writePrefs } from "../../lib/prefs";

/** The choices of each field; the first is its default. */
const CHOICES = {
  theme: ["dark", "light"],
  monoTheme: ["classic", "dark", "light"],
  density: ["comfortable", "compact"],
  fontScale: ["standard", "small", "large"],
  contrast: ["normal", "high"],
  navDensity: ["comfortable", "compact"],
} as const;

export type ChoiceField = keyof typeof CHOICES;

/** What the device refused to store. It holds until the page is left. */
let unsaved: AppearancePrefs = {};

export function loadPrefs(): AppearancePrefs {
  return { ...readPrefs(), ...unsaved };
}

export function savePrefs(prefs: AppearancePrefs | null | undefined): void {
  unsaved = writePrefs(prefs) ? {} : asRecord(prefs);
}

/** `undefined` removes a field. */
export function storeChange(change: AppearancePrefs): void {
  savePrefs({ ...loadPrefs(), ...change });
}

export function chosen(field: ChoiceField): string {
  const stored = loadPrefs()[field];
  const choices: readonly string[] = CHOICES[field];
  return choices.find((choice) => choice === stored) ?? CHOICES[field][0];
}

export function exitsAreGrouped(): boolean {
  return loadPrefs().workdayGroupedExits !== false;
}
