// The head of «Лига»: the shown season, what may be done with it, and the form of a new one.
import type { DuelSeason, SeasonAction, SeasonStatus } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { dottedDate } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { viewMoreHtml } from "../../../lib/screen/look/view-bar";
import type { Management } from "../model";

/**
 * A look without a next step gets no button.
 */
interface Look {
  label: string;
  next?: SeasonAction & { label: string };
}

/**
 * Each status offers one step at most, and the steps form a single line: a draft is activated, an
 * active season finished, a finished one archived. An archived season is the end of it.
 */
const STATUSES: Readonly<Record<SeasonStatus, Look>> = {
  draft: { label: "Черновик", next: { action: "activate", label: "Запустить сезон" } },
  active: { label: "Идёт сейчас", next: { action: "finish", label: "Завершить сезон" } },
  finished: { label: "Завершён", next: { action: "archive", label: "В архив" } },
  archived: { label: "В архиве" },
};
/**
 * A status the table does not know still gets a label, and with no next step it offers no action.
 */
const lookOf = ({ status }: DuelSeason): Look => STATUSES[status] ?? { label: "Неизвестно" };

/**
 * The season of the loaded league goes before the chosen id, so the heading names the season whose
 * league is held. The list is searched when there is no such season, and undefined means that
 * there is nothing to show.
 */
export function shownSeason({ league, seasons, seasonId }: Management): DuelSeason | undefined {
  return league?.season ?? seasons.items.find((season) => season.id === seasonId);
}

/**
 * The button carries the action and the id of the season as marks, so a click can be handled
 * without asking again which season is shown. With no next step the result is undefined.
 */
function actionHtml(season: DuelSeason): Html | undefined {
  const { next } = lookOf(season);
  const marks = {
    "data-duel-season-action": next?.action,
    "data-duel-season-id": season.id,
    "data-requires-write": true,
  };
  return next && html`<div class="duel-season-step folds">${buttonHtml({ label: next.label, marks })}</div>`;
}

export function seasonHeadHtml(management: Management, canManage: boolean): Html {
  const season = shownSeason(management);
  // The selected option follows management.seasonId and not the season in the heading. With no id
  // chosen no option here is selected, and the select stays on its first entry, the current
  // season, whose value is empty.
  const options = management.seasons.items.map(
    (each) =>
      html`<option${marksHtml({ "data-key": each.id, value: each.id, selected: each.id === management.seasonId })}>${each.title} · ${lookOf(each).label}</option>`,
  );
  // The button for the next step needs both the right to manage and a season. Without a season the
  // heading and the paragraph invite to create the first one.
  return html`<header class="duel-section-head">
    <div>
      <span class="note folds">TARKEL LEAGUE</span><h2 class="title">${season ? typed(season.title) : "Лига ждёт первый сезон"}</h2>
      <p>${
        season
          ? `${dottedDate(season.startsOn)} — ${dottedDate(season.endsOn)} · ${lookOf(season).label}`
          : "Создай сезон, чтобы рейтинг считал пары и групповые зарубы по одной ELO-модели."
      }</p>
    </div>${viewMoreHtml()}
    <label class="field folds"><span class="field-label">Сезон</span>
      <select class="input" data-duel-season-select><option value="">Текущий сезон</option>${options}</select>
    </label>
    ${canManage && season && actionHtml(season)}
  </header>`;
}

/**
 * The fields sit in a marked div and not in a form element, so they are found by that mark and
 * their names. The block starts folded, as details does without its open attribute.
 */
export function newSeasonHtml(): Html {
  return html`<details class="panel duel-season-create folds">
    <summary>${icon("calendar-plus")}<b>Новый сезон</b>${icon("chevron-down", "fold-mark push")}</summary>
    <div class="form-row" data-duel-season-form>
      <label class="field"><span class="field-label">Название</span><input class="input" name="title" maxlength="80" placeholder="Осенний кубок" autocomplete="off"></label>
      <label class="field"><span class="field-label">С</span><input class="input" name="startsOn" type="date"></label>
      <label class="field"><span class="field-label">По</span><input class="input" name="endsOn" type="date"></label>
      ${buttonHtml({ label: "Создать", kind: "main", marks: { "data-duel-season-create": true, "data-requires-write": true } })}
    </div>
  </details>`;
}
