// The password page has a way out too, but none of the app's scripts.
import { forgetCopies } from "../../lib/device-copies";
import { closest } from "../../lib/dom/dom";

document.addEventListener("click", (event) => {
  if (closest(event, 'a[href="/logout"]')) forgetCopies().catch(() => undefined);
});
