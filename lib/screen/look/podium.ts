import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { avatarHtml, type Person } from "./person";
import "./podium.css";

/**
 * Who stands where: the first three on a podium, everybody in rows of 60 px.
 *
 *   podiumHtml("Чемпионы", [{ key, place: 1, name, note: "Приморск", figure: money(sum), figureNotes: ["14 вых."] }])
 *   standingsHtml("Турнирная таблица", rows.map((row) => ({ ...row, share: 77.78 })))
 */

export interface Standing extends Pick<Person, "name" | "photo" | "badge" | "note"> {
  key: string;
  /** Equal results may share one. 0 is none. */
  place: number;
  /** Where the face is not that of `name`: a city's leader. */
  faceOf?: string;
  figure: HtmlValue;
  figureNotes?: readonly HtmlValue[];
  /** On a podium in the step's corner, in a row before the figure: a streak, a pace. */
  aside?: HtmlValue;
  marks?: Marks;
}

export interface StandingRow extends Standing {
  /** The bar, in per cent of the leader. */
  share?: number;
  isCrowned?: boolean;
  /** The last thing in the row: a chevron, a button. */
  end?: HtmlValue;
}

function medalClass(place: number): string {
  return ["is-gold", "is-silver", "is-copper"][place - 1] ?? "";
}

/** The first three in their metal. A crown takes the number's room. */
export function placeHtml(place: number, isCrowned = false): Html {
  return html`<span class="${classes("place", medalClass(place))}">${
    isCrowned ? html`${icon("crown")}<span class="sr-only">${place}</span>` : place || "—"
  }</span>`;
}

function whoHtml({ name, faceOf = name, photo, badge, note }: Standing): Html {
  return html`${avatarHtml({ name: faceOf, photo })}<div class="standing-who">
    <span class="person-name"><b data-i18n-skip>${name}</b>${badge}</span>${note && html`<span class="note">${note}</span>`}
  </div>`;
}

function figureHtml({ figure, figureNotes = [] }: Standing): Html {
  return html`<div class="standing-figure"><strong class="amount">${figure}</strong>${figureNotes.map(
    (note) => note && html`<span class="note">${note}</span>`,
  )}</div>`;
}

/** Rows that are buttons make a group; a list may hold only its items. */
function groupMarks(standings: readonly Standing[]) {
  return marksHtml({ role: standings.some(({ marks }) => marks?.role) && "group" });
}

/** The best comes first and is drawn in the middle. In a narrow place the three are rows. */
export function podiumHtml(label: string, standings: readonly Standing[]): Html {
  const steps = standings.slice(0, 3).map(
    (
      standing,
    ) => html`<li class="${medalClass(standing.place)}" data-record data-key="${standing.key}"${marksHtml(standing.marks)}>
      <div class="podium-person">${standing.place === 1 && icon("crown", "podium-crown")}${whoHtml(standing)}</div>
      <div class="podium-step">${placeHtml(standing.place)}${
        standing.aside && html`<span class="podium-aside">${standing.aside}</span>`
      }${figureHtml(standing)}</div>
    </li>`,
  );
  return html`<div class="podium"><ol aria-label="${label}"${groupMarks(standings)}>${steps}</ol></div>`;
}

function standingRowHtml(row: StandingRow): Html {
  const { key, place, share, isCrowned, aside, end, marks } = row;
  return html`<li class="${classes("standing", place === 1 && "is-leading", isCrowned && "is-winner")}" data-record data-key="${key}"${marksHtml(marks)}>
    ${placeHtml(place, isCrowned)}${whoHtml(row)}
    ${share !== undefined && html`<span class="bar" style="--value:${share.toFixed(2)}%" aria-hidden="true"></span>`}
    ${aside && html`<div class="standing-aside">${aside}</div>`}${figureHtml(row)}${end}
  </li>`;
}

export function standingsHtml(label: string, rows: readonly StandingRow[]): Html {
  return html`<ol class="standings" aria-label="${label}"${groupMarks(rows)}>${rows.map(standingRowHtml)}</ol>`;
}
