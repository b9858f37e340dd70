/*
 * Builds a panel with an embedded city map and a link that opens the same city in another map
 * service. The frame is drawn only if its address is configured and the browser reports a
 * connection at that moment; otherwise a status line takes its place. The link stays in both
 * cases.
 */
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { panelHtml } from "../../lib/screen/look/panels";
import { MAPS } from "../../lib/settings";

/** The table's other form: a public map of the whole city. Without it the same grid shows as under the points' map. */
export function cityFrameHtml({ city }: Host): Html {
  // `URLSearchParams` does the escaping, so a Cyrillic title or one with spaces is fine here.
  const query = new URLSearchParams({ text: city.title(), z: "12", lang: "ru_RU" });
  const link = html`<a class="btn btn-quiet btn-sm" href="${MAPS.city.replace("{city}", city.code())}" target="_blank" rel="noopener noreferrer" referrerpolicy="no-referrer">${icon("external-link")}Открыть в 2ГИС</a>`;
  const frame = html`<iframe src="${MAPS.frame}?${String(query)}" loading="lazy" referrerpolicy="no-referrer" title="Яндекс.Карты ${city.title()}"></iframe>`;
  const ground = html`<p class="map-ground" role="status">Подложка карты недоступна</p>`;
  return panelHtml({
    title: html`<span>Карта</span> · ${typed(city.title())}`,
    icon: "map-pin",
    note: link,
    isFlush: true,
    body: html`<div class="map-place">${MAPS.frame && navigator.onLine ? frame : ground}</div>`,
  });
}
