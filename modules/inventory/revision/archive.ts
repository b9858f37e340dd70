// «История»: the city's finished stock-takes, and the report of one of them.
import type { Html } from "../../../contracts/html";
import type {
  InventoryRevision,
  RevisionCounts,
  RevisionReportReply,
  RevisionSummary,
} from "../../../contracts/inventory";
import type { Reply } from "../../../contracts/reply";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { formatAmount } from "../../../lib/domain/money";
import { withQuery } from "../../../lib/net/api";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import type { Inventory } from "../context";

const REPORT_LIMIT_MS = 15_000;
/**
 * Both the title of the failure panel and the read's general failure message; `openReportHtml`
 * compares the two to avoid saying it twice.
 */
const UNREAD = "Отчёт не загрузился";

/** What is no date stays as it came. */
function dateRu(text: string): string {
  // "2026-06-30T10:15" gives "30.06.2026". The digits are only rearranged, with no shift between
  // time zones, and the `s` flag lets the dropped tail contain line breaks.
  return text.replace(/^(\d{4})-(\d\d)-(\d\d).*$/s, "$3.$2.$1");
}

export function countsHtml(counts: RevisionCounts | undefined): HtmlValue {
  // No record of counts draws nothing, whereas a record that lacks a count shows 0 for it.
  if (!counts) return "";
  const { ok = 0, diff = 0, missing = 0 } = counts;
  return html`<div class="inv-chips">
    ${chipHtml(html`<span>На месте</span> ${ok}`, "good")}
    ${chipHtml(html`<span>Расхождения</span> ${diff}`, diff ? "warn" : "muted")}
    ${chipHtml(html`<span>Не найдено</span> ${missing}`, missing ? "bad" : "muted")}
  </div>`;
}

export function lossesText({ host }: Inventory, minor: number): string {
  // Losses arrive in minor units: 150050 is handed on as 1500.5.
  return `Потери ${formatAmount(minor / 100, host.city.currency(), host.city.locale())}`;
}

export function signatureHtml({ finished_at, finished_by }: Pick<RevisionSummary, "finished_at" | "finished_by">) {
  return dotted([dateRu(finished_at), finished_by && typed(finished_by)].filter(Boolean));
}

function lossesHtml(inventory: Inventory, { losses_minor: losses }: RevisionSummary): Html {
  // A sum that was not recorded must not read as "no losses", so only a real number of 0 or below
  // says "Без потерь".
  if (typeof losses !== "number") return html`<span class="note">Сумма потерь не указана</span>`;
  return losses > 0
    ? html`<b class="tone-bad">${lossesText(inventory, losses)}</b>`
    : html`<span class="note">Без потерь</span>`;
}

function summaryHtml(inventory: Inventory, summary: RevisionSummary): Html {
  // A summary without an id has no report to ask for, so its row shows a note in place of the
  // button.
  const { id, month, counts } = summary;
  return boardRowHtml({
    key: month,
    title: monthLabelRu(month),
    note: signatureHtml(summary),
    cells: [
      countsHtml(counts),
      lossesHtml(inventory, summary),
      id
        ? buttonHtml({ label: "Открыть отчёт", isSmall: true, marks: { "data-inva-history-open": id } })
        : html`<span class="note">Пообъектный отчёт не сохранён</span>`,
    ],
  });
}

export function createArchive(inventory: Inventory, reportHtml: (report: InventoryRevision) => Html) {
  const { host } = inventory;
  // Id of the open report, with 0 meaning the list. The address, the check of the reply and the
  // choice of what to draw all follow it.
  let wanted = 0;

  function parse(reply: Reply): InventoryRevision {
    const { audit } = reply as unknown as Partial<RevisionReportReply>;
    // Compared with what is wanted when the reply is parsed, not when it was asked for. If report
    // 7 arrives after 9 was chosen, it is refused, as is one from a city that is no longer
    // current.
    if (
      audit?.id === wanted &&
      audit.status === "done" &&
      audit.city === host.city.code() &&
      Array.isArray(audit.lines)
    )
      return audit;
    throw new Error("Сервер не подтвердил отчёт выбранного города");
  }

  const report = createRead<InventoryRevision>(host, {
    // No address while the list is shown, so there is nothing to read.
    url: () => (wanted ? withQuery("/api/inventory/audit/history", { audit_id: String(wanted) }) : undefined),
    parse,
    paint: inventory.repaint,
    onStatus: inventory.repaint,
    failure: UNREAD,
    limitMs: REPORT_LIMIT_MS,
    timeoutText: "Сервер не ответил. Открой отчёт ещё раз",
  });

  function openReportHtml(): Html {
    const back = buttonHtml({
      label: "К списку отчётов",
      icon: "arrow-left",
      kind: "quiet",
      marks: { "data-inva-history-back": true },
    });
    const { data, status } = report;
    // A report that was read comes first; without one, a failure is shown, and without either the
    // waiting text with its skeleton.
    if (data) {
      return html`<section class="panel inv-revision-head" data-key="report">
        ${back}
        <div><p class="caption">Сохранённый снимок · только просмотр</p><h2 class="title">${monthLabelRu(data.month)}</h2><p class="note">${signatureHtml(data)}</p></div>
        ${countsHtml(data.counts)}
      </section>${reportHtml(data)}`;
    }
    const { failure } = status;
    // Carries the same mark as the list's buttons, with the current id, so a retry is simply
    // another opening of the same report.
    const again = buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-inva-history-open": wanted } });
    // The general message already stands as the title and is dropped here; a different one, such
    // as the timeout text, is shown beneath it.
    const text = failure?.message === UNREAD ? undefined : failure?.message;
    return html`<section class="panel inv-revision-head" data-key="report">${back}</section>
      ${
        failure
          ? html`<div class="panel" role="alert" data-key="failure">${emptyHtml({ icon: "cloud-off", title: UNREAD, text, action: again })}</div>`
          : html`<p class="note" role="status" data-key="wait">Загружаем сохранённый отчёт…</p>${skeletonHtml(4)}`
      }`;
  }

  return {
    /** Nothing leads back to the list. */
    open(id = 0): void {
      // Must be set before the load, since `url` and `parse` read it. Called without an id, this
      // returns to the list and loads nothing.
      wanted = id;
      if (id) void report.load();
      inventory.repaint();
    },
    // Goes further than `open()` without an id: the report that was read is dropped as well. It
    // asks for no repaint itself.
    reset(): void {
      wanted = 0;
      report.clear();
    },
    /** The report on screen. */
    shown: () => (wanted ? report.data : undefined),
    // While a report is wanted, even one still loading or failed, it takes the place of the list,
    // and `history` and `refresh` go unused.
    html(history: readonly RevisionSummary[], refresh: Html): Html {
      if (wanted) return openReportHtml();
      return html`<section class="panel inv-revision-head folds" data-key="list">
          <div><p class="caption">Сохранённые результаты</p><h2 class="title">История ревизий</h2></div>${refresh}
        </section>
        ${boardHtml({
          label: "История ревизий",
          columns: "21rem 10rem 12rem",
          rows: history.length
            ? history.map((summary) => summaryHtml(inventory, summary))
            : emptyHtml({ icon: "history", title: "Нет сохранённых ревизий. Это не нулевой остаток." }),
        })}`;
    },
  };
}
