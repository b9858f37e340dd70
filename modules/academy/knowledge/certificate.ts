/*
 * Draws the certificate view: the diploma when there is a certificate and `eligible` is exactly
 * true, otherwise a card that says there is none.
 */
import type { AcademyCertificateRead } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { formatBusinessDate, isIsoDate } from "../../../lib/domain/dates";
import { backHtml } from "../lessons/markup";

export function certificateHtml({ certificate, eligible }: AcademyCertificateRead): Html {
  if (!certificate || eligible !== true) {
    return html`${backHtml("map", "К пути")}<p class="card">Для этого курса нет выданного сертификата в сохранённых данных.</p>`;
  }
  // `scope` stands in for an empty title, and a date that is not ISO is printed as it came.
  const { title, scope, issued_at: issued } = certificate;
  return html`${backHtml("map", "К пути")}
    <article class="card acad-diploma">
      <span class="acad-medal" aria-hidden="true">🏅</span>
      <h2 data-i18n-skip>${title || scope}</h2>
      <p><b>${`Выдан: ${isIsoDate(issued) ? formatBusinessDate(issued) : issued}`}</b></p>
      <p>Сертификат, ранее выданный сервером.</p>
    </article>`;
}
