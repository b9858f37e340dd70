// The board: the next meeting, and compact rows by day that unfold in place.
import type { InterviewRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import type { ListItem } from "../../../lib/dom/patch";
import { rowName } from "../../../lib/dom/row-name";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { formatShortDate } from "../../../lib/domain/dates";
import { formatPhone } from "../../../lib/domain/phone";
import { boardRowHtml, groupHeadHtml } from "../../../lib/screen/look/board";
import { type Choice, segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { tally } from "../../../lib/screen/rail-figures";
import { pluralize } from "../../../lib/text";
import { contactLinksHtml, quickContactsHtml } from "../contacts/links";
import { attributionDetailHtml, sourceBadgeHtml } from "../sources/badge";
import { interviewSmsControl, ivbActionsHtml, quickConfirmHtml } from "./buttons";
import { messagesFor } from "./messages";
import {
  addButtonHtml,
  agedNameHtml,
  cityBadgeHtml,
  commentHtml,
  type ListView,
  statusChipsHtml,
  timeHtml,
} from "./pieces";
import { type InterviewSets, ivbCountdown, type Scope, scopeOfDate, whenText } from "./sets";

/**
 * Bounds the rows drawn at once. The counts in the day headings and in the foot still cover
 * everything found.
 */
const ROW_CAP = 400;

export function ivbHeroHtml(next: InterviewRecord, { viewer, today }: ListView, zone: string): Html {
  // The minutes left give both the wording and the buttons. Above zero the actions are drawn as
  // for a meeting still ahead; from zero on, those about attendance come forward.
  const minutes = ivbCountdown(next, zone);
  const when = dotted([whenText(minutes, next.scheduledDate, today), next.time || "—"]);
  return html`<article class="card iv-hero" data-key="${next.id}"${rowName("Ближайшая встреча", next.name)}>
    <div class="iv-hero-who">
      <p class="iv-hero-when">${icon("alarm-clock")}<b>${when}</b>${statusChipsHtml(next, today)}</p>
      <div class="iv-name"><h3 class="title">${agedNameHtml(next)}</h3>${sourceBadgeHtml(next)}${cityBadgeHtml(next)}</div>
      ${attributionDetailHtml(next)}
    </div>
    <div class="iv-controls">${contactLinksHtml(next, messagesFor(next))}${ivbActionsHtml(next, viewer, { isAhead: minutes > 0 })}</div>
  </article>`;
}

export function ivbScopeHtml(sets: InterviewSets, chosen: Scope): Html {
  // The label carries the size of its set, so two meetings today read as «Сегодня · 2».
  const counted = (value: Scope, name: string): Choice => ({ value, label: `${name} · ${sets[value].length}` });
  const choices = [counted("today", "Сегодня"), counted("tomorrow", "Завтра"), { value: "all", label: "Все" }];
  // The overdue choice is offered only when there is something in it. «Все» is there regardless
  // and has no count.
  if (sets.overdue.length) choices.push(counted("overdue", "Просроченные"));
  return segmentsHtml({ label: "Период", mark: "data-ivb-scope", chosen, choices });
}

/**
 * The part under an unfolded row. The actions are drawn without isAhead, so here the confirmation
 * stands in the menu and not in front, unlike in the card of the next meeting.
 */
function detailsHtml(interview: InterviewRecord, { viewer }: ListView): Html {
  return html`<div class="iv-facts">${interviewSmsControl(interview, viewer)}${attributionDetailHtml(interview)}${commentHtml(interview)}</div>
    <div class="iv-controls">${contactLinksHtml(interview, messagesFor(interview))}${ivbActionsHtml(interview, viewer)}</div>`;
}

/**
 * The id serves three ends: the key for patching the list, the value of the toggle that
 * foldInterview reads, and the mark of the row. Details are built only for unfolded rows, which
 * keeps a long list cheap to draw.
 */
function ivbRowHtml(interview: InterviewRecord, view: ListView, isUnfolded: boolean): Html {
  const { id, age, name, phone, cityName } = interview;
  return boardRowHtml({
    key: id,
    lead: timeHtml(interview),
    title: html`${age !== null && html`<span class="muted">${age}</span> `}<b>${typed(name || "—")}</b> ${sourceBadgeHtml(interview, { compact: true })}`,
    note: typed([formatPhone(phone), cityName].filter(Boolean).join(" · ")),
    cells: [
      statusChipsHtml(interview, view.today),
      html`${quickContactsHtml(interview, messagesFor(interview))}${quickConfirmHtml(interview, view.viewer)}`,
    ],
    opens: { "data-ivb-toggle": id, title: "Детали" },
    details: isUnfolded && detailsHtml(interview, view),
    marks: { "data-interview-row": id },
  });
}

function dayHeadHtml(date: string, count: number, today: string): Html {
  // The scope of the date chooses between a relative word and the date itself, and gives today's
  // heading its tone.
  const scope = scopeOfDate(date, today);
  const day = scope === "all" ? formatShortDate(date) : scope === "today" ? "Сегодня" : "Завтра";
  // Records without a date come under a dash, and the weekday is not looked up for them.
  const name = date ? `${day} · ${WEEKDAYS_SHORT[weekdayIndex(date)]}` : "—";
  // The three forms are the Russian plurals, as for 1, 2 and 5.
  const note = `${count} ${pluralize(count, "встреча", "встречи", "встреч")}`;
  return groupHeadHtml({ key: date, name, note, tone: scope === "today" ? "info" : undefined });
}

function emptyTitle({ query, scope }: ListView): string {
  // A search that finds nothing is explained by the search, whichever scope is chosen.
  if (query) return "Ничего не найдено";
  return scope === "overdue" ? "Просроченных нет" : "На выбранный период встреч нет";
}

/**
 * Flattens the records into one keyed list of headings and rows. The records must come ordered by
 * date: a date that returned after another one would get a second heading under the same key.
 */
export function boardItems(
  visible: readonly InterviewRecord[],
  view: ListView,
  unfolded: ReadonlySet<string>,
): ListItem[] {
  // An empty list still gives one item, so the user sees a reason and the button to add a meeting.
  if (!visible.length)
    return [
      { key: "empty", content: emptyHtml({ icon: "calendar", title: emptyTitle(view), action: addButtonHtml() }) },
    ];
  // Counted over all the visible records, before the cut, so a day split by the cap still states
  // its full number.
  const counts = new Map(tally(visible.map(({ scheduledDate }) => scheduledDate)));
  const items: ListItem[] = [];
  for (const [place, interview] of visible.slice(0, ROW_CAP).entries()) {
    const { id, scheduledDate: date } = interview;
    // A heading is put in when the date differs from the previous record's. Dates A, A, B give
    // heading, row, row, heading, row; the first record has no predecessor and so opens a day.
    if (date !== visible[place - 1]?.scheduledDate)
      items.push({ key: `day ${date}`, content: dayHeadHtml(date, counts.get(date) ?? 0, view.today) });
    items.push({ key: id, content: ivbRowHtml(interview, view, unfolded.has(id)) });
  }
  // With 450 records the foot says «Первые 400 из 450.»; with exactly 400 nothing was cut and no
  // foot is added.
  if (visible.length > ROW_CAP)
    items.push({
      key: "cap",
      content: html`<p class="toolbar board-foot">${`Первые ${ROW_CAP} из ${visible.length}.`}</p>`,
    });
  return items;
}
