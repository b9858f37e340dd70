// One line of the feed: what changed, who did it, both values and the reason.
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import type { ListItem } from "../../lib/dom/patch";
import { type Cities, cityCodeOf } from "../../lib/domain/audit/display";
import type { ShownEvent } from "../../lib/domain/audit/merge";
import {
  actionIcon,
  actionTone,
  businessDateOf,
  dateText,
  headlineParts,
  type ToldEvent,
  zoneOf,
} from "../../lib/domain/audit/subject";
import { dayLabel, exactCityTime, feedTime } from "../../lib/domain/audit/when";
import { cityTitleByCode } from "../../lib/domain/city";
import { parseTimestamp } from "../../lib/domain/dates";
import { boardRowHtml, groupHeadHtml } from "../../lib/screen/look/board";
import { buttonHtml } from "../../lib/screen/look/controls";
import { toneClass } from "../../lib/screen/look/tone";
import { pluralize } from "../../lib/text";
import { previewHtml, reasonHtml } from "./changes";
import { authorHtml } from "./person";
import { openLabelOf, recordLabelOf } from "./wording";

const MOST_ROWS = 3;

/**
 * Without a subject the words stand alone, so no colon is left hanging.
 */
export function headlineHtml(event: ToldEvent, cities: Cities): Html {
  const { words, subject } = headlineParts(event, cities);
  return subject ? html`<span>${words}</span>: <span>${subject}</span>` : html`${words}`;
}

/**
 * Gives false instead of an empty `time` element when the timestamp cannot be parsed. The text and
 * the tooltip both use the zone of the event, unlike the day heads in `feedItems`.
 */
export function timeHtml(event: ToldEvent, cities: Cities): Html | false {
  const [moment, zone] = [parseTimestamp(event.ts), zoneOf(event, cities)];
  return moment !== null && html`<time title="${exactCityTime(moment, zone)}">${feedTime(moment, zone)}</time>`;
}

export function cityNameOf(event: Pick<ToldEvent, "city">, cities: Cities): string {
  return cityTitleByCode(cities, cityCodeOf(event, cities));
}

/**
 * Speaks up from two merged saves on; a single one gives an empty text, which `rowHtml` filters
 * out of the context line.
 */
export function savesText({ _rawEvents }: ShownEvent): string {
  return _rawEvents.length > 1
    ? `${_rawEvents.length} ${pluralize(_rawEvents.length, "исходное автосохранение", "исходных автосохранения", "исходных автосохранений")}`
    : "";
}

/**
 * The first raw save names the row, so the key holds while later saves are merged behind it. The
 * item's own id serves when there are no raw saves.
 */
export function keyOf({ _rawEvents, id }: ShownEvent): string {
  return String(_rawEvents[0]?.id ?? id);
}

function rowHtml(event: ShownEvent, cities: Cities, isOpen: boolean): Html {
  const [city, date, saves] = [cityNameOf(event, cities), businessDateOf(event, cities), savesText(event)];
  const author = html`<span>Автор</span>: ${authorHtml(event, cities)}`;
  const [headline, record] = [headlineParts(event, cities), recordLabelOf(event)];
  // The record is left out of the context when the headline already names it, whatever the case of
  // the letters. An empty label counts as named too, since every string includes the empty one.
  const isNamed = `${headline.words} ${headline.subject}`.toLowerCase().includes(record.toLowerCase());
  const context = dotted(
    [author, city, date && `Рабочая дата ${dateText(date)}`, !isNamed && typed(record), saves].filter(Boolean),
  );
  // The row carries `event.id` in its marks, not the key: the screen looks the item up by the id
  // of any save merged into it.
  return boardRowHtml({
    key: keyOf(event),
    lead: html`<span class="timeline-node ${toneClass(actionTone(event))}">${icon(actionIcon(event.action))}</span>`,
    title: headlineHtml(event, cities),
    note: html`${context}${previewHtml(event, cities, MOST_ROWS)}${reasonHtml(event)}`,
    cells: [
      timeHtml(event, cities),
      html`<span class="on-hover">${buttonHtml({ label: openLabelOf(event), isSmall: true, marks: { "data-history-goto": event.id } })}</span>`,
    ],
    opens: { "data-history-open": event.id },
    isOpen,
  });
}

/**
 * `cities`, `minute` and `isOpen` are the conditions under which `content` was drawn; the row is
 * reused while all three still hold.
 */
interface Written {
  cities: Cities;
  minute: number;
  isOpen: boolean;
  day: string;
  content: Html;
}

/** A long feed is painted at every press, and within a minute only the opened rows look different. */
const written = new WeakMap<ShownEvent, Written>();

/**
 * Entries hang on the event object itself, so a list rebuilt from a new reply is drawn afresh and
 * the old rows can be collected. Anything new that `rowHtml` comes to depend on must join the
 * comparison below, or the row stays stale until the minute turns.
 */
function write(event: ShownEvent, cities: Cities, isOpen: boolean): Written {
  const minute = Math.floor(Date.now() / 60_000);
  const known = written.get(event);
  // `cities` is compared by reference: a changed list has to be a new array to be noticed.
  if (known?.cities === cities && known.minute === minute && known.isOpen === isOpen) return known;
  const day = dayLabel(parseTimestamp(event.ts));
  const row = { cities, minute, isOpen, day, content: rowHtml(event, cities, isOpen) };
  written.set(event, row);
  return row;
}

/** Under the days of whoever reads: by the clocks of the cities, one evening would stand under two heads. */
export function feedItems(events: readonly ShownEvent[], cities: Cities, open: ShownEvent | undefined): ListItem[] {
  // A Map keeps its days in the order in which they first appear, so the feed follows the order of
  // `events`. Events of one day land under one head even if they do not stand side by side.
  const days = new Map<string, ListItem[]>();
  for (const event of events) {
    const { day, content } = write(event, cities, event === open);
    const rows = days.get(day) ?? [];
    days.set(day, rows);
    rows.push({ key: keyOf(event), content });
  }
  // Two events of one day and one of the next give head (2), row, row, head (1), row. The «day »
  // prefix keeps the key of a head apart from the ids that key the rows.
  return [...days].flatMap(([day, rows]) => [
    { key: `day ${day}`, content: groupHeadHtml({ key: day, name: day, note: rows.length }) },
    ...rows,
  ]);
}
