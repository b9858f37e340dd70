// System notifications on this device, also while no page is open.
import { defineEntry } from "../../../lib/define-entry";
import { isPushSupported } from "../../../lib/net/browser-push";
import { hidePushHint, hintDelay, showPushHint } from "./hint";
import { createPushDevice } from "./subscription";
import { createPushSwitch } from "./switch";
import "./push.css";

declare global {
  interface Globals {
    /** Puts the switch «Push на этом устройстве» into the place, and hides the place where no push can arrive. */
    mountPushSwitch(place: HTMLElement): Promise<void>;
  }
}

export default defineEntry({
  startsFor: ["manager"],
  offers: ["mountPushSwitch"],
  mount(host) {
    const device = createPushDevice(host, () => {
      hidePushHint();
      void pushSwitch.paint();
    });
    const pushSwitch = createPushSwitch(host, device);
    let asked: Promise<void> | undefined;

    /** Once for the page, whoever needs the answer first. */
    function askServer(): Promise<void> {
      asked ??= device.askServer().catch(() => {
        asked = undefined;
      });
      return asked;
    }

    return {
      async mountPushSwitch(place) {
        place.hidden = true;
        if (!isPushSupported()) return;
        await askServer();
        await pushSwitch.mount(place);
      },
      async start() {
        if (!isPushSupported()) return;
        await askServer();
        // Repairs what the browser or the server has lost.
        device.register().catch(() => undefined);
        const timer = setTimeout(() => showPushHint(host, device), hintDelay());
        host.signal.addEventListener("abort", () => clearTimeout(timer));
      },
    };
  },
});
