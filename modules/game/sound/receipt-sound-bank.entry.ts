// The till sounds come by themselves, and only to somebody who has switched the sound on.
import { defineEntry } from "../../../lib/define-entry";
import { publish } from "../../../lib/publish";
import { SAMPLES } from "./samples";

const bank = publish("TarkelReceiptSoundBank", SAMPLES);

export default defineEntry({
  offersQuietly: ["loadReceiptBank"],
  mount: () => ({ loadReceiptBank: async () => bank }),
});
