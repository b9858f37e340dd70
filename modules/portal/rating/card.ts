/*
 * Turns a parsed rating into markup and touches no page itself. One entry is picked from the
 * rating together with its role, and the head, the component cards and the recommendations are all
 * drawn from that entry, while the chart takes the history and the role. When there is no entry to
 * show, a placeholder explains what the rating waits for.
 */
import type { Html } from "../../../contracts/html";
import type { PersonRating } from "../../../contracts/rating";
import { html } from "../../../lib/dom/html";
import { formulaName } from "../../../lib/domain/rating";
import { emptyHtml, panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import { componentCardsHtml, scoreHeadHtml, shownEntry } from "../../../lib/screen/rating/components";
import { historyChartHtml, recommendationsHtml } from "../../../lib/screen/rating/progress";

export function portalHtml(rating: PersonRating): Html {
  const shown = shownEntry(rating);
  if (!shown) {
    const text = "Рейтинг появится после закрытых смен с планом и временем.";
    return emptyHtml({ icon: "star", title: "Пока мало данных", text });
  }
  const { entry, role } = shown;
  // A missing rule version is named as "v2", and a missing rank reads as no place yet. The
  // confidence label wins over the number, so 80 without a label is shown as "80%".
  const head = scoreHeadHtml(
    entry,
    html`<span>МОЙ РЕЙТИНГ</span> · <span>${formulaName(rating.ruleVersion || "v2")}</span>`,
    [
      entry.rank ? `№${entry.rank} в рейтинге` : "Пока без места",
      `Уверенность ${entry.confidenceLabel || `${entry.confidence}%`}`,
    ],
  );
  const basis =
    entry.basis === "current_city_leader"
      ? "Текущий руководитель · показатели города за выбранный период. Это не оценка всей личной истории в должности."
      : "Рейтинг считает результат, стабильность и качество. Ставка в зарубе на баллы не влияет.";
  return html`<section class="card stack">${head}<p class="note">${basis}</p></section>
    ${panelHtml({ title: "Из чего сложился балл", body: componentCardsHtml(entry), foot: "Вес каждого показателя виден в карточке" })}
    ${panelGridHtml([historyChartHtml(rating.history, role), recommendationsHtml(entry)])}`;
}
