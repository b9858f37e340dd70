// The editor of the owners' shares. It belongs to one person and stays open across months.
import type { DirectorPartner } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { isCanonicallyEqual } from "../../../../lib/canonical-json";
import { html, typed } from "../../../../lib/dom/html";
import { classes } from "../../../../lib/dom/marks";
import { formatNumber } from "../../../../lib/domain/money";
import { createCommand } from "../../../../lib/screen/command";
import { buttonHtml } from "../../../../lib/screen/look/controls";
import { isFailed } from "../../../../lib/screen/outcome";
import { type Change, changeIn, theirsHtml } from "../../../../lib/screen/theirs";
import type { Finance } from "../context";
import { rowButtonHtml } from "../figures";
import { agreesToShares } from "./new-balances";
import { metRows, type PartnerDraftRow, partnersFrom, rowsOf, sumOfShares } from "./shares";

const EDITOR_STALE = "Аккаунт или доступ изменились. Откройте редактор заново.";

function theirsOf({ theirs = {} }: PartnerDraftRow, index: number, change?: Change): Html {
  const take = (name: "label" | "pctWhole") => ({ "data-dirb-pedit-take": `${index}:${name}` });
  const line = (content: Html) => html`<p class="field-theirs">${content}</p>`;
  return html`${theirs.label !== undefined && line(theirsHtml(typed(theirs.label), change, take("label")))}
    ${theirs.pctWhole !== undefined && line(theirsHtml(`${theirs.pctWhole} %`, change, take("pctWhole")))}
    ${theirs.isRemoved && line(html`Коллега убрал этого партнёра из дележа`)}`;
}

function rowHtml(row: PartnerDraftRow, index: number, change?: Change): Html {
  const { label, pctWhole } = row;
  return html`<div class="dirb-pedit-row">
    <input class="input" maxlength="60" autocomplete="off" placeholder="Имя" aria-label="Имя" value="${label}" data-dirb-pedit-label="${index}" data-requires-write="shown">
    <span class="input-wrap">
      <input class="input" type="text" inputmode="decimal" maxlength="10" autocomplete="off" aria-label="Доля %" value="${pctWhole}" data-dirb-pedit-pct="${index}" data-requires-write="shown">
      <span class="input-unit" aria-hidden="true">%</span>
    </span>
    ${rowButtonHtml("Убрать из дележа", "trash-2", { "data-dirb-pedit-del": index, "data-requires-write": true })}
    ${theirsOf(row, index, change)}
  </div>`;
}

export function sharesEditorHtml({ rows, change }: Editing): Html {
  const { sum, isRight } = sumOfShares(rows);
  // Keyed by the count: after a removal the fields are drawn anew, and no typed text stays behind in another's row.
  return html`<div class="stack dirb-pedit" role="form" aria-label="Дележ владельцев">
    <div class="stack" data-key="${rows.length}">${rows.map((row, index) => rowHtml(row, index, change))}</div>
    <div class="toolbar">
      ${buttonHtml({ label: "Добавить", icon: "user-plus", marks: { "data-dirb-pedit-add": true, "data-requires-write": true } })}
      <b class="${classes("dirb-pedit-sum push", !isRight && "is-bad")}">${isRight ? `Σ ${formatNumber(sum)}%` : `Σ ${formatNumber(sum)}% — не 100%`}</b>
      ${buttonHtml({ label: "Сохранить", icon: "save", marks: { "data-dirb-pedit-save": true, "data-requires-write": true } })}
    </div>
    <p class="note">Удаление убирает партнёра из дележа (история «Отдал» остаётся в БД). Доли применяются ко всем незакрытым месяцам сразу.</p>
  </div>`;
}

interface Editing {
  rows: readonly PartnerDraftRow[];
  /** The shares as the person has last seen them. The server refuses the save when another owner has changed them since. */
  from: readonly DirectorPartner[];
  /** Left without an answer: what the server has by now may be this, and is no colleague's. */
  sent?: readonly DirectorPartner[];
  /** Who has changed them last. */
  change?: Change;
}

export function createSharesEditor(finance: Finance, repaint: () => void) {
  const { host, reads, actor } = finance;
  const saveShares = createCommand(host, { failure: "Ошибка сохранения", keyField: false });
  const editors = new Map<string, Editing | undefined>();
  const editing = () => editors.get(actor());
  /** Those of the month on the board may be older: a closed one keeps its own. */
  const present = () => reads.data.dirConfig?.partners ?? reads.dirPartners();

  function show(next: Editing | undefined): void {
    editors.set(actor(), next);
    repaint();
  }

  function edit(change: (rows: readonly PartnerDraftRow[]) => readonly PartnerDraftRow[]): void {
    const editing = editors.get(actor());
    if (editing) show({ ...editing, rows: change(editing.rows) });
  }

  /**
   * Without a fresh read nothing has been shown, and the next save is refused like this one. Answers whose shares the server
   * has.
   */
  async function meetColleague(change: Change): Promise<"own" | "theirs" | undefined> {
    const [isRead, editing, from] = [await finance.reread(), editors.get(actor()), present()];
    if (!isRead || !editing) return undefined;
    const isOwn = isCanonicallyEqual(editing.sent ?? null, from);
    show({ rows: isOwn ? editing.rows : metRows(editing.rows, editing.from, from), from, change });
    return isOwn ? "own" : "theirs";
  }

  async function dirbSavePartners(control: HTMLElement): Promise<void> {
    if (finance.isReadOnly(reads.data.dirConfig)) return host.toast(EDITOR_STALE, "error");
    const [editing, isSameActor] = [editors.get(actor()), finance.captureActor()];
    const partners = partnersFrom(editing?.rows ?? []);
    if (typeof partners === "string") return host.toast(partners);
    if (!(await agreesToShares(host, editing?.from ?? [], partners)) || !isSameActor()) return;
    const body = { partners, expectedPartners: editing?.from };
    const outcome = await saveShares.send({ path: "/api/dir-config", method: "PUT", body, control });
    if (!isSameActor() || outcome.kind === "ignored") return;
    if (isFailed(outcome)) {
      if (outcome.kind === "unanswered" && editing) editing.sent = partners;
      const change = changeIn(outcome.reply);
      const met = outcome.kind === "conflict" && (await meetColleague(change));
      if (met === "own") return dirbSavePartners(control);
      return host.toast((met && change.inShort) || outcome.message, "error");
    }
    host.toast("Дележ сохранён", "success");
    await finance.reread();
    // Only now, or the cards would first come back with the old shares. Rows that were changed meanwhile stay open.
    const now = editors.get(actor());
    show(now && now !== editing ? { ...now, from: partners } : undefined);
  }

  return {
    /** Nothing while it is closed. */
    editing,
    toggle: () => show(editing() ? undefined : { rows: rowsOf(present()), from: present() }),
    add: () => edit((known) => [...known, { key: "", label: "", pctWhole: "0" }]),
    remove: (index: number) => edit((known) => known.filter((_row, place) => place !== index)),
    change: (index: number, typed: Partial<PartnerDraftRow>) =>
      edit((known) => known.map((row, place) => (place === index ? { ...row, ...typed } : row))),
    /** `field` names the row and what of it to take over from the colleague. */
    take(field: string): void {
      const [index = "", name = ""] = field.split(":");
      edit((known) =>
        known.map((row, place) => {
          if (place !== Number(index)) return row;
          const { [name]: value, ...theirs } = { ...row.theirs } as Record<string, string>;
          return { ...row, [name]: value, theirs };
        }),
      );
    },
    dirbSavePartners,
  };
}
