// The panel under the bell: a menu beside it, on phones a sheet.
import type { Host } from "../../../contracts/host";
import type { NotificationEntry } from "../../../contracts/notifications";
import { whileDisabled } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import type { CashSound } from "../cash-sound/cash-sound";
import type { NotificationFilter } from "../classification";
import type { Decision } from "../registrations/decide";
import type { Feed } from "./feed";
import { type Decided, filtersHtml, listHtml } from "./markup";

/**
 * The feed and the sound are narrowed to the members the panel uses. The decided map is read anew
 * at each render, so whoever fills it must call render for an open panel to show the outcome.
 */
interface PanelParts {
  feed: Pick<Feed, "entries" | "find" | "unread" | "unlisted" | "refresh" | "markRead" | "markAllRead">;
  button: HTMLElement;
  decided: Decided;
  decide(request: string, decision: Decision, entryId: string): Promise<void>;
  sound: Pick<CashSound, "toggle" | "syncButton">;
  /** Leads to the entry's record. */
  follow(entry: NotificationEntry): unknown;
}

/**
 * Joins the markup to the feed: clicks change the filter or call the feed, and render draws the
 * feed's present state. The chosen filter lives in this closure, so it outlasts closing and
 * reopening.
 */
export function createPanel(host: Host, { feed, button, decided, sound, decide, follow }: PanelParts) {
  const elements = findElements({
    notifPanel: "dialog",
    notifReadAll: "button",
    notifFilters: "element",
    notifList: "element",
  });
  let filter: NotificationFilter = "all";
  // Resetting aria-expanded in the modal's own callback covers closings that do not start from
  // this code's close calls.
  const modal = createModal(host, elements.notifPanel, { closed: () => setExpanded(false) });

  function setExpanded(isOpen: boolean): void {
    button.ariaExpanded = String(isOpen);
  }

  function render(): void {
    // A closed panel is not drawn. Nothing is lost by that, since open renders from the feed's
    // current entries.
    if (!modal.isOpen()) return;
    elements.notifReadAll.hidden = feed.unread() === 0;
    patch(elements.notifFilters, filtersHtml(feed.entries(), filter));
    patch(elements.notifList, listHtml(feed, filter, decided));
  }

  // The mark is sent without waiting, so the panel closes and the jump begins at once. An id that
  // the feed no longer lists is still marked, but there is no entry to follow.
  function openEntry(id: string): void {
    const entry = feed.find(id);
    void feed.markRead(id);
    modal.close();
    if (entry) follow(entry);
  }

  // Approve and reject share a parent, so both are disabled while the decision is under way and
  // the opposite one cannot be pressed meanwhile.
  function moderate(request: string, decision: Decision, pressed: HTMLElement): Promise<void> {
    const both = pressed.parentElement?.querySelectorAll("button") ?? [];
    return whileDisabled([...both], () => decide(request, decision, pressed.dataset.notifId ?? ""));
  }

  bindActions(host, elements.notifPanel, {
    click: {
      "notif-filter"(value) {
        filter = value as NotificationFilter;
        render();
        // The new list would otherwise keep the scroll position of the old one and might open in
        // its middle.
        elements.notifList.scrollTop = 0;
      },
      "reg-approve": (request, pressed) => moderate(request, "approve", pressed),
      "reg-reject": (request, pressed) => moderate(request, "reject", pressed),
      "notif-emp"(name, { dataset }) {
        modal.close();
        return globals.openEmpCardByName?.(name, dataset.notifEmpCity ?? "");
      },
      "notif-open": openEntry,
      "notif-read-all": feed.markAllRead,
      "notif-sound": (_mark, _button, event) => sound.toggle(event),
    },
  });

  return {
    element: elements.notifPanel,
    render,
    // The modal must open before render, which returns early while it is closed. The entries in
    // hand are drawn first, and the refresh then asks the server for newer ones.
    open(): void {
      modal.open();
      setExpanded(true);
      sound.syncButton();
      render();
      void feed.refresh();
    },
  };
}
