// What the page itself carries. Screens and everything else that loads on first use are not listed: the build finds
// them by their `screen.ts` or `<name>.entry.ts`.

/** The page, its script and its sheets, compressed, in kB. The build fails above it. */
export const FIRST_LOAD_LIMIT_KB = 150;

/** Long cache life is safe only for a release that raises the web version; other builds are validated by ETag. */
export const RAISES_WEB_VERSION = process.env.RELEASE === "1";

/** The oldest that are served. What they lack and screens call is in `shell/kit/older-browsers.ts`. */
export const BROWSERS = ["chrome100", "safari15.4", "firefox104"];

/**
 * The page's deferred scripts by module name, in the order in which they run. The edge route wraps `fetch`
 * before anybody uses it, and the outbox stands before the controller that binds it.
 */
export const PAGE_SCRIPTS: Readonly<Record<string, string>> = {
  "older-browsers": "shell/kit/older-browsers.ts",
  icons: "shell/kit/icons.ts",
  i18n: "shell/kit/i18n/index.ts",
  "edge-route": "shell/network/edge-route/index.ts",
  "offline-access": "modules/offline/access/index.ts",
  pwa: "modules/offline/outbox/index.ts",
  "offline-indicator": "modules/offline/indicator/index.ts",
  "offline-reads": "modules/offline/reads/index.ts",
  "offline-resources": "modules/offline/resources/index.ts",
  "offline-operations": "modules/offline/operations/index.ts",
  "offline-workset": "modules/offline/workset/index.ts",
  "number-fields": "shell/kit/number-fields.ts",
  "take-back": "shell/kit/take-back.ts",
  "held-forms": "shell/kit/held-forms.ts",
  "select-keys": "shell/kit/select-keys.ts",
  "meant-presses": "shell/kit/meant-presses.ts",
  "steady-press": "shell/kit/steady-press.ts",
  "sidebar-controls": "shell/sidebar/sidebar-controls.ts",
  app: "app/main.ts",
};

/** The entries that the service worker keeps with the page, opened or not: a refused write must never be out of reach, nor the way to what works offline. */
export const ALWAYS_KEPT: readonly string[] = ["offline.queue", "offline.cold-start", "offline.shortcuts"];

/** Sheets under `assets/`, joined in this order into `/styles.css`. */
export const PAGE_STYLES: readonly string[] = [
  "tokens.css",
  "base.css",
  "components.css",
  "shell.css",
  "dialogs.css",
  "edge-route.css",
  "kit.css",
  "rails.css",
  "monochrome.css",
];

/** Pages under `page/`; the server fills the sign-in pages' messages. */
export const PAGES: readonly string[] = ["index.html", "login.html", "password.html"];
