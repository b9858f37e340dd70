import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { distinctBy, employeeOptionsHtml } from "../../lib/screen/roster-options";
import { elements, state } from "../state";

export function paintEmployeeSuggestions(): void {
  if (!elements.employeeNamesList) return;
  const options = employeeOptionsHtml(state.empDir);
  paint(elements.employeeNamesList, options);
  paint(elements.traineeNamesList, options);
}

export function paintPointSuggestions(): void {
  const names = distinctBy(state.pointDir, (name) => name);
  paint(elements.pointNamesList, html`${names.map((name) => html`<option value="${name}"></option>`)}`);
}

/** True while the list that a read was begun for is still the page's own. A page without the list passes. */
export function captureList(listOf: () => Element | undefined): () => boolean {
  const list = listOf();
  return () => listOf() === list && (list?.isConnected ?? true);
}
