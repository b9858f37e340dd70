// What is said about the plan as a whole: the regional manager's approval and the comment.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { editable } from "../state";
import { editorApproval } from "../status";
import {
  invalidMark,
  type LoadedEditor,
  labelledHtml,
  saveLabelHtml,
  spokenWhile,
  textAreaHtml,
  theirsNoteHtml,
} from "./parts";

/**
 * Serves as the tooltip only while the approval has no attribution of its own.
 */
const APPROVAL_HINT =
  "Одобряет регионал своего города, регдир или главный администратор. Изменение суммы или состава снимает одобрение.";

export function renderApproval(state: LoadedEditor): Html {
  const approval = editorApproval(state);
  // editorApproval may give nothing; the box is then disabled, because a missing enabled flag
  // counts as not enabled.
  const box = { checked: approval?.approved, disabled: !approval?.enabled };
  return html`<div class="dp-approval" data-dp-approval data-approved="${String(approval?.approved)}" title="${approval?.attribution || APPROVAL_HINT}">
    <label class="choice"><input class="check" type="checkbox" name="regionalApproval" aria-describedby="dayPlanApprovalStatus"${marksHtml(box)}>Одобрено регионалом</label>
    <span class="note" id="dayPlanApprovalStatus" role="status" aria-live="${spokenWhile(state)}">${approval?.label}</span>
  </div>`;
}

export function renderPlanComment(state: LoadedEditor): Html {
  // The draft comes first, then the saved note. With ?? a comment that was cleared but not yet
  // saved stays empty; || would bring the saved text back into the field.
  const text = state.drafts.get("summary")?.values.summaryNote ?? state.plan.header.summaryNote ?? "";
  // The key "summary" has to be the same for the draft, the invalid mark, the other author's text
  // and the save label, or they would describe different drafts. When the plan is not editable the
  // field is disabled but still shows its text.
  const field = textAreaHtml("summaryNote", text, {
    rows: 2,
    maxlength: 2000,
    placeholder: "Например: после 17:00 перейти под крышу",
    "aria-label": "Комментарий к плану города",
    disabled: !editable(state),
    ...invalidMark(state, "summary", "summaryNote"),
  });
  return html`<form class="dp-summary" data-dp-summary-form>
    ${labelledHtml(html`Комментарий к плану города <small class="muted">необязательно</small>`, field)}${theirsNoteHtml(state, "summary", "summaryNote")}
    <div class="dp-summary-foot"><p class="note">Виден в Рабочем дне, Дир и Рег. Сохраняется автоматически.</p>${saveLabelHtml(state, "summary")}</div>
  </form>`;
}
