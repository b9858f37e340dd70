/*
 * Checks that a reply breaking a rule is refused with the message the person is shown, and that
 * the delay between reads stays within its limits. The refusal cases lay a small change over an
 * otherwise complete reply, so the expected text tells which check caught it.
 */
import { expect, test } from "vitest";
import { overdueMeeting } from "./attendance.fixture";
import type { AttendanceIntent } from "./journal";
import { delayUntil } from "./reads";
import { acceptAck, acceptQueue } from "./replies";

// The first case claims more pages but stays at offset 0, where at least 1 is required.
test.each([
  [{ hasMore: true, nextOffset: 0 }, {}, "Некорректная страница очереди"],
  [{ enforcement: "everybody" }, {}, "Не подтверждён ответственный"],
  [{}, { dueAtUtc: "2100-01-01T00:00:00Z" }, "Вопрос вне текущего назначения"],
  [{}, { responsiblePrincipal: "tg:7" }, "Вопрос вне текущего назначения"],
  [{}, { scheduledAtLocal: "вчера" }, "Некорректный вопрос сервера"],
  [{}, { phase: "first_exit", status: "completed", firstExitAttendance: undefined }, "Стадия карточки изменилась"],
])("a queue page with %j %j is refused whole", async (ofPage, ofQuestion, problem) => {
  const { assign, queueOf } = overdueMeeting();
  await assign("manager");
  const reply = await queueOf("manager");
  expect(() => acceptQueue({ ...reply, ...ofPage, items: [{ ...reply.items[0], ...ofQuestion }] }, 0)).toThrow(problem);
});

// The command expects revision 4, so an operation at 4 or 5 would pass and 6 is one too far.
test.each([
  [{ operationRevision: 6 }, "Назначение не подтверждено"],
  [{ clientKey: "another" }, "Нет точного подтверждения команды"],
])("an acknowledgement with %j proves nothing", (change, problem) => {
  const body = { city: "a", responsiblePrincipal: null, expectedActorPrincipal: "tg:1", clientKey: "key" };
  const intent: AttendanceIntent = {
    kind: "responsible",
    scopeKey: "s",
    body: { ...body, expectedAssignmentRevision: 4 },
  };
  const reply = { ...body, actorPrincipal: "tg:1", operationRevision: 4, assignment: { ...body, revision: 9 } };
  // The unchanged reply must pass first; otherwise the throw below could come from something other
  // than the change.
  acceptAck(reply, intent);
  expect(() => acceptAck({ ...reply, ...change }, intent)).toThrow(problem);
});

test("the next read follows the next question, but never in a fast loop", () => {
  expect([30_000, 300_000, 1, 0, -5, undefined].map(delayUntil)).toEqual([30_000, 60_000, 250, 60_000, 60_000, 60_000]);
});
