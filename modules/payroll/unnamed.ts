// Which shifts lack the name of somebody who has earned by them. Their row has no person whom it could be paid to.
import type { PayrollRow } from "../../contracts/payroll";
import { payrollRange } from "../../lib/domain/calendar";
import { levelOfCode } from "../../lib/domain/levels";
import { FIRST_DAY_LEVEL } from "../../lib/domain/workday-row";
import { withQuery } from "../../lib/net/api";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { createRead, type Read } from "../../lib/screen/read";
import type { Payroll } from "./context";

export interface UnnamedShift {
  id: string;
  date: string;
  /** Empty where it is the photographer who is missing. */
  employee: string;
}

function lacksName(shift: Record<string, unknown>, { exits, trainee }: PayrollRow): boolean {
  const isNamed = (field: string) => asText(shift[field]).trim() !== "";
  const isFirstDay = levelOfCode(asText(shift.level_code)) === FIRST_DAY_LEVEL && asNumber(shift.revenue) > 0;
  return (exits > 0 && !isNamed("employee_name")) || (trainee > 0 && isFirstDay && !isNamed("trainee_name"));
}

/** Read only where the payroll has such a row. */
export function createUnnamedShifts(
  { host, period }: Pick<Payroll, "host" | "period">,
  row: () => PayrollRow | undefined,
  paint: () => void,
): Read<UnnamedShift[]> {
  return createRead(host, {
    url() {
      const range = payrollRange(period().month, period().decade);
      return row() && withQuery("/api/work-day/range", { city: host.city.code(), ...range });
    },
    parse: ({ days }) =>
      asRecords(days).flatMap(({ date, shifts }) =>
        asRecords(shifts).flatMap((shift) => {
          const nameless = row();
          if (!nameless || !lacksName(shift, nameless)) return [];
          return { id: asText(shift.id), date: asText(date), employee: asText(shift.employee_name).trim() };
        }),
      ),
    paint,
    failure: "Не удалось загрузить расчёт",
  });
}
