import type { LiveRefresh } from "../../contracts/live";
import { expose } from "../../lib/globals";

export const liveRefresh: LiveRefresh = {
  isQuiet: false,
  restsUntil: 0,
  editedAt: 0,
  edits: 0,
  hiddenAt: 0,
  awaitsAccess: false,
  controller: null,
  tick: async () => {},
};

expose({ liveRefresh });
