// The buttons of a card. The server's flags alone decide which there are.
import type { CityDuel, DuelAction, PhotographerDuel } from "../../../contracts/arena";
import { type HtmlValue, html } from "../../../lib/dom/html";
import type { Marks } from "../../../lib/dom/marks";
import { type Button, buttonHtml } from "../../../lib/screen/look/controls";
import { cityRanking, photographerRanking } from "./scores";

type Action = DuelAction["action"];

/**
 * Shared by both halves for a pending duel, so the visible word is the same whether the action
 * sent is "approve" or "confirm".
 */
const CONFIRM: Button = { label: "Подтвердить", icon: "check" };

/** On a final it takes money back. */
const cancelButton = ({ status }: Pick<PhotographerDuel, "status">): Button => ({
  label: status === "settled" ? "Отменить финал" : "Отменить",
  kind: "quiet",
});

/** The key keeps a button that is being pressed from turning into another one. */
function actionHtml(action: string, button: Button, marks: Marks): HtmlValue {
  // A tie shows several "tiebreak" buttons at once, so the action alone would not tell their keys
  // apart; the label is joined to it. The caller's marks are spread last and win over the two set
  // here.
  return buttonHtml({
    ...button,
    isSmall: true,
    marks: { "data-key": `${action} ${button.label}`, "data-requires-write": true, ...marks },
  });
}

export function photographerControlsHtml(duel: PhotographerDuel): HtmlValue {
  const { isGroup, status } = duel;
  // Binds the duel's id to each of its buttons. Marks given by the caller, such as the winner's
  // id, are added to these.
  const control = (action: Action, button: Button, marks?: Marks) =>
    actionHtml(action, button, { "data-duel-action": action, "data-duel-id": duel.id, ...marks });
  // False when the server does not allow a cancellation; the lists below take that false in the
  // place of a button.
  const cancel = duel.canCancel && control("cancel", cancelButton(duel));
  // Comes before the status is looked at, so a read-only duel has no buttons even where canCancel
  // or canFinish is set.
  if (duel.readOnlyNetwork) return false;
  if (status === "pending") return [cancel, duel.canApprove && control(isGroup ? "confirm" : "approve", CONFIRM)];
  // Outside pending and active only a settled duel keeps its cancel button; with another status
  // canCancel counts for nothing.
  if (status !== "active") return status === "settled" && cancel;
  if (!duel.tieNeedsDecision) {
    const finish = { label: isGroup ? "Завершить" : "Завершить зарубу", icon: "flag" };
    return [cancel, duel.canFinish && control("finish", finish)];
  }
  // While a tie waits for a decision there is no finish button, even if canFinish is true: a
  // viewer who may not decide is left with the cancellation at most.
  if (!duel.canTiebreak) return cancel;
  // In a group only those who share the lead can be picked; in a pair both sides are offered.
  const tied = isGroup ? photographerRanking(duel).leaders : duel.participants;
  return [
    html`<span class="duel-tie">${isGroup ? "Ничья лидеров · выбери победителя:" : "Сбор равный — выбери победителя:"}</span>`,
    tied.map(({ name, employeeId }) =>
      control("tiebreak", { label: name || "Фотограф", icon: "crown" }, { "data-winner-id": employeeId }),
    ),
    cancel,
  ];
}

export function cityControlsHtml(duel: CityDuel): HtmlValue {
  const control = (action: Action, button: Button, marks?: Marks) =>
    actionHtml(action, button, { "data-city-duel-action": action, "data-city-duel-id": duel.id, ...marks });
  const cancel = duel.canCancel && control("cancel", cancelButton(duel));
  // Looked at before the status. If the viewer may not break the tie, the status lines below
  // decide on the buttons, unlike in the photographers' version.
  if (duel.awaitingTiebreak && duel.canTiebreak) {
    const tied = duel.isGroup ? cityRanking(duel).leaders : duel.participants;
    return [
      html`<span class="duel-tie">${duel.isGroup ? "Ничья лидеров · выбери победителя" : "Ничья · выбери победителя"}</span>`,
      tied.map(({ cityName, city }) =>
        control("tiebreak", { label: cityName, icon: "crown" }, { "data-city-duel-winner": city }),
      ),
      cancel,
    ];
  }
  if (duel.status === "pending") return [cancel, duel.canConfirm && control("confirm", CONFIRM)];
  if (duel.status !== "active") return duel.status === "settled" && cancel;
  // Written as "1" or "0" on the button itself, so the mark is there in both cases.
  const reason = { "data-city-duel-finish-reason": duel.finishRequiresReason ? "1" : "0" };
  return [cancel, duel.canFinish && control("finish", { label: "Завершить", icon: "flag" }, reason)];
}
