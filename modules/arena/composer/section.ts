/*
 * Draws the creation section: a head with the switch between photographers and cities, and below
 * it either the composer of the chosen kind or the reason why there is none. The head is drawn in
 * every case, so the other kind can still be chosen when one is unavailable. A read without data
 * is first shown as loading or failed; after that the unavailability message decides, and an empty
 * one lets the composer through. That message also covers missing data itself, so it can be asked
 * for separately. All of it is computed from the model and composition passed in, and nothing is
 * kept between calls.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { OBSERVER_REFUSAL } from "../../../lib/screen/arena-sender";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { ArenaModel } from "../model";
import { duelSectionErrorHtml, duelSectionLoadingHtml } from "../views/states";
import { cityDuelCreateHtml } from "./city-form";
import type { Composition } from "./composition";
import { photoComposerHtml } from "./photo-form";
import "./composer.css";

/**
 * Shared because formHtml recognises this reason by comparing the message with it.
 */
const DAY_CLOSED = "Рабочий день закрыт — новую зарубу создать нельзя";

/** Why there is no form of the chosen kind; empty when there is one. */
export function duelCreatorUnavailableMessage(
  model: ArenaModel,
  { cities, candidates, mayCrossCities }: Composition,
): string {
  const { choices, workspace, cityDuels } = model;
  // Until the workspace has been read this is false, so the cities form is not held back by a day
  // whose status is still unknown.
  const isClosed = workspace.data?.day.status === "closed";
  if (model.isObserver) return OBSERVER_REFUSAL;
  if (choices.kind === "cities") {
    if (!cityDuels.data)
      return cityDuels.error ? `Не удалось загрузить города: ${cityDuels.error}` : "Города ещё загружаются";
    if (isClosed) return DAY_CLOSED;
    // Only cities with a captain count: one led city and three without still give the refusal, two
    // led ones lift it.
    const led = cities.filter(({ captains }) => captains.length);
    return led.length > 1 ? "" : "Для новой зарубы нужны два доступных города с руководителями";
  }
  if (!workspace.data)
    return workspace.error ? `Не удалось загрузить арену: ${workspace.error}` : "Арена ещё загружается";
  // Must stand before the closed-day check: whoever may cross cities gets the form even when this
  // city's day is closed or has too few free photographers.
  if (mayCrossCities) return "";
  if (isClosed) return DAY_CLOSED;
  // With duels in the day the form stays, so that a refused one does not take its terms away.
  return candidates.length > 1 || workspace.data.duels.length
    ? ""
    : "Для новой зарубы нужны два свободных фотографа с карточками";
}

function formHtml(model: ArenaModel, composition: Composition): Html {
  const ofCities = model.choices.kind === "cities";
  const { data, error } = ofCities ? model.cityDuels : model.workspace;
  // Only missing data replaces the form. When a later read fails, the earlier data stays and so
  // does the form.
  if (!data && ofCities) {
    if (error) return duelSectionErrorHtml("Города не загрузились", error, "data-city-duel-retry");
    return duelSectionLoadingHtml("Готовлю города", "Проверяю руководителей и доступные команды");
  }
  if (!data) {
    if (error) return duelSectionErrorHtml("Фотографы не загрузились", error);
    return duelSectionLoadingHtml("Готовлю фотографов", "Проверяю сегодняшние выходы и свободных участников");
  }
  const title = duelCreatorUnavailableMessage(model, composition);
  if (!title) return ofCities ? cityDuelCreateHtml(model, composition) : photoComposerHtml(model, composition);
  // With data present, no closed day and no observer, too few photographers is the one reason
  // left, so the advice to add people appears only there.
  const lacksPeople = !ofCities && title !== DAY_CLOSED && !model.isObserver;
  const text = lacksPeople && "Добавь в день минимум двух фотографов с привязанными карточками.";
  return html`<div class="panel" data-key="unavailable">${emptyHtml({ icon: "swords", title, text })}</div>`;
}

export function duelCreateSectionHtml(model: ArenaModel, composition: Composition): Html {
  const choices = [
    { value: "photographers", label: "Фотографы", icon: "camera" },
    { value: "cities", label: "Города", icon: "building-2" },
  ];
  return html`<header class="duel-create-head">
      <div class="arena-row-text">
        <span class="caption">ДЕНЕЖНЫЙ МАТЧ</span><h2 class="title">Участники и условия</h2>
        <p class="note">Перед отправкой покажем итоговую карточку. Для добровольной тренировки без удержаний фотограф открывает «Мой матч» в личном кабинете.</p>
      </div>
      ${segmentsHtml({ label: "Кого вызвать", mark: "data-workday-duel-view", chosen: model.choices.kind, choices })}
    </header>
    ${formHtml(model, composition)}`;
}
