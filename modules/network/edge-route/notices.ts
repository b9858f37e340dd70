/*
 * Tells the person which of two routes the page runs on and links to the other one. The settings
 * card offers the opposite route's start page, while the banner leads to the same path and query
 * on the primary origin. Both are inserted as markup and looked up again by id, so that their link
 * can follow the current screen through the hash.
 */
import { html } from "../../../lib/dom/html";
import { HOSTS } from "../../../lib/settings";
import { readStored } from "../../../lib/storage";

export const FALLBACK_ORIGIN = `https://${HOSTS.mediaCdnHost}`;

function isInAndroidApp(): boolean {
  // Only a value made up entirely of digits counts as a launch by the app; a missing or empty one
  // does not.
  const launchedByApp = /^\d+$/.test(new URLSearchParams(location.search).get("appv") ?? "");
  return /android/i.test(navigator.userAgent) && (launchedByApp || readStored("tk:apk") === "1");
}

/** The person changes screens long after the link is made; the other address opens the one they are on. */
function keepOnCurrentScreen(link: HTMLAnchorElement | null): void {
  // Pointerdown refreshes the hash before a long press or middle click can use the address; click
  // also covers the keyboard, which sends no pointerdown.
  for (const use of ["pointerdown", "click"]) {
    link?.addEventListener(use, () => {
      link.hash = location.hash;
    });
  }
}

export function mountRouteCard(isFallback: boolean): void {
  // The id keeps a second call from adding a second card. If the pane is absent, nothing is
  // inserted and a later call can still succeed.
  if (document.getElementById("tarkelRouteSettings")) return;
  const other = isFallback
    ? { label: "Открыть основной", start: `${HOSTS.primaryOrigin}/start?route=primary` }
    : { label: "Открыть резервный", start: `${FALLBACK_ORIGIN}/start?route=reserve` };
  const card = html`<div id="tarkelRouteSettings" class="panel route-card">
    <span>${isFallback ? "Подключение: резервный маршрут" : "Подключение: основной маршрут"}</span>
    <a href="${other.start}${location.hash}">${other.label}</a>
    ${isInAndroidApp() && html`<a href="revarevuz://connection">Настройки подключения приложения</a>`}
  </div>`;
  document.querySelector('[data-settings-pane="profile"]')?.insertAdjacentHTML("beforeend", card.markup);
  // The first link in the card is the one to the other route, so the app's settings link keeps its
  // address.
  keepOnCurrentScreen(document.querySelector("#tarkelRouteSettings a"));
}

export function mountFallbackBanner(): void {
  if (document.getElementById("tarkelEdgeRouteBanner")) return;
  const banner = html`<div id="tarkelEdgeRouteBanner" class="route-banner" role="status">
    <span class="route-banner-dot" aria-hidden="true"></span>
    <strong>Маршрут Яндекса</strong>
    <span class="route-banner-note">Рабочий режим · фото галерей оптимизируются под мобильную связь</span>
    <a href="${HOSTS.primaryOrigin}${location.pathname}${location.search}${location.hash}">Основной маршрут</a>
  </div>`;
  document.body.insertAdjacentHTML("afterbegin", banner.markup);
  keepOnCurrentScreen(document.querySelector("#tarkelEdgeRouteBanner a"));
}
