/*
 * Publishes the shell's helpers as globals, filling in what callers leave out from the current
 * city and the shared `state`.
 */
import { cityDateIso, formatDayShort } from "../lib/domain/dates";
import { formatAmount } from "../lib/domain/money";
import { expose } from "../lib/globals";
import { currentCityFacts, currentCityTz } from "./city-shell/current-city";
import { captureStay } from "./on-screen";
import { state } from "./state";
import { showToast, withdrawToast } from "./toast/toast";

/**
 * The defaults are worked out at each call, so an omitted or undefined currency follows a change
 * of city; null is passed on as given.
 */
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
  formatMoney,
  formatDayShort,
  // Wrapped, so that the time zone is looked up at each call and not once at loading.
  cityDateIso: () => cityDateIso(currentCityTz()),
  captureStay,
  withPortalAs,
});
