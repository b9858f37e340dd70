// What the classic Home's cards are made of.
import type { CityStatus } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { globals } from "../../../lib/globals";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { moneyOf } from "../format";

/**
 * The `Record` type makes the compiler demand an entry here for each member of `CityStatus`.
 */
export const CITY_STATUS: Record<CityStatus, { tone: Tone; icon: string; label: string }> = {
  atrisk: { tone: "bad", icon: "triangle-alert", label: "Под риском" },
  behind: { tone: "warn", icon: "trending-down", label: "Отстаёт" },
  ontrack: { tone: "good", icon: "check", label: "В графике" },
};

/**
 * `countedHtml` and the run-up in My Day both format with this one function, so a figure looks the
 * same while it runs and when it stands.
 */
export const money = moneyOf(globals);

/** A figure that `countUp` can run up to; money where it has a currency. */
export function countedHtml(known: number, currency = "", durationMs = 700): Html {
  // NaN, null and undefined become 0, which keeps `data-count` readable as a number.
  const value = known || 0;
  // The final value is already the text, so the figure is right even if nothing animates it.
  // `countedHtml(1500)` prints 1500 with an empty currency and a duration of 700.
  return html`<span data-count="${value}" data-currency="${currency}" data-duration="${durationMs}">${currency ? money(value, currency) : value}</span>`;
}

export interface Row {
  /** An icon's name, an icon, or a place. */
  lead?: string | Html | number;
  tone?: Tone;
  title: HtmlValue;
  note?: HtmlValue;
  figure?: HtmlValue;
  /** With these the row is a button. */
  press?: Marks;
  isOwn?: boolean;
}

/**
 * `tone` colours the icon only when `lead` is an icon's name; a ready icon or a place is drawn
 * without it.
 */
export function rowHtml({ lead, tone, title, note, figure, press, isOwn }: Row): Html {
  // The type of `lead` is tested, not its truthiness, so a place of 0 would still be printed.
  const content = html`${typeof lead === "number" ? html`<span class="note myday-place">${lead}</span>` : typeof lead === "string" ? icon(lead, toneClass(tone)) : lead}
    <span class="myday-row-text"><b>${title}</b>${note && html`<span class="note">${note}</span>`}</span>
    ${figure && html`<b class="amount">${figure}</b>`}`;
  // Only a pressable row gets the chevron, and only a plain one can be marked as the person's own:
  // `isOwn` has no effect together with `press`.
  return press
    ? html`<button class="myday-row" type="button"${marksHtml(press)}>${content}${icon("chevron-right", "tone-muted")}</button>`
    : html`<div class="myday-row ${isOwn && "is-me"}">${content}</div>`;
}

export function calmHtml(text: string, iconName = "circle-check"): Html {
  return html`<p class="myday-row myday-calm">${icon(iconName)}${text}</p>`;
}

export function subheadHtml(text: string): Html {
  return html`<h4 class="caption myday-subhead">${text}</h4>`;
}
