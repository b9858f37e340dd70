/** Which days are open, and the two reads behind them. Nothing is read while no open day is in sight. */
import type { Html } from "../../../contracts/html";
import type { Visit } from "../../../contracts/screen";
import { employeePhotoUrl } from "../../../lib/domain/people";
import { globals } from "../../../lib/globals";
import type { Summary } from "../context";
import { type Day, wasWorked } from "../month/model";
import { type Drawer, drawerHtml } from "./drawer-view";
import { createExpenseDetails } from "./expense-details";
import { createExpenseSync } from "./expense-sync";
import { createMonthShifts } from "./month-shifts";

/** `show` is asked for a day that has opened, and its answer once what the day holds has come. */
export function createDrawers(summary: Summary, onChange: () => void, show: (date: string) => () => void) {
  /** Outlives a change of city or month: a date of another month matches no row. */
  const open = new Set<string>();
  const shifts = createMonthShifts(summary, onChange);
  const expenses = createExpenseDetails(summary, onChange);
  const sync = createExpenseSync(summary, () => {
    expenses.clear();
    onChange();
  });
  let visit: Visit | undefined;

  const days = () => summary.data()?.days ?? [];
  const workedDates = () => days().flatMap((day) => (wasWorked(day) ? day.date : []));
  const areAllOpen = () => workedDates().length > 0 && workedDates().every((date) => open.has(date));
  const isAnyInSight = () => summary.isCards() && days().some(({ date }) => open.has(date));

  /** Reads what is missing or has failed. */
  function load(): Promise<unknown> {
    const lacksShifts = !shifts.data || shifts.status.failure;
    const reads = isAnyInSight() ? [lacksShifts && shifts.load(visit), !sync.isAwaited() && expenses.load()] : [];
    onChange();
    return Promise.all(reads);
  }

  function forget(): void {
    expenses.clear();
    const { hasData, loading, failure } = shifts.status;
    // It paints the whole month, and mostly there is nothing to forget.
    if (hasData || loading || failure) shifts.clear();
  }

  function confirmation(): Drawer["confirmation"] {
    if (!sync.isAwaited()) return undefined;
    return summary.status().failure || summary.isSaved() ? "failed" : "awaited";
  }

  function photoOf(name: string): string {
    return summary.host.state.empDir.length > 0 ? employeePhotoUrl(globals.findEmployeeByName(name)) : "";
  }

  return {
    areAllOpen,
    load,
    html(day: Day): Html | false {
      if (!open.has(day.date)) return false;
      return drawerHtml({
        day,
        shifts: shifts.data && (shifts.data.get(day.date) ?? []),
        shiftsFailed: Boolean(shifts.status.failure),
        pack: expenses.pack(),
        confirmation: confirmation(),
        photoOf,
      });
    },
    async toggle(date: string): Promise<void> {
      if (open.delete(date)) return onChange();
      open.add(date);
      const loaded = load();
      const showAgain = show(date);
      await loaded;
      showAgain();
    },
    toggleAll(): unknown {
      const dates = areAllOpen() ? [] : workedDates();
      open.clear();
      for (const date of dates) open.add(date);
      return load();
    },
    reset(next: Visit): void {
      visit = next;
      sync.reset();
      forget();
    },
    /** The month was read again, so whatever is held may be older than its figures. */
    async renew(): Promise<void> {
      sync.settle();
      if (!isAnyInSight()) return forget();
      onChange();
      await Promise.all([shifts.data ? shifts.refresh() : shifts.load(visit), !sync.isAwaited() && expenses.renew()]);
    },
  };
}
