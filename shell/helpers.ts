import { escapeHtml } from "../lib/dom/html";
import { cityDateIso, formatDayShort } from "../lib/domain/dates";
import { formatAmount } from "../lib/domain/money";
import { expose } from "../lib/globals";
import { readJsonSafe } from "../lib/net/api";
import { currentCityFacts, currentCityTz } from "./city-shell/current-city";
import { fetchWithTimeout } from "./network/requests";
import { captureShipmentContext } from "./on-screen";
import { state } from "./state";
import { showToast, withdrawToast } from "./toast/toast";

function formatMoney(
  value: unknown,
  currency = currentCityFacts().currency,
  locale = currentCityFacts().locale,
): string {
  return formatAmount(value, currency, locale);
}

function withPortalAs(url: string): string {
  return state.portalAs ? `${url}${url.includes("?") ? "&" : "?"}as=${encodeURIComponent(state.portalAs)}` : url;
}

expose({
  showToast,
  withdrawToast,
  readJsonSafe,
  fetchWithTimeout,
  formatMoney,
  formatDayShort,
  cityDateIso: () => cityDateIso(currentCityTz()),
  escapeHtml,
  captureShipmentContext,
  withPortalAs,
});
