// Every way out of the app ends on the sign-in page, after the app's last write. What a draft holds of confirmed shifts are
// the photographers' phone numbers, and nothing that the server lacks; unsent ones wait for their author.

import { forgetCopies } from "../../lib/device-copies";
import { CHECK_INTENTS, SALE_INTENTS } from "../../lib/domain/unsent-sales";
import { DRAFTS_PREFIX, keepUnsentOnly } from "../../lib/domain/workday-drafts";
import { durableStorage, restoreDurable } from "../../lib/durable-storage";
import { keepLaunchLink } from "../../lib/launch-link";
import { addsAccount, SIGN_IN_UNSURE } from "../../lib/net/account-change";
import { tellUnsent } from "./unsent-checks";

keepLaunchLink();

const message = document.querySelector(".sign-in-message");
if (message?.textContent === "" && new URLSearchParams(location.search).has(SIGN_IN_UNSURE)) {
  message.textContent = "Сервер не ответил, сменился ли пароль или логин. Сначала попробуй новый";
}

// Also for a session that was ended from elsewhere, as on a lost phone: without a network the app would still open it all.
if (!addsAccount()) forgetCopies().catch(() => undefined);

try {
  keepUnsentOnly(localStorage);
} catch {
  // A storage that cannot be read has nothing to give up.
}
// The database has them too. After a killed browser it may hold a later edit, which comes back here and stays.
void Promise.all([DRAFTS_PREFIX, CHECK_INTENTS, SALE_INTENTS].map(restoreDurable))
  .then(() => keepUnsentOnly(durableStorage(DRAFTS_PREFIX).storage))
  .finally(tellUnsent);
