/*
 * Builds the markup for metric cards and empty states, and finds the days with saved drafts by the
 * names of their `localStorage` keys.
 */
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { expose } from "../../lib/globals";
import { STORAGE_PREFIX } from "../../lib/settings";

function overviewMetricCard(iconName: string, label: string, value: string, note: string): Html {
  return html`<article class="overview-card">
    ${icon(iconName)}<span>${label}</span><strong>${value}</strong><small>${note}</small>
  </article>`;
}

function overviewEmpty(iconName: string, message: string): Html {
  return html`<div class="overview-empty">${icon(iconName)}<p>${message}</p></div>`;
}

/** Only the default city's drafts from before they were kept per person. */
function listSavedBusinessDates(): string[] {
  const prefix = `${STORAGE_PREFIX}:`;
  // The pattern is anchored at both ends, so a key with a further part beside the date drops out.
  // It checks digits, not the calendar. Dates in this form sort as text from the oldest to the
  // newest.
  return Object.keys(localStorage)
    .filter((key) => key.startsWith(prefix))
    .map((key) => key.slice(prefix.length))
    .filter((rest) => /^\d{4}-\d{2}-\d{2}$/.test(rest))
    .sort();
}

expose({ overviewMetricCard, overviewEmpty, listSavedBusinessDates });
