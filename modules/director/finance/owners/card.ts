/*
 * Turns one partner's month into a card: a heading with the share, a list of sums, a line of
 * formulas and a pay-in form. The settlement entry may be absent or partial, so defaults complete
 * the sums before the markup is built. The draft steers the form's error, busy mark and receipt
 * name; no state is kept here. Marks that start with data-dirb-settle carry the partner's key, and
 * through them the panel finds the fields and routes presses.
 */
import type { DirectorPartner, SettlementEntry } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { classes, marksHtml } from "../../../../lib/dom/marks";
import { rowName } from "../../../../lib/dom/row-name";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { formatNumber } from "../../../../lib/domain/money";
import { chipHtml, iconButtonHtml } from "../../../../lib/screen/look/controls";
import { roubles } from "../../format";
import { balanceClass, leftOf, sharePercent } from "../figures";
import type { PayInDraft } from "./drafts";

/**
 * The caption is also the row's data-key, so two figures in one list need different captions. Only
 * a signed figure asks balanceClass for a class.
 */
function figureHtml(caption: string, amount: number, { isSigned = false, hint = "" } = {}): Html {
  return html`<div data-key="${caption}">
    <dt class="note"${marksHtml({ title: hint || undefined })}>${caption}</dt>
    <dd class="amount ${isSigned && balanceClass(amount)}">${roubles(amount)}</dd>
  </div>`;
}

/** The fields' texts are not in the markup: the panel puts the draft into them. */
function payInFormHtml({ key, label }: DirectorPartner, month: string, { file, problem, isRunning }: PayInDraft): Html {
  // A space would split the id, because aria-describedby reads its value as a list of ids.
  // Whatever is not an ASCII letter, digit, underscore or hyphen becomes a hyphen: key "a b" gives
  // "dirb-settle-a-b-error".
  const errorId = `dirb-settle-${key.replace(/[^\w-]/g, "-")}-error`;
  // A running save marks the button busy but does not disable it here; dirbSaveSettle itself turns
  // a second press away by the draft's isRunning.
  const saveMarks = {
    "data-dirb-settle-save": key,
    "data-requires-write": true,
    title: `Доплатить за ${monthLabelRu(month)}`,
    "aria-busy": isRunning ? "true" : undefined,
  };
  // Enter handling in the panel climbs to this wrapper's class and looks for the save button
  // inside it, so the two must stay together. The error paragraph is rendered even while hidden,
  // which keeps a target for aria-describedby.
  return html`<div class="dirb-partner-settle">
    <label class="field">
      <span class="field-label">Сумма выплаты</span>
      <span class="input-wrap">
        <input class="${classes("input", problem && "is-invalid")}" type="text" inputmode="numeric" maxlength="20" autocomplete="off" placeholder="0"
          title="Только положительная доплата; перенос прошлых месяцев учитывается автоматически"
          aria-describedby="${errorId}" aria-invalid="${String(problem !== "")}" data-dirb-settle-input="${key}" data-requires-write="shown">
        <span class="input-unit" aria-hidden="true">₽</span>
      </span>
    </label>
    <label class="field dirb-settle-comment">
      <span class="field-label"><span>Комментарий</span> <small class="note">необязательно</small></span>
      <input class="input" type="text" maxlength="500" autocomplete="off" placeholder="Например, выплата за август" data-dirb-settle-comment="${key}" data-requires-write="shown">
    </label>
    <button class="${classes("btn dirb-file-button", file && "has-file")}" type="button" title="Прикрепить чек (необязательно)"
      data-dirb-settle-receipt-pick="${key}" data-requires-write>${icon("paperclip")}<span>${file ? typed(file.name) : "Чек"}</span></button>
    ${iconButtonHtml({ label: `Записать выплату для ${label || key}`, icon: "check", marks: saveMarks })}
    <p id="${errorId}" class="field-error" role="alert" data-dirb-settle-error${marksHtml({ hidden: !problem })}>${problem}</p>
  </div>`;
}

interface Card {
  partner: DirectorPartner;
  entry: Partial<SettlementEntry> | undefined;
  month: string;
  draft: PayInDraft;
}

export function partnerCardHtml({ partner, entry = {}, month, draft }: Card): Html {
  // Later defaults use earlier names, so the order counts. With accrued 100, carryover −20 and
  // paid 50, a missing available becomes 80 and a missing balance 30; a figure present in the
  // entry wins over the computed one.
  const { accrued = 0, carryover = 0, paid = 0, available = accrued + carryover, balance = available - paid } = entry;
  // Later payments do not enter the balance default. They only add the warning, which needs both
  // the balance and paidLater above 0.
  const { paidLater = 0 } = entry;
  // A negative carryover counts too. Zero drops the row and shortens the formula below.
  const isCarried = carryover !== 0;
  return html`<article class="dirb-partner" data-key="${partner.key}"${rowName(partner.label || partner.key)}>
    <header class="toolbar">
      <h4 class="title">${typed(partner.label || partner.key)}</h4>${chipHtml(`${formatNumber(sharePercent(partner.pct))}%`, "violet")}
    </header>
    <dl class="${classes("dirb-partner-figures", isCarried && "has-carryover")}">
      ${figureHtml("Начислено", accrued)}
      ${isCarried && figureHtml("Перенос", carryover, { isSigned: true, hint: "Перенос прошлых месяцев" })}
      ${figureHtml("Доступно", available, { isSigned: true })}
      ${figureHtml("Отдано", paid)}
      ${figureHtml("Остаток", balance, { isSigned: true })}
    </dl>
    ${balance > 0 && paidLater > 0 && html`<p class="note tone-warn">В следующих месяцах выплачено ${roubles(paidLater)}, осталось ${roubles(leftOf(balance, paidLater))}</p>`}
    <p class="note"><span>${isCarried ? "Доступно = начислено + перенос" : "Доступно = начислено"}</span> · <span>Остаток = доступно − отдано</span></p>
    ${payInFormHtml(partner, month, draft)}
  </article>`;
}
