/*
 * Picks the icon of a warning by its kind; a kind it does not know gets the general warning
 * triangle.
 */
import type { Html } from "../../contracts/html";
import { icon } from "../../lib/dom/icon";

export function alertIconHtml(kind: string, className?: string): Html {
  if (kind === "unclosed") return icon("calendar-clock", className);
  return kind === "plan" ? icon("trending-down", className) : icon("triangle-alert", className);
}
