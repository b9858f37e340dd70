/*
 * Draws the whole panel of city plans from one Panel object, which is passed down unchanged to the
 * parts that need it. The control bar is drawn in every state. Below it come either a waiting or
 * failure block, while there is no network reply, or the alerts, summary tiles, filters and city
 * list. The view holds what the person has chosen, and controls that differ from their default
 * lose the folds class so that the choice stays visible. Nothing here fetches or changes data; the
 * data attributes mark the elements that other code can act on.
 */
import type { Html } from "../../../contracts/html";
import type { RegionalRole } from "../../../contracts/network-today";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { citiesText } from "../../../lib/domain/counts";
import { isIsoDate } from "../../../lib/domain/dates";
import { byName } from "../../../lib/domain/people";
import { buttonHtml, iconButtonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, noticeHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import { viewBarHtml } from "../../../lib/screen/look/view-bar";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { type Card, type Filter, isFuturePlan, isShown } from "../cities";
import { clockText, dateText } from "../format";
import type { Managers, Network, NetworkRequest } from "../reply";
import { cardHtml } from "./card";
import { kpisHtml } from "./kpis";

export interface PanelView extends Omit<NetworkRequest, "detailCity"> {
  filter: Filter;
  search: string;
}

/**
 * Everything one drawing needs. The parts read it and never write to it, so they can be called in
 * any order.
 */
interface Panel {
  view: PanelView;
  /** Shown while the server names no scope. */
  title: string;
  managers: Managers | undefined;
  status: ReadStatus;
  /** Of the last failure. */
  code: string;
  /**
   * Undefined until a first answer is held. This field alone decides between the waiting block and
   * the full panel; a failure with a network still in hand becomes an alert above the old figures.
   */
  network: Network | undefined;
  cards: readonly Card[];
  openKey: string;
  /** A person asked for fresh data. The live refresh shows nothing of itself. */
  isRenewing: boolean;
}

const FILTERS: readonly { value: Filter; label: string }[] = [
  { value: "all", label: "Все" },
  { value: "action", label: "Нужно действие" },
  { value: "no-plan", label: "Нет плана" },
  { value: "fill", label: "Нужно заполнить" },
];

/**
 * Accepts undefined so that a caller can pass the result of a lookup directly; a missing option
 * has neither role.
 */
export function hasRole(option: Managers["options"][number] | undefined, role: RegionalRole): boolean {
  return Boolean(role === "director" ? option?.hasRegionalDirectorAssignment : option?.hasRegionalAssignment);
}

/** What a phone shows only under «…», unless it is set. */
function foldedHtml(control: Html, isUnset = true): Html {
  return html`<div class="${classes("network-control", isUnset && "folds")}">${control}</div>`;
}

/**
 * Draws the choice of manager, or nothing when the list has not come or the person may not choose.
 * Only managers who hold the currently chosen role are offered, so changing the role changes the
 * options too.
 */
function managerHtml({ view: { role, manager }, managers }: Panel): Html | false {
  if (!managers?.canSelect) return false;
  const options = managers.options.filter((option) => hasRole(option, role));
  const listed = byName(options, ({ displayName }) => displayName);
  // Kept apart from the sorted names so that it stays at the top, whatever the alphabet says.
  const all = { uid: "all", displayName: role === "director" ? "Все регдиры" : "Все регионалы" };
  // An empty manager and "all" both count as no choice, so the select folds for either. The uid is
  // turned into a string before the comparison because the view keeps the manager as text.
  return html`<label class="${classes("network-manager", ["", "all"].includes(manager) && "folds")}"><span class="sr-only">Регионал</span><select class="input" aria-label="Города регионала" data-network-region>${[
    all,
    ...listed,
  ].map(
    ({ uid, displayName }) =>
      html`<option value="${uid}" data-key="${uid}" ${String(uid) === manager && "selected"}>${displayName}</option>`,
  )}</select></label>`;
}

function dayLabel(cards: readonly Card[]): string {
  // Cities may stand on different days, and each distinct day is named once. ISO dates sort
  // correctly as plain text, so the earliest comes first. Values that are not ISO dates are
  // dropped, and if none is left the general label is used.
  const dates = [...new Set(cards.map(({ planDate }) => planDate))].filter(isIsoDate).sort();
  return dates.map((date) => dateText(date)).join(" / ") || "Операционный день";
}

function barHtml(panel: Panel): Html {
  const { view, cards, isRenewing } = panel;
  // An explicit date overrides the day, so neither segment is marked as chosen while one is set.
  const days = segmentsHtml({
    label: "День плана",
    mark: "data-network-day",
    chosen: view.date ? "" : view.day,
    choices: [
      { value: "today", label: "Сегодня" },
      { value: "tomorrow", label: "Завтра" },
    ],
  });
  const roles = segmentsHtml({
    label: "Роль руководителя",
    mark: "data-network-role",
    chosen: view.role,
    choices: [
      { value: "regional", label: "Регионалы", icon: "users" },
      { value: "director", label: "Регдиры", icon: "briefcase-business" },
    ],
  });
  const date = html`<label class="${classes("network-date", !view.date && "folds")}"><span class="sr-only">Выбрать рабочую дату</span><input class="input" type="date" data-date-filter value="${view.date}" aria-label="Рабочая дата" data-network-date></label>`;
  // Offered only while a date is set, as the way back from it. With an empty date this is an empty
  // string and no button is built.
  const back = view.date && buttonHtml({ label: "Сегодня", kind: "quiet", marks: { "data-network-today": true } });
  const refresh = iconButtonHtml({
    label: "Обновить данные",
    icon: "refresh-cw",
    marks: { "data-network-refresh": true, disabled: isRenewing },
  });
  return viewBarHtml({
    start: html`<h2 class="caption"><span class="sr-only">Планы</span> <b>${dayLabel(cards)}</b></h2>${days}${foldedHtml(roles, view.role === "regional")}`,
    end: [back, date, managerHtml(panel), foldedHtml(refresh)],
    hasMore: true,
  });
}

function scopeText({ network, title, view }: Panel): string {
  // The fallbacks use || and not ??, so an empty label from the server also gives way to the
  // title, and an empty title to the text for the role.
  return network?.scopeLabel || title || (view.role === "director" ? "Ваши города · Регдир" : "Ваши города · Регионал");
}

/** Whose cities these are, and of when. */
function scopeHtml(panel: Panel): Html {
  const { network, status } = panel;
  // A savedAt time means the figures come from a stored copy. The line then shows when it was
  // saved and says so, in place of the time the server generated the reply.
  const isSaved = status.savedAt !== undefined;
  const time = clockText(isSaved ? status.savedAt : network?.generatedAt);
  return html`<p class="note network-scope folds" role="status">${
    network &&
    html`<span>${scopeText(panel)}</span> · <span>${citiesText(network.cities.length)}</span> · <span>${isSaved ? "Сохранено" : "Автообновление"}</span> · <span>${time}</span> · <span>ваше время</span>`
  }</p>`;
}

/**
 * A city can have a card under more than one manager, so titles are made distinct before they are
 * listed in an alert.
 */
const titlesOf = (cards: readonly Card[]) => [...new Set(cards.map(({ title }) => title))].join(", ");

/** Not every message ends like a sentence, and another one follows. */
function sentenceHtml(text: string): Html {
  // "Нет связи" gets a full stop, while "Нет связи!" is left as it is.
  return html`<span>${text}</span>${!/[.!?…]$/.test(text) && "."}`;
}

/**
 * Collects the warnings that apply, in a fixed order: failed read, stale plans, missing plans,
 * delivery check. A card without a plan cannot also be stale, so no card is named in both plan
 * alerts. Conditions that do not hold leave false or undefined in the array, and the filter at the
 * end removes them.
 */
function alertsHtml({ status, network, cards }: Panel): Html[] {
  const stale = cards.filter(({ plan }) => plan?.isStale);
  const lacking = cards.filter(({ plan }) => !plan);
  const alert = (text: Html, name = "cloud-off") =>
    html`<div role="status" data-key="${name}">${noticeHtml({ text, icon: name, tone: "warn", isBrief: true })}</div>`;
  return [
    status.failure && alert(html`${sentenceHtml(status.failure.message)} <span>Показан предыдущий снимок.</span>`),
    stale.length > 0 &&
      alert(
        html`<span>Планы не обновились: ${titlesOf(stale)}.</span> <span>Показаны последние сохранённые планы.</span>`,
      ),
    lacking.length > 0 &&
      alert(
        html`<span>Планы недоступны: ${titlesOf(lacking)}.</span> <span>${lacking[0]?.planError || "Сервер не вернул план."}</span> <span>Нажмите обновление.</span>`,
      ),
    network?.needsDeliveryCheck &&
      alert(
        html`<span>Доставка чеков требует проверки.</span> <span class="folds">Это общий технический сигнал.</span>`,
        "shield-alert",
      ),
  ].filter((shown) => shown !== false && shown !== undefined);
}

function filterBarHtml(panel: Panel): Html {
  const { view } = panel;
  const filters = segmentsHtml({
    label: "Фильтр городов",
    mark: "data-network-filter",
    chosen: view.filter,
    choices: FILTERS,
  });
  // The toolbar as a whole folds only when both the filter and the search are at rest. If one is
  // in use, the toolbar stays and just the idle control inside it folds.
  const [isWhole, isSearched] = [view.filter === "all", view.search !== ""];
  return html`<div class="${classes("toolbar network-filters", isWhole && !isSearched && "folds")}">${foldedHtml(filters, isWhole)}${scopeHtml(panel)}<label class="${classes("network-search", !isSearched && "folds")}">${icon("search")}<input class="input" type="search" value="${view.search}" placeholder="Найти город" aria-label="Найти город" autocomplete="off" data-network-search></label></div>`;
}

function listHtml(panel: Panel): Html {
  const { network, cards, view, status, openKey } = panel;
  const shown = cards.filter((card) => isShown(card, view));
  // Figures count as confirmed only when the last read did not fail and they are not from a stored
  // copy. Each card receives this along with the time of the reply.
  const isConfirmed = !status.failure && status.savedAt === undefined;
  const seen = { generatedAt: network?.generatedAt ?? "", isConfirmed };
  // Asked of all cards, not just the shown ones, so the footnote does not change as the person
  // filters or searches.
  const isFuture = cards.some(isFuturePlan);
  // The empty state has two texts: cards exist but the filter hides them, or there are no cards at
  // all. The footer counts cards, so 3 shown of 12 reads as such even if a city has two cards.
  return html`<div class="network-list" role="region" aria-label="Города">${
    shown.length > 0
      ? panelGridHtml(
          shown.map((card) => cardHtml(card, seen, card.key === openKey)),
          280,
        )
      : html`<div class="panel" data-key="empty">${emptyHtml({
          icon: "map-pin",
          title: cards.length > 0 ? "Городов по этому фильтру нет" : "Нет назначенных доступных городов",
        })}</div>`
  }</div>
    <p class="note network-foot"><span>Показано ${shown.length} из ${cards.length}.</span> ${
      isFuture
        ? html`<span>Планы на завтра; оборот — за текущий рабочий день.</span> <span>Процент выполнения не сравнивается с завтрашним планом.</span>`
        : html`<span>План и факт — за рабочую дату каждого города.</span>`
    } <span>Города и проценты — по выбранной роли</span>. <span>Изменения обновляются автоматически.</span></p>`;
}

/**
 * Titles for failures that have a cause of their own. Any other code falls back to the general
 * title in waitingHtml.
 */
const FAILURE_TITLES: Readonly<Record<string, string>> = {
  REGIONAL_NOT_ASSIGNED: "Нет назначенных городов",
  REGIONAL_SELECTION_REQUIRED: "Выберите регион",
};

/** What stands there before the first answer: no figure of another day, manager or person. */
function waitingHtml({ status, code }: Panel): Html {
  if (!status.failure) {
    return html`<div class="panel network-waiting" data-key="loading" role="status"><p class="note">Загружаю план и факты городов…</p>${skeletonHtml(6)}</div>`;
  }
  // Carries the same mark as the refresh button in the bar, so both ask for the same thing.
  const action = buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-network-refresh": true } });
  const title = FAILURE_TITLES[code] ?? "Данные не загрузились";
  const text = status.failure.message || "Повторите обновление.";
  return html`<div class="panel" data-key="failure" role="alert">${emptyHtml({ icon: "cloud-off", title, text, action })}</div>`;
}

export function panelHtml(panel: Panel): Html {
  const { network, cards, status } = panel;
  // One failure, a stored copy, or a single card with a stale or missing plan is enough to mark
  // the panel. The class is added only when there is a network, since without one there are no old
  // figures to mark.
  const isStale =
    Boolean(status.failure) || status.savedAt !== undefined || cards.some(({ plan }) => !plan || plan.isStale);
  return html`<div class="${classes("stack network", network && isStale && "is-stale")}" aria-busy="${String(status.loading === "load")}">
    ${barHtml(panel)}
    ${
      network
        ? html`<div class="stack network-alerts" data-key="alerts">${alertsHtml(panel)}</div>
          <div data-key="figures">${kpisHtml(network.cities)}</div>
          ${filterBarHtml(panel)}${listHtml(panel)}`
        : waitingHtml(panel)
    }
  </div>`;
}
