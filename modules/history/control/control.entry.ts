// The critical changes on the workday and in the inventory, with the dialogs that show, review and take back a change.
import type { AuditEvent } from "../../../contracts/history";
import { defineEntry } from "../../../lib/define-entry";
import { isRendered } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { actionLabel } from "../../../lib/domain/audit/actions";
import { type ShownEvent, shownEvents } from "../../../lib/domain/audit/merge";
import { placeOf } from "../../../lib/domain/audit/place";
import { MINUTE_MS } from "../../../lib/durations";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createModal } from "../../../lib/screen/modal";
import { openRecord } from "../../../lib/screen/open-record";
import { cityNameOf } from "../row";
import { cardsHtml } from "./cards";
import { createReviewDialog } from "./review";
import { changesInWords, createStrip, type StripKind } from "./strip";
import { createUndo } from "./undo";
import { createEventWrites } from "./writes";
import "./control.css";

declare global {
  interface Globals {
    /** The strip of that screen: at most one read in 45 seconds, unless forced. `currentSince` is the live refresh's. */
    loadAuditContext(
      kind: StripKind,
      force?: boolean,
      options?: { quiet?: boolean; currentSince?: number },
    ): Promise<unknown> | undefined;
    /** To the record of a change, or to the change itself where the record is gone. */
    openAuditSource(event: AuditEvent): Promise<unknown> | undefined;
    /** Asks an approver what was checked, and closes the change or the case that it speaks of. */
    reviewAuditChange(event: ShownEvent): Promise<unknown> | undefined;
    /** Asks first. True once the server has done it; a queued undo answers false. */
    undoAuditChange(event: ShownEvent): Promise<boolean | undefined>;
  }
}

/** What the dialog is open for. */
type Subject = StripKind | ShownEvent;

export default defineEntry({
  offers: ["openAuditSource", "reviewAuditChange", "undoAuditChange"],
  offersQuietly: ["loadAuditContext"],
  // Sets up one shared dialog, two strips and the writes for as long as the screen lives. The
  // strips and writes get `repaint` and `readAgain` before these appear in the text, which works
  // because function declarations are hoisted.
  mount(host) {
    const elements = findElements({
      auditContextDialog: "dialog",
      auditContextEyebrow: "element",
      auditContextTitle: "element",
      auditContextBody: "element",
    });
    // Either the name of a strip, whose current list is then looked up at each painting, or one
    // event held as it was handed over. Closing the dialog does not clear it.
    let subject: Subject | undefined;
    const modal = createModal(host, elements.auditContextDialog);
    const strips = {
      workday: createStrip(host, "workday", repaint),
      inventory: createStrip(host, "inventory", repaint),
    };
    const bound = new WeakSet<Element>();
    // The two callbacks differ in cost: `settled` reads the visible strips from the server again,
    // while `changed` only redraws the open dialog.
    const writes = createEventWrites(host, { settled: readAgain, changed: repaint });
    const review = createReviewDialog(host, writes, readAgain);
    const undo = createUndo(host, writes);

    // Asked anew each time, since the strip of a screen that is not on display should cause no
    // reading.
    const shownStrips = () => Object.values(strips).filter(({ element }) => isRendered(element()));

    function readAgain(): void {
      // Forced, to get past the 45 seconds between reads, and quiet. Nobody waits for the result
      // here.
      for (const strip of shownStrips()) void strip.load(true, true);
    }

    /** Without any news «только что» grows old. */
    function tellTime(): void {
      if (!document.hidden) for (const strip of shownStrips()) strip.repaint();
    }
    const clock = setInterval(tellTime, MINUTE_MS);
    // Without this the timer would go on ticking after the host has ended.
    host.signal.addEventListener("abort", () => clearInterval(clock));

    function bodyHtml() {
      const { cities } = host.state;
      if (!subject) return html``;
      // A string names a strip; anything else is the event itself.
      if (typeof subject !== "string") {
        // Only those who may decide anything about a change get its baseline.
        const canReview = globals.canApprove() && subject._offlineCurrent !== undefined;
        const decisions = { canReview, isWaiting: writes.isWaiting };
        // For a single event the saves are its raw events: one merged out of three gives 3 − 1 = 2
        // in the overview's note.
        return cardsHtml([subject], subject._rawEvents.length, cities, decisions);
      }
      const strip = strips[subject];
      const [shown, failure] = [strip.shown(), strip.failure()];
      // Asked before the list, so a failed read shows its message even where an earlier list is
      // still at hand. After that come not yet loaded, loaded but empty, and the cards.
      if (failure) return emptyHtml({ icon: "cloud-off", title: "История не загрузилась", text: failure.message });
      if (!shown) {
        const text = "Сейчас подтяну журнал и покажу было / стало.";
        return emptyHtml({ icon: "history", title: "Загружаю изменения", text });
      }
      if (!shown.items.length) {
        const place = subject === "workday" ? "За этот рабочий день" : "По текущему городу";
        return emptyHtml({ icon: "shield-check", title: "Изменений нет", text: `${place} в журнале нет правок.` });
      }
      const decisions = { canReview: strip.canReview(), isWaiting: writes.isWaiting };
      return cardsHtml(shown.items, shown.saves, cities, decisions);
    }

    function repaint(): void {
      // Strips and writes call this at times of their own, so a closed dialog is left alone.
      if (modal?.isOpen()) patch(elements.auditContextBody, bodyHtml());
    }

    function show(next: Subject): void {
      subject = next;
      const strip = typeof next === "string" && strips[next];
      paintText(elements.auditContextTitle, strip ? "Контроль изменений" : "Что именно изменилось");
      paintText(elements.auditContextEyebrow, strip ? strip.title() : "История изменений");
      // Opening has to come before painting, because `repaint` does nothing while the dialog is
      // closed. Scrolling back comes last, so that a long list seen earlier does not leave the new
      // one halfway down.
      modal.open();
      repaint();
      elements.auditContextBody.scrollTo(0, 0);
      // Reads only when the strip has nothing yet. It is not awaited, so the dialog stands there
      // with its loading text meanwhile.
      if (strip && !strip.shown()) void strip.load(true);
    }

    function eventOf(id: string): ShownEvent | undefined {
      // For a strip this is the list as it is now. An event that a reload has taken out is not
      // found, and the click on its old card then does nothing.
      const own = typeof subject === "object" ? [subject] : subject ? strips[subject].shown()?.items : [];
      // Compared as text, since the id comes from an attribute in the markup.
      return own?.find((event) => String(event.id) === id);
    }

    async function reviewAuditChange(event: ShownEvent): Promise<void> {
      // Falls back to the host's city when the event yields no city name.
      const subtitle = `${actionLabel(event.action, event.detail)} · ${cityNameOf(event, host.state.cities) || host.city.title()}`;
      review.open({ title: "Закрыть изменение", subtitle, events: [event] });
    }

    function reviewOne(id: string): void {
      const event = eventOf(id);
      if (!event) return;
      // The event is already in hand, so the dialog can make way for the review, which is a dialog
      // of its own.
      modal.close();
      void reviewAuditChange(event);
    }

    function reviewAll(kind: StripKind): void {
      // Takes the unresolved ones of the whole list, including those past the number of cards
      // drawn. A strip that has not been read counts as having none, and the toast says so instead
      // of opening an empty review.
      const events = strips[kind].shown()?.items.filter((event) => !event.review?.resolved) ?? [];
      if (!events.length) return void host.toast("Нет открытых изменений", "info");
      review.open({
        title: kind === "inventory" ? "Закрыть изменения инвентаризации" : "Закрыть изменения рабочего дня",
        subtitle: `${changesInWords(events.length)} · ${strips[kind].title()}`,
        events,
      });
    }

    async function openAuditSource(event: AuditEvent): Promise<void> {
      const arrival = await openRecord(host, placeOf(event, host.state.cities));
      // Either the record is on the screen or the way there was broken off; in both cases the
      // dialog must not open on top.
      if (arrival === "shown" || arrival === "stopped") return;
      if (arrival === "missing") {
        host.toast("Точная запись уже удалена или изменилась. Показываю сохранённый контекст.", "info");
      }
      // An event that carries raw events has been merged already and is shown as it is. A plain
      // one goes through `shownEvents` first, because the cards read `_rawEvents`; if nothing
      // comes out, no dialog opens.
      const [shown] = "_rawEvents" in event ? [event as ShownEvent] : shownEvents([event]);
      if (shown) show(shown);
    }

    bindActions(host, elements.auditContextDialog, {
      click: {
        "audit-event-resolve": reviewOne,
        "audit-goto-event": async (id) => {
          const event = eventOf(id);
          // Closes even when the event is no longer found, and before the journey to the record,
          // which the dialog would otherwise cover.
          modal.close();
          if (event) await openAuditSource(event);
        },
      },
    });

    /** Each strip is in its own screen's markup, which may come later than this. */
    function bindStrip(kind: StripKind): void {
      const strip = strips[kind].element();
      // Binding the same element twice would run each click twice. The set holds elements and not
      // kinds, so a strip drawn anew is bound again, and being weak it does not keep the old one
      // alive.
      if (!strip || bound.has(strip)) return;
      bound.add(strip);
      bindActions(host, strip, {
        click: {
          "audit-context-open": () => show(kind),
          "audit-context-refresh": () => strips[kind].load(true),
          "audit-context-resolve": () => reviewAll(kind),
        },
      });
    }

    return {
      async loadAuditContext(kind, force, options) {
        // Tried at each call and not once at mount, as the strip's markup may not have been there
        // then.
        bindStrip(kind);
        // Without the right to see the history nothing is read; the strip is only repainted and
        // the promise gives undefined.
        if (globals.canSeeHistory()) return strips[kind].load(force, options?.quiet, options?.currentSince);
        strips[kind].repaint();
      },
      openAuditSource,
      reviewAuditChange,
      undoAuditChange: undo,
    };
  },
});
