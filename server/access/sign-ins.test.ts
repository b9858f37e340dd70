/*
 * Drives an in-process server through its HTTP routes to check who may set whose login and
 * password, and what follows for sessions, passkeys, revisions and a regional manager's cities.
 * Each test calls `start` for its own server, so a renamed or closed account does not leak into
 * the next test. Requests go through `api(login)`, while `account(login)` and `world` look
 * straight into the stored state, which the replies do not show. Accounts are looked up by their
 * present login, so the order of renames within a test matters.
 */
import { expect, test } from "vitest";
import type { RegistrationDecisionReply } from "../../contracts/notifications";
import { passwordMatches } from "../ground/passwords";
import { startInProcess } from "../in-process";
import { type Passkey, passkeysOf } from "../passkeys/records";
import { registrationsOf } from "../registrations/records";

const LIST = "/api/admin/staff-credentials";
/**
 * Nobody has this login at the start, and both values pass the format checks, so a test that
 * overrides one field is refused for that field alone.
 */
const SIGN_IN = { login: "larin", password: "первый пароль" };

/**
 * Only the fields these tests look at. `_securityCredentialCurrent` is there just for a sign-in
 * the caller may set, so its presence serves as the flag.
 */
interface Row {
  accountKey: string;
  login: string;
  protected: boolean;
  employee_id?: string;
  credentialVersion?: number;
  _securityCredentialCurrent?: unknown;
}

function start() {
  const server = startInProcess();
  const rows = async (login = "owner") => (await server.api(login).get<{ items: Row[] }>(LIST)).body.items;
  // The target's id is looked up when the call is made, so after a rename the next call must use
  // the new login. `fields` comes last and overrides the defaults one by one.
  const setFor = (target: string, fields: object = {}, actor = "owner") =>
    server.api(actor).post(`/api/admin/staff-credentials/${server.account(target).id}/set`, { ...SIGN_IN, ...fields });
  return { ...server, rows, setFor };
}

test("an approved photographer gets a sign-in, and may only choose a password with it", async () => {
  const { api, account, rows } = start();
  const approved = await api("owner").post<RegistrationDecisionReply>("/api/registrations/701/approve");
  const { employeeId } = approved.body.registration;
  // Approval makes an employee but no account yet, hence the empty login and version 0.
  expect((await rows()).find(({ employee_id }) => employee_id === employeeId)).toMatchObject({
    accountKey: `emp:${employeeId}`,
    login: "",
    protected: false,
    credentialVersion: 0,
  });
  // The staff route would not do here: it looks for an existing account, and this person has none
  // until the first password is set.
  const path = `/api/admin/employee-credentials/${employeeId}/set`;
  expect((await api("owner").post(path, SIGN_IN)).status).toBe(200);
  const made = account("larin");
  expect([await passwordMatches(SIGN_IN.password, made.password), made.cities, made.rights]).toEqual([
    true,
    ["severogorsk"],
    { mustChangePassword: true },
  ]);
  const person = api("larin");
  // Until a password of their own is chosen, another write such as the profile is refused.
  // `setOwnPassword` then clears the flag.
  expect((await person.post("/api/my/profile", { phone: "+79005550000" })).status).toBe(403);
  const chosen = { password: "свой пароль", password_repeat: "свой пароль" };
  expect((await person.post("/api/my/password", chosen)).status).toBe(200);
  expect((await person.get("/api/me")).body.user).toMatchObject({ role: "employee", mustChangePassword: false });
});

test("a password set for somebody ends their sign-ins everywhere, also those by a bound device", async () => {
  const { api, account, setFor, world } = start();
  const device = api("manager");
  // Admin's passkey is the control: only manager's may disappear when manager's password is set.
  const keys = ["manager", "admin"].map((login) => ({ account: account(login), id: login, label: "", createdAt: 0 }));
  passkeysOf(world).push(...(keys as Passkey[]));
  expect((await setFor("manager", { login: "gromova", expectedRevision: 0 })).status).toBe(200);
  expect((await device.get("/api/me")).status).toBe(401);
  expect(account("gromova").rights.mustChangePassword).toBe(true);
  expect(passkeysOf(world).map(({ id }) => id)).toEqual(["admin"]);
  // The first set raised the revision from 0 to 1, so a page that still expects 0 is out of date.
  expect((await setFor("gromova", { expectedRevision: 0 })).status).toBe(409);
});

// Each row spoils one thing in a request that would otherwise pass. The photographer gives 404
// because the staff route passes over accounts tied to an employee.
test.each<[actor: string, target: string, fields: object, status: number]>([
  ["admin", "manager", {}, 403],
  ["observer", "manager", {}, 403],
  ["owner", "owner", {}, 422],
  ["owner", "photographer", {}, 404],
  ["owner", "manager", { login: "admin" }, 422],
  ["owner", "manager", { login: "я" }, 400],
  ["owner", "manager", { password: "short" }, 400],
  ["owner", "manager", { expectedActorId: "5" }, 409],
])("%s may not set a sign-in for %s with %j", async (actor, target, fields, status) => {
  const { account, setFor } = start();
  // Copied before the request, because `account` hands out the live object. An unchanged hash
  // proves that the password was not replaced either.
  const { login, password } = account(target);
  expect((await setFor(target, fields, actor)).status).toBe(status);
  expect(account(target)).toMatchObject({ login, password });
});

test("an owner's password is set by no other user manager either", async () => {
  const { account, setFor } = start();
  // With this right admin gets past the 403, so the 422 comes from the check on owners. In the
  // table above, the owner is stopped earlier for being the caller.
  account("admin").rights.can_manage_users = true;
  expect((await setFor("owner", {}, "admin")).status).toBe(422);
});

test("a new account has its role and cities, and neither a second login nor an owner can be made", async () => {
  const { api, account } = start();
  const body = { fullName: "Нина Рудина", role: "manager", cities: ["aksai"], ...SIGN_IN };
  const make = (fields: object, actor = "owner") => api(actor).post("/api/admin/accounts", { ...body, ...fields });
  expect((await make({})).status).toBe(200);
  expect(account("larin")).toMatchObject({ fullName: "Нина Рудина", role: "manager", cities: ["aksai"] });
  // The first repeats "larin", by now taken. The other two use a free login, so the role and the
  // empty city list are what refuse them.
  const refused = [{}, { login: "second", role: "owner" }, { login: "second", cities: [] }];
  expect(await Promise.all(refused.map(async (fields) => (await make(fields)).status))).toEqual([422, 400, 400]);
  expect((await make({ login: "second" }, "admin")).status).toBe(403);
  expect((await api("larin").get("/api/me")).body.user).toMatchObject({ mustChangePassword: true });
});

test("only who manages users is offered other people's sign-ins", async () => {
  const { rows } = start();
  expect((await rows("admin")).filter((row) => row._securityCredentialCurrent)).toEqual([]);
  const offered = (await rows()).filter((row) => row._securityCredentialCurrent).map(({ login }) => login);
  expect(offered).not.toContain("owner");
  // The empty login stands for a photographer who has no account yet.
  expect(offered).toEqual(expect.arrayContaining(["manager", "photographer", ""]));
});

test("a regional manager's cities stay theirs under a new login, and do not go to the old one's next owner", async () => {
  const { api, account, setFor } = start();
  // Kept as an object, not looked up again, so that `person.login` at the end shows both renames
  // reached the same account.
  const person = account("regional");
  const held = async (login: string) =>
    (await api(login).get<{ user: { regional_cities: string[] } }>("/api/me")).body.user.regional_cities;
  const cities = await held("regional");
  // Two empty lists would be equal too, and the comparisons below would prove nothing.
  expect(cities).not.toEqual([]);
  expect((await api("regional").post("/api/me/login", { login: "d.orlov", currentPassword: "demo" })).status).toBe(200);
  expect(await held("d.orlov")).toEqual(cities);
  // Manager takes the login that was just given up, and must not inherit the cities with it.
  expect((await setFor("manager", { login: "regional" })).status).toBe(200);
  expect((await setFor("d.orlov", { login: "orlov" })).status).toBe(200);
  expect([await held("regional"), await held("orlov"), person.login]).toEqual([[], cities, "orlov"]);
  const [city] = (await api("owner").get<{ cities: { id: string }[] }>("/api/cities?all=1")).body.cities;
  expect((await api("owner").send("PATCH", `/api/cities/${city?.id}`, { title: "Северогорск" })).status).toBe(200);
});

test("the login that a city pays before somebody has it is given, and never taken", async () => {
  const { api, setFor, switches, world } = start();
  // Makes a city pay a login that need not belong to anybody yet.
  const name = (regional_tg: string) => api("owner").send("PATCH", "/api/cities/1", { regional_tg });
  expect((await name("Newcomer")).status).toBe(200);
  // Today is still theirs, although it is not closed yet.
  switches.setClock(world.now() + 24 * 3_600_000);
  expect((await name("regional2")).status).toBe(200);
  const take = (login: string) => api("manager").post("/api/me/login", { login, currentPassword: "demo" });
  // Choosing one's own login is refused while a city awaits it, even written as "Newcomer" there.
  // "gromova" is neither held nor awaited.
  expect([(await take("newcomer")).status, (await take("gromova")).status]).toEqual([409, 200]);
  // A user manager may hand out the awaited login, since `readFreeLogin` looks only at existing
  // accounts.
  expect((await setFor("regional2", { login: "newcomer" })).status).toBe(200);
});

test("a new password lets in whoever had been locked out, and so does an approved request", async () => {
  const { api, account, world } = start();
  const { employeeId } = account("photographer");
  const [home] = world.cities;
  const [request] = home ? registrationsOf(home) : [];
  // Gives the request the photographer's own phone, so that approving it concerns this person and
  // not a new one.
  Object.assign(request ?? {}, { phone: home?.employees.find(({ id }) => id === employeeId)?.phone });
  const credentials = `/api/admin/employee-credentials/${employeeId}/set`;
  // Access is revoked anew in each round, so the second way in cannot pass on the work of the
  // first.
  for (const letIn of [
    () => api("owner").post(credentials, { ...SIGN_IN, login: "photographer" }),
    () => api("manager").post(`/api/registrations/${request?.id}/approve`),
  ]) {
    await api("manager").post(`/api/employees/${employeeId}/revoke-access`);
    expect(account("photographer").isClosed).toBe(true);
    expect((await letIn()).status).toBe(200);
    expect(account("photographer").isClosed).toBe(false);
  }
});
