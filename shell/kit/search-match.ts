/*
 * Decides whether a list row fits what was typed into a search: both sides become lower-case text,
 * and one field that contains the query is enough. Leads and interviews differ only in the fields
 * they offer. The last function draws the message for a search that found nothing.
 */
import type { Html } from "../../contracts/html";
import type { Searchable } from "../../contracts/list-search";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";

export function searchNorm(value: unknown): string {
  return String(value ?? "").toLowerCase();
}

/** A plain substring test: a phone is found only by a fragment written the way it is stored. */
export function searchMatch(query: unknown, fields: readonly unknown[]): boolean {
  const wanted = searchNorm(query);
  // An empty or missing query lets every row through.
  return !wanted || fields.some((field) => searchNorm(field).includes(wanted));
}

export function leadMatchesSearch(
  lead: Searchable<"name" | "phone" | "comment" | "source" | "cityName">,
  query: unknown,
): boolean {
  return searchMatch(query, [lead.name, lead.phone, lead.comment, lead.source, lead.cityName]);
}

export function interviewMatchesSearch(interview: Searchable<"name" | "phone" | "cityName">, query: unknown): boolean {
  return searchMatch(query, [interview.name, interview.phone, interview.cityName]);
}

export function listSearchEmpty(query: string): Html {
  return html`<div class="interview-empty">${icon("search-x")}<h3>Ничего не найдено</h3><p>По запросу «${query}» совпадений нет.</p></div>`;
}
