// A photographer's own profile and client galleries over the whole page, where there is no network.
import type { OwnSection } from "../../contracts/own-offline";
import { defineEntry } from "../../lib/define-entry";
import { openGalleriesWorkspace } from "./own/workspace/galleries";
import { openProfileWorkspace } from "./own/workspace/profile";

declare global {
  interface Globals {
    /** Answers whether it opened: never without a copy of the last 24 hours. */
    openOwnOffline?(section: OwnSection): Promise<boolean | undefined>;
  }
}

const OPENERS = { profile: openProfileWorkspace, galleries: openGalleriesWorkspace };

export default defineEntry({
  offersQuietly: ["openOwnOffline"],
  mount: (host) => ({
    openOwnOffline: (section) => OPENERS[section](host),
  }),
});
