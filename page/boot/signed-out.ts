// Every way out of the app ends on the sign-in page, after the app's last write. What a draft holds of confirmed shifts are
// the photographers' phone numbers, and nothing that the server lacks; unsent ones wait for their author.

import { forgetCopies } from "../../lib/device-copies";
import { CHECK_INTENTS, SALE_INTENTS } from "../../lib/domain/unsent-sales";
import { DRAFTS_PREFIX, keepUnsentOnly } from "../../lib/domain/workday-drafts";
import { durableStorage, restoreDurable } from "../../lib/durable-storage";
import { keepLaunchLink } from "../../lib/launch-link";
import { addsAccount, SIGN_IN_ENDED, SIGN_IN_UNSURE } from "../../lib/net/account-change";
import { KEPT } from "../../lib/screen/kept-texts";
import { tellUnsent } from "./unsent-checks";

keepLaunchLink();

/** Not every form keeps what was typed into it. */
const keepsTyped = () => Object.keys(localStorage).some((key) => key.startsWith(KEPT));
const REASONS: Readonly<Record<string, () => string>> = {
  [SIGN_IN_UNSURE]: () => "Сервер не ответил, сменился ли пароль или логин. Сначала попробуй новый",
  [SIGN_IN_ENDED]: () => `Твой доступ изменился. Войди ещё раз${keepsTyped() ? ", набранное сохранено" : ""}`,
};

/** Why somebody who was just at work stands here. */
function tellReason(): void {
  const message = document.querySelector(".sign-in-message");
  const address = new URL(location.href);
  const reason = Object.keys(REASONS).find((name) => address.searchParams.has(name));
  if (!reason) return;
  if (message?.textContent === "") message.textContent = REASONS[reason]?.() ?? "";
  address.searchParams.delete(reason);
  history.replaceState(history.state, "", address);
}

// Also for a session that was ended from elsewhere, as on a lost phone: without a network the app would still open it all.
if (!addsAccount()) forgetCopies().catch(() => undefined);

try {
  keepUnsentOnly(localStorage);
  tellReason();
} catch {
  // A storage that cannot be read has nothing to give up.
}
// The database has them too. After a killed browser it may hold a later edit, which comes back here and stays.
void Promise.all([DRAFTS_PREFIX, CHECK_INTENTS, SALE_INTENTS].map(restoreDurable))
  .then(() => keepUnsentOnly(durableStorage(DRAFTS_PREFIX).storage))
  .finally(tellUnsent);
