import { cityRecords, removeWhere } from "../ground/records";
import { type City, timestamp } from "../ground/world";
import { placesBeside } from "../pay/people";
import type { Cabinet } from "../portal/photographer";
import { type FoundGallery, type Gallery, isExpired, sentBackCountOf } from "./records";
import { seedGalleries } from "./seed/galleries";

/** Oldest first. */
export const galleriesOf = cityRecords("galleries.galleries", seedGalleries);

/** Also where they worked before a move: the clients still have their links. */
const listsOf = (city: City, employeeId: string) => [...placesBeside(city, employeeId), city].map(galleriesOf);

/** Newest first. */
export function ownGalleries({ city, employee }: Cabinet): Gallery[] {
  return listsOf(city, employee.id)
    .flat()
    .filter(({ employeeId }) => employeeId === employee.id)
    .reverse();
}

/** The cabinet counts in the money of the photographer's present city. What a client owes in another is left out. */
export function amountInCabinet({ city, record }: FoundGallery): number | null {
  const madeIn = city.world.cities.find((each) => galleriesOf(each).includes(record));
  return madeIn?.currencyCode === city.currencyCode ? record.amount : null;
}

export function removeOwn({ city, record }: FoundGallery): void {
  for (const galleries of listsOf(city, record.employeeId)) removeWhere(galleries, (each) => each === record);
}

/** Those whose link still opens, for the cabinet's home board. */
export function activeGalleries(cabinet: Cabinet) {
  return ownGalleries(cabinet)
    .filter((record) => !isExpired({ city: cabinet.city, record }))
    .map((record) => ({
      title: record.title,
      status: record.workflowStatus,
      expiresAt: timestamp(record.expiresAt),
      sentBackCount: sentBackCountOf(record),
    }));
}
