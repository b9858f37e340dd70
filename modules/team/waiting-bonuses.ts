// The bonuses that wait for this person's word, of all their cities: nobody looks for them person by person.
import type { WaitingBonus } from "../../contracts/rating";
import type { Visit } from "../../contracts/screen";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { MEANT_MS } from "../../lib/dom/not-taken";
import { patch } from "../../lib/dom/patch";
import { canApproveBonus } from "../../lib/domain/approval-rights";
import { cityFacts } from "../../lib/domain/city";
import { formatAmount } from "../../lib/domain/money";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { CARD_FOLD } from "../../lib/screen/look/brief-card";
import { buttonHtml } from "../../lib/screen/look/controls";
import { personHtml } from "../../lib/screen/look/person";
import { createRead } from "../../lib/screen/read";
import { revealRow } from "../../lib/screen/reveal";
import { createBonusDecision } from "./bonus-decision";
import type { Team } from "./context";

/**
 * Just the fields that the row, its buttons and the confirmation need; parse below fills exactly
 * these.
 */
type Waiting = Pick<
  WaitingBonus,
  "id" | "city" | "employeeId" | "employeeName" | "amount" | "reason" | "proposedByName"
>;

export function createWaitingBonuses({ host, employees }: Team) {
  const { state } = host;
  const { teamBonuses, teamBonusCount, teamBonusFold, teamBonusList, teamBonusesLate } = findElements({
    teamBonuses: "element",
    teamBonusesLate: "button",
    teamBonusCount: "element",
    teamBonusFold: "element",
    teamBonusList: "element",
  });
  patch(teamBonusFold, CARD_FOLD);
  const decide = createBonusDecision(host);
  // Time of the latest visit on the performance.now() scale; load sets it, and paint measures from
  // it how long the list may still change freely.
  let openedAt = 0;
  // Ids that may be on show. An item whose id is not in here is counted as late and waits behind
  // the button.
  let listed = new Set<string>();

  // Currency and locale follow the bonus's own city, since one list can mix cities that count in
  // different money.
  function moneyOf({ city, amount }: Waiting): string {
    const { currency, locale } = cityFacts(state.cities, city);
    return formatAmount(amount, currency, locale);
  }

  function itemHtml(item: Waiting) {
    const { id, city, employeeId, employeeName, reason, proposedByName } = item;
    const { title } = cityFacts(state.cities, city);
    const button = (label: string, status: string) =>
      buttonHtml({
        label,
        isSmall: true,
        marks: { "data-bonus-decide": status, "data-id": id, "data-requires-write": true },
      });
    const note = dotted([typed(title), typed(reason), html`предложил: ${typed(proposedByName || "—")}`]);
    // Two ids with different jobs: the bonus id marks the row and its buttons, the employee id in
    // data-bonus-of is what reveal searches by.
    return html`<li class="team-bonus" data-record data-key="${id}" data-bonus-of="${employeeId}">
      ${personHtml({ name: employeeName, note })}
      <b class="amount">${moneyOf(item)}</b>
      <span class="toolbar">${button("Одобрить", "approved")}${button("Отклонить", "rejected")}</span>
    </li>`;
  }

  /** They stand above the people. Once somebody may be pressing there, new ones wait behind a button that has its place. */
  function paint(items: readonly Waiting[] = [], mayMove = false): void {
    // The set is renewed when the caller allows it, while no employees are listed below, or in the
    // first MEANT_MS of a visit. Otherwise it stays as it was, so that no new row shifts what
    // somebody is about to press.
    if (mayMove || !employees().length || performance.now() - openedAt < MEANT_MS)
      listed = new Set(items.map(({ id }) => id));
    // Say b1 and b2 are listed and a later read brings b2 and b4: b2 stays, b1 goes because it no
    // longer waits, and b4 makes late 1.
    const shown = items.filter(({ id }) => listed.has(id));
    const late = items.length - shown.length;
    teamBonuses.hidden = !shown.length;
    patch(teamBonusCount, html`${shown.length}`);
    patch(teamBonusList, html`${shown.map(itemHtml)}`);
    teamBonusesLate.hidden = !late;
    patch(
      teamBonusesLate,
      html`<span class="chip tone-warn">${icon("circle-alert")}<span>Бонусы ждут решения</span> ${late}</span>`,
    );
  }

  const waiting = createRead<Waiting[]>(host, {
    // Without the right to approve there is no address to read from.
    url: () => (canApproveBonus(state.profile) ? "/api/employee-bonuses/waiting" : undefined),
    parse: ({ items }) =>
      asRecords(items).map((item) => ({
        id: asText(item.id),
        city: asText(item.city),
        employeeId: asText(item.employeeId),
        employeeName: asText(item.employeeName),
        amount: asNumber(item.amount),
        reason: asText(item.reason),
        proposedByName: asText(item.proposedByName),
      })),
    // Passes the items alone, so mayMove stays false for whatever a read brings; showAll is the
    // one caller that sets it.
    paint: (items) => paint(items),
    failure: "Не удалось загрузить бонусы",
  });

  // Finds the bonus of the pressed button in the last read data and puts name and sum into the
  // question. The list is read again only if decide resolves to true; an id that is no longer in
  // the data does nothing.
  async function bonusDecide(status: string, control: HTMLElement): Promise<void> {
    const item = waiting.data?.find(({ id }) => id === control.dataset.id);
    if (item && (await decide(status, control, `${item.employeeName} · ${moneyOf(item)}`))) await waiting.reload();
  }

  function showAll(): void {
    // With mayMove set, all the ids become listed, late falls to 0 and the button hides itself.
    paint(waiting.data, true);
    // On a phone they are folded.
    teamBonusFold.querySelector("details")?.setAttribute("open", "");
  }

  function showLate(): void {
    // Has to come before revealRow: if all the bonuses were late, the block is still hidden and
    // there would be nothing to scroll to.
    showAll();
    revealRow(teamBonuses);
  }

  // Bound to the block and not to single buttons, because paint changes the rows inside it.
  bindActions(host, teamBonuses, { click: { "bonus-decide": bonusDecide } });
  teamBonusesLate.addEventListener("click", showLate, { signal: host.signal });

  return {
    load(visit: Visit): Promise<boolean> {
      // Set before paint, so that each visit starts with a new grace period and bonuses left
      // behind the button last time are listed at once. What is already held shows first, then the
      // reload brings it up to date.
      openedAt = performance.now();
      paint(waiting.data);
      return waiting.reload(visit);
    },
    refresh: waiting.refresh,
    /** False when nothing of this person waits any more. */
    async reveal(employeeId: string): Promise<boolean> {
      // The row can be looked for only after the data is there and showAll has listed late bonuses
      // too. If a person has several, the first in the list is taken.
      await waiting.load();
      showAll();
      const item = teamBonusList.querySelector(`[data-bonus-of="${CSS.escape(employeeId)}"]`);
      revealRow(item);
      return item !== null;
    },
  };
}
