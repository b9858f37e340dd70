// One line of the check list: what the books say, the two answers, and the editor of a difference.
import type { Html } from "../../../contracts/html";
import type { InventoryItem, InventoryRevisionLine } from "../../../contracts/inventory";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { boardRowHtml } from "../../../lib/screen/look/board";
import { buttonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import type { Tone } from "../../../lib/screen/look/tone";
import { theirsHtml } from "../../../lib/screen/theirs";
import { artworkHtml, hasModelPicture } from "../artwork";
import { COMMENT_LENGTH, type Draft } from "./drafts";
import { namesOf } from "./serial";

/**
 * Everything that one drawing of a line depends on. lineHtml hands it whole to its helpers, so
 * status, buttons and editor are judged from the same values. Several flags can hold at once, and
 * each helper settles for itself which of them wins.
 */
export interface LineFacts {
  line: InventoryRevisionLine;
  /** The live row, for nothing but its model's photo. */
  item?: InventoryItem;
  /**
   * Removes the verdict buttons and keeps the editor shut even when a draft exists. The photo
   * button stays.
   */
  isReadOnly: boolean;
  /** It has left the list, and stays in sight while somebody is at work there. */
  isGone?: boolean;
  /**
   * While it is there, neither verdict button is pressed, and the saved comment and the name of
   * who checked are hidden.
   */
  draft?: Draft;
  isSaving: boolean;
  /** A mark waits for the server. */
  isProposed: boolean;
  /** Why the last mark was not saved. */
  problem: string;
  /** A colleague has marked the line while one's own mark was being typed or sent. */
  isOvertaken: boolean;
}

/**
 * A diff is absent because its text needs the counted quantity, and an empty verdict because
 * nothing is saved yet. statusOf answers for both.
 */
const SAVED: Readonly<Record<string, readonly [text: string, tone: Tone]>> = {
  ok: ["На месте · сохранено", "good"],
  missing: ["Не найдено · сохранено", "bad"],
};

/**
 * The first match wins, so what is unsettled comes before what is saved. A line saved as ok whose
 * next mark was refused has a problem and reads «Не сохранено», not «На месте».
 */
function statusOf({ line, draft, isSaving, isProposed, problem }: LineFacts): readonly [text: string, tone: Tone] {
  if (isProposed) return ["Предложение сохранено · ожидает сервера", "info"];
  if (isSaving) return ["Сохраняем отметку…", "info"];
  if (problem) return ["Не сохранено · повтори отметку", "bad"];
  if (draft) return ["Черновик · сохрани или отмени", "warn"];
  if (line.verdict === "diff") return [`Факт ${line.qty_actual} шт. · сохранено`, "warn"];
  return SAVED[line.verdict] ?? ["Ещё не проверено", "muted"];
}

function pictureHtml({ line, item }: LineFacts, name: string): HtmlValue {
  const pictured = { category: line.category, name, modelPhoto: item?.modelPhoto };
  // Artwork may be lacking for an item; the package icon then fills its place.
  const art = artworkHtml(pictured) ?? html`<div class="inv-art is-missing">${icon("package")}</div>`;
  // Only a real photo or a known model picture becomes a button. Plain artwork is returned bare,
  // since there is nothing to enlarge.
  if (!pictured.modelPhoto && !hasModelPicture(pictured)) return art;
  const label = `Увеличить фото модели ${name}`;
  return html`<button class="inv-line-picture" type="button" title="Фото модели" aria-label="${label}" data-inva-model-view>${art}</button>`;
}

function controlsHtml({ line, isReadOnly, draft, isSaving, isProposed, problem }: LineFacts): Html {
  // Unlike in lineHtml, isProposed does not count here: a mark that waits for the server can show
  // its button pressed, though both are disabled.
  const isSaved = !draft && !isSaving && !problem;
  // "missing" has no button of its own in the row, as it is chosen inside the editor that "diff"
  // opens. So a line saved as missing presses the "diff" button.
  const verdict = (value: string, label: string, name: string) =>
    buttonHtml({
      label,
      icon: name,
      isSmall: true,
      marks: {
        "data-inva-verdict": value,
        "aria-pressed": String(isSaved && (line.verdict === value || (value === "diff" && line.verdict === "missing"))),
        disabled: isSaving || isProposed,
      },
    });
  const photos = "Фото состояния и доказательства позиции";
  // The comparison comes first so that a count of 0 gives false and not a 0 beside the camera.
  return html`${!isReadOnly && [verdict("ok", "На месте", "check"), verdict("diff", "Есть вопрос", "circle-help")]}
    <button class="btn btn-quiet btn-sm" type="button" aria-label="${photos}" title="${photos}" data-inva-photo="${line.id}">${icon("camera")}${line.photo_count > 0 && line.photo_count}</button>`;
}

/** The colleague's mark, which an editor or a refusal would hide. */
function markBesideHtml({ id, verdict, qty_actual: actual, checked_by: by, comment }: InventoryRevisionLine): Html {
  // Built anew for each call because the diff text carries the quantity: with 2 counted and a
  // comment, the mark reads «Факт 2 шт.» followed by that comment. An empty comment is filtered
  // out.
  const counted = { ok: "На месте", missing: "Не найдено", diff: `Факт ${actual} шт.`, "": "Ещё не проверено" }[
    verdict
  ];
  const mark = dotted([counted, comment && typed(comment)].filter(Boolean));
  return html`<p class="field-theirs" role="status" data-key="theirs">${theirsHtml(mark, { by }, { "data-inva-take": id })}</p>`;
}

/**
 * The values come from the draft and not from the line, so a redraw puts back what was typed, even
 * after a colleague's mark has changed the line.
 */
function editorHtml(facts: LineFacts, { mode, qty, comment }: Draft): Html {
  const { line, isSaving, isOvertaken } = facts;
  const off = { disabled: isSaving };
  // The segments carry the same data-inva-verdict mark as the row's buttons, so switching the mode
  // is the same action as pressing a verdict. In "missing" mode there is no quantity to type: the
  // count is stated as 0.
  return html`<div class="inv-diff" data-inva-editor="${mode}">
    ${isOvertaken && markBesideHtml(line)}
    ${segmentsHtml({
      label: "Что не так",
      mark: "data-inva-verdict",
      chosen: mode,
      choices: [
        { value: "diff", label: "Количество" },
        { value: "missing", label: "Не найдено" },
      ],
    })}
    <div class="inv-diff-fields">
      ${
        mode === "missing"
          ? html`<p class="note" data-key="none">Факт: 0 · нет на месте</p>`
          : html`<label class="field" data-key="qty"><span class="field-label">Фактическое количество</span>
              <input class="input" type="number" min="0" step="1" inputmode="numeric" value="${qty}" data-inva-qty="${line.id}"></label>`
      }
      <label class="field" data-key="comment"><span class="field-label">Причина</span>
        <input class="input" maxlength="${COMMENT_LENGTH}" autocomplete="off" placeholder="Что произошло с позицией" value="${comment}" data-inva-comment="${line.id}"></label>
    </div>
    <p class="note">При недостаче нужна причина или прикреплённое фото состояния.</p>
    <div class="actions">
      ${buttonHtml({ label: "Отменить", marks: { "data-inva-diff-cancel": line.id, ...off } })}
      ${buttonHtml({ label: "Сохранить", kind: "main", marks: { "data-inva-diff-save": line.id, "data-requires-write": true, ...off } })}
    </div>
  </div>`;
}

/**
 * Draws the row from the facts alone and keeps nothing between calls. A colleague's mark is shown
 * once: inside the editor while there is a draft, otherwise in the note, where it takes the place
 * of the line's comment.
 */
export function lineHtml(facts: LineFacts): Html {
  const { line, draft, isReadOnly, isGone, isSaving, isProposed, problem, isOvertaken } = facts;
  const { name, serial } = namesOf(line);
  const [status, tone] = statusOf(facts);
  // Stricter than in controlsHtml: a proposed mark is not saved either, so nobody is named as
  // having checked it.
  const isSaved = !draft && !isSaving && !isProposed && !problem;
  // data-standing is "none" for a draft or a refused mark, even over a saved verdict. A proposal
  // gives its verdict, or "proposed" when the line carries none.
  return boardRowHtml({
    key: String(line.id),
    lead: pictureHtml(facts, name),
    title: typed(name),
    note: html`<span class="inv-line-serial">${serial ? html`S/N <span data-i18n-skip>${serial}</span>` : "Серийный номер не указан"}</span>
      <span class="inv-line-status tone-${tone}" role="status">${dotted([status, isSaved && line.checked_by && typed(line.checked_by)].filter(Boolean))}</span>
      ${problem && html`<span class="inv-line-problem tone-bad" role="alert">${problem}</span>`}
      ${isOvertaken && !draft ? markBesideHtml(line) : line.comment && !draft && html`<span class="inv-line-comment" data-i18n-skip>${line.comment}</span>`}`,
    cells: [
      html`<span class="inv-expected"><b>${line.qty_expected} <span>шт</span></b><small class="note">по учёту</small></span>`,
      html`<div class="inv-line-controls">${controlsHtml(facts)}</div>`,
    ],
    details: draft && !isReadOnly ? editorHtml(facts, draft) : false,
    isLocal: isProposed,
    isGone,
    marks: {
      "data-inva-line": line.id,
      "data-standing": isSaved || isProposed ? line.verdict || (isProposed ? "proposed" : "none") : "none",
    },
  });
}
