/*
 * Lists the requests to join and lets management approve or reject them. A decision first makes
 * sure that there was none before, then for an approval finds or adds the employee, records the
 * outcome under the audit trail, settles the notice and returns the request as the caller now sees
 * it. That order matters: a refusal must come before any change to the team, and the record needs
 * the employee's id. Requests are kept by city, and both the list and the lookup go through
 * `registrationsOf`.
 */
import type { Registration, RegistrationDecisionReply, RegistrationsReply } from "../../contracts/notifications";
import { waPhone } from "../../lib/domain/phone";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { settleNotice } from "../ground/notifications";
import { recordById } from "../ground/records";
import { isManagement, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { type Account, type Author, type Employee, utcTime } from "../ground/world";
import { followPerson } from "../shifts/bookings";
import { setAccess } from "../team/access";
import { readCardFields } from "../team/card-fields";
import { employeeTrail } from "../team/cards";
import { addEmployee } from "../team/writes";
import { businessDate } from "../workday/days";
import { type FoundRegistration, registrationKey, registrationsOf } from "./records";

const trail = auditTrail<FoundRegistration>({
  entity: "photo_registration",
  right: isManagement,
  describe: ({ city, record: { id, fullName, phone, decision, employeeId } }) => ({
    id,
    city,
    fields: { fullName, phone, status: decision?.status ?? "pending", employee_id: employeeId },
    target: { route: "settings", employeeId, recordLabel: fullName },
  }),
});

/**
 * The decision and the creation time are taken out of the spread, because the reply carries them
 * as flat text fields. Once there is a decision `canDecide` is false, whoever asks.
 */
function view({ city, record }: FoundRegistration, { rights }: Account): Registration {
  const { decision, createdAt, ...fields } = record;
  return {
    ...fields,
    city: city.code,
    cityTitle: city.title,
    status: decision?.status ?? "pending",
    createdAt: utcTime(createdAt),
    decidedAt: decision ? utcTime(decision.at) : "",
    decidedBy: decision?.by ?? "",
    canDecide: !decision && !rights.read_only_admin && !rights.mustChangePassword,
  };
}

/**
 * Both phones pass through `waPhone`, so their spelling does not matter, and only the request's
 * own city is searched. If a fired and an active card share the number, the active one wins
 * wherever it stands; with no active one the first is taken. Cards without a phone are left out
 * before the comparison.
 */
function cardWithPhone({ city, record }: FoundRegistration): Employee | undefined {
  const own = city.employees.filter(({ phone }) => phone && waPhone(phone) === waPhone(record.phone));
  return own.find(({ status }) => status === "active") ?? own[0];
}

/** Somebody who had left, or was only a candidate, works again. Whose access was closed gets it back. */
function takeBack(author: Author, { city, record }: FoundRegistration, employee: Employee): void {
  // Has to come before the card is changed: afterwards the status is no longer "fired" and the
  // bookings would not be followed.
  if (employee.status === "fired") followPerson(author, employee.id, city);
  employeeTrail.changed(author, { city, employee }, { action: "employee.update" }, () => {
    // The request fills in an empty telegram but does not replace one that the card has.
    employee.telegram ||= record.telegram;
    // An intern stays an intern; any other status becomes "active".
    if (employee.status !== "intern") employee.status = "active";
    setAccess({ city, employee }, "open");
  });
}

/**
 * For an approval whose phone is on no card of the city. The hiring date is the city's business
 * day, which may differ from the server's date.
 */
function employ(call: Call, { city, record }: FoundRegistration): Employee {
  const { fullName: full_name, phone, telegram } = record;
  const fields = readCardFields({ full_name, phone, telegram, status: "active", hired_at: businessDate(city) });
  return addEmployee(call, city, fields).employee;
}

function decide(call: Call, found: FoundRegistration, status: "approved" | "rejected"): RegistrationDecisionReply {
  const { record } = found;
  // A decision is final, and the opposite one is refused too. This stands before all that touches
  // the team, so a repeated approval cannot add a second employee.
  if (record.decision) {
    const isApproved = record.decision.status === "approved";
    throw new Refusal(409, isApproved ? "Заявка уже одобрена" : "Заявка уже отклонена", {
      code: "REGISTRATION_DECIDED",
    });
  }
  // A rejection leaves both `known` and `employee` undefined, so the team is not touched and the
  // stored `employeeId` is empty.
  const known = status === "approved" ? cardWithPhone(found) : undefined;
  if (known) takeBack(call, found, known);
  const employee = status === "approved" ? (known ?? employ(call, found)) : undefined;
  trail.changed(call, found, { action: `registration.${status === "approved" ? "approve" : "reject"}` }, () => {
    record.decision = { status, by: call.account.fullName, at: call.world.now() };
    record.employeeId = employee?.id ?? "";
  });
  // Takes the notice away from everybody who had it, not just from the one who decided.
  settleNotice(call.world, registrationKey(record));
  // `reused` is true for a card that was there, false for a new one, and missing after a
  // rejection.
  return { ok: true, registration: view(found, call.account), ...(employee && { reused: known !== undefined }) };
}

const aRegistration = {
  who: isManagement,
  find: (call: Call) => recordById(call, registrationsOf, "Заявка не найдена"),
};

export const routes = [
  read("GET /api/registrations", {
    who: isManagement,
    find: noCity,
    reply({ world, account }): RegistrationsReply {
      // The times are already text when they are sorted, so newest first relies on `utcTime`
      // writing them in an order that sorts as text.
      const items = visibleCities(world, account)
        .flatMap((city) => registrationsOf(city).map((record) => view({ city, record }, account)))
        .sort((one, other) => other.createdAt.localeCompare(one.createdAt));
      const count = (wanted: Registration["status"]) => items.filter(({ status }) => status === wanted).length;
      // Counted over the items that the caller sees, not over the whole network.
      const counts = { pending: count("pending"), approved: count("approved"), rejected: count("rejected") };
      return { ok: true, items, counts };
    },
  }),
  write("POST /api/registrations/:id/approve", {
    ...aRegistration,
    apply: (call, found) => decide(call, found, "approved"),
  }),
  write("POST /api/registrations/:id/reject", {
    ...aRegistration,
    apply: (call, found) => decide(call, found, "rejected"),
  }),
];
