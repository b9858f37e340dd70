// Who else has the same city and day open, and which cards they are typing in.
import type { Html } from "../../contracts/html";
import type { PresenceEntry } from "../../contracts/presence";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { globals } from "../../lib/globals";
import { pluralize } from "../../lib/text";
import { host, state } from "./page";
import { avatarHtml } from "./people-markup";
import { plainName } from "./roster";

const STRIP_AVATARS = 4;
const PEER_CARD = "row-editing-peer";
const PEER_BADGE = "row-editing-badge";

function peers(): PresenceEntry[] {
  const { route, date, presenceActive } = state;
  const city = host.city.code();
  if (route !== "today" || !date) return [];
  return presenceActive.filter((person) => person.route === "today" && person.city === city && person.day === date);
}

/** In a narrow bar two colleagues go by their first names. */
function nameHtml(name: string): Html {
  const [first, ...others] = name.split(" ");
  return html`<span data-i18n-skip>${first}${others.length > 0 && html`<span class="presence-surname"> ${others.join(" ")}</span>`}</span>`;
}

function peersLabel(people: readonly PresenceEntry[]): Html {
  const names = people.map(({ name }) => plainName(name)).filter(Boolean);
  const [first, second] = names.map(nameHtml);
  if (names.length === 1) return html`${first} тоже здесь`;
  if (names.length === 2) return html`${first} и ${second} тоже здесь`;
  return html`${people.length} ${pluralize(people.length, "человек", "человека", "человек")} тоже здесь`;
}

export function renderWorkdayPresence(): void {
  const strip = globals.elements.workdayPresence;
  const people = peers();
  const faces = people.slice(0, STRIP_AVATARS).map((person) => avatarHtml(person, "avatar-sm"));
  const refresh = html`<button class="btn btn-sm btn-quiet" type="button" data-presence-refresh>${icon("refresh-cw")}Обновить</button>`;
  const content = html`<span class="presence-faces">${faces}</span><span class="presence-label">${peersLabel(people)}</span>${state.workdayStale && refresh}`;
  strip?.toggleAttribute("hidden", !people.length);
  document.body.classList.toggle("workday-shared", people.length > 0);
  paint(strip, people.length ? content : html``);
}

export function refreshStaleDay(): void {
  state.workdayStale = false;
  globals.refreshDayStatus(true);
  renderWorkdayPresence();
}

function markCard(card: Element, name: string): void {
  const slot = card.querySelector("[data-editing-slot]") ?? card;
  const badge = slot.querySelector(`.${PEER_BADGE}`) ?? slot.appendChild(document.createElement("span"));
  card.classList.toggle(PEER_CARD, true);
  if (!paintText(badge, `✎ ${name}`.trim())) return;
  badge.className = PEER_BADGE;
  badge.setAttribute("title", `${name || "Коллега"} сейчас заполняет эту строку`);
}

/** Called after every paint of the cards, so it changes only what differs. The marks are hints: nothing is locked. */
export function renderEditingLocks(): void {
  const list = document.getElementById("betaList");
  const editors = new Map<Element, string>();
  for (const { editing, name } of peers()) {
    const card = editing && list?.querySelector(`[data-row-id="${CSS.escape(editing.slotId)}"]`);
    if (card && !editors.has(card)) editors.set(card, plainName(name));
  }
  for (const card of list?.querySelectorAll(`.${PEER_CARD}`) ?? []) {
    if (editors.has(card)) continue;
    card.classList.remove(PEER_CARD);
    card.querySelector(`.${PEER_BADGE}`)?.remove();
  }
  for (const [card, name] of editors) markCard(card, name);
}
