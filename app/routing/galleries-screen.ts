/*
 * Loads the galleries screen when it is needed and switches it on or off with the route.
 * `activateGalleries` fetches the script, binds it through `galleriesScreenApi` and then goes by
 * the current route. The bound screen stays in `screen` and is used again at the next visit;
 * `bridge` holds the functions it is given for reaching the app and the browser.
 */
import type { GalleriesScreen } from "../../contracts/planned-modules";
import { html } from "../../lib/dom/html";
import { expose } from "../../lib/globals";
import { isBuilt } from "../../lib/net/module-files";
import { forward } from "../blocks/bridge";
import { state } from "../state";
import { lateScript } from "./late-script";

const FILE = "galleries-screen";
const LOAD_FAILED = "Не удалось загрузить экран галерей";

const bridge = Object.freeze({
  ...forward("getState", "getDocument", "readJsonSafe", "escapeHtml", "showToast"),
  request: forward("fetchScoped").fetchScoped,
  // The icon module is looked up at the call, so it may arrive after the bridge was made.
  createIcons: () => globalThis.TarkelIcons?.hydrate(document.body),
  setTimer: (run: () => void, ms: number) => setTimeout(run, ms),
  clearTimer: (timer: number) => clearTimeout(timer),
  writeClipboard: (text: string) => navigator.clipboard.writeText(text),
  locationOrigin: () => location.origin,
});

let screen: GalleriesScreen | undefined;

function galleriesScreenApi(): GalleriesScreen | null {
  // Binds once. As long as `bind` is missing or returns nothing, `screen` stays empty and the next
  // call tries again.
  screen ??= globalThis.TarkelManagerGalleries?.bind?.(bridge);
  return screen ?? null;
}

const loadGalleriesScreenModule = lateScript({
  file: FILE,
  marker: "manager-galleries",
  // A global without `bind` is passed on as `undefined`, so the script's arrival alone does not
  // count as a usable module.
  take: () => (globalThis.TarkelManagerGalleries?.bind ? globalThis.TarkelManagerGalleries : undefined),
  // Long enough for any line; without a limit one request that hangs would block the screen for good.
  timeoutMs: 60_000,
  failures: { error: LOAD_FAILED, timeout: LOAD_FAILED, unusable: "Модуль галерей загрузился без публичного API" },
});

function showLoadFailure(): void {
  const root = document.getElementById("galleriesManagerRoot");
  if (!root) return;
  root.innerHTML = html`<div class="panel empty" role="alert">
    <strong>Не удалось открыть галереи</strong><p>Обнови страницу или проверь соединение.</p>
  </div>`.markup;
}

async function activateGalleries(): Promise<void> {
  try {
    if (isBuilt(FILE)) await loadGalleriesScreenModule();
    // The route is read after the load, because the person may have moved on meanwhile. In that
    // case the screen is switched off instead of starting behind another one.
    if (state.route === "galleries") await galleriesScreenApi()?.activate();
    else galleriesScreenApi()?.deactivate();
  } catch (error) {
    console.warn("[galleries] module load failed", error);
    showLoadFailure();
  }
}

expose({
  loadGalleriesScreenModule,
  galleriesScreenApi,
  activateGalleries,
  // Goes to `screen` directly: through `galleriesScreenApi` leaving could bind a screen that
  // nobody has opened.
  deactivateGalleries: () => screen?.deactivate(),
});
