// What a city owns, who holds it, and how it was counted.
import type {
  EquipmentKind,
  EquipmentStatus,
  RevisionVerdict,
  StockCategory,
  StockStatus,
} from "../../contracts/inventory";
import { cityOperationalDateIso, cityWallClock } from "../../lib/domain/dates";
import type { StoredFile } from "../ground/files";
import { cityRecords } from "../ground/records";
import type { City, World } from "../ground/world";
import { seedInventory, seedUnits } from "./seed";

export interface Item {
  id: string;
  name: string;
  category: StockCategory;
  qty: number;
  status: StockStatus;
  comment: string;
  /** 0 unless the row is in repair. */
  repairQty: number;
  repairNote: string;
  /** For one piece, in the city's currency. Null where nobody knows it. */
  price: number | null;
  priceSource: string;
  /** 0 where nobody knows the price. */
  pricedAt: number;
  serial: string;
  aliases: string[];
  files: StoredFile[];
  /** What the row was before its lens got a row of its own, as the request that did it had it. */
  bundle?: unknown;
  /** The row stays, and is listed nowhere. */
  isWrittenOff?: true;
}

/** A single piece, which is issued to people. */
export interface Unit {
  id: string;
  name: string;
  kind: EquipmentKind;
  serial: string;
  cost: number;
  note: string;
  status: EquipmentStatus;
  /** Who has it; empty for nobody. It stays with them while it is in repair. */
  employeeId: string;
  /** Raised by every change. */
  revision: number;
  isWrittenOff?: true;
}

export interface Line {
  id: number;
  itemId: string;
  name: string;
  category: StockCategory;
  serial: string;
  expected: number;
  actual: number | null;
  verdict: RevisionVerdict;
  priceMinor: number | null;
  comment: string;
  checkedBy: string;
  /** In the city's own time; null until it is checked. */
  checkedAt: string | null;
  /** UTC, as in the audit log. A mark may reach the server hours later. Empty until then. */
  countedAt: string;
  /** The row's quantity at the count: what moves after that is no loss. */
  bookedAtMark: number;
}

export interface Revision {
  id: number;
  month: string;
  lines: Line[];
  /** Raised by every mark, and by the finish. */
  version: number;
  startedBy: string;
  startedAt: string;
  finished?: { by: string; at: string; lossesMinor: number | null };
}

/** From before the check lists: somebody only ticked the month off. */
export interface OldMark {
  month: string;
  by: string;
  at: string;
}

export interface AuditPhoto {
  file: StoredFile;
  month: string;
  by: string;
  /** Both null for a photo of the whole month. */
  auditId: number | null;
  lineId: number | null;
}

export interface Inventory {
  items: Item[];
  /** Oldest first. */
  revisions: Revision[];
  oldMarks: OldMark[];
  photos: AuditPhoto[];
  isClosed: boolean;
  /** Who last opened or closed it; nobody yet when absent. */
  toggled?: { by: string; at: number };
}

export const inventoryOf: (city: City) => Inventory = cityRecords("inventory.inventory", seedInventory);

export const stockOf = (city: City): Item[] => inventoryOf(city).items.filter(({ isWrittenOff }) => !isWrittenOff);
/** Apart from the rest, since every read of the team asks for it. */
export const everyUnit: (city: City) => Unit[] = cityRecords("inventory.everyUnit", seedUnits);
export const unitsOf = (city: City): Unit[] => everyUnit(city).filter(({ isWrittenOff }) => !isWrittenOff);

export interface InCity<Record> {
  city: City;
  record: Record;
}

export function heldUnits(world: World, employeeId: string): Unit[] {
  return world.cities.flatMap(unitsOf).filter((unit) => unit.employeeId === employeeId);
}

/** A stock-take of the month's last night is that month's: counted as the next one's, it would take the place of that. */
export function currentMonth({ world, timezone }: City, at = world.now()): string {
  return cityOperationalDateIso(timezone, new Date(at)).slice(0, 7);
}

/** "YYYY-MM-DD HH:MM:SS" as the city's clocks show it. */
export function cityStamp({ timezone }: Pick<City, "timezone">, ms: number): string {
  const moment = new Date(ms);
  const { date, time } = cityWallClock(timezone, moment);
  return `${date} ${time.slice(0, 5)}:${String(moment.getUTCSeconds()).padStart(2, "0")}`;
}

/** An open one outlives its month. */
export function openRevision(city: City): Revision | undefined {
  return inventoryOf(city).revisions.find(({ finished }) => !finished);
}
