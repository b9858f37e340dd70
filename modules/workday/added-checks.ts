// Checks that came on top of takings which somebody had typed. They may have been in that total, so a person has to see them.
import type { WorkdayRow } from "../../contracts/workday";
import type { ChecksAddedToTyped } from "../../contracts/workday-api";
import { globals } from "../../lib/globals";
import { asNumber, asText, isRecord } from "../../lib/parse";

/** Why takings go down once somebody has said so. */
export const WERE_IN_TYPED = "Чеки уже были во введённом сборе";

type Tallies = Pick<WorkdayRow, "_serverRevenue" | "_checkCount" | "_checkTotal" | "_lastCheckTime" | "_addedToTyped">;

/** Undefined from a server that does not tell. */
export function readAddedToTyped(value: unknown): ChecksAddedToTyped | null | undefined {
  if (!isRecord(value)) return value === null ? null : undefined;
  const { typed, count, amount, time } = value;
  return { typed: asNumber(typed), count: asNumber(count), amount: asNumber(amount), time: asText(time) };
}

/** `sent`: the takings as they left this page, which is all that a page knows where the server does not tell. */
export function addedToTyped(server: Tallies, sent: WorkdayRow["_typedHere"]): ChecksAddedToTyped | undefined {
  const { _addedToTyped: told, _checkCount, _checkTotal, _serverRevenue = 0, _lastCheckTime: time } = server;
  if (told === null) return undefined;
  const added = told ?? {
    typed: sent?.takings ?? 0,
    count: _checkCount - (sent?.checkCount ?? _checkCount),
    amount: _checkTotal - (sent?.checkTotal ?? _checkTotal),
    time,
  };
  const isOnTop = told !== undefined || _serverRevenue === added.typed + added.amount;
  // Where all checks together come to the takings, none of them counts twice.
  const mayHoldThemTwice = _serverRevenue > _checkTotal;
  return added.count > 0 && added.amount > 0 && isOnTop && mayHoldThemTwice ? added : undefined;
}

/** Nothing while the takings are typed, or agreed to, and on their way. */
export function addedChecks(row: WorkdayRow): ChecksAddedToTyped | undefined {
  return row._dirtyMoney?.revenue ? undefined : addedToTyped(row, row._typedHere);
}

/** «Вера Зимина, 1 000 ₽»: of whose checks nobody has said yet whether the typed takings held them already. */
export function namedAddedChecks(rows: readonly WorkdayRow[]): string[] {
  return rows.flatMap((row) => {
    const added = addedChecks(row);
    return added ? `${row.employee}, ${globals.formatMoney(added.amount)}` : [];
  });
}
