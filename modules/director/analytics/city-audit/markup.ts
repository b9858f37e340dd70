/*
 * Turns an audit reply and the person's choice into the markup of the whole section, or into a
 * notice when there is no audit to show. The functions keep no state: the choice is handed in,
 * read for the filter, the search and the open cards, and never changed here. Rows pass through
 * the filter first, and those left are drawn by the card module. Buttons and inputs only carry
 * data-city-audit marks; the section's owner listens for them and draws again.
 */
import type { AuditedCity, CityManagementAudit } from "../../../../contracts/city-audit";
import type { Html } from "../../../../contracts/html";
import { dotted } from "../../../../lib/dom/dotted";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { AUDIT_PRIORITIES } from "../../../../lib/domain/director";
import { buttonHtml, chipHtml, segmentsHtml } from "../../../../lib/screen/look/controls";
import { stripHtml } from "../../../../lib/screen/look/figures";
import { type Empty, emptyHtml } from "../../../../lib/screen/look/panels";
import { auditedCityHtml } from "./card";

/** What the person has chosen; it outlives every read. */
export interface AuditChoice {
  /** "all", or a priority's key. */
  filter: string;
  /**
   * Kept as typed, spaces and capitals included, because it is written back into the input on each
   * drawing. It is normalised only for the comparison.
   */
  search: string;
  /**
   * Holds the rows' city values, the same that the card's toggle carries.
   */
  openCities: Set<string>;
}

/**
 * Captions for the explanation only; no score is worked out from them. The tile that says 5 blocks
 * and the 5–15 scale are written by hand, so a change here has to be made there too.
 */
const BLOCKS = ["Эффективность", "ПД и удержание", "Концентрация", "Дисциплина", "Руководитель"];

/**
 * One mark serves the first load, the retry after a failure and the recalculation, so a single
 * click handler covers them. Disabling it while a load runs prevents a second request from the
 * same button.
 */
function retryHtml(label: string, disabled = false): Html {
  return buttonHtml({ label, icon: "refresh-cw", marks: { "data-city-audit-retry": true, disabled } });
}

function stateHtml(empty: Empty): Html {
  return html`<div class="panel" role="status">${emptyHtml(empty)}</div>`;
}

export function auditFailedHtml(text: string): Html {
  return stateHtml({ icon: "triangle-alert", title: "Не удалось собрать аудит", text, action: retryHtml("Повторить") });
}

/**
 * For the time when there is neither an audit nor a failure. The loading notice has no button, as
 * a read is already under way.
 */
export function auditAbsentHtml(isLoading: boolean): Html {
  if (isLoading) {
    const text = "ПД, удержание, эффективность, точки, дисциплина и руководители";
    return stateHtml({ icon: "hourglass", title: "Собираю аудит городов", text });
  }
  const text = "Загрузи актуальные данные городов.";
  return stateHtml({ icon: "clipboard-list", title: "Аудит ещё не загружен", text, action: retryHtml("Загрузить") });
}

/**
 * Shown when the audit has cities but the choice leaves none; an audit without cities gets the
 * other notice, where changing the filter would not help.
 */
const NOT_FOUND = { icon: "search", title: "Ничего не найдено", text: "Измени фильтр или поисковый запрос." };
const NO_CITIES = {
  icon: "clipboard-list",
  title: "Проверять пока нечего",
  text: "Аудит начинается с первых закрытых дней.",
};

/**
 * Priority and search must both match. The search looks for a part of the title, the city, the
 * leader's name or an issue's title, in any case: " Каз " becomes "каз" and finds "Казань". An
 * empty search passes every row, even one without names, because missing words become empty
 * strings and those include the empty string.
 */
function isChosen({ city, title, priority, metrics, issues = [] }: AuditedCity, { filter, search }: AuditChoice) {
  const wanted = search.trim().toLowerCase();
  const words = [title, city, metrics?.leaderName, ...issues.map((issue) => issue.title)];
  return (
    (filter === "all" || priority?.key === filter) && words.some((word) => (word ?? "").toLowerCase().includes(wanted))
  );
}

/**
 * The urgent tile turns bad from the first such city and has no tone at 0. The numbers come from
 * the summary, so the filter and the search do not move them.
 */
function tilesHtml({ urgent = 0, cities = 0, missingLeaders = 0 }: CityManagementAudit["summary"] = {}): Html {
  const tone = urgent > 0 ? "bad" : undefined;
  return stripHtml([
    { caption: "Требуют вмешательства", icon: "triangle-alert", tone, figure: urgent, note: "критично + высокий риск" },
    { caption: "Городов проверено", figure: cities, note: "единая методика V1" },
    { caption: "Без руководителя", figure: missingLeaders, note: "или он не подтверждён" },
    { caption: "Шкала риска", figure: "5–15", note: "5 управленческих блоков" },
  ]);
}

export function cityAuditHtml(audit: CityManagementAudit, choice: AuditChoice, isLoading: boolean): Html {
  const { month = "", asOf = "", summary = {}, cities = [], method } = audit;
  // Reverses the parts of an ISO date: "2025-03-09" becomes "09.03.2025". Text operations avoid a
  // Date object and with it a shift of the day by time zone.
  const dateText = asOf.split("-").reverse().join(".");
  // Counts are the summary's for the whole audit, not those of the rows left by the search. A
  // priority that the summary does not mention shows 0.
  const choices = [
    { value: "all", label: "Все", count: summary.cities ?? 0 },
    ...AUDIT_PRIORITIES.map(({ key, label }) => ({ value: key, label, count: summary[key] ?? 0 })),
  ];
  const shown = cities.filter((row) => isChosen(row, choice));
  // Openness is looked up by city and not by place in the list, so a card hidden by the filter
  // comes back as it was left.
  const cards = shown.map((row) => auditedCityHtml(row, choice.openCities.has(row.city)));
  return html`<header class="city-audit-head">
      <div>
        <p class="note">Управленческий аудит · текущий месяц</p>
        <h3 class="title">Где города теряют результат</h3>
        <p class="note">${dotted([monthLabelRu(month), "без рекламы и расходов", `данные на ${dateText}`])}</p>
      </div>
      ${retryHtml(isLoading ? "Обновляю…" : "Пересчитать", isLoading)}
    </header>
    ${tilesHtml(summary)}
    <div class="city-audit-filters">
      ${segmentsHtml({ label: "Приоритет", mark: "data-city-audit-filter", chosen: choice.filter, choices })}
      <label class="input-wrap">${icon("search")}<input class="input" type="search" value="${choice.search}"
        placeholder="Город или руководитель" aria-label="Город или руководитель" data-city-audit-search></label>
    </div>
    ${
      cards.length
        ? html`<div class="city-audit-list">${cards}</div>`
        : stateHtml(cities.length ? NOT_FOUND : NO_CITIES)
    }
    <details class="card city-audit-method">
      <summary>Как считается риск ${icon("chevron-down", "fold-mark")}</summary>
      ${method?.note && html`<p>${method.note}</p>`}
      <p class="toolbar">${BLOCKS.map((block) => chipHtml(block))}</p>
      <p>Каждый блок получает 1–3 балла. 13–15 — критично, 10–12 — высокий риск, 7–9 — внимание, 5–6 — стабильно. Удержание берётся по зрелой когорте прошлого месяца, чтобы текущие новички не считались потерянными раньше времени.</p>
    </details>`;
}
