// Everything that the arena reads. The day's three reads run in every section; the others only where they are shown.
import type {
  ArenaMetricsReply,
  ArenaNetworkReply,
  CityDuelsReply,
  DuelCandidatesReply,
  ManagerPracticeReply,
} from "../../../contracts/arena";
import type { DuelTemplatesReply, DuelTowerReply } from "../../../contracts/arena-league";
import type { Host } from "../../../contracts/host";
import type { LiveReloadContext } from "../../../contracts/live";
import type { Visit } from "../../../contracts/screen";
import type { WorkDayReply } from "../../../contracts/workday-api";
import { readCityDuel, readPhotographerDuel } from "../../../lib/domain/duel-records";
import { readDuelTower } from "../../../lib/domain/duel-tower";
import { readPracticeMatch } from "../../../lib/domain/practice-records";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asRecords } from "../../../lib/parse";
import { createRead, type Read, type ReadHost } from "../../../lib/screen/read";
import { towerHost } from "../../../lib/screen/tower-host";
import type { ArenaChoices, Loaded } from "../model";
import { CANDIDATES, cityDuelsAddress, DUELS, networkAddress, TEMPLATES } from "./addresses";
import { readEligibleCities } from "./cities";
import { readTemplate } from "./kept";
import { type ArenaRead, insightsRead, managementRead } from "./league";
import { readMetrics } from "./metrics";
import { replyOf } from "./replies";

/** What only a final can change is trusted this long. */
const FRESH_MS = 60_000;
/**
 * Shared by the practice and the metrics reads.
 */
const PILOT_FAILED = "Не удалось загрузить данные";
/**
 * Replaces the text of each single failure once access is refused, see loaded below.
 */
const DENIED = "Нет доступа к данным. Обнови страницу и проверь выбранный город.";
/**
 * Given to the workday read alone, as its text for a timeout.
 */
const TOO_SLOW = "Сервер арены отвечает дольше 20 секунд. Нажми «Повторить» — страница не требует перезагрузки.";

/**
 * What the reads need from the page. The first two are functions because section, season and form
 * change during a visit and have to be looked up at the moment of asking.
 */
interface Wiring {
  choices(): ArenaChoices;
  /** The photographers' form is set to several cities. */
  needsCandidates(): boolean;
  /** Cheap: a screenful of reads tells of every start and end. */
  onChange(): void;
  /** What was asked for is there, and whoever waits for it expects to see it. */
  onAnswered(): void;
}

export type ArenaReads = ReturnType<typeof createArenaReads>;
/**
 * The lists below mix reads of different data and use just what these have in common: status,
 * load, reload, refresh and clear.
 */
type AnyRead = Omit<Read<unknown>, "amend">;

/**
 * Creates the arena's reads once and returns the few ways to drive them. A visit is opened with
 * begin, then a load asks for what the open section lacks, and snapshot gives the state for
 * drawing. Between visits the reads keep their data.
 */
export function createArenaReads(host: Host, { choices, needsCandidates, onChange, onAnswered }: Wiring) {
  // The shared settings come after the read's own options and so override them. Another host may
  // be passed for a read that needs one, as the tower does.
  const readOf = <Data>(options: ArenaRead<Data>, through: ReadHost = host) =>
    createRead(through, { ...options, onNews: onChange, paintsOnOpening: true });
  // Returns a function, not an address: city and date are looked up each time the address is
  // built, so a read made once follows the person's later choice.
  const ofDay = (address: (city: string, date: string) => string) => () => address(host.city.code(), host.state.date);
  const reads = {
    workspace: readOf({
      url: ofDay((city, date) => withQuery("/api/work-day", { city, date })),
      timeoutText: TOO_SLOW,
      ...replyOf<WorkDayReply>("Арена временно недоступна", ["day", "shifts"], ({ duels }) => ({
        duels: asRecords(duels).map(readPhotographerDuel),
      })),
    }),
    network: readOf({
      url: ofDay(networkAddress),
      ...replyOf<ArenaNetworkReply>("Общая Арена недоступна", [], ({ photo, city }) => ({
        photo: asRecords(photo).map(readPhotographerDuel),
        city: asRecords(city).map((duel) => readCityDuel(duel)),
      })),
    }),
    cityDuels: readOf({
      url: ofDay(cityDuelsAddress),
      ...replyOf<CityDuelsReply>("Городские зарубы недоступны", [], (reply) => ({
        items: asRecords(reply.duels ?? reply.items).map((duel) => readCityDuel(duel, asRecord(reply.captainsByCity))),
        eligibleCities: readEligibleCities(reply, host.state.cities),
        canActivateDirect: reply.canActivateDirect === true || asRecord(reply.capabilities).activateDirect === true,
      })),
    }),
    practice: readOf({
      url: ofDay((city, date) => withQuery("/api/work-day/arena-practice", { city, date })),
      ...replyOf<ManagerPracticeReply>(PILOT_FAILED, [], ({ items, results }) => ({
        items: asRecords(items).map(readPracticeMatch),
        results: asRecords(results).map(readPracticeMatch),
      })),
    }),
    metrics: readOf({
      url: ofDay((city) => withQuery("/api/work-day/arena-metrics", { city })),
      ...replyOf<ArenaMetricsReply>(PILOT_FAILED, [], readMetrics),
    }),
    candidates: readOf({
      // Depends on neither city nor date, as the address covers the whole network.
      url: () => CANDIDATES,
      ...replyOf<DuelCandidatesReply>("Не удалось загрузить состав городов", ["items"]),
    }),
    templates: readOf({
      url: () => TEMPLATES,
      ...replyOf<DuelTemplatesReply>("Шаблоны недоступны", ["items"], ({ items }) => ({
        items: asRecords(items).map(readTemplate),
      })),
    }),
    management: readOf(managementRead(host, () => choices().seasonId)),
    insights: readOf(insightsRead(host)),
    tower: readOf(
      {
        url: ofDay((city) => withQuery(`${DUELS}/tower`, { scope: choices().towerScope, city })),
        ...replyOf<DuelTowerReply>("Башня заруб недоступна", ["items"], (reply) =>
          readDuelTower(reply, choices().towerScope, host.city.currency()),
        ),
      },
      towerHost(host),
    ),
  };
  // Used when everything has to be emptied, also the reads that the open section does not show.
  const all: AnyRead[] = Object.values(reads);
  // These three are wanted in each section. They also decide whether access is refused, whether
  // the score is a saved copy, and whether a live refresh has succeeded.
  const day: AnyRead[] = [reads.workspace, reads.network, reads.cityDuels];
  // Scores change while matches run, so a live refresh asks for these even when they were read a
  // moment ago. Practice is included only where the open section wants it.
  const running: AnyRead[] = [...day, reads.practice];
  // When each read was last asked for. Emptying it makes all reads count as old without removing
  // their data.
  const askedAt = new Map<AnyRead, number>();
  let visit: Visit | undefined;
  // City and date of the data now held, compared at the next visit.
  let heldSubject: string | undefined;

  // The list is worked out anew on each call, from the section that is open at that moment.
  // Candidates are added to the form only when it needs them.
  function wanted(): AnyRead[] {
    const { practice, metrics, templates, candidates, management, insights, tower } = reads;
    const bySection: Record<ArenaChoices["section"], AnyRead[]> = {
      arena: [practice, metrics],
      // The history knows a photographer's favourite opponent.
      create: [templates, insights, ...(needsCandidates() ? [candidates] : [])],
      league: [management, templates, tower],
      history: [management, insights],
    };
    // Outside a visit nothing is wanted, so a late load or live refresh asks for nothing.
    return visit ? [...day, ...bySection[choices().section]] : [];
  }

  // All three conditions are needed: a failed read is asked again at once, even if it has older
  // data. A read asked 59 seconds ago is still fresh, one asked 60 seconds ago is not, and one
  // that is not in the map counts as asked at time zero.
  function isFresh(read: AnyRead): boolean {
    const { hasData, failure } = read.status;
    return hasData && !failure && Date.now() - (askedAt.get(read) ?? 0) < FRESH_MS;
  }

  // The time is noted before the request starts, so age is measured from asking and not from the
  // answer. Answers come back in the order of the chosen reads, on which refresh relies. The
  // notice goes out once, after the last of them, and also when there was nothing to ask.
  async function askEach(chosen: readonly AnyRead[], ask: (read: AnyRead) => Promise<boolean>): Promise<boolean[]> {
    for (const read of chosen) askedAt.set(read, Date.now());
    const answers = await Promise.all(chosen.map(ask));
    onAnswered();
    return answers;
  }

  /** Reads what the open section lacks. */
  function loadArenaSectionData(): Promise<unknown> {
    // The day's reads pass through the same test, so moving between sections within a minute asks
    // just for what the new section adds.
    return askEach(
      wanted().filter((read) => !isFresh(read)),
      (read) => read.load(visit),
    );
  }

  /** One refusal stands for all: no panel keeps data that the person may no longer see. */
  function isDenied(): boolean {
    // A read without a failure, or with one that has no status, gives 0 and does not match.
    return day.some((read) => [401, 403].includes(read.status.failure?.status ?? 0));
  }

  // A refusal on any of the day's reads empties this answer for all reads, those with good data
  // included. The data itself is not removed here; begin does that at the next visit.
  function loaded<Data>({ data, status }: Read<Data>): Loaded<Data> {
    if (isDenied()) return { data: undefined, isLoading: false, error: DENIED };
    return { data, isLoading: status.isWaitedFor, error: status.failure?.message ?? "" };
  }

  return {
    loadArenaSectionData,
    /** Everything is read again. Until it has come, the last visit's figures stand, but never another city's or date's. */
    begin(next: Visit): void {
      // This must be set first, since without a visit nothing is wanted. No request starts here:
      // the caller has to ask for the section's data afterwards.
      visit = next;
      askedAt.clear();
      // Built from the city and date in force now and compared with the held pair before that is
      // replaced. Coming back to the same pair keeps the old figures on the screen; the first
      // visit has no held pair and clears.
      const subject = `${host.city.code()}|${host.state.date}`;
      // A past refusal clears too, even for the same city and date, so neither the old data nor
      // the old failure carries over.
      if (subject !== heldSubject || isDenied()) for (const read of all) read.clear();
      heldSubject = subject;
    },
    end(): void {
      // Data and the held city and date stay, so a return to the same day can show them at once.
      visit = undefined;
    },
    /** After a write or a failure: the open section now, the others when they are opened. */
    reloadAll(): Promise<unknown> {
      // With all times forgotten, the sections that are not open will ask again when the person
      // gets to them, although their data may be less than a minute old.
      askedAt.clear();
      return askEach(wanted(), (read) => read.reload(visit));
    },
    // Goes past both the section's list and the freshness test, so it asks even for a read that
    // the open section does not show.
    reloadOne: (name: keyof typeof reads) => askEach([reads[name]], (read) => read.reload(visit)),
    async refresh(context: LiveReloadContext): Promise<boolean> {
      // The running scores are asked in any case, the slower data just when it is old. In the
      // league section that means the day's three reads each time, and the tables at most about
      // once a minute.
      const due = wanted().filter((read) => running.includes(read) || !isFresh(read));
      const results = await askEach(due, (read) => read.refresh(context));
      // Only the day's reads decide the result; a failed practice or metrics read does not spoil
      // it. Each is found by its place in the asked list. Outside a visit that list is empty, the
      // lookup finds nothing and the result is false.
      return day.every((read) => results[due.indexOf(read)]);
    },
    /** The day's score is the device's saved copy, not the server's word. */
    savedAt: () => day.map(({ status }) => status.savedAt).find((savedAt) => savedAt !== undefined),
    // Worked out anew on each call, so the caller gets the state of that moment and has to call
    // again after a change. All entries go through loaded, which keeps a refusal consistent across
    // the panels.
    snapshot: () => ({
      workspace: loaded(reads.workspace),
      network: loaded(reads.network),
      cityDuels: loaded(reads.cityDuels),
      practice: loaded(reads.practice),
      metrics: loaded(reads.metrics),
      candidates: loaded(reads.candidates),
      templates: loaded(reads.templates),
      management: loaded(reads.management),
      insights: loaded(reads.insights),
      tower: loaded(reads.tower),
    }),
  };
}
