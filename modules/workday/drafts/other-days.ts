import type { WorkdayScope } from "../../../contracts/workday";
import { formatBusinessDate } from "../../../lib/domain/dates";
import type { WorkdayContext } from "../context";
import { showNotice } from "../writes";

/** Edits go out only while their own day is open, and the next morning the app opens another. */
export function createOtherDaysNotice(context: WorkdayContext, daysWithUnsentWork: () => WorkdayScope[]) {
  const { host, state } = context;
  const told = new Set<WorkdayScope>();

  /** Nothing for a city that the person can no longer open: the notice would come back for ever. */
  function describe(scope: WorkdayScope): string[] {
    const [code, date] = scope.split("|");
    const city = state.cities.length > 0 ? state.cities.find((each) => each.code === code)?.title : code;
    return city ? [`${city} · ${formatBusinessDate(date)}`] : [];
  }

  return function tellOfUnsentDays(): void {
    if (!context.canWriteWorkday()) return;
    const scopes = daysWithUnsentWork().filter((scope) => !told.has(scope) && !context.isActiveWorkdayScope(scope));
    for (const scope of scopes) told.add(scope);
    const days = scopes.flatMap(describe);
    if (days.length === 0) return;
    const advice = "Выбери этот город и дату в рабочем дне, чтобы отправить правки.";
    showNotice(host, "На устройстве остались неотправленные правки", days, advice);
  };
}
