/*
 * Turns the palette's rows and the hotkey list into markup. Commands, records, a retry option and
 * guesses share one running index, written into each option's id and data-idx, so the numbering
 * must follow the order on the page. The rows come ready, with matched positions and counts;
 * nothing here filters or sorts them.
 */
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import type { PaletteItem } from "./commands";
import { highlightLabel } from "./fuzzy";
import type { NavItem } from "./navigation";

export interface Row extends PaletteItem {
  /** The label's letters that the query matched. */
  positions?: readonly number[];
  /** How many more were found after it. */
  left?: number;
}

interface ResultList {
  query: string;
  commands: readonly Row[];
  records: readonly Row[];
  /** Commands that hardly match: the records come first. */
  guesses: readonly Row[];
  loading: boolean;
  error: string;
}

/**
 * The index appears twice, in the id and in data-idx, and both must name the same option.
 */
function optionHtml(index: number, content: Html): Html {
  return html`<div id="cmdkOption${index}" class="cmdk-item menu-item" role="option" data-idx="${index}" aria-selected="false">${content}</div>`;
}

function rowHtml(row: Row, index: number): Html {
  // The mark of the current row takes the place of the key cap, so an open screen does not show
  // its hotkey.
  const end = row.current
    ? html`<span class="cmdk-current" role="img" aria-label="Текущий" title="Текущий"></span>`
    : row.meta && html`<kbd class="key-cap" data-i18n-skip>${row.meta}</kbd>`;
  return optionHtml(
    index,
    html`${icon(row.icon)}
      <span class="cmdk-text">
        <span class="cmdk-label" data-i18n-skip>${highlightLabel(row.label, row.positions ?? [])}</span>
        ${row.sub && html`<span class="note">${row.sub}</span>`}
      </span>${end}`,
  );
}

function rowsHtml(rows: readonly Row[], firstIndex: number, titled: boolean): Html[] {
  return rows.map((row, place) => {
    // Before the first row there is no group to compare with, so a titled list starts with a
    // title.
    const opensGroup = titled && row.group !== rows[place - 1]?.group;
    const title = opensGroup && html`<div class="cmdk-group-title" role="presentation">${row.group}</div>`;
    // A count of 0 or none prints no hint.
    const rest =
      row.left && html`<p class="cmdk-rest" role="presentation">${`Ещё ${row.left}: добавь слово или город`}</p>`;
    return html`${title}${rowHtml(row, firstIndex + place)}${rest}`;
  });
}

/**
 * The retry is an option like the rows and takes one index. Its button is kept out of the Tab
 * order.
 */
function failureHtml(error: string, index: number): Html {
  const retry = html`${icon("refresh-cw")}
    <button type="button" tabindex="-1" aria-label="Повторить поиск по данным">Повторить поиск</button>`;
  return html`<p class="cmdk-empty is-error" role="status" aria-live="polite">${error}</p>${optionHtml(index, retry)}`;
}

export function resultsHtml({ query, commands, records, guesses, loading, error }: ResultList): Html {
  // Index of the first option after commands and records. With 3 commands, 2 records and an error,
  // the retry gets 5 and the guesses start at 6; without the error they start at 5.
  const above = commands.length + records.length;
  // While loading or after an error, an empty list does not yet mean that nothing was found.
  if (!above && !guesses.length && !error && !loading)
    return html`<p class="cmdk-empty">Ничего не найдено по запросу «${query}»</p>`;
  // Commands get group titles only when the query is empty, and guesses only when records stand
  // above them.
  return html`
    <div class="cmdk-commands" role="presentation">${rowsHtml(commands, 0, !query)}</div>
    ${rowsHtml(records, commands.length, true)}
    ${error && failureHtml(error, above)}
    <div class="cmdk-commands" role="presentation">${rowsHtml(guesses, above + (error ? 1 : 0), records.length > 0)}</div>
    ${loading && html`<p class="cmdk-loading">Поиск по данным…</p>`}`;
}

function hotkeyHtml(label: string, ...keys: string[]): Html {
  const caps = keys.map((key) => html`<kbd class="key-cap">${key}</kbd>`);
  return html`<div class="hotkeys-row"><span>${label}</span><span class="hotkeys-keys">${caps}</span></div>`;
}

/**
 * Screens without a letter get no row, as there is no chord to show.
 */
export function hotkeysHtml(screens: readonly NavItem[]): Html {
  return html`
    <section class="hotkeys-section">
      <h3 class="caption">Общее</h3>
      ${hotkeyHtml("Командная палитра", "⌘/Ctrl", "K")}
      ${hotkeyHtml("Эта подсказка", "?")}
      ${hotkeyHtml("Закрыть палитру / окно", "Esc")}
    </section>
    <section class="hotkeys-section">
      <h3 class="caption">Переход (нажми «g», затем клавишу)</h3>
      ${screens.map(({ label, letter }) => letter && hotkeyHtml(label, "g", letter))}
    </section>`;
}
