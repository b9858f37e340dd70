// The one form of every side rail block: a head, then rows or an empty line, then perhaps a foot.
import type { Html } from "../../contracts/html";
import type { RailBlock, SplitPane } from "../../contracts/layout";
import { type HtmlValue, html, raw } from "../dom/html";
import { globals } from "../globals";
import { readStored } from "../storage";

export type Row = readonly [label: HtmlValue, value: HtmlValue];

/** Both sides go in as markup: a text has to pass through `html` first. */
function _mrow(label: Html | number, value: Html | number): Html {
  return raw(`<div class="msum-row"><span>${label}</span><b>${value}</b></div>`);
}

export function blockHead(eyebrow: string, headline?: HtmlValue): Html {
  const figure = headline !== undefined && html`<strong>${headline}</strong>`;
  return html`<div class="dash-head"><span class="dash-eyebrow">${eyebrow}</span>${figure}</div>`;
}

export function listBlock(eyebrow: string, headline: HtmlValue, rows: readonly Row[], foot = ""): Html {
  const list = html`<div class="msum-list">${rows.map(([label, value]) => _mrow(html`${label}`, html`${value}`))}</div>`;
  return html`${blockHead(eyebrow, headline)}${list}${foot && html`<div class="dash-foot">${foot}</div>`}`;
}

export function emptyBlock(eyebrow: string, text = "Нет данных"): Html {
  return html`${blockHead(eyebrow)}<div class="dash-empty">${text}</div>`;
}

/**
 * An observer's would be gone at the next start: nothing of theirs is sent to the account.
 * The rail engine stores what is typed under the key. A new key makes a new field: a focused one keeps its text, and
 * would write one city's note over another's.
 */
export function noteBlock(key: string, placeholder: string, title = "Заметка"): Html {
  // The parser swallows one line break after the opening tag; it must not be the note's own.
  const note = html`<textarea class="input dash-note" data-key="${key}" data-note-key="${key}"
    aria-label="Заметка" placeholder="${placeholder}" data-requires-write="shown" data-saves-itself>\n${readStored(key)}</textarea>`;
  return html`${blockHead(title)}${note}`;
}

export function _split(route: string): SplitPane {
  return globals.makeSplitResizer({
    handleSel: `#${route}Split`,
    hostSel: `.tk-board[data-tk-board="${route}"]`,
    cssVar: "--tk-rail-w",
    key: `tq:railw:${route}`,
    min: 260,
    max: 560,
    mediaMax: 1180,
  });
}

/** Registers the route's rail and its divider. The screen draws them with its list, by `layoutSweep(route)`. */
export function registerRail<Data>(
  route: string,
  title: string,
  blocks: readonly RailBlock<Data>[],
  getData: () => Data,
): void {
  const rail = globals.makeBlockRail({
    railSel: `#${route}Rail`,
    btnSel: `#${route}BlocksBtn`,
    popSel: `#${route}BlocksPop`,
    persistKey: `tq:rail:${route}`,
    title,
    blocks,
    getData,
  });
  globals.registerTab(route, { getData, rail, split: _split(route) });
}
