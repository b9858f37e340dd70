/*
 * Opens a dialog that lists staff cards with gaps in their data for one city and one payroll
 * month. Opening writes the address into `url`, clears the read, shows the modal and starts the
 * load. The read parses the reply and calls `render` on paint and on status changes. `render`
 * takes its state from the read, so it needs no arguments and can be repeated.
 */
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { QualityItem } from "../../../contracts/rating";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { payrollRange } from "../../../lib/domain/calendar";
import { withQuery } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { personHtml } from "../../../lib/screen/look/person";
import { createModal } from "../../../lib/screen/modal";
import { createRead } from "../../../lib/screen/read";

function parseQuality({ items }: Reply): QualityItem[] {
  // `issues` may come as a list, a single value or nothing: wrapping and flattening turns "a" into
  // ["a"], leaves ["a", "b"] as it is and makes null an empty list.
  return asRecords(items).map(({ name, city, issues }) => ({
    name: asText(name) || "Сотрудник",
    city: asText(city),
    issues: [issues ?? []].flat().map(asText),
  }));
}

function itemsHtml(items: readonly QualityItem[]): Html {
  if (items.length === 0) {
    return emptyHtml({
      icon: "shield-check",
      title: "Данные чистые",
      text: "Критичных пробелов за период не найдено.",
    });
  }
  return html`<p><strong class="figure">${items.length}</strong> <span class="note">карточек требуют внимания</span></p>${items.map(
    ({ name, city, issues }) =>
      html`<article class="card">${personHtml({ name, note: city })}<ul class="quality-issues">${issues.map((issue) => html`<li>${issue}</li>`)}</ul></article>`,
  )}`;
}

export function createQualityDialog(host: Host) {
  const elements = findElements({ ratingQualityDialog: "dialog", ratingQualityBody: "element" });
  // Undefined until the first opening; the read asks for it through a function, so a later
  // assignment is picked up.
  let url: string | undefined;
  const quality = createRead(host, {
    url: () => url,
    parse: parseQuality,
    paint: render,
    onStatus: render,
    failure: "Проверка недоступна",
  });
  const modal = createModal(host, elements.ratingQualityDialog);

  function render(): void {
    const { data, status } = quality;
    // A failure is shown in place of data, and the waiting line stands when there is neither.
    const failure =
      status.failure &&
      emptyHtml({ icon: "cloud-off", title: "Проверка не загрузилась", text: status.failure.message });
    paint(
      elements.ratingQualityBody,
      failure ?? (data ? itemsHtml(data) : html`<p class="empty">Проверяю данные смен…</p>`),
    );
  }

  return function openRatingQuality(city: string, month: string): Promise<boolean> {
    url = withQuery("/api/ratings/quality", { city, ...payrollRange(month, "month") });
    // Cleared before the modal opens, so that cards of the previously chosen city do not stand
    // under the new one while it loads.
    quality.clear();
    modal.open();
    return quality.load();
  };
}
