// An intent is in the journal before it is sent, and is sent again only by the person, under the same key.
import type { AttendanceValue } from "../../../contracts/hiring-attendance";
import { type Desk, Refused } from "./desk";
import { type AttendanceIntent, isIntent, writeJournal } from "./journal";
import type { Reads } from "./reads";
import { acceptAck } from "./replies";
import { demand } from "./values";

const NO_JOURNAL = "Недоступно безопасное сохранение ключа отправки";
const METHODS = { mark: "POST", responsible: "PATCH" };

/**
 * A new decision runs through `begin`, which journals it, and then `send`, which delivers and
 * settles it; a repeat enters at `send` with the intent already held. The `can…` functions change
 * no intent, so a view can use them while drawing to enable its buttons.
 */
export function createCommands(desk: Desk, reads: Reads) {
  const { state, around, render } = desk;

  function keep({ body }: AttendanceIntent, intents: AttendanceIntent[]): void {
    // Storage comes first: if the write fails, this throws and `state.pending` still matches what
    // is stored.
    demand(writeJournal(body.expectedActorPrincipal, intents), NO_JOURNAL);
    state.pending = intents;
  }

  /** A mark may go again when its question has left the queue: the server knows the key. */
  function canSend(intent: AttendanceIntent): boolean {
    // `includes` compares by identity, so an intent that has been settled, or replaced when the
    // journal was read again, can no longer be sent through an old reference.
    if (!desk.isSafe() || state.flight || !state.pending.includes(intent)) return false;
    if (intent.scopeKey !== state.context?.scopeKey) return false;
    if (intent.kind === "mark") return desk.isUsable("queueLease");
    return desk.isUsable("cityLease") && state.city?.city === intent.body.city && state.city.canManageDuty;
  }

  /** The server's reason, if it says that this intent can never apply. */
  async function deliver(intent: AttendanceIntent, isCurrent: () => boolean): Promise<string | undefined> {
    const headers = { "Content-Type": "application/json" };
    const init = { method: METHODS[intent.kind], headers, body: JSON.stringify(intent.body) };
    try {
      acceptAck(await desk.ask(intent.kind, init, isCurrent), intent);
      return undefined;
    } catch (failure) {
      // A 409 is a final answer, and its message is returned so that the intent can be settled.
      // Any other failure leaves the outcome open, so it is thrown on and the intent stays in the
      // journal.
      if (failure instanceof Refused && failure.status === 409) return failure.message;
      throw failure;
    }
  }

  function settle(intent: AttendanceIntent): void {
    const { kind, body } = intent;
    // Must be read before the queue is cleared below. A repeated mark may concern another meeting
    // than the one shown, and then the changed city is reported as null.
    const asked = state.queue?.question;
    const city = kind === "responsible" ? body.city : asked?.interviewId === body.interviewId ? asked.city : null;
    keep(
      intent,
      state.pending.filter((held) => held !== intent),
    );
    // What was read describes the time before the command. With the queue and the leases gone
    // nothing can be answered until a new read, which `wanted` asks for.
    Object.assign(state, { editor: undefined, queue: undefined, wanted: true });
    desk.dropLeases();
    around.changed(city);
  }

  async function send(intent: AttendanceIntent): Promise<void> {
    if (!canSend(intent)) {
      state.error = "Обновите права и карточку перед отправкой.";
      return render();
    }
    // Captured before the request, so that a change of person, rights, city or generation during
    // it is noticed. The failure of an outdated command is then not shown in the new context.
    const isCurrent = desk.capture();
    Object.assign(state, { flight: { kind: "write" }, error: undefined });
    render();
    try {
      const conflict = await deliver(intent, isCurrent);
      settle(intent);
      if (conflict) around.toast(conflict, "warn");
    } catch (failure) {
      if (isCurrent()) desk.fail(failure, { toast: true });
    }
    // Cleared even when the context has changed: outdating a write does not remove it, and a
    // flight left here would block every later command.
    state.flight = undefined;
    reads.schedule();
    render();
    reads.pump();
  }

  async function begin(kind: AttendanceIntent["kind"], fields: object): Promise<void> {
    const { context } = state;
    try {
      demand(context && state.journalOK && "randomUUID" in crypto, NO_JOURNAL);
      const signed = { expectedActorPrincipal: context.actorPrincipal, clientKey: `duty:${crypto.randomUUID()}` };
      // Typed as unknown so that `isIntent` really has to check it. The journal thus never takes
      // an entry that it would reject as damaged when read back.
      const intent: unknown = { kind, scopeKey: context.scopeKey, body: { ...fields, ...signed } };
      demand(isIntent(intent), "Некорректная команда");
      keep(intent, [...state.pending, intent]);
      await send(intent);
    } catch (failure) {
      desk.fail(failure, { toast: true });
      render();
    }
  }

  function canAnswer(): boolean {
    if (!desk.isUsable("queueLease") || state.flight || state.error) return false;
    const question = state.queue?.question;
    // An answer that is still unconfirmed blocks a new one for the same meeting, which would go
    // out under a different key.
    return question !== undefined && !desk.heldMark(question.interviewId);
  }

  async function answer(value: AttendanceValue): Promise<void> {
    const question = canAnswer() && desk.isSafe() && state.queue?.question;
    if (!question) return;
    await begin("mark", {
      interviewId: question.interviewId,
      phase: question.phase,
      value,
      expectedStatus: question.status,
      expectedWorkflowRevision: question.workflowRevision,
      expectedAssignmentRevision: question.assignmentRevision,
    });
  }

  function canSave(): boolean {
    const isUsable = desk.isUsable("cityLease");
    const { editor, city, flight } = state;
    if (flight || !isUsable || !editor || !city?.canManageDuty || desk.heldResponsible(city.city)) return false;
    // An empty draft means nobody and needs no list. Any other principal must be among the
    // candidates loaded so far.
    const isKnown = !editor.draft || editor.options.some(({ principal }) => principal === editor.draft);
    // If editing began at revision 1 and a later read brings 2, saving is disabled: the choice was
    // made against an assignment that no longer holds.
    return isKnown && editor.revision === city.assignment.revision;
  }

  async function saveAssignment(): Promise<void> {
    const { editor, city } = state;
    if (!canSave() || !desk.isSafe() || !editor || !city) return;
    // For an empty draft this is an empty string, and spreading it adds no field. That fits the
    // journal's rules, which accept a backlog policy only together with a principal.
    const startsControl = editor.draft && city.assignment.enforcementStatus === "pending_policy";
    await begin("responsible", {
      city: city.city,
      responsiblePrincipal: editor.draft || null,
      expectedAssignmentRevision: editor.revision,
      ...(startsControl && { backlogPolicy: "from_today" }),
    });
  }

  return { canSend, send, canAnswer, answer, canSave, saveAssignment };
}

export type Commands = ReturnType<typeof createCommands>;
