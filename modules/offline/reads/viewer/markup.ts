/*
 * Builds the HTML of the viewer: its frame, the section buttons and the contents of one saved
 * read. A section is drawn by walking its data recursively and turning tables, day notes,
 * captioned fields and lists of text into records. One drawing object passes through the whole
 * walk and counts down a shared budget, so the order of the walk decides what is cut. The
 * section's markup reads that object afterwards to say that records were cut or that there were
 * none. Codes and dates become words on the way.
 */
import type { Html } from "../../../../contracts/html";
import type { ListedRead } from "../../../../contracts/saved-reads";
import { knownCityTitle } from "../../../../lib/acting-profile";
import { html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { dottedDate } from "../../../../lib/domain/dates";
import { GAMIF_PERIOD_LABEL } from "../../../../lib/domain/game-periods";
import { formatNumber } from "../../../../lib/domain/money";
import { asRecord, isRecord } from "../../../../lib/parse";
import { lessonTextHtml } from "../../../../lib/screen/lesson-text";
import { type Fields, isDay, isScalar, isText } from "../shapes";
import { CAPTIONS, STATUS_WORDS } from "./captions";
import { codeWord, isBareCode } from "./code-words";

/** Paragraphs, cards and table rows of one section. */
const BUDGET = 120;
/**
 * The data itself is depth 0, so values nested deeper than seven steps are not drawn.
 */
const MAX_DEPTH = 7;
/**
 * Table headers that get the word for a level in front, so "П" becomes "Уровень П". Other headers
 * are printed as they are.
 */
const LEVELS: readonly unknown[] = ["0", "П", "Н", "Ш", "СШ", "ПРО", "СП"];

/**
 * State shared by all the drawing functions of one section and changed by them in place.
 */
interface Drawing {
  /** The read's address, for codes that mean something of their own there. */
  path: string;
  /** Of the budget; below zero once something had no place in it. */
  left: number;
  /**
   * Set once a table or a card is drawn. Plain paragraphs do not set it.
   */
  hasRecords: boolean;
}

/**
 * A row without a list of cells gives an empty table row instead of an error.
 */
function cellsOf(row: unknown): unknown[] {
  const { cells } = asRecord(row);
  return Array.isArray(cells) ? cells : [];
}

function table(headers: unknown[], rows: unknown[], drawing: Drawing): Html {
  // drawData has made sure that left is not negative here; a negative end would make slice count
  // from the back.
  const shown = rows.slice(0, drawing.left);
  // Takes off all the rows, not just those shown. With 120 left, 200 rows show 120 and leave -80,
  // which brings up the notice; exactly 120 rows leave 0 and no notice.
  drawing.left -= rows.length;
  drawing.hasRecords = true;
  const head = headers.map(
    (header) => html`<th>${LEVELS.includes(header) ? `Уровень ${header}` : String(header)}</th>`,
  );
  const body = shown.map((row) => html`<tr>${cellsOf(row).map((cell) => html`<td>${String(cell)}</td>`)}</tr>`);
  return html`<div class="panel table-wrap" tabindex="0">
    <table class="table"><thead><tr>${head}</tr></thead><tbody data-i18n-skip>${body}</tbody></table>
  </div>`;
}

/** Dates and cities are stored as the server spells them. */
const MOMENT = /\b\d{4}-\d\d-\d\dT\d\d:\d\d[\d:.]*Z/g;
/**
 * Full moments go first. The day pattern would otherwise take "2026-07" out of
 * "2026-07-16T10:00Z", since a hyphen ends a word, and spoil the moment.
 */
const withDots = (text: string) =>
  text
    .replace(MOMENT, (moment) => new Date(moment).toLocaleString("ru-RU"))
    .replace(/\b\d{4}-\d\d(-\d\d)?\b/g, dottedDate);
/** What the screens ask for by a code. */
const VIEWS: Readonly<Record<string, string>> = {
  all: "все",
  directory: "краткий",
  plans: "планы",
  summary: "сводка",
  "summary-day": "сводка дня",
  workday: "рабочий день",
  transfers: "переводы",
  "team-only": "команда",
  analysis: "анализ",
};
/**
 * Replaces the codes in a context line one kind at a time. A period or view without a word stays
 * as its code, and a page start of 0 is dropped as it tells nothing. Dates are dotted last, over
 * the whole result.
 */
export const contextWords = (context: string) =>
  withDots(
    context
      .replace(/(Город: )([\w-]+)/, (_, label: string, code: string) =>
        label.concat(code === "all" ? "все" : knownCityTitle(code)),
      )
      .replace(/(Период: )([a-z]+)/, (_, label: string, code: string) => label.concat(GAMIF_PERIOD_LABEL[code] ?? code))
      .replace(/((?:Вид списка|Раздел): )([a-z-]+)/, (_, label: string, code: string) =>
        label.concat(VIEWS[code] ?? code),
      )
      .replace(/ · Начало страницы: 0\b/, ""),
  );

/** Each label and value by itself: a city's name or a typed word would keep the whole text untranslated. */
function contextHtml(context: string): Html[] {
  return contextWords(context)
    .split(" · ")
    .map((part, index) => {
      // The capturing group keeps everything after the first colon and space together, further
      // colons included. A part without a colon has no value and is shown as a label alone.
      const [label, value] = part.split(/: (.*)/s);
      // Words from VIEWS go in as plain text of the page; other values pass through typed.
      const isOurs = value && Object.values(VIEWS).includes(value);
      const shown = isOurs ? html`<span>${value}</span>` : value && typed(value);
      return html`${index > 0 && " · "}<span>${label}</span>${shown && html`: ${shown}`}`;
    });
}

/** None for a code without a word. */
function fieldValue(path: string, key: string, value: unknown): Html | string | undefined {
  // Booleans and numbers are handled before any word lookup, so false is shown as "Нет" instead of
  // vanishing.
  if (typeof value === "boolean") return value ? "Да" : "Нет";
  if (typeof value === "number") return formatNumber(value);
  const text = String(value);
  const word = STATUS_WORDS.get(text) ?? codeWord(path, key, text);
  // Undefined makes card drop the line together with its caption.
  if (!word && isBareCode(key, value)) return undefined;
  // Elsewhere a field named body is ordinary text; under the academy's addresses it is laid out as
  // a lesson.
  if (key === "body" && path.startsWith("/api/academy/"))
    return html`<div class="acad-text">${lessonTextHtml(text)}</div>`;
  return word ?? typed(CAPTIONS.get(key) === "Город" ? knownCityTitle(text) : withDots(text));
}

function card(record: Fields, drawing: Drawing): Html[] {
  // A field is shown if it has a caption, holds a non-empty scalar and yields a value. Nested
  // records and lists are left to drawData.
  const lines = Object.entries(record).flatMap(([key, value]) => {
    const caption = CAPTIONS.get(key);
    const shown = caption && isScalar(value) && value !== "" && fieldValue(drawing.path, key, value);
    return shown ? [html`<dt>${caption}</dt><dd>${shown}</dd>`] : [];
  });
  // A record with nothing to show costs no budget.
  if (!lines.length) return [];
  // Counted before the check, so the first card without a place takes left from 0 to -1 and
  // thereby brings up the notice.
  drawing.left--;
  if (drawing.left < 0) return [];
  drawing.hasRecords = true;
  return [html`<dl class="card">${lines}</dl>`];
}

/**
 * Visits one value and everything below it. Once left is negative the rest of the walk returns at
 * once.
 */
function drawData(data: unknown, drawing: Drawing, depth: number): Html[] {
  if (!data || depth > MAX_DEPTH || drawing.left < 0) return [];
  if (Array.isArray(data)) {
    return data.flatMap((item) => {
      // Only text directly in a list becomes a paragraph; lists and records inside it are walked
      // one level deeper.
      if (!isText(item)) return drawData(item, drawing, depth + 1);
      drawing.left--;
      return drawing.left < 0 ? [] : [html`<p class="card">${typed(item)}</p>`];
    });
  }
  if (!isRecord(data)) return [];
  const { headers, rows } = data;
  const entries = Object.entries(data);
  // With a list of headers, both keys belong to the table and are not walked again as ordinary
  // data.
  const isTablePart = (key: string) => Array.isArray(headers) && (key === "headers" || key === "rows");
  // Names of pictures, under captions that promise dates, and a right of the reader's own.
  const isLeftOut = (key: string) => ["leaderboardMemes", "offlineActor"].includes(key) || isTablePart(key);
  // The order is the order on the page and of spending the budget: the table, notes keyed by day,
  // the record's own card, then nested values. A field such as "2026-07-16": "text" becomes a card
  // with a date and a note.
  return [
    ...(Array.isArray(headers) && headers.length && Array.isArray(rows) ? [table(headers, rows, drawing)] : []),
    ...entries.flatMap(([date, note]) => (isDay(date) && isText(note) ? card({ date, note }, drawing) : [])),
    ...card(data, drawing),
    ...entries.flatMap(([key, value]) => (isLeftOut(key) ? [] : drawData(value, drawing, depth + 1))),
  ];
}

export function sectionHtml({ path, title, savedAt, context, data }: ListedRead): Html {
  const drawing = { path, left: BUDGET, hasRecords: false };
  // Has to run before the template below, which reads what the walk left in drawing.
  const records = drawData(data, drawing, 0);
  return html`<h2 class="title">${title}</h2>
    <p class="muted"><span>${`Сохранено: ${new Date(savedAt).toLocaleString("ru-RU")}`}</span> · <span>${contextHtml(context)}</span></p>
    ${drawing.left < 0 && html`<p class="tone-warn">${`Показаны первые ${BUDGET} записей. Раздел целиком виден при подключении.`}</p>`}
    <div class="saved-reads-records">${records}</div>
    ${!drawing.hasRecords && html`<p class="muted">В этом сохранённом разделе нет записей для просмотра.</p>`}`;
}

export const NO_SECTIONS = html`<div class="panel empty">
  ${icon("cloud-off")}<p>Нет сохранённых разделов. Сначала откройте нужный раздел при подключении.</p>
</div>`;

/**
 * The path in the data attribute is what the dialog reads on a click to find the entry again.
 */
export function sectionButton({ path, title, context }: ListedRead, isShown: boolean): Html {
  return html`<button class="btn" type="button" data-saved-section="${path}" aria-pressed="${String(isShown)}">
    <span><b>${title}</b>${context && html` · <span>${contextHtml(context)}</span>`}</span>
  </button>`;
}

/**
 * The data-saved attributes are the hooks by which the dialog finds its parts, and the search
 * field is found as the first input. The heading has tabindex -1 so that a script can focus it.
 */
export function frameHtml(notice: string): Html {
  return html`<div class="saved-reads-column">
    <h1 tabindex="-1">Сохранённые разделы</h1>
    <p class="dialog-text">Только просмотр. Данные сохранены на этом устройстве и могут быть устаревшими. Новые изменения здесь не отправляются.</p>
    <div class="toolbar">
      <button class="btn" type="button" data-saved-close>Закрыть</button>
      <button class="btn" type="button" data-saved-reconnect>Повторить подключение</button>
      <button class="btn" type="button" data-saved-clear>Очистить поиск</button>
    </div>
    <label class="field">
      <span class="field-label">Поиск по сохранённым разделам этого устройства</span>
      <input class="input" type="search" maxlength="200" aria-label="Поиск по сохранённым разделам этого устройства">
    </label>
    <p class="muted" role="status" data-saved-search-status></p>
    <div class="toolbar" data-saved-navigation></div>
    <section data-saved-content></section>
    <p class="muted">Не видите раздел? Он ещё не посещён в этом аккаунте или срок хранения истёк. Откройте его при подключении.</p>
    ${notice && html`<p class="tone-warn">${notice}</p>`}
  </div>`;
}
