import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import type { Marks } from "../../dom/marks";
import { iconButtonHtml } from "./controls";
import "./records.css";

/**
 * One record beside its list; from 980 px down, over it. `bindLook` gives it Escape and moves the focus.
 *
 *   withInspectorHtml(boardHtml(…), open && inspectorHtml({ key, title, close: { "data-close": true }, sections }))
 */

interface Inspector {
  /** The record's: another one starts with a fresh scroll and an empty field. */
  key: string;
  eyebrow?: HtmlValue;
  title: HtmlValue;
  close: Marks;
  status?: HtmlValue;
  /** The main action and «…». */
  actions?: HtmlValue;
  sections: HtmlValue;
  /** A field and its button. */
  foot?: HtmlValue;
}

export function withInspectorHtml(list: HtmlValue, inspector: HtmlValue): Html {
  return html`<div class="with-inspector"><div class="stack">${list}</div>${inspector}</div>`;
}

export function inspectorHtml({ key, eyebrow, title, close, status, actions, sections, foot }: Inspector): Html {
  return html`<aside class="panel inspector" data-key="inspector ${key}" tabindex="-1">
    <header class="inspector-head">
      <div class="dialog-head">
        <div>${eyebrow && html`<p class="note">${eyebrow}</p>`}<h2 class="title">${title}</h2></div>
        ${iconButtonHtml({ label: "Закрыть", icon: "x", kind: "quiet", marks: { "data-inspector-close": true, ...close } })}
      </div>
      ${status && html`<div class="toolbar">${status}</div>`}
      ${actions && html`<div class="toolbar inspector-actions">${actions}</div>`}
    </header>
    <div class="inspector-sections">${sections}</div>
    ${foot && html`<footer class="inspector-foot">${foot}</footer>`}
  </aside>`;
}

/** A part of an inspector, or of the details under a row. */
export function sectionHtml(title: string, body: HtmlValue, count?: HtmlValue): Html {
  return html`<section class="detail-section" data-key="${title}"><h3 class="caption">${title} <span class="muted">${count}</span></h3>${body}</section>`;
}
