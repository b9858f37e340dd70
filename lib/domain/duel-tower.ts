import type { DuelTowerReply, DuelTowerRow } from "../../contracts/arena-league";
import { asNumber, asRecords, asText, isRecord } from "../parse";

type Fields = Record<string, unknown>;

function readRow(row: Fields, place: number): DuelTowerRow {
  const first = (...names: string[]) => names.map((name) => row[name]).find((value) => (value ?? "") !== "");
  const [duels, wins] = [asNumber(first("duels", "totalDuels", "total_duels")), Math.max(0, asNumber(row.wins))];
  const rate = asNumber(first("winRate", "win_rate"), duels ? wins / duels : 0);
  return {
    rank: Math.max(1, asNumber(row.rank) || place),
    employeeId: asText(first("employeeId", "employee_id", "id")),
    name: asText(first("name", "full_name")),
    avatarUrl: asText(first("avatarUrl", "avatar_url", "avatar")),
    city: asText(first("city", "cityName", "city_name")),
    duels,
    wins,
    losses: asNumber(row.losses),
    // Some servers count in per cent.
    winRate: rate > 1 ? Math.min(1, rate / 100) : Math.max(0, rate),
    netWinnings: asNumber(first("netWinnings", "net_winnings", "net")),
    isSelf: Boolean(row.isSelf ?? row.is_self),
  };
}

/** `currency` is that of the city that was asked about, for a reply that names none. */
export function readDuelTower(reply: Fields, scope: DuelTowerReply["scope"], currency: string): DuelTowerReply {
  return {
    ok: true,
    scope,
    currencyCode: asText(reply.currencyCode) || currency,
    items: asRecords(reply.items).map((row, index) => readRow(row, index + 1)),
    self: isRecord(reply.self) ? readRow(reply.self, 0) : null,
  };
}
