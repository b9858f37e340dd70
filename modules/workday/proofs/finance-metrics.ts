/*
 * Paints the shares and the transfer of the open day into their tiles and puts the regional salary
 * control in its place. The figures come from `state.dayFinance`, except that an amount from the
 * payout read goes before the computed regional share. Painting also starts the payout read when
 * the city has none yet. `wirePayoutControl` has to run first, or the salary place stays empty
 * even when the payouts are ready.
 */
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { asNumber } from "../../../lib/parse";
import { bindPayoutControls, type PayoutControls } from "../../../lib/screen/payments/payout-controls";
import { elements, host, state } from "../page";
import { loadWorkdayPayouts, payoutLoadOf, repaintPayouts } from "./receipt-reads";

let payouts: PayoutControls | undefined;

export function wirePayoutControl(): void {
  payouts = bindPayoutControls(host, elements.workdayRegionalSalary, {
    repaint: repaintPayouts,
    readAgain: (city) => loadWorkdayPayouts(city, { quiet: true }),
  });
}

/** The amount fixed with the payout stands over the one that the city's formula gives today. */
function regionalAmount(city: string): number | undefined {
  // Only a missing amount falls through to the formula; a fixed amount of 0 stays 0.
  return payoutLoadOf(city)?.amounts[state.date] ?? state.dayFinance?.regionalShare;
}

/**
 * Keeps one decimal: 0.1234 becomes 123 after rounding and then 12.3.
 */
function percentOf(fraction: number): number {
  return Math.round(fraction * 1000) / 10;
}

/**
 * What the day really accrued goes first. With nothing accrued and 0.05 configured, the caption
 * says that there was no accrual and that the rate is now 5%.
 */
function directorCaption(accrued: number, configured: number): string {
  if (accrued > 0) return `${percentOf(accrued)}% чистой`;
  return configured > 0 ? `не начислялось · сейчас ${percentOf(configured)}%` : "% чистой";
}

function renderWorkdayRegionalSalary(): void {
  const place = elements.workdayRegionalSalary;
  const city = host.city.code();
  if (!place) return;
  if (!city || !state.date) {
    // Clears the place, so that no control of an earlier city or date stays usable.
    patch(place, html``);
    return;
  }
  const load = payoutLoadOf(city);
  // The read isn't awaited and `load` stays undefined in this pass, so the waiting note is painted
  // below.
  if (!load) loadWorkdayPayouts(city);
  if (load?.status === "ready") {
    patch(place, payouts?.regionalSalaryControlFor(state.date, city, regionalAmount(city)) ?? html``);
  } else {
    patch(place, html`<span class="muted">${load ? "Данные выплаты недоступны" : "Проверяем выплату…"}</span>`);
  }
}

export function updateFinanceMetrics(): void {
  const { formatMoney } = globals;
  const city = host.city.code();
  const finance = state.dayFinance;
  const net = asNumber(finance?.net);
  const adminShare = asNumber(finance?.adminShare);
  const directorShareOfCity = state.cities.find(({ code }) => code === city)?.regional_director_eff;

  paintText(elements.metricAdmin, formatMoney(adminShare));
  // A share is worked out only of a positive net, which rules out division by zero and percentages
  // of a loss. 3000 of 20 000 gives 15%.
  paintText(elements.metricAdminPct, net > 0 ? `${Math.round((adminShare / net) * 100)}% чистой` : "% чистой");
  paintText(elements.metricRegional, formatMoney(regionalAmount(city)));
  paintText(elements.metricRegionalDirector, formatMoney(finance?.regionalDirectorShare));
  paintText(
    elements.metricRegionalDirectorPct,
    directorCaption(asNumber(finance?.regionalDirectorPct), asNumber(directorShareOfCity)),
  );
  // The tile also stays for a configured rate of 0, since the test is for a number and not for a
  // truthy value.
  const hasDirector = finance?.regionalDirectorEnabled || typeof directorShareOfCity === "number";
  elements.metricRegionalDirector.closest("[data-regional-director-metric]")?.toggleAttribute("hidden", !hasDirector);
  paintText(elements.metricTransfer, formatMoney(finance?.transfer));
  renderWorkdayRegionalSalary();
}
