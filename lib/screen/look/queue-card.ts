import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { rowName } from "../../dom/row-name";
import { avatarHtml, type Person } from "./person";
import { type Tone, toneClass } from "./tone";
import "./controls.css";
import "./records.css";

/**
 * What waits for a person. Give every card its `main` button: only the first card of a queue shows it in ink, or
 * the one under the pointer.
 *
 *   queueHtml(waiting.map((one) => queueCardHtml({ key: one.id, face: { name: one.author }, title, amount, actions })))
 */

export interface QueueCard {
  key: string;
  face: Person | { icon: string; tone?: Tone };
  title: HtmlValue;
  /** What tells it from its neighbours for whoever hears it. The title unless said. */
  name?: readonly HtmlValue[];
  reason?: HtmlValue;
  amount?: HtmlValue;
  body?: HtmlValue;
  actions?: HtmlValue;
  state?: "local" | "failed" | "conflict" | "confirmed";
  marks?: Marks;
}

function faceHtml(face: QueueCard["face"]): Html {
  if ("name" in face) return avatarHtml(face);
  return html`<span class="queue-icon ${toneClass(face.tone ?? "muted")}">${icon(face.icon)}</span>`;
}

export function queueCardHtml(card: QueueCard): Html {
  const { key, face, title, name = [title], reason, amount, body, actions, state, marks } = card;
  return html`<article class="${classes("card queue-card", state && `is-${state}`)}" data-key="${key}"${rowName(...name)}${marksHtml(marks)}>
    <header>
      ${faceHtml(state === "confirmed" ? { icon: "check", tone: "good" } : face)}
      <div class="queue-text"><h3>${title}</h3>${reason && html`<p class="caption">${reason}</p>`}</div>
      ${amount !== undefined && html`<strong class="amount">${amount}</strong>`}
    </header>
    ${body}${actions && html`<footer class="toolbar">${actions}</footer>`}
  </article>`;
}

export function queueHtml(cards: HtmlValue): Html {
  return html`<div class="queue-cards">${cards}</div>`;
}
