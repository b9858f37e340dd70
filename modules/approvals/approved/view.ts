/*
 * Builds the markup of the approved journal: the filter fields, the summary strip and the list.
 * These are plain functions of the filter, the held journal and the state of its reading; they
 * keep no state and start no requests. An undefined journal means that nothing has been loaded
 * yet, while a journal without items is a real answer with no matches. The data attributes written
 * here are what the view's action bindings listen for.
 */
import type { ApprovedExpenseItem } from "../../../contracts/approvals";
import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import type { Period } from "../../../lib/domain/calendar";
import { cityDot } from "../../../lib/domain/city";
import { formatDayShort } from "../../../lib/domain/dates";
import { EXPENSE_KIND_LABELS } from "../../../lib/domain/expenses";
import { CARD_FOLD } from "../../../lib/screen/look/brief-card";
import { stripHtml } from "../../../lib/screen/look/figures";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { moreHtml, type ReadStatus } from "../../../lib/screen/read-notice";
import { fieldHtml, inputHtml, type Option, selectHtml } from "../filter-fields";
import type { Receipts } from "../receipts";
import { cityMoment, journalMoney, kindChipHtml, totalsOf, typedOr } from "../wording";
import { type ApprovedFilter, LONGEST_TEXT } from "./filter";
import type { Journal } from "./reply";

/**
 * The empty value comes first and stands for no narrowing by kind.
 */
const KINDS: readonly Option[] = [["", "Все расходы"], ...Object.entries(EXPENSE_KIND_LABELS)];

/**
 * A field counts as set when it differs from its resting value: the usual date for the period, an
 * empty string for the others. Fields that are not set get the folding class.
 */
export function filtersHtml(filter: ApprovedFilter, usual: Period, cities: readonly CityRecord[]): Html {
  // The attribute must match the action names bound in the view: the name city gives
  // data-approved-expenses-city. A renamed filter field would leave its input without a handler.
  const mark = (name: keyof ApprovedFilter) => ({ [`data-approved-expenses-${name}`]: true });
  const text = (name: "search" | "category" | "author", placeholder: string) =>
    inputHtml("search", filter[name], { ...mark(name), placeholder, maxlength: LONGEST_TEXT });
  // A city without a title is offered under its code, so that its option is not blank.
  const cityOptions = cities.map(({ code, title }): Option => [code, title || code]);
  // Category and author are passed as set in all cases, because they already sit inside the closed
  // details and must not fold a second time. The extras around them fold as one block, unless
  // category, author or office is in use.
  return html`<div class="journal-fields">
      ${fieldHtml("С даты", inputHtml("date", filter.from, mark("from")), filter.from !== usual.from)}
      ${fieldHtml("По дату", inputHtml("date", filter.to, mark("to")), filter.to !== usual.to)}
      ${fieldHtml("Город", selectHtml([["", "Все доступные города"], ...cityOptions], filter.city, mark("city")), Boolean(filter.city))}
      ${fieldHtml("Тип", selectHtml(KINDS, filter.kind, mark("kind")), Boolean(filter.kind))}
      <div class="journal-search">${fieldHtml("Поиск по истории", text("search", "Категория, назначение, автор, город или дата"), Boolean(filter.search))}</div>
    </div>
    <div class="${classes("journal-extras", !(filter.category || filter.author || filter.office) && "folds")}">
      <details>
        <summary>Категория и автор${icon("chevron-down", "fold-mark")}</summary>
        <div class="field-pair">
          ${fieldHtml("Категория точно", text("category", "Например, Аренда"), true)}
          ${fieldHtml("Автор расхода", text("author", "Имя автора"), true)}
        </div>
      </details>
      <label class="choice">
        <input class="check" type="checkbox" data-approved-expenses-office${filter.office && " checked"}>
        <span>Офис</span><span class="note">В категории или назначении</span>
      </label>
    </div>`;
}

/**
 * Amounts in different currencies cannot be added, so each currency gets its own sum, joined with
 * a dot. An empty list gives a dash instead of a zero.
 */
function journalTotals(items: readonly ApprovedExpenseItem[]): string {
  return (
    [...totalsOf(items)].map(([currencyCode, amount]) => journalMoney({ amount, currencyCode })).join(" · ") || "—"
  );
}

/**
 * The figures cover the loaded pages, not the whole history. With 50 records held and a cursor for
 * more, the caption says that a part is loaded and the sum belongs to those 50.
 */
export function summaryHtml(journal: Journal | undefined, { failure }: ReadStatus): Html {
  // Shown while no journal is held. After a failed refresh of a held journal the loaded caption
  // stays.
  const unloaded = failure ? "Данные не загружены" : "Загружаю историю…";
  const loaded = journal?.nextCursor ? "Загружена часть истории" : "Загружено по фильтрам";
  // The number of records falls back to a dash only without a journal: an empty one shows 0, since
  // ?? lets a zero through.
  const tiles = [
    { caption: journal ? loaded : unloaded, figure: journal?.items.length ?? "—" },
    { caption: "Сумма загруженных записей", figure: journalTotals(journal?.items ?? []) },
    { caption: "Режим", figure: "только чтение" },
  ];
  return stripHtml(tiles, { isCompact: true });
}

function approvedExpenseRow(item: ApprovedExpenseItem, receipts: Receipts): Html {
  // Gives the time in the city's zone. A stamp that cannot be formatted is shown as it came, and
  // an empty one as missing data.
  const moment = (stamp: string) => cityMoment(stamp, item.timezone, { withYear: true }) ?? (stamp || "нет данных");
  // The key is the record's id, so a row can be matched with its record from one painting to the
  // next. The row's name gets the same fallback for an empty category as the visible heading.
  return html`<article class="journal-row brief-card" data-key="${item.id}" data-approved-expense-id="${item.id}"${rowName(item.category || "Без категории", item.comment, item.cityTitle, formatDayShort(item.date))}>
    <div>
      <p class="journal-name"><b>${item.category ? typed(item.category) : "Без категории"}</b>${kindChipHtml(item.kind)}</p>
      <p>${typedOr(item.comment, "Назначение не указано")}</p>
      ${receipts.approvalFilesHtml(item, "approvals-approved-files card-folds")}
    </div>
    <div>
      <p class="journal-name"><span>${formatDayShort(item.date)}</span>${cityDot(item.city)}${typed(item.cityTitle)}</p>
      <p class="note card-folds"><span>Автор:</span> ${typedOr(item.createdBy, "не указан")}</p>
      ${item.createdAt && html`<p class="note card-folds">${`Добавлен ${moment(item.createdAt)} · время города`}</p>`}
    </div>
    <div class="journal-end">
      <strong class="amount approvals-amount">${journalMoney(item)}</strong>
      <p class="note card-folds"><span>Одобрил:</span> ${typedOr(item.approvedBy, "нет данных")}</p>
      <p class="note card-folds">${moment(item.approvedAt)}</p>
    </div>
    ${CARD_FOLD}
  </article>`;
}

export function listHtml(journal: Journal | undefined, status: ReadStatus, receipts: Receipts): Html {
  const { loading, failure } = status;
  // Without a journal the list shows a waiting line, or nothing after a failure, which has its own
  // notice above the list.
  if (!journal)
    return html`${!failure && html`<p class="note journal-wait" role="status">Загружаю одобренные расходы…</p>`}`;
  if (!journal.items.length) {
    // An empty journal may be held while another full load runs. It must not claim then that
    // nothing was found.
    const title = loading === "load" ? "Ищу в истории…" : "Одобренных расходов по фильтрам нет";
    return emptyHtml({ icon: "search-x", title, text: "Поиск выполняется по доступной истории на сервере." });
  }
  // The button for more appears while a cursor is left, so it goes away with the last page. It
  // takes the reading's status to reflect a page that is under way or has failed.
  return html`${journal.items.map((item) => approvedExpenseRow(item, receipts))}
    ${journal.nextCursor && html`<footer class="journal-more">${moreHtml(status, { "data-approved-expenses-more": true })}</footer>`}`;
}
