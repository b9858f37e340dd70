// Photographers who ask to be let in, and what became of it.
import type { RegistrationStatus } from "../../contracts/notifications";
import type { Notice } from "../ground/notifications";
import { cityRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import type { City } from "../ground/world";
import { seedRegistrations } from "./seed";

export interface RegistrationRecord {
  id: string;
  fullName: string;
  phone: string;
  telegram: string;
  comment: string;
  /**
   * In milliseconds, like `decision.at`; replies turn both into text.
   */
  createdAt: number;
  /**
   * Absent while the request waits, and its absence is what "pending" means. `decide` writes it
   * once and refuses any later decision.
   */
  decision?: { status: Exclude<RegistrationStatus, "pending">; by: string; at: number };
  /** Set by an approval. */
  employeeId: string;
}

export type FoundRegistration = { city: City; record: RegistrationRecord };

export const registrationsOf = cityRecords("registrations.registrations", seedRegistrations);

/**
 * The notice is raised under this key and settled by it after the decision, so both sides must
 * build it here, or the notice would outlive its request.
 */
export const registrationKey = ({ id }: RegistrationRecord) => `registration ${id}`;

export function registrationArrived({ city, record }: FoundRegistration): Notice {
  const { id, fullName: name, phone } = record;
  return {
    kind: "registration",
    values: { name, phone },
    city,
    route: "settings",
    entityId: `reg:${id}`,
    audience: isManagement,
    key: registrationKey(record),
  };
}
