/*
 * Draws the workspace for hiring without a connection: a city select with three buttons, and a
 * board of the leads or interviews saved on the device. The functions only turn data into markup;
 * cold.entry.ts holds the state and patches `formHtml` and `cardsHtml` into separate elements. The
 * `data-cold-` marks set here are the ones its handlers are bound to, so both sides must be
 * renamed together.
 */
import type { CityRecord } from "../../../contracts/city";
import type { InterviewRecord, LeadRecord } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { formatShortDate } from "../../../lib/domain/dates";
import { formatPhone, telHref } from "../../../lib/domain/phone";
import { INTERVIEW_STATUSES, LEAD_STATUS_MAP } from "../../../lib/domain/staff-tables";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { leadTone } from "../leads/tones";

export interface Kept {
  /** Nothing until the device has been looked at. */
  leads: LeadRecord[] | undefined;
  /**
   * An empty array also stands for a read that failed.
   */
  interviews: InterviewRecord[] | undefined;
  /**
   * Both lists are held whichever is shown, so that the switch can count them both.
   */
  shown: "leads" | "interviews";
}

/**
 * False, not an empty link, for a phone that gives no call address. The row still passes two
 * cells.
 */
function callHtml(phone: string): Html | false {
  const href = telHref(phone);
  return (
    href !== "" &&
    html`<a class="btn btn-quiet btn-sm btn-icon" href="${href}" aria-label="Позвонить" title="Позвонить">${icon("phone")}</a>`
  );
}

/**
 * The phone moves up into the title when there is no name, and is then left out of the note: a
 * nameless lead with the comment "evening" shows its phone above "evening", a named one the name
 * above "phone · evening".
 */
function leadHtml({ id, name, phone, status, comment }: LeadRecord): Html {
  return boardRowHtml({
    key: id,
    title: typed(name || formatPhone(phone) || "—"),
    note: typed([name && formatPhone(phone), comment].filter(Boolean).join(" · ")),
    cells: [chipHtml(LEAD_STATUS_MAP[status]?.label ?? "", leadTone(status)), callHtml(phone)],
    opens: { "data-cold-card": id },
  });
}

/**
 * Time and date lead the row. The note is only the phone, and stays blank when the phone already
 * serves as the title.
 */
function interviewHtml({ id, name, phone, scheduledDate, time, status }: InterviewRecord): Html {
  const known = INTERVIEW_STATUSES[status];
  return boardRowHtml({
    key: id,
    lead: html`<b>${time}</b> <span class="note">${formatShortDate(scheduledDate)}</span>`,
    title: typed(name || formatPhone(phone) || "—"),
    note: typed(name && formatPhone(phone)),
    cells: [html`<span class="chip tone-${known?.tone}">${known?.label}</span>`, callHtml(phone)],
    opens: { "data-cold-card": id },
  });
}

export function cardsHtml({ leads, interviews, shown }: Kept): Html {
  // Undefined until the shown list has been read, and handed to the board as such; only a list of
  // length 0 is replaced by the empty note below.
  const rows = shown === "leads" ? leads?.map(leadHtml) : interviews?.map(interviewHtml);
  const nothing = emptyHtml({
    icon: "cloud-off",
    title: "Сохранённых карточек нет",
    text: "Откройте этот раздел с интернетом, и они будут под рукой и без него",
  });
  // A count is undefined before the read, so that 0 is not claimed too early.
  const choices = [
    { value: "interviews", label: "Собеседования", count: interviews?.length },
    { value: "leads", label: "Лиды", count: leads?.length },
  ];
  // The two widths belong to the two cells of each row, status and call; a further cell needs a
  // further width.
  return boardHtml({
    label: "Сохранённые карточки",
    columns: "9rem 2.75rem",
    filters: segmentsHtml({ label: "Сохранённые карточки", mark: "data-cold-list", chosen: shown, choices }),
    rows: rows?.length === 0 ? nothing : rows,
  });
}

export function formHtml(cities: readonly CityRecord[], city: string): Html {
  // If `city` is not among `cities`, no option is marked and the browser shows the first, so the
  // caller settles on a listed city beforehand.
  const options = cities.map(
    ({ code, title }) => html`<option value="${code}"${code === city && html` selected`}>${title || code}</option>`,
  );
  return html`<div class="form-row">
      <label class="field"><span class="field-label">Город</span><select class="input" name="city" data-cold-city>${options}</select></label>
    </div>
    <div class="toolbar">
      ${buttonHtml({ label: "Новый лид", icon: "user-plus", kind: "main", marks: { "data-cold-lead": true } })}
      ${buttonHtml({ label: "Новое собеседование", icon: "calendar-plus", marks: { "data-cold-interview": true } })}
      ${buttonHtml({ label: "Создать задачу", icon: "list-checks", marks: { "data-cold-task": true } })}
    </div>`;
}
