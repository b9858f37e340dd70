// Whoever signs in here becomes the account of all the device's tabs. A person who came to add an account still has theirs.
import { addsAccount, stopOtherTabs } from "../../lib/net/account-change";

document.addEventListener("submit", stopOtherTabs);
document.getElementById("backToAccount")?.toggleAttribute("hidden", !addsAccount());
