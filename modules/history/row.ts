// One line of the feed: what changed, who did it, both values and the reason.
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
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
import { previewHtml, reasonHtml } from "./changes";
import { authorHtml } from "./person";
import { openLabelOf, reasonOf } from "./wording";

const MOST_ROWS = 3;

export function headlineHtml(event: ToldEvent, cities: Cities): Html {
  const { words, subject } = headlineParts(event, cities);
  return subject ? html`<span>${words}</span>: <span>${subject}</span>` : html`${words}`;
}

export function timeHtml(event: ToldEvent, cities: Cities): Html | false {
  const [moment, zone] = [parseTimestamp(event.ts), zoneOf(event, cities)];
  return moment !== null && html`<time title="${exactCityTime(moment, zone)}">${feedTime(moment, zone)}</time>`;
}

export function cityNameOf(event: Pick<ToldEvent, "city">, cities: Cities): string {
  return cityTitleByCode(cities, cityCodeOf(event, cities));
}

export function savesText({ _rawEvents }: ShownEvent): string {
  return _rawEvents.length > 1 ? `${_rawEvents.length} исходных автосохранения` : "";
}

function rowHtml(event: ShownEvent, cities: Cities, isOpen: boolean): Html {
  const [city, date, saves] = [cityNameOf(event, cities), businessDateOf(event, cities), savesText(event)];
  const context = dotted(
    [
      html`<span>Изменил</span>: ${authorHtml(event, cities)}`,
      city,
      date && `Рабочая дата ${dateText(date)}`,
      saves,
    ].filter(Boolean),
  );
  return boardRowHtml({
    key: String(event._rawEvents[0]?.id ?? event.id),
    lead: html`<span class="timeline-node ${toneClass(actionTone(event))}">${icon(actionIcon(event.action))}</span>`,
    title: headlineHtml(event, cities),
    note: html`${context}${previewHtml(event, cities, MOST_ROWS)}${reasonHtml(reasonOf(event))}`,
    cells: [
      timeHtml(event, cities),
      html`<span class="on-hover">${buttonHtml({ label: openLabelOf(event), isSmall: true, marks: { "data-history-goto": event.id } })}</span>`,
    ],
    opens: { "data-history-open": event.id },
    isOpen,
  });
}

/** Under the days of each event's own city. */
export function daysHtml(events: readonly ShownEvent[], cities: Cities, isOpen: (event: ShownEvent) => boolean): Html {
  const days = new Map<string, ShownEvent[]>();
  for (const event of events) {
    const day = dayLabel(parseTimestamp(event.ts), zoneOf(event, cities));
    days.set(day, [...(days.get(day) ?? []), event]);
  }
  return html`${[...days].map(([day, own]) => [
    groupHeadHtml({ key: day, name: day, note: own.length }),
    own.map((event) => rowHtml(event, cities, isOpen(event))),
  ])}`;
}
