/*
 * Drives the account-access endpoints of an in-process server and checks who may see, change or
 * lose a role and cities. The tests start their own servers and shape accounts through switches or
 * directly in the world. Writes then go through `change` and are checked by status, by the list
 * that a given caller sees, or on the account itself. The expected revision is the sum of the
 * target's and the caller's own, so a test that writes repeatedly has to count its earlier saves.
 */
import { expect, test } from "vitest";
import type { AccountAccess } from "../../contracts/account-access";
import { cityByCode } from "../ground/rights";
import { type InProcessServer, startInProcess } from "../in-process";

const LIST = "/api/admin/staff-credentials";
const SAVE = "/api/admin/account-access";
const [HOME, PRIMORSK, AKSAI] = ["severogorsk", "primorsk", "aksai"];

async function listFor(server: InProcessServer, login: string): Promise<AccountAccess[]> {
  return (await server.api(login).get<{ items: AccountAccess[] }>(LIST)).body.items;
}

/**
 * Sends a save that would pass for two accounts still at revision 0. `fields` is spread last, so a
 * case can replace any default, even the action. A person with an employee record is named by that
 * record, since the server matches the reference exactly.
 */
function change(server: InProcessServer, actor: string, target: string, fields: object) {
  const { accountId, employeeId } = server.account(target);
  return server.api(actor).post(SAVE, {
    action: "save",
    targetRef: employeeId ? `emp:${employeeId}` : `a:${accountId}`,
    expectedActorId: server.account(actor).id,
    expectedRevision: 0,
    cities: [HOME],
    ...fields,
  });
}

test.each(["manager", "regional", "recruiter", "observer", "photographer"])("%s sees no accounts", async (login) => {
  expect((await startInProcess().api(login).get(LIST)).status).toBe(403);
});

// The statuses come from different steps. A wrong `expectedActorId` gives 409 before the target is
// looked up, and a wrong revision gives 409 once the target is known: 0 + 0 is not 7. The
// photographer is refused with 403 because that role is not among the grantable ones.
// "constructor" must fail the role check first, since a plain object lookup would find an
// inherited member under that name.
test.each<[actor: string, target: string, fields: object, status: number]>([
  ["manager", "recruiter", {}, 403],
  ["regional", "manager", {}, 403],
  ["admin", "owner", {}, 403],
  ["admin", "admin", {}, 403],
  ["admin", "regional", {}, 403],
  ["admin", "observer", {}, 403],
  ["admin", "director", {}, 403],
  ["admin", "manager", { cities: [HOME, AKSAI] }, 403],
  ["admin", "manager", { role: "admin" }, 403],
  ["admin", "manager", { cities: [PRIMORSK], expectedRevision: 7 }, 409],
  ["admin", "manager", { cities: [PRIMORSK], expectedRevision: undefined }, 409],
  ["admin", "manager", { cities: [PRIMORSK], expectedActorId: 1 }, 409],
  ["owner", "owner", { role: "manager" }, 403],
  ["owner", "photographer", { role: "admin" }, 403],
  ["owner", "manager", { role: "owner" }, 400],
  ["owner", "manager", { role: "constructor" }, 400],
])("%s is refused for %s with %j", async (actor, target, fields, status) => {
  const server = startInProcess();
  // The owner manages users and so sees everybody, which lets the comparison catch a write to any
  // listed account, not just to the target.
  const before = await listFor(server, "owner");
  expect((await change(server, actor, target, fields)).status).toBe(status);
  expect(await listFor(server, "owner")).toEqual(before);
});

test("an administrator neither sees nor touches a person's other cities, and may repeat the write", async () => {
  const server = startInProcess();
  // The administrator does not see Aksai, so of the manager's two cities one is shared and one is
  // only counted: 2 - 1 = 1.
  server.switches.grantCity("manager", AKSAI);
  const seen = async () => (await listFor(server, "admin")).find(({ login }) => login === "manager");
  expect(await seen()).toMatchObject({ cities: [HOME], otherCities: 1, protected: false });

  // Both calls carry the same `clientKey`. The second still sends revision 0 although the first
  // raised it to 1, and is answered as a repeat instead of a conflict.
  const takeAll = () => change(server, "admin", "manager", { cities: [], clientKey: "one" });
  expect([(await takeAll()).body, (await takeAll()).body]).toEqual([{ ok: true }, { ok: true, dedup: true }]);
  // An empty list clears only the cities that the caller sees, so Aksai stays. With no shared city
  // left, the manager drops out of the administrator's list.
  expect([server.account("manager").cities, await seen()]).toEqual([[AKSAI], undefined]);
  // The answer is 404 and not 403: somebody out of sight is treated as if they did not exist.
  expect((await change(server, "admin", "manager", { expectedRevision: 1 })).status).toBe(404);
});

test("a form filled before its administrator got a city cannot take that city away", async () => {
  const server = startInProcess();
  server.switches.grantCity("manager", AKSAI);
  // This raises the administrator's own revision to 1. Their form still says 0 while the server
  // now expects 0 + 1. Without that sum the save would pass and drop Aksai, which the
  // administrator now sees but the form never offered.
  await change(server, "owner", "admin", { cities: [HOME, PRIMORSK, AKSAI] });
  expect((await change(server, "admin", "manager", { cities: [HOME, PRIMORSK] })).status).toBe(409);
});

test("a new role replaces the old rights and ends the sessions; a new city ends none", async () => {
  const server = startInProcess();
  // Both clients are taken before the changes, because the test is about sessions that are already
  // open.
  const device = server.api("observer");
  const manager = server.api("manager");
  await change(server, "owner", "manager", { cities: [HOME, AKSAI] });
  await change(server, "owner", "observer", { role: "recruiter" });
  expect([(await manager.get("/api/me")).status, (await device.get("/api/me")).status]).toEqual([200, 401]);
  // A fresh client gets in again. The rights are replaced as a whole, so nothing of the observer's
  // remains beside the recruiter's.
  expect((await server.api("observer").get("/api/me")).body.user).toMatchObject({
    hiring_only: true,
    can_view_all: false,
    read_only_admin: false,
    cities: [HOME],
  });
});

test("the right to approve, which no role brings, goes with the old role and comes back with it", async () => {
  const server = startInProcess();
  const roles = ["recruiter", "regional", "manager"];
  const rights = [];
  // Each save raises the director's revision by one, so the index of the role is also the revision
  // to expect: 0, 1, 2.
  for (const [expectedRevision, role] of roles.entries()) {
    expect((await change(server, "owner", "director", { role, expectedRevision })).status).toBe(200);
    rights.push(server.account("director").rights.can_approve === true);
  }
  // The first change notes "manager" as the role that held the right. Recruiter and regional do
  // not match it, and the third save does.
  expect(rights).toEqual([false, false, true]);
  expect((await server.api("director").get("/api/dir-summary?month=2026-07")).status).toBe(200);
  // The counterpart: an account that never had the right does not gain it by becoming a manager.
  await change(server, "owner", "admin", { role: "manager" });
  expect(server.account("admin").rights).not.toHaveProperty("can_approve");
});

test("a new city for somebody leaves them their archived one, whose last months they are still paid for", async () => {
  const server = startInProcess();
  const archived = server.world.cities.find(({ code }) => code === PRIMORSK);
  if (archived) archived.isArchived = true;
  server.account("manager").cities = [HOME, PRIMORSK];
  expect((await change(server, "owner", "manager", { cities: [HOME, AKSAI] })).status).toBe(200);
  // Primorsk was not in the request and is kept because it is archived. The order is that of the
  // world's cities, not of the request.
  expect(server.account("manager").cities).toEqual([HOME, PRIMORSK, AKSAI]);
});

test.each(["manager", "recruiter"])(
  "whoever loses their last city is signed out and let in again with a city: %s",
  async (login) => {
    const server = startInProcess();
    const account = server.account(login);
    // Their last months there are still to be paid.
    account.cities = [HOME, PRIMORSK];
    // An archived city stays on the account but does not keep it open, so losing Severogorsk
    // counts as losing the last one.
    Object.assign(cityByCode(server.world, PRIMORSK), { isArchived: true });
    const device = server.api(login);
    expect((await device.get("/api/me")).status).toBe(200);
    expect((await change(server, "owner", login, { cities: [] })).status).toBe(200);
    expect([(await device.get("/api/me")).status, account.cities]).toEqual([401, [PRIMORSK]]);
    const row = (await listFor(server, "owner")).find((one) => one.login === login);
    expect(row?.isClosed).toBe(true);
    // Revision 1 follows from the save that closed the account. The default city, Severogorsk,
    // opens it again.
    expect((await change(server, "owner", login, { expectedRevision: 1 })).status).toBe(200);
    expect((await server.api(login).get("/api/me")).status).toBe(200);

    // The other way to lose the last city. Two saves have gone before, hence revision 2, and this
    // time a city's administrator does it.
    const city = { action: "revoke_city", city: HOME, expectedRevision: 2 };
    expect((await change(server, "admin", login, city)).status).toBe(200);
    expect(account.isClosed).toBe(true);
  },
);

test("a manager who has lost their last city has neither the staff's chat nor the company's documents any more", async () => {
  const server = startInProcess();
  const manager = server.api("manager");
  const paths = ["/api/team-chat/rooms/staff/messages", "/api/documents/browse", "/api/posts"];
  const answers = async () => Promise.all(paths.map(async (path) => (await manager.get(path)).status));
  expect(await answers()).toEqual([200, 200, 200]);
  // The switch takes the city without a save, so the session stands and the answers are 403, not
  // 401.
  server.switches.takeCity("manager", HOME);
  expect(await answers()).toEqual([403, 403, 403]);
});
