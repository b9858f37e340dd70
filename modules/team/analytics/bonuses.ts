// The bonuses of the person in the dialog. They belong to no month, and never wait on the device.
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { withQuery } from "../../../lib/net/api";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { createForm } from "../../../lib/screen/form";
import { createRead } from "../../../lib/screen/read";
import { foundText, type Listed, says } from "../../../lib/screen/unheard";
import { mayEditTeam } from "../access";
import { createBonusDecision } from "../bonus-decision";
import { bonusHeadHtml, bonusListHtml } from "./bonus-view";
import { currencyOf, type Subject } from "./context";
import { parseBonuses } from "./replies";

const KNOWN = "Такой бонус уже был предложен. Если это ещё один, предложи его снова";

/**
 * Serves both the ordinary read of the list and the search for a proposal whose reply was lost, so
 * both look at the same person and city.
 */
const bonusesOf = ({ id, city }: Subject) => withQuery("/api/employee-bonuses", { employee: id, city });

/**
 * The subject is asked for anew at each use, so addresses and currency follow the dialog to the
 * next person. The caller must have switched the subject before calling open.
 */
export function createBonuses(host: Host, subject: () => Subject | undefined, onApproved: () => unknown) {
  const elements = findElements({
    empAnBonuses: "element",
    empAnBonusHead: "element",
    empAnBonusList: "element",
    bonusProposeForm: "form",
    bonusProposeFields: "fieldset",
    bonusAmount: "input",
  });
  const currency = () => currencyOf(host, subject()?.city ?? "");
  // After a lost reply the next press counts as the same proposal: equal data comes back marked as
  // a repeat, other data as a conflict. The handlers of the form below deal with both.
  const proposal = createCommand(host, {
    failure: "Не удалось предложить бонус",
    keepAs: "tarkel:bonus-proposal",
    keepOnDevice: true,
    isOneRecord: true,
  });
  const decide = createBonusDecision(host);

  const bonuses = createRead(host, {
    url() {
      const who = subject();
      return who && bonusesOf(who);
    },
    bare: true,
    parse: parseBonuses,
    // Without data both blocks are emptied, so clearing the read also wipes the former person's
    // bonuses.
    paint(data) {
      patch(elements.empAnBonusHead, data ? bonusHeadHtml(data, currency()) : html``);
      patch(elements.empAnBonusList, data ? bonusListHtml(data, currency(), host.state.profile) : html``);
    },
    // A failed read hides the whole section, even when older data is still held.
    onStatus({ hasData, failure }) {
      elements.empAnBonuses.hidden = !hasData || failure !== undefined;
    },
    failure: "Ошибка",
  });

  const form = createForm(host, elements.bonusProposeForm, {
    read: (fields) => ({ amount: String(fields.money("amount")), reason: fields.exact("reason") }),
    async send(typed) {
      const who = subject();
      if (!who) return undefined;
      // Tells the command how to recognise the proposal if no reply comes: where to read, what was
      // listed before, and which sum and reason count as the same. The amount travels as a string,
      // so it is turned back into a number to compare.
      const listed: Listed = {
        path: bonusesOf(who),
        shown: bonuses.data,
        isSame: (item) => says(item, { amount: Number(typed.amount), reason: typed.reason }),
      };
      const body = { employee: who.id, city: who.city, ...typed };
      return proposal.send({ path: "/api/employee-bonuses", body, about: who.id, listed });
    },
    onSending(isSending) {
      elements.bonusProposeFields.disabled = isSending;
    },
    success: false,
    done(outcome, { isLate }) {
      // The former one's answer was lost, and this may be a second bonus of the same sum.
      if (outcome.kind === "accepted" && outcome.reply.dedup) host.toast(KNOWN, "warn");
      else if (outcome.kind === "accepted")
        host.toast(foundText(outcome, "Бонус предложен — ждёт одобрения"), "success");
      // A late outcome leaves the form as it is, since clearing it could wipe what has been typed
      // in the meantime. The list is reloaded either way.
      if (!isLate) elements.bonusProposeForm.reset();
      return bonuses.reload();
    },
    // The proposal that was taken for lost has arrived.
    failed: ({ kind }) => kind === "conflict" && bonuses.reload(),
  });

  async function bonusDecide(status: string, control: HTMLElement): Promise<void> {
    // The sum is taken from the list on screen, to be named in the decision; a record no longer
    // listed gives 0.
    const chosen = bonuses.data?.items.find(({ id }) => id === control.dataset.id);
    const about = currency().money(chosen?.amount ?? 0);
    // An approved bonus changes the month's figures too, so the owner of the dialog is told; a
    // rejection needs just the list.
    if (await decide(status, control, about))
      await Promise.all([bonuses.reload(), status === "approved" && onApproved()]);
  }

  bindActions(host, elements.empAnBonuses, { click: { "bonus-decide": bonusDecide } });

  return {
    /** Nothing of the person before may stay under the new name. */
    open(): Promise<boolean> {
      // Clearing comes before loading, so the old list is gone while the new one is on its way.
      // The placeholder is set anew because the next person's city may use another currency.
      bonuses.clear();
      elements.bonusProposeForm.reset();
      elements.bonusProposeForm.hidden = !mayEditTeam(host);
      elements.bonusAmount.placeholder = `Сумма, ${currency().sign}`;
      form.begin();
      return bonuses.load();
    },
    close: bonuses.clear,
  };
}
