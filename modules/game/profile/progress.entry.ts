/*
 * Builds the progress card on mount and offers it as `loadGamifProfile`.
 */
import { defineEntry } from "../../../lib/define-entry";
import { createProgressCard } from "./progress-card";

export default defineEntry({
  offersQuietly: ["loadGamifProfile"],
  mount: (host) => ({ loadGamifProfile: createProgressCard(host) }),
});
