/*
 * Builds the panel of interviews that still have no employee linked to them. Each row names the
 * candidate, the city and the time, and below them either the suggested employee or a note that
 * there is no clear match. The link button needs both a match and `mayLink`, and it merely carries
 * the interview's id in its mark: rendering a row links nobody.
 */
import type { UnlinkedInterview } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { dayAndTime } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";

function rowHtml({ interviewId, candidateName, city, cityTitle, ...row }: UnlinkedInterview, mayLink: boolean): Html {
  const { scheduledAt, suggestedEmployee: match } = row;
  return html`<li data-record data-key="${interviewId}">
    <div><strong>${candidateName ? typed(candidateName) : "Кандидат"}</strong>
      <span class="note">${cityTitle || city} · ${dayAndTime(scheduledAt)}</span></div>
    ${
      match
        ? html`<div><span class="note">точный телефон · тот же город</span> <b>${typed(match.employeeName)}</b></div>
          ${mayLink && buttonHtml({ label: "Связать", icon: "link", isSmall: true, marks: { "data-hiring-link": interviewId } })}`
        : html`<div class="note">нет однозначного совпадения</div>`
    }
  </li>`;
}

/**
 * With no rows the result is `false` instead of an empty panel, so callers must accept both.
 */
export function reviewHtml(rows: readonly UnlinkedInterview[], mayLink: boolean): Html | false {
  return (
    rows.length > 0 &&
    panelHtml({
      title: "Нужно связать с сотрудником",
      icon: "link",
      note: `${rows.length} ${pluralize(rows.length, "собеседование", "собеседования", "собеседований")} · только ручное подтверждение`,
      isFlush: true,
      body: html`<ul class="list hiring-review">${rows.map((row) => rowHtml(row, mayLink))}</ul>`,
    })
  );
}
