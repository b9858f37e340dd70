/*
 * Builds the HTML of the form that challenges other cities to a duel, from the model and the
 * current composition. The shell holds two numbered steps, the sides and then the conditions,
 * followed by a foot with the summary and the submit button. All of them read the same city draft,
 * and nothing here changes it: controls carry `data-` attributes naming the draft field or option
 * they stand for. The draft's format decides between two selects and a searchable picker, and its
 * list of participant codes supplies the counts in both cases. One stake summary feeds both the
 * stake field and the foot, so the two can't disagree.
 */
import type { EligibleCity } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { citiesText } from "../../../lib/domain/counts";
import { personHtml } from "../../../lib/screen/look/person";
import { EQUAL_STAKES } from "../commands/review";
import type { ArenaModel } from "../model";
import { currencySign } from "../views/money";
import type { Composition } from "./composition";
import { MOST_CITIES } from "./drafts";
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

/**
 * A fixed stake is summarised with the number of chosen cities and the currency; a percentage
 * depends on neither. At 10 percent a pair reads "10% ЗП каждого руководителя · сумма
 * зафиксируется при старте" plus the note on equal stakes, shared with the review so that both
 * screens say the same. A group goes without that note.
 */
function stakeSummary({ city: draft, cityCurrency }: Composition): string {
  if (draft.stakeMode === "fixed") return fixedStakeSummary(draft, draft.participantCityCodes.length, cityCurrency);
  const share = `${shownStake(draft)}% ЗП каждого руководителя · сумма зафиксируется при старте`;
  return draft.format === "pair" ? `${share} · ${EQUAL_STAKES}` : share;
}

/**
 * Shows the first captain in the list and ignores others. No city chosen and a city without
 * captains are separate cases: the first is an ordinary prompt to choose, the second a warning,
 * which also goes with a blocked submit in footHtml.
 */
function cityCaptainCardHtml(city: EligibleCity | undefined): Html {
  const captain = city?.captains[0];
  if (!city) return html`<span class="note">Сначала выбери город</span>`;
  if (captain) return personHtml({ name: captain.name, photo: captain.avatarUrl, note: captain.title });
  return html`<span class="arena-row-text"><b class="tone-warn">Капитан не определён</b><span class="note">Сервер должен вернуть руководителя города</span></span>`;
}

/**
 * Each select disables the city already taken by the other side, so the same city can't be picked
 * twice. With A as challenger and B as opponent, the first list has A selected and B disabled, and
 * the second the reverse. Cities without a captain stay selectable here; the card beside the
 * select warns about them.
 */
function pairHtml({ city: draft, cities }: Composition): Html {
  function sideHtml(legend: string, field: string, own: string, other: string): Html {
    const options = cities.map(
      ({ code, name }) =>
        html`<option value="${code}" data-key="${code}"${marksHtml({ selected: code === own, disabled: code === other })}>${name}</option>`,
    );
    return groupHtml(
      legend,
      html`<label class="field"><span class="note">Город</span>
          <select class="input" data-city-duel-field="${field}"><option value="">Выбери город</option>${options}</select></label>
        <div class="field duel-captain"><span class="note">Капитан</span>${cityCaptainCardHtml(cities.find(({ code }) => code === own))}</div>`,
    );
  }
  return html`<div class="duel-pair of-cities">
    ${sideHtml("Ваш город", "challengerCity", draft.challengerCity, draft.opponentCity)}
    <b class="duel-pair-versus" aria-hidden="true">VS</b>
    ${sideHtml("Город-соперник", "opponentCity", draft.opponentCity, draft.challengerCity)}
  </div>`;
}

/**
 * Used for groups only. Unlike the selects of a pair, it blocks a city that has no captain, and it
 * makes the captain's name searchable along with the city's. The first captain is used throughout,
 * the same one that the pair's card shows.
 */
function cityDuelParticipantPickerHtml({ city: draft, cities, searches }: Composition): Html {
  const options = cities.map(({ code, name, captains: [captain] }) => ({
    key: code,
    name,
    faceOf: captain?.name,
    note: captain?.name ?? "Руководитель не определён",
    chipNote: captain?.name ?? "Нет руководителя",
    searchText: `${name} ${captain?.name ?? ""}`,
    isBlocked: !captain,
  }));
  return pickerHtml({
    prefix: "city-duel",
    boxMark: "data-city-duel-participant-code",
    options,
    selected: draft.participantCityCodes,
    most: MOST_CITIES,
    search: searches.city,
    texts: {
      title: "Города",
      least: "Минимум 2 города",
      nothingChosen: "Выбери от 2 до 13 городов",
      find: "Найти город или руководителя",
      nobody: "Доступных городов нет",
    },
  });
}

function sidesHtml(model: ArenaModel, composition: Composition): Html {
  const { city: draft } = composition;
  // Read from the participant codes for a pair as well, not from `challengerCity` and
  // `opponentCity`. Whatever changes those two fields has to keep the list in step, or this count
  // and the foot will be wrong.
  const count = draft.participantCityCodes.length;
  const isGroup = draft.format === "group";
  const formats = [
    ["pair", "Город × город", "Классический матч"],
    ["group", "Группа", "2–13 городов"],
  ] as const;
  return html`<section class="duel-step">
    ${stepHeadHtml(1, "Города и руководители", count ? `Выбрано ${count}` : "Выбери минимум два города")}
    ${isGroup ? cityDuelParticipantPickerHtml(composition) : pairHtml(composition)}
    ${foldHtml("format", "Группа и шаблоны", isGroup, [
      duelTemplateStripHtml("city", model),
      optionsHtml("data-city-duel-format", draft.format, formats, "Формат городской зарубы"),
    ])}
    ${commentHtml(draft, { "data-city-duel-field": "wagerComment" })}
  </section>`;
}

/**
 * Two switches shape this step. The stake mode changes the label and target of the single stake
 * input; the window mode decides whether the minutes and the rule on exits appear.
 */
function conditionsHtml(composition: Composition): Html {
  const { city: draft, cityCurrency: currency } = composition;
  // Both modes are reduced to booleans once, so that the label, the field mark and the optional
  // parts below follow the same choice.
  const [isPercent, isTimed] = [draft.stakeMode === "percentage", draft.windowMode === "timed"];
  const metrics = optionsHtml("data-city-duel-metric", draft.metric, [
    ["total_revenue", "Общий сбор", "Чья общая касса больше"],
    ["revenue_per_exit", "Сбор на выход", "Честно для городов разного размера"],
  ]);
  const modes = optionsHtml("data-city-duel-stake-mode", draft.stakeMode, [
    ["fixed", `Фиксировано, ${currencySign(currency)}`, "Одинаковая сумма"],
    ["percentage", "Процент от ЗП", "ЗП за этот рабочий день"],
  ]);
  // Only the fixed mode uses this label. Roubles are named outright; any other currency gets
  // neutral wording, and its sign appears in the mode option instead.
  const amountLabel = currency === "RUB" ? "Ставка в рублях" : "Ставка с каждого руководителя";
  // One input serves both modes, and its mark decides which draft field it edits: `stakePercent`
  // for a percentage, `stakeAmount` for a fixed sum. Label and mark must switch together, or a
  // number typed as a percentage would be taken for money.
  const stake = stakeFieldHtml({
    prefix: "city-duel",
    draft,
    currency,
    label: isPercent ? "Процент от зарплаты руководителя" : amountLabel,
    marks: { "data-city-duel-field": isPercent ? "stakePercent" : "stakeAmount" },
    summary: stakeSummary(composition),
  });
  const periods = optionsHtml("data-city-duel-window", draft.windowMode, [
    ["day", "Весь день", "До закрытия рабочего дня"],
    ["timed", "По времени", "От 15 минут до 12 часов"],
  ]);
  // Shown for a timed window whichever metric is chosen, since it explains what counts as an exit
  // inside that window.
  const exitRule = html`<p class="note">Выход в окне = участник фиксированного состава с ≥1 действительным чеком внутри окна.</p>`;
  const minutes = html`<div class="duel-window">${minutesHtml("Длительность, мин.", draft, { "data-city-duel-field": "durationMinutes" })}</div>`;
  return html`<section class="duel-step">
    ${stepHeadHtml(2, "На каких условиях", "Победитель, ставка и период")}
    ${groupHtml(html`<span>Что определяет победителя</span> <span class="note">обязательно</span>`, [metrics, isTimed && exitRule])}
    ${groupHtml("Ставка с каждого руководителя", [modes, stake], "city-duel-stake-choice")}
    ${groupHtml("Период", [periods, isTimed && minutes])}
  </section>`;
}

/**
 * The check for a missing captain comes before the count, so its message wins even when enough
 * cities are chosen. It looks only at cities in the draft; others without a captain don't block
 * anything.
 */
function footHtml(composition: Composition): Html {
  const { city: draft, cities } = composition;
  const count = draft.participantCityCodes.length;
  const promise = "Ставка резервируется только после подтверждения условий";
  const label = draft.format === "group" ? `Отправить вызов · ${count}` : "Отправить вызов";
  // This is what stops a pair with such a city, as pairHtml lets it be selected. One chosen city
  // with an empty captain list is enough to disable the button.
  if (cities.some(({ code, captains }) => draft.participantCityCodes.includes(code) && !captains.length)) {
    const blocked = { disabled: true, title: "Руководитель одного из городов не определён" };
    return submitHtml("city-duel", "Не у всех городов определён руководитель", promise, label, blocked);
  }
  // Three cities give their counted text followed by the stake summary. With none or one the
  // summary is replaced by the request to choose at least two.
  const terms = `${citiesText(count)} · ${stakeSummary(composition)}`;
  return submitHtml("city-duel", count > 1 ? terms : "Выбери минимум два города", promise, label);
}

/**
 * Entry point of the form. The heading follows the format in the draft, so switching between pair
 * and group changes it along with the controls.
 */
export function cityDuelCreateHtml(model: ArenaModel, composition: Composition): Html {
  return shellHtml(
    "city-duel-create-shell",
    composition.city.format === "group" ? "От 2 до 13 городов" : "Город против города",
    { "data-city-duel-create-form": true },
    html`${sidesHtml(model, composition)}${conditionsHtml(composition)}${footHtml(composition)}`,
  );
}
