import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { type Fact, factsHtml } from "./figures";
import { type Tone, toneClass } from "./tone";
import "./panels.css";

/**
 * What a screen's content stands in.
 *
 *   panelHtml({ title: "Гонка городов", icon: "flag", body })
 *   railBlockHtml({ caption, figure, facts })
 */

export interface Panel {
  title: HtmlValue;
  icon?: string;
  /** On the right of the head: a few words, a legend or quiet buttons. */
  note?: HtmlValue;
  body: HtmlValue;
  /** A body of rows that reach the panel's edges. */
  isFlush?: boolean;
  /** The last line: one part, or two at its ends. */
  foot?: HtmlValue;
  /** Takes two columns of a `panelGridHtml`. */
  isWide?: boolean;
  marks?: Marks;
}

export function panelHtml({ title, icon: name, note, body, isFlush, foot, isWide, marks }: Panel): Html {
  return html`<section class="${classes("panel titled", isFlush && "is-flush", isWide && "is-wide")}"${marksHtml(marks)}>
    <header class="panel-head"><h3>${name && icon(name)}${title}</h3>${note && html`<div class="note">${note}</div>`}</header>
    <div class="panel-body">${body}</div>
    ${foot && html`<footer class="panel-foot">${foot}</footer>`}
  </section>`;
}

/** Columns from 320 px for panels and charts, 280 for record cards, 220 for an overview's cards. */
export function panelGridHtml(panels: HtmlValue, from: 220 | 280 | 320 = 320): Html {
  return html`<div class="panel-grid" style="--from:${from / 16}rem">${panels}</div>`;
}

interface RailBlock {
  caption: HtmlValue;
  figure?: HtmlValue;
  facts?: readonly Fact[];
  body?: HtmlValue;
  note?: HtmlValue;
}

export function railBlockHtml({ caption, figure, facts, body, note }: RailBlock): Html {
  return html`<section class="card rail-block">
    <h3 class="caption">${caption}</h3>
    ${figure !== undefined && html`<strong class="title amount">${figure}</strong>`}
    ${facts && factsHtml(facts)}${body}${note && html`<p class="note">${note}</p>`}
  </section>`;
}

interface Notice {
  text: HtmlValue;
  icon?: string;
  tone?: Tone;
  actions?: HtmlValue;
  /** A line without a panel on phones, where it stands above what its reader came for. */
  isBrief?: boolean;
}

export function noticeHtml({ text, icon: name = "info", tone = "info", actions, isBrief }: Notice): Html {
  return html`<div class="${classes("panel notice-row", isBrief && "is-brief")}">${icon(name, toneClass(tone))}<p>${text}</p>${actions}</div>`;
}

export interface Empty {
  icon: string;
  title: HtmlValue;
  text?: HtmlValue;
  action?: HtmlValue;
}

export function emptyHtml({ icon: name, title, text, action }: Empty): Html {
  return html`<div class="empty">${icon(name)}<strong>${title}</strong>${text && html`<p>${text}</p>`}${action}</div>`;
}
