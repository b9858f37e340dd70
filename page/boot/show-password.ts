import { closest } from "../../lib/dom";

document.addEventListener("click", (event) => {
  const button = closest(event, "[data-show-password]");
  const field = button?.parentElement?.querySelector("input");
  if (!button || !field) return;
  const show = field.type === "password";
  field.type = show ? "text" : "password";
  button.setAttribute("aria-pressed", String(show));
});
