// The modal question. It comes on any screen, until it is answered or put off.
import type { AttendanceQuestion } from "../../../contracts/hiring-attendance";
import type { Host } from "../../../contracts/host";
import { html } from "../../../lib/dom/html";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import type { Commands } from "./commands";
import { createPainter } from "./controls";
import type { Desk } from "./desk";
import { putOff } from "./put-off";
import { mayWorkOn, type QuestionView, questionHtml } from "./question-markup";
import type { Reads } from "./reads";

function keyOf({ interviewId, phase, workflowRevision }: AttendanceQuestion): string {
  return [interviewId, phase, workflowRevision].join(":");
}

export function createQuestion(host: Host, dialog: HTMLDialogElement, desk: Desk, reads: Reads, commands: Commands) {
  const { state } = desk;
  const draw = createPainter(dialog);
  // Not locked: that would also ask before a reload, which loses nothing.
  const modal = createModal(host, dialog, { mayClose: async () => false, backdrop: false, closed });
  let shown: { question: AttendanceQuestion; contextGeneration: number } | undefined;

  /** Nothing of the candidate stays in the page. If the browser closed it, the question comes back. */
  function closed(): void {
    shown = undefined;
    draw(html``);
    queueMicrotask(desk.render);
  }

  function viewOf(question: AttendanceQuestion): QuestionView {
    const intent = desk.heldMark(question.interviewId);
    const held = intent && {
      canSend: commands.canSend(intent),
      isUnderOtherRights: intent.scopeKey !== state.context?.scopeKey,
    };
    return { question, held, error: state.error, isBusy: state.flight !== undefined, canAnswer: commands.canAnswer() };
  }

  function render(): void {
    const { queue, error, flight, paused, editor, contextGeneration } = state;
    if (shown && shown.contextGeneration !== contextGeneration) modal.close();
    // A failure is told over the question that was on screen, also when the queue no longer holds it.
    const question = queue?.question ?? (error || flight ? shown?.question : undefined);
    if (!question || paused) return void (shown && modal.close());
    // One that waited for a field may have been answered elsewhere meanwhile: the read under way will tell.
    if (!shown && (editor || !desk.isSafe() || (flight && !desk.isUsable("queueLease")))) return;
    const isNew = !shown || keyOf(shown.question) !== keyOf(question);
    shown = { question, contextGeneration };
    draw(questionHtml(viewOf(question)));
    modal.open();
    if (isNew) dialog.querySelector("h2")?.focus({ preventScroll: true });
  }

  function press(control: string): unknown {
    if (control === "refresh") return reads.refresh();
    if (!shown) return;
    if (control === "later") {
      putOff(shown.question);
      state.queue = undefined;
      modal.close();
      return reads.refresh();
    }
    const held = desk.heldMark(shown.question.interviewId);
    if (control === "retry") return held && commands.send(held);
    state.paused = mayWorkOn(viewOf(shown.question));
    return desk.render();
  }

  bindActions(host, dialog, {
    click: {
      "ha-control": press,
      // The second half of a double click would fall on the next question.
      "ha-answer": (value, _button, { detail }) =>
        detail < 2 && commands.answer(value === "attended" ? value : "no_show"),
    },
  });
  dialog.addEventListener(
    "keydown",
    (event) => {
      const isRepeated = event.repeat && ["Enter", " "].includes(event.key);
      if (isRepeated || event.key === "Escape") event.preventDefault();
    },
    { signal: host.signal },
  );
  return { render };
}
