import type { EmployeeRosterEntry } from "../../contracts/directory";
import type { Host } from "../../contracts/host";
import type { ShiftSlot } from "../../contracts/shifts";
import type { Week } from "./week";
import type { ShiftWrites } from "./writes";

/** What the parts of the board share. */
export interface Board {
  host: Host;
  page: HTMLElement;
  writes: ShiftWrites;
  /** Nothing until the city and week on screen have been read. */
  week(): Week | undefined;
  /** With this person's own changes, also those that still wait. */
  slotById(id: string): ShiftSlot | undefined;
  /** The city's directory; empty until it has arrived. */
  roster(): readonly EmployeeRosterEntry[];
  reload(): Promise<boolean>;
  /** Answers whether the week of that Monday is on screen, also from the device. */
  showWeek(monday: string): Promise<boolean>;
  repaint(): void;
}

/** All that the views draw a week from. */
export interface WeekView {
  monday: string;
  today: string;
  slots: readonly ShiftSlot[];
  requestsElsewhere: readonly ShiftSlot[];
  /** Nothing outside selection mode. */
  selected: ReadonlySet<string> | undefined;
  /** The slots with a command that is still on this device. */
  waiting: ReadonlySet<string>;
  /** Those of a day that are drawn: a busy day goes on far below the window. */
  shown(entries: readonly ShiftSlot[]): readonly ShiftSlot[];
  employeeOf(name: string): EmployeeRosterEntry | undefined;
  /** Of nobody else who is booked or in the team. */
  shortName(name: string): string;
}
