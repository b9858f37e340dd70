import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes } from "../../dom/marks";
import { iconButtonHtml } from "./controls";
import { meterHtml } from "./figures";
import "./records.css";
import "./editor.css";

/**
 * The inside of a large dialog: head and foot stay, the panels between them scroll; on a phone it fills the screen.
 * It goes into a `<dialog class="dialog">`, directly or within a form, and gives that dialog its size.
 * Opening, closing and sending are `createFormDialog`'s or `createModal`'s.
 *
 *   editorHtml({ eyebrow: "Северогорск · 17 июля", title: "План на завтра", body: panels, actions })
 */

interface Editor {
  /** 1280 px unless it is one form (720) or has `steps` (880). */
  isOneForm?: boolean;
  eyebrow?: HtmlValue;
  title: HtmlValue;
  /** In the head, before the cross. */
  tools?: HtmlValue;
  /** A wizard's `stepsHtml`. */
  steps?: Html;
  body: HtmlValue;
  /** At the left of the foot: the save state, or a wizard's «Назад». */
  status?: HtmlValue;
  actions?: HtmlValue;
}

export function editorHtml(editor: Editor): Html {
  const { isOneForm, eyebrow, title, tools, steps, body, status, actions } = editor;
  return html`<div class="${classes("editor", isOneForm && "is-one-form", steps && "is-wizard")}">
    <header class="editor-head">
      <div class="editor-title">${eyebrow && html`<p class="note">${eyebrow}</p>`}<h2 class="title">${title}</h2></div>
      ${tools && html`<div class="toolbar editor-tools">${tools}</div>`}
      ${iconButtonHtml({ label: "Закрыть", icon: "x", kind: "quiet", marks: { "data-dialog-dismiss": true } })}
    </header>
    ${steps}
    <div class="stack editor-body">${body}</div>
    ${(status || actions) && html`<footer class="editor-foot"><div class="toolbar">${status}</div><div class="actions">${actions}</div></footer>`}
  </div>`;
}

/** `current` counts from 0; the steps before it are done, unless they are among the `failed`. */
export function stepsHtml(names: readonly string[], current: number, failed: readonly number[] = []): Html {
  const steps = names.map((name, index) => {
    const [isFailed, isDone] = [failed.includes(index), index < current];
    const node = isFailed ? icon("x") : isDone ? icon("check") : index + 1;
    return html`<li aria-current="${index === current ? "step" : "false"}"><span class="${classes("step-node", isFailed ? "tone-bad" : isDone && "tone-good")}">${node}</span><span>${name}</span></li>`;
  });
  return html`<div class="wizard-steps"><ol>${steps}</ol>${meterHtml({ value: current + 1, of: names.length, size: "thin" })}</div>`;
}
