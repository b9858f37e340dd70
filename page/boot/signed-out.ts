// Every way out of the app ends on the sign-in page, after the app's last write. A confirmed draft holds the
// photographers' phone numbers and nothing that the server lacks; an unsent one waits for its author.

import { forgetCopies } from "../../lib/device-copies";
import { CHECK_INTENTS, SALE_INTENTS } from "../../lib/domain/unsent-sales";
import { DRAFTS_PREFIX, dropConfirmedDrafts } from "../../lib/domain/workday-drafts";
import { durableStorage, restoreDurable } from "../../lib/durable-storage";
import { keepLaunchLink } from "../../lib/launch-link";
import { addsAccount } from "../../lib/net/account-change";
import { tellUnsent } from "./unsent-checks";

keepLaunchLink();

// Also for a session that was ended from elsewhere, as on a lost phone: without a network the app would still open it all.
if (!addsAccount()) forgetCopies().catch(() => undefined);

try {
  dropConfirmedDrafts(localStorage);
} catch {
  // A storage that cannot be read has nothing to give up.
}
// The database has them too. After a killed browser it may hold a later edit, which comes back here and stays.
void Promise.all([DRAFTS_PREFIX, CHECK_INTENTS, SALE_INTENTS].map(restoreDurable))
  .then(() => dropConfirmedDrafts(durableStorage(DRAFTS_PREFIX).storage))
  .finally(tellUnsent);
