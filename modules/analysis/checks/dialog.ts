/*
 * Shows a city's source checks for one day in a modal, with a select to move between the days of
 * the warning that opened it. open parses the text from the warning's button, keeps the result in
 * shown, fills the select and starts the read. The read takes its address from shown and from the
 * select, so both must be set before it loads. Closing the modal forgets the query and clears the
 * data.
 */
import type { CheckItem } from "../../../contracts/checks";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { checkSourceMeta, MOST_CHECKS_LISTED } from "../../../lib/domain/checks";
import { cityFacts } from "../../../lib/domain/city";
import { formatBusinessDate } from "../../../lib/domain/dates";
import { formatAmount } from "../../../lib/domain/money";
import { withQuery } from "../../../lib/net/api";
import { asNumber, asRecords } from "../../../lib/parse";
import { chipHtml } from "../../../lib/screen/look/controls";
import { createModal } from "../../../lib/screen/modal";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import { parseSourceChecks, type SourceChecks } from "./warning";

/**
 * Fifteen seconds, in milliseconds, passed to the read below as its limit.
 */
const LIMIT_MS = 15_000;

interface DayOfChecks {
  items: Partial<CheckItem>[];
  count: number;
  total: number;
}

function rowHtml(check: Partial<CheckItem>, money: Money): Html {
  const { id, time, employeeName, source, sourceLabel, amount, isOrphan } = check;
  // The origin is worked out only when the check names a source or a label for it; otherwise the
  // note stays blank.
  const origin = source || sourceLabel ? checkSourceMeta(source, sourceLabel).title : "";
  return html`<li data-record data-key="${id}">
    <span>${isOrphan && chipHtml("без выхода", "warn")} <small class="note">#${id} ·</small> ${time} · ${employeeName ? typed(employeeName) : "Без имени"} <small class="note">${origin}</small></span>
    <b>${money(asNumber(amount))}</b>
  </li>`;
}

type Money = (amount: number) => string;

/**
 * The count and the total are the server's own and are not summed up from the rows. Voided checks
 * are dropped from the list here, but they still count towards the length that decides which note
 * is shown.
 */
function listHtml({ items, count, total }: DayOfChecks, money: Money): Html {
  const note =
    items.length >= MOST_CHECKS_LISTED
      ? "Показаны последние 1000 записей за день; количество и сумма относятся к показанным неаннулированным чекам."
      : "Показаны исходные записи за выбранный день, включая чеки без выхода.";
  // Those that the warning speaks of come first.
  const kept = items
    .filter(({ voided }) => !voided)
    .sort((one, other) => Number(!one.isOrphan) - Number(!other.isOrphan));
  return html`<p>${`${count} ${pluralize(count, "неаннулированный чек", "неаннулированных чека", "неаннулированных чеков")} · ${money(total)}.`} <span class="note">${note}</span></p>
    <ol class="analysis-shifts">${kept.map((item) => rowHtml(item, money))}</ol>`;
}

interface ChecksDialog {
  /** From the mark of a warning's button; what it cannot have written opens nothing. */
  open(query: string): void;
  close(): void;
}

/** The day's checks as the server has them. Nothing can be changed here. */
export function createChecksDialog(host: Host): ChecksDialog {
  const elements = findElements({
    analysisChecksDialog: "dialog",
    analysisChecksTitle: "element",
    analysisChecksDate: "select",
    analysisChecksNotice: "element",
    analysisChecksBody: "element",
  });
  // The query the dialog is open for; undefined while it is closed. The address and the currency
  // both depend on it.
  let shown: SourceChecks | undefined;

  const checks = createRead<DayOfChecks>(host, {
    // While nothing is shown this gives undefined instead of an address. The date is read from the
    // select on each call, so a change of day needs nothing but another load.
    url: () => shown && withQuery("/api/checks", { city: shown.city, date: elements.analysisChecksDate.value }),
    bare: true,
    // The reply is taken apart field by field, so the list gets numbers and records to work with
    // whatever the server sent.
    parse: (reply) => ({
      items: asRecords(reply.items),
      count: asNumber(reply.count),
      total: asNumber(reply.total),
    }),
    paint(data) {
      // The currency is that of the city in the warning, which need not be the city chosen on the
      // screen.
      const { currency, locale } = cityFacts(host.state.cities, shown?.city ?? "");
      const money: Money = (amount) => formatAmount(amount, currency, locale);
      patch(elements.analysisChecksBody, data ? listHtml(data, money) : html``);
    },
    notice: () => elements.analysisChecksNotice,
    skeletonLines: 4,
    failure: "Не удалось загрузить чеки",
    limitMs: LIMIT_MS,
  });
  const modal = createModal(host, elements.analysisChecksDialog, {
    // Clearing both here keeps one city's checks from being there when the dialog is next opened
    // for another.
    closed() {
      shown = undefined;
      checks.clear();
    },
  });
  // Tied to the host's signal, so the listener goes when that signal aborts.
  elements.analysisChecksDate.addEventListener("change", () => void checks.load(), { signal: host.signal });

  // Two things can be wrong with the text: it may not be JSON, which throws and is caught, or it
  // may be JSON of another shape, which parseSourceChecks turns down. Both end as undefined, and
  // open then does nothing.
  function queryOf(text: string): SourceChecks | undefined {
    try {
      return parseSourceChecks(JSON.parse(text));
    } catch {
      return undefined;
    }
  }

  return {
    open(text) {
      const query = queryOf(text);
      if (!query) return;
      shown = query;
      paintText(elements.analysisChecksTitle, `Исходные чеки · ${query.city}`);
      // The old days are replaced, and the browser selects the first of the new ones. Filling a
      // select by script fires no change event, which is why the load is started by hand below.
      elements.analysisChecksDate.replaceChildren(
        ...query.dates.map((date) => new Option(formatBusinessDate(date), date)),
      );
      modal.open();
      void checks.load();
    },
    close: modal.close,
  };
}
