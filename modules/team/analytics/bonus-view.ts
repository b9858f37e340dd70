/*
 * Turns one employee's parsed bonuses into markup: a heading with the two totals and a list of
 * records. A record's status picks its chip and payroll tag and, together with the viewer's
 * profile, the actions offered. Nothing is sent from here; the buttons just carry data marks,
 * which the click binding in bonuses.ts picks up.
 */
import type { Html } from "../../../contracts/html";
import type { SignedInProfile } from "../../../contracts/profile";
import type { EmployeeBonuses, EmployeeBonusProposal } from "../../../contracts/rating";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { canApproveBonus } from "../../../lib/domain/approval-rights";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import type { Currency } from "./context";

function bonusStatusChip(status: string): Html {
  if (status === "approved") return chipHtml("Одобрен", "good");
  // A status that is neither approved nor rejected gets the waiting chip, while the actions below
  // require exactly "pending".
  return status === "rejected" ? chipHtml("Отклонён", "bad") : chipHtml("На одобрении", "warn");
}

function payrollTagHtml(status: string): Html {
  return status === "approved"
    ? html`<span class="chip tone-teal" title="Начислен в зарплату за месяц одобрения">в ЗП</span>`
    : html`<span class="chip tone-muted" title="После одобрения добавится к зарплате">→ ЗП</span>`;
}

function actionsHtml({ id, status, proposedBy }: EmployeeBonusProposal, profile: SignedInProfile | null) {
  if (status !== "pending") return false;
  // This check stands before the one for the right to approve, so a proposer who holds that right
  // still cannot decide their own bonus. Ids are compared as strings.
  if (proposedBy === String(profile?.id)) return html`<span class="note push">ждёт одобрения регионала</span>`;
  const decide = (label: string, decision: string) =>
    buttonHtml({
      label,
      isSmall: true,
      marks: { "data-bonus-decide": decision, "data-id": id, "data-requires-write": true },
    });
  return (
    canApproveBonus(profile) &&
    html`<span class="toolbar push">${decide("Одобрить", "approved")}${decide("Отклонить", "rejected")}</span>`
  );
}

export function bonusHeadHtml({ approvedTotal, pendingTotal }: EmployeeBonuses, { money }: Currency): Html {
  // A zero total is left out: 1000 approved and 0 pending give just the approved part, and two
  // zeros leave the note empty.
  const totals = [
    approvedTotal !== 0 && `Одобрено: ${money(approvedTotal)}`,
    pendingTotal !== 0 && `На одобрении: ${money(pendingTotal)}`,
  ];
  return html`<h3 class="title">Цели и бонусы</h3><span class="note push">${dotted(totals.filter(Boolean))}</span>`;
}

/**
 * The wording of the decision is built for every record but shown just where a decider's name
 * exists, so a pending bonus names its proposer alone, or a dash if that name is empty.
 */
export function bonusListHtml({ items }: EmployeeBonuses, { money }: Currency, profile: SignedInProfile | null): Html {
  if (items.length === 0) return html`<p class="note">Бонусов пока нет</p>`;
  return html`${items.map((item) => {
    const { id, status, amount, reason, toPayroll, proposedByName, decidedByName } = item;
    const decided = status === "approved" ? `одобрил: ${decidedByName}` : `отклонил: ${decidedByName}`;
    return html`<article class="bonus-item" data-record data-key="${id}">
      <div class="toolbar"><b class="amount">${money(amount)}</b>${bonusStatusChip(status)}${toPayroll && payrollTagHtml(status)}${actionsHtml(item, profile)}</div>
      ${reason && html`<p data-i18n-skip>${reason}</p>`}
      <p class="note">${dotted([`предложил: ${proposedByName || "—"}`, decidedByName && decided].filter(Boolean))}</p>
    </article>`;
  })}`;
}
