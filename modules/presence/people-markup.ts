/*
 * Builds the markup for the people who are online: the faces and the menu line, and the list and
 * the profile inside the popover. The functions return Html and leave the page alone; stack.ts
 * puts the result on screen. Place names and city titles are looked up through page.ts at call
 * time, so takePage must have run before. The data-presence-* attributes written here are what the
 * click handler in stack.ts reads, so the two have to change together.
 */
import type { Html } from "../../contracts/html";
import type { PresenceEntry } from "../../contracts/presence";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { MONTHS_GENITIVE } from "../../lib/domain/calendar";
import { isIsoDate } from "../../lib/domain/dates";
import { initialsOf } from "../../lib/domain/people";
import { avatarColor } from "./avatar-color";
import { routeLabel, state } from "./page";

const MANAGER = "Руководитель";

function joined(...parts: (string | undefined)[]): string {
  return parts.filter(Boolean).join(" · ");
}

/**
 * The label sent with the person wins; the local route table only fills in when it is empty.
 */
function placeOf(person: PresenceEntry): string {
  return person.routeLabel || routeLabel(person.route);
}

/**
 * Undefined for a city that is not in the state's list. The list and the profile then show the
 * bare code, while the tooltip on a face leaves the city out.
 */
function cityTitleOf(person: PresenceEntry): string | undefined {
  return state.cities.find(({ code }) => code === person.city)?.title;
}

/** Each part is a text of its own, so that it can be translated. */
function partsHtml(...parts: (string | undefined)[]): Html {
  return html`${parts.filter(Boolean).map((part, index) => html`${index > 0 && " · "}<span>${part}</span>`)}`;
}

function countText(people: readonly PresenceEntry[]): string {
  return `Сейчас в сети · ${people.length}`;
}

/**
 * The colour hangs on the uid, so a new name does not change it; the name is the seed only when
 * the uid is empty.
 */
export function avatarHtml(person: PresenceEntry, size = "", title = person.name): Html {
  const photo = person.avatar && html`<img data-key="${person.avatar}" src="${person.avatar}" alt="">`;
  return html`<span class="avatar presence-avatar ${size}" style="--seed:${avatarColor(person.uid || person.name)}" title="${title}"><span data-i18n-skip>${initialsOf(person.name) || "?"}</span>${photo}</span>`;
}

/**
 * With 7 people and room for 5, five faces are drawn, then "+2" with the last two names in its
 * tooltip.
 */
export function stackHtml(people: readonly PresenceEntry[], room: number): Html {
  const faces = people
    .slice(0, room)
    .map((one) => avatarHtml(one, "", joined(one.name, placeOf(one), cityTitleOf(one))));
  const rest = people.slice(room).map(({ name }) => name);
  return html`<span class="presence-dot"></span>${faces}${rest.length > 0 && html`<span class="avatar presence-more" title="${rest.join(", ")}">+${rest.length}</span>`}`;
}

export function lineHtml(people: readonly PresenceEntry[]): Html {
  return html`<span class="presence-dot"></span>${countText(people)}`;
}

/**
 * The popover's aria-labelledby points at presenceHeading, so both views need this heading to have
 * a name.
 */
function headHtml(title: string, closeLabel: string, back?: Html): Html {
  return html`<div class="presence-head">
    ${back}<h2 id="presenceHeading">${title}</h2>
    <button class="btn btn-sm btn-quiet btn-icon" type="button" data-presence-close aria-label="${closeLabel}">${icon("x")}</button>
  </div>`;
}

function rowHtml(person: PresenceEntry): Html {
  // With neither a place nor a city to show, the row falls back to the role.
  const where = [placeOf(person), cityTitleOf(person) ?? person.city];
  return html`<button class="menu-item presence-row" type="button" data-record data-key="${person.uid}" data-presence-uid="${person.uid}" aria-label="Открыть профиль: ${person.name || MANAGER}">
    ${avatarHtml(person)}
    <span>
      <b data-i18n-skip>${person.name || "—"}</b>
      ${where.some(Boolean) ? html`<span class="caption">${partsHtml(...where)}</span>` : html`<span class="note">${person.roleLabel || MANAGER}</span>`}
    </span>
  </button>`;
}

export function listHtml(people: readonly PresenceEntry[]): Html {
  return html`${headHtml(countText(people), "Закрыть список руководителей")}${people.map(rowHtml)}`;
}

/**
 * 0 to 2 seconds read as just now, 3 to 19 show the number, and from 20 on the wording stays the
 * same.
 */
function activityText(seconds: number): string {
  if (seconds <= 2) return "Активность только что";
  return seconds < 20 ? `Активность ${seconds} сек. назад` : "Активность менее минуты назад";
}

/**
 * "2026-07-16" takes month "07", index 6 of the zero-based names, and Number drops the leading
 * zero of a day such as "05". What is not an ISO date gives "", which makes the profile leave the
 * row out.
 */
function dayInWords(day: string): string {
  const month = isIsoDate(day) && MONTHS_GENITIVE[Number(day.slice(5, 7)) - 1];
  return month ? `${Number(day.slice(8))} ${month}` : "";
}

export function profileHtml(person: PresenceEntry): Html {
  const back = html`<button class="btn btn-sm btn-quiet btn-icon" type="button" data-key="back" data-presence-back aria-label="Назад к списку руководителей">${icon("arrow-left")}</button>`;
  // Facts with an empty value are dropped here, so no label stands without its text.
  const facts = [
    ["Сейчас", placeOf(person)],
    ["Рабочий статус", person.workStatusLabel],
    ["Рабочий день", dayInWords(person.day)],
  ].filter(([, value]) => value);
  // The name is kept from translation only when there is one; the fallback title stays
  // translatable. Without a route there is nowhere to go, so the button is left out.
  return html`${headHtml("Профиль", "Закрыть профиль", back)}
    <div class="presence-card">
      ${avatarHtml(person, "avatar-lg")}
      <div>
        <h3 class="title"${person.name && html` data-i18n-skip`}>${person.name || MANAGER}</h3>
        <p class="caption">${partsHtml(person.roleLabel || MANAGER, cityTitleOf(person) ?? person.city)}</p>
      </div>
      <p class="presence-online"><span class="presence-dot"></span><b>В сети</b><span class="note">${activityText(person.lastSeen)}</span></p>
      <dl>${facts.map(([label, value]) => html`<dt>${label}</dt><dd>${value}</dd>`)}</dl>
      ${person.route && html`<button class="btn btn-main btn-block" type="button" data-presence-city="${person.city}" data-presence-route="${person.route}">Открыть экран</button>`}
    </div>`;
}
