// The password page has a way out too, but none of the app's scripts.
import { closest } from "../../lib/dom/dom";
import { renewRevokeStamp, SAVED_READS } from "../../lib/saved-reads-revoke";

document.addEventListener("click", (event) => {
  if (!closest(event, 'a[href="/logout"]')) return;
  renewRevokeStamp();
  indexedDB.deleteDatabase(SAVED_READS);
});
