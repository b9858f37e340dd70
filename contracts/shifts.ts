// The weekly plan of who comes when. It is a plan only: a slot makes no workday shift and no money.
import type { OfflineCapabilityLease } from "./offline-operations";

/** One person at one arrival time. */
export interface ShiftSlot {
  id: string;
  slot_date: string;
  slot_time: string;
  name: string;
  phone: string;
  /** A call status, or "requested" until a manager has answered a photographer's own request. */
  status: string;
  /** Empty for a name that is nobody's in the roster. */
  employee_id: string;
  _offlineCurrent?: unknown;
}

export interface ShiftWeekReply {
  ok: true;
  city: string;
  weekStart: string;
  slots: ShiftSlot[];
  /** Photographers' own requests of all other weeks that can still be answered. */
  requestsElsewhere?: ShiftSlot[];
  offlineOperations?: OfflineCapabilityLease;
  offlineCurrent?: { rows: { id: string }[]; auditRevision: number };
  /** The baseline of the week's staffing norm. */
  offlineCapacityCurrent?: unknown;
}

export interface ShiftTemplateCell {
  /** 0 is Monday. */
  weekday: number;
  slotTime: string;
  capacity: number;
}

export interface ShiftTemplate {
  id: string;
  name: string;
  note: string;
  cells: ShiftTemplateCell[];
  _offlineCurrent?: unknown;
}

export interface ShiftTemplatesReply {
  ok: true;
  city: string;
  templates: ShiftTemplate[];
  offlineOperations?: OfflineCapabilityLease;
  offlineCurrent?: unknown;
}

export interface OpenSlot {
  slotDate: string;
  slotTime: string;
}

export interface OpenSlotsReply {
  ok: true;
  /** 1 when requests and withdrawals may come from the outbox. */
  offlineWriteProtocol?: 1;
  employeeId: string;
  city: string;
  weekStart: string;
  timeZone: string;
  openSlots: OpenSlot[];
  mine: ShiftSlot[];
  /** Own bookings and requests that a manager has deleted or given to somebody else. */
  calledOff?: ShiftSlot[];
}

export interface AvailabilityReply {
  ok: true;
  city: string;
  /** The marked days only. */
  days: { day: string; status: string; note: string }[];
  offlineOperations?: OfflineCapabilityLease;
  /** By day, unmarked ones too. */
  offlineCurrent?: Record<string, unknown>;
}

declare global {
  interface Globals {
    /** Behind `TarkelPWA.readShiftWeek`. It answers nothing when its code cannot be loaded. */
    /** The device's copy of a photographer's week of open places, without asking the network. */
    shiftWeekSaved?(path: string): Promise<Response | undefined>;
    shiftWeekReader?(): Promise<((path: string, init?: RequestInit) => Promise<Response>) | undefined>;
  }
}
