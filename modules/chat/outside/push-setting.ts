/*
 * Draws the switch for this device's notifications and carries out its presses. The state is asked
 * for at the first drawing, and its answer comes back through a repaint. While the answer or a
 * change is awaited the switch is disabled, and the test button is drawn only when notifications
 * are known to be on.
 */
import { html } from "../../../lib/dom/html";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import type { SettingsAddition } from "../details/additions";
import type { ChatView } from "../view/context";

/** Among a room's settings, although it is for all rooms: people look for it where they mute one. */
export function createPushSetting(view: ChatView): SettingsAddition {
  const { chat, root, signal } = view;
  const { push } = chat;
  /** Undefined until it is known, and while a change is under way. */
  let isOn: boolean | undefined;
  // Kept apart from isOn, which is also undefined during a change: drawing then must not start a
  // second question beside the one that change() asks at its end.
  let hasAsked = false;

  async function refresh(): Promise<void> {
    // A state that cannot be learned counts as off, so the switch becomes usable again.
    const isEnabled = await push.isEnabled().catch(() => false);
    if (signal.aborted) return;
    isOn = isEnabled;
    view.repaint();
  }

  async function change(wanted: boolean): Promise<void> {
    isOn = undefined;
    view.repaint();
    try {
      await (wanted ? push.enable() : push.disable());
      chat.host.toast(wanted ? "Уведомления включены 🔔" : "Уведомления выключены на этом устройстве", "success");
    } catch (error) {
      if (!signal.aborted) chat.host.toast(errorMessage(error), "error");
    }
    // Runs after a failure too: the switch then shows what really holds, not what was pressed.
    await refresh();
  }

  bindActions(
    chat.host,
    root,
    {
      click: { "chat-push-test": push.test },
      change: { "chat-push": (_value, field) => change(field instanceof HTMLInputElement && field.checked) },
    },
    signal,
  );

  return {
    html() {
      if (!push.isOffered) return false;
      if (!hasAsked) {
        hasAsked = true;
        void refresh();
      }
      return html`<label class="tq-setting"><span><b>Уведомления на этом устройстве</b><span class="note">Сообщения всех переписок, даже когда вкладка закрыта</span></span><input class="switch" type="checkbox" data-chat-push${isOn && html` checked`}${isOn === undefined && html` disabled`}></label>
        ${isOn && html`<button class="btn btn-sm" type="button" data-chat-push-test>Проверить уведомления</button>`}`;
    },
  };
}
