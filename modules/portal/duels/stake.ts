// The stake of the next challenge. It has a field on the duels' tab and one in the profile, and one saved value.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { asNumber } from "../../../lib/parse";
import { DIRECT_KEYS } from "../../../lib/screen/arena-sender";
import { createCommand } from "../../../lib/screen/command";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { isFailed } from "../../../lib/screen/outcome";
import type { Read } from "../../../lib/screen/read";
import { currencySign, fmtRub, myUrl, portalCity, refusesInPreview } from "../cabinet";
import type { Centre } from "./centre";

const PLACES = {
  tab: { field: "portalDuelStake", save: "portalDuelStakeSave", status: "portalDuelStatus" },
  profile: { field: "profileDuelStake", save: "profileDuelStakeSave", status: "profileDuelStatus" },
};

type StakePlace = keyof typeof PLACES;
export function placeOf(control: Element): StakePlace {
  return control.closest("#portalProfileDuel") ? "profile" : "tab";
}

function fieldOf(place: StakePlace): HTMLInputElement | null {
  return document.querySelector(`input#${PLACES[place].field}`);
}

/** Nothing for a text that is no whole sum from 1 to `most`; the field then gets the focus. */
export function typedStake(place: StakePlace, most = Infinity): number | undefined {
  const field = fieldOf(place);
  const digits = field?.value.replace(/\s/g, "") ?? "";
  // Not read as other sums are: those round «12,5», and nobody is to stake more than they typed.
  const amount = /^\d+$/.test(digits) ? Number(digits) : 0;
  if (amount >= 1 && amount <= most) return amount;
  field?.focus();
  return undefined;
}

export function createStakes(host: Host, centre: Read<Centre>, repaint: () => void) {
  const command = createCommand(host, { ...DIRECT_KEYS, asksAgain: true, failure: "Не удалось сохранить" });
  /** What was typed and not saved: no read replaces it. */
  const drafts = new Map<StakePlace, string>();
  /** The text that was sent last: while it is on its way, only another one can be saved. */
  let sent = "";
  let status: { place: StakePlace; text: string; tone: "good" | "bad" } | undefined;

  const savedText = () => String(centre.data?.preference.stakeAmount || "");
  const textOf = (place: StakePlace) => drafts.get(place) ?? savedText();

  function say(place: StakePlace, text: string, tone: "good" | "bad"): void {
    status = { place, text, tone };
    repaint();
  }

  function edit(place: StakePlace, text: string): void {
    // While another stake is being saved, also the present one is a new choice.
    if (text === savedText() && !command.isSending()) drafts.delete(place);
    else drafts.set(place, text);
    status = undefined;
    repaint();
  }

  async function saveMyDuelPreference(place: StakePlace): Promise<void> {
    if (refusesInPreview(host)) return;
    const stakeAmount = typedStake(place);
    if (!stakeAmount) {
      const isTenge = portalCity().currency === "KZT";
      return say(place, isTenge ? "Укажи целую сумму ставки в тенге" : "Укажи целую сумму ставки в рублях", "bad");
    }
    const typed = new Map(drafts);
    sent = textOf(place);
    const sending = command.send({ path: myUrl("/api/my/duel-preference"), body: { stakeAmount } });
    repaint();
    const outcome = await sending;
    if (isFailed(outcome)) return say(place, outcome.message, "bad");
    if (outcome.kind !== "accepted") return;

    const saved = asNumber(outcome.reply.stakeAmount, stakeAmount);
    // What was typed meanwhile is the next stake, and stays.
    for (const [other, text] of typed) if (drafts.get(other) === text) drafts.delete(other);
    centre.amend((data) => ({ ...data, preference: { stakeAmount: saved, stakeMinor: saved * 100 } }));
    if (drafts.has(place)) repaint();
    else say(place, "Ставка сохранена ✓", "good");
    for (const other of ["tab", "profile"] as const) {
      const field = fieldOf(other);
      if (field && !drafts.has(other)) field.value = String(saved);
    }
    host.toast(`Ставка для следующих заруб: ${fmtRub(saved)}`, "success");
    await centre.refresh();
  }

  function formHtml(place: StakePlace): Html {
    const ids = PLACES[place];
    const said = status?.place === place ? status : undefined;
    const field = { id: ids.field, value: textOf(place), "aria-describedby": ids.status };
    const save = {
      id: ids.save,
      "data-my-stake-save": true,
      "data-requires-write": true,
      disabled: command.isSending() && textOf(place) === sent,
    };
    return html`<div class="field">
      <div class="duel-controls">
        <label class="field"><span class="field-label">${`Ставка, ${currencySign()}`}</span><input class="input" inputmode="numeric" autocomplete="off" data-my-stake${marksHtml(field)}></label>
        ${buttonHtml({ label: "Сохранить", marks: save })}
      </div>
      <span id="${ids.status}" class="${said?.tone === "good" ? "note tone-good" : "field-error"}" role="status">${said?.text}</span>
    </div>`;
  }

  /** The next colleague is not to be challenged for the same by mistake. Call what this answers once the challenge has left. */
  function begin(place: StakePlace): () => void {
    const typed = drafts.get(place);
    return () => {
      if (drafts.get(place) !== typed) return;
      drafts.delete(place);
      repaint();
      const field = fieldOf(place);
      if (field) field.value = savedText();
    };
  }

  return { begin, edit, save: saveMyDuelPreference, formHtml };
}
