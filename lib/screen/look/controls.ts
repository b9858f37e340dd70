import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { type Tone, toneClass } from "./tone";
import "./controls.css";

/**
 * Buttons, chips and the three kinds of choice. A choice's buttons carry `mark` with their value:
 *
 *   segmentsHtml({ label: "Период", mark: "data-period", chosen, choices: [{ value: "all", label: "Все", count: 9 }] })
 */

export interface Button {
  label: string;
  icon?: string;
  /** The second kind unless said. One `main` to a view. */
  kind?: "main" | "quiet" | "danger";
  isSmall?: boolean;
  marks?: Marks;
}

function buttonClass({ kind, isSmall }: Button): string {
  return classes("btn", kind && `btn-${kind}`, isSmall && "btn-sm");
}

export function buttonHtml(button: Button): Html {
  return html`<button class="${buttonClass(button)}" type="button"${marksHtml(button.marks)}>${button.icon && icon(button.icon)}${button.label}</button>`;
}

/** The icon alone: the label is its name and its hint. */
export function iconButtonHtml(button: Button & { icon: string }): Html {
  const marks = { "aria-label": button.label, title: button.label, ...button.marks };
  return html`<button class="${buttonClass(button)} btn-icon" type="button"${marksHtml(marks)}>${icon(button.icon)}</button>`;
}

/** Words in a line of text that lead to what they name. */
export function wayHtml(text: string, marks: Marks): Html {
  return html`<button class="way" type="button"${marksHtml(marks)}>${text}</button>`;
}

/** The file that was shown for a reason or a decision. */
export function proofLinkHtml(url: string): Html {
  return html`<a class="btn btn-sm" href="${url}" target="_blank" rel="noopener noreferrer">${icon("paperclip")}Открыть подтверждение</a>`;
}

/** "local" is what is still on this device. */
export function chipHtml(label: HtmlValue, tone: Tone | "local" = "muted", iconName?: string): Html {
  return html`<span class="chip ${tone === "local" ? "is-local" : toneClass(tone)}">${iconName && icon(iconName)}${label}</span>`;
}

export interface Choice {
  value: string;
  label: HtmlValue;
  icon?: string;
  /** A count or a sum after the label. */
  count?: HtmlValue;
  marks?: Marks;
}

interface Choices {
  /** The group's name for a screen reader. */
  label: string;
  mark: `data-${string}`;
  /** Several where the choices do not exclude each other. */
  chosen: string | readonly string[];
  choices: readonly Choice[];
}

function choicesHtml(kind: "tabs" | "segments" | "pills", { label, mark, chosen, choices }: Choices): Html {
  const isChosen = ({ value }: Choice) => [chosen].flat().includes(value);
  // Tabs are one stop for the Tab key: the arrows choose among them.
  const stop = choices.find(isChosen) ?? choices[0];
  const buttons = choices.map((choice) => {
    const state = String(isChosen(choice));
    const tab = { role: "tab", "aria-selected": state, tabindex: choice === stop ? "0" : "-1" };
    const role = kind === "tabs" ? tab : { "aria-pressed": state };
    const marks = { "data-key": choice.value, [mark]: choice.value, ...role, ...choice.marks };
    const count = choice.count === 0 || choice.count ? html` <small>${choice.count}</small>` : "";
    return html`<button type="button"${marksHtml(marks)}>${choice.icon && icon(choice.icon)}<span>${choice.label}</span>${count}</button>`;
  });
  return html`<div class="${kind}" role="${kind === "tabs" ? "tablist" : "group"}" aria-label="${label}" data-arrows>${buttons}</div>`;
}

/** Switch views: what stands below is about something else. In which form the same records show is a segment. */
export function tabsHtml(choices: Choices): Html {
  return choicesHtml("tabs", choices);
}

/** Filter among up to five. */
export function segmentsHtml(choices: Choices): Html {
  return choicesHtml("segments", choices);
}

/** Filter among more. */
export function pillsHtml(choices: Choices): Html {
  return choicesHtml("pills", choices);
}
