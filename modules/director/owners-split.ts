// The draft of the owners' shares on the director's board. Saving it is the board's own work.
import type { PartnerDraft } from "../../contracts/boards";
import { type BridgeOf, delegate, field, marked, type Rule, repainting } from "../../lib/dom/delegate";
import { paintText } from "../../lib/dom/paint";
import { asNumber, asRecords, asText } from "../../lib/parse";

/**
 * `as const` keeps the literal names, from which `BridgeOf` types the bridge that
 * `bindOwnersSplit` accepts.
 */
export const OWNERS_SPLIT_CALLS = ["getState", "dirPartners", "renderDirbPartners", "dirbSavePartners"] as const;

/**
 * Shares come as fractions and are edited as percentages with one decimal: 0.3333 becomes 333,
 * then 33.3.
 */
function draftOf({ key, label, pct }: Record<string, unknown>): PartnerDraft {
  return { key: asText(key), label: asText(label || key), pctWhole: Math.round(asNumber(pct) * 1000) / 10 };
}

/**
 * A cleared field holds an empty string, which `Number` counts as 0. The sum is marked from a gap
 * of 0.01 on: 99.99 is off, 99.995 is not.
 */
function showTotal(draft: readonly PartnerDraft[]): void {
  const total = draft.reduce((sum, { pctWhole }) => sum + Number(pctWhole), 0);
  // Rounded first: in binary fractions 100.01 lies less than 0.01 from 100.
  const isOff = Math.round(Math.abs(total - 100) * 1e6) >= 1e4;
  const figure = total.toLocaleString("ru-RU");
  const line = document.querySelector("#dirbPartners .dirb-pedit-sum");
  paintText(line, isOff ? `Σ ${figure}% — не 100%` : `Σ ${figure}%`);
  line?.classList.toggle("is-bad", isOff);
}

/** Listens to the editor's fields and answers its click rules. */
export function bindOwnersSplit(bridge: BridgeOf<typeof OWNERS_SPLIT_CALLS>): Rule[] {
  const state = bridge.getState();
  const change = repainting(state, () => bridge.renderDirbPartners());
  // The draft is null while the editor is closed; the empty list makes every lookup by index miss.
  const draft = () => state._dirbPartnersDraft ?? [];

  // Opening copies the current owners into a new draft, and closing drops it along with unsaved
  // edits.
  function toggleEditor(): void {
    const opens = !state._dirbPartnersEdit;
    change({
      _dirbPartnersEdit: opens,
      _dirbPartnersDraft: opens ? asRecords(bridge.dirPartners()).map(draftOf) : null,
    });
  }

  // An unreadable index becomes -1, which matches no row. The filter compares by identity, so
  // another owner with equal values stays.
  function remove(index: string): void {
    const owner = draft()[asNumber(index, -1)];
    if (owner) change({ _dirbPartnersDraft: draft().filter((other) => other !== owner) });
  }

  // Written into the row in place, without `change`, so typing does not call `renderDirbPartners`.
  function rename({ dataset, value }: HTMLInputElement): void {
    const owner = draft()[asNumber(dataset.dirbPeditLabel, -1)];
    if (owner) owner.label = value;
  }

  function reshare({ dataset, value }: HTMLInputElement): void {
    const owner = draft()[asNumber(dataset.dirbPeditPct, -1)];
    if (!owner) return;
    // Accepts a decimal comma: "33,3" becomes 33.3. A blank field stays blank instead of turning
    // into 0 under the cursor.
    owner.pctWhole = value.trim() ? asNumber(value.replace(",", ".")) : "";
    showTotal(draft());
  }

  delegate("input", "#dirbPartners", [
    field("[data-dirb-pedit-label]", rename),
    field("[data-dirb-pedit-pct]", reshare),
  ]);
  return [
    marked("data-dirb-pedit-toggle", toggleEditor),
    marked("data-dirb-pedit-add", () => change({ _dirbPartnersDraft: [...draft(), draftOf({})] })),
    marked("data-dirb-pedit-del", remove),
    marked("data-dirb-pedit-save", () => bridge.dirbSavePartners()),
  ];
}
