/*
 * Binds a line on the page to a function that replaces its class and text together, so a message
 * without a mark drops the earlier one.
 */
import { classes } from "../../../lib/dom/marks";
import { paintText } from "../../../lib/dom/paint";

export type Say = (text: string, mark?: "is-err" | "is-ok") => void;

export function statusLine(line: HTMLElement): Say {
  return (text, mark) => {
    line.className = classes("own-status", mark);
    paintText(line, text);
  };
}
