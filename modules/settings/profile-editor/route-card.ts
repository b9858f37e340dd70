// Which address serves the app, and the way to the other one.
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { HOSTS } from "../../../lib/settings";
import { readStored } from "../../../lib/storage";

/**
 * Needs Android in the user agent and one more sign: a launch parameter of digits only, or the
 * stored mark. `?appv=12` is enough, `?appv=1.2` is not.
 */
function isInAndroidApp(): boolean {
  const launchedByApp = /^\d+$/.test(new URLSearchParams(location.search).get("appv") ?? "");
  return /android/i.test(navigator.userAgent) && (launchedByApp || readStored("tk:apk") === "1");
}

/**
 * Anything but an explicit `true` counts as the main route. The link carries the current fragment
 * along, so the other address is asked for the same screen.
 */
export function renderRouteCard(): void {
  const isFallback = globalThis.TarkelEdgeRoute?.isFallback === true;
  const other = isFallback
    ? { label: "Открыть основной", start: `${HOSTS.primaryOrigin}/start?route=primary` }
    : { label: "Открыть резервный", start: `https://${HOSTS.mediaCdnHost}/start?route=reserve` };
  paint(
    document.getElementById("tarkelRouteSettings"),
    html`<span>${isFallback ? "Подключение: резервный маршрут" : "Подключение: основной маршрут"}</span>
    <a href="${other.start}${location.hash}">${other.label}</a>
    ${isInAndroidApp() && html`<a href="revarevuz://connection">Настройки подключения приложения</a>`}`,
  );
}
