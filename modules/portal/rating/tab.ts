/*
 * Reads the person's own rating and draws it into the given box. The read calls the same render
 * for new data and for a change of status, and render builds the whole card anew from what the
 * read holds at that moment. Opening, quiet refresh and the retry button all go through this one
 * read, so they share its data and its last failure.
 */
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { PortalTab } from "../../../contracts/portal";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { parsePersonRating } from "../../../lib/screen/rating/parse";
import { createRead } from "../../../lib/screen/read";
import { savedHtml } from "../../../lib/screen/read-notice";
import { myUrl } from "../cabinet";
import { portalHtml } from "./card";

export function createRatingTab(host: Host, box: HTMLElement): PortalTab {
  const render = () => void patch(box, cardHtml());
  const rating = createRead(host, {
    url: () => myUrl("/api/my/rating"),
    parse: parsePersonRating,
    paint: render,
    onStatus: render,
    failure: "Рейтинг временно недоступен",
  });

  function cardHtml(): Html {
    const { data, status } = rating;
    // A failure takes the whole card only when there is nothing to show or when the read was not a
    // quiet one. After a failed quiet refresh with data present, the code goes on to the rating
    // below.
    if (status.failure && (!data || status.failure.mode !== "quiet")) {
      const action = buttonHtml({ label: "Повторить", marks: { "data-portal-rating-retry": "" } });
      return emptyHtml({
        icon: "cloud-off",
        title: "Не удалось загрузить рейтинг",
        text: status.failure.message,
        action,
      });
    }
    if (!data) return html`<p class="empty">${icon("loader-circle")}Собираю твой рейтинг…</p>`;
    return html`${savedHtml(status.savedAt)}${portalHtml(data)}`;
  }

  bindActions(host, box, { click: { "portal-rating-retry": () => rating.reload() } });
  return { open: rating.load, refresh: rating.refresh };
}
