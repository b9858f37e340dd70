// The editor of the owners' shares. It belongs to one person and stays open across months.
import type { DirectorPartner } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { classes } from "../../../../lib/dom/marks";
import { formatNumber } from "../../../../lib/domain/money";
import { createCommand } from "../../../../lib/screen/command";
import { buttonHtml } from "../../../../lib/screen/look/controls";
import { isFailed } from "../../../../lib/screen/outcome";
import type { Finance } from "../context";
import { rowButtonHtml } from "../figures";
import { drawnPercent, type PartnerDraftRow, partnersFrom, sumOfShares } from "./shares";

const EDITOR_STALE = "Аккаунт или доступ изменились. Откройте редактор заново.";

function rowHtml({ label, pctWhole }: PartnerDraftRow, index: number): Html {
  return html`<div class="dirb-pedit-row">
    <input class="input" maxlength="60" autocomplete="off" placeholder="Имя" aria-label="Имя" value="${label}" data-dirb-pedit-label="${index}">
    <span class="input-wrap">
      <input class="input" type="text" inputmode="decimal" maxlength="10" autocomplete="off" aria-label="Доля %" value="${pctWhole}" data-dirb-pedit-pct="${index}">
      <span class="input-unit" aria-hidden="true">%</span>
    </span>
    ${rowButtonHtml("Убрать из дележа", "trash-2", { "data-dirb-pedit-del": index })}
  </div>`;
}

export function sharesEditorHtml(rows: readonly PartnerDraftRow[]): Html {
  const { sum, isRight } = sumOfShares(rows);
  // Keyed by the count: after a removal the fields are drawn anew, and no typed text stays behind in another's row.
  return html`<div class="stack dirb-pedit">
    <div class="stack" data-key="${rows.length}">${rows.map(rowHtml)}</div>
    <div class="toolbar">
      ${buttonHtml({ label: "Добавить", icon: "user-plus", marks: { "data-dirb-pedit-add": true } })}
      <b class="${classes("dirb-pedit-sum push", !isRight && "is-bad")}" aria-live="polite">${isRight ? `Σ ${formatNumber(sum)}%` : `Σ ${formatNumber(sum)}% — не 100%`}</b>
      ${buttonHtml({ label: "Сохранить", icon: "save", marks: { "data-dirb-pedit-save": true } })}
    </div>
    <p class="note">Удаление убирает партнёра из дележа (история «Отдал» остаётся в БД). Доли применяются ко всем месяцам сразу.</p>
  </div>`;
}

interface Editing {
  rows: readonly PartnerDraftRow[];
  /** The shares that the rows were made from. The server refuses the save when a colleague has changed them since. */
  from: readonly DirectorPartner[];
}

export function createSharesEditor(finance: Finance, repaint: () => void) {
  const { host, reads, actor } = finance;
  const saveShares = createCommand(host, { failure: "Ошибка сохранения", keyField: false });
  const editors = new Map<string, Editing | undefined>();
  const rows = () => editors.get(actor())?.rows;

  function show(next: Editing | undefined): void {
    editors.set(actor(), next);
    repaint();
  }

  function edit(change: (rows: readonly PartnerDraftRow[]) => readonly PartnerDraftRow[]): void {
    const editing = editors.get(actor());
    if (editing) show({ ...editing, rows: change(editing.rows) });
  }

  function configuredRows(): PartnerDraftRow[] {
    return reads
      .dirPartners()
      .map(({ key, label, pct }) => ({ key, label: label || key, pctWhole: drawnPercent(pct), pct }));
  }

  async function dirbSavePartners(control: HTMLElement): Promise<void> {
    if (finance.isReadOnly(reads.data.dirConfig)) return host.toast(EDITOR_STALE, "error");
    const [editing, isSameActor] = [editors.get(actor()), finance.captureActor()];
    const partners = partnersFrom(editing?.rows ?? []);
    if (typeof partners === "string") return host.toast(partners);
    const body = { partners, expectedPartners: editing?.from };
    const outcome = await saveShares.send({ path: "/api/dir-config", method: "PUT", body, control });
    if (!isSameActor() || outcome.kind === "ignored") return;
    if (isFailed(outcome)) {
      host.toast(outcome.message, "error");
      if (outcome.kind === "conflict") await finance.reread();
      return;
    }
    host.toast("Дележ сохранён", "success");
    await finance.reread();
    // Only now, or the cards would first come back with the old shares. Rows that were changed meanwhile stay open.
    const now = editors.get(actor());
    show(now && now !== editing ? { ...now, from: partners } : undefined);
  }

  return {
    /** Nothing while it is closed. */
    rows,
    toggle: () => show(rows() ? undefined : { rows: configuredRows(), from: reads.dirPartners() }),
    add: () => edit((known) => [...known, { key: "", label: "", pctWhole: "0" }]),
    remove: (index: number) => edit((known) => known.filter((_row, place) => place !== index)),
    change: (index: number, typed: Partial<PartnerDraftRow>) =>
      edit((known) => known.map((row, place) => (place === index ? { ...row, ...typed } : row))),
    dirbSavePartners,
  };
}
