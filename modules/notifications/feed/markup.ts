// The bell's panel as markup.
import type { Html } from "../../../contracts/html";
import type { NotificationEntry, NotificationSection } from "../../../contracts/notifications";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { buttonHtml, iconButtonHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import {
  type NotificationFilter,
  notifGroupOf,
  notificationFilterCounts,
  notificationMatchesFilter,
} from "../classification";
import { iconOf } from "../icons";
import type { Feed } from "./feed";
import { dayLabel, timeLabel } from "./when";

/** What became of a registration that was decided here, by the request's id. */
export type Decided = ReadonlyMap<string, string>;

/**
 * The order here is the order of the pills. Each value must be a NotificationFilter, as
 * filtersHtml looks up its count by it.
 */
const FILTERS: readonly { value: NotificationFilter; label: string }[] = [
  { value: "all", label: "Все" },
  { value: "actionrequired", label: "Требуют действия" },
  { value: "checks", label: "Чеки" },
  { value: "shiftstart", label: "Начало смены" },
  { value: "shiftend", label: "Завершение смены" },
  { value: "expenses", label: "Расходы" },
  { value: "other", label: "Другое" },
];

/**
 * Sections are drawn in this order, and the three values cover all that notifGroupOf returns.
 */
const SECTIONS: readonly { section: NotificationSection; title: string; icon: string; tone?: Tone }[] = [
  { section: "active", title: "Требует действия", icon: "zap", tone: "warn" },
  { section: "important", title: "Важная информация", icon: "inbox" },
  { section: "system", title: "Системные сообщения", icon: "settings" },
];

/**
 * Matches only at the start of the title, with or without the emoji's variation selector, and with
 * either «е» or «ё».
 */
const DELETED_CHECK = /^🗑\uFE0F?\s+удал[её]н чек/i;

/** The reason of a deleted check is for the audit log alone. What to do about a delivery stands on the card that a tap opens. */
function bodyOf({ title, body, deliveryIncident }: NotificationEntry): string {
  // Of a delivery incident only the text before the first blank line is shown; other bodies pass
  // whole.
  if (!DELETED_CHECK.test(title)) return deliveryIncident ? (body.split("\n\n")[0] ?? "") : body;
  // Everything from «Причина:» on is dropped. «Сумма 500. Причина: ошибка» leaves «Сумма 500.»,
  // whose final stop is then stripped so that the closing sentence can bring its own. A body
  // without the word is kept whole as the facts.
  const [facts = ""] = body.split(/\s*Причина:/);
  return `${facts.trim().replace(/[.:;,\s]+$/, "")}. Причина сохранена в журнале аудита.`;
}

/** «Заявка на регистрацию: Марья Ёлкина» is about her. */
export function nameIn(title: string): string {
  // Only the first colon separates: "A: B: C" gives "B: C". A title without a colon gives an empty
  // string, which entryHtml takes as no employee to offer.
  return title.split(":").slice(1).join(":").trim();
}

/**
 * Only a check_alert outside a delivery incident is read as naming an employee; for the rest the
 * empty string keeps the employee button away.
 */
function employeeOf({ kind, title, deliveryIncident }: NotificationEntry): string {
  if (kind !== "check_alert" || deliveryIncident) return "";
  return nameIn(title);
}

/**
 * The name and city travel in data attributes, from which the panel's "notif-emp" action reads
 * them back on a click.
 */
function employeeHtml(name: string, city: string): Html {
  const marks = { "data-notif-emp": name, "data-notif-emp-city": city, title: "Открыть карточку сотрудника" };
  return buttonHtml({ label: "Карточка сотрудника", icon: "user", isSmall: true, marks });
}

/**
 * Once the map holds an outcome for this request, its text takes the place of both buttons, so a
 * redrawn row offers no second decision. Until then each button carries the request's id as its
 * action value and the entry's id beside it, which moderate in the panel passes on.
 */
function decisionHtml(request: string, entry: string, decided: Decided): Html {
  const outcome = decided.get(request);
  if (outcome) return html`<span class="notif-reg-done">${outcome}</span>`;
  const marks = { "data-notif-id": entry };
  return html`${buttonHtml({ label: "✓ Одобрить", isSmall: true, marks: { "data-reg-approve": request, "data-requires-write": true, ...marks } })}
    ${iconButtonHtml({ label: "Отклонить", icon: "x", isSmall: true, marks: { "data-reg-reject": request, "data-requires-write": true, ...marks } })}`;
}

/**
 * Builds one row in either of two shapes. Without actions the whole row is a button; with them it
 * becomes a div whose title is the button. Both shapes carry the entry's id in data-notif-open, so
 * a click reaches the same panel action.
 */
function entryHtml(entry: NotificationEntry, decided: Decided): Html {
  const { id, city, title, createdAt, notificationCount, groupUnread } = entry;
  // "reg:42" gives the request "42". A bare "reg:" does not match, as at least one character must
  // follow, and the row then has no decision buttons.
  const [, request] = /^reg:(.+)/.exec(entry.entityId) ?? [];
  const employee = employeeOf(entry);
  const body = bodyOf(entry);
  // A registration's decision comes before the employee button. With neither, the value is an
  // empty string or undefined-like falsy result, and the row takes its plain button shape.
  const actions = request ? decisionHtml(request, id, decided) : employee && employeeHtml(employee, city);
  const marks = {
    "data-record": true,
    "data-key": id,
    "data-notif-open": id,
    "data-notification-id": id,
    "data-kind": entry.kind,
  };
  // The unread look follows groupUnread, so a merged entry keeps it while any of its notifications
  // is unread.
  const className = classes("notif-item", groupUnread > 0 && "unread");
  // A button may hold no other buttons: then the title is what the keyboard opens it by.
  const titled = actions
    ? html`<button class="card-open" type="button" data-notif-open="${id}">${title}</button>`
    : title;
  const content = html`${icon(iconOf(entry), toneClass(notifGroupOf(entry) === "active" && "warn"))}
    <span class="notif-text">
      <b>${titled}</b>
      ${body && html`<span class="notif-body">${body}</span>`}
      ${notificationCount > 1 && html`<span class="note">Повторы объединены · ${notificationCount}</span>`}
      <span class="note">${timeLabel(createdAt)}</span>
      ${actions && html`<span class="notif-item-actions">${actions}</span>`}
    </span>`;
  return actions
    ? html`<div class="card-opens ${className}"${marksHtml(marks)}>${content}</div>`
    : html`<button class="${className}" type="button"${marksHtml(marks)}>${content}</button>`;
}

/**
 * Puts a day heading above the first entry of each run with the same label. It compares neighbours
 * only, so entries must come ordered by time: labels A, A, B give two headings, but A, B, A would
 * give three.
 */
function rowsHtml(entries: readonly NotificationEntry[], decided: Decided, section: string): Html[] {
  let day = "";
  return entries.flatMap((entry) => {
    const label = dayLabel(entry.createdAt);
    const isNew = label !== day;
    day = label;
    // The section is part of the key because the same day can head rows in several sections. An
    // entry with an unreadable time has an empty label and gets no heading.
    const head = html`<h4 class="notif-day" data-key="${section} ${label}">${label}</h4>`;
    return [...(isNew && label ? [head] : []), entryHtml(entry, decided)];
  });
}

/**
 * Counts are taken over all the entries given, not over those of the chosen filter, so choosing a
 * pill leaves the other figures as they are.
 */
export function filtersHtml(entries: readonly NotificationEntry[], chosen: NotificationFilter): Html {
  const counts = notificationFilterCounts(entries);
  const choices = FILTERS.map(({ value, label }) => ({
    value,
    label,
    count: counts[value],
    marks: { "aria-label": `${label}, ${counts[value]} уведомлений` },
  }));
  return pillsHtml({ label: "Фильтр уведомлений", mark: "data-notif-filter", chosen, choices });
}

/**
 * Filters first, then divides what is left into sections. The note on unlisted unread ones
 * concerns the whole feed, so it appears under every filter, even when the filter leaves nothing
 * to list.
 */
export function listHtml(feed: Pick<Feed, "entries" | "unlisted">, filter: NotificationFilter, decided: Decided): Html {
  const [entries, unlisted] = [feed.entries(), feed.unlisted()];
  const shown = entries.filter((entry) => notificationMatchesFilter(entry, filter));
  const rest = unlisted > 0 && `Не показано более ранних непрочитанных: ${unlisted}`;
  // An empty result has two titles: one for a filter that matched none of the existing entries,
  // the other for a feed with no entries at all.
  if (!shown.length) {
    return emptyHtml({
      icon: "bell",
      title: entries.length ? "В этой категории нет уведомлений" : "Пока нет уведомлений",
      text: rest || undefined,
    });
  }
  const sections = SECTIONS.map(({ section, title, icon: name, tone }) => {
    const own = shown.filter((entry) => notifGroupOf(entry) === section);
    // Counts entries, not notifications: two entries with groupUnread 3 and 1 make 2. Only the
    // "active" section shows the number. It is taken after filtering, so it can be smaller than
    // the bell's figure.
    const unread = own.filter(({ groupUnread }) => groupUnread > 0).length;
    return (
      own.length > 0 &&
      html`<section data-key="${section}" aria-label="${title}">
        <h3 class="notif-section">${icon(name, toneClass(tone))}${title}${section === "active" && unread > 0 && html`<span class="count count-alert">${unread}</span>`}</h3>
        ${rowsHtml(own, decided, section)}
      </section>`
    );
  });
  return html`${sections}${rest && html`<p class="notif-day" data-key="rest">${rest}</p>`}`;
}
