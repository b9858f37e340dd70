/*
 * Builds the HTML of the staff board: a sort select and a search field above one card for each
 * photographer that the current choice leaves. boardHtml takes a rating already ordered by takings
 * and hands the best takings as one scale to cardHtml, which fills in the shared record card. When
 * no card is left, one of two prebuilt panels stands in their place. Nothing here keeps state,
 * since the choice and the photo lookup come from the caller.
 */
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { classes } from "../../lib/dom/marks";
import { formatNumber } from "../../lib/domain/money";
import { factsHtml, meterHtml } from "../../lib/screen/look/figures";
import { emptyHtml, panelGridHtml } from "../../lib/screen/look/panels";
import { avatarHtml, recordCardHtml } from "../../lib/screen/look/person";
import { placeHtml } from "../../lib/screen/look/podium";
import { money } from "../../lib/screen/rail-figures";
import { type Choice, type Photographer, peopleShown, type Rating, SORTS } from "./rating";

/** A rate that does not exist is no zero. */
const orDash = (rate: number | null) => (rate === null ? "—" : money(rate));

function cardHtml(
  { name, rank, takings, exits, perExit, perHour, pay }: Photographer,
  best: number,
  photo: string,
): Html {
  return recordCardHtml({
    key: name,
    name,
    head: html`<span class="staff-face">${avatarHtml({ name, photo, size: "lg" })}${placeHtml(rank)}</span>
      <b class="staff-name" title="${name}">${typed(name)}</b>`,
    figure: money(takings),
    body: html`${meterHtml({ value: takings, of: best })}${factsHtml([
      ["Выходы", formatNumber(exits)],
      ["За выход", orDash(perExit)],
      ["Сбор/ч", orDash(perHour)],
      ["ЗП", money(pay)],
    ])}`,
  });
}

/**
 * For a rating that has people, none of whom match the search; NOBODY is for a rating without
 * anyone.
 */
const NOT_FOUND = emptyHtml({ icon: "search-x", title: "Ничего не найдено" });
const NOBODY = emptyHtml({
  icon: "users",
  title: "Выходов ещё не было",
  text: "Фотограф появится здесь после первого выхода в «Рабочем дне».",
});

export function boardHtml(rating: Rating, choice: Choice, photoOf: (name: string) => string): Html {
  // The scale comes from the whole rating, not from the people shown, so a search for somebody
  // with 300 against a best of 900 still draws 300 of 900. An empty rating gives 0.
  const best = rating.people[0]?.takings ?? 0;
  const cards = peopleShown(rating, choice).map((person) => cardHtml(person, best, photoOf(person.name)));
  const isChosen = choice.search !== "" || choice.sort !== "total";
  return html`<div class="${classes("toolbar staff-filters", !isChosen && "folds")}">
      <select class="input" aria-label="Сортировка фотографов" data-sb-sort>${SORTS.map(
        ([key, label]) => html`<option value="${key}" ${key === choice.sort && "selected"}>${label}</option>`,
      )}</select>
      <input class="input" type="search" placeholder="Поиск фотографа…" aria-label="Поиск фотографа" autocomplete="off" value="${choice.search}" data-sb-search>
    </div>
    ${
      cards.length > 0
        ? panelGridHtml(cards, 280)
        : html`<div class="panel">${rating.people.length > 0 ? NOT_FOUND : NOBODY}</div>`
    }`;
}
