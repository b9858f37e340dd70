// The centre around its cards: the bar, the four queues, the filters, and what stands in place of an empty list.
import type { CityRecord } from "../../contracts/city";
import type { Html } from "../../contracts/html";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { type Marks, marksHtml } from "../../lib/dom/marks";
import { cityTitleByCode } from "../../lib/domain/city";
import { dottedDate } from "../../lib/domain/dates";
import { buttonHtml, iconButtonHtml, pillsHtml } from "../../lib/screen/look/controls";
import { stripHtml } from "../../lib/screen/look/figures";
import { emptyHtml, noticeHtml } from "../../lib/screen/look/panels";
import { queueHtml } from "../../lib/screen/look/queue-card";
import { viewBarHtml } from "../../lib/screen/look/view-bar";
import { errorStateHtml, skeletonHtml } from "../../lib/screen/placeholders";
import { moreHtml, type ReadStatus } from "../../lib/screen/read-notice";
import { type CardContext, cardHtml } from "./card";
import { type Centre, isInQueue } from "./centre";
import {
  CHANGE_TYPES,
  DATE_BASES,
  type Filters,
  historyHref,
  NO_FILTERS,
  ORDERS,
  PERIODS,
  periodNameOf,
  QUEUES,
} from "./filters";
import { checkedSource, dataReason } from "./words";

type Cities = readonly CityRecord[];
type QueueName = keyof typeof QUEUES;

/**
 * The key order of QUEUES is the order of the cards in the summary.
 */
const queueNames = Object.keys(QUEUES) as QueueName[];

export function barHtml(filters: Filters, centre: Centre | undefined, cities: Cities): Html {
  const purpose =
    filters.queue === "resolved" ? "Архив уже закрытых случаев." : "Здесь только случаи, которые требуют решения.";
  // Keeps the date part of the timestamp: "2024-03-01T08:00:00Z" gives "2024-03-01". Until the
  // centre has loaded this is undefined and the bar leaves the whole phrase out.
  const since = centre?.trackingStart.slice(0, 10);
  const scope = filters.city
    ? html`<span>Город:</span> ${typed(cityTitleByCode(cities, filters.city))}`
    : "Все доступные города";
  return viewBarHtml({
    start: html`<div class="integrity-purpose"><p class="folds">${purpose}</p>
      <p class="note" data-integrity-scope><span>${scope}</span>${since && html` · <span>отслеживаем с ${dottedDate(since)}</span>`}</p></div>`,
    end: html`<div class="toolbar folds">
      <a class="btn btn-quiet" href="${historyHref(filters)}">${icon("history")}В историю</a>
      ${iconButtonHtml({ label: "Обновить", icon: "refresh-cw", kind: "quiet", marks: { "data-integrity-retry": true } })}
    </div>`,
    hasMore: true,
  });
}

export function summaryHtml({ queue }: Filters, summary: Centre["summary"] | undefined): Html {
  return stripHtml(
    queueNames.map((name) => {
      const { label, icon: iconName, tone, note } = QUEUES[name];
      // A dash means that the figures have not come yet; a real zero is still shown as 0, which
      // `||` would have turned into a dash.
      const figure = summary?.[name] ?? "—";
      const press = {
        "data-key": name,
        "data-integrity-filter": name,
        "aria-pressed": String(name === queue),
      };
      return { caption: label, icon: iconName, tone, figure, note, press };
    }),
    { isCompact: true },
  );
}

/** Above the list while it cannot be relied on. A saved copy keeps its actions: they wait on the device as well. */
export function stateHtml(centre: Centre | undefined, { savedAt, failure }: ReadStatus): HtmlValue {
  // With nothing loaded there is nothing to warn about here: contentHtml() shows the error or the
  // skeleton itself.
  if (!centre) return undefined;
  const { fresh, complete, actionable, reasons, missing, ageSeconds } = centre.state;
  // Three separate signs of old data: the server says so, the answer is a saved copy, or the last
  // read failed while an earlier centre is still on screen.
  const isStale = !fresh || savedAt !== undefined || Boolean(failure);
  if (!isStale && complete && actionable) return undefined;
  // Staleness is named first, then an incomplete check, then blocked actions. Fresh data with both
  // `complete` and `actionable` false is therefore titled as an incomplete check.
  const title = isStale
    ? "Показаны сохранённые данные"
    : complete
      ? "Действия временно недоступны"
      : "Проверка выполнена не полностью";
  // The condition covers both sides of `||`, so either a saved copy or a failure adds the network
  // reason, placed ahead of the server's own reasons.
  const noNetwork = savedAt !== undefined || failure ? ["network_error"] : [];
  // Missing sources are deduplicated after they are named, so two codes with one name appear once.
  // The age is rounded and never below one second: 0.3 becomes 1 and 89.6 becomes 90.
  return noticeHtml({
    icon: isStale ? "history" : "triangle-alert",
    tone: "warn",
    text: html`<b>${title}</b> <span>${dataReason(...noNetwork, ...reasons)}</span>
      ${missing.length > 0 && html` <span>Недоступно: ${[...new Set(missing.map(checkedSource))].join(", ")}.</span>`}
      ${ageSeconds !== undefined && html` <span>Возраст данных: ${Math.max(1, Math.round(ageSeconds))} сек.</span>`}`,
  });
}

type Options = Readonly<Record<string, string>>;

/**
 * The chosen value must equal an option's key exactly. If none matches, no option is marked and
 * the browser shows the first one, although the filter still holds its own value.
 */
function selectHtml(label: string, options: Options, chosen: string, mark: Marks): Html {
  return html`<label class="field"><span class="field-label">${label}</span><select class="input"${marksHtml(mark)}>${Object.entries(
    options,
  ).map(
    ([value, name]) =>
      html`<option data-key="${value}" value="${value}"${value === chosen && " selected"}>${name}</option>`,
  )}</select></label>`;
}

function dateHtml(label: string, value: string, end: "from" | "to"): Html {
  return html`<label class="field"><span class="field-label">${label}</span><input class="input" type="date" data-date-filter value="${value}" data-integrity-date="${end}"></label>`;
}

/** Each with what removing it sets. The queue is no filter of this kind: its card shows it. */
export function activeFilters(
  filters: Filters,
  cities: Cities,
): { key: string; label: string; usual: Partial<Filters> }[] {
  const { search, city, from, to, dateBasis, changeType, sort } = filters;
  const period = periodNameOf(filters);
  // An open end is put into words, so a period with only a start runs up to «сегодня». The text is
  // built even with both ends empty, but then the period entry is filtered out below.
  const ownPeriod = `${from ? dottedDate(from) : "начала"} — ${to ? dottedDate(to) : "сегодня"}`;
  // `usual` does two jobs: it is compared with the current filters to decide whether the entry is
  // active, and it is the change that removes it. A new filter needs its default here, or its pill
  // would stay after removal.
  const all = [
    { key: "search", label: `Поиск: ${search}`, usual: { search: "" } },
    { key: "city", label: cityTitleByCode(cities, city), usual: { city: "" } },
    { key: "changeType", label: CHANGE_TYPES[changeType], usual: { changeType: NO_FILTERS.changeType } },
    { key: "period", label: period ? PERIODS[period] : ownPeriod, usual: { from: "", to: "" } },
    { key: "dateBasis", label: DATE_BASES[dateBasis], usual: { dateBasis: NO_FILTERS.dateBasis } },
    { key: "sort", label: ORDERS[sort], usual: { sort: NO_FILTERS.sort } },
  ];
  // One differing field is enough. A start date without an end date keeps the period entry, and
  // since both fields belong to it, it counts as one filter, not two.
  return all.filter(({ usual }) =>
    Object.entries(usual).some(([field, value]) => filters[field as keyof Filters] !== value),
  );
}

export function toolsHtml(filters: Filters, summary: Centre["summary"] | undefined, cities: Cities): Html {
  const { search, city, from, to, dateBasis, changeType, sort, queue } = filters;
  // The badge on the filter button, the reset button and the row of pills all come from this one
  // list, so the number always agrees with the pills.
  const active = activeFilters(filters, cities);
  // Without a city list the chosen city becomes the one named option, so the select does not fall
  // back to all cities while the filter still applies. An empty code is dropped. Listed codes are
  // lowered, so the filter's city has to be in lower case to be marked as chosen.
  const cityTitles = cities.length
    ? cities.map(({ code, title }) => [code.toLowerCase(), title || code])
    : [[city, cityTitleByCode(cities, city)]].filter(([code]) => code);
  const periods = Object.entries(PERIODS).map(([value, label]) => ({ value, label }));
  const clear = { label: "Очистить поиск", icon: "x", kind: "quiet", isSmall: true } as const;
  // A period that matches no preset leaves every quick pill unpressed. The closing button carries
  // the count of the current queue, and trimming removes the trailing space while the summary is
  // absent.
  return html`<div class="integrity-search input-wrap">
      <input class="input" type="search" value="${search}" placeholder="Сотрудник, город, причина или сумма" aria-label="Поиск по расхождениям" autocomplete="off" enterkeyhint="search" data-integrity-search>
      ${search && iconButtonHtml({ ...clear, marks: { "data-integrity-search-clear": true } })}
    </div>
    <details class="integrity-filters" data-integrity-filters>
      <summary class="btn">${icon("sliders-horizontal")}<span>Фильтры</span>${active.length > 0 && html`<span class="count">${active.length}</span>`}</summary>
      <div class="card integrity-panel">
        <section class="stack" aria-label="Период расхождений">
          ${pillsHtml({ label: "Быстрый период", mark: "data-integrity-preset", chosen: periodNameOf(filters) ?? "", choices: periods })}
          <div class="integrity-fields">
            ${dateHtml("С", from, "from")}${dateHtml("По", to, "to")}
            ${selectHtml("Считать по", DATE_BASES, dateBasis, { "data-integrity-choice": "dateBasis" })}
            ${selectHtml("Тип изменения", CHANGE_TYPES, changeType, { "data-integrity-choice": "changeType" })}
            ${selectHtml("Город", { "": "Все доступные города", ...Object.fromEntries(cityTitles) }, city, { "data-integrity-choice": "city" })}
            ${selectHtml("Порядок", ORDERS, sort, { "data-integrity-choice": "sort" })}
          </div>
        </section>
        <div class="actions">
          ${active.length > 0 && buttonHtml({ label: "Сбросить фильтры", kind: "quiet", marks: { "data-integrity-filter-reset": true } })}
          ${buttonHtml({ label: `Показать ${summary?.[queue] ?? ""}`.trim(), marks: { "data-integrity-filter-close": true } })}
        </div>
      </div>
    </details>
    ${
      active.length > 0 &&
      html`<div class="pills integrity-active" data-integrity-active-filters>${active.map(
        ({ key, label }) =>
          html`<button type="button" data-key="${key}" data-integrity-filter-remove="${key}" aria-label="${`Убрать фильтр: ${label}`}"><span>${label}</span>${icon("x")}</button>`,
      )}</div>`
    }`;
}

function nothingHtml({ summary }: Centre, { search }: Filters, isReliable: boolean): Html {
  // Comes first because an empty list from an old or incomplete check does not show that there are
  // no discrepancies.
  if (!isReliable) {
    const text = "Обновите данные после восстановления всех источников проверки.";
    return emptyHtml({ icon: "shield-alert", title: "Результат пока нельзя подтвердить", text });
  }
  if (search)
    return emptyHtml({ icon: "search-x", title: "Ничего не найдено", text: "Измените запрос или сбросьте фильтры." });
  // Open cases exist outside what is shown. With none critical and three to review, an empty
  // critical queue says that the filter found nothing, not that there are no discrepancies.
  if (summary.critical + summary.review > 0)
    return emptyHtml({ icon: "shield-check", title: "По фильтру ничего нет", text: "Выберите другой фильтр." });
  const text = "Критичных и ожидающих проверки случаев не найдено.";
  return emptyHtml({ icon: "shield-check", title: "Расхождений нет", text });
}

export function contentHtml(
  context: Omit<CardContext, "centre"> & { centre: Centre | undefined },
  filters: Filters,
  status: ReadStatus,
): Html {
  const { centre } = context;
  // Only a first load can end here. Once there is a centre, a failed refresh keeps the list, and
  // stateHtml() explains it above.
  if (!centre) {
    const detail = status.failure?.message;
    return status.failure
      ? html`<div class="panel" role="alert">${errorStateHtml("Не удалось загрузить расхождения", { detail })}</div>`
      : html`<div class="panel integrity-wait" role="status" aria-label="Загружаем расхождения">${skeletonHtml(4)}</div>`;
  }
  const shown = centre.issues.filter((issue) => isInQueue(issue, filters.queue));
  // `actionable` is left out on purpose of the test: blocked actions do not make an empty result
  // doubtful, while old, partial, saved or failed data does.
  const isReliable = centre.state.fresh && centre.state.complete && !status.failure && status.savedAt === undefined;
  if (!shown.length) return html`<div class="panel">${nothingHtml(centre, filters, isReliable)}</div>`;
  // The list and the summary can disagree, and the total must not be smaller than what is on
  // screen. With 20 shown and a summary of 57 it reads 20 of 57; with 12 shown and a summary of
  // 10, 12 of 12.
  const all = Math.max(shown.length, centre.summary[filters.queue]);
  // The hint about deciding needs both the access given by the centre and an approver. The button
  // for more appears only while the centre says that further cases remain.
  return html`<div class="integrity-result note">
      <span>Показано ${shown.length} из ${all}</span>
      ${centre.access.canResolve && context.isApprover && html`<span class="folds">Сначала откройте случай и проверьте факты. Решение сохраняется в Истории.</span>`}
    </div>
    ${queueHtml(shown.map((issue) => cardHtml(issue, { ...context, centre })))}
    ${centre.hasMore && html`<div class="integrity-more">${moreHtml(status, { "data-integrity-more": true })}</div>`}`;
}
