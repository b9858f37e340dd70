import type { DuelTowerReply, DuelTowerRow } from "../../contracts/arena-league";
import { asNumber, asRecords, asText, firstText, isRecord } from "../parse";

type Fields = Record<string, unknown>;

/** The rank is 0 where the row has none. */
function readRow(row: Fields): DuelTowerRow {
  const duels = asNumber(row.duels ?? row.totalDuels ?? row.total_duels);
  const wins = Math.max(0, asNumber(row.wins));
  const rate = asNumber(row.winRate ?? row.win_rate, duels ? wins / duels : 0);
  return {
    rank: Math.max(0, asNumber(row.rank)),
    employeeId: firstText(row.employeeId, row.employee_id, row.id),
    name: firstText(row.name, row.full_name),
    avatarUrl: firstText(row.avatarUrl, row.avatar_url, row.avatar),
    city: firstText(row.city, row.cityName, row.city_name),
    duels,
    wins,
    losses: asNumber(row.losses),
    // Some servers count in per cent.
    winRate: rate > 1 ? Math.min(1, rate / 100) : Math.max(0, rate),
    netWinnings: asNumber(row.netWinnings ?? row.net_winnings ?? row.net),
    isSelf: Boolean(row.isSelf ?? row.is_self),
  };
}

/** Most wins first. Not every server sends them in this order, and the places of those without one follow from it. */
function readRows(list: unknown): DuelTowerRow[] {
  const rows = asRecords(list).map(readRow);
  rows.sort(
    (one, next) =>
      next.wins - one.wins || next.netWinnings - one.netWinnings || one.name.localeCompare(next.name, "ru"),
  );
  for (const [index, row] of rows.entries()) {
    const before = rows[index - 1];
    const isEqual = before?.wins === row.wins && before.netWinnings === row.netWinnings;
    row.rank ||= before && isEqual ? before.rank : index + 1;
  }
  return rows;
}

/** `currency` is that of the city that was asked about, for a reply that names none. */
export function readDuelTower(reply: Fields, scope: DuelTowerReply["scope"], currency: string): DuelTowerReply {
  const items = readRows(reply.items);
  const self = items.find(({ isSelf }) => isSelf) ?? (isRecord(reply.self) ? readRow(reply.self) : null);
  if (self) self.rank ||= items.find(({ employeeId }) => employeeId === self.employeeId)?.rank ?? 0;
  return {
    ok: true,
    scope,
    currencyCode: asText(reply.currencyCode) || currency,
    items,
    self,
  };
}
