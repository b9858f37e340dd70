/*
 * Draws the city leaders' payroll as HTML from the month's summary and changes nothing itself.
 * Each city's row is first turned into one or more cards, for the current leader and for former
 * ones, and each card then combines the role, the assignment, the salary and the payments. The
 * amounts and the recipient come from the helpers in `./leader`, while `LeaderControls` decides
 * which buttons appear. The payment button carries the day, the sums and the name in its data
 * attributes, which the payroll commands read back on a click.
 */
import type { DirectorSummary, LeaderSalaryDay } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { dirbLeaderSalaryMessage, outstandingMinor } from "../../../lib/domain/leader-salary";
import { byName } from "../../../lib/domain/people";
import { globals } from "../../../lib/globals";
import { asNumber } from "../../../lib/parse";
import { CARD_FOLD } from "../../../lib/screen/look/brief-card";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { factsHtml } from "../../../lib/screen/look/figures";
import { personHtml } from "../../../lib/screen/look/person";
import {
  amountsOf,
  type CityRow,
  cardsOf,
  creditText,
  currencyOf,
  type LeaderCard,
  nameOf,
  paymentsOf,
  recipientOf,
} from "./leader";
import { sectionHtml, signedMoney, warningHtml } from "./section";

interface LeaderControls {
  /** "in-access": whoever manages users is sent to the editor of the city's team. */
  assigns: "here" | "in-access" | false;
  /**
   * Lets the pay button appear; without it the card still shows what was paid and what is blocked.
   */
  canMark: boolean;
  /** A command about this city is under way; no repaint may bring its buttons back. */
  isBusy(city: string): boolean;
}

/**
 * The order of the checks matters: a former leader is named as such before anything else, and a
 * resolved leader without an employee card has to be caught before the plain resolved case.
 */
function roleLine(row: LeaderCard): string {
  const { isResolved, named } = recipientOf(row);
  const [city, count] = [row.title || row.city, row.leaders?.length ?? 0];
  if (row.former) return `Прежний руководитель · ${city}`;
  if (isResolved && row.leaderSalaryEmployeeLinked === false)
    return `Руководитель города · ${city} · без карточки фотографа`;
  if (isResolved) return `Руководитель города · ${city}`;
  // Someone is named but the salary is not resolved to them, so the link is what is lacking.
  if (named) return "Назначен · требуется связь с карточкой сотрудника";
  return count > 1 ? `Несколько администраторов · ${count}` : "Руководитель не назначен";
}

/**
 * A reason given by the server comes before the advice. After it the text follows what this user
 * can do: go to the team editor, nothing, or choose on the card.
 */
function whyUnresolved({ leaderSalaryBlockedReason, leaders = [] }: CityRow, { assigns }: LeaderControls): string {
  if (leaderSalaryBlockedReason) return dirbLeaderSalaryMessage(leaderSalaryBlockedReason);
  // There is a list below only for whoever names the leader on this card.
  if (assigns === "in-access") return "Выберите руководителя на вкладке «Команда и доступы».";
  if (!assigns) return "Руководитель города ещё не выбран.";
  return leaders.length > 1
    ? "Выберите руководителя ниже — роли остальных администраторов в чатах не изменятся."
    : "Добавьте полного администратора в команду города, затем назначьте его здесь.";
}

function noteHtml(iconName: string, text: HtmlValue, looks: string): Html {
  return html`<p class="dirb-rp-note ${looks}">${icon(iconName)}<span>${text}</span></p>`;
}

/**
 * Gives one of four results: nothing without the right to assign, a link to the team editor, a
 * note when there are no candidates, or the list with its button.
 */
function assignmentHtml(row: CityRow, { assigns, isBusy }: LeaderControls): HtmlValue {
  if (!assigns) return false;
  const { city, title, leaders = [], leaderCandidates = [] } = row;
  const { person, isResolved, named } = recipientOf(row);
  // The choice folds away once the leader is resolved; an unresolved card keeps it in view.
  const className = classes("dirb-leader-assign", isResolved && "card-folds");
  // Both versions of the button carry the same marks, so one click rule serves them, and the
  // command itself decides where to go.
  const marks = {
    "data-dirb-leader-assign": true,
    "data-requires-write": true,
    "data-city": city,
    disabled: isBusy(city),
  };
  if (assigns === "in-access")
    return html`<div class="${className}">${buttonHtml({ label: "Команда и доступы", icon: "users", isSmall: true, marks })}</div>`;
  if (!leaderCandidates.length)
    return html`<p class="note dirb-leader-assign-empty">В команде города нет полного администратора.</p>`;
  // Preselects the named person, then the only leader of a resolved city, and failing both the
  // first candidate as the row lists them, before sorting. That last one is only a suggestion
  // until the button is pressed.
  const chosen = named ?? (isResolved && leaders.length === 1 ? leaders[0] : leaderCandidates[0]);
  // A candidate without a name is listed by id, so no option is left blank.
  const options = byName(leaderCandidates, nameOf).map(
    (candidate) =>
      html`<option value="${candidate.tgId}" data-i18n-skip${candidate.tgId === chosen?.tgId && " selected"}>${nameOf(candidate) || `ID ${candidate.tgId}`}</option>`,
  );
  return html`<div class="${className}">
    <label class="field"><span class="field-label">Руководитель города</span>
      <select class="input" data-dirb-leader-select data-requires-write="shown" aria-label="Руководитель города ${title || city}">${options}</select></label>
    ${buttonHtml({ label: person ? "Сменить" : "Назначить", icon: "user-cog", marks })}
  </div>`;
}

/** Nothing is taken off who leads no city any more, nor by a server without credits. */
function overpaidText(day: LeaderSalaryDay): string {
  return day.credits && !day.canMarkPaid ? "вычтем из следующей выплаты" : "нужна сверка";
}

/** A duel that nobody decides is found in the arena by its cities and its date. */
function obstacleHtml({ blockedReason = "", blockedByDuels, date }: LeaderSalaryDay): HtmlValue {
  // The message is shown alone unless duels block the day; only then are they and the date added.
  const message = dirbLeaderSalaryMessage(blockedReason);
  return blockedByDuels
    ? html`<span>${message}</span> · ${typed(blockedByDuels)} · <span>${formatDayShort(date)}</span>`
    : message;
}

/**
 * A negative amount is a debt: -300 reads as a return of 300, with the sign turned round.
 */
function payText(amount: number, money: (amount: number) => string): string {
  return amount < 0 ? `Отметить возврат ${money(-amount)}` : `Выплатить остаток ${money(amount)}`;
}

/**
 * Shows what was paid, then corrections and overpayments, and last the next step: a pay button or
 * the reason why there is none.
 */
function paymentHtml(row: LeaderCard, { canMark, isBusy }: LeaderControls): Html {
  const currency = currencyOf(row);
  const money = (amount: number) => globals.formatMoney(amount, currency);
  const { payable, blocked, overpaid, elsewhere, paidDayCount, paid, reconciliation } = paymentsOf(row);
  // Trimmed here because the command compares this name with the trimmed name of the same day
  // before it sends.
  const recipient = payable?.leaderName?.trim();
  const days = paidDayCount > 0 && html` · <span>${paidDayCount} дн.</span>`;
  // A closed day keeps its recipient, who is named when the city has another leader by now.
  const formerLeader =
    recipient !== row.leaderSalaryLeader?.name.trim() && html` · <span data-i18n-skip>${recipient}</span>`;
  const credit = payable && creditText(payable, currency);
  // The button needs the right to mark, a payable day and a recipient. If one is lacking, the
  // reason of a blocked day is shown, if there is such a day. The attributes keep minor units for
  // the command, while the label divides by 100: 125050 is shown as 1250.5 in the row's currency.
  const next =
    canMark && payable && recipient
      ? html`${credit && html`<p class="dirb-rp-note">${credit}</p>`}<button class="btn dirb-leader-pay-btn" type="button" data-dirb-leader-salary-mark data-requires-write data-city="${row.city}" data-date="${payable.date}"
          data-amount-minor="${outstandingMinor(payable)}" data-paid-minor="${asNumber(payable.paidAmountMinor)}" data-leader-name="${recipient}"${isBusy(row.city) && " disabled"}>${icon("badge-check")}<span><span>${payText(outstandingMinor(payable) / 100, money)}</span>${formerLeader} · <span>${formatDayShort(payable.date)}</span></span></button>`
      : blocked?.blockedReason && noteHtml("lock-keyhole", obstacleHtml(blocked), "dirb-leader-pay-blocked");
  // The paid line appears for a count of paid days or for the row's own paid flag; the number of
  // days is added only when it is above zero. Reconciliation is shown for either sign and left out
  // at 0.
  return html`<div class="dirb-leader-payment">
    ${
      paidDayCount || row.leaderSalaryPaid
        ? noteHtml("circle-check", html`<span>Выплачено ${money(paid)}</span>${days}`, "dirb-leader-paid")
        : html`<p class="dirb-rp-note dirb-leader-paid is-muted">Выплат пока нет</p>`
    }
    ${reconciliation !== 0 && html`<p class="dirb-rp-note dirb-leader-reconcile ${reconciliation > 0 ? "is-positive" : "is-negative"}">Сверка после выплаты ${signedMoney(reconciliation, currency)}</p>`}
    ${overpaid && html`<p class="dirb-rp-note dirb-leader-reconcile is-negative">Переплата ${money(-outstandingMinor(overpaid) / 100)} · ${overpaidText(overpaid)}</p>`}
    ${elsewhere.map(
      ({ date, amount, takenFrom }) =>
        html`<p class="dirb-rp-note">Переплата ${money(amount)} за ${formatDayShort(date)} вычитается из выплаты за ${takenFrom}</p>`,
    )}
    ${next}
  </div>`;
}

function cardHtml(row: LeaderCard, controls: LeaderControls): Html {
  const currency = currencyOf(row);
  const money = (amount: number) => globals.formatMoney(amount, currency);
  // `salary` is what was earned and `due` is what is left to settle, so the two can differ on one
  // card.
  const { base, duels, salary, due } = amountsOf(row);
  const { person, isResolved } = recipientOf(row);
  const unlinked =
    "Назначение сохранено по Telegram. Карточка фотографа не обязательна; она понадобится только для фиксации выплаты.";
  // Duels can add or take away, so they are printed with a sign and coloured by it; 0 is muted.
  const breakdown = factsHtml([
    ["База · доля администратора", money(base)],
    ["Зарубы городов", signedMoney(duels, currency), duels > 0 ? "good" : duels < 0 ? "bad" : "muted"],
    ["Начислено", money(salary)],
  ]);
  // The key joins the city with the former leader's id, because one city can give several cards.
  // Only the current leader's card is marked with `data-leader-city`, and the assignment, turnover
  // and working days are likewise left off a former leader's card.
  return html`<article class="${classes("card record-card brief-card dirb-rp-card", !isResolved && "is-unresolved")}" data-key="${row.city} ${row.former?.tgId}"${marksHtml({ "data-leader-city": row.former ? undefined : row.city })}${rowName(nameOf(person) || row.title || row.city)}>
    ${personHtml({ name: nameOf(person) || row.title || row.city, photo: person?.avatar, note: roleLine(row) })}
    ${!isResolved && warningHtml(whyUnresolved(row, controls))}
    ${!row.former && assignmentHtml(row, controls)}
    ${isResolved && row.leaderSalaryEmployeeLinked === false && noteHtml("info", unlinked, "dirb-leader-pay-blocked")}
    <div class="dirb-rp-salary"><span class="caption">${due < 0 ? "Долг руководителя" : "К выплате"}</span><strong class="figure">${money(due)}</strong>${CARD_FOLD}</div>
    <div class="dirb-leader-breakdown card-folds" role="group" aria-label="Расчёт зарплаты руководителя">${breakdown}</div>
    ${!row.former && html`<p class="dirb-rp-cities card-folds"><span class="chip">Оборот <b>${money(row.oborot)}</b></span><span class="chip">Рабочих дней <b>${row.days}</b></span></p>`}
    ${paymentHtml(row, controls)}
  </article>`;
}

/**
 * Without cities it returns empty markup, so not even the section's heading is drawn.
 */
export function leaderPayrollHtml({ month, byCity }: DirectorSummary, controls: LeaderControls): Html {
  if (!byCity.length) return html``;
  // Flattened because `cardsOf` answers with a list for each city.
  const cards = byCity.flatMap(cardsOf);
  // Salaries go in with their own currency, as cities may differ. With 2000 and -500 the section
  // receives 2000 and 0, while the second card still shows its own -500.
  return sectionHtml({
    team: "Городская команда",
    title: "Зарплаты руководителей",
    note: `Отдельно от зарплат регионалов · доля администратора за ${monthLabelRu(month)}`,
    // What one leader has lost in duels is not taken off what the others get.
    salaries: cards.map((card) => ({ currencyCode: currencyOf(card), salary: Math.max(0, amountsOf(card).salary) })),
    cards: cards.map((card) => cardHtml(card, controls)),
  });
}
