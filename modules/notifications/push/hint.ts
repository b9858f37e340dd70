/*
 * Offers the pushes of this device in the hint bar. The push entry calls showPushHint after
 * hintDelay, once the server has been asked for its key, since without one isAvailable is false
 * and nothing shows. Accepting asks for the permission and registers the device, and the end of
 * that registration takes the bar away through hidePushHint.
 */
import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { DAY_MS, WEEK_MS } from "../../../lib/durations";
import { isApkApp } from "../../../lib/installed-app";
import { hideHint, isHintShown, showHint } from "../../../lib/screen/hint-bar";
import { readStored, writeStored } from "../../../lib/storage";
import type { PushDevice } from "./subscription";

const ID = "pushEnableHint";
const CLOSED_AT = "tarkel-operations:push-enable-hint";

export const hintDelay = () => (isApkApp() ? 1200 : 3500);

export const hidePushHint = () => hideHint(ID);

/** Offers the pushes to whoever has not been asked yet. Closed, it stays away for a week; in the app for a day. */
export function showPushHint(host: Host, device: PushDevice): void {
  // Without a stored closing, Number gives 0 or NaN, so the comparison is false and the hint may
  // show.
  const isSnoozed = Date.now() - Number(readStored(CLOSED_AT)) < (isApkApp() ? DAY_MS : WEEK_MS);
  if (!device.isAvailable() || device.isOptedOut() || Notification.permission !== "default") return;
  if (isSnoozed || isHintShown()) return;

  showHint({
    id: ID,
    icon: "bell",
    text: html`Включи уведомления — новые чеки, закрытие смен и напоминания будут падать в шторку.`,
    label: "Включить",
    async accept() {
      if ((await Notification.requestPermission()) !== "granted") return;
      const isRegistered = await device.register({ isWish: true }).catch(() => false);
      if (isRegistered) host.toast("Уведомления включены 🔔", "success");
    },
    dismissed: () => writeStored(CLOSED_AT, String(Date.now())),
  });
}
