// What waits on the device, as cards: a panel that any screen can hold, and the dialog behind the chip.
import type { Host } from "../../contracts/host";
import { isPauseOver, paced, sleep } from "../../lib/async";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { keptDrafts } from "../../lib/net/kept-drafts";
import { AT_ONCE_MS } from "../../lib/net/waited-writes";
import { createModal } from "../../lib/screen/modal";
import { actionsSnapshot, hiringActionsSnapshot } from "./outbox/confirmations";
import { shownEntries } from "./outbox/queue";
import { isEntry, isShownIn, kindOf, type QueueRow } from "./queue/describe";
import { createPanel, type Panel } from "./queue/panel";

declare global {
  interface Globals {
    /**
     * Lists the person's waiting, failed and just confirmed writes at the top of the element, narrowed by its
     * `data-city`, `data-offline-kind`, `data-entity-path`, `data-entity-prefix`, `data-refused-only-of` (a path whose
     * records show by themselves what waits), `data-hiring-pending` (a list's name) and `data-unconfirmed-only`. The panel follows the outbox by itself; call again after changing those fields or reconciling confirmations.
     */
    renderWaitingActions(place: HTMLElement | null | undefined): Promise<void>;
    openDeviceQueue(): Promise<void>;
  }
}

/** What goes out at once shows no card, which would push the list beneath away under the next press. A form that adds one waits as long. */
function isOnItsWay(row: QueueRow): boolean {
  const isHeldUp = isEntry(row) && (row.status === "failed" || row.lastError !== "");
  return navigator.onLine && !isHeldUp && !isPauseOver(row.createdAt + AT_ONCE_MS, AT_ONCE_MS);
}

function onOutboxChange({ signal }: Host, redraw: () => unknown, ...others: string[]): void {
  const again = paced("[offline] the waiting writes were not drawn again", redraw);
  for (const type of ["offline-actions-outbox-changed", "pwa-outbox-changed", "hiring-outbox-changed", ...others]) {
    addEventListener(`tarkel:${type}`, again, { signal });
  }
}

function createScreenPanels(host: Host): Globals["renderWaitingActions"] {
  const panels = new WeakMap<Element, Panel>();

  function panelIn(place: HTMLElement): Panel {
    const panel = createPanel(host, place, {
      isOnScreen: true,
      async rows() {
        const { pending, confirmed } = await (place.dataset.hiringPending
          ? hiringActionsSnapshot()
          : actionsSnapshot());
        const own = [...pending, ...confirmed].filter((row) => isShownIn(row, place.dataset));
        if (own.some(isOnItsWay)) void sleep(AT_ONCE_MS).then(panel.draw);
        return own.filter((row) => !isOnItsWay(row));
      },
      removed(entry) {
        if (kindOf(entry) === "hiring-command" && place.id === "offlineHiringEditDialog") place.remove();
      },
    });
    panels.set(place, panel);
    return panel;
  }

  onOutboxChange(host, () => {
    const shown = [...document.querySelectorAll("[data-offline-actions]")];
    return Promise.all(shown.map(({ parentElement }) => parentElement && panels.get(parentElement)?.draw()));
  });

  return async (place) => {
    if (!place?.isConnected) return;
    const panel = panels.get(place) ?? panelIn(place);
    if (panel.element.parentElement !== place) place.prepend(panel.element);
    await panel.draw();
  };
}

function createQueueDialog(host: Host): Globals["openDeviceQueue"] {
  const { deviceQueueDialog, deviceQueue } = findElements({ deviceQueueDialog: "dialog", deviceQueue: "element" });
  const modal = createModal(host, deviceQueueDialog);
  // What a card leads to takes this dialog's place.
  const panel = createPanel(host, deviceQueue, { rows: shownEntries, drafts: keptDrafts, opening: modal.close });
  // What closed screens still have to send changes only the status.
  onOutboxChange(host, () => modal.isOpen() && panel.draw(), "outbox-status");
  addEventListener("tarkel:offline-access-paused", modal.close, { signal: host.signal });

  return async () => {
    await panel.draw();
    modal.open();
    // For what the outbox did while the first drawing waited.
    await panel.draw();
  };
}

export default defineEntry({
  offers: ["renderWaitingActions", "openDeviceQueue"],
  mount: (host) => ({ renderWaitingActions: createScreenPanels(host), openDeviceQueue: createQueueDialog(host) }),
});
