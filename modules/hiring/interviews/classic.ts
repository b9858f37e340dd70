// The classic list: a full card for every interview.

import type { InterviewRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import type { ListItem } from "../../../lib/dom/patch";
import { rowName } from "../../../lib/dom/row-name";
import { formatPhone } from "../../../lib/domain/phone";
import { nothingFoundHtml } from "../../../lib/screen/list-search";
import { type Choice, tabsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { contactLinksHtml } from "../contacts/links";
import { attributionDetailHtml, sourceBadgeHtml } from "../sources/badge";
import { interviewSmsControl, legacyInterviewActionsHtml } from "./buttons";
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
import { type InterviewSets, repeatsAge, type Scope } from "./sets";

/**
 * Builds the HTML of the plain list: the period tabs and a keyed list of items for the patcher.
 * The records come in already filtered, and the view that comes with them supplies the viewer's
 * rights, today's date, the query and the period. From these the list becomes either one empty
 * panel or cards, with a closing note when there are too many. Nothing is kept between calls.
 */
const CARD_CAP = 600;

/**
 * The overdue tab is added when something is overdue, and also while it is the chosen one:
 * otherwise the selected period would drop out of the tabs as soon as its last interview is dealt
 * with.
 */
export function periodTabsHtml({ overdue }: InterviewSets, chosen: Scope): Html {
  const choices: Choice[] = [
    { value: "today", label: "Сегодня" },
    { value: "tomorrow", label: "Завтра" },
    { value: "all", label: "Все" },
  ];
  if (overdue.length || chosen === "overdue")
    choices.push({ value: "overdue", label: "Просроченные", count: overdue.length });
  return tabsHtml({ label: "Период", mark: "data-interview-scope", chosen, choices });
}

function contactsHtml(interview: InterviewRecord): Html {
  if (!interview.phone && !interview.telegram) return html`<p class="note">Контакты не указаны</p>`;
  return contactLinksHtml(interview, messagesFor(interview));
}

/**
 * `data-interview-row` is what the page's reveal searches for by id, so it has to stay on the
 * card's root.
 */
function renderInterviewCard(interview: InterviewRecord, { viewer, today }: ListView): Html {
  return html`<article class="card iv-card" data-key="${interview.id}" data-interview-row="${interview.id}"${rowName(interview.name || "—")}>
    <header class="iv-card-head">
      ${timeHtml(interview)}
      <div class="iv-facts">
        <div class="iv-name"><h3>${agedNameHtml(interview)}</h3>${sourceBadgeHtml(interview, { compact: true })}${cityBadgeHtml(interview)}</div>
        ${interview.phone && html`<p class="note">${formatPhone(interview.phone)}</p>`}
        ${!repeatsAge(interview) && commentHtml(interview)}
      </div>
      ${statusChipsHtml(interview, today)}
    </header>
    ${contactsHtml(interview)}${interviewSmsControl(interview, viewer)}${attributionDetailHtml(interview)}
    ${legacyInterviewActionsHtml(interview, viewer)}
  </article>`;
}

/**
 * A query takes precedence over the period, so a failed search is not reported as an empty day.
 */
function emptyListHtml({ query, scope }: ListView): Html {
  if (query) return nothingFoundHtml(query);
  const text = scope === "all" ? "В листе пока нет записей." : "На выбранный день встречи не запланированы.";
  return emptyHtml({ icon: "calendar", title: "Собеседований нет", text, action: addButtonHtml() });
}

export function classicItems(visible: readonly InterviewRecord[], view: ListView): ListItem[] {
  if (!visible.length) return [{ key: "empty", content: html`<div class="panel">${emptyListHtml(view)}</div>` }];
  // Cut before rendering, so the cost stays bounded: 650 records give 600 cards and the note "600
  // из 650", exactly 600 give no note.
  const items = visible.slice(0, CARD_CAP).map((each) => ({ key: each.id, content: renderInterviewCard(each, view) }));
  const note = `Показаны первые ${CARD_CAP} из ${visible.length}. Сузь поиском (имя/город) или выбери день.`;
  if (visible.length > CARD_CAP) items.push({ key: "cap", content: html`<p class="note">${note}</p>` });
  return items;
}
