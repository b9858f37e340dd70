// The till sounds come by themselves, and only to somebody who has switched the sound on.
import { defineEntry } from "../../../lib/define-entry";
import { SAMPLES } from "./samples";

export default defineEntry({
  offersQuietly: ["loadReceiptBank"],
  mount: () => ({ loadReceiptBank: async () => SAMPLES }),
});
