// The reads of the league and the history, each made of several replies.
import type {
  CityLeagueReply,
  DuelArchiveReply,
  DuelChampionsReply,
  DuelHistoryReply,
  DuelLeagueReply,
  DuelSeason,
  DuelSeasonsReply,
} from "../../../contracts/arena-league";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { addMonthsIso } from "../../../lib/domain/calendar";
import { accepted, exchange, SIDE_LIMIT_MS, withQuery } from "../../../lib/net/api";
import { asRecord, asRecords, asText, isRecord, withTextIds } from "../../../lib/parse";
import type { ReadOptions } from "../../../lib/screen/read";
import type { Insights, Management } from "../model";
import { archiveAddress, CITY_DUELS, DUELS, MOST_REMEMBERED, SEASONS_READ } from "./addresses";
import { readFinal, readLeagueRows } from "./finals";
import { readSeason } from "./kept";
import { readable, replyOf } from "./replies";

/**
 * The reads built here carry no `paint`; whoever runs them must add it.
 */
export type ArenaRead<Data> = Omit<ReadOptions<Data>, "paint">;

const LEAGUE_WARNING = "Таблица лиги временно недоступна; архив и сезоны продолжают работать";
const seasonsReply = replyOf<DuelSeasonsReply>("Сезоны недоступны", ["items"], (reply) => ({
  items: asRecords(reply.items).map(readSeason),
}));
/**
 * The kind stands after the spread, so it overrides any kind that the final itself names.
 */
const historyReply = replyOf<DuelHistoryReply>("История фотографов недоступна", ["items"], (reply) => ({
  items: asRecords(reply.items).map((final) => readFinal({ ...final, kind: "photo" })),
  leaderboard: asRecords(withTextIds(reply.leaderboard)) as unknown as DuelHistoryReply["leaderboard"],
}));
/**
 * No member is required, so a reply with a history but no items still parses.
 */
export const cityLeagueReply = replyOf<CityLeagueReply>("Лига городов недоступна", [], (reply) => ({
  items: readLeagueRows(reply.items, "city"),
  history: asRecords(reply.history).map((final) => readFinal({ ...final, kind: "city" })),
}));
/**
 * The failure text is empty because this reply is read through `readable`, which swallows the
 * error.
 */
const archiveReply = replyOf<DuelArchiveReply>("", ["items"], (reply) => ({
  items: asRecords(reply.items).map(readFinal),
}));
const championsReply = replyOf<DuelChampionsReply>("", ["items"], (reply) => ({
  items: readLeagueRows(reply.items),
}));
/**
 * A missing season becomes null, but photo and city must both be objects or arrays: without
 * either, `parse` throws and the league counts as unavailable.
 */
const leagueReply = replyOf<DuelLeagueReply>(LEAGUE_WARNING, ["photo", "city"], (reply) => ({
  season: isRecord(reply.season) ? readSeason(reply.season) : null,
  photo: readLeagueRows(reply.photo, "photo"),
  city: readLeagueRows(reply.city, "city"),
}));

/**
 * The chosen season wins whatever its status, even a draft. An unknown id falls back to the active
 * season, then to the first finished one. With drafts alone and none of them chosen the answer is
 * an empty string, and the season is left out of the query.
 */
export function shownSeasonId(seasons: readonly Pick<DuelSeason, "id" | "status">[], chosenId: string): string {
  const withStatus = (wanted: string) => seasons.find(({ status }) => status === wanted);
  return (seasons.find(({ id }) => id === chosenId) ?? withStatus("active") ?? withStatus("finished"))?.id ?? "";
}

/** Only the seasons must come: champions, archive and league may each fail alone. */
export function managementRead(host: Host, chosenSeasonId: () => string): ArenaRead<Management> {
  // The season must be known before the other addresses can be built, so this waits for the
  // seasons' reply. If that reply has no items, `parse` throws here and none of the three requests
  // is sent.
  async function complete(seasons: Reply, signal: AbortSignal): Promise<Reply> {
    const seasonId = shownSeasonId(seasonsReply.parse(seasons).items, chosenSeasonId());
    // The city decides the tables' currency.
    const query = { scope: "network", city: host.city.code(), ...(seasonId && { seasonId }) };
    const addresses = [
      withQuery(`${DUELS}/champions`, query),
      archiveAddress(seasonId),
      withQuery(`${DUELS}/league`, query),
    ];
    // With allSettled a failed request becomes a value instead of rejecting the whole, so
    // champions that fail leave the archive and the league intact.
    const answers = await Promise.allSettled(
      addresses.map((url) => exchange(host.transport, url, { cache: "no-store", signal }, SIDE_LIMIT_MS)),
    );
    // The names follow the order of `addresses`, so the two must change together. A rejected
    // request becomes false, which `readable` later turns into undefined.
    const [champions, archive, league] = answers.map((answer) => answer.status === "fulfilled" && answer.value.reply);
    return { ...seasons, shown: { seasonId, champions, archive, league } };
  }

  // The side replies are taken off first, so `shown` does not end up among the seasons' own data.
  function parse({ shown, ...seasons }: Reply): Management {
    const { seasonId, champions, archive, league } = asRecord(shown);
    // Read once, because both the table and its warning depend on it. If it is refused, the
    // server's own error text is preferred to the general warning.
    const table = readable(leagueReply, league);
    return {
      seasons: seasonsReply.parse(seasons),
      seasonId: asText(seasonId),
      champions: readable(championsReply, champions),
      archive: readable(archiveReply, archive),
      league: table,
      leagueWarning: table ? "" : asText(asRecord(league).error) || LEAGUE_WARNING,
    };
  }

  return { url: () => SEASONS_READ, complete, parse, failure: seasonsReply.failure };
}

export function insightsRead(host: Host): ArenaRead<Insights> {
  async function complete(photo: Reply, signal: AbortSignal): Promise<Reply> {
    // On 1 January the running season's matches are still those of December.
    const from = `${addMonthsIso(host.state.date.slice(0, 7), -12)}-01`;
    // For the date 2026-07-16 `from` is 2025-07-01: the day is cut off, the month goes back
    // twelve, and the first day is put on.
    const url = withQuery(`${CITY_DUELS}/league`, { scope: "network", city: host.city.code(), from, limit: "300" });
    // Nothing settles this request apart, so if it rejects, the whole read of insights fails with
    // it.
    const answer = await exchange(host.transport, url, { cache: "no-store", signal });
    return { ...photo, cityLeague: accepted(answer, cityLeagueReply.failure) };
  }

  return {
    url: () =>
      withQuery(`${DUELS}/history`, { scope: "network", city: host.city.code(), limit: String(MOST_REMEMBERED) }),
    complete,
    // The photo history lies at the top of the joined reply and the city league under
    // `cityLeague`, as `complete` left them.
    parse: (reply) => ({ photo: historyReply.parse(reply), cities: cityLeagueReply.parse(asRecord(reply.cityLeague)) }),
    failure: historyReply.failure,
  };
}
