import type { Html } from "../../contracts/html";
import { type HtmlValue, html, raw } from "./html";

/**
 * A row or card that shows somebody's record. It says so by `data-record`, and by its `data-key` which record it is. Lists of
 * these stand still under a hand (`still-rows.ts`); nothing else does.
 */
export const RECORD = "[data-record][data-key]";

/** An avatar's initials, say. */
const FOR_THE_EYE = /<[^>]*aria-hidden="true"[^>]*>[^<]*/g;

function wordsOf(part: HtmlValue): string[] {
  const pieces = html`${part}`.markup.replace(FOR_THE_EYE, "").split(/<[^>]*>|\s*\n\s*/);
  return pieces.map((piece) => piece.trim()).filter((piece) => /[\p{L}\d]/u.test(piece));
}

/**
 * Goes inside the tag of a record's row or card, beside its `data-key`: whoever comes to one of its buttons or fields by key, or hears the page, is
 * told whose it is. The parts are what the row's heading shows, and what else tells it from its neighbours.
 *
 * A list's `<li>`, a table's `<tr>` and a row that is one button keep their own roles: these say `data-record` themselves. There the
 * box round the buttons has the name, or the row its `<th>`.
 */
export function rowName(...parts: readonly HtmlValue[]): Html {
  // The dot parts phrases that are translated each by itself.
  const name = parts.flatMap(wordsOf).join(" · ").replaceAll('"', "&quot;");
  return raw(` role="group" aria-label="${name}" data-record`);
}
