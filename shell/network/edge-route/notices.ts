// The banner of a reserve host. It follows the first frame, and the primary address never asks for it.
import { html } from "../../../lib/dom/html";
import { HOSTS } from "../../../lib/settings";

export function mountFallbackBanner(): void {
  const banner = html`<div id="tarkelEdgeRouteBanner" class="route-banner" role="status">
    <span class="route-banner-dot" aria-hidden="true"></span>
    <strong>Маршрут Яндекса</strong>
    <span class="route-banner-note">Рабочий режим · фото галерей оптимизируются под мобильную связь</span>
    <a href="${HOSTS.primaryOrigin}${location.pathname}${location.search}${location.hash}">Основной маршрут</a>
  </div>`;
  document.body.insertAdjacentHTML("afterbegin", banner.markup);
  const link = document.querySelector<HTMLAnchorElement>("#tarkelEdgeRouteBanner a");
  // The person changes screens long after the link is made; the other address opens the one they are on.
  for (const use of ["pointerdown", "click"]) {
    link?.addEventListener(use, () => {
      link.hash = location.hash;
    });
  }
}
