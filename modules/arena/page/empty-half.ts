// A half of the dashboard in which nobody plays today, with no filter to blame for it.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { ArenaChoices } from "../model";

/**
 * Keyed by the same values as the chosen kind, so a new kind needs an entry here before its empty
 * half can be drawn. The last text of each entry says what is missing when a duel cannot be put
 * together.
 */
const HALVES = {
  photographers: {
    kicker: "PHOTO BATTLE",
    title: "Сегодня ещё никто не зарубился",
    text: "Выбери двух свободных фотографов сегодняшнего дня, ставку и период — остальное посчитает арена.",
    lack: "Нужны два выхода с привязанными карточками фотографов",
  },
  cities: {
    kicker: "Городская лига",
    title: "Городская арена свободна",
    text: "Выбери два города и метрику. Руководители подтвердят условия, после чего счёт начнёт обновляться автоматически.",
    lack: "Нужны два доступных города с назначенными руководителями",
  },
};

const RULES = [
  ["Живой счёт", "по чекам рабочего дня"],
  ["Темп и разрыв", "видны во время матча"],
  ["Честный финал", "результат замораживается"],
];

/** `creation` is "barred" for an observer and on a closed day, where no invitation would be true. */
export function duelArenaEmptyHtml(kind: ArenaChoices["kind"], creation: "ready" | "lacks-sides" | "barred"): Html {
  // The rules list is drawn in all three states. The invitation, the button and the hint go
  // together and are dropped when creation is barred.
  const { kicker, title, text, lack } = HALVES[kind];
  // The button stays in place when sides are lacking and is then tied to the hint that explains
  // why. It carries its kind, so the form can open for photographers or for cities.
  const marks = { "data-duels-new": kind, "aria-describedby": creation === "lacks-sides" && "duelsArenaEmptyHint" };
  // "barred" also lands on the text about lacking sides here, which does no harm because the hint
  // is not drawn in that state.
  const hint = creation === "ready" ? "Участники готовы — вызов можно собрать сейчас" : lack;
  return html`<div class="panel empty arena-empty-half">
    <span class="caption">${kicker}</span><h3>${title}</h3>
    ${creation !== "barred" && html`<p>${text}</p>${buttonHtml({ label: "Создать зарубу", icon: "swords", marks })}`}
    <dl>${RULES.map(([rule, detail]) => html`<div><dt>${rule}</dt><dd class="note">${detail}</dd></div>`)}</dl>
    ${creation !== "barred" && html`<p id="duelsArenaEmptyHint" class="note">${hint}</p>`}
  </div>`;
}
