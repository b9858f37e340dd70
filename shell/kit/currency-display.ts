// Roubles or coins, by each person's choice. It stays in this browser.
import { startPart } from "../../lib/publish";
import { readStored, writeStored } from "../../lib/storage";
import { coinsAreShown, showCoins } from "./coins";
import { translateTree } from "./i18n/page-translation";

type CurrencyMode = "rub" | "pix";

const STORAGE_KEY = "tk:currency-display";

function storedMode(): CurrencyMode {
  return readStored(STORAGE_KEY) === "pix" ? "pix" : "rub";
}

export const currencyMode = (): CurrencyMode => (coinsAreShown() ? "pix" : "rub");

function show(mode: CurrencyMode): void {
  document.documentElement.dataset.currencyDisplay = mode;
  showCoins(mode === "pix");
}

export function setCurrencyMode(value: unknown, { persist = true } = {}): void {
  const next = value === "pix" ? "pix" : "rub";
  if (persist) writeStored(STORAGE_KEY, next);
  if (next === currencyMode()) return;
  show(next);
  translateTree();
  document.dispatchEvent(new CustomEvent("tarkel-currency-change", { bubbles: true }));
}

show(storedMode());
// An offline start reads no preferences, and nothing else would have the Russian page looked through.
startPart(translateTree);
addEventListener("storage", ({ key }) => {
  if (key === null || key === STORAGE_KEY) setCurrencyMode(storedMode(), { persist: false });
});
