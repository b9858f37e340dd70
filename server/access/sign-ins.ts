// Whoever manages users makes accounts and sets other people's logins and passwords. Such a password is known to two,
// so the person must choose another at the next sign-in. An owner's is never set.
import type { AccountAccess } from "../../contracts/account-access";
import { isAccountRole } from "../../lib/domain/account-roles";
import { asText } from "../../lib/parse";
import { credentialBaseline, findAccount, readLogin, readPassword } from "../account/credentials";
import { readFullName } from "../account/own-profile";
import { changeLogin } from "../cities/regionals";
import { auditTrail } from "../ground/audit";
import { randomHex } from "../ground/bytes";
import type { Call } from "../ground/call";
import { demandRevision } from "../ground/fields";
import { Refusal } from "../ground/http";
import type { Operation } from "../ground/offline/operation";
import { hashPassword } from "../ground/passwords";
import { actorRefOf } from "../ground/profile";
import { newId } from "../ground/records";
import { managesUsers, noCity, ownCity, roleOf, visibleCities } from "../ground/rights";
import { write } from "../ground/route";
import { revokeSessions } from "../ground/sessions";
import type { Account, World } from "../ground/world";
import { unbindDevices } from "../passkeys/records";
import { accountsOf, isAtWork } from "../team/access";
import { type Card, namedCard } from "../team/cards";
import { demandSameActor, GRANTABLE_ROLES } from "./accounts";

/** Whose sign-in it is: a photographer without an account gets one with the first password. */
interface Holder {
  city: null;
  account?: Account;
  /**
   * The staff route fills in only `account`. The employee route fills in the card, and the account
   * too if there is one.
   */
  card?: Card;
}

/**
 * Employee 42 without an account becomes `emp:42`. The list and the offline entity key both use
 * this, so a newcomer's row and a change waiting for them name the same person.
 */
const refOf = ({ account, card }: Omit<Holder, "city">) =>
  account ? actorRefOf(account) : `emp:${card?.employee.id ?? ""}`;

const trail = auditTrail<Account>({
  entity: "account",
  right: managesUsers,
  // The password hash is not among the fields. A new password shows only as a higher revision,
  // such as 0 to 1.
  describe: (account) => ({
    id: account.id,
    city: null,
    fields: {
      name: account.fullName,
      login: account.login,
      role: roleOf(account),
      cities: account.cities,
      revision: account.passwordRevision ?? 0,
    },
    target: { route: "settings", recordLabel: account.fullName },
  }),
});

/**
 * Compares objects, not ids, so both must come from the same world. `setSignIn` repeats the last
 * two conditions with messages of their own; change them together.
 */
export function maySetSignIn(actor: Account, account: Account): boolean {
  return managesUsers(actor) && account !== actor && !account.rights.is_owner;
}

/** What the list adds to an account whose sign-in the caller may set. */
export function signInOffer(account: Account) {
  // An account without a stored revision counts as 0, as it does in `demandUnchanged`. Employees
  // carry the number as `credentialVersion` and staff as `revision`, and the routes accept it back
  // under either expected name.
  const { id, employeeId, passwordRevision = 0 } = account;
  return {
    canManageCredentials: true,
    ...(employeeId
      ? { accountType: "employee", employee_id: employeeId, credentialVersion: passwordRevision }
      : { accountType: "staff", user_id: id, revision: passwordRevision }),
    _securityCredentialCurrent: credentialBaseline(account),
  };
}

/**
 * The baseline of no account is an empty login at revision 0. Once somebody makes the account it
 * starts at revision 1, so a first password still waiting on a device no longer matches.
 */
function newcomerOf(card: Card): AccountAccess {
  const { city, employee } = card;
  const offer = {
    canManageCredentials: true,
    accountType: "employee",
    employee_id: employee.id,
    credentialVersion: 0,
    _securityCredentialCurrent: credentialBaseline(undefined),
  };
  return {
    accountKey: refOf({ card }),
    full_name: employee.fullName,
    login: "",
    role: "photographer",
    cities: [city.code],
    otherCities: 0,
    allCities: false,
    protected: false,
    accessRevision: 0,
    ...offer,
  };
}

/**
 * Depends on the grantable roles alone: accounts made meanwhile do not disturb a waiting creation,
 * but a changed set of roles does.
 */
const accountsStanding = () => ({ kind: "accounts", facts: { roles: Object.keys(GRANTABLE_ROLES) } });

/** What the list holds for those who may make accounts: photographers without one, and the ground for a new one. */
export function signInsOffered(call: Call) {
  const { world, account: actor } = call;
  if (!managesUsers(actor)) return {};
  // Staff accounts put `undefined` in the set, which matches no employee's id.
  const known = new Set(world.accounts.map(({ employeeId }) => employeeId));
  const cards = visibleCities(world, actor).flatMap((city) => city.employees.map((employee) => ({ city, employee })));
  return {
    newcomers: cards.filter((card) => isAtWork(card) && !known.has(card.employee.id)).map(newcomerOf),
    offlineCurrent: accountsStanding(),
  };
}

/**
 * A login passes if nobody has it or if `own` has it already. For a new account `own` is
 * undefined, so any holder at all refuses it. Unlike the route for one's own login, this does not
 * ask whether a city awaits the login.
 */
function readFreeLogin(world: World, value: unknown, own?: Account): string {
  const login = readLogin(value);
  if ((findAccount(world, login) ?? own) !== own) throw new Refusal(422, "Этот логин уже занят");
  return login;
}

type Identity = Pick<Account, "login" | "fullName" | "role" | "rights" | "cities" | "employeeId">;

/**
 * The caller must have checked that the login is free. Rights are copied into a new object,
 * because they may come from the shared `GRANTABLE_ROLES` and the flag is later changed in place.
 */
function addAccount(call: Call, identity: Identity, password: string): Account {
  const { world } = call;
  const account: Account = {
    ...identity,
    rights: { ...identity.rights, mustChangePassword: true },
    id: Number(newId(world)),
    accountId: randomHex(16),
    password: hashPassword(password),
    passwordRevision: 1,
    prefs: {},
  };
  world.accounts.push(account);
  trail.created(call, account, { action: "account.create" });
  return account;
}

/**
 * Everything that can be refused is read and checked before the first change, so a refusal leaves
 * the account as it was.
 */
function setSignIn(call: Call, { account, card }: Holder) {
  const { world, account: actor, input } = call;
  if (account === actor) throw new Refusal(422, "Свой логин и пароль меняй в разделе «Безопасность»");
  if (account?.rights.is_owner) throw new Refusal(422, "Логин и пароль главного администратора меняет только он сам");
  // Holders from the staff route have no card and skip this.
  if (card && !isAtWork(card)) throw new Refusal(422, "Этот человек сейчас не работает: сначала верни его в команду");
  // A request without a login keeps the present one. An empty string is not replaced by it and
  // fails the format check.
  const login = readFreeLogin(world, input.login ?? account?.login, account);
  const password = readPassword(input.password);
  if (account) {
    trail.changed(call, account, { action: "account.credentials" }, () => {
      // A plain assignment would not do: a regional manager's cities hang on the login and must
      // move along with it.
      changeLogin(world, account, login);
      account.password = hashPassword(password);
      // A missing revision becomes 1, so pages and waiting changes that still expect 0 are
      // refused.
      account.passwordRevision = (account.passwordRevision ?? 0) + 1;
      account.rights.mustChangePassword = true;
      // Whoever had been locked out would be given a password that opens nothing.
      account.isClosed = false;
    });
    // No session is passed to be spared, unlike in `setOwnPassword`, so the person is signed out
    // on each device.
    revokeSessions(world, account);
    // A bound device signs in without the password, so ending sessions alone would leave it a way
    // back.
    unbindDevices(world, account);
  } else if (card) {
    const { city, employee } = card;
    const identity = { login, fullName: employee.fullName, cities: [city.code], employeeId: employee.id };
    addAccount(call, { ...identity, role: "employee", rights: {} }, password);
  }
  return { ok: true as const, login };
}

/**
 * Both expectations are optional. A request that names a revision must match: expecting 0 when the
 * account stands at 1 gives 409.
 */
function demandUnchanged(call: Call, { account }: Holder): void {
  const { input } = call;
  if (input.expectedActorId !== undefined) demandSameActor(call);
  const expected = input.expectedRevision ?? input.expectedCredentialVersion;
  demandRevision(expected, account?.passwordRevision ?? 0, "Логин или пароль уже сменили. Обнови страницу");
}

/**
 * The two routes differ only in their operation name and in how they find the holder.
 */
const settingSignIn = (name: string) => ({
  who: managesUsers,
  guard: demandUnchanged,
  apply: setSignIn,
  offline: {
    name,
    entityKey: (holder: Holder) => `security:credential:${refOf(holder)}`,
    baseline: ({ account }: Holder) => credentialBaseline(account),
    conflictCode: "CREDENTIAL_CONFLICT",
  } satisfies Operation<Holder>,
});

export const signInRoutes = [
  write("POST /api/admin/staff-credentials/:id/set", {
    ...settingSignIn("security.staff-credential-set"),
    // Ids are numbers in the world and text in the path, hence `String`. Accounts tied to an
    // employee are passed over and end in 404.
    find({ world, input }): Holder {
      const account = world.accounts.find(({ id, employeeId }) => !employeeId && String(id) === input.id);
      if (!account) throw new Refusal(404, "Аккаунт не найден");
      return { city: null, account };
    },
  }),
  write("POST /api/admin/employee-credentials/:id/set", {
    ...settingSignIn("security.employee-credential-set"),
    // Without an account the holder has only its card, and `setSignIn` then creates one instead of
    // changing it.
    find(call): Holder {
      const card = namedCard(call);
      return { city: null, card, account: accountsOf(card)[0] };
    },
  }),
  write("POST /api/admin/accounts", {
    who: managesUsers,
    find: noCity,
    offline: {
      name: "security.account-create",
      // The account does not exist yet and has no key of its own, so creations share this one.
      entityKey: () => "security:accounts:all",
      baseline: accountsStanding,
      conflictCode: "ACCOUNTS_CONFLICT",
    },
    apply(call) {
      const { world, input } = call;
      const grant = isAccountRole(input.role) && GRANTABLE_ROLES[input.role];
      if (!grant) throw new Refusal(400, "Такую роль назначить нельзя");
      const seesAll = grant.rights.can_view_all === true;
      // A role that sees all cities is stored with none, whatever was sent. For the others
      // `ownCity` checks each code against the caller.
      const codes = seesAll || !Array.isArray(input.cities) ? [] : input.cities.map((code) => ownCity(call, code).code);
      if (!codes.length && !seesAll) throw new Refusal(400, "Оставь хотя бы один город");
      const fullName = readFullName(input.fullName);
      const login = readFreeLogin(world, input.login);
      // A city sent twice is kept once: ["aksai", "aksai"] becomes ["aksai"].
      const identity = { ...grant, login, fullName, cities: [...new Set(codes)] };
      // The password is read before `addAccount` starts, so one that is too short leaves no
      // account behind.
      const account = addAccount(call, identity, readPassword(asText(input.password)));
      return { ok: true, id: account.id, accountKey: actorRefOf(account), login };
    },
  }),
];
