import type { Reply } from "../../../contracts/reply";
import { isReferrerPickPending } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { type Answer, exchange } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { server } from "../../../lib/net/direct";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { judgeAnswer } from "../../../lib/screen/outcome";
import { TAKE_OUT_REFUSED } from "../../../lib/screen/refused-writes";
import { hasBeenRefused } from "../commands/outbox";
import { engine, host, state } from "../page";
import { paintBoard } from "../view/board";
import { BEHIND_REFUSED } from "../writes";
import { buildShiftsPayload, type Ends, hasColleagueChanged, typedPerShift, withEnds } from "./commit-rules";
import { updateDayStatusBadge } from "./day-status";
import { captureDay, isStillChosen } from "./open-day";
import { TERMS_CHANGED, type TermsChoice } from "./terms";

/** A colleague changed the day first. The person has been told, and the day has been read again. */
export class DayConflict extends Error {}

/** A check, or the person's own typing, came before the commit. The day has been read again, and nobody need be asked. */
export class DayMovedOn extends Error {}

/** Somebody has to say by which terms the day is paid. */
export class TermsChanged extends Error {
  constructor(readonly changes: unknown) {
    super("the day's terms have changed");
  }
}

/** The server may have done it all the same: only the day itself can tell. */
export class Unanswered extends Error {}

export function noAnswer(cause: unknown): never {
  throw new Unanswered("no answer", { cause });
}

/** Throws the words of a refusal. */
export function confirmed(answer: Answer, failure: string): Reply {
  const outcome = judgeAnswer(answer, "", { failure });
  if (outcome.kind === "accepted") return outcome.reply;
  throw outcome.kind === "unanswered" ? new Unanswered(outcome.message) : new Error(outcome.message);
}

function personalScope(): string | undefined {
  return globalThis.TarkelOfflineResources?.scope();
}

async function requireEverythingSent(): Promise<void> {
  const day = captureDay();
  const scope = personalScope();
  const { dayId } = state;
  // A device whose storage cannot be read has sent each sum directly, and must not keep the day open. The rows know what waits.
  const outbox = await globalThis.TarkelPWA?.actionsSnapshot?.().catch(() => undefined);
  if (personalScope() !== scope || !isStillChosen(day) || state.dayId !== dayId) {
    throw new Error("Аккаунт или рабочий день изменились. Сверьте данные перед сохранением.");
  }
  const queued = outbox?.pending.filter(
    ({ meta, body }) =>
      meta.kind === "operation-command" &&
      meta.personalScope === scope &&
      body.entityKey === `workday:${dayId}` &&
      body.expectedCity === day.city,
  );
  if (queued?.some(hasBeenRefused)) throw new Error(`${BEHIND_REFUSED}. ${TAKE_OUT_REFUSED}`);
  if (queued?.length || engine.hasPendingWorkdayWrites()) {
    throw new Error(
      "Не все изменения рабочего дня подтверждены сервером. Очередь и черновик сохранены; дождитесь синхронизации перед закрытием.",
    );
  }
}

function adoptCommittedDay(reply: Reply): void {
  const { id, status } = asRecord(reply.day);
  if (typeof id === "string" || typeof id === "number") state.dayId = id;
  if (typeof reply.revision === "number") state.dayRevision = reply.revision;
  state.dayStatus = status === "closed" ? "closed" : "open";
  state.dayClosedPersisted = status === "closed";
  // A read that was under way during the commit still says "open".
  engine.noteWorkdayWrite();
  updateDayStatusBadge(asText(status), asNumber(reply.count));
  paintBoard();
}

/**
 * Closes the day: replaces its shifts on the server and fixes the salaries. It is never queued and never repeated
 * by itself. Rejects with the words to show.
 */
export async function commitWorkDay(terms: TermsChoice, ends: Ends): Promise<Reply> {
  await requireEverythingSent();
  const plan = engine.planToClose();
  if (plan <= 0) throw new Error("Перед закрытием впиши план города — без плана день не закрывается");
  const undecided = state.rows.findIndex(isReferrerPickPending) + 1;
  if (undecided) throw new Error(`В выходе №${undecided} выбери, кто привёл сотрудника, или сними галочку.`);

  const day = captureDay();
  const commit = {
    city: day.city,
    date: day.date,
    plan,
    status: "closed",
    // No earlier: a closing that is refused leaves everybody at work.
    shifts: buildShiftsPayload(withEnds(state.rows, ends)),
    expectedRevision: state.dayRevision,
    terms,
  };
  // The browser may send it twice over a broken connection. Without a key the second would look like a colleague's change.
  const headers = { "Content-Type": "application/json", "Idempotency-Key": newClientKey() };
  const init = { method: "POST", headers, body: JSON.stringify(commit) };
  const [typed, since] = [typedPerShift(state.rows), Date.now()];
  const answer = await exchange(server, "/api/work-day/commit", init).catch(noAnswer);

  if (answer.reply.code === "DAY_PLAN_UNRESOLVED" && isStillChosen(day)) {
    await globals.openDayPlan({ ...day, focus: "roster" });
    throw new Error(answer.reply.error || "Отметьте итог каждого человека в плане, затем закройте смену.");
  }
  if (answer.reply.code === TERMS_CHANGED) throw new TermsChanged(answer.reply.changes);
  if (answer.response.status === 409 || answer.reply.conflict) {
    const newsText = "Пока смена закрывалась, в ней появились новые данные. Проверь их и повтори закрытие.";
    // The rows on screen are another day's, and say nothing of this one.
    if (!isStillChosen(day)) throw new Error(newsText);
    const isRead = await engine.mergeServerShifts(true);
    if (isRead && !hasColleagueChanged(typed, state.rows, since)) {
      throw new DayMovedOn(newsText);
    }
    host.toast("День изменён другим пользователем. Локальные правки сохранены.");
    throw new DayConflict("День изменён другим пользователем. Проверь данные и повтори закрытие.");
  }
  const reply = confirmed(answer, "Ошибка");
  if (isStillChosen(day)) adoptCommittedDay(reply);
  return reply;
}
