import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { rowName } from "../../dom/row-name";
import { avatarHue, initialsOf } from "../../domain/people";
import { type Fact, factsHtml } from "./figures";
import "./records.css";

/**
 * A person, the same on every screen, and the card of any record.
 *
 *   personHtml({ name: "Анна Ветрова", badge: levelHtml("ПРО"), note: "Северогорск" })
 */

export interface Person {
  name: string;
  /** Whose initials it has: a city those of its leader. The name's own unless said. */
  faceOf?: string;
  photo?: string | null;
  /** 24 px within a line of text, 56 on a card; 32 unless said. */
  size?: "sm" | "lg";
  /** After the name: a level or a chip. */
  badge?: HtmlValue;
  note?: HtmlValue;
}

/** The initials lie under the photo. One with another address is another picture, which has yet to come. */
export function avatarHtml({ name, faceOf = name, photo, size }: Person): Html {
  return html`<span class="${classes("avatar", size && `avatar-${size}`)}" style="--hue:${avatarHue(faceOf)}" aria-hidden="true" data-i18n-skip>${initialsOf(faceOf)}${
    photo && html`<img data-key="${photo}" src="${photo}" alt="" loading="lazy">`
  }</span>`;
}

export function levelHtml(level: string): Html {
  return html`<span class="level" data-level="${level}">${level}</span>`;
}

export function personHtml(person: Person): Html {
  const { name, size, badge, note } = person;
  return html`<span class="${classes("person", size && `person-${size}`)}">${avatarHtml(person)}<span class="person-text">
    <span class="person-name"><b data-i18n-skip>${name}</b>${badge}</span>${note && html`<span class="note">${note}</span>`}
  </span></span>`;
}

interface RecordCard {
  key: string;
  /** Whose card it is, for whoever hears the page. */
  name: HtmlValue;
  /** A `personHtml`, or a cover and a name. */
  head: HtmlValue;
  figure?: HtmlValue;
  facts?: readonly Fact[];
  body?: HtmlValue;
  actions?: HtmlValue;
  marks?: Marks;
}

/** These stand in `panelGridHtml(cards, 280)`. */
export function recordCardHtml({ key, name, head, figure, facts, body, actions, marks }: RecordCard): Html {
  return html`<article class="card record-card" data-key="${key}"${rowName(name)}${marksHtml(marks)}>
    <header class="toolbar">${head}</header>
    ${figure !== undefined && html`<strong class="figure">${figure}</strong>`}
    ${facts && factsHtml(facts)}${body}${actions && html`<footer class="toolbar">${actions}</footer>`}
  </article>`;
}
