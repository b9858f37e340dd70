// What was asked for without a network and needs the person beside one comes back as a hint when there is one.
import type { SecurityAction, SecurityIntent } from "../../contracts/offline-operations";
import { defineEntry } from "../../lib/define-entry";
import { html, typed } from "../../lib/dom/html";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { hideHint, showHint } from "../../lib/screen/hint-bar";
import { INTENT_EVENT, intent, pendingIntent } from "./intents";

/**
 * Showing and hiding share this id, so look can take away exactly the hint it put up.
 */
const ID = "securityIntentHint";

/**
 * Keyed by action, so look can pick the wording and the button straight from the kind of intent it
 * found.
 */
const HINTS = {
  "passkey-create": {
    icon: "fingerprint",
    text: () => html`Есть интернет — можно добавить ключ доступа на это устройство.`,
    label: "Добавить",
    accept: () => globals.openSecurityDialog("passkeys"),
  },
  "vk-bind": {
    icon: "user",
    text: ({ vkUserId }: SecurityIntent) => html`Есть интернет — проверь и сохрани ID VK ${typed(asText(vkUserId))}.`,
    label: "Проверить",
    // The profile puts the id into its field.
    accept: () => globals.setPortalTab("profile"),
  },
};

export default defineEntry({
  startsFor: ["manager", "photographer"],
  mount(host) {
    async function look(): Promise<void> {
      // The mode settles which one of the two intents is looked for; the other stays stored and
      // unmentioned.
      const action: SecurityAction = host.state.portalMode ? "vk-bind" : "passkey-create";
      // Offline the store is not even asked, and the null hides a hint left from before.
      const pending = navigator.onLine ? await pendingIntent(action) : null;
      // Dismissing clears the intent, which fires INTENT_EVENT and brings look back here to hide
      // the hint.
      if (!pending) return hideHint(ID);
      const { text, ...hint } = HINTS[action];
      globals.hideInstallBanner();
      showHint({ ...hint, id: ID, text: text(pending), dismissed: () => intent(action, true) });
    }

    return {
      start() {
        // Coming online, going offline and a changed intent all lead to the same fresh look.
        for (const type of ["online", "offline", INTENT_EVENT]) addEventListener(type, look, { signal: host.signal });
        return look();
      },
    };
  },
});
