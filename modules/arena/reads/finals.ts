// Finals and the tables made of them, whatever their server leaves out or names in another way.
import type { DuelSideKind } from "../../../contracts/arena";
import type { DuelArchiveEntry, DuelLeagueRow } from "../../../contracts/arena-league";
import { duelAmount, stakeIn } from "../../../lib/domain/duel-records";
import { asNumber, asRecords, asText, firstText } from "../../../lib/parse";

/**
 * A record as it came from the server: each field has to be checked or converted before use, as
 * the readers below do.
 */
export type Fields = Record<string, unknown>;

/** What a league takes everybody to be worth before their first duel. */
const FIRST_ELO = 1000;

/**
 * Anything whose text begins with "city" is a city duel; all else, a missing kind included, counts
 * as a photographers' one.
 */
export const kindOf = (kind: unknown): DuelSideKind => (asText(kind).startsWith("city") ? "city" : "photo");

/**
 * Turns a loose record into an entry with all its fields set, so the views need no checks of their
 * own. Unknown values fall to the usual case: a status that is not "canceled" or "cancelled", in
 * any letter case, becomes "settled", and the duel mode becomes "day" unless it is "timed".
 */
export function readFinal(entry: Fields): DuelArchiveEntry {
  // Held in whole units here and multiplied by 100 for the entry: an amount of 250 is stored as
  // 25000 minor units. A missing amount becomes 0.
  const transfer = duelAmount(entry, "transferMinor", "transfer_minor") ?? 0;
  // The stake goes into the entry twice, as this amount and as the same amount times 100, so the
  // two must be changed together.
  const stakeAmount = stakeIn(entry) ?? 0;
  // A percentage above zero is proof enough of a percentage stake, even if the record does not
  // name the mode.
  const stakePercent = asNumber(entry.stakePercent);
  return {
    id: asText(entry.id),
    kind: kindOf(entry.kind),
    status: /^cancell?ed$/i.test(asText(entry.status)) ? "cancelled" : "settled",
    date: firstText(entry.date, entry.businessDate),
    isGroup: Boolean(entry.isGroup),
    crossCity: Boolean(entry.crossCity),
    participants: asRecords(entry.participants).map((side) => ({
      key: firstText(side.key, side.employeeId, side.cityId),
      name: asText(side.name),
      displayName: firstText(side.displayName, side.name, side.cityTitle, side.city),
      city: asText(side.city),
      cityTitle: asText(side.cityTitle),
      stakePercent: asNumber(side.stakePercent),
    })),
    city: asText(entry.city),
    cityTitle: asText(entry.cityTitle),
    cities: [entry.cities ?? []].flat().map(asText).filter(Boolean),
    currencyCode: asText(entry.currencyCode) || "RUB",
    stakeMode: entry.stakeMode === "percentage" || stakePercent > 0 ? "percentage" : "fixed",
    stakeAmount,
    stakeMinor: stakeAmount * 100,
    stakePercent,
    duelMode: entry.duelMode === "timed" ? "timed" : "day",
    durationMinutes: asNumber(entry.durationMinutes) || null,
    metric: entry.metric === "revenue_per_exit" ? "revenue_per_exit" : "total_revenue",
    wagerComment: asText(entry.wagerComment),
    transferMinor: transfer * 100,
    winnerKey: firstText(entry.winnerKey, entry.winnerEmployeeId, entry.winnerCityId),
    cancelReason: asText(entry.cancelReason),
    rematchOfDuelId: asText(entry.rematchOfDuelId),
    canCancel: entry.canCancel === true,
    _offlineCurrent: entry._offlineCurrent as DuelArchiveEntry["_offlineCurrent"],
    _offlineOperations: entry._offlineOperations as DuelArchiveEntry["_offlineOperations"],
  };
}

/** `kind` is that of the list, for rows that do not say it. */
export function readLeagueRows(rows: unknown, kind?: DuelSideKind): DuelLeagueRow[] {
  // The row's own kind wins; the list's kind fills in only when the field is absent. A missing or
  // zero rank is taken from the position, so the third row gets 3, which relies on the server
  // sending the rows in order. A missing rating starts at 1000, other missing numbers are left to
  // the converter's default.
  return asRecords(rows).map((row, index) => ({
    kind: row.kind === undefined && kind ? kind : kindOf(row.kind),
    rank: asNumber(row.rank) || index + 1,
    subjectKey: firstText(row.subjectKey, row.employeeId),
    displayName: asText(row.displayName),
    city: asText(row.city),
    elo: asNumber(row.elo, FIRST_ELO),
    duels: asNumber(row.duels),
    wins: asNumber(row.wins),
    losses: asNumber(row.losses),
    winRate: asNumber(row.winRate),
    netMinor: asNumber(row.netMinor),
  }));
}
