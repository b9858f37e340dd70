// Whoever signs in here becomes the account of all the device's tabs. A person who came to add an account still has theirs.
import { addsAccount, othersHaveStopped, stopOtherTabs } from "../../lib/net/account-change";

document.addEventListener("submit", async (event) => {
  if (!(event.target instanceof HTMLFormElement)) return;
  event.preventDefault();
  stopOtherTabs();
  await othersHaveStopped();
  event.target.submit();
});
document.getElementById("backToAccount")?.toggleAttribute("hidden", !addsAccount());
