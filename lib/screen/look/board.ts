import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { rowName } from "../../dom/row-name";
import { type Tone, toneClass } from "./tone";
import "./controls.css";
import "./rows.css";
import "./board.css";

/**
 * A list in one panel; on a phone, cards.
 *
 *   boardHtml({
 *     label: "Задачи",
 *     columns: "7rem 9rem",
 *     filters: [segmentsHtml(queues), search],
 *     rows: [groupHeadHtml({ key: "today", name: "Сегодня", note: 2 }), tasks.map((task) => boardRowHtml({ … }))],
 *     foot: pagerHtml(page, "Страницы задач"),
 *     bulk: selection.size() > 0 && bulkBarHtml({ title: "Выделено 2", actions }),
 *   })
 *
 * A field in a row takes `class="input input-inline"`; `class="on-hover"` shows a button under the pointer only.
 */

interface Board {
  label: string;
  /** The widths of the rows' `cells`, as grid columns. The title takes the rest. */
  columns?: string;
  filters?: HtmlValue;
  /** Group heads and rows, or an `emptyHtml`. */
  rows: HtmlValue;
  foot?: HtmlValue;
  bulk?: HtmlValue;
}

export function boardHtml({ label, columns, filters, rows, foot, bulk }: Board): Html {
  return html`<section class="panel board" aria-label="${label}"${marksHtml({ style: columns && `--columns:${columns}` })}>
    ${filters && html`<div class="toolbar board-filters">${filters}</div>`}
    <div class="board-rows">${rows}</div>
    ${foot && html`<footer class="toolbar board-foot">${foot}</footer>`}${bulk}
  </section>`;
}

interface GroupHead {
  key: string;
  name: HtmlValue;
  /** Count and sum. */
  note?: HtmlValue;
  icon?: string;
  /** Colours the icon, or the name where there is none. */
  tone?: Tone;
}

export function groupHeadHtml({ key, name, note, icon: iconName, tone }: GroupHead): Html {
  return html`<h3 class="group-head" data-record data-key="group ${key}">${iconName && icon(iconName, toneClass(tone))}<b class="${toneClass(!iconName && tone)}">${name}</b><span>${note}</span></h3>`;
}

export interface BoardRow {
  key: string;
  /** From `selection.tickHtml`. */
  tick?: HtmlValue;
  /** Before the title: a date, a time, an avatar. `--lead` on the board sets its width. */
  lead?: HtmlValue;
  title: HtmlValue;
  /** What tells the row from its neighbours for whoever hears it. Lead and title unless said. */
  name?: readonly HtmlValue[];
  /** The second line. */
  note?: HtmlValue;
  /** One for each of the board's `columns`; on a phone they follow in a line of their own. */
  cells?: readonly HtmlValue[];
  /** With these the title is a button that covers the row. Fields and buttons in the row stay above it. */
  opens?: Marks;
  /** Shown in the inspector, or unfolded. */
  isOpen?: boolean;
  /** What unfolds under the row. `false` while it is folded; left out where rows open in an inspector. */
  details?: Html | false;
  isLocal?: boolean;
  /** It has left the list, and stays greyed while somebody is at work there (`lib/dom/at-work.ts`). */
  isGone?: boolean;
  marks?: Marks;
}

export function boardRowHtml(row: BoardRow): Html {
  const {
    key,
    tick,
    lead,
    title,
    name = [lead, title],
    note,
    cells = [],
    opens,
    details,
    isOpen = Boolean(details),
    isLocal,
    isGone,
    marks,
  } = row;
  const unfolds = details !== undefined;
  const heading = opens
    ? html`<button class="board-title board-open" type="button" aria-expanded="${String(isOpen)}"${marksHtml(opens)}>${title}</button>`
    : html`<div class="board-title">${title}</div>`;
  const className = classes("board-row", isOpen && (unfolds ? "is-unfolded" : "is-open"), isLocal && "is-local");
  return html`<article class="${className}" data-key="${key}"${rowName(...name)}${marksHtml({ "data-gone": isGone, ...marks })}>
    <div class="board-line">
      ${tick}${lead && html`<div class="board-lead">${lead}</div>`}
      <div class="board-main">${heading}${note && html`<div class="note">${note}</div>`}</div>
      ${cells.length > 0 && html`<div class="board-cells">${cells.map((cell) => html`<div>${cell}</div>`)}</div>`}
      ${opens && icon(unfolds ? "chevron-down" : "chevron-right", "board-chevron")}
    </div>
    ${details && html`<div class="stack board-details">${details}</div>`}
  </article>`;
}

/** A cell whose status gives way to quick actions under the pointer or the focus. On touch both show. */
export function quickActionsHtml(status: HtmlValue, actions: HtmlValue): Html {
  return html`<span class="quick"><span class="quick-status">${status}</span><span class="quick-actions on-hover">${actions}</span></span>`;
}

interface BulkBar {
  /** Count and sum. */
  title: HtmlValue;
  note?: HtmlValue;
  actions: HtmlValue;
}

export function bulkBarHtml({ title, note, actions }: BulkBar): Html {
  return html`<div class="bulk-bar">
    ${icon("sigma")}<div class="bulk-sum" role="status"><b>${title}</b>${note && html`<span class="note">${note}</span>`}</div>
    <div class="actions">${actions}</div>
  </div>`;
}
