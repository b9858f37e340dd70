import type { StillCurrent } from "../contracts/globals/shell";
import { escapeHtml } from "../lib/dom/html";
import { cityDateIso, formatDayShort } from "../lib/domain/dates";
import { formatAmount } from "../lib/domain/money";
import { expose } from "../lib/globals";
import { readJsonSafe } from "../lib/net/api";
import { asText } from "../lib/parse";
import { currentCityFacts, currentCityTz } from "./city-shell/current-city";
import { fetchScoped, fetchWithTimeout } from "./network/requests";
import { stayKey } from "./on-screen";
import { state } from "./state";
import { showToast, withdrawToast } from "./toast/toast";

function formatMoney(
  value: unknown,
  currency = currentCityFacts().currency,
  locale = currentCityFacts().locale,
): string {
  return formatAmount(value, currency, locale);
}

/** Taken before a read or a write: true while the same person stays on the same screen, city and business date. */
function captureShipmentContext(): StillCurrent {
  const { profile } = state;
  const key = stayKey();
  if (!profile?.role) {
    // The app has started without the server: the person whom it last confirmed on this device is reading.
    const fence = globalThis.TarkelPWA?.pwaFence();
    return () => state.profile === profile && fence?.holds() === true && stayKey() === key;
  }
  const actor = asText(profile?.accountId ?? profile?.aid ?? profile?.id ?? profile?.uid).trim();
  const isKnown = actor !== "" && !state.bootHalted;
  return () => isKnown && state.profile === profile && stayKey() === key;
}

function withPortalAs(url: string): string {
  return state.portalAs ? `${url}${url.includes("?") ? "&" : "?"}as=${encodeURIComponent(state.portalAs)}` : url;
}

expose({
  showToast,
  withdrawToast,
  readJsonSafe,
  fetchWithTimeout,
  fetchScoped,
  formatMoney,
  formatDayShort,
  cityDateIso: () => cityDateIso(currentCityTz()),
  escapeHtml,
  captureShipmentContext,
  withPortalAs,
});
