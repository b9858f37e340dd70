// What the board's rows, its hero and the classic cards have in common.
import type { InterviewRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { formatShortDate } from "../../../lib/domain/dates";
import { INTERVIEW_STATUSES } from "../../../lib/domain/staff-tables";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Viewer } from "./buttons";
import { isOverdue, type Scope } from "./sets";

/** How the list is being looked at. */
export interface ListView {
  viewer: Viewer;
  today: string;
  scope: Scope;
  query: string;
}

/**
 * The time and the date fall back to a dash separately, so a meeting with a day but no hour still
 * shows its day.
 */
export function timeHtml({ time, scheduledDate }: InterviewRecord): Html {
  return html`<span class="iv-time"><b>${time || "—"}</b><span class="note">${scheduledDate ? formatShortDate(scheduledDate) : "—"}</span></span>`;
}

/**
 * Age 20 and «Зоя Ким» give «20 · Зоя Ким»; without an age the separator goes too, and an empty
 * name leaves a dash.
 */
export function agedNameHtml({ age, name }: InterviewRecord): Html {
  return typed(`${age === null ? "" : `${age} · `}${name || "—"}`);
}

export function statusChipsHtml(interview: InterviewRecord, today: string): Html {
  const status = INTERVIEW_STATUSES[interview.status];
  // The employee id alone isn't enough: a person who was hired and later fired doesn't get the «В
  // команде» chip.
  const isInTeam = interview.employeeId && interview.employeeStatus !== "fired";
  // The chips are independent: a meeting whose day has passed keeps its status and gets «без
  // исхода» beside it.
  return html`<span class="iv-chips"><span class="chip tone-${status?.tone}">${status?.label}</span>${
    isOverdue(interview, today) &&
    html`<span class="chip tone-bad" title="Дата прошла — проставь исход">без исхода</span>`
  }${isInTeam && html`<span class="chip">В команде</span>`}</span>`;
}

/**
 * The outer template is there for the empty case: && would hand back the bare cityName, and the
 * caller expects Html.
 */
export function cityBadgeHtml({ cityName }: InterviewRecord): Html {
  return html`${cityName && html`<span class="note iv-city">${icon("map-pin")}${typed(cityName)}</span>`}`;
}

/**
 * Wrapped for the same reason as the city badge, so a card can place the result without asking
 * whether there is a comment.
 */
export function commentHtml({ comment }: InterviewRecord): Html {
  return html`${comment && html`<p class="iv-comment">${icon("message-square")}${typed(comment)}</p>`}`;
}

export function addButtonHtml(): Html {
  return buttonHtml({ label: "Записать кандидата", icon: "plus", marks: { "data-ivb-add": true } });
}
