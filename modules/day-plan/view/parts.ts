// What every view of the editor is put together from.
import type { DayPlan, DayPlanRosterRow } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, type Marks, marksHtml } from "../../../lib/dom/marks";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { authorHtml } from "../../../lib/screen/theirs";
import { type DayPlanEditorState, isCurrent } from "../state";
import { saveLabel } from "../status";
import { theirText } from "../theirs";
import { personLabel } from "../values";

export type LoadedEditor = DayPlanEditorState & { plan: DayPlan };

export function isOnScreen(state: DayPlanEditorState): state is LoadedEditor {
  return isCurrent(state) && !state.opening && state.plan !== null;
}

export function inLowerCase(text: string): string {
  return text.toLocaleLowerCase("ru");
}

/** `key` is the draft that the field writes to. */
export function invalidMark({ failure, errors }: DayPlanEditorState, key: string, name: string): Marks {
  const isInvalid = [failure, errors.get(key)].some((fault) => fault?.id === key && fault.inputName === name);
  return { "aria-invalid": isInvalid && "true" };
}

export function inputHtml(name: string, value: string, marks: Marks): Html {
  return html`<input class="input" name="${name}" value="${value}" autocomplete="off"${marksHtml({ enterkeyhint: "next", ...marks })}>`;
}

/** The parser drops a text area's first line break, so one is given to it. */
export function textAreaHtml(name: string, value: string, marks: Marks): Html {
  return html`<textarea class="input" name="${name}" enterkeyhint="enter" data-saves-itself${marksHtml(marks)}>${`\n${value}`}</textarea>`;
}

/** Under one's own text, while it has to be chosen between the two. */
export function theirsNoteHtml(state: DayPlanEditorState, key: string, name: string): HtmlValue {
  const text = theirText(state, key, name);
  return (
    text !== undefined &&
    html`<small class="field-theirs" data-dp-theirs="${name}"><span>${authorHtml(state.theirs?.change ?? {})}:</span> <b>${text ? typed(text) : "—"}</b></small>`
  );
}

export function withUnit(input: Html, unit: string): Html {
  return html`<span class="input-wrap dp-amount">${input}<span class="input-unit">${unit}</span></span>`;
}

export function labelledHtml(label: HtmlValue, control: HtmlValue, className = ""): Html {
  return html`<label class="${classes(className, "field")}"><span class="field-label">${label}</span>${control}</label>`;
}

export function crossHtml(label: string, marks: Marks): Html {
  return iconButtonHtml({ label, icon: "x", kind: "quiet", marks });
}

/** For a line that says again at each key that something is typed. */
export const spokenWhile = ({ drafts }: DayPlanEditorState) => (drafts.size ? "off" : "polite");

export function saveLabelHtml(state: DayPlanEditorState, key: string): Html {
  const label = saveLabel(state, key);
  return html`<span class="dp-save" data-dp-save-state="${key}" data-state="${label.state}">${label.state === "saved" && icon("check")}<span>${label.text}</span></span>`;
}

/** A place that `render.ts` fills by itself, also while a focused field holds the rest of the editor still. */
export function slotHtml(name: string, className = ""): Html {
  return html`<div class="${classes("dp-slot", className)}" data-key="${name}" data-dp-slot="${name}"></div>`;
}

/** Leads out of the editor, to another screen. */
export function outwardHtml(label: string, mark: `data-${string}`): Html {
  return html`<button class="btn btn-quiet btn-sm" type="button" ${mark}>${label}${icon("arrow-up-right")}</button>`;
}

/** Opens the employee's card where the row names one. */
export function personNameHtml(row: DayPlanRosterRow): Html {
  const label = personLabel(row);
  if (!row.person.employeeId) return html`<b class="dp-name">${typed(label)}</b>`;
  return html`<button class="dp-name" type="button" data-dp-employee="${row.person.employeeId}" aria-label="Карточка сотрудника ${label}">${typed(label)}</button>`;
}
