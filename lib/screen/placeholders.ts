/*
 * Builds the markup that stands in for data while it loads or after it failed to load. Skeleton
 * and error state are returned as Html for the caller to place; renderErrorState also paints the
 * error into an element and wires its retry button.
 */
import type { ErrorStateOptions } from "../../contracts/dialogs";
import type { Html } from "../../contracts/html";
import { html } from "../dom/html";
import { icon } from "../dom/icon";
import { paint } from "../dom/paint";

const BAR_WIDTHS = [62, 84, 46, 74, 58];

export function skeletonHtml(lines = 3): Html {
  // Widths repeat after the fifth bar: the sixth is 62% again.
  const bars = Array.from(
    { length: lines },
    (_, index) => html`<div class="skeleton-line" style="width:${BAR_WIDTHS[index % BAR_WIDTHS.length]}%"></div>`,
  );
  return html`<div class="skeleton-wrap" aria-hidden="true">${bars}</div>`;
}

export function errorStateHtml(message?: string, { detail, noRetry }: ErrorStateOptions = {}): Html {
  // An empty message gets the default text too, not only a missing one.
  return html`<div class="beta-empty is-error">
    ${icon("cloud-off")}
    <p>${message || "Не удалось загрузить данные"}</p>
    ${detail && html`<span class="beta-empty-sub">${detail}</span>`}
    ${!noRetry && html`<button class="beta-add btn" type="button" data-error-retry>${icon("refresh-cw")}Повторить</button>`}
  </div>`;
}

export function renderErrorState(
  host: Element | null | undefined,
  message?: string,
  onRetry?: (event: Event) => unknown,
  options?: ErrorStateOptions,
): void {
  // The same failure twice in a row needs a new button: the old one has had its one click.
  paint(host, html``);
  paint(host, errorStateHtml(message, options));
  // The listener goes after one click, so a double click starts one retry. With noRetry there is
  // no button to find, and nothing is bound.
  if (onRetry) host?.querySelector("[data-error-retry]")?.addEventListener("click", onRetry, { once: true });
}
