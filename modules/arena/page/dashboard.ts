// The section of matches: what waits for the person, the practice, and the network's duels.

import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { formatDayShort } from "../../../lib/domain/dates";
import { buttonHtml, chipHtml, iconButtonHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { avatarHtml } from "../../../lib/screen/look/person";
import type { Composition } from "../composer/composition";
import { type ArenaChoices, type ArenaModel, type Duel, isCityDuel } from "../model";
import type { NetworkDuels } from "../network";
import { cityDuelsPanelHtml, duelCenterHtml } from "../views/lists";
import { duelIsMine, duelMatchesArenaFilter, duelNeedsAction, liveWords } from "../views/records";
import { duelSectionErrorHtml, duelSectionLoadingHtml } from "../views/states";
import { duelArenaEmptyHtml } from "./empty-half";
import { arenaFunnelHtml, arenaManagerPracticeHtml } from "./pilot";

/**
 * Limits the avatars in a queue row, not the names: a group duel of five people shows three faces,
 * while its text still lists all five.
 */
const MOST_FACES = 3;

/**
 * Picks the one button of a queue row. The confirming button appears while the duel is pending and
 * this person holds the right to confirm it; otherwise the row offers a jump to the match, as it
 * does for a duel that waits for its final.
 */
function queueButtonHtml(duel: Duel): Html {
  const { id, status } = duel;
  // City duels and photographers' duels are confirmed through different attributes and different
  // rights, canConfirm and canApprove. A photographers' duel also names its action by size:
  // "confirm" for a group, "approve" otherwise. Without the right the value is falsy, and the
  // condition below falls through to the jump.
  const confirmation = isCityDuel(duel)
    ? duel.canConfirm && { "data-city-duel-action": "confirm", "data-city-duel-id": id }
    : duel.canApprove && { "data-duel-action": duel.isGroup ? "confirm" : "approve", "data-duel-id": id };
  // Both halves are needed: the right alone says nothing about the stage of the duel, and a
  // pending duel may be waiting for somebody else. The mark for writing goes on this button and
  // not on the jump, which changes nothing.
  if (status === "pending" && confirmation)
    return buttonHtml({ label: "Подтвердить", kind: "main", marks: { "data-requires-write": true, ...confirmation } });
  // The id travels with its kind, so that whoever handles the jump can tell a city duel from a
  // photographers' one without looking it up.
  const marks = { "data-duels-jump": id, "data-duels-jump-kind": isCityDuel(duel) ? "city" : "photo" };
  return buttonHtml({ label: "Открыть матч", marks });
}

/**
 * Builds one row for either kind of duel. A side without a name gets a general word, so the joined
 * title has no gaps: two sides of which the second is unnamed read as the first name, a dot and
 * "Фотограф" or "Город".
 */
function queueRowHtml(duel: Duel): Html {
  const names = isCityDuel(duel)
    ? duel.participants.map(({ cityName }) => cityName || "Город")
    : duel.participants.map(({ name }) => name || "Фотограф");
  // Used just for a pending duel. In any other status the row asks for a final and adds the day of
  // the duel.
  const waitsFor = isCityDuel(duel) ? "Вызов города" : "Ждёт подтверждения";
  // The row is keyed by the duel's id, and its accessible name is made of the sides, the day and
  // the wager comment, although the comment is not printed in the row itself.
  return html`<div class="arena-row" data-key="${duel.id}"${rowName(names.join(" · "), formatDayShort(duel.date), duel.wagerComment)}>
    <span class="arena-faces">${names.slice(0, MOST_FACES).map((name) => avatarHtml({ name }))}</span>
    <div class="arena-row-text">
      <b>${typed(names.join(" · "))}</b><span class="note">${duel.status === "pending" ? waitsFor : dotted(["Нужен финал", formatDayShort(duel.date)])}</span>
    </div>
    ${queueButtonHtml(duel)}
  </div>`;
}

/**
 * Gives false when nothing waits for the person, so the dashboard has no empty queue panel. The
 * list comes in unfiltered: a chosen filter or a search must not hide a duel that needs an answer.
 */
function duelActionQueueHtml(duels: readonly Duel[]): Html | false {
  const waiting = duels.filter(duelNeedsAction);
  if (!waiting.length) return false;
  return panelHtml({
    title: html`<span>Нужно твоё действие</span><span class="count">${waiting.length}</span>`,
    icon: "bell-ring",
    note: "Очередь действий",
    body: html`<div class="list">${waiting.map(queueRowHtml)}</div>`,
    isFlush: true,
    marks: { "data-key": "queue", "data-duels-queue": true },
  });
}

/**
 * Counts come from the whole lists, before filter and search, so the numbers hold still while the
 * person narrows the view. The groups overlap and do not add up: with 3 photographers' duels and 2
 * of cities "Все" shows 5, and one of those may also be counted under "Мои" and under "Требуют
 * действия".
 */
function duelArenaFilterHtml({ choices }: ArenaModel, { photo, city }: NetworkDuels): Html {
  const all = [...photo, ...city];
  const filters = [
    { value: "all", label: "Все", count: all.length },
    { value: "photo", label: "Фотографы", count: photo.length },
    { value: "city", label: "Города", count: city.length },
    { value: "mine", label: "Мои", count: all.filter(duelIsMine).length },
    { value: "actions", label: "Требуют действия", count: all.filter(duelNeedsAction).length },
  ];
  // Takes the place of the magnifier once the search field holds any text, spaces included.
  const clear = iconButtonHtml({
    label: "Очистить поиск",
    icon: "x",
    kind: "quiet",
    marks: { "data-duels-search-clear": true },
  });
  return html`<div class="arena-filters" data-key="filters">
    ${segmentsHtml({ label: "Фильтр заруб", mark: "data-duels-filter", chosen: choices.filter, choices: filters })}
    <div class="input-wrap">
      <input class="input" type="text" enterkeyhint="search" autocomplete="off" placeholder="Участник, город или ставка"
        aria-label="Участник, город или ставка" value="${choices.search}" data-duels-search>
      ${choices.search ? clear : icon("search")}
    </div>
  </div>`;
}

/**
 * Stands in for both halves when neither has a card to show. An observer sees the words without
 * the button for creating a duel.
 */
function calmHtml({ choices, isObserver }: ArenaModel): Html {
  // Tells "nothing matches" from "nothing exists". A search of spaces alone does not count as
  // narrowing, so with the filter on "all" it still leads to the invitation.
  const isNarrowed = choices.search.trim() !== "" || choices.filter !== "all";
  const invitation = "Создай первый вызов — он сразу появится здесь и в компактном блоке рабочего дня.";
  return html`<div class="panel empty" data-key="calm">
    ${icon("swords")}<span class="caption">АРЕНА СПОКОЙНА</span>
    <h3>${isNarrowed ? "Ничего не найдено" : "Активных заруб пока нет"}</h3>
    <p>${isNarrowed ? "Измени фильтр или очисти поиск." : invitation}</p>
    ${!isObserver && buttonHtml({ label: "Создать зарубу", kind: "main", marks: { "data-duels-section": "create" } })}
  </div>`;
}

/** The city's own read only adds to the network's cards, so they stay while it loads or fails. */
function cityReadHtml({ data, isLoading, error }: ArenaModel["cityDuels"], hasCards: boolean): Html | false {
  // The order matters: data that has already come wins over a later failure, and a failure wins
  // over loading. The loading note is left out when city cards are on the screen already.
  if (data) return false;
  if (error) return duelSectionErrorHtml("Городские зарубы не загрузились", error, "data-city-duel-retry");
  return isLoading && !hasCards && html`<p class="note" role="status">Загружаю арену городов</p>`;
}

/**
 * Chooses what a half without cards says. The result undefined means that this is no case for an
 * invitation, and the caller then draws its usual list with nothing in it.
 */
function emptyHalfHtml(
  kind: ArenaChoices["kind"],
  model: ArenaModel,
  { candidates, cities }: Composition,
): Html | undefined {
  const { choices, workspace, isObserver } = model;
  // With a filter or a search in force, the half may be empty just because its cards are hidden,
  // and "nobody plays today" could be untrue.
  if (choices.filter !== "all" || choices.search.trim()) return undefined;
  // A workday that has not been read yet counts as not open, so no button for creating is offered
  // before the status is known.
  if (isObserver || workspace.data?.day.status !== "open") return duelArenaEmptyHtml(kind, "barred");
  // A city without captains cannot be a side, so it is not counted. Of three cities with one
  // lacking a captain, two remain, which is enough.
  const sides = kind === "cities" ? cities.filter(({ captains }) => captains.length) : candidates;
  // A duel takes two sides: one candidate gives "lacks-sides", two give "ready".
  return duelArenaEmptyHtml(kind, sides.length > 1 ? "ready" : "lacks-sides");
}

/**
 * Decides for each half between four states, in this order: not known yet, empty with an
 * invitation, empty under a filter, and cards. The calm panel replaces both halves when both are
 * known and have nothing to show.
 */
function listsHtml(model: ArenaModel, duels: NetworkDuels, composition: Composition): Html {
  const { network, choices } = model;
  // Filter and search are applied to both lists by the same test, while the unfiltered lists are
  // kept for judging whether anything is known at all.
  const passes = (duel: Duel) => duelMatchesArenaFilter(duel, choices);
  const [photo, city] = [duels.photo.filter(passes), duels.city.filter(passes)];

  /** Until the network has answered once, an empty list says nothing. */
  function unknownHtml(
    known: readonly Duel[],
    loading: [title: string, copy: string],
    failure: string,
  ): Html | undefined {
    // Looks at the unfiltered list: cards that are known but hidden by the filter must not be
    // reported as loading. A failure with cards at hand is not shown here either, since the cards
    // still say something.
    if (network.data || known.length) return undefined;
    return network.error ? duelSectionErrorHtml(failure, network.error) : duelSectionLoadingHtml(...loading);
  }
  const noPhoto = unknownHtml(
    duels.photo,
    ["Подключаю фотографов", "Живой счёт появится без перезагрузки"],
    "Фотографы сети недоступны",
  );
  const noCity = unknownHtml(
    duels.city,
    ["Подключаю города", "Проверяю вызовы и руководителей"],
    "Города сети недоступны",
  );
  // Both halves have to be empty and known. If the network has not answered, one panel of loading
  // or failure is worth more than a claim that the arena is calm.
  if (!photo.length && !city.length && !noPhoto && !noCity) return calmHtml(model);
  const emptyOf = (kind: ArenaChoices["kind"], shown: readonly Duel[]) =>
    shown.length ? undefined : emptyHalfHtml(kind, model, composition);
  // The chain stops at the first answer that is not undefined: the unknown state, then the
  // invitation, then the list, which may be empty under a filter.
  const photoHalf = noPhoto ?? emptyOf("photographers", photo) ?? duelCenterHtml(photo);
  // The state of the city's own read stands above the cards or the invitation and does not replace
  // them. While the network itself is unknown, its message takes the whole half.
  const cityHalf = noCity ?? [
    cityReadHtml(model.cityDuels, city.length > 0),
    emptyOf("cities", city) ?? cityDuelsPanelHtml(city),
  ];
  // The filters "photo" and "city" each remove the other half. Under "all", "mine" and "actions"
  // both halves stay.
  return html`${choices.filter !== "city" && html`<div data-key="photo">${photoHalf}</div>`}
    ${choices.filter !== "photo" && html`<div class="stack" data-key="city">${cityHalf}</div>`}`;
}

/**
 * A failure or a saved copy outranks loading: while either holds, the figures must not be
 * announced as live, even if a new request is running.
 */
function networkStatusHtml({ error, isLoading }: ArenaModel["network"], isSaved: boolean): Html {
  if (error || isSaved) return chipHtml("Сеть обновится после восстановления связи", "warn", "cloud-off");
  return isLoading ? chipHtml("Обновляю живой счёт") : chipHtml("Данные в реальном времени", "good");
}

/**
 * The live count is that of the whole network and ignores the filter, whereas the city named below
 * it is the one in which the person creates and acts.
 */
function duelNetworkScopeHtml({ network, city, isSaved }: ArenaModel, liveCount: number): Html {
  return html`<section class="card arena-scope" data-key="scope" aria-label="Масштаб Арены">
    <div class="stack">
      <span class="caption">ОХВАТ</span>
      <h3>${dotted(["Вся сеть", `${liveCount} ${liveWords(liveCount)}`])}</h3>
      <p><span>Смотри все города. Создание и действия:</span> <b>${city.title || "город не выбран"}</b>.</p>
      <div class="toolbar">${networkStatusHtml(network, isSaved)}</div>
    </div>
    <div class="stack">
      <span class="caption">Арена</span>
      <h3>Матчи фотографов и городов</h3>
      <p>Тренировки на 30 минут без удержаний — в личном кабинете. Здесь: входящие, текущие матчи и результаты своего города; денежные матчи — с проверкой условий.</p>
      <div class="toolbar">${["Счёт в реальном времени", "Комментарий к ставке", "Замороженный финал"].map((rule) => chipHtml(rule))}</div>
    </div>
  </section>`;
}

/**
 * Sets the order of the page: what needs an answer, practice, the filter with its lists, then
 * scope and usage. The queue and the filter counts take all duels; the narrowing happens inside
 * the lists.
 */
export function duelArenaDashboardHtml(model: ArenaModel, duels: NetworkDuels, composition: Composition): Html {
  return html`<div class="stack arena-dashboard" data-duels-search-scope>
    ${duelActionQueueHtml([...duels.photo, ...duels.city])}${arenaManagerPracticeHtml(model.practice, model.city.currency)}
    ${duelArenaFilterHtml(model, duels)}${listsHtml(model, duels, composition)}
    ${duelNetworkScopeHtml(model, duels.liveCount)}${arenaFunnelHtml(model.metrics)}
  </div>`;
}
