// Who stands where under each metric.
import type { MemePlace } from "../../contracts/gamif-config";
import type { LeaderboardReply, LeaderboardRow } from "../../contracts/leaderboard";

export const LBB_METRICS = {
  revenue: { label: "Сбор", icon: "wallet", money: true, val: (row: LeaderboardRow) => row.revenue },
  exits: { label: "Выходы", icon: "footprints", money: false, val: (row: LeaderboardRow) => row.exits },
  avg: { label: "Сбор / выход", icon: "target", money: true, val: (row: LeaderboardRow) => row.avgPerExit },
};

export type Metric = keyof typeof LBB_METRICS;

export const PODIUM_PLACES = 3;
/** In per cent: the least that still looks like a bar. */
const SHORTEST_BAR = 2;

export interface Standing {
  row: LeaderboardRow;
  place: number;
  value: number;
  /** Of the top value, in per cent. */
  share: number;
  /** To the row above; the first has none. */
  gap?: number;
  award?: MemePlace;
}

export function lbbMetricKey(code: string): Metric {
  return code === "exits" || code === "avg" ? code : "revenue";
}

/** The same for one person in every reply. */
export function lbbRowKey({ employee_id, city, employee }: LeaderboardRow): string {
  return employee_id || `${city}|${employee.toLowerCase()}`;
}

/** Awards and the server's ranks go by takings, so under another metric there are none and the place is the position. */
export function standingsOf(
  { rows, awardRows }: Pick<LeaderboardReply, "rows" | "awardRows">,
  metric: Metric,
): Standing[] {
  const { val } = LBB_METRICS[metric];
  const byTakings = metric === "revenue";
  const sorted = [...rows].sort(
    (one, other) =>
      val(other) - val(one) || other.revenue - one.revenue || one.employee.localeCompare(other.employee, "ru"),
  );
  const [leader, last] = byTakings && rows.length ? awardRows : [];
  const isSame = (row: LeaderboardRow, other?: LeaderboardRow) => other && lbbRowKey(other) === lbbRowKey(row);
  if (last && !sorted.some((row) => isSame(row, last))) sorted.push(last);

  const values = sorted.map(val);
  const [top = 0] = values;
  return sorted.map((row, index) => {
    const [value, above] = [val(row), values[index - 1]];
    return {
      row,
      place: (byTakings && index >= PODIUM_PLACES && row.rank) || index + 1,
      value,
      share: top ? Math.max(SHORTEST_BAR, Math.round((value / top) * 100)) : 0,
      gap: above === undefined ? undefined : above - value,
      award: isSame(row, leader) ? "leader" : isSame(row, last) ? "last" : undefined,
    };
  });
}
