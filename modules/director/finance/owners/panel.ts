// «Дележ владельцев»: a card and a pay-in form per partner over the month's history, or the editor of the shares.
import type { Html } from "../../../../contracts/html";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { patch } from "../../../../lib/dom/patch";
import { bindActions } from "../../../../lib/screen/actions";
import type { Field } from "../../../../lib/screen/form-fields";
import { iconButtonHtml } from "../../../../lib/screen/look/controls";
import { panelHtml } from "../../../../lib/screen/look/panels";
import type { Finance } from "../context";
import { partnerCardHtml } from "./card";
import { createDrafts, type PayInDraft } from "./drafts";
import { dirbSettleHistHtml } from "./history";
import { createPayIns } from "./pay-in";
import { createSharesEditor, sharesEditorHtml } from "./shares-editor";

/**
 * Wires the drafts, the pay-ins and the shares editor to one panel element. Handlers change a
 * draft or the editor's state and then repaint the panel whole; typed texts survive because they
 * live in the drafts and are put back after each patch.
 */
export function createOwnersPanel(finance: Finance) {
  const { host, reads, director } = finance;
  const { dirbPartners: panel } = findElements({ dirbPartners: "element" });
  const drafts = createDrafts(finance);
  // renderDirbPartners is a hoisted function declaration, so it can be handed over here, above its
  // body.
  const payIns = createPayIns(finance, drafts, renderDirbPartners);
  const editor = createSharesEditor(finance, renderDirbPartners);

  // CSS.escape keeps a quote or backslash in a key from breaking the selector. The answer is null
  // while the shares editor takes the place of the forms.
  const fieldOf = (mark: "input" | "comment", partner: string) =>
    panel.querySelector<HTMLInputElement>(`[data-dirb-settle-${mark}="${CSS.escape(partner)}"]`);

  function settlementHtml(): Html {
    const [partners, month, history] = [reads.dirPartners(), director.month(), finance.history()];
    if (!partners.length) return html`<p class="note">Доли владельцев не заданы</p>`;
    // drafts.of creates a missing draft and stores it, so the card and the later handlers work on
    // the same object.
    const cards = partners.map((partner) =>
      partnerCardHtml({
        partner,
        month,
        entry: director.summary()?.settlement[partner.key],
        draft: drafts.of(partner.key),
      }),
    );
    // The key holds both person and month, so it changes as soon as either does.
    return html`<div class="dirb-columns" data-key="${drafts.owner()}">${cards}</div>
      ${dirbSettleHistHtml(partners, history, { month, isReadOnly: finance.isReadOnly(history) })}`;
  }

  // A field is written only when its text differs. While someone types, the draft has just taken
  // its text from the field, so that field is left alone.
  function showDrafts(): void {
    for (const { key } of reads.dirPartners()) {
      const { amount, comment } = drafts.of(key);
      for (const [field, text] of [
        [fieldOf("input", key), amount] as const,
        [fieldOf("comment", key), comment] as const,
      ])
        if (field && field.value !== text) field.value = text;
    }
  }

  function renderDirbPartners(): void {
    // Stamped before the summary is checked, so that an emptied panel also counts as painted for
    // the current person and month.
    panel.dataset.dirbSettleOwner = drafts.owner();
    if (!director.summary()) return void patch(panel, html``);
    const editing = editor.editing();
    const toggle = iconButtonHtml({
      label: editing ? "Закрыть без сохранения" : "Настроить доли и состав",
      icon: editing ? "x" : "pencil",
      kind: "quiet",
      isSmall: true,
      marks: { "data-dirb-pedit-toggle": true, "data-requires-write": true, "aria-expanded": String(Boolean(editing)) },
    });
    const body = editing ? sharesEditorHtml(editing) : settlementHtml();
    patch(panel, panelHtml({ title: "Дележ владельцев", icon: "users", note: toggle, body }));
    // Must follow the patch, since the fields have to exist before the texts can be put into them.
    showDrafts();
  }

  /** A press or a key on a panel that was painted for another person or month must not act for this one. */
  function swallowIfStale(event: Event): void {
    // The stamp is from the last paint, drafts.owner() is read now. On a mismatch the event is
    // spent and the panel repainted, so the next press meets fresh content.
    if (panel.dataset.dirbSettleOwner === drafts.owner()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    renderDirbPartners();
  }

  async function save(partner: string): Promise<void> {
    // False means only that the amount was refused. A cancelled question or a changed month
    // answers true and leaves the focus where it is.
    if (await payIns.dirbSaveSettle(partner)) return;
    fieldOf("input", partner)?.focus({ preventScroll: true });
    fieldOf("input", partner)?.select();
  }

  function saveOnEnter(event: KeyboardEvent): void {
    const { key, target } = event;
    if (key !== "Enter" || !(target instanceof HTMLInputElement)) return;
    // Else the same press would also answer the question that it opens.
    event.preventDefault();
    // Comes after preventDefault on purpose: the repeats of a held key are swallowed too, but
    // start no further save.
    if (event.repeat) return;
    // The click passes through the same capture listener as a real one, so a stale panel is caught
    // here as well, although keydown has no such guard. An input outside a pay-in form finds no
    // wrapper and clicks nothing.
    target.closest(".dirb-partner-settle")?.querySelector<HTMLElement>("[data-dirb-settle-save]")?.click();
  }

  // Merges the change into the stored draft. Typing an amount also clears the problem, so the
  // error goes away at the first edit; typing a comment leaves it.
  const typeInto = (change: (text: string) => Partial<PayInDraft>) => (partner: string, field: Field) => {
    Object.assign(drafts.of(partner), change(field.value));
    renderDirbPartners();
  };

  const { signal } = host;
  // The capture phase puts this check ahead of handlers that listen while the event bubbles. The
  // host's signal removes the listeners when it aborts.
  for (const type of ["click", "input"]) panel.addEventListener(type, swallowIfStale, { capture: true, signal });
  panel.addEventListener("keydown", saveOnEnter, { signal });
  // Row numbers arrive as text from the markup, hence the Number calls before the editor gets
  // them.
  bindActions(host, panel, {
    click: {
      "dirb-pedit-toggle": editor.toggle,
      "dirb-pedit-add": editor.add,
      "dirb-pedit-del": (index) => editor.remove(Number(index)),
      "dirb-pedit-take": editor.take,
      "dirb-pedit-save": (_value, button) => editor.dirbSavePartners(button),
      "dirb-settle-receipt-pick": payIns.dirbPickSettleReceipt,
      "dirb-settle-save": save,
    },
    input: {
      "dirb-pedit-label": (index, { value }) => editor.change(Number(index), { label: value }),
      "dirb-pedit-pct": (index, { value }) => editor.change(Number(index), { pctWhole: value }),
      "dirb-settle-input": typeInto((amount) => ({ amount, problem: "" })),
      "dirb-settle-comment": typeInto((comment) => ({ comment })),
    },
  });

  return {
    renderDirbPartners,
    hasText: drafts.hasText,
    /** For the add menu. */
    reveal(): void {
      // While the editor is open there is no pay-in field, so the panel is only scrolled into
      // view. Otherwise the first partner's amount gets the focus.
      panel.scrollIntoView({ block: "nearest" });
      panel.querySelector<HTMLElement>("[data-dirb-settle-input]")?.focus();
    },
  };
}
