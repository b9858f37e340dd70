// Who has taken the most, and who the least.
import type { MemePlace, MemeSlots } from "../../../contracts/gamif-config";
import type { MyDayTeam, MyDayTeamRow } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { CODE_TO_LEVEL, STATUS_LABELS } from "../../../lib/domain/levels";
import { compactPersonName } from "../../../lib/domain/people";
import { leaderboardMemes, memeTitle } from "../../../lib/screen/memes/memes";
import { teamAvatarHtml } from "../format";
import { HOMEB_ONSHIFT_LIMITS } from "./on-shift-limit";
import { type BoardView, byCurrency, placeHtml, sectionHtml, waitingHtml } from "./view";

/**
 * Also serves as a flag: the panel compares its title with this constant to choose the wording for
 * a day that is over.
 */
const OVER = "Кто был на смене";

interface OnShiftChoices {
  /**
   * What was chosen. The button shows this number even when fewer rows fit.
   */
  limit: number;
  /** The limit, less what has no room. */
  visibleRows: number;
  isMenuOpen: boolean;
  /** No meme shows until they are known: the owner may have switched one off. */
  memeSlots: MemeSlots | undefined;
}

interface Standing {
  person: MyDayTeamRow;
  /** Among those who count in the same currency. */
  place: number;
  /**
   * Held by at most one leader and one last person over all currencies.
   */
  award: MemePlace | undefined;
}

/**
 * The best, and after them the last place when it is not among them. Both awards go by the first currency, and to nobody who has not
 * taken anything yet.
 */
export function standingsOf({ ranked, top }: MyDayTeam, count: number): { shown: Standing[]; hidden: number } {
  // When the full ranking is empty, the shorter list of the best is used in its place.
  const rankings = byCurrency(ranked.length ? ranked : top);
  const [leading = []] = rankings;
  // The awards go to the two ends of this list in the order it arrives, so the ranking has to come
  // with the highest takings first.
  const earning = leading.filter(({ exits, revenue }) => exits > 0 && revenue > 0);
  // One earner alone is the leader and cannot be the last as well.
  const last = earning.length > 1 ? earning.at(-1) : undefined;
  const awardOf = (person: MyDayTeamRow): Standing["award"] => {
    // Compared as objects and not by name, so two people with the same name or sum cannot both get
    // an award.
    if (person === earning[0]) return "leader";
    return person === last ? "last" : undefined;
  };
  // Numbering starts at 1 in each currency, so the joined list can hold several first places.
  const all = rankings.flatMap((people) =>
    people.map((person, index) => ({ person, place: index + 1, award: awardOf(person) })),
  );
  // With a count of 6 and the last earner at index 17, the first six and that one are kept: 7
  // shown, and 13 of 20 hidden.
  const shown = all.filter(({ award }, index) => index < count || award === "last");
  return { shown, hidden: all.length - shown.length };
}

function levelBadgeHtml(code: string): Html | undefined {
  // The code is trimmed and put in capitals before the lookup. An unknown or empty one gives no
  // badge instead of an empty one.
  const letter = CODE_TO_LEVEL[code.trim().toUpperCase()];
  if (!letter) return undefined;
  const title = STATUS_LABELS[letter];
  return html`<span class="level" data-level="${letter}" role="img" title="${title}" aria-label="Статус: ${title}">${letter}</span>`;
}

function rowHtml(view: BoardView, { person, place, award }: Standing, slots: MemeSlots | undefined): Html {
  const { employee, employee_id, city, revenue, currencyCode, exits, levelCode } = person;
  const name = compactPersonName(employee);
  // The key joins the city with the person's number, or with the name if there is none, so one
  // person working in two cities makes two distinct rows.
  return html`<button class="${classes("homeb-row homeb-person", award === "last" && "is-last")}" type="button" data-record data-key="${city}|${employee_id ?? name}" data-homeb-rank="${place}" data-homeb-city="${city}" title="${name}">
    ${placeHtml(place, revenue > 0)}${teamAvatarHtml(person)}
    <span class="homeb-text"><b data-i18n-skip>${name}</b><span class="note">${view.cityTitle(city)}</span></span>
    ${award && slots && leaderboardMemes.previewHtml({ period: "day", kind: award, slots, title: memeTitle(award, name) })}
    ${levelBadgeHtml(levelCode)}
    <span class="homeb-sum"><b class="amount">${view.money(revenue, currencyCode)}</b><span class="note">${exits} вых</span></span>
  </button>`;
}

function limitControlHtml({ limit, isMenuOpen }: OnShiftChoices): Html {
  const items = HOMEB_ONSHIFT_LIMITS.map(
    (choice) =>
      html`<button class="menu-item" type="button" role="menuitemradio" aria-checked="${String(choice === limit)}" data-homeb-best-limit="${choice}">${choice}${choice === limit && icon("check", "menu-check")}</button>`,
  );
  return html`<div class="homeb-limit-wrap">
    <button class="btn btn-quiet btn-sm" type="button" title="Сколько лучших показывать" aria-haspopup="menu" aria-expanded="${String(isMenuOpen)}" data-homeb-best-menu>${icon("sliders-horizontal")}${limit}</button>
    ${isMenuOpen && html`<div class="menu" role="menu" aria-label="Сколько лучших показывать">${items}</div>`}
  </div>`;
}

/** Nobody is at work any more once their day is closed. In the east that is hours earlier. */
function titleOf({ dayKind, dashboard }: BoardView): string {
  // Only cities where somebody has come out count, so one that stayed empty cannot hold back the
  // past tense.
  const worked = dashboard?.cities.filter(({ exits }) => exits > 0) ?? [];
  const closed = worked.filter(({ dayClosed }) => dayClosed);
  // With three cities at work and one closed, the title says "today"; with all three closed, it is
  // over. The test for more than 0 matters before anyone has come out, when 0 closed would equal 0
  // at work.
  if (dayKind === "other" || (closed.length > 0 && closed.length === worked.length)) return OVER;
  return closed.length > 0 ? "Кто на смене сегодня" : "Кто на смене сейчас";
}

export function onShiftHtml(view: BoardView, choices: OnShiftChoices): Html | undefined {
  const name = titleOf(view);
  const isOver = name === OVER;
  const title = html`${icon("user-check")}${name}`;
  const team = view.myDay?.team;
  // While the reply is loading the panel says so. Without a team and without a load it returns
  // nothing, and the caller hides the panel.
  if (!team) return view.loading.myDay ? sectionHtml(title, waitingHtml("Загружаю выходы…")) : undefined;

  const { shown, hidden } = standingsOf(team, choices.visibleRows);
  // At least six rows are asked for, so an empty result means that nobody is ranked, not that
  // there was no room.
  if (!shown.length) {
    const waiting =
      view.dayKind === "night"
        ? html`${icon("moon")}Смены начнутся после 08:00`
        : html`<span>На смену ещё никто не вышел</span> <a href="#today">Открыть рабочий день</a>`;
    const line = isOver ? "Выходов не было" : waiting;
    return sectionHtml(title, html`<p class="homeb-line">${line}</p>`);
  }
  // The server's own count of people, while the number hidden comes from the ranking. The two are
  // separate, and the note is left out when the count is 0.
  const count = team.onShiftToday;
  const meta = hidden > 0 ? `${count} на выходах · ещё ${hidden}` : `${count} на выходах`;
  return sectionHtml(
    title,
    html`<p class="homeb-section">${icon("trending-up")}${isOver ? "Лучшие за день" : "Лучшие сейчас"}</p>${shown.map((row) => rowHtml(view, row, choices.memeSlots))}`,
    html`${count > 0 && html`<span class="note">${meta}</span>`}${limitControlHtml(choices)}`,
  );
}
