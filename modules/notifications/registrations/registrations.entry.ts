// The settings' tab «Заявки»: who asked to be let in as a photographer, and what became of it.
import type { Html } from "../../../contracts/html";
import type { LiveReloadContext } from "../../../contracts/live";
import type { Registration, RegistrationStatus, RegistrationsReply } from "../../../contracts/notifications";
import { defineEntry } from "../../../lib/define-entry";
import { paintCount } from "../../../lib/dom/count";
import { whileDisabled } from "../../../lib/dom/dom";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { parseTimestamp } from "../../../lib/domain/dates";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { exactTsRu } from "../../../lib/domain/moments";
import { formatPhone } from "../../../lib/domain/phone";
import { globals } from "../../../lib/globals";
import { asRecord, asRecords } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml, chipHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { queueCardHtml, queueHtml } from "../../../lib/screen/look/queue-card";
import { createRead } from "../../../lib/screen/read";
import { createDecisions, type Decision } from "./decide";
import "./registrations.css";

declare global {
  interface Globals {
    /** Reads the list, whose tab counts what waits. The settings' page must be there. */
    setupRegAdmin(context?: Partial<LiveReloadContext> & { quiet?: boolean }): Promise<boolean | undefined>;
    /** After a decision elsewhere. */
    refreshRegistrations(): Promise<boolean> | undefined;
  }
}

/**
 * The order is that of the filter's segments. Each value is at once the status of an item, the key
 * of its count and the mark of its button.
 */
const STATUSES: readonly { value: RegistrationStatus; label: string; empty: string }[] = [
  { value: "pending", label: "Ждут решения", empty: "Новых заявок нет" },
  { value: "approved", label: "Принятые", empty: "Принятых заявок пока нет" },
  { value: "rejected", label: "Отклонённые", empty: "Отклонённых заявок нет" },
];

/**
 * The card of a pending request has the two buttons, unless the server says canDecide is false;
 * when the field is absent, deciding is allowed. A decided one has a chip instead, and shows when
 * and by whom it was decided rather than when it was made.
 */
function cardHtml(registration: Registration): Html {
  const { id, fullName, cityTitle, phone, telegram, comment, status, createdAt, decidedAt, decidedBy } = registration;
  const when = (stamp: string) => exactTsRu(parseTimestamp(stamp));
  const handle = telegram && `@${telegram.replace(/^@/, "")}`;
  // Used only for decided requests; the value worked out for a pending one is thrown away.
  const chip = status === "approved" ? chipHtml("Принята", "good") : chipHtml("Отклонена", "bad");
  return queueCardHtml({
    key: id,
    face: { name: fullName },
    title: typed(fullName),
    reason: dotted([cityTitle, formatPhone(phone), handle].filter(Boolean).map((text) => typed(text))),
    body: html`${comment && html`<p>${typed(comment)}</p>`}
      <p class="note">${status === "pending" ? when(createdAt) : dotted([when(decidedAt), typed(decidedBy)])}</p>`,
    actions:
      status === "pending"
        ? registration.canDecide !== false &&
          html`${buttonHtml({ label: "Одобрить", icon: "check", kind: "main", marks: { "data-reg-approve": id, "data-requires-write": true } })}
            ${buttonHtml({ label: "Отклонить", marks: { "data-reg-reject": id, "data-requires-write": true } })}`
        : chip,
    marks: { "data-reg-id": id },
  });
}

export default defineEntry({
  offersQuietly: ["setupRegAdmin"],
  ifLoaded: ["refreshRegistrations"],
  // Everything below is shared by the two offered methods: one list read from the server, one
  // chosen status and one pair of click bindings.
  mount(host) {
    const elements = findElements({
      regCount: "element",
      regFilter: "element",
      regNotice: "element",
      regList: "element",
    });
    const decide = createDecisions(host);
    // Lives as long as the page does, so reloading the list keeps the chosen segment.
    let shown: RegistrationStatus = "pending";
    // A refusal of the right would erase what this device has saved.
    const isAllowed = () => !isHiringOnly(host.state.profile) && host.state.profile?.role !== "employee";
    // One request brings the items of all statuses with their counts. Without the right to see
    // them url gives undefined instead of a path.
    const read = createRead(host, {
      url: () => (isAllowed() ? "/api/registrations" : undefined),
      parse(reply) {
        const { items, counts } = reply as Partial<RegistrationsReply>;
        return { items: asRecords(items) as unknown as Registration[], counts: asRecord(counts) };
      },
      paint,
      notice: () => elements.regNotice,
      skeletonLines: 4,
      failure: "Не удалось загрузить заявки",
    });

    // Draws from read.data and shown alone, so it can be called at any time, also before the first
    // answer has come.
    function paint(): void {
      const { data } = read;
      // The tab counts what is pending, whichever segment is chosen, and 0 while nothing has been
      // read.
      paintCount(elements.regCount, Number(data?.counts.pending ?? 0));
      // Without data the list is emptied and the filter left as it is.
      if (!data) return void patch(elements.regList, html``);
      // The counts are the server's, not the length of the list. A missing one becomes 0: with
      // only pending: 3 given, the segments show 3, 0 and 0.
      const choices = STATUSES.map(({ value, label }) => ({ value, label, count: Number(data.counts[value] ?? 0) }));
      patch(
        elements.regFilter,
        segmentsHtml({ label: "Какие заявки показать", mark: "data-reg-status", chosen: shown, choices }),
      );
      const items = data.items.filter(({ status }) => status === shown);
      // The text for an empty list belongs to the chosen status.
      const title = STATUSES.find(({ value }) => value === shown)?.empty;
      patch(
        elements.regList,
        items.length
          ? queueHtml(items.map(cardHtml))
          : html`<div class="panel">${emptyHtml({ icon: "user-plus", title })}</div>`,
      );
    }

    async function press(id: string, decision: Decision, button: HTMLElement): Promise<void> {
      // The name serves only the question before a rejection; a request that has left the list
      // gives an empty one.
      const name = read.data?.items.find((registration) => registration.id === id)?.fullName ?? "";
      // Both buttons of the card, not just the pressed one, so that approval and rejection cannot
      // run side by side.
      const both = button.parentElement?.querySelectorAll("button") ?? [];
      // The question is asked inside decide, so the buttons are disabled while it is open too.
      const outcome = await whileDisabled([...both], () => decide(id, decision, name));
      // Called off or failed: nothing has changed, so nothing is read again.
      if (!outcome) return;
      globals.refreshNotifications();
      // The card is not moved by hand: the new answer brings its status and the counts together.
      await read.reload();
    }

    // Bound once on the container, before any button is painted, so repainting needs no new
    // binding.
    bindActions(host, elements.regFilter, {
      click: {
        "reg-status"(status) {
          // The mark was filled from STATUSES, which is what makes the cast hold.
          shown = status as RegistrationStatus;
          // No request is needed, as the items of the other statuses are here already.
          paint();
        },
      },
    });
    bindActions(host, elements.regList, {
      click: {
        "reg-approve": (id, button) => press(id, "approve", button),
        "reg-reject": (id, button) => press(id, "reject", button),
      },
    });

    return {
      async setupRegAdmin(context = {}) {
        // Painted before reading, so data from an earlier visit shows while the new answer is on
        // its way.
        paint();
        // Without the right this ends with false and no read. A quiet call passes its context on
        // to refresh; any other reloads.
        return isAllowed() && (context.quiet ? read.refresh(context) : read.reload(host));
      },
      refreshRegistrations: () => read.refresh(),
    };
  },
});
