// A working date's shifts in a city: the server's, and those that only this page knows. A new one is not saved yet; one
// that a colleague has deleted stays while somebody's text is in it.
import type { RegionalShift, RegionalWorkday } from "../../../contracts/regional";
import { usualShiftPlan } from "../../../lib/domain/usual-money";
import { globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import type { Drafts } from "../../../lib/screen/drafts";

const USUAL_LEVEL = "N";
export const USUAL_CATEGORY = "переходник";

export interface ListedShift {
  /** Names the shift's draft and its open editor. It stays the same once a new shift is saved. */
  key: string;
  city: string;
  date: string;
  shift: RegionalShift;
  /** Somebody has deleted it, and it is shown for the text that is typed in it. */
  isGone?: true;
  /** The saved shifts that were shown when it got its person, who may be meant to have another. */
  beside?: string[];
  /** `beside` after a refusal that named another shift: counts once the name is typed again. */
  told?: string[];
}

export type ShiftList = ReturnType<typeof createShiftList>;

export function newShift(currency = "RUB"): RegionalShift {
  return {
    _new: true,
    id: "",
    client_key: newClientKey(),
    revision: 0,
    category: USUAL_CATEGORY,
    level_code: USUAL_LEVEL,
    plan: usualShiftPlan(currency),
    revenue: 0,
    bonus: 0,
    obzvon: 0,
    employee_name: "",
    employee_id: "",
    trainee_name: "",
    trainee_employee_id: "",
    phone: "",
    telegram: "",
    camera: "",
    location_name: "",
    start_time: "",
    end_time: "",
    route_points: [],
    referral_enabled: false,
    referrer_employee_id: null,
    referrer_name: "",
    referral_bonus_minor: 0,
    check_count: 0,
    check_total: 0,
    last_check_time: "",
  };
}

export function createShiftList(drafts: Pick<Drafts, "unsaved" | "drop">) {
  const known = new Map<string, ListedShift>();

  const listed = (city: string, date: string, shift: RegionalShift): ListedShift => ({
    key: `shift:${date}:${city}:${shift.client_key || shift.id}`,
    city,
    date,
    shift,
  });

  const savedOn = (city: string, date: string) =>
    [...known.values()].flatMap(({ shift, ...each }) =>
      shift.id && each.city === city && each.date === date ? shift.id : [],
    );

  return {
    /** The employees who are out on that day, this shift aside. */
    outBeside({ key, city, date }: ListedShift): string[] {
      const others = [...known.values()].filter((each) => each.key !== key && each.city === city && each.date === date);
      return others.map(({ shift }) => shift.employee_id);
    },
    /** Call it at every paint: it also keeps what a later read may no longer bring. */
    of({ city, shifts, deletedShifts }: RegionalWorkday, date: string): ListedShift[] {
      const stored = shifts.map((shift) => listed(city, date, shift));
      const present = new Set(stored.map(({ key }) => key));
      const deleted = new Set(deletedShifts.map((shift) => listed(city, date, shift).key));
      const typed = new Set(drafts.unsaved());
      const others = [...known.values()].filter((each) => {
        if (each.city !== city || each.date !== date || present.has(each.key)) return false;
        const isKept = (each.shift._new && !deleted.has(each.key)) || typed.has(each.key);
        if (!isKept) known.delete(each.key);
        return isKept;
      });
      const shown = shifts.map(({ id }) => id);
      // What comes while a name is typed has not been seen.
      for (const each of stored) {
        const { beside = shown, told } = (typed.has(each.key) && known.get(each.key)) || {};
        known.set(each.key, { ...each, beside, told });
      }
      return [...stored, ...others.map((each) => (each.shift._new ? each : { ...each, isGone: true as const }))];
    },
    find: (key: string) => known.get(key),
    add(city: string, date: string): ListedShift {
      const shift = newShift(globals.cityMoneyMeta(city).currency);
      const added = { ...listed(city, date, shift), beside: savedOn(city, date) };
      known.set(added.key, added);
      return added;
    },
    /** Of a new one, the next press is the answer. A saved one would lose its person by that. */
    tellOfAnother(key: string): void {
      const listed = known.get(key);
      if (listed) listed[listed.shift.id ? "told" : "beside"] = savedOn(listed.city, listed.date);
    },
    nameAgain(key: string): void {
      const listed = known.get(key);
      if (listed?.told) listed.beside = listed.told;
    },
    remove(key: string): void {
      known.delete(key);
      drafts.drop(key);
    },
    clear: () => known.clear(),
  };
}
