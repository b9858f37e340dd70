import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { nameKey } from "../../lib/domain/checks";
import type { DirectoryBridge } from "./bridge";
import { isWorking } from "./identity";

/** Drops empty texts and repeats in another letter case; the first spelling wins. */
export function distinctBy<Entry>(entries: readonly Entry[], textOf: (entry: Entry) => string): Entry[] {
  const seen = new Set([""]);
  return entries.filter((entry) => {
    const key = nameKey(textOf(entry));
    return !seen.has(key) && seen.add(key);
  });
}

/** A person can be picked by name, Telegram handle or phone: the last two tell namesakes apart. */
export function paintEmployeeSuggestions({ state, elements }: DirectoryBridge): void {
  if (!elements.employeeNamesList) return;
  const choices = state.empDir
    .filter((employee) => isWorking(employee) && employee.full_name)
    .flatMap(({ full_name: name, telegram, phone }) => [name, telegram, phone].map((value) => ({ value, name })));
  const options = html`${distinctBy(choices, (choice) => choice.value).map(
    ({ value, name }) => html`<option value="${value}" label="${name}"></option>`,
  )}`;
  paint(elements.employeeNamesList, options);
  paint(elements.traineeNamesList, options);
}

export function paintPointSuggestions({ state, elements }: DirectoryBridge): void {
  const names = distinctBy(state.pointDir, (name) => name);
  paint(elements.pointNamesList, html`${names.map((name) => html`<option value="${name}"></option>`)}`);
}

/** True while the list that a read was begun for is still the page's own. A page without the list passes. */
export function captureList(listOf: () => Element | undefined): () => boolean {
  const list = listOf();
  return () => listOf() === list && (list?.isConnected ?? true);
}
