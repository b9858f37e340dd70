// One offer at the foot of the page, which stays over every screen until it is answered.
import type { Html } from "../../contracts/html";
import { html } from "../dom/html";
import { icon } from "../dom/icon";
import { paint } from "../dom/paint";
import "./hint-bar.css";

interface Hint {
  id: string;
  icon: string;
  text: Html;
  /** The button's word. */
  label: string;
  accept(): unknown;
  /** «Позже». */
  dismissed(): unknown;
}

/** The offer to install the app stands in the same place. */
export function isHintShown(): boolean {
  return document.querySelector(".hint-bar, #pwaInstallBanner:not([hidden])") !== null;
}

export function hideHint(id: string): void {
  document.getElementById(id)?.remove();
}

/** Takes the place of any other. */
export function showHint({ id, icon: sign, text, label, accept, dismissed }: Hint): void {
  for (const other of document.querySelectorAll(".hint-bar")) other.remove();
  const bar = Object.assign(document.createElement("aside"), { id, className: "hint-bar" });
  paint(
    bar,
    html`${icon(sign)}
      <p>${text}</p>
      <button class="btn btn-main" type="button">${label}</button>
      <button class="btn btn-quiet btn-icon" type="button" aria-label="Позже">${icon("x")}</button>`,
  );
  for (const [index, answer] of [accept, dismissed].entries()) {
    bar.querySelectorAll("button")[index]?.addEventListener("click", () => {
      bar.remove();
      void answer();
    });
  }
  document.body.append(bar);
}
