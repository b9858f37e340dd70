// The photographer's own card in the city's team, as the cabinet reads it.
import type { OwnContacts, ProfileCapability } from "../../../contracts/own-offline";
import type { OwnEmployee } from "../../../contracts/portal-profile";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { principalOf } from "../../../lib/domain/identity";
import { isRecord } from "../../../lib/parse";
import { cabinetAccountOf } from "../../account/credentials";
import { auditTrail } from "../../ground/audit";
import type { Call } from "../../ground/call";
import { conflict } from "../../ground/conflict";
import { leaseOf } from "../../ground/offline/leases";
import type { Entity } from "../../ground/offline/operation";
import { profileOf } from "../../ground/profile";
import { isManagement } from "../../ground/rights";
import type { Employee } from "../../ground/world";
import type { Cabinet } from "../photographer";

/** The card holds the bare handle; the cabinet writes it with its "@". */
export function contactsOf({ fullName, telegram, vkUserId }: Employee): OwnContacts {
  // Clients send this shape back as `before`, and it is compared as a whole. Missing values must
  // therefore stay null, and a changed field or format makes forms that are already open run into
  // a conflict.
  return { full_name: fullName || null, telegram: telegram ? `@${telegram}` : null, vk_user_id: vkUserId ?? null };
}

/**
 * One set of facts serves the baseline, the audit trail and the reply. A version of 0 stands for
 * no photo.
 */
function editableOf(employee: Employee) {
  return { ...contactsOf(employee), phone: employee.phone, avatar_version: employee.photo?.version ?? 0 };
}

/**
 * There is no city in the key, so it stays the same when the photographer moves.
 */
const entityKeyOf = ({ employee }: Cabinet) => `security:self-profile:emp:${employee.id}`;
const baselineOf = ({ employee }: Cabinet) => ({ kind: "self-profile", facts: editableOf(employee) });

/** Contacts and photo are one entity, so their commands follow each other. */
export const ownCardEntity: Entity<Cabinet> = {
  entityKey: entityKeyOf,
  baseline: baselineOf,
  conflictCode: "PROFILE_CONFLICT",
  // Must stay a function: cardTrail is a constant declared further down, and touching it while
  // this object is being built would throw.
  lastChange: ({ employee }, call) => cardTrail.lastChange(call, employee.id),
  city: () => "personal",
};

/** For a save that comes directly. It names the contacts that its form had read. */
export function demandSameContacts(call: Call, { employee }: Cabinet): void {
  // Only a `before` that is a record is compared. It covers name, Telegram and VK id, so a phone
  // or photo changed in the meantime does not stop the save.
  const { before } = call.input;
  if (!isRecord(before) || isCanonicallyEqual(before, contactsOf(employee))) return;
  const { conflictCode: code } = ownCardEntity;
  throw conflict("Запись изменена на сервере. Сверь данные и повтори", {
    code,
    ...cardTrail.lastChange(call, employee.id),
  });
}

export const cardTrail = auditTrail<Cabinet>({
  entity: "employee",
  right: isManagement,
  // The trail sees only what editableOf returns. A new field that the photographer may change has
  // to be added there to appear in it.
  describe: ({ city, employee }) => ({
    id: employee.id,
    city,
    fields: editableOf(employee),
    target: { route: "team", employeeId: employee.id, employeeName: employee.fullName },
  }),
});

export function profileReply({ world }: Call, { city, employee }: Cabinet) {
  const { id, level, photo } = employee;
  const own: OwnEmployee = {
    id,
    city: city.code,
    level_code: level,
    has_avatar: Boolean(photo),
    ...editableOf(employee),
  };
  // The account that belongs to the card, not the caller's: in a preview the two differ. It may be
  // undefined when nobody signs in with this card.
  const account = world.accounts.find(({ employeeId }) => employeeId === id);
  return { ok: true as const, employee: own, account: cabinetAccountOf(account) };
}

/** What lets the device keep the contacts and queue changes of them. */
export function offlineGrants(call: Call, cabinet: Cabinet) {
  // Here the principal is the caller's. `expectedCurrent` is the baseline of the
  // `profile.contacts` command, while `offlineCurrent` below is the wider one of the whole card,
  // with phone and photo version.
  const offlineProfile: ProfileCapability = {
    protocol: 1,
    capability: "profile.contacts",
    employeeId: cabinet.employee.id,
    city: cabinet.city.code,
    accountPrincipal: principalOf(profileOf(call.world, call.account)),
    expectedCurrent: contactsOf(cabinet.employee),
  };
  return {
    offlineProfile,
    offlineOperations: leaseOf(call, "personal"),
    offlineCurrent: baselineOf(cabinet),
    offlineEntityKey: entityKeyOf(cabinet),
  };
}
