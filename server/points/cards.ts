/*
 * Holds the shape of a city's point directory and makes new, active, unmerged cards.
 */
import type { ShootingPoint } from "../../contracts/points";

export interface PointDirectory {
  revision: number;
  initialized: boolean;
  cards: ShootingPoint[];
}

export function newCard(id: string, name: string): ShootingPoint {
  return { id, name, aliases: [], archived: false, mergedInto: "" };
}
