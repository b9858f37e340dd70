/*
 * Draws the photographers' duel form from a composition: who takes part, on what conditions, and a
 * closing line with the submit button. Choices come from the draft, while names, takings and
 * cities come from the candidates, so the two can differ until the candidates are read. Nothing is
 * stored here. The data marks on the fields tie them to the composer's controls, whose edits
 * change the draft that the next drawing starts from. The wording about money depends on one
 * shared test of whether the final salary counts, so the summary and the promise agree.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { dottedDate } from "../../../lib/domain/dates";
import { byName } from "../../../lib/domain/people";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { pluralize } from "../../../lib/text";
import type { ArenaModel } from "../model";
import { currencySign, duelMoney } from "../views/money";
import type { Candidate, Composition } from "./composition";
import { MOST_PHOTOGRAPHERS, type PhotographerDuelDraft } from "./drafts";
import {
  commentHtml,
  duelTemplateStripHtml,
  fixedStakeSummary,
  foldHtml,
  groupHtml,
  minutesHtml,
  optionsHtml,
  pickerHtml,
  shellHtml,
  shownStake,
  stakeFieldHtml,
  stepHeadHtml,
  submitHtml,
} from "./pieces";

/** Only a pair of one city stakes a share of the salary as it stands at the end. */
function stakesFinalSalary({ stakeMode, format, crossCity }: PhotographerDuelDraft): boolean {
  return stakeMode === "percentage" && format === "pair" && !crossCity;
}

function duelStakeSummary({ photo, chosen, photoCurrency }: Composition): string {
  // A fixed stake is summed up from the number of people found among the candidates, not from the
  // ids in the draft.
  if (photo.stakeMode === "fixed") return fixedStakeSummary(photo, chosen.length, photoCurrency);
  // With 10 percent, a pair of one city reads that the sum is worked out from the salary at the
  // end; a group, or a pair across cities, reads that it is fixed at the start.
  const moment = stakesFinalSalary(photo)
    ? "сумма рассчитывается от ЗП к завершению матча"
    : "сумма зафиксируется при старте";
  return `${shownStake(photo)}% личной ЗП каждого · ${moment}`;
}

const placeOf = ({ cityTitle, businessDate }: Candidate) => `${cityTitle} · ${dottedDate(businessDate)}`;
/**
 * Takings below zero are shown as zero. The candidate itself keeps the real number.
 */
const takingsOf = ({ revenue, currencyCode }: Candidate) => duelMoney(Math.max(0, revenue), currencyCode);

/**
 * An error is shown ahead of data that may still be there from an earlier read, and the loading
 * text appears when there is neither. The status line is drawn only while the cross-city switch is
 * on.
 */
function crossCityHtml({ candidates: read }: ArenaModel, { photo, candidates }: Composition): Html {
  const ready = html`<span>Доступно ${candidates.length}.</span> <span>Дневной матч завершится после закрытия всех участвующих дней.</span>`;
  const failed = html`<span>${read.error}</span> ${buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-duels-retry": true } })}`;
  const loading = "Загружаем свободных фотографов…";
  return html`<div data-key="cross-city">
    <label class="choice"><input class="switch" type="checkbox" data-duel-cross-city${marksHtml({ checked: photo.crossCity })}>
      <span class="arena-row-text"><b>Фотографы из разных городов</b><span class="note">Текущие рабочие дни городов · одинаковая валюта</span></span>
    </label>
    ${photo.crossCity && html`<p class="note" role="status">${read.error ? failed : read.data ? ready : loading}</p>`}
  </div>`;
}

function pairHtml({ photo, candidates }: Composition): Html {
  function selectHtml(
    number: string,
    title: string,
    label: string,
    mark: string,
    [own, other]: [string, string],
  ): Html {
    // Sorted by name for finding somebody in the list; the order of the candidates themselves does
    // not matter here.
    const options = byName(candidates, ({ employee }) => employee).map((candidate) => {
      const { employee_id: id, employee } = candidate;
      // Across cities the city and its business date tell people apart. Within one city these
      // would be the same on each row, so the takings are shown instead.
      const detail = photo.crossCity ? placeOf(candidate) : takingsOf(candidate);
      // Whoever holds the other place is disabled here, so the select does not offer the same
      // person twice.
      return html`<option value="${id}" data-key="${id}"${marksHtml({ selected: id === own, disabled: id === other })} data-i18n-skip>${employee} · ${detail}</option>`;
    });
    // The empty option lets a place be cleared. The draft then keeps the other person where they
    // were instead of moving them up.
    return html`<label class="field"><span class="field-label"><b>${number}</b> <span>${title}</span></span>
      <select class="input" aria-label="${label}" ${mark}><option value="">Выбери фотографа</option>${options}</select>
      <span class="note">${photo.crossCity ? "Текущий рабочий день города" : "Из сегодняшнего состава"}</span>
    </label>`;
  }
  // Both selects share one builder and get the pair in opposite order, own place first. Swapping
  // the two would mark the wrong person as selected and disable the right one.
  return html`<div class="duel-pair">
    ${selectHtml("01", "Первый участник", "Первый фотограф", "data-duel-first", [photo.first, photo.second])}
    <b class="duel-pair-versus" aria-hidden="true">VS</b>
    ${selectHtml("02", "Второй участник", "Второй фотограф", "data-duel-second", [photo.second, photo.first])}
  </div>`;
}

function duelParticipantPickerHtml({ photo, candidates, searches }: Composition): Html {
  const options = candidates.map((candidate) => {
    const name = candidate.employee || "Фотограф";
    const note = photo.crossCity ? placeOf(candidate) : `${takingsOf(candidate)} сегодня`;
    // Holds the unformatted revenue, so a search for plain digits can match. The city is added
    // when the list spans several, since it would not narrow a list of one.
    const searchText = [name, photo.crossCity ? candidate.cityTitle : "", candidate.revenue].join(" ");
    return { key: candidate.employee_id, name, note, searchText };
  });
  // What is selected comes from the draft's ids, not from the people found, so the ticks rest on
  // the same list that a tick or a removal edits.
  return pickerHtml({
    prefix: "duel",
    boxMark: "data-duel-participant-id",
    options,
    selected: photo.participantEmployeeIds,
    most: MOST_PHOTOGRAPHERS,
    search: searches.photo,
    texts: {
      title: "Участники",
      least: "Минимум 2 фотографа",
      nothingChosen: "Выбери от 2 до 5 участников",
      find: "Найти фотографа",
      nobody: "Свободных фотографов нет",
    },
  });
}

function favouriteOpponent({ insights }: ArenaModel, { photo, candidates }: Composition) {
  // Looked up for the first participant alone. With that place empty, or with no row for that
  // person in the leaderboard, there is no suggestion.
  const rival = insights.data?.photo.leaderboard.find(({ employeeId }) => employeeId === photo.first)?.favoriteOpponent;
  // A rival who is not among the candidates is left out, because the composition would drop that
  // id right after it was chosen.
  return rival && candidates.some(({ employee_id }) => employee_id === rival.employeeId) ? rival : undefined;
}

function peopleHtml(model: ArenaModel, composition: Composition): Html {
  const { photo, chosen, mayCrossCities } = composition;
  const isGroup = photo.format === "group";
  const invitation = photo.crossCity ? "Фотографы разных городов" : "Два фотографа · один город";
  const formats = [
    ["pair", "1 × 1", "Быстрый матч"],
    ["group", "Группа", "2–5 фотографов"],
  ] as const;
  // The count is of people found among the candidates, so the invitation also shows while the
  // draft has ids whose candidates are not yet read. The cross-city switch is drawn only for those
  // who may use it.
  return html`<section class="duel-step">
    ${stepHeadHtml(1, "Кто участвует", chosen.length ? `Выбрано ${chosen.length}` : invitation)}
    ${mayCrossCities && crossCityHtml(model, composition)}
    ${isGroup ? duelParticipantPickerHtml(composition) : pairHtml(composition)}
    ${foldHtml("format", "Группа и шаблоны", isGroup, [
      duelTemplateStripHtml("photo", model, favouriteOpponent(model, composition)),
      optionsHtml("data-duel-format", photo.format, formats, "Формат зарубы"),
    ])}
    ${commentHtml(photo, { "data-duel-wager-comment": true })}
  </section>`;
}

/** Cities keep different clocks, so a duel across them has only a length. */
function windowFieldsHtml(draft: PhotographerDuelDraft): Html {
  if (draft.crossCity) {
    // The mark is the same as on the local minutes field, so both feed the same length in the
    // draft and one handler serves them.
    const marks = { "data-duel-duration": true, "aria-label": "Длительность межгородской зарубы в минутах" };
    return html`<div class="duel-window">${minutesHtml("Минуты · старт сейчас", draft, marks)}</div>`;
  }
  // Start and end are kept in the draft exactly as the time inputs give them. An empty start means
  // now, as its label says.
  return html`<div class="duel-window">
    <label class="field" data-key="start"><span class="field-label">Старт</span>
      <input class="input" type="time" aria-label="Время начала, пусто означает сейчас" value="${draft.startLocal}" data-duel-start></label>
    ${minutesHtml("Минуты", draft, { "data-duel-duration": true })}
    <label class="field" data-key="end"><span class="field-label">Или до</span><input class="input" type="time" value="${draft.endLocal}" data-duel-end></label>
  </div>`;
}

function conditionsHtml(composition: Composition): Html {
  const { photo: draft, photoCurrency: currency } = composition;
  const isPercent = draft.stakeMode === "percentage";
  // The kind mark carries the stake mode next to the field. The summary is worked out here because
  // it needs the chosen people and the currency, which the draft lacks.
  const stake = stakeFieldHtml({
    prefix: "duel",
    draft,
    currency,
    label: isPercent ? "Процент от личной зарплаты каждого фотографа" : "Ставка с каждого фотографа",
    marks: { "data-duel-stake": true, "data-duel-stake-kind": draft.stakeMode },
    summary: duelStakeSummary(composition),
  });
  const modes = [
    ["fixed", `${currencySign(currency)} Деньги`],
    ["percentage", "% от ЗП"],
  ] as const;
  const periods = [
    ["day", "Весь день"],
    ["timed", "По времени"],
  ] as const;
  // The time fields appear for a timed duel only. Switching to the whole day hides them without
  // clearing, so the typed times return with the timed mode.
  return html`<section class="duel-step">
    ${stepHeadHtml(2, "На каких условиях", "Одна ставка для всех участников")}
    ${groupHtml("Тип ставки", optionsHtml("data-duel-stake-mode", draft.stakeMode, modes))}
    ${groupHtml(isPercent ? "От личной ЗП каждого" : "С каждого", stake, "duel-create-stake")}
    ${groupHtml("Период матча", [optionsHtml("data-duel-window-mode", draft.duelMode, periods), draft.duelMode === "timed" && windowFieldsHtml(draft)])}
  </section>`;
}

function promiseOf(draft: PhotographerDuelDraft): string {
  // Tested first because it is the narrowest case. A percentage in a group goes on to the second
  // text, and a percentage between two people of different cities to the last.
  if (stakesFinalSalary(draft))
    return "Процент не меняется. Денежная сумма может вырасти вместе с зарплатой до завершения матча.";
  if (draft.format === "group") return "Ставки резервируются при старте после подтверждения.";
  return "Запуск руководителем сразу резервирует ставки обоих участников из личной зарплаты.";
}

export function photoComposerHtml(model: ArenaModel, composition: Composition): Html {
  const { photo } = composition;
  // Counts the people found among the candidates, so an id that is not in the list does not raise
  // the number on the button.
  const count = composition.chosen.length;
  const isGroup = photo.format === "group";
  // The stake is summed up from two people on. With one the text speaks of the check on sending,
  // with none of the check before the start.
  const review =
    count > 1
      ? `${count} ${pluralize(count, "участник", "участника", "участников")} · ${duelStakeSummary(composition)}`
      : count === 1
        ? "Выбери участников — проверим условия при отправке"
        : "Выбери участников — проверим условия перед стартом";
  return shellHtml(
    "duel-create-shell",
    isGroup ? "От 2 до 5 фотографов" : "Фотограф против фотографа",
    { "data-duel-center": true },
    html`${peopleHtml(model, composition)}${conditionsHtml(composition)}
      ${submitHtml("duel", review, promiseOf(photo), isGroup ? `Проверить вызов · ${count}` : "Проверить и запустить")}`,
  );
}
