/*
 * Turns the debts ledgers into markup: the cards with the totals, the two filter switches and the
 * feed of operations. For the feed, the ledger filter picks the lanes, the kind filter picks the
 * operations within a lane, and what is left is grouped by month and drawn row by row. The sign of
 * an amount decides its look and its kind: above zero is debt, below zero a payoff. Nothing is
 * kept between calls; the chosen filters and the read-only state come in from the caller, and
 * clicks go back through the `data-ddbt-…` attributes.
 */
import type { DebtLedger, DebtLedgerKey, DebtOperation, DirectorDebtsLedger } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { classes } from "../../../../lib/dom/marks";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { parseTimestamp } from "../../../../lib/domain/dates";
import { DDBT_LEDGERS, DDBT_TITLES } from "../../../../lib/domain/debts";
import { exactTsRu } from "../../../../lib/domain/moments";
import { sumOf } from "../../../../lib/domain/money";
import { segmentsHtml } from "../../../../lib/screen/look/controls";
import { OWNERS } from "../../../../lib/settings";
import { pluralize } from "../../../../lib/text";
import { roubles } from "../../format";
import { rowButtonHtml, signedRoubles } from "../figures";

/** The empty text means all. */
export interface DebtsFilter {
  ledger: string;
  /**
   * Either `debt` or `payoff`; the feed treats any other text that is not empty as `payoff`.
   */
  kind: string;
}

interface DebtsView {
  filter: DebtsFilter;
  cityTitles: readonly string[];
  isReadOnly: boolean;
}

/**
 * The ledger's own title wins, and an empty one falls back to the fixed title. The prompt for the
 * starting debt uses this too, so both name the ledger alike.
 */
export function ledgerTitle(key: DebtLedgerKey, ledger: DebtLedger): string {
  return ledger.title || DDBT_TITLES[key];
}

function ddbtSigned(amount: number): Html {
  // Zero gets neither the rising nor the falling mark.
  return html`<b class="${classes("ddbt-sum amount", amount > 0 && "is-up", amount < 0 && "is-down")}">${signedRoubles(amount)}</b>`;
}

/**
 * Turns 2024-03-07 into 07.03. A text without three parts, such as 2024-03, comes back unchanged.
 */
function ddbtDateShort(date: string): string {
  const [, month, day] = date.split("-");
  return day ? `${day}.${month}` : date;
}

function arithmeticHtml(start: number, operations: number, tail?: string): Html {
  return html`<p class="note"><span>${`старт ${roubles(start)}`}</span> · <span>операции</span> ${ddbtSigned(operations)}${tail && html` · <span>${tail}</span>`}</p>`;
}

function ddbtLedgerCardHtml(key: DebtLedgerKey, ledger: DebtLedger, isReadOnly: boolean): Html {
  // The first item is shown as the last movement, so the items must arrive newest first. An empty
  // ledger leaves `last` undefined, and the card says that there were no movements.
  const [title, [last], count] = [ledgerTitle(key, ledger), ledger.items, ledger.items.length];
  const gearMarks = { "data-ddbt-start": key, "data-requires-write": true, title: "Изменить стартовый долг" };
  return html`<div class="ddbt-card" data-key="${key}">
    <div class="caption">${icon("notebook")}${title}${!isReadOnly && rowButtonHtml(`Изменить старт леджера ${title}`, "settings", gearMarks)}</div>
    <strong class="figure">${roubles(ledger.total)}</strong>
    ${arithmeticHtml(ledger.start, ledger.operations, `${count} ${pluralize(count, "запись", "записи", "записей")}`)}
    <p class="note dirb-row-note" title="Последнее движение леджера">${
      last
        ? html`${icon(last.amount > 0 ? "trending-up" : "trending-down")}${ddbtSigned(last.amount)} · ${ddbtDateShort(last.date)}`
        : "движений нет"
    }</p>
  </div>`;
}

export function debtsHeroHtml({ ledgers, grandTotal }: DirectorDebtsLedger, isReadOnly: boolean): Html {
  // The operations are not added up here but derived from the grand total, so the line agrees with
  // the figure above it: starts of 1000 and 500 with a total of 1800 give operations of 300.
  const starts = sumOf(DDBT_LEDGERS, (key) => ledgers[key].start);
  return html`<div class="ddbt-card" data-key="total">
      <div class="caption">${icon("scale")}Общий долг ${OWNERS.toCreditor}</div>
      <strong class="figure-hero">${roubles(grandTotal)}</strong>
      ${arithmeticHtml(starts, grandTotal - starts)}
    </div>
    ${DDBT_LEDGERS.map((key) => ddbtLedgerCardHtml(key, ledgers[key], isReadOnly))}`;
}

export function debtsFiltersHtml({ ledger, kind }: DebtsFilter): Html {
  // The switch uses the fixed titles, since the ledgers are not passed in; a ledger's own title
  // can differ from its label here.
  const ledgers = [{ value: "", label: "Все" }, ...DDBT_LEDGERS.map((value) => ({ value, label: DDBT_TITLES[value] }))];
  const kinds = [
    { value: "", label: "Все операции" },
    { value: "debt", label: "➕ Долги" },
    { value: "payoff", label: "➖ Погашения" },
  ];
  return html`${segmentsHtml({ label: "Фильтр леджера", mark: "data-ddbt-ledger", chosen: ledger, choices: ledgers })}
    ${segmentsHtml({ label: "Фильтр операций", mark: "data-ddbt-kind", chosen: kind, choices: kinds })}`;
}

/** A payoff that names a city was settled from that city's profit. */
function commentHtml({ amount, comment }: DebtOperation, cityTitles: readonly string[]): HtmlValue {
  const plain = (text: string) => text.trim().toLowerCase();
  // Case and outer spaces do not count: a payoff of -500 with the comment " казань " matches the
  // city «Казань» and is shown in the city's own spelling. A positive amount is not looked up, so
  // its comment stays as typed.
  const city = amount < 0 && cityTitles.find((title) => plain(title) === plain(comment));
  if (city) return html`${icon("map-pin")}${typed(city)}`;
  return comment ? typed(comment) : "без комментария";
}

function operationHtml(operation: DebtOperation, title: string, { cityTitles, isReadOnly }: DebtsView): Html {
  const { id, date, amount, comment, author } = operation;
  const hint = [author && `автор ${author}`, exactTsRu(parseTimestamp(operation.createdAt))];
  // Goes into the delete button as `data-ddbt-label` and is read out in the confirmation, for
  // example «title · 07.03 · amount · comment». Empty parts drop out together with their dots.
  const description = [title, ddbtDateShort(date), signedRoubles(amount), comment].filter(Boolean).join(" · ");
  return html`<li class="ddbt-row ${amount < 0 ? "is-payoff" : "is-debt"}" data-record data-key="${id}" title="${hint.filter(Boolean).join(" · ")}">
    <time class="note">${ddbtDateShort(date)}</time>${ddbtSigned(amount)}
    <span class="${classes("dirb-record-comment", !comment && "is-empty")}">${commentHtml(operation, cityTitles)}</span>
    ${!isReadOnly && rowButtonHtml("Удалить операцию", "trash-2", { "data-ddbt-del": id, "data-requires-write": true, "data-ddbt-label": description })}
  </li>`;
}

function ddbtLedgerFeedHtml(key: DebtLedgerKey, ledger: DebtLedger, view: DebtsView): Html {
  const [title, { kind }] = [ledgerTitle(key, ledger), view.filter];
  // An operation of zero is neither kind and shows up only without a filter.
  const shown = ledger.items.filter(({ amount }) => !kind || (kind === "debt" ? amount > 0 : amount < 0));
  // The first seven characters of a date are its month. The set keeps the order of first
  // appearance, so the months follow the order of the items, and a month gets one group even if
  // its items do not stand together.
  const groups = [...new Set(shown.map(({ date }) => date.slice(0, 7)))].map((month) => {
    const operations = shown.filter(({ date }) => date.startsWith(month));
    // The month's sum covers the operations shown, so it changes with the filter, while the total
    // in the lane's head stays that of the whole ledger.
    return html`<div data-key="${month}">
      <p class="ddbt-month"><span>${monthLabelRu(month)}</span>${ddbtSigned(sumOf(operations, ({ amount }) => amount))}</p>
      <ul class="list">${operations.map((operation) => operationHtml(operation, title, view))}</ul>
    </div>`;
  });
  return html`<section class="dirb-lane" data-key="${key}">
    <header class="dirb-lane-head"><h5>${title}</h5><span class="amount">${`итог ${roubles(ledger.total)}`}</span></header>
    ${groups.length ? groups : html`<p class="note dirb-status">${kind ? "Нет операций по фильтру" : "Нет операций"}</p>`}
  </section>`;
}

export function debtsFeedHtml({ ledgers }: DirectorDebtsLedger, view: DebtsView): Html {
  // An empty choice keeps every ledger; otherwise a single lane remains.
  const keys = DDBT_LEDGERS.filter((key) => !view.filter.ledger || key === view.filter.ledger);
  return html`${keys.map((key) => ddbtLedgerFeedHtml(key, ledgers[key], view))}`;
}
