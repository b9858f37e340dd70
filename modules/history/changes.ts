// Before and after, as rows of a few words and as the whole comparison.
import type { AuditEvent } from "../../contracts/history";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import type { Cities } from "../../lib/domain/audit/display";
import { type ChangeRow, changeRows, type RowKind } from "../../lib/domain/audit/rows";
import type { ToldEvent } from "../../lib/domain/audit/subject";
import { cleanText } from "../../lib/domain/audit/values";
import { proofLinkHtml } from "../../lib/screen/look/controls";
import { emptyHtml } from "../../lib/screen/look/panels";
import { beforeAfterHtml } from "../../lib/screen/look/timeline";
import { reasonOf } from "./wording";
import "./changes.css";

/** The first rows in a line. Nothing for an event that tells no fields. */
export function previewHtml(event: ToldEvent, cities: Cities, most = 2): Html | false {
  // Cuts after all rows are worked out, so the order that `changeRows` gives decides which are
  // seen: of five rows the first two by default.
  const rows = changeRows(event, cities).slice(0, most);
  return (
    rows.length > 0 &&
    html`<div class="change-preview">${rows.map(({ label, before, after }) => beforeAfterHtml(label, before, after))}</div>`
  );
}

/**
 * The order here is the order on the screen. A row is shown only through the section of its kind,
 * so a kind without an entry here would drop out of the comparison silently.
 */
const SECTIONS: readonly { kind: RowKind; title: string; note: string; icon: string }[] = [
  { kind: "added", title: "Добавили", note: "раньше этого значения не было", icon: "plus" },
  { kind: "changed", title: "Изменили", note: "слева было, справа стало", icon: "replace" },
  { kind: "removed", title: "Удалили", note: "значение убрали из записи", icon: "minus" },
  { kind: "legacy", title: "Старый журнал", note: "старого снимка нет: показываем записанные поля", icon: "info" },
];

/**
 * Both values are printed for every kind of row, so an added one has its «Было» as well, with
 * whatever text `before` carries.
 */
function rowHtml({ key, label, before, after }: ChangeRow): Html {
  return html`<div class="change-row" data-key="${key}">
    <dt>${label}</dt>
    <dd><small>Было</small><span>${before}</span></dd>
    ${icon("arrow-right")}
    <dd class="is-new"><small>Стало</small><span>${after}</span></dd>
  </div>`;
}

export function comparisonHtml(rows: readonly ChangeRow[]): Html {
  if (!rows.length) {
    const text = "Событие зафиксировано, но старый журнал не сохранил снимок полей.";
    return emptyHtml({ icon: "info", title: "Дополнительных данных нет", text });
  }
  // Gathers each section's rows in the order they came. For changed, added, changed the result is
  // «Добавили» with one row and then «Изменили» with two; the empty sections are dropped below.
  const sections = SECTIONS.map((section) => ({ ...section, own: rows.filter(({ kind }) => kind === section.kind) }));
  return html`${sections
    .filter(({ own }) => own.length)
    .map(
      ({ kind, title, note, icon: name, own }) => html`<section class="change-section is-${kind}" data-key="${kind}">
        <h3>${icon(name)}${title} <small>${note}</small></h3><dl>${own.map(rowHtml)}</dl>
      </section>`,
    )}`;
}

/** With what was shown for it. */
export function reasonHtml(event: AuditEvent): Html | false {
  // The reason decides whether there is a line at all. With an empty reason nothing is returned,
  // whether or not there is a file.
  const [reason, file] = [reasonOf(event), cleanText(event.detail.reasonFileUrl)];
  return (
    reason !== "" &&
    html`<p class="change-reason"><b><span>Причина</span>:</b> ${typed(reason)} ${file && proofLinkHtml(file)}</p>`
  );
}
