// A newcomer's checklist, which an administrator ticks off. Nothing of it waits on the device.
import type { Newcomer, OnboardingChecklist } from "../../../contracts/onboarding";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { restoreValue } from "../../../lib/dom/patch-fields";
import { dottedDate } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { avatarHtml } from "../../../lib/screen/look/person";
import { saveField, seenTexts, typeAgain } from "../../../lib/screen/mine-or-theirs";
import { createModal } from "../../../lib/screen/modal";
import { isFailed, type Outcome, report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { statusLook } from "../format";
import { checklistHtml, parseChecklist, withStep } from "./checklist";
import { createTemplateEditor } from "./template";
import "../../../lib/screen/look/editor.css";

export default defineEntry({
  offers: ["openOnboarding"],
  // Everything below shares one path and one read. openOnboarding points them at an employee;
  // ticks and notes both go through setOnboardingStep, which writes to that path and brings the
  // list up to date from the answer or by a reload.
  mount(host) {
    const elements = findElements({
      onboardingDialog: "dialog",
      onbAvatar: "element",
      onbName: "element",
      onbSub: "element",
      onbProgressLabel: "element",
      onbProgressPct: "element",
      onbBar: "element",
      onbNotice: "element",
      onbBody: "element",
    });
    /** The open employee's. It stays when the dialog closes, because closing commits a note that is being typed. */
    let path: string | undefined;

    function renderOnboarding(shown: OnboardingChecklist | undefined): void {
      // A cleared checklist counts as 0 of 0 and empties the body.
      const { done = 0, total = 0 } = shown ?? {};
      // An empty checklist is not complete, though 0 >= 0 would say so.
      const isComplete = total > 0 && done >= total;
      paintText(elements.onbProgressLabel, `${done} из ${total}`);
      // For a total of 0 the && stops before the division and prints 0%; 3 of 7 prints 43%.
      paintText(elements.onbProgressPct, `${total && Math.round((done * 100) / total)}%`);
      patch(elements.onbBar, meterHtml({ value: done, of: total, tone: isComplete ? "good" : "info" }));
      patch(elements.onbBody, shown ? checklistHtml(shown) : html``);
    }

    const modal = createModal(host, elements.onboardingDialog);
    const command = createCommand(host, { failure: "Ошибка", keyField: false });
    const checklist = createRead(host, {
      url: () => path,
      parse: parseChecklist,
      paint: renderOnboarding,
      notice: () => elements.onbNotice,
      skeletonLines: 4,
      failure: "Ошибка",
    });
    // The editor is handed the reload, so that it can refresh the checklist.
    const template = createTemplateEditor(host, checklist.reload);

    /** Writes go out in turn: the click that ticks a step is also the one that commits the note beside it. */
    async function setOnboardingStep(
      stepId: string,
      write: (send: (change: object) => Promise<Outcome>) => Promise<Outcome | undefined>,
      undo?: (isOpen: boolean) => void,
    ): Promise<void> {
      // Kept for the whole write, because another employee may be opened while it waits; the
      // change still goes to the person it was made for.
      const asked = path;
      if (!asked) return;
      const outcome = await write((change) => command.send({ path: asked, body: { step_id: stepId, ...change } }));
      // Reported before the path is compared, so the outcome is told even when another employee is
      // open by now. What follows touches the list and must not run for someone else's.
      if (outcome) report(host, outcome);
      if (asked !== path) return;
      // A press that has been made since shows already, and its own answer follows.
      if (outcome?.kind === "accepted" && !command.isSending()) checklist.amend(() => parseChecklist(outcome.reply));
      const isOpen = outcome?.kind === "ignored";
      // With no outcome, an ignored write or a failed one, the server is asked what really holds.
      // undo runs only if that reload succeeds, so it can rely on fresh data.
      if ((!outcome || isOpen || isFailed(outcome)) && (await checklist.reload())) undo?.(isOpen);
    }

    const showStep = (id: string, done: boolean) => checklist.amend((shown) => withStep(shown, id, done));

    /** Shown at once: the next press takes it back, whether or not it is saved by then. */
    function toggleStep(id: string, button: HTMLElement): Promise<void> {
      // The wanted state is the opposite of what the button shows at the press, which may itself
      // be a tick not yet saved.
      const [asked, done] = [path, button.ariaChecked !== "true"];
      showStep(id, done);
      return setOnboardingStep(id, async (send) => {
        const outcome = await send({ done });
        // Taken back before the reload that follows, so a wrong tick does not stay if that reload
        // fails too. The path is compared because these may no longer be the same person's steps.
        if (isFailed(outcome) && asked === path) showStep(id, !done);
        return outcome;
      });
    }

    const seen = seenTexts(elements.onbBody, host.signal);
    bindActions(host, elements.onbBody, {
      click: { "onb-toggle": toggleStep },
      change: {
        "onb-note"(id, field) {
          // Both texts are taken at the moment of the change, since the field may be repainted
          // before undo needs them.
          const texts = { mine: field.value, seen: seen(field) };
          const save = (send: (change: object) => Promise<Outcome>) => saveField(host, "note", texts, send);
          // Runs after a successful reload, so the note in checklist.data is the server's. If it
          // equals the typed text, the save did arrive; otherwise the earlier seen text is set
          // back as the one to compare with.
          return setOnboardingStep(id, save, (isOpen) => {
            restoreValue(field);
            // It may have been saved, and only the answer was lost.
            const isSaved = checklist.data?.steps.some((step) => step.step_id === id && step.note === texts.mine);
            if (!isSaved) seen(field, texts.seen);
            // The typed text returns to the field only after an ignored write; after a failed one
            // the field stays as restored.
            if (isOpen) void typeAgain(field, texts.mine);
          });
        },
      },
    });

    async function openOnboarding({ id, full_name: name, status, hired_at }: Newcomer): Promise<void> {
      if (!globals.isAdminUser()) return;
      const { label, tone } = statusLook(status);
      // Without this the steps of the previous employee would stand under the new name until the
      // answer came.
      checklist.clear();
      // From here on, writes still under way for the previous employee no longer match the path
      // and leave the list alone. The encoding keeps an id with a slash in one segment.
      path = `/api/employees/${encodeURIComponent(id)}/onboarding`;
      patch(elements.onbAvatar, avatarHtml({ name }));
      paintText(elements.onbName, name || "—");
      patch(
        elements.onbSub,
        html`${chipHtml(label, tone)}${hired_at && html` · <span>принят ${dottedDate(hired_at)}</span>`}`,
      );
      template.hide();
      // Opened before the load, so the dialog is already there while the checklist is on its way.
      modal.open();
      await checklist.load();
    }

    return { openOnboarding };
  },
});
