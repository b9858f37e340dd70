/*
 * Paints the push switch into a place of the settings and carries out its clicks. mount remembers
 * the place and binds the checkbox; a change runs follow, which shows the wish at once, switches
 * the device on or off and then paints what has really come of it. The entry also calls paint
 * after every registration, so the text follows changes made elsewhere, such as through the hint.
 */
import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { isApkApp } from "../../../lib/installed-app";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { BLOCKED_HINT, isPushOn, standingText } from "./standing";
import type { PushDevice } from "./subscription";

/** The switch of the settings. It hides its place where no push can arrive. */
export function createPushSwitch(host: Host, device: PushDevice) {
  let place: HTMLElement | undefined;
  /** What the person wants while it is being carried out. */
  let wanted: boolean | undefined;

  async function paint(): Promise<void> {
    // A registration at the start can end before the settings have been opened.
    if (!place) return;
    const { permission } = Notification;
    // Without the permission the answer is no anyway, so the browser is not asked for its
    // subscription.
    const isSubscribed = permission === "granted" && (await device.isSubscribed());
    const { userAgent } = navigator;
    const standing = { permission, isOptedOut: device.isOptedOut(), isSubscribed, isApp: isApkApp(), userAgent };
    // Read after the await above, so a paint begun earlier still shows the present wish. A wish of
    // false counts too: only undefined falls back on the real standing.
    const isOn = wanted ?? isPushOn(standing);
    const busyText = wanted ? "Подключаю…" : "Отключаю…";
    place.hidden = !device.isAvailable();
    patch(
      place,
      html`<label class="push-switch">
        <span class="push-switch-text">
          <b>Push на этом устройстве</b>
          <span class="note">Получать пуш-уведомления о новых лидах, закрытых сменах, расходах и целях даже когда вкладка закрыта.</span>
          <span class="push-opt-status" role="status">${wanted === undefined ? standingText(standing) : busyText}</span>
        </span>
        <input id="notifPushOptIn" class="switch" type="checkbox" title="Web-push на этом устройстве" data-push-switch${isOn && html` checked`}${wanted !== undefined && html` disabled`}>
      </label>`,
    );
  }

  async function switchOn(): Promise<void> {
    // Has to come before device.switchOn, whose registration gives up unless the permission is
    // granted.
    const permission = await Notification.requestPermission();
    if (permission !== "granted") {
      host.toast(permission === "denied" ? BLOCKED_HINT : "Разрешение не выдано — попробуй ещё раз", "info");
      return;
    }
    await device.switchOn();
    host.toast("Пуш-уведомления включены 🔔", "success");
  }

  async function follow(isOn: boolean): Promise<void> {
    // Set before painting, which thereby disables the checkbox: no second click can start while
    // this one runs.
    wanted = isOn;
    void paint();
    try {
      if (isOn) {
        await switchOn();
      } else {
        await device.switchOff();
        host.toast("Пуши выключены на этом устройстве", "info");
      }
    } catch (error) {
      host.toast(errorMessage(error, "Не удалось включить пуш на этом устройстве"), "error");
    }
    // Cleared after success and failure alike; otherwise the checkbox would stay disabled. A
    // failed switching on thus falls back to off.
    wanted = undefined;
    await paint();
  }

  return {
    paint,
    mount(next: HTMLElement): Promise<void> {
      // Mounting the same place again only repaints. Binding it twice would make one click run
      // follow twice.
      if (place !== next) {
        place = next;
        const change = (_value: string, field: Element) => follow(field instanceof HTMLInputElement && field.checked);
        bindActions(host, next, { change: { "push-switch": change } });
      }
      return paint();
    },
  };
}
