import type { Html } from "../../../contracts/html";
import type { RegionalRecord, RegionalSection, RegionalSummary } from "../../../contracts/regional";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import type { Part, RegionView } from "../context";

interface MonthView {
  view: RegionView;
  /** What the view stands on beside the month's own figures. */
  section?: RegionalSection;
  /** The section's name in the words for its failure. */
  label?: string;
  /** Stands above the content, also while that is read or after it has failed. */
  head?(): HtmlValue;
  /** What is being loaded, and what it will show. */
  loading?(): readonly [title: string, text: string];
  /** The section may be there and still be of another date. */
  isReady?(month: RegionalSummary): boolean;
  html(regional: RegionalRecord, month: RegionalSummary): Html;
}

export function hasFailed({ sectionState }: RegionalSummary, section: RegionalSection): boolean {
  return sectionState[section]?.state === "error";
}

/** In the section's place: a failed read must not look like a day without money. */
export function sectionErrorHtml(month: RegionalSummary, section: RegionalSection, label: string): Html {
  const message = month.sectionState[section]?.error?.message;
  return emptyHtml({
    icon: "triangle-alert",
    title: `${label} не загрузился`,
    text: message ? typed(message) : `Раздел «${label}» временно недоступен. Данные не заменены нулями.`,
    action: buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-reg-retry": section } }),
  });
}

export function loadingHtml(title: string, text = ""): Html {
  return html`<div class="panel region-loading" role="status">
    <strong>${title}</strong>${text && html`<p class="note">${text}</p>`}${skeletonHtml(5)}
  </div>`;
}

/** A view that is drawn from the month alone. */
export function createMonthView({
  view,
  section,
  label = "",
  head,
  loading,
  isReady = () => true,
  html: draw,
}: MonthView): Part {
  function contentOf(month: RegionalSummary): Html {
    if (section && hasFailed(month, section))
      return html`<div class="panel">${sectionErrorHtml(month, section, label)}</div>`;
    const isThere = !section || (month.loadedSections.includes(section) && isReady(month));
    return isThere || !loading ? draw(month.regional, month) : loadingHtml(...loading());
  }
  return { view, paint: (place, month) => void patch(place, html`${head?.()}${month && contentOf(month)}`) };
}
