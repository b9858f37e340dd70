/*
 * Draws the ranking mode from data that is already read: the header with metric and month, the
 * empty states, and the ranking itself. `rankingHtml` has the people ordered and split, lays
 * everybody below the podium into one paged list, and then picks each group's rows back out of the
 * current page. Nothing here keeps state; the choices come in as arguments, and the buttons carry
 * only marks for handlers elsewhere.
 */
import type { Html } from "../../../contracts/html";
import type { CityRatings, RatingMinimums } from "../../../contracts/rating";
import type { RosterEmployee } from "../../../contracts/team";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { addMonthsIso, monthLabelRu } from "../../../lib/domain/calendar";
import { FORMULA_LIMITS } from "../../../lib/domain/rating";
import { buttonHtml, tabsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, noticeHtml } from "../../../lib/screen/look/panels";
import { podiumHtml, standingsHtml } from "../../../lib/screen/look/podium";
import { componentIcon } from "../../../lib/screen/rating/components";
import { type Narrowing, type Team, teamPagerHtml } from "../context";
import { leadersHtml, metricLabel, podiumStanding, rowStanding } from "./entrants";
import { type Entrant, RANK_METRICS, type RankMetric, rankPeople } from "./ranking";
import "./rank.css";

/**
 * The current month and the eleven before it.
 */
const MONTHS_OFFERED = 12;
/**
 * How many of the ranked are kept out of the paged rows.
 */
const PODIUM = 3;

export function headerHtml(metric: RankMetric, month: string, currentMonth: string): Html {
  // Counts back from the current month: from "2026-07" the last one offered is "2025-08".
  const recent = Array.from({ length: MONTHS_OFFERED }, (_, back) => addMonthsIso(currentMonth, -back));
  // The chosen month is added in case it is older than those offered; otherwise the select would
  // show a different month from the one drawn. The set drops it when it is already in the list.
  const options = [...new Set([...recent, month])].map(
    (value) => html`<option${marksHtml({ value, selected: value === month })}>${monthLabelRu(value)}</option>`,
  );
  const choices = RANK_METRICS.map((value) => ({
    value,
    label: metricLabel(value),
    icon: value === "score" ? "trophy" : componentIcon(value),
  }));
  return html`<div class="rank-header" data-key="rank header">
    ${tabsHtml({ label: "Метрика рейтинга", mark: "data-tmb-rankmetric", chosen: metric, choices })}
    <div class="toolbar">
      <span class="toolbar folds">${buttonHtml({ label: "Качество данных", kind: "quiet", marks: { "data-rating-quality-open": true } })}
      ${buttonHtml({ label: "Формула", kind: "quiet", marks: { "data-rating-rules-open": true } })}</span>
      <label title="Период рейтинга (месяц)"><select class="input" aria-label="Период рейтинга (месяц)" data-analysis-month>${options}</select></label>
    </div>
  </div>`;
}

/**
 * A search text takes precedence over filters, since it explains the empty list best. The reset
 * button appears in either case only when filters are on; a city with no people at all gets an
 * invitation to add some.
 */
export function nobodyHtml({ query, hasFilters }: Narrowing): Html {
  const action = hasFilters && buttonHtml({ label: "Сбросить фильтры", marks: { "data-tmb-reset": true } });
  if (query)
    return emptyHtml({
      icon: "search",
      title: "Никого не найдено",
      text: `По запросу «${query}» совпадений нет.`,
      action,
    });
  return hasFilters
    ? emptyHtml({ icon: "trophy", title: "В этом фильтре пусто", text: "Смени статус или уровень.", action })
    : emptyHtml({ icon: "trophy", title: "Сотрудников пока нет", text: "Добавь людей в команду города." });
}

/**
 * The fixed sentence speaks of 5 shifts and half of the outings, so it is used only when both
 * minimums have their usual values. If either differs, the numbers themselves are given.
 */
function conditionsText({ publicShifts, planCoveragePct }: RatingMinimums): string {
  return publicShifts === FORMULA_LIMITS.publicShifts.usual && planCoveragePct === FORMULA_LIMITS.planCoveragePct.usual
    ? "Нужно минимум 5 закрытых смен и планы хотя бы на половине выходов. До этого оценка предварительная."
    : `Нужно закрытых смен: ${publicShifts}, выходов с планом: ${planCoveragePct}%. До этого оценка предварительная.`;
}

/** The podium stands on every page; everybody else is paged. */
export function rankingHtml(
  team: Team,
  visible: readonly RosterEmployee[],
  ratings: CityRatings,
  metric: RankMetric,
): Html {
  // Places are counted among the visible people, not the whole city, so a filter changes them.
  const { ranked, provisional, unrated, best } = rankPeople(visible, ratings.rows, metric);
  const context = { metric, best, cityTitle: team.host.city.title() };
  // The three groups share one window, so the pager runs through them in turn. With 5 ranked, 2
  // provisional and 4 unrated people, 2 + 2 + 4 = 8 are paged.
  const page = team.pageWindow([...ranked.slice(PODIUM), ...provisional, ...unrated]);
  // Without a single eligible person the podium gives way to a notice with the conditions.
  const hasPodium = ranked.length > 0;
  const { publicShifts } = ratings.minimums;

  function rowsHtml(label: string, group: readonly Entrant[]): Html | false {
    // Membership is tested by identity, so a group must hold the very objects that went into the
    // window. `rankPeople` copies the ranked when it numbers them, and for that reason its result
    // is used here as it is.
    const rows = page.items
      .filter((entrant) => group.includes(entrant))
      .map((entrant) => rowStanding(entrant, context));
    // False instead of an empty block, so the caller can leave out the frame too.
    return rows.length > 0 && standingsHtml(label, rows);
  }

  /** Open where the page would otherwise show nothing but closed folds. */
  function foldHtml(key: string, title: string, group: readonly Entrant[], note = ""): Html | false {
    const rows = rowsHtml(title, group);
    // A place above 0 marks a ranked row. With three ranked people or fewer, no such row is left
    // for the pages, so the folds stand open from the first one.
    const marks = { "data-key": key, open: !page.items.some(({ place }) => place > 0) };
    return (
      rows &&
      html`<details class="panel rank-fold"${marksHtml(marks)}>
      <summary><b>${title}</b><span class="note">${note}</span>${icon("chevron-down", "fold-mark")}</summary>${rows}
    </details>`
    );
  }

  const podium = podiumHtml(
    "Рейтинг",
    ranked.map((entrant) => podiumStanding(entrant, context)),
  );
  // The whole ranked group is passed, yet the first three do not appear twice: they were never put
  // into the window.
  const rows = rowsHtml("Рейтинг", ranked);
  // Beside a podium the title gives the number of people and the note says they have no place;
  // without one, these are the main content and the note explains that instead. The number is that
  // of the whole group, not of the rows on this page.
  const [provisionalTitle, provisionalNote] = hasPodium
    ? [
        `Предварительная оценка · ${provisional.length}`,
        `До ${publicShifts} закрытых смен — без места в общем рейтинге.`,
      ]
    : ["Предварительная оценка", `Она уже видна, но не участвует в местах до ${publicShifts} закрытых смен.`];
  // Leaders are matched with all employees and not with the visible ones, so a filter does not
  // take away their photos. Parts that came out false are left out, and the keys let each
  // remaining block be told apart between paints.
  return html`<div class="stack ranking" data-key="ranking">
    ${hasPodium ? html`<div class="card" data-key="podium">${podium}</div>` : noticeHtml({ text: conditionsText(ratings.minimums) })}
    ${leadersHtml(ratings.leaders, team.employees())}
    ${rows && html`<div class="panel" data-key="rows">${rows}</div>`}
    ${foldHtml("provisional", provisionalTitle, provisional, provisionalNote)}
    ${foldHtml("unrated", `Без данных за период · ${unrated.length}`, unrated)}
    ${teamPagerHtml(page, hasPodium)}
  </div>`;
}
