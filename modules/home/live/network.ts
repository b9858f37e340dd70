// The live board's movable blocks: the network's figures, its sources' health and its operations.
import type { Html } from "../../../contracts/html";
import type { LiveBoardReply, LiveBoardRiskItem, LiveBoardSource } from "../../../contracts/live-board";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { asFigure } from "../../../lib/parse";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { withoutPlanText } from "../format";
import { type BlockKey, HOME_BLOCKS } from "./arrangement";
import { lagTone, liveRiskTone, moneyIn, tnFloat1, tnInt, tnPct, tnPct1 } from "./format";

export interface Block {
  key: BlockKey;
  content: Html;
}

/**
 * Holds for both lists, the cities at risk and the deepest drops.
 */
const RISK_ROWS = 3;
/**
 * The order here is the order of the chips. The first of each pair is the key under
 * `health.components`, the second what is read on the chip.
 */
const SOURCES: readonly (readonly [LiveBoardSource, string])[] = [
  ["telegram", "Telegram"],
  ["sheets", "Таблицы"],
  ["memory", "Память"],
  ["snapshot", "Экран"],
];

/**
 * The title comes from `HOME_BLOCKS` by key unless one is given. Passing `undefined` also falls
 * back to it, which `ops.forecast` relies on when the reply has no `workday_end`.
 */
function block(
  key: BlockKey,
  body: HtmlValue,
  mark: HtmlValue = "",
  title: string | undefined = HOME_BLOCKS.find((known) => known.key === key)?.title,
): Block {
  return { key, content: html`<span class="caption">${mark}${title}</span>${body}` };
}

/**
 * An empty note leaves out its whole span, not just the text.
 */
function figureHtml(figure: HtmlValue, note = "", tone?: Tone): Html {
  return html`<strong class="figure ${toneClass(tone)}">${figure}</strong>${note && html`<span class="note">${dotted(note)}</span>`}`;
}

export function kpiBlocks(reply: LiveBoardReply): Block[] {
  const { tnMoney, tnMoneyOrDash } = moneyIn(reply.currencyCode);
  // `withoutPlanText` is given the live board's `fact` under the name `revenue`.
  const cities = reply.cities.map((city) => ({ ...city, revenue: city.fact }));
  // With a total plan of zero or none there is nothing to qualify, so the note stays empty.
  const unplanned = reply.total_plan ? withoutPlanText(cities, reply.currencyCode) : false;
  return [
    block("kpi.total", figureHtml(tnMoney(reply.total)), icon("banknote", "tone-good")),
    block("kpi.plan", figureHtml(tnMoney(reply.total_plan), unplanned || ""), icon("target")),
    block("kpi.percent", figureHtml(tnPct(reply.total_percent)), icon("percent", "tone-info")),
    block("kpi.exits", figureHtml(tnInt(reply.total_exits)), icon("users", "tone-warn")),
    block("kpi.avg", figureHtml(tnMoneyOrDash(reply.total_avg_check)), icon("receipt")),
    block("kpi.per", figureHtml(tnMoneyOrDash(reply.total_avg_per_person)), icon("user", "tone-info")),
  ];
}

/** A source that the reply does not mention counts as failing. */
export function healthHtml({ health }: LiveBoardReply): Html {
  // The memory source in fallback is judged first: it is a warning and says «из памяти» in place
  // of its age, whatever its `ok` says. Otherwise `ok` alone decides between good and bad. An age
  // shows only above one second and is rounded: 1 gives no note, 75.6 gives «76с». The tooltip
  // prefers the error, then the detail, then the plain label.
  return html`${SOURCES.map(([source, label]) => {
    const { ok, age_sec: age = 0, error, detail } = health?.components?.[source] ?? {};
    const isFallback = source === "memory" && health?.memory_fallback;
    const note = isFallback ? "из памяти" : age > 1 && `${Math.round(age)}с`;
    const tone = isFallback ? "warn" : ok ? "good" : "bad";
    return html`<span class="chip tn-hstat tone-${tone}" title="${error || detail || label}">${icon(tone === "good" ? "check" : "triangle-alert")}${label}${note && html`<small>${note}</small>`}</span>`;
  })}`;
}

/**
 * One figure for each row, by what the item has: the gap to plan, else the score, else the first
 * reason, else nothing. The gap is written in the item's own currency and not in the network's,
 * since cities may differ.
 */
function riskFigure({ gap_to_plan: gap, score, reasons, currencyCode }: LiveBoardRiskItem): string {
  if (asFigure(gap) !== null) return moneyIn(currencyCode).tnMoneyOrDash(gap);
  return asFigure(score) !== null ? tnFloat1(score) : (reasons?.[0] ?? "");
}

/**
 * A missing list and an empty one read the same. The rows keep the order of the reply, so the
 * three that remain are its first three; nothing is sorted here. A risk level without a tone of
 * its own gets the warning dot.
 */
function riskListHtml(items: readonly LiveBoardRiskItem[] | undefined, whenEmpty: string): Html {
  if (!items?.length) return html`<span class="note">${whenEmpty}</span>`;
  return html`<ul class="tn-risks">${items
    .slice(0, RISK_ROWS)
    .map(
      (item) =>
        html`<li><span class="tn-dot tone-${liveRiskTone(item.risk_level) ?? "warn"}"></span><span>${item.title || item.key}</span><b>${riskFigure(item)}</b></li>`,
    )}</ul>`;
}

export function opsBlocks(reply: LiveBoardReply): Block[] {
  const { tnMoneyOrDash: money, tnSigned, tnRate } = moneyIn(reply.currencyCode);
  const {
    best_avg_per_person_city: best,
    economy_data_lag: lag,
    economy_total_cash: cash = 0,
    workday_end: end,
  } = reply;
  // The share of the plan comes first, then the signed distance to it.
  const forecastNote = `${tnPct(reply.total_forecast_percent)} · к плану ${tnSigned(reply.total_forecast_gap)}`;
  const payNote = `ЗП+стаж ${money(reply.economy_total_salary)} · ${tnPct1(reply.economy_salary_percent)}`;
  // `best` arrives as a record, as a plain value or not at all. Only a record has an average and
  // exits to tell of; a plain value is shown as it is, nothing becomes a dash, and both carry the
  // note that no exits had a sum.
  const bestHtml =
    best && typeof best === "object"
      ? figureHtml(best.title || best.key, `${money(best.avg_per_person)} · ${tnInt(best.exits)} вых`, "info")
      : figureHtml(best || "—", "Нет выходов с суммой", "info");
  // The order here is only that of the source: `arrangeHomeTiles` gets these blocks together with
  // the user's preferences before they are painted. Cash left out of the reply counts as 0, and 0
  // takes the good tone, since only a negative sum is bad.
  return [
    block(
      "ops.forecast",
      figureHtml(money(reply.total_forecast), forecastNote, "good"),
      "",
      end ? `Прогноз сети до ${end}` : undefined,
    ),
    block(
      "ops.tempo",
      figureHtml(
        html`${tnFloat1(reply.total_checks_per_hour)} <small>чек/ч</small>`,
        `сумма ${tnRate(reply.total_sum_per_hour)}`,
        "warn",
      ),
    ),
    block("ops.economy", figureHtml(money(cash), payNote, cash < 0 ? "bad" : "good")),
    block(
      "ops.lag",
      figureHtml(tnSigned(lag), `Анализ ${money(reply.economy_total_analysis_sum)} · live − Анализ`, lagTone(lag)),
    ),
    block("ops.risk", riskListHtml(reply.risk_cities, "Городов в риске нет")),
    block("ops.anti", riskListHtml(reply.efficiency_anti_top, "Критичных просадок нет")),
    block("ops.best", bestHtml),
  ];
}
