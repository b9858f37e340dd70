/*
 * Builds the markup of the knowledge base search: the field with an empty place for results, the
 * list of hits or a note in its stead, and an error with a button to try again. The functions turn
 * data into markup and keep no state. What a click or typing means is left to the data attributes
 * they write.
 */
import type { AcademyKnowledgeRead } from "../../../contracts/academy";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";

/** The results are painted into their own place below the field. */
export function searchFieldHtml(query = ""): Html {
  return html`<label class="list-search acad-search" data-key="search">${icon("search")}<input class="input list-search-input" type="search" enterkeyhint="search" autocomplete="off"
    placeholder="Скрипты, возражения, регламенты…" aria-label="База знаний" value="${query}" data-acad-search></label>
    <div id="academyFound" class="stack" data-key="found" aria-live="polite"></div>`;
}

export function searchErrorHtml(message: string): Html {
  const action = buttonHtml({ label: "Повторить", marks: { "data-acad-retry": true } });
  return emptyHtml({ icon: "cloud-off", title: message, action });
}

function hitHtml({ lessonId, moduleTitle, title, snippet }: AcademyKnowledgeRead["results"][number]): Html {
  // The lesson's id serves both as the row's key and as what the click opens. A hit without a
  // module title goes under the academy's own name.
  return html`<button class="acad-hit" type="button" data-key="${lessonId}" data-acad-lesson="${lessonId}">
    <span><small>${moduleTitle ? typed(moduleTitle) : "Академия"}</small><b>${typed(title)}</b>${snippet && html`<span data-i18n-skip>${snippet}</span>`}</span>${icon("chevron-right")}
  </button>`;
}

export function resultsHtml({ query, results }: Pick<AcademyKnowledgeRead, "query" | "results">): Html {
  if (results.length) return html`<div class="panel list acad-hits">${results.map(hitHtml)}</div>`;
  // An empty list has two meanings: with a query nothing matched it, without one there is nothing
  // to show yet.
  return query
    ? emptyHtml({ icon: "search-x", title: "Ничего не найдено. Попробуй другой запрос." })
    : emptyHtml({ icon: "book-open", title: "База знаний скоро наполнится." });
}
