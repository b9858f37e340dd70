// Changes of account security that wait on the device: loaded by the screens that make them and by the outbox that
// sends them.
import type { SecurityOffline } from "../../contracts/offline-operations";
import { defineEntry } from "../../lib/define-entry";
import { isSensitive } from "../../lib/net/security-offline";
import { current, forgetContexts, prime, request } from "./contexts";
import { openDialog } from "./dialog";
import { intent, pendingIntent } from "./intents";
import { actorRef, deleteRows } from "./rows";
import { accepted, protect, wireBody } from "./secrets";

/** With the key gone, that person's waiting passwords can never be sent: signing out does not call this. */
const forget: SecurityOffline["forget"] = ({ actorRef: owner = actorRef(), all = false } = {}) => {
  forgetContexts();
  return deleteRows(all ? undefined : owner);
};

export default defineEntry({
  offers: ["securityOffline"],
  mount(host) {
    const TarkelSecurityOffline: SecurityOffline = {
      sensitive: isSensitive,
      protect,
      wireBody,
      accepted,
      prime,
      current,
      request,
      intent,
      pendingIntent,
      forget,
      open: (meant) => openDialog(host, meant),
    };
    return { securityOffline: async () => TarkelSecurityOffline };
  },
});
