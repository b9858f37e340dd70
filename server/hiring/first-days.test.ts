/*
 * Takes one candidate through the server's own API, from lead to interview, hire and booked
 * shifts, and compares what the day plan shows for three days running. The clock is moved by hand,
 * and after each move the manager answers whatever attendance questions are pending. The same
 * expected rows are compared at three moments, so a later answer or check must not disturb the
 * plan of any of those days. Each case starts its own server, since the steps build on the state
 * left by the ones before.
 */
import { expect, test } from "vitest";
import type { LeadsReply } from "../../contracts/hiring";
import type { AttendanceQuestion, AttendanceQueuePage, MarkAck } from "../../contracts/hiring-attendance";
import { addDaysIso } from "../../lib/domain/dates";
import { planAt } from "../day-plan/plan.fixture";
import { actorRefOf } from "../ground/profile";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { interviewsOf } from "./records";

const city = "severogorsk";
const name = "Игнат Рогов";
const phone = "+7 900 111-22-33";
const dayAfter = (days: number) => addDaysIso(TEST_DATE, days);

/** The manager answers for the interviews, and each question as soon as it comes. */
async function answeringManager() {
  const server = startInProcess();
  const [manager, regional] = [server.api("manager"), server.api("regional")];
  const principalOf = (login: string) => actorRefOf(server.account(login));
  // Sent along with each write: a key of its own, and the principal of the account that writes.
  const keyed = (login: string) => ({
    clientKey: `duty:${crypto.randomUUID()}`,
    expectedActorPrincipal: principalOf(login),
  });
  // The regional names the manager as responsible first, and answerAll then marks as that manager.
  await regional.send("PATCH", "/api/hiring/attendance/responsible", {
    ...keyed("regional"),
    city,
    responsiblePrincipal: principalOf("manager"),
    expectedAssignmentRevision: 0,
    backlogPolicy: "from_today",
  });
  const answerAll = async () => {
    const { items } = (await manager.get<AttendanceQueuePage>("/api/hiring/attendance/pending")).body;
    const asked: string[] = [];
    // The queue starts with one question at most and grows inside the loop: for...of over an array
    // also visits what is pushed during the walk. Each answer brings the next question, and a null
    // ends it.
    const queue: (AttendanceQuestion | null)[] = items.slice(0, 1);
    for (const question of queue) {
      if (!question) break;
      // Questions about other people are answered as well, but only this person's phases are
      // returned for the comparison.
      if (question.name === name) asked.push(question.phase);
      const { interviewId, phase, status, workflowRevision, assignmentRevision } = question;
      const { body } = await manager.post<MarkAck>("/api/hiring/attendance/mark", {
        ...keyed("manager"),
        interviewId,
        phase,
        value: "attended",
        expectedStatus: status,
        expectedWorkflowRevision: workflowRevision,
        expectedAssignmentRevision: assignmentRevision,
      });
      queue.push(body.nextQuestion);
    }
    return asked;
  };
  // The hour is given at the offset +03:00, so comes(0, "20:01") is one minute past eight in the
  // evening there on the test date.
  const comes = (day: number, time: string) =>
    server.switches.setClock(Date.parse(`${dayAfter(day)}T${time}:00+03:00`));
  return { server, manager, answerAll, comes };
}

// hiredIn is the number of days from the test date to the date on the card.
test.each([
  ["a newcomer who is hired at once", { hiredIn: 0, isBack: false, isQuick: false }],
  ["a newcomer who is hired for tomorrow", { hiredIn: 1, isBack: false, isQuick: false }],
  ["a newcomer whose first check comes before the question", { hiredIn: 1, isBack: false, isQuick: true }],
  ["somebody who comes back after months", { hiredIn: 0, isBack: true, isQuick: false }],
])("%s stands in the plan of each of their days, from the lead on", async (_who, { hiredIn, isBack, isQuick }) => {
  const { server, manager, answerAll, comes } = await answeringManager();
  const { employees } = cityByCode(server.world, city);
  const former = employees.find(({ status }) => status === "fired");
  // A fired employee of the seed takes the candidate's name and phone, so that the person who
  // comes back already has a card.
  if (isBack && former) Object.assign(former, { fullName: name, phone });
  const attribution = { sourceCode: "avito", attributionVersion: 1 };
  // The lead's number is written differently from the interview's. They must still meet: the check
  // below expects a single lead of this name, already scheduled.
  await manager.post("/api/leads", { city, name, phone: "89001112233", ...attribution });
  const candidate = { city, name, phone, ...attribution, scheduledDate: TEST_DATE, time: "19:00" };
  expect((await manager.post("/api/interviews", candidate)).status).toBe(200);
  const { leads } = (await manager.get<LeadsReply>(`/api/leads?city=${city}`)).body;
  expect(leads.filter((lead) => lead.name === name)).toMatchObject([{ status: "scheduled" }]);

  // The interview is at 19:00, so at 20:01 it can be asked about. The answer is what makes it a
  // held one before the hire.
  comes(0, "20:01");
  expect(await answerAll()).toEqual(["interview"]);
  const interview = interviewsOf(cityByCode(server.world, city)).find((each) => each.name === name);
  const card = { city, full_name: name, phone, level_code: isBack ? "SH" : "P", status: "active" };
  // With the id of the former card the same employee is taken on again. Without it a new card is
  // made.
  const hire = { ...card, hired_at: dayAfter(hiredIn), interviewId: interview?.id, ...(isBack && { id: former?.id }) };
  const employeeId = (await manager.post("/api/employees", hire)).body.id;
  // Both shifts are booked before the first look at the plan, and none is booked for the test date
  // itself.
  for (const day of [1, 2]) {
    const booking = { slot_date: dayAfter(day), slot_time: "11:00", status: "confirmed" };
    await manager.post("/api/shift-slots", { city, name, ...booking });
  }

  // The plan is prepared before it is read. The result is one triple for each row of this
  // employee, so an empty list means that they are not in that day's plan.
  const standing = async (day: number) => {
    const { send, read } = planAt({ date: dayAfter(day) }, server);
    await send("prepare_workflow");
    return (await read()).roster
      .filter(({ person }) => person.employeeId === employeeId)
      .map(({ roleKind, plannedStartLocal, sourceState }) => [roleKind, plannedStartLocal, sourceState.needsReview]);
  };
  // One entry for each day. Day 0 is empty even for those whose card is dated that day, as their
  // first booking is on day 1. A newcomer is "pd" on day 1 and "employee" on day 2; whoever comes
  // back is "employee" on both.
  const ways = [[], [[isBack ? "employee" : "pd", "11:00", false]], [["employee", "11:00", false]]];
  const eachDay = async () => [await standing(0), await standing(1), await standing(2)];
  expect([await answerAll(), await eachDay()]).toEqual([[], ways]);
  comes(1, "12:01");
  // A check under the employee's name shows that they came, so first_exit is no longer asked.
  if (isQuick) server.switches.deliverCheck({ employee: name, amount: 500 });
  expect([await answerAll(), await eachDay()]).toEqual([isQuick ? [] : ["first_exit"], ways]);
  // This check still falls on day 1, because the clock moves on only in the next step. On day 2
  // nothing more is asked about this person.
  server.switches.deliverCheck({ employee: name, amount: 700 });
  comes(2, "12:01");
  expect([await answerAll(), await eachDay()]).toEqual([[], ways]);
});
