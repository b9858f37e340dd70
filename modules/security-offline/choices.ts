/*
 * Turns saved server replies into the list of security changes a person can propose. choicesOf
 * takes saved reads, offersOf tells by path which kind of reply each one is, and a builder for
 * that kind makes offers out of what the reply allows. choicesIn then joins every offer to the
 * routes of its operation and to the path it was read from, which makes it a Choice ready to be
 * sent. Each offer carries a baseline, the saved state it was made from, and offers about the
 * person's own profile or about an existing account are dropped where that state is missing.
 */
import type { AccountAccess, AccountRole } from "../../contracts/account-access";
import type { OperationRead } from "../../contracts/offline-operations";
import type { Reply } from "../../contracts/reply";
import { parseAccountAccess } from "../../lib/domain/account-access";
import { isAccountRole } from "../../lib/domain/account-roles";
import { cityTitleOrCode } from "../../lib/domain/city";
import { deviceLabel } from "../../lib/domain/device-label";
import { pathName, routesOf } from "../../lib/domain/offline-catalogue";
import { globals } from "../../lib/globals";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { CONTEXT_PATH } from "./contexts";

/** What can be proposed from a saved security section. */

const ADMINISTRATION_PATH = "/api/admin/staff-credentials";
/**
 * Shared with the dialog, which compares operations with these two names to preselect a choice;
 * the first also decides what is said after confirmation.
 */
export const CREATION = "security.account-create";
export const EMPLOYEE_SIGN_IN = "security.employee-credential-set";

/**
 * The keys serve as input names and as keys of the request body too. That is why the name has two
 * spellings: the own profile sends full_name, a new account sends fullName.
 */
export const FIELD_LABELS = {
  currentPassword: "Текущий пароль",
  password: "Новый пароль",
  passwordRepeat: "Повтор пароля",
  login: "Логин",
  fullName: "Имя и фамилия",
  full_name: "Имя и фамилия",
  telegram: "Telegram",
  phone: "Телефон",
  avatar: "Фотография",
  role: "Роль",
  cities: "Города",
};

export type FieldName = keyof typeof FIELD_LABELS;
type Members = Record<string, unknown>;

/**
 * The saved state a proposal rests on. The dialog hands both values on with the request, so they
 * must come from the same reply as the offer.
 */
interface Baseline {
  current: unknown;
  entityKey: unknown;
}

/**
 * A possible change before its route is known. Fields are asked of the person and prefilled from
 * defaults, while fixed goes into the body without being shown.
 */
interface Offer {
  label: string;
  /** Somebody else, whom the change is about. */
  person?: string;
  /** Theirs, where the change is of their role and cities. */
  access?: AccountAccess;
  operation: string;
  /** Stands for the open segment of the operation's route. */
  id?: unknown;
  fields?: FieldName[];
  defaults?: Members;
  /** What the server grants, where a role is asked for. */
  roles?: AccountRole[];
  /** Somebody without a city could not work. */
  needsCity?: boolean;
  fixed?: Members;
  baseline: Baseline;
}

/**
 * An offer with its address: method and path say where to send it, readPath which saved read it
 * came from.
 */
export interface Choice extends Offer {
  method: string;
  path: string;
  readPath: string;
}

/**
 * Used for both the self-profile context and the profile reply, which differ only in where the
 * baseline comes from. Without an employee or a saved state nothing is offered.
 */
function profileOffers({ employee }: Reply, baseline: Baseline): Offer[] {
  if (!employee || !baseline.current) return [];
  const defaults = asRecord(employee);
  return [
    {
      label: "Мои контакты",
      operation: "employee.self-profile",
      fields: ["full_name", "telegram", "phone"],
      defaults,
      baseline,
    },
    { label: "Мой аватар", operation: "employee.self-avatar", fields: ["avatar"], baseline },
    { label: "Удалить мой аватар", operation: "employee.self-avatar", fixed: { avatar: null }, baseline },
  ];
}

/**
 * The status decides how much is offered: nothing without canChange, the password alone without
 * canChangeLogin, otherwise both. The user id and revision from the same status travel in fixed,
 * so the request names the state it expects.
 */
function credentialOffers(status: Members, target: string, baseline: Baseline): Offer[] {
  if (!status.canChange) return [];
  const fixed = { expectedActorId: status.userId, expectedRevision: status.revision };
  const password: Offer = {
    label: `Мой пароль · ${status.login || status.username || target}`,
    operation: target.startsWith("emp:") ? "employee.password" : "security.password",
    fields: status.requiresCurrentPassword
      ? ["currentPassword", "password", "passwordRepeat"]
      : ["password", "passwordRepeat"],
    fixed,
    baseline,
  };
  if (!status.canChangeLogin) return [password];
  const label = `Мой логин · ${asText(status.login)}`;
  // A login change asks for the current password even where the password change above does not.
  return [password, { label, operation: "security.login", fields: ["login", "currentPassword"], fixed, baseline }];
}

function contextOffers(context: Reply, target: string): Offer[] {
  const baseline = { current: context.current, entityKey: context.entityKey };
  // The kind inside the saved state picks the branch; an unknown kind falls through to the empty
  // list at the end.
  const { kind, facts } = asRecord(context.current);
  const { session, credential } = asRecord(facts);
  if (kind === "self-profile") return profileOffers(context, baseline);
  if (kind === "credential") return credentialOffers(asRecord(context.credentialStatus), target, baseline);
  // A session that was already revoked when the state was saved is not offered again.
  if (kind === "session" && session && !asRecord(session).revoked) {
    const { user_agent, last_seen_at: seenAt } = context;
    const device = typeof user_agent === "string" ? deviceLabel(user_agent) : target;
    const seen =
      typeof seenAt === "number"
        ? ` · ${new Date(seenAt).toLocaleString("ru-RU", { dateStyle: "short", timeStyle: "short" })}`
        : "";
    const label = `Завершить сессию · ${device}${seen}`;
    // The target goes in twice: as id it fills the open segment of the route, as sessionId it goes
    // into the body.
    return [{ label, operation: "security.session-revoke", id: target, fixed: { sessionId: target }, baseline }];
  }
  // The count in the saved facts must be above zero, so a passkey counted as 0 gives no offer.
  if (kind === "passkey" && asNumber(asRecord(credential).count) > 0) {
    const label = `Удалить ключ доступа · ${asText(context.label) || target}`;
    return [{ label, operation: "security.passkey-delete", id: target, fixed: { credentialId: target }, baseline }];
  }
  return [];
}

/** Begins with the name, by which a long list is searched; the rest tells namesakes apart. */
function personOf({ full_name: name, login, cities, allCities }: Members, target: string): string {
  // Wrapping and flattening accepts a list, a single code or nothing: ["a", "b"] stays two codes,
  // "a" becomes one, a missing value gives none.
  const titles = [cities ?? []].flat().map((code) => cityTitleOrCode(globals.state.cities, asText(code)));
  const where = allCities ? "Все города" : titles.join(", ");
  return [name || target, where, login && `@${login}`].filter(Boolean).join(" · ");
}

/**
 * Builds up to two offers for one listed account. Employees and staff are told apart here because
 * they differ in target, operation, id and the version field the request must carry: employee_id 7
 * gives the target "emp:7", while staff use their accountKey.
 */
function accountOffers(item: Members, expectedActorId: unknown, roles: AccountRole[]): Offer[] {
  const isEmployee = item.accountType === "employee";
  const target = isEmployee ? `emp:${item.employee_id}` : asText(item.accountKey);
  const person = personOf(item, target);
  const credentials: Offer = {
    label: `${person} · Логин/пароль`,
    person,
    operation: isEmployee ? EMPLOYEE_SIGN_IN : "security.staff-credential-set",
    id: isEmployee ? item.employee_id : item.user_id,
    fields: ["login", "password"],
    // A new password must not change the login by a slip of memory.
    defaults: { login: item.login },
    fixed: {
      expectedActorId,
      ...(isEmployee ? { expectedCredentialVersion: item.credentialVersion } : { expectedRevision: item.revision }),
    },
    baseline: { current: item._securityCredentialCurrent, entityKey: `security:credential:${target}` },
  };
  const access: Offer = {
    label: `${person} · Доступ`,
    person,
    operation: "security.account-access",
    // A city's administrator changes only cities.
    fields: roles.length ? ["role", "cities"] : ["cities"],
    defaults: { role: item.role, cities: item.cities },
    roles,
    access: parseAccountAccess(item),
    fixed: { targetRef: target, action: "save", expectedActorId, expectedRevision: item.accessRevision },
    baseline: { current: item._securityAccountCurrent, entityKey: `security:account:${target}` },
  };
  // A protected account gets nothing, and credentials need their own permission. The filter then
  // removes an offer whose own saved state is absent, so one of the two can remain without the
  // other.
  const allowed = item.protected ? [] : item.canManageCredentials ? [credentials, access] : [access];
  return allowed.filter(({ baseline }) => baseline.current);
}

function administrationOffers(section: Reply): Offer[] {
  // The actor named in the saved section becomes expectedActorId of every account offer below.
  const { uid } = asRecord(asRecord(section.offlineOperations).actor);
  // Takes one role or a list and keeps what isAccountRole accepts. An empty result matters later:
  // the access offer then asks for cities only.
  const roles = [section.grantableRoles].flat().filter(isAccountRole);
  const creation: Offer = {
    label: "Создать аккаунт",
    operation: CREATION,
    fields: ["fullName", "login", "password", "role", "cities"],
    roles,
    needsCity: true,
    baseline: { current: section.offlineCurrent, entityKey: "security:accounts:all" },
  };
  return [
    ...asRecords(section.items).flatMap((item) => accountOffers(item, uid, roles)),
    ...(section.offlineCurrent ? [creation] : []),
  ];
}

function offersOf({ path, value }: OperationRead): Offer[] {
  switch (pathName(path)) {
    case CONTEXT_PATH:
      // The target is not in the reply but in the query of the read's own path, where prime put
      // it. The page address serves as the base, since a relative path alone cannot be parsed as a
      // URL.
      return contextOffers(value, new URL(path, location.href).searchParams.get("target") ?? "");
    case "/api/my/profile":
      return profileOffers(value, { current: value.offlineCurrent, entityKey: value.offlineEntityKey });
    case ADMINISTRATION_PATH:
      return administrationOffers(value);
    default:
      return [];
  }
}

function choicesIn(section: OperationRead): Choice[] {
  // One offer becomes as many choices as its operation has routes, and none if it has no route.
  return offersOf(section).flatMap((offer) =>
    routesOf(offer.operation).map(({ method, pattern }) => {
      // Encoding keeps the id within one segment: "a/b" becomes "a%2Fb". It also turns "$" into
      // "%24", which replace would otherwise read as a special pattern. A pattern without "*"
      // stays as it is.
      const path = pattern.replace("*", encodeURIComponent(asText(offer.id)));
      return { ...offer, method, path, readPath: section.path };
    }),
  );
}

/** A new account comes first, then what is the person's own, then everybody else by name. */
export function choicesOf(sections: readonly OperationRead[]): Choice[] {
  // Ranks are 0 for creation, 1 for offers without a person, 2 for those about somebody else.
  // Sorting is stable, so for one person the credentials stay ahead of the access.
  const rank = ({ operation, person }: Choice) => (operation === CREATION ? 0 : person ? 2 : 1);
  return sections
    .flatMap(choicesIn)
    .sort((one, other) => rank(one) - rank(other) || (one.person ?? "").localeCompare(other.person ?? "", "ru"));
}
