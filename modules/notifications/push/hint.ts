import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { isApkApp } from "../../../lib/installed-app";
import { readStored, writeStored } from "../../../lib/storage";
import type { PushDevice } from "./subscription";

const CLOSED_AT = "tarkel-operations:push-enable-hint";
const DAY_MS = 86_400_000;

export const hintDelay = () => (isApkApp() ? 1200 : 3500);

export function hidePushHint(): void {
  document.getElementById("pushEnableHint")?.remove();
}

/** Offers the pushes to whoever has not been asked yet. Closed, it stays away for a week; in the app for a day. */
export function showPushHint(host: Host, device: PushDevice): void {
  const isSnoozed = Date.now() - Number(readStored(CLOSED_AT)) < (isApkApp() ? DAY_MS : 7 * DAY_MS);
  // The offer to install the app stands in the same place.
  const isPlaceTaken = document.querySelector("#pushEnableHint, #pwaInstallBanner:not([hidden])") !== null;
  if (!device.isAvailable() || device.isOptedOut() || Notification.permission !== "default") return;
  if (isSnoozed || isPlaceTaken) return;

  const banner = Object.assign(document.createElement("aside"), { id: "pushEnableHint", className: "push-hint" });
  paint(
    banner,
    html`${icon("bell")}
      <p>Включи уведомления — новые чеки, закрытие смен и напоминания будут падать в шторку.</p>
      <button id="pushEnableYes" class="btn btn-main" type="button">Включить</button>
      <button id="pushEnableNo" class="btn btn-quiet btn-icon" type="button" aria-label="Позже">${icon("x")}</button>`,
  );
  banner.querySelector("#pushEnableNo")?.addEventListener("click", () => {
    writeStored(CLOSED_AT, String(Date.now()));
    banner.remove();
  });
  banner.querySelector("#pushEnableYes")?.addEventListener("click", async () => {
    banner.remove();
    if ((await Notification.requestPermission()) !== "granted") return;
    const isRegistered = await device.register({ isWish: true }).catch(() => false);
    if (isRegistered) host.toast("Уведомления включены 🔔", "success");
  });
  document.body.append(banner);
}
