/*
 * Turns the replies read for the map into its HTML. `mapHtml` is the entry and chooses between two
 * layouts: two columns with the path in full view, or, when `isQuiet` is set, one next step with
 * the rest folded away. Both are put together from the same parts. The overview must be there; a
 * part that rests on another reply yields nothing when that reply is missing, so the screen
 * shrinks instead of failing.
 */
import type {
  AcademyKnowledgeRead,
  AcademyLeagueRead,
  AcademyOverview,
  AcademySocial,
  LeagueRow,
  LearningProfile,
} from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { daysText } from "../../../lib/domain/counts";
import { meterHtml } from "../../../lib/screen/look/figures";
import { pluralize } from "../../../lib/text";
import { lessonsText } from "../frame/words";
import { checklistHtml } from "./checklist";
import { nextModule, pathHtml } from "./path";

/**
 * Each field holds a server reply. `show` goes through all the values in search of
 * `offlineSavedAt`, so a field of another sort would be searched as well.
 */
export interface MapData {
  overview: AcademyOverview;
  /** What else could be read. */
  knowledge?: AcademyKnowledgeRead;
  lp?: LearningProfile;
  league?: AcademyLeagueRead;
  social?: AcademySocial;
}

interface Surroundings {
  welcome: Html;
  isQuiet: boolean;
  /** The cabinet's date, "YYYY-MM-DD". */
  today: string;
}

/**
 * Third place has no entry, because `leagueRowHtml` falls back to bronze; this fits as long as no
 * more than three rows are shown.
 */
const MEDALS: Readonly<Record<number, string>> = { 1: "🥇", 2: "🥈" };

/** The large button of the view: where to go on. */
function nextStepHtml(mark: Html, caption: string, title: string): Html {
  // `mark` is a ready attribute, which lets one button open either a lesson or a module.
  return html`<button class="acad-next" type="button" ${mark}>${icon("play")}<span><small>${caption}</small><b>${typed(title)}</b></span>${icon("chevron-right")}</button>`;
}

function questHtml({ quest }: LearningProfile): Html {
  // A target that is missing, zero or not a number becomes 1, so the meter has no zero to divide
  // by.
  const target = Number(quest.target) || 1;
  // Kept between 0 and the target: 5 of 3 is shown as "3/3", and a negative or unreadable value as
  // 0.
  const progress = Math.max(0, Math.min(target, Number(quest.progress) || 0));
  const caption = quest.rewardXp ? `Дневной квест · +${quest.rewardXp} XP` : "Дневной квест";
  return html`<div class="card acad-quest">
    ${icon(quest.done ? "circle-check" : "target", quest.done ? "tone-good" : "")}
    <div><span class="caption">${caption}</span>
    <b>${quest.done ? "Выполнен — так держать!" : `Пройди ${lessonsText(target)} сегодня`}</b>
    ${meterHtml({ value: progress, of: target, tone: quest.done ? "good" : "info" })}</div>
    <b class="amount">${progress}/${target}</b>
  </div>`;
}

function heroHtml({ overview, lp }: MapData, isQuiet: boolean): Html {
  // The lesson from the learning profile goes first; the next open module steps in when there is
  // none. `goOn` stays undefined if both are missing.
  const [lesson, module] = [lp?.continueLesson, nextModule(overview)];
  const goOn = lesson
    ? nextStepHtml(html`data-acad-lesson="${lesson.lessonId}"`, "Продолжить обучение", lesson.title)
    : module &&
      nextStepHtml(
        html`data-acad-module="${module.id}"`,
        lp ? "Продолжить обучение" : "Доступный модуль",
        module.title,
      );
  // Without the learning profile the full layout shows no hero at all, since the path stands right
  // below it.
  if (!isQuiet) return html`${lp && goOn}${lp && questHtml(lp)}`;
  if (!lp && !module) return html``;
  // The fallback sentence appears just when the profile was read but offers no lesson and no
  // module is open; without a profile and a module the line above has already returned.
  return html`<section class="stack"><h3 class="portal-caption">Следующий шаг</h3>${
    goOn ?? html`<p class="card">Выбери доступный модуль ниже</p>`
  }</section>`;
}

/** Everybody with the same list has the same lesson on the same day. */
export function lessonOfTheDay({ results }: AcademyKnowledgeRead, today: string) {
  // The parts of the date are added up: "2024-07-10" gives 2041, and in a list of 7 that picks
  // index 4. Within a month the next day moves on by one and wraps at the end of the list.
  const sum = today.split("-").reduce((total, part) => total + Number(part), 0);
  // For an empty list the remainder is NaN and the lookup gives undefined, which the caller treats
  // as no lesson.
  return results[sum % results.length];
}

function lessonOfTheDayHtml(knowledge: AcademyKnowledgeRead | undefined, today: string): Html | undefined {
  const lesson = knowledge && lessonOfTheDay(knowledge, today);
  return (
    lesson &&
    html`<button class="panel portal-entry" type="button" data-acad-lesson="${lesson.lessonId}">${icon("lightbulb")}<span><span>Урок дня · ${
      lesson.moduleTitle ? typed(lesson.moduleTitle) : "Академия"
    }</span><b>${typed(lesson.title)}</b></span>${icon("chevron-right")}</button>`
  );
}

function leagueRowHtml({ place, name, isMe, weeklyXp }: LeagueRow): Html {
  return html`<span class="acad-league-row"><span>${MEDALS[place] ?? "🥉"}</span><b>${typed(name)}${isMe && html` · ты`}</b><span class="amount">${weeklyXp} XP</span></span>`;
}

export function leagueHtml(league: AcademyLeagueRead | undefined): Html | undefined {
  // Covers both a league that was not read and one without leaders.
  if (!league?.leaders.length) return undefined;
  const { leaders, me, daysLeft } = league;
  const shown = leaders.slice(0, 3);
  // A missing, unreadable or used-up number of days reads as the season's finale.
  const days = Number(daysLeft) || 0;
  return html`<button class="card acad-league" type="button" data-acad-goto="board">
    <span class="acad-league-head"><b>Лига знаний</b><span class="caption">${days > 0 ? `${daysText(days)} до финала` : "Финал сезона"}</span></span>
    ${shown.map(leagueRowHtml)}
    ${me && !shown.some(({ isMe }) => isMe) && html`<span class="caption">${`Ты: ${me.place} место · ${me.weeklyXp} XP`}</span>`}
    <span class="acad-league-more">Весь рейтинг${icon("chevron-right")}</span>
  </button>`;
}

function learnersHtml(total = 0): Html | undefined {
  // The default takes a missing count, and the negated comparison takes zero and NaN.
  if (!(total > 0)) return undefined;
  const text = `${total} ${pluralize(total, "фотограф", "фотографа", "фотографов")} в Академии`;
  return html`<p class="acad-learners">${icon("users")}${text}</p>`;
}

function certificatesHtml({ certificates }: AcademyOverview): Html | false {
  return (
    certificates.length > 0 &&
    html`<section class="stack"><h3 class="portal-caption">Мои сертификаты</h3><div class="toolbar">${certificates.map(
      ({ scope, title }) =>
        html`<button class="btn" type="button" data-acad-certificate="${scope}">🏅 ${typed(title || scope)}</button>`,
    )}</div></section>`
  );
}

export function mapHtml(data: MapData, { welcome, isQuiet, today }: Surroundings): Html {
  const { overview, knowledge, league, social } = data;
  // Built once and placed by either layout. The quiet one leaves out the league card and offers a
  // plain button to the rating instead.
  const extras = html`${lessonOfTheDayHtml(knowledge, today)}${!isQuiet && leagueHtml(league)}${checklistHtml(isQuiet)}${learnersHtml(social?.totalLearners)}`;
  if (!isQuiet) {
    return html`<div class="portal-columns">
      <div class="stack">${welcome}${heroHtml(data, false)}<h3 class="portal-caption">Твой путь</h3>${pathHtml(overview)}</div>
      <div class="stack">${extras}${certificatesHtml(overview)}</div>
    </div>`;
  }
  const done = overview.modules.filter((module) => module.done).length;
  // Here the next step stands above the welcome, and the path is closed behind a count such as "3
  // / 6".
  return html`${heroHtml(data, true)}${welcome}
    <details class="panel acad-fold"><summary><span>Все модули</span><span class="caption">${done} / ${overview.modules.length}</span>${icon("chevron-down", "fold-mark")}</summary>${pathHtml(overview)}</details>
    ${certificatesHtml(overview)}
    <details class="panel acad-fold"><summary><span>Дополнительно</span><span class="caption">По желанию</span>${icon("chevron-down", "fold-mark")}</summary>
      <div class="acad-fold-body">${extras}<button class="btn" type="button" data-acad-goto="board">${icon("trophy")}Рейтинг знаний</button></div>
    </details>`;
}
