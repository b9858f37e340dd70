// How the photographers' active galleries compare.
import type { GalleriesAnalytics } from "../../contracts/galleries";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import type { Reply } from "../../contracts/reply";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { boardRowHtml } from "../../lib/screen/look/board";
import { stripHtml } from "../../lib/screen/look/figures";
import { createRead } from "../../lib/screen/read";

const MOST_SHOWN = 12;

/**
 * One decimal, so 4 reads as 4.0. Null, meaning no rating, reads as a dash.
 */
const rating = (average: number | null) => average?.toFixed(1) ?? "—";

/**
 * An average of 0 is turned into null, in the summary and for each photographer, so `rating`
 * prints a dash and not 0.0.
 */
function parseAnalytics(reply: Reply): GalleriesAnalytics {
  const summary = asRecord(reply.summary);
  return {
    ok: true,
    summary: {
      galleryCount: asNumber(summary.galleryCount),
      photoCount: asNumber(summary.photoCount),
      averageRating: asNumber(summary.averageRating) || null,
    },
    photographers: asRecords(reply.photographers).map((person) => ({
      employeeName: asText(person.employeeName),
      city: asText(person.city),
      photoCount: asNumber(person.photoCount),
      selectedCount: asNumber(person.selectedCount),
      reshootCount: asNumber(person.reshootCount),
      averageRating: asNumber(person.averageRating) || null,
    })),
  };
}

/**
 * Takes the first twelve in the order of the reply and sorts nothing itself. The place is part of
 * the key because two photographers may have the same name, or none.
 */
function analyticsHtml({ summary, photographers }: GalleriesAnalytics): Html {
  const rows = photographers.slice(0, MOST_SHOWN).map((person, place) =>
    boardRowHtml({
      key: `${place} ${person.employeeName}`,
      title: html`<span data-i18n-skip>${person.employeeName || "Фотограф"}</span>`,
      note: person.city,
      cells: [
        `${person.photoCount} фото`,
        `${person.selectedCount} выбрано`,
        `${person.reshootCount} переснять`,
        `★ ${rating(person.averageRating)}`,
      ],
    }),
  );
  // The four column widths belong to the four cells of a row above, so a cell added there needs a
  // width here.
  return html`${stripHtml(
    [
      { caption: "галерей", figure: summary.galleryCount },
      { caption: "фото", figure: summary.photoCount },
      { caption: "средняя оценка", figure: rating(summary.averageRating) },
    ],
    { isCompact: true },
  )}<div class="board-rows" style="--columns:5rem 6.5rem 7rem 4rem">${rows.length ? rows : html`<p class="note">Данных для сравнения пока нет.</p>`}</div>`;
}

export function createAnalytics(host: Host, panel: Element) {
  return createRead<GalleriesAnalytics>(host, {
    url: () => "/api/galleries/analytics",
    bare: true,
    parse: parseAnalytics,
    // Without data the panel says that the figures are being collected.
    paint: (data) => patch(panel, data ? analyticsHtml(data) : html`<p class="note">Собираем аналитику…</p>`),
    // The failure note replaces the panel only while there is nothing to show. When a later read
    // fails, the figures already painted stay.
    onStatus({ hasData, failure }) {
      if (!hasData && failure) patch(panel, html`<p class="note">Аналитика временно недоступна.</p>`);
    },
    failure: "Аналитика недоступна",
  });
}
