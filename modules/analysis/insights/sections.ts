/*
 * Draws the collapsible sections of the insights with a row of buttons that jump to them, and
 * keeps the set of open ones in browser storage. The section ids tie it together: they are what is
 * stored, and they also mark both the jump buttons and the summaries. A caller reads the stored
 * set first and passes each section its open state, since the drawing does not look into storage.
 */
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";

const KEY = "tq:aj:insopen";

export function storedSections(): Set<string> {
  const stored = readStoredJson(KEY);
  // Stored content that is not a list counts as nothing open, and entries become strings to match
  // the ids.
  return new Set(Array.isArray(stored) ? stored.map(String) : []);
}

export function storeSections(open: ReadonlySet<string>): void {
  writeStoredJson(KEY, [...open]);
}

export interface Section {
  id: string;
  title: string;
  icon: string;
  hint: HtmlValue;
  /** Asked for only while the section is open. What has nothing to say is left out. */
  panels(): readonly (Html | false)[];
}

/** Leads past the month's own figures, which stand above all sections. */
export function sectionNavHtml(sections: readonly Section[]): Html {
  const chips = sections.map(({ id, title, icon }) =>
    buttonHtml({ label: title, icon, isSmall: true, marks: { "data-insights-jump": id } }),
  );
  return html`<nav class="toolbar" aria-label="Разделы">${chips}</nav>`;
}

export function sectionHtml({ id, title, icon: name, hint, panels }: Section, isOpen: boolean): Html {
  // A closed section never calls `panels`, so its figures cost nothing until it is opened.
  const shown = isOpen ? panels().filter(Boolean) : [];
  const nothing = html`<div class="panel">${emptyHtml({ icon: "chart-no-axes-column", title: "Пока мало данных" })}</div>`;
  return html`<details class="insights-section" data-key="${id}" ${isOpen && "open"}>
    <summary class="panel" data-insights-section="${id}">${icon(name)}<strong>${title}</strong><span class="note">${hint}</span>${icon("chevron-down", "fold-mark")}</summary>
    ${isOpen && (shown.length > 0 ? panelGridHtml(shown) : nothing)}
  </details>`;
}
