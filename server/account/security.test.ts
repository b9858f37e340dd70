/*
 * Checks whose sessions each role sees and ends, against a server started afresh inside the
 * process for each case. The first test compares three views of the same rule: the session list,
 * the effect of revoking, and the sign-in history. The second takes a city away and expects the
 * sight of its people to go with it.
 */
import { expect, test } from "vitest";
import type { SecurityLoginItem, SecuritySessionItem } from "../../contracts/account-security";
import { type ApiClient, startInProcess } from "../in-process";

/**
 * Kept in alphabetical order: sign-ins follow it, and the expected lists are compared in it.
 */
const EVERYBODY = ["admin", "director", "manager", "observer", "owner", "photographer", "recruiter", "regional"];

async function sessionsOf(api: ApiClient): Promise<SecuritySessionItem[]> {
  return (await api.get<{ sessions: SecuritySessionItem[] }>("/api/security/sessions")).body.sessions;
}

test.each([
  ["owner", EVERYBODY],
  ["admin", ["admin", "manager", "photographer", "recruiter"]],
  ["regional", ["regional"]],
  ["observer", ["observer"]],
  ["photographer", ["photographer"]],
])("%s sees and can end the sessions of %j, and no others", async (login, overseen) => {
  const server = startInProcess();
  for (const person of EVERYBODY) server.signIn(person);
  // A copy of the list but with the same session objects, so a later revoke shows in them.
  const devices = [...server.world.sessions];
  const caller = server.api(login);
  const listed = (await sessionsOf(caller)).filter(({ current }) => !current);
  expect(listed.map(({ username }) => username).sort()).toEqual(overseen);

  // Refused requests are passed over here; the `revoked` flags below tell which ones took effect.
  for (const { id } of devices) await caller.post(`/api/security/sessions/${id}/revoke`);
  expect(devices.filter(({ revoked }) => revoked).map(({ account }) => account.login)).toEqual(overseen);

  const { logins } = (await caller.get<{ logins: SecurityLoginItem[] }>("/api/security/logins?limit=50")).body;
  const history = logins.map(({ username, revoked }) => [username, revoked]);
  // The caller's own session is the newest and still alive; the rest come in reverse order of
  // sign-in.
  expect(history).toEqual([[login, false], ...overseen.toReversed().map((person) => [person, true])]);
});

test("an administrator loses sight of a person with the city, and no reply carries a token", async () => {
  const server = startInProcess();
  const token = server.signIn("manager");
  const admin = server.api("admin");
  expect(JSON.stringify(await sessionsOf(admin))).not.toContain(token);

  server.switches.takeCity("admin", "severogorsk");
  expect(await sessionsOf(admin)).toMatchObject([{ username: "admin", current: true }]);
  expect((await admin.get(`/api/security/avatar?uid=${server.account("manager").id}`)).status).toBe(404);
});
