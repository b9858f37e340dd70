/*
 * Sets up the world that the attendance tests share: an in-process server whose first seeded
 * meeting in the city is moved to 16:42. The returned helpers act on that one server through its
 * API, giving the duty to a login or reading the login's pending queue.
 */
import type { AttendanceQueuePage } from "../../../contracts/hiring-attendance";
import { actorRefOf } from "../../../server/ground/profile";
import { cityByCode } from "../../../server/ground/rights";
import { interviewsOf } from "../../../server/hiring/records";
import { startInProcess } from "../../../server/in-process";

export const CITY = "severogorsk";
export const MARK = { path: "/api/hiring/attendance/mark" };
export const RESPONSIBLE = { path: "/api/hiring/attendance/responsible" };

/** It is 18:42, and one of today's meetings began two hours ago. */
export function overdueMeeting() {
  const server = startInProcess();
  const [meeting] = interviewsOf(cityByCode(server.world, CITY));
  if (!meeting) throw new Error("The seed has no interview");
  meeting.time = "16:42";
  const principalOf = (login: string) => actorRefOf(server.account(login));
  // Without further arguments the regional login assigns against revision 0, which fits a city
  // that has had no assignment yet. A null login passes through `&&` as null and takes the duty
  // away.
  const assign = (login: string | null, revision = 0, by = "regional") =>
    server.api(by).send("PATCH", RESPONSIBLE.path, {
      city: CITY,
      responsiblePrincipal: login && principalOf(login),
      expectedAssignmentRevision: revision,
      expectedActorPrincipal: principalOf(by),
      clientKey: `duty:${crypto.randomUUID()}`,
      backlogPolicy: "from_today",
    });
  const queueOf = async (login: string) =>
    (await server.api(login).get<AttendanceQueuePage>("/api/hiring/attendance/pending")).body;
  return { server, meeting, principalOf, assign, queueOf };
}
