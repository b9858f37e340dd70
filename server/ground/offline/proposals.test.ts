/*
 * Plays a device that saved a read, queued a protocol 3 command on it and sends it later, against
 * a server in the same process. Each maker prepares records on a fresh server and returns a
 * Proposal, whose closures look at and change that server's world. setUp saves the read, wraps the
 * proposal's body in a command and returns a function that sends it. The table's test then runs
 * every proposal on one server, and on a second one where a colleague was faster, if the proposal
 * has such a change. The read has to come before those changes, or the command would already know
 * of them.
 */
import { expect, test } from "vitest";
import { sha256Hex } from "../../../lib/canonical-json";
import { actorOf } from "../../../lib/domain/offline-actor";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { listedExpenses } from "../../expenses/records";
import { type InProcessServer, startInProcess } from "../../in-process";
import { passkeysOf } from "../../passkeys/records";
import { payoutsTo } from "../../payroll/records";
import { profileOf } from "../profile";
import { cityByCode } from "../rights";

const CITY = "severogorsk";
/** The first bytes of a picture are all that its type is told by. */
const PICTURE = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 0, 16, 74, 70, 73, 70, 0, 1]);

type Reply = Record<string, unknown>;

/**
 * The closures are bound to the server that the maker was given, so each run needs a Proposal of
 * its own.
 */
interface Proposal {
  login?: string;
  operation: string;
  /** The read that the device has saved. */
  source: string;
  method?: "DELETE";
  path: string;
  /**
   * Only what the direct write would take; setUp adds the members of the envelope.
   */
  body: Reply;
  /** Where the reply itself is not the context. */
  standing?(reply: Reply): { current: unknown; entityKey: string };
  /** What the proposal is about, as the server has it. */
  state(): unknown;
  /** A colleague's change of the same thing, after the read. Without it nothing outdates the proposal. */
  overtake?(): unknown;
  /** A colleague's change of something else under the same baseline. */
  beside?(): unknown;
  /** Somebody without the right. */
  stranger?: string;
}

const cityOf = (server: InProcessServer) => cityByCode(server.world, CITY);

/**
 * The person already has two payouts when the device reads, so the command adds a third to a list
 * that is not empty.
 */
async function payout(server: InProcessServer): Promise<Proposal> {
  const [person, other] = cityOf(server).employees;
  const pay = (id = "") =>
    server.api("admin").post("/api/payroll/payout", { city: CITY, employee_id: id, month: "2026-07", amount: 500 });
  // As for the month's first two decades.
  for (const id of [person?.id, person?.id]) await pay(id);
  return {
    operation: "payroll.payout",
    source: `/api/finance/offline-context?kind=payroll&city=${CITY}`,
    path: "/api/payroll/payout",
    body: { city: CITY, employee_id: person?.id, month: "2026-07", amount: 1000.5, note: "" },
    // The latest payout's amount: 500 before the command, 1000.5 after it.
    state: () => payoutsTo(cityOf(server), person?.fullName ?? "", "2026-07").at(-1)?.amount,
    overtake: () => pay(person?.id),
    // Falls under the same payroll baseline of the city, but concerns another employee, so the
    // command must still go through.
    beside: () => pay(other?.id),
    stranger: "recruiter",
  };
}

/**
 * Takes the read and the stranger from `payout` and replaces the rest.
 */
async function payoutNote(server: InProcessServer): Promise<Proposal> {
  const api = server.api("admin");
  const ofPayout = await payout(server);
  const [first, second] = cityOf(server).employees.map(({ id }) => id);
  const pay = async (employee_id = "") =>
    asText(
      asRecord(
        (await api.post<Reply>("/api/payroll/payout", { city: CITY, employee_id, month: "2026-07", amount: 500 })).body
          .payout,
      ).id,
    );
  // Made after those of `payout`, so the first person's new payout is the last in the list, where
  // state() looks for the note.
  const [id, other] = [await pay(first), await pay(second)];
  const note = (payout_id: string) => api.post("/api/payroll/payout/note", { city: CITY, payout_id, note: "чужой" });
  return {
    ...ofPayout,
    operation: "payroll.note",
    path: "/api/payroll/payout/note",
    body: { city: CITY, payout_id: id, note: "аванс" },
    state: () => payoutsTo(cityOf(server), cityOf(server).employees[0]?.fullName ?? "", "2026-07").at(-1)?.note,
    overtake: () => note(id),
    beside: () => note(other),
  };
}

/**
 * `city` only chooses which read the device saved, one city's or the "personal" one. The expenses
 * come from CITY either way.
 */
function decision(city: string) {
  return (server: InProcessServer): Proposal => {
    // Needs two pending expenses there: one to decide on and one for the colleague to decide
    // beside it.
    const [mine, other] = listedExpenses(cityOf(server)).filter(({ approval }) => approval === "pending");
    // The owner rejects while the command approves, so the final state shows whose decision
    // stands.
    const decide = (id = "") => server.api("owner").post(`/api/expenses/${id}/approval`, { approval: "rejected" });
    return {
      login: "director",
      operation: "expense.approval",
      source: `/api/finance/offline-context?kind=expenses&city=${city}`,
      path: `/api/expenses/${mine?.id}/approval`,
      body: { expense_id: mine?.id, approval: "approved" },
      state: () => mine?.approval,
      overtake: () => decide(mine?.id),
      beside: () => decide(other?.id),
      stranger: "manager",
    };
  };
}

function profile(server: InProcessServer): Proposal {
  const fields = { full_name: "Новое Имя", phone: "+79005550199", contact_telegram: "@new", email: "a@b.example" };
  return {
    operation: "profile.edit",
    source: "/api/profile/offline-context",
    path: "/api/profile",
    standing: ({ offlineCurrent }) => ({ current: offlineCurrent, entityKey: "profile:self" }),
    body: fields,
    state: () => server.account("manager").contacts,
    // Changes the name alone, which state() does not show: the conflict must come although no
    // contact has moved.
    overtake: () => server.api("manager").post("/api/profile", { full_name: "Другое Имя" }),
    stranger: "photographer",
  };
}

function credential(operation: "security.password" | "security.login") {
  return (server: InProcessServer): Proposal => {
    const account = server.account("manager");
    const isLogin = operation === "security.login";
    return {
      operation,
      source: `/api/security/offline-context?kind=credential&target=a:${account.accountId}`,
      path: isLogin ? "/api/me/login" : "/api/me/password",
      body: {
        currentPassword: "demo",
        ...(isLogin ? { login: "olga" } : { password: "new-password", passwordRepeat: "new-password" }),
      },
      // The revision is undefined until the first change of password. So a new password gives
      // ["manager", 1], and a new login ["olga", undefined].
      state: () => [account.login, account.passwordRevision],
      // Serves both operations: a login changed meanwhile must outdate a queued password too.
      overtake: () => server.api("manager").post("/api/me/login", { login: "elsewhere", currentPassword: "demo" }),
    };
  };
}

function session(server: InProcessServer): Proposal {
  // Opens one more session and picks it at once, while it is still the last in the list.
  server.signIn("manager");
  const other = server.world.sessions.at(-1);
  return {
    operation: "security.session-revoke",
    source: `/api/security/offline-context?kind=session&target=${other?.id}`,
    path: `/api/security/sessions/${other?.id}/revoke`,
    body: { sessionId: other?.id },
    state: () => other?.revoked,
  };
}

async function passkey(server: InProcessServer): Promise<Proposal> {
  const account = server.account("manager");
  // Put straight into the records, without a registration. The empty key is enough, as nothing
  // here signs in with it.
  passkeysOf(server.world).push({ id: "key-1", publicKey: {}, signCount: 0, account, label: "Ноутбук", createdAt: 0 });
  return {
    operation: "security.passkey-delete",
    source: "/api/security/offline-context?kind=passkey&target=key-1",
    method: "DELETE",
    path: "/auth/passkey/key-1",
    body: { credentialId: "key-1" },
    // A count, as the removed record can no longer be asked: 1 before the command, 0 after it.
    state: () => passkeysOf(server.world).length,
  };
}

function access(server: InProcessServer): Proposal {
  const target = server.account("manager");
  const targetRef = `a:${target.accountId}`;
  return {
    login: "owner",
    operation: "security.account-access",
    source: "/api/admin/staff-credentials",
    path: "/api/admin/account-access",
    // The reply lists many accounts, so the baseline is taken from the target's own row.
    standing({ items }) {
      const item = asRecords(items).find(({ accountKey }) => accountKey === targetRef);
      return { current: item?._securityAccountCurrent, entityKey: `security:account:${targetRef}` };
    },
    body: {
      targetRef,
      action: "save",
      expectedActorId: server.account("owner").id,
      role: "manager",
      cities: [CITY, "primorsk"],
    },
    state: () => target.cities,
    // Moves only the revision and leaves the cities alone, so the conflict has to come from the
    // baseline and not from a difference in cities.
    overtake: () => (target.accessRevision = 7),
    stranger: "manager",
  };
}

function card(server: InProcessServer): Proposal {
  const [person] = cityOf(server).employees;
  // The length is enough to tell that the picture arrived: 12 bytes once the command is applied.
  const photo = () => person?.photo?.content.length;
  return {
    operation: "employee.edit",
    source: `/api/employees?city=${CITY}`,
    path: "/api/employees",
    standing({ employees }) {
      const row = asRecords(employees).find(({ id }) => id === person?.id);
      return { current: row?._offlineCurrent, entityKey: person?.id ?? "" };
    },
    body: {
      id: person?.id,
      city: CITY,
      full_name: person?.fullName,
      status: "active",
      photos: [`data:image/jpeg;base64,${btoa(String.fromCharCode(...PICTURE))}`],
    },
    state: photo,
    // A new phone number outdates a queued photo, since both belong to the one baseline of the
    // card.
    overtake: () => Object.assign(person ?? {}, { phone: "+79005550000" }),
    stranger: "recruiter",
  };
}

async function setUp(make: (server: InProcessServer) => Proposal | Promise<Proposal>) {
  const server = startInProcess();
  const proposal = await make(server);
  const { login = "manager", source, operation, method = "POST", path, body, standing } = proposal;
  const api = server.api(login);
  const reply = (await api.get<Reply>(source)).body;
  // Without `standing`, the reply itself has `current` and `entityKey`.
  const { current, entityKey } = standing?.(reply) ?? reply;
  const { city } = asRecord(reply.offlineOperations);
  // Describes PICTURE and nothing else, so a proposal with photos has to send exactly that one.
  // For the others it stays undefined.
  const photoProofs = body.photos && [{ sha256: await sha256Hex(PICTURE), bytes: PICTURE.length, mime: "image/jpeg" }];
  // The clientKey depends on the operation alone, so each send from one setUp counts as the same
  // command.
  const command: Reply = {
    ...body,
    photoProofs,
    offlineProtocol: 3,
    offlineOperation: operation,
    clientKey: `op:${operation}`,
    expectedCity: city,
    expectedCurrent: current,
    entityKey,
  };
  const owner = { api, account: server.account(login) };
  const send = (stranger?: string) => {
    const sender = stranger ? { api: server.api(stranger), account: server.account(stranger) } : owner;
    // The command names whoever sends it. With the owner's name in a stranger's command,
    // demandSender would refuse it with 409, and the test would learn nothing about the right.
    const expectedActor = actorOf(profileOf(server.world, sender.account));
    const names = command.expectedActorId ? { expectedActorId: expectedActor.uid } : {};
    return sender.api.send(method, path, { ...command, ...names, expectedActor });
  };
  return { proposal, send };
}

// The third member of a row is what state() must give once the command is applied.
test.each([
  ["a payout", payout, 1000.5],
  ["a payout's comment", payoutNote, "аванс"],
  ["a decision in a city", decision(CITY), "approved"],
  ["a decision in any city", decision("personal"), "approved"],
  ["the own profile", profile, { phone: "+79005550199", telegram: "new", email: "a@b.example" }],
  ["the own password", credential("security.password"), ["manager", 1]],
  ["the own login", credential("security.login"), ["olga", undefined]],
  ["the end of a session", session, true],
  ["a passkey's removal", passkey, 0],
  ["somebody's cities", access, [CITY, "primorsk"]],
  ["a card's photo", card, PICTURE.length],
])("%s is applied once, never over a colleague's newer change, and only with the right", async (_name, make, done) => {
  const first = await setUp(make);
  // Comes after the read, so the command arrives with a baseline of the city that is no longer the
  // latest.
  await first.proposal.beside?.();
  const before = first.proposal.state();
  // Sent first and under the same clientKey: the refusal must leave nothing behind that keeps the
  // owner's command from being applied.
  if (first.proposal.stranger) expect((await first.send(first.proposal.stranger)).status).toBe(403);
  expect(first.proposal.state()).toEqual(before);
  const reply = await first.send();
  expect(reply).toMatchObject({ status: 200, body: { offlineReceipt: { operation: first.proposal.operation } } });
  // The same command again must bring the first reply. For a payout state() could not tell, as it
  // reads 1000.5 after a second payment too, but a new payout would have another id in the reply.
  expect(await first.send()).toEqual(reply);
  expect(first.proposal.state()).toEqual(done);

  // A second server, since the first has already applied the command and would answer from what it
  // kept.
  const late = await setUp(make);
  if (!late.proposal.overtake) return;
  await late.proposal.overtake();
  // state() may return a live object, such as the account's cities. Without the copy, an
  // overwritten value would be compared with itself.
  const theirs = structuredClone(late.proposal.state());
  expect(await late.send()).toMatchObject({ status: 409, body: { conflict: true } });
  expect(late.proposal.state()).toEqual(theirs);
});
