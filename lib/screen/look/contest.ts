import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { rowName } from "../../dom/row-name";
import type { Fact } from "./figures";
import { avatarHtml, type Person } from "./person";
import { toneClass } from "./tone";
import "./contest.css";

/**
 * A match of two sides. It lays itself out by its own width, so it fits a page, a column and a phone.
 *
 *   matchHtml({ key, title: "Заруба 1×1", chips, status, actions, body: [versusHtml(a, b), splitBarHtml(7850, 6900, label)] })
 *
 * A group's body is `standingsHtml` of `podium.ts`.
 */

export interface Match {
  key: string;
  title: HtmlValue;
  icon?: string;
  /** What tells it from its neighbours for whoever hears it. The title unless said. */
  name?: readonly HtmlValue[];
  chips?: HtmlValue;
  /** On the right of the head: a `matchStatusHtml`. */
  status?: HtmlValue;
  body: HtmlValue;
  /** The foot: how the match stands, its terms in small print, its buttons. */
  verdict?: HtmlValue;
  terms?: HtmlValue;
  actions?: HtmlValue;
  marks?: Marks;
}

export function matchHtml(match: Match): Html {
  const { key, title, name = [title], chips, status, body, verdict, terms, actions, marks } = match;
  return html`<article class="panel match" data-key="${key}"${rowName(...name)}${marksHtml(marks)}>
    <header class="match-head"><h3>${icon(match.icon ?? "swords")}<span>${title}</span></h3>${chips}${status}</header>
    <div class="match-body">${body}</div>
    ${
      (verdict || terms || actions) &&
      html`<footer class="match-foot">
        ${verdict && html`<p class="match-verdict">${verdict}</p>`}${terms && html`<p class="note">${terms}</p>`}
        <div class="actions">${actions}</div>
      </footer>`
    }
  </article>`;
}

export function matchStatusHtml(label: HtmlValue, tone: "good" | "warn" | "muted"): Html {
  return html`<span class="match-status ${toneClass(tone)}" role="status">${label}</span>`;
}

export interface Side extends Pick<Person, "name" | "photo"> {
  /** Where the face is not that of `name`: a city's leader. */
  faceOf?: string;
  badge?: HtmlValue;
  notes?: readonly HtmlValue[];
  score: HtmlValue;
  scoreNote?: HtmlValue;
  /** Each list is one row. */
  facts?: readonly (readonly Fact[])[];
  isWinner?: boolean;
}

/** Captions over their values, side by side. */
export function factRowHtml(facts: readonly Fact[]): Html {
  return html`<dl class="fact-row">${facts.map(
    ([label, value, tone]) => html`<div><dt>${label}</dt><dd class="${toneClass(tone)}">${value}</dd></div>`,
  )}</dl>`;
}

function sideHtml(side: Side, place: "first" | "second"): Html {
  const { name, photo, faceOf = name, badge, notes = [], score, scoreNote, facts = [], isWinner } = side;
  return html`<section class="${classes("versus-side", `is-${place}`, isWinner && "is-winner")}">
    <header>${avatarHtml({ name: faceOf, photo })}<div>
      <span class="versus-name"><b data-i18n-skip>${name}</b>${badge}</span>
      ${notes.map((note) => note && html`<span class="note">${note}</span>`)}
    </div></header>
    <div class="versus-score"><strong class="amount">${score}</strong>${scoreNote && html`<span class="note">${scoreNote}</span>`}</div>
    <div class="versus-facts">${facts.map(factRowHtml)}</div>
  </section>`;
}

export function versusHtml(first: Side, second: Side): Html {
  return html`<div class="versus">${sideHtml(first, "first")}<span class="versus-mark" aria-hidden="true">VS</span>${sideHtml(second, "second")}</div>`;
}

/** Each side's share of both scores; halves while nobody has scored. */
export function splitBarHtml(firstScore: number, secondScore: number, label: string): Html {
  const [first, second] = [Math.max(0, firstScore), Math.max(0, secondScore)];
  const share = first + second > 0 ? (first * 100) / (first + second) : 50;
  const half = (width: number) => html`<i style="width:${width.toFixed(2)}%"></i>`;
  return html`<div class="split-bar" role="img" aria-label="${label}">
    <b>${Math.round(share)}%</b><span>${half(share)}${half(100 - share)}</span><b>${Math.round(100 - share)}%</b>
  </div>`;
}

/** What the sides play for, in their own words. */
export function wagerHtml(comment: string, caption = "НА ЧТО РУБЯТСЯ"): Html {
  return html`${comment && html`<p class="wager">${icon("message-square-quote")}<span class="note">${caption}</span><span data-i18n-skip>${comment}</span></p>`}`;
}
