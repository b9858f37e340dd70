import { asRecord, asRecords } from "../../../lib/parse";
import { isLease } from "../operations/leases";
import type { Desk, Section } from "./desk";

/** Which forms a person sees. The server judges every proposal again. */

export function staff(desk: Desk): boolean {
  const { role, employee_id } = desk.profile();
  return (role === "admin" || role === "manager") && !employee_id && desk.writable();
}

export function owner(desk: Desk): boolean {
  return staff(desk) && desk.profile().can_manage_users === true;
}

export function approver(desk: Desk): boolean {
  return staff(desk) && desk.profile().can_approve === true;
}

/** Whether the section holds a running lease of this person for the city. It says nothing of their rights there. */
export function cityCap({ value }: Section, city: string): boolean {
  const rows = [value.cities, value.rules, value.tasks].flatMap(asRecords);
  return [
    value.offlineOperations,
    ...asRecords(value.offlineCityCapabilities),
    ...rows.map((row) => row._offlineOperations),
  ].some((lease) => isLease(lease) && lease.readOnly !== true && asRecord(lease).city === city);
}
