// Whatever depends on how things stand is refused with 409, never 403 or 404: on that the client lets its intent go.
import type {
  AttendanceCandidatePage,
  AttendanceCityDuty,
  AttendanceQueuePage,
  MarkAck,
  ResponsibleAck,
} from "../../contracts/hiring-attendance";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readChoice, readText, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { pageOf } from "../ground/paging";
import { actorRefOf } from "../ground/profile";
import { isStaff, namedCity, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, calendarDateOf, timestamp } from "../ground/world";
import { interviewCard } from "../hiring/cards";
import { interviewsOf } from "../hiring/records";
import { moveInterview } from "../hiring/workflow";
import { answersFor, assignmentOf, candidatesOf, dutyOf, dutyTrail, managesDuty } from "./duty";
import { questionOf, queueOf } from "./questions";

/**
 * An assertion signature: after the call the checker takes `found` or `question` as present. The
 * code is the same for each refusal made here, and only the message tells them apart.
 */
function demandStanding(holds: unknown, message: string): asserts holds {
  if (!holds) throw new Refusal(409, message, { code: "ATTENDANCE_CONFLICT" });
}

/**
 * `nextOffset` counts the items really returned: offset 40 with 7 items gives 47.
 */
function page<Item>({ input, account }: Call, all: readonly Item[]) {
  const { items, offset, hasMore } = pageOf(all, input);
  const actorPrincipal = actorRefOf(account);
  return { ok: true as const, actorPrincipal, items, offset, hasMore, nextOffset: offset + items.length };
}

/**
 * Only due questions are paged. The times come from the whole queue, so they don't depend on the
 * page asked for. `now` is handed over detached from its world, so it must work without `this`.
 */
function questionsPage(call: Call, cities: readonly City[]) {
  const { due, ...times } = queueOf(cities, call.world.now);
  return { ...page(call, due), ...times };
}

/**
 * Seeing a city is not enough: an administrator who isn't its named holder gets none of its
 * questions here.
 */
function ownCities({ world, account }: Call): City[] {
  return world.cities.filter((city) => answersFor(account, city));
}

/** What both commands stand on, and what both acknowledgements begin with. */
function admitCommand({ input, account }: Call, city: City) {
  const clientKey = readText(input.clientKey, "Ключ операции");
  // A missing key is a fault of the request itself, not of how things stand, hence 400 and not
  // 409.
  if (!clientKey) throw new Refusal(400, "Нет ключа отправки");
  const actorPrincipal = actorRefOf(account);
  demandStanding(input.expectedActorPrincipal === actorPrincipal, "Отправка сделана под другим аккаунтом");
  // With the duty at revision 3, a command made from a page that showed 2 stops here, before
  // anything is changed.
  demandStanding(
    readWhole(input.expectedAssignmentRevision, "Ревизия") === dutyOf(city).revision,
    "Ответственного за город уже изменили",
  );
  return { ok: true as const, clientKey, actorPrincipal };
}

/**
 * The body names no city, so every city is searched. The write's own steps then check the account
 * against the city found here.
 */
function askedInterview({ world, input }: Call) {
  const id = asText(input.interviewId);
  const [found] = world.cities.flatMap((city) =>
    interviewsOf(city).flatMap((record) => (record.id === id ? { city, record } : [])),
  );
  demandStanding(found, "Собеседование не найдено");
  return found;
}

export const routes = [
  read("GET /api/hiring/attendance/pending", {
    who: isStaff,
    find: noCity,
    reply: (call): AttendanceQueuePage => ({
      ...questionsPage(call, ownCities(call)),
      subjectPrincipal: actorRefOf(call.account),
      enforcement: "assigned_only",
      policyPendingCities: visibleCities(call.world, call.account).flatMap((city) =>
        dutyOf(city).since ? [] : city.code,
      ),
    }),
  }),
  read("GET /api/hiring/attendance/city", {
    who: isStaff,
    find: namedCity,
    // Not filtered by who answers: a colleague may read the questions while `canAnswer` is false.
    reply: (call, { city }): AttendanceCityDuty => ({
      ...questionsPage(call, [city]),
      city: city.code,
      cityTitle: city.title,
      assignment: assignmentOf(city),
      canManageDuty: managesDuty(call.account),
      canAnswer: answersFor(call.account, city),
    }),
  }),
  read("GET /api/hiring/attendance/candidates", {
    who: isStaff,
    find: namedCity,
    reply(call, { city }): AttendanceCandidatePage {
      // Whoever may not manage the duty gets an empty page, not a refusal.
      const people = (managesDuty(call.account) ? candidatesOf(city) : [])
        .map((account) => ({ principal: actorRefOf(account), displayName: account.fullName || account.login }))
        .sort((one, other) => one.displayName.localeCompare(other.displayName, "ru"));
      return { ...page(call, people), city: city.code, serverNowUTC: timestamp(call.world.now()) };
    },
  }),
  write("POST /api/hiring/attendance/mark", {
    who: isStaff,
    find: askedInterview,
    apply(call, found): MarkAck {
      const { input, account, world } = call;
      const { city, record } = found;
      const phase = readChoice(input.phase, "Этап", ["interview", "first_exit"]);
      const value = readChoice(input.value, "Отметка", ["attended", "no_show"]);
      const acknowledged = admitCommand(call, city);
      demandStanding(answersFor(account, city), "За собеседования города отвечает другой человек");
      // Worked out anew from the record. Once a meeting is marked as completed, its phase is
      // "first_exit" or there is no question at all, so a late answer about the meeting fails the
      // next check.
      const question = questionOf(city, record);
      demandStanding(
        question?.phase === phase &&
          question.status === input.expectedStatus &&
          question.workflowRevision === input.expectedWorkflowRevision,
        "Карточку собеседования уже изменили",
      );
      // A meeting at 14:00 can be marked from 15:00 city time. One without an hour counts as
      // 23:59, so from 00:59 of the next day.
      demandStanding(Date.parse(question.dueAtUtc) <= world.now(), "Время отметки ещё не наступило");
      const outcome = value === "attended" ? "completed" : "no_show";
      moveInterview(call, found, phase === "interview" ? { status: outcome } : { firstExitAttendance: value });
      // Read only after the move, because `question` still holds the status and revision from
      // before it.
      const { status, workflowRevision, firstExitAttendance } = record;
      return {
        ...acknowledged,
        operation: { interviewId: record.id, status, workflowRevision, firstExitAttendance },
        interview: interviewCard(found),
        assignmentRevision: dutyOf(city).revision,
        nextQuestion: queueOf(ownCities(call), world.now).due[0] ?? null,
      };
    },
  }),
  write("PATCH /api/hiring/attendance/responsible", {
    who: managesDuty,
    find: namedCity,
    apply(call, { city }): ResponsibleAck {
      const { input } = call;
      const duty = dutyOf(city);
      const acknowledged = admitCommand(call, city);
      // Only an explicit null takes the person away. Anything else has to match a present
      // candidate.
      const principal = input.responsiblePrincipal === null ? null : asText(input.responsiblePrincipal);
      demandStanding(
        principal === null || candidatesOf(city).some((account) => actorRefOf(account) === principal),
        "Этот человек не может отвечать за собеседования города",
      );
      const startsControl = principal && input.backlogPolicy === "from_today";
      // Once set, the day never moves. If control began on the 10th and another person is named on
      // the 20th, interviews since the 10th are still asked about. It is the calendar day, not the
      // business date: at 02:00 on the 11th it is already the 11th.
      const since = duty.since || (startsControl ? calendarDateOf(city) : "");
      const note = { action: "hiring.responsible" } as const;
      // The revision rises only when `changed` reports a change, so naming the same person again
      // does not make other open pages outdated.
      if (dutyTrail.changed(call, city, note, () => Object.assign(duty, { principal, since }))) duty.revision += 1;
      return { ...acknowledged, city: city.code, operationRevision: duty.revision, assignment: assignmentOf(city) };
    },
  }),
];
