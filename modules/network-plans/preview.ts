/*
 * Shows one city's plan in a dialog and passes its buttons on to the panel that opened it. `show`
 * records that panel as the owner and patches the content, and is called again to refresh an open
 * dialog. Clicks go to the current owner, and closing releases it.
 */
import type { Host } from "../../contracts/host";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { isIsoDate } from "../../lib/domain/dates";
import { bindActions } from "../../lib/screen/actions";
import { createModal } from "../../lib/screen/modal";
import { dateText } from "./format";
import { type Preview, previewHtml } from "./view/preview";

/** The panel whose city is shown. */
export interface PreviewOwner {
  closed(): void;
  editPlan(): unknown;
  /** The running day, if no other. */
  openDay(date?: string): unknown;
  readDetail(): unknown;
}

/** One dialog serves both panels, of which only one is ever on screen. */
export function createPreview(host: Host) {
  const elements = findElements({
    networkPreview: "dialog",
    networkPreviewTitle: "element",
    networkPreviewDate: "element",
    networkPreviewBody: "element",
    networkPreviewPlan: "button",
    networkPreviewDay: "button",
  });
  const dialog = elements.networkPreview;
  let owner: PreviewOwner | undefined;
  let shownKey = "";

  const modal = createModal(host, dialog, {
    closed() {
      // The owner is cleared before it is told, so a call to `close` from within its `closed`
      // finds no owner and does nothing.
      const left = owner;
      owner = undefined;
      left?.closed();
    },
  });

  bindActions(host, dialog, {
    click: {
      "network-plan": () => owner?.editPlan(),
      "network-city-action": () => owner?.openDay(),
      "network-open-date": (date) => owner?.openDay(date),
      "network-detail-retry": () => owner?.readDetail(),
    },
  });

  return {
    show(by: PreviewOwner, content: Preview): void {
      const { key, title, planDate, businessDate } = content.card;
      owner = by;
      patch(elements.networkPreviewTitle, html`${title}`);
      patch(elements.networkPreviewDate, html`<span>Просмотр плана</span> · <span>${dateText(planDate)}</span>`);
      patch(elements.networkPreviewBody, previewHtml(content));
      // Neither button can work without a valid business date. The property is written only when
      // it has to change.
      for (const button of [elements.networkPreviewPlan, elements.networkPreviewDay])
        if (button.disabled === isIsoDate(businessDate)) button.disabled = !isIsoDate(businessDate);
      if (!modal.isOpen()) modal.open();
      // Another card starts at the top, while a refresh of the same one keeps the reader's place.
      if (key !== shownKey) dialog.scrollTop = 0;
      shownKey = key;
    },
    close(by: PreviewOwner): void {
      // A panel that doesn't own the dialog can't close the other's.
      if (owner === by) modal.close();
    },
  };
}

export type PreviewDialog = ReturnType<typeof createPreview>;
