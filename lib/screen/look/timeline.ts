import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { type Tone, toneClass } from "./tone";
import "./records.css";

/**
 * What happened to a record, in the order given.
 *
 *   timelineHtml([{ key: "7", icon: "send", action: "Сдана на проверку", author, comment, time: "16.07, 18:20" }])
 */

interface TimelineEvent {
  key: string;
  icon: string;
  tone?: Tone;
  action: HtmlValue;
  author?: string;
  /** As the person typed it. */
  comment?: string;
  /** Changes, files, buttons. */
  body?: HtmlValue;
  time?: HtmlValue;
  /** A head stands wherever this differs from the event before. */
  day?: string;
  isLocal?: boolean;
  marks?: Marks;
}

function eventHtml(event: TimelineEvent): Html {
  const { key, tone, action, author, comment, body, time, isLocal, marks } = event;
  return html`<li class="${classes("timeline-event", isLocal && "is-local")}" data-key="${key}"${marksHtml(marks)}>
    <span class="timeline-node ${toneClass(tone ?? "muted")}">${icon(event.icon)}</span>
    <div class="timeline-text">
      <p><b>${action}</b>${author && html` <span class="timeline-author">· ${typed(author)}</span>`}</p>
      ${comment && html`<p class="timeline-comment">${typed(comment)}</p>`}${body}
      ${time && html`<span class="note">${time}</span>`}
    </div>
  </li>`;
}

export function timelineHtml(events: readonly TimelineEvent[]): Html {
  return html`<ol class="timeline">${events.map((event, index) => [
    event.day !== events[index - 1]?.day &&
      event.day &&
      html`<li class="timeline-day" data-key="day ${event.day}">${event.day}</li>`,
    eventHtml(event),
  ])}</ol>`;
}

/** «Сбор: 4 200 → 5 100», the old value struck through. */
export function beforeAfterHtml(label: HtmlValue, before: HtmlValue, after: HtmlValue): Html {
  return html`<p class="before-after"><span>${label}</span> <del>${before}</del> → <ins>${after}</ins></p>`;
}
