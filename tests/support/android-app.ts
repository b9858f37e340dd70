// Stands in for the companion Android app around the page: it takes the page's own links and does what the app does with them.
import { createHash } from "node:crypto";
import type { Page } from "@playwright/test";
import type { WidgetRedeemReply } from "../../contracts/app-updates";
import type { App, OpenOptions } from "./app";

interface AndroidOptions extends OpenOptions {
  /** The app's build. */
  build?: number;
  /** What a widget or a shortcut puts into the address. */
  launch?: Record<string, string>;
  /** False: an old build, which does not know links that leave the page. */
  takesExternalLinks?: boolean;
}

const OWN_LINK = /^(revarevuz|intent):/;

function catchOwnLinks(): void {
  navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    if (!/^(revarevuz|intent):/.test(url)) return;
    event.preventDefault();
    void Reflect.get(globalThis, "takeByAndroid")(url);
  });
}

function hidePage(): void {
  Object.defineProperty(document, "hidden", { configurable: true, value: true });
  document.dispatchEvent(new Event("visibilitychange"));
}

export async function openInAndroidApp(app: App, login: string, options: AndroidOptions = {}) {
  const { build = 52, launch = {}, takesExternalLinks = true, route = "" } = options;
  const page: Page = await app.device(login, { phone: true, ...options });
  const seen = {
    /** By redeemed links, the person whom the widgets now show. */
    accounts: [] as string[],
    /** What the server said to a link that it refused. */
    refusals: [] as number[],
    external: [] as string[],
    /** Downloaded packages, and whether the digest was theirs. */
    packages: [] as { size: number; isSound: boolean }[],
  };

  async function redeem(token: string): Promise<void> {
    const body = JSON.stringify({ token });
    const response = await fetch(`${app.url}/api/widget/redeem`, { method: "POST", body });
    if (response.ok) seen.accounts.push(((await response.json()) as WidgetRedeemReply).account.fullName);
    else seen.refusals.push(response.status);
  }

  async function update(query: URLSearchParams): Promise<void> {
    const file = Buffer.from(await (await fetch(query.get("u") ?? "")).arrayBuffer());
    const digest = createHash("sha256").update(file).digest("hex");
    seen.packages.push({ size: file.length, isSound: digest === query.get("sha256") });
  }

  /** Also for a link that a test follows once more. */
  async function take(link: string): Promise<void> {
    if (!OWN_LINK.test(link)) throw new Error(`The Android app does not take ${link}`);
    const [, action = "", rest = ""] = /^\w+:\/\/([\w-]+)(?:\/token\/)?\??([^#]*)/.exec(link) ?? [];
    if (action === "widget") return redeem(rest);
    if (action === "update") return update(new URLSearchParams(rest));
    if (action !== "external" || !takesExternalLinks) return;
    seen.external.push(new URLSearchParams(rest).get("u") ?? "");
    await page.evaluate(hidePage);
  }

  await page.context().exposeFunction("takeByAndroid", take);
  await page.context().addInitScript(catchOwnLinks);
  const script = `globalThis.TarkelNativeShell = Object.freeze({ bundled: true, appVersion: ${build} })`;
  await page
    .context()
    .route(/native-shell\.js/, (asked) => asked.fulfill({ contentType: "text/javascript", body: script }));
  await page.goto(`/?${new URLSearchParams(launch)}#${route}`, { waitUntil: "commit" });
  await app.booted(page);
  return { page, take, ...seen };
}
