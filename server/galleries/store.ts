import { cityRecords } from "../ground/records";
import { timestamp } from "../ground/world";
import type { Cabinet } from "../portal/photographer";
import { type Gallery, isExpired } from "./records";
import { seedGalleries } from "./seed/galleries";

/** Oldest first. */
export const galleriesOf = cityRecords(seedGalleries);

/** Newest first. */
export function ownGalleries({ city, employee }: Cabinet): Gallery[] {
  return galleriesOf(city)
    .filter(({ employeeId }) => employeeId === employee.id)
    .reverse();
}

/** Those whose link still opens, for the cabinet's home board. */
export function activeGalleries(cabinet: Cabinet) {
  return ownGalleries(cabinet)
    .filter((record) => !isExpired({ city: cabinet.city, record }))
    .map(({ workflowStatus, expiresAt }) => ({ status: workflowStatus, expiresAt: timestamp(expiresAt) }));
}
