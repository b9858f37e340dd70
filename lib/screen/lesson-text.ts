// A lesson's text as its author types it: plain lines, of which some mean a list, a heading, a warning, a tip or a video.
import type { Html } from "../../contracts/html";
import { html } from "../dom/html";
import { icon } from "../dom/icon";
import "./lesson-text.css";

/**
 * The space after the mark is required, so "-5 градусов" stays a paragraph.
 */
const BULLET = /^[•▪●\-–—]\s+(\S.*)$/;
const NUMBERED = /^\d{1,2}[.)]\s+(\S.*)$/;
// Not \b, which knows no Cyrillic.
const WARNING = /^(?:[❗⚠]\uFE0F?|важно[:!.]?\s)/iu;
/**
 * White space must follow the word or its one punctuation mark: "Совет: …" is a tip, "Советую …"
 * is not.
 */
const TIP = /^(?:💡|(?:совет|лайфхак)[:!.]?\s)/iu;
const LONGEST_HEADING = 64;

const VIDEO_SERVICES: readonly [host: string, path: RegExp][] = [
  ["youtube.com", /^/],
  ["youtu.be", /^/],
  ["rutube.ru", /^/],
  ["vkvideo.ru", /^/],
  ["vk.com", /^\/video/],
];

/**
 * The first row that matches wins, so the order counts: "Проверь свет" gets the sun, not the
 * checklist.
 */
const HEADING_ICONS: readonly [words: RegExp, icon: string][] = [
  [/свет|солнц|вечер|вспыш/i, "sun"],
  [/фраз|сказать|слов|разговор|начать/i, "message-circle"],
  [/провер|порядок|шаг|перед/i, "list-checks"],
  [/настро|камер|объектив/i, "camera"],
  [/подой|поз|встать|клиент|человек/i, "user"],
  [/чек|деньг|цен|оплат/i, "receipt"],
];

/** Everything is escaped; only a pair of double asterisks means something within a line. */
function inlineHtml(text: string): Html {
  // Splitting by a pattern with a group puts the captured parts at odd places: "a **b** c" gives
  // "a ", "b", " c", and place 1 turns bold. An unpaired "**" stays as typed.
  return html`${text.split(/\*\*(.+?)\*\*/).map((part, place) => (place % 2 ? html`<b>${part}</b>` : part))}`;
}

function videoOf(line: string): URL | undefined {
  if (!/^https?:\/\/\S+$/i.test(line)) return undefined;
  try {
    const url = new URL(line);
    // The dot before the host lets m.youtube.com in and keeps notyoutube.com out.
    const isVideo = ([host, path]: (typeof VIDEO_SERVICES)[number]) =>
      (url.hostname === host || url.hostname.endsWith(`.${host}`)) && path.test(url.pathname);
    return VIDEO_SERVICES.some(isVideo) ? url : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Either capitals throughout, with three letters or more ("ISO 100" is one, "50 ММ" is not), or a
 * short line that starts with a capital and ends in a colon, with no sentence mark inside.
 */
function isHeading(line: string): boolean {
  const letters = line.match(/[A-Za-zА-Яа-яЁё]/g) ?? [];
  const isShouted =
    letters.length >= 3 && line.length <= LONGEST_HEADING && letters.join("") === letters.join("").toUpperCase();
  return isShouted || /^[A-ZА-ЯЁ][^.!?]{2,42}:$/.test(line);
}

function headingHtml(line: string): Html {
  const text = line.replace(/:$/, "");
  const sign = HEADING_ICONS.find(([words]) => words.test(text))?.[1] ?? "bookmark";
  return html`<h3 data-i18n-skip>${icon(sign)}<span>${inlineHtml(text)}</span></h3>`;
}

/**
 * The order decides between kinds: "ВАЖНО: ШТАТИВ" would also pass as a heading, but is caught as
 * a warning first. A leading emoji is cut because the icon replaces it, while a leading word
 * stays.
 */
function lineHtml(line: string): Html {
  const video = videoOf(line);
  if (video) {
    return html`<a class="panel portal-entry" href="${video.href}" target="_blank" rel="noopener noreferrer">${icon("circle-play")}<span><b>Смотреть видео</b><span>${video.host}</span></span>${icon("external-link")}</a>`;
  }
  if (WARNING.test(line)) {
    return html`<p class="acad-aside tone-warn" data-i18n-skip>${icon("triangle-alert")}<span>${inlineHtml(line.replace(/^[❗⚠]\uFE0F?\s*/u, ""))}</span></p>`;
  }
  if (TIP.test(line)) {
    return html`<p class="acad-aside tone-info" data-i18n-skip>${icon("lightbulb")}<span>${inlineHtml(line.replace(/^💡\s*/u, ""))}</span></p>`;
  }
  return isHeading(line) ? headingHtml(line) : html`<p data-i18n-skip>${inlineHtml(line)}</p>`;
}

/**
 * Neighbouring items gather in `list` and become one block when a line of another kind, a blank
 * one included, or the end of the text closes it.
 */
export function lessonTextHtml(text: string): Html {
  const blocks: Html[] = [];
  let list: { tag: "ul" | "ol"; items: Html[] } | undefined;

  function closeList(): void {
    if (list)
      blocks.push(
        list.tag === "ul" ? html`<ul data-i18n-skip>${list.items}</ul>` : html`<ol data-i18n-skip>${list.items}</ol>`,
      );
    list = undefined;
  }

  for (const line of text.split("\n").map((each) => each.trim())) {
    const bullet = BULLET.exec(line)?.[1];
    const item = bullet ?? NUMBERED.exec(line)?.[1];
    if (item === undefined) {
      closeList();
      if (line) blocks.push(lineHtml(line));
      continue;
    }
    const tag = bullet === undefined ? "ol" : "ul";
    // A numbered line right after a bullet starts a list of its own. With no list open this call
    // does nothing.
    if (list?.tag !== tag) closeList();
    list ??= { tag, items: [] };
    list.items.push(html`<li>${inlineHtml(item)}</li>`);
  }
  // Without this, a text that ends in a list would lose it.
  closeList();
  return html`${blocks}`;
}
