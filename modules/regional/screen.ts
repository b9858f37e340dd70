/*
 * Runs the regional screen around one mutable selection, which decides the visible part and what
 * is read. A choice changes the selection, repaints at once from what is held, then reads; a part
 * with its own read fetches for itself, the others share the month's read. The region object hands
 * the parts that same selection, the drafts and the sets of open rows. A quiet repaint leaves the
 * parts alone when nothing they are drawn from has changed.
 */
import type { RegionalRecord, RegionalSummary } from "../../contracts/regional";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { addMonthsIso } from "../../lib/domain/calendar";
import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import { liveSig } from "../../lib/net/live-signature";
import { onServerClock } from "../../lib/net/server-clock";
import { bindActions } from "../../lib/screen/actions";
import { createDrafts } from "../../lib/screen/drafts";
import { enterCity } from "../../lib/screen/enter-city";
import { bindLook } from "../../lib/screen/look/keyboard";
import { showDrawer } from "../../lib/screen/look/ledger";
import { closeViewMore } from "../../lib/screen/look/view-bar";
import { askBeforeUnload } from "../../lib/screen/unload";
import { bindCommands } from "./commands";
import type { ReadOptions, Region } from "./context";
import { createHighlight } from "./frame/highlight";
import { barHtml, identityHtml, noticeOf } from "./frame/view";
import { createMonthRead, type Painting } from "./month/read";
import { createParts } from "./parts";
import { createPaymentContext } from "./payment-context";
import { firstSelection, isRegionView, type Selection } from "./selection";
import { createShiftList } from "./workday/shift-list";
import { createShiftPeople } from "./workday/shift-people";
import { createStaff } from "./workday/staff";
import "./regional.css";

export default defineScreen({
  routes: ["regional"],
  offers: ["openPaymentContext"],
  mount(host) {
    const elements = findElements({
      regionalRoot: "element",
      regionalBar: "element",
      regionalIdentity: "element",
      regionalNotice: "element",
    });
    const root = elements.regionalRoot;
    // Changed in place and never replaced: the month's read, the region object and the handlers
    // all hold this one object, so a new one would leave them looking at the old choice.
    const selection = firstSelection();
    const [drafts, openDays, openShifts] = [createDrafts(), new Set<string>(), new Set<string>()];
    // The staff callback may run only after mount has created the month's read and the parts,
    // because repaint uses both.
    const [shifts, staff] = [createShiftList(drafts), createStaff(host, () => repaint())];
    const people = createShiftPeople({ drafts, shifts, staff });
    const highlight = createHighlight(root);
    // What the parts were last drawn from. A real model is never empty, so the first repaint draws
    // them even when it is quiet.
    let paintedModel = "";
    /** A region's record is replaced only by a reply that says something new. */
    let signed: { regional?: RegionalRecord; signature: string } = { signature: "" };

    const month = createMonthRead(host, selection, {
      isDayOpen: () => openDays.has(selection.date),
      // Looks for the date inside the draft keys. With no date chosen, every key contains the
      // empty string, so any unsaved draft counts as typed.
      isTyped: () => drafts.unsaved().some((key) => key.includes(selection.date)),
      // Closes what was expanded but keeps the drafts; only a change of person drops those.
      scopeChanged() {
        openDays.clear();
        openShifts.clear();
      },
      personChanged() {
        drafts.clear();
        shifts.clear();
        staff.clear();
        people.clear();
      },
      // Also in the views that read for themselves; they draw anew when they are opened.
      denied() {
        for (const place of root.querySelectorAll("[data-region-view]")) place.replaceChildren();
      },
      repaint,
    });

    const region: Region = {
      host,
      root,
      drafts,
      openDays,
      openShifts,
      shifts,
      staff,
      people,
      // Gives out the live object, not a copy, so a part that needs the choice of a given moment
      // has to keep the fields itself.
      selected: () => selection,
      month: month.data,
      status: month.status,
      // Before the first reply there is no record, the comparison is with undefined, and the
      // answer is false.
      holdsWorkdaysOf: (date) => month.data()?.regional.workdaysLoadedDate === date,
      isConfirmed: month.isConfirmed,
      capture: month.capture,
      // Passes no arguments on, so a repaint asked for by a part is never quiet and always draws.
      repaint: () => repaint(),
      // Supersedes the month's read whichever part is open; read by itself does so only for a part
      // that reads on its own.
      readAgain() {
        month.supersede();
        return read({ quiet: true, isForced: true });
      },
      choose,
    };
    const parts = createParts(region);
    bindCommands(region);
    // Looks the part up at each call, so it follows the selection. It may find none, hence the
    // optional calls below.
    const openPart = () => parts.find(({ view }) => view === selection.view);
    /** The top bar's when the person came. Whoever has chosen another one since means that one, whatever is in view. */
    let cityOnArrival = "";

    // Computes the signature only when the regional object is another one than last time; while
    // the same object is held, the stored signature is returned.
    function signatureOf(data: RegionalSummary | undefined): string {
      if (signed.regional !== data?.regional) signed = { regional: data?.regional, signature: liveSig(data) };
      return signed.signature;
    }

    // The bar, the identity and the notice are patched on every call. Only the parts below can be
    // skipped, and only by a quiet repaint whose model equals the last one.
    function repaint({ isQuiet, isSameScope }: Painting = { isQuiet: false, isSameScope: false }): void {
      const [data, status] = [month.data(), month.status()];
      patch(
        elements.regionalBar,
        barHtml(
          selection,
          parts.map(({ view }) => view),
          host.city.businessDate().slice(0, 7),
        ),
      );
      patch(elements.regionalIdentity, identityHtml(selection, data, updatedAt(status.at)));
      patch(elements.regionalNotice, noticeOf(selection, data, status, month.turnedTo()));
      // With what may be written: a mark that was drawn without its button gets it as soon as the figures are confirmed.
      const standing = JSON.stringify([selection, status.state, status.message, month.isConfirmed()]);
      // The selection, the status and the right to confirm are in the model beside the data, so a
      // change in any of them redraws the parts although the figures are the same.
      const model = standing + signatureOf(data);
      if (isQuiet && model === paintedModel) return;
      paintedModel = model;
      // Paints only the open part and hides the rest. Without data, a hidden part is emptied
      // unless it has its own read, since its content does not come from the month.
      const paintParts = () => {
        for (const part of parts) {
          const place = root.querySelector<HTMLElement>(`[data-region-view="${part.view}"]`);
          if (!place) continue;
          const isOpen = part.view === selection.view;
          place.hidden = !isOpen;
          if (isOpen) part.paint(place, data);
          // A denial leaves no figure behind, in a hidden view either.
          else if (!data && !part.read) patch(place, html``);
        }
      };
      // Only a quiet repaint within the same scope goes through the highlight; a person's own
      // choice or a change of scope is painted plainly.
      if (isQuiet && isSameScope) highlight(paintParts);
      else paintParts();
    }

    // A moment of 0 means there is no time to show, so the text is "Live". Otherwise the moment is
    // put on the server's clock and written in the city's time zone.
    function updatedAt(moment: number): string {
      return moment ? `Обновлено ${cityWallClock(host.city.timezone(), new Date(onServerClock(moment))).time}` : "Live";
    }

    function read(options: ReadOptions & { isForced?: boolean } = {}): Promise<boolean> {
      const own = openPart()?.read;
      if (!own) return month.load(options);
      month.supersede();
      return own(options);
    }

    // The selection changes first, because both the repaint and the read take their scope from it.
    // An empty change just repaints and reads for the current choice.
    function choose(change: Partial<Selection>): Promise<boolean> {
      Object.assign(selection, change);
      repaint();
      return read({ quiet: true });
    }

    async function toggleDay(date: string): Promise<void> {
      // Deleting tells whether the day was open. Closing it needs no read, and the selected date
      // stays as it is.
      if (openDays.delete(date)) {
        repaint();
        return;
      }
      openDays.add(date);
      const chosen = { date, month: date.slice(0, 7), isRunningDay: false };
      // When the loaded workdays are those of this date, the choice is handed to keepFor and a
      // repaint may be enough. Otherwise keepFor is not called and choose sets the same fields and
      // reads.
      const isHeld = region.holdsWorkdaysOf(date) && month.keepFor(() => Object.assign(selection, chosen));
      // Undefined after a plain repaint, a promise after choose; awaiting it works for both. It
      // hides the outer read within this function.
      const read = isHeld ? repaint() : choose(chosen);
      // Taken after the first repaint, which has already run on either path, and used once more
      // after the read, when the row may have been redrawn.
      const showAgain = showDrawer(root.querySelector(`[data-reg-summary-date="${date}"]`));
      await read;
      showAgain();
    }

    // An emptied date field gives an empty string and chooses nothing. A date such as "2030-05-17"
    // also sets the month to "2030-05".
    function chooseDate(date: string): unknown {
      return date && choose({ date, month: date.slice(0, 7), isRunningDay: false });
    }

    drafts.listen(root, host.signal);
    askBeforeUnload(host, () => drafts.unsaved().length > 0);
    bindLook(root, host.signal);
    // Each key is a data attribute in the markup, such as data-reg-retry; the handler gets its
    // value and the element.
    bindActions(host, root, {
      click: {
        "reg-view"(view) {
          if (!isRegionView(view) || view === selection.view) return;
          // The view must change before the part is looked up, so that enter is called on the new
          // part and not on the one being left.
          selection.view = view;
          closeViewMore(root);
          openPart()?.enter?.();
          return choose({});
        },
        "reg-month"(step) {
          // «Планы» and «Ревизии» read no month, so none may be chosen yet.
          const next = addMonthsIso(selection.month || host.city.businessDate().slice(0, 7), Number(step));
          // From "2030-12" a step of 1 gives "2031-01" and the date "2031-01-01".
          return choose({ month: next, date: `${next}-01`, isRunningDay: false });
        },
        "reg-new-day": (date) => choose({ date, month: date.slice(0, 7), isRunningDay: true }),
        "reg-date-shift": (days) => chooseDate(addDaysIso(selection.date, Number(days))),
        "reg-toggle-day": toggleDay,
        "reg-show-day": chooseDate,
        "reg-open-city": (city, { dataset }) =>
          enterCity(host, city, dataset.regRoute ?? "summary", dataset.regDate || selection.date),
        "reg-retry": () => read({ isForced: true }),
      },
      change: {
        "reg-date": (_mark, { value }) => chooseDate(value),
        "reg-person": (_value, field) => choose({ uid: field.value, date: "", isRunningDay: true }),
      },
    });
    addEventListener(
      "tarkel:network-regional-selected",
      ({ detail: { uid } }) => {
        // Accepts only an account number made of digits that differs from the selected one, so the
        // same person chosen twice does not lose the month held.
        if (!/^\d+$/.test(uid) || uid === selection.uid) return;
        // Nothing is painted or read here; the new person is taken up by the next repaint and
        // read. The selected month stays, while the date is cleared.
        month.forget();
        Object.assign(selection, { uid, date: "", isRunningDay: true });
      },
      { signal: host.signal },
    );

    return {
      openPaymentContext: createPaymentContext(region, month.settled),
      open(visit) {
        // Kept from the first opening until close clears it, so opening again in between does not
        // overwrite it.
        cityOnArrival ||= host.city.code();
        const asked = visit.params.get("tab") ?? "";
        if (isRegionView(asked)) {
          selection.view = asked;
          // It would undo the next choice at «Назад».
          history.replaceState(history.state, "", "#regional");
        }
        // The part is entered before it is painted, in the same order as when a view is chosen by
        // a click.
        openPart()?.enter?.();
        repaint();
        return read({ visit });
      },
      reload: ({ canContinue, currentSince }) => read({ quiet: true, isForced: true, canContinue, currentSince }),
      // Drafts are drawn as the fields' values, so a reload disturbs nobody who types.
      mergesEveryMs: 3500,
      liveCity: () => "",
      cityInView: () => (host.city.code() === cityOnArrival ? openPart()?.cityInView?.() : undefined),
      close() {
        cityOnArrival = "";
      },
    };
  },
});
