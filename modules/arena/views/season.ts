// The head of «Лига»: the shown season, what may be done with it, and the form of a new one.
import type { DuelSeason, SeasonAction, SeasonStatus } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { dottedDate } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { Management } from "../model";

const STATUSES: Readonly<Record<SeasonStatus, { label: string; next?: SeasonAction & { label: string } }>> = {
  draft: { label: "Черновик", next: { action: "activate", label: "Запустить сезон" } },
  active: { label: "Идёт сейчас", next: { action: "finish", label: "Завершить сезон" } },
  finished: { label: "Завершён", next: { action: "archive", label: "В архив" } },
  archived: { label: "В архиве" },
};

export function shownSeason({ league, seasons, seasonId }: Management): DuelSeason | undefined {
  return league?.season ?? seasons.items.find((season) => season.id === seasonId);
}

function actionHtml({ id, status }: DuelSeason): Html | undefined {
  const { next } = STATUSES[status];
  return (
    next &&
    buttonHtml({ label: next.label, marks: { "data-duel-season-action": next.action, "data-duel-season-id": id } })
  );
}

export function seasonHeadHtml(management: Management, canManage: boolean): Html {
  const season = shownSeason(management);
  const options = management.seasons.items.map(
    ({ id, title, status }) =>
      html`<option${marksHtml({ "data-key": id, value: id, selected: id === management.seasonId })}>${title} · ${STATUSES[status].label}</option>`,
  );
  return html`<header class="duel-section-head">
    <div>
      <span class="note">TARKEL LEAGUE</span><h2 class="title">${season ? typed(season.title) : "Лига ждёт первый сезон"}</h2>
      <p>${
        season
          ? `${dottedDate(season.startsOn)} — ${dottedDate(season.endsOn)} · ${STATUSES[season.status].label}`
          : "Создай сезон, чтобы рейтинг считал пары и групповые зарубы по одной ELO-модели."
      }</p>
    </div>
    <label class="field"><span class="field-label">Сезон</span>
      <select class="input" data-duel-season-select><option value="">Текущий сезон</option>${options}</select>
    </label>
    ${canManage && season && actionHtml(season)}
  </header>`;
}

export function newSeasonHtml(): Html {
  return html`<details class="panel duel-season-create">
    <summary>${icon("calendar-plus")}<b>Новый сезон</b>${icon("chevron-down", "fold-mark push")}</summary>
    <div class="form-row" data-duel-season-form>
      <label class="field"><span class="field-label">Название</span><input class="input" name="title" maxlength="80" placeholder="Осенний кубок" autocomplete="off"></label>
      <label class="field"><span class="field-label">С</span><input class="input" name="startsOn" type="date"></label>
      <label class="field"><span class="field-label">По</span><input class="input" name="endsOn" type="date"></label>
      ${buttonHtml({ label: "Создать", kind: "main", marks: { "data-duel-season-create": true } })}
    </div>
  </details>`;
}
