// A form or a final turned into a new duel: its request, the days it stands on, and the terms to be reviewed.
// What cannot be sent throws, with the text for the person.
import type { CityDuelCreate, DuelConditions, DuelMode, DuelRematch, PhotoDuelCreate } from "../../../contracts/arena";
import type { DuelArchiveEntry } from "../../../contracts/arena-league";
import { dottedDate } from "../../../lib/domain/dates";
import type { Composition } from "../composer/composition";
import {
  type CommonDraft,
  HIGHEST_STAKE,
  LONGEST_COMMENT,
  MINUTES,
  MOST_CITIES,
  MOST_PHOTOGRAPHERS,
  stakeOf,
} from "../composer/drafts";
import type { ArenaModel } from "../model";
import { CITY_DUELS, DUELS } from "../reads/addresses";
import { currencySign } from "../views/money";
import type { Terms } from "./review";
import type { Creation, Day, Sources } from "./sources";

/**
 * Path and body make up the request, creation names the days for the offline baseline, and terms
 * are what the person is shown. They are built together so that the review matches what is sent.
 */
export interface Proposal {
  path: string;
  body: PhotoDuelCreate | CityDuelCreate | DuelRematch;
  creation: Creation;
  terms: Terms;
}

/** Where and with which rights it is made. */
interface Place {
  city: string;
  date: string;
  currentDates: Sources["currentDates"];
  /** The cities for whose leaders the person may agree, and so start at once. */
  startsFor: ReadonlySet<string>;
}

export function placeOf({ city, date, cityDuels }: ArenaModel, { currentDates, days }: Sources): Place {
  // A day that carries a capability marks a city the person has rights in. The whole set is
  // dropped when the city duels are not loaded or do not permit a direct start.
  const own = [...days.values()].flatMap(({ token, capability }) => (capability ? token.city : []));
  return { city: city.code, date, currentDates, startsFor: new Set(cityDuels.data?.canActivateDirect ? own : []) };
}

/**
 * Throws the text for the person. As an assertion it also narrows the type: once the metric has
 * been demanded, it can go into the request without a fallback.
 */
function demand(isMet: unknown, message: string): asserts isMet {
  if (!isMet) throw new Error(message);
}

const hasSoundStake = (draft: CommonDraft) => stakeOf(draft) >= 1 && stakeOf(draft) <= HIGHEST_STAKE[draft.stakeMode];
/**
 * The order of the cities is kept. A city whose current date is unknown gets an empty one.
 */
const currentDays = (cities: readonly string[], { currentDates }: Place): Day[] =>
  cities.map((city) => ({ city, businessDate: currentDates[city] ?? "" }));
/**
 * Equal dates are named once: cities on 2026-07-16, 2026-07-16 and 2026-07-17 give two dates, not
 * three.
 */
const datesText = (days: readonly Day[]) =>
  [...new Set(days.map(({ businessDate }) => dottedDate(businessDate)))].join("; ");

/**
 * Both limits are allowed, so exactly 15 minutes and exactly 12 hours pass.
 */
function demandLength({ durationMinutes }: CommonDraft): void {
  demand(
    durationMinutes >= MINUTES.least && durationMinutes <= MINUTES.most,
    "Длительность должна быть от 15 минут до 12 часов",
  );
}

function conditionsOf(draft: CommonDraft, duelMode: DuelMode): Omit<DuelConditions, "metric"> {
  const { stakeMode, stakeAmount, stakePercent, durationMinutes, wagerComment } = draft;
  demand(wagerComment.length <= LONGEST_COMMENT, "Комментарий к ставке — максимум 160 символов");
  return { stakeMode, stakeAmount, stakePercent, duelMode, durationMinutes, wagerComment };
}

/**
 * Gives one of three shapes: two named sides for a local pair, a list for a local group, and a
 * list with currency and dates for a duel across cities. A missing list is how photoProposal
 * recognises the local pair.
 */
function photoSidesOf({ photo: draft, chosen, mayCrossCities }: Composition): Partial<PhotoDuelCreate> {
  const { participantEmployeeIds } = draft;
  demand(participantEmployeeIds.length > 1, "Выбери минимум двух фотографов");
  demand(
    participantEmployeeIds.length <= MOST_PHOTOGRAPHERS,
    "В групповой зарубе может быть не больше пяти фотографов",
  );
  if (!draft.crossCity)
    return draft.format === "group"
      ? { participantEmployeeIds }
      : { participantAId: draft.first, participantBId: draft.second };
  demand(mayCrossCities, "Межгород доступен только администратору");
  // Each participant must have been found as a candidate, otherwise the dates below would lack
  // someone.
  demand(chosen.length === participantEmployeeIds.length, "Обнови состав городов");
  // The set leaves the distinct currencies. With three candidates in A, A and B, the second name
  // holds B and the proposal is rejected; with A throughout it stays undefined.
  const [currencyCode, another] = new Set(chosen.map((candidate) => candidate.currencyCode));
  demand(!another, "Выбери города с одинаковой валютой");
  const participantDates = Object.fromEntries(
    chosen.map(({ employee_id, businessDate }) => [employee_id, businessDate]),
  );
  return { participantEmployeeIds, crossCity: true, currencyCode, participantDates };
}

function photoStakeOf(
  { stakeMode, stakeAmount, stakePercent }: CommonDraft,
  isPair: boolean,
): Partial<PhotoDuelCreate> {
  if (stakeMode === "fixed") return { stakeAmount };
  // A local pair states the percentage for either side, with the same value. A group, or two
  // people from different cities, sends a single one.
  return isPair ? { participantAStakePercent: stakePercent, participantBStakePercent: stakePercent } : { stakePercent };
}

/**
 * The checks run in a fixed order, which decides the message a person sees first when several
 * things are wrong: sides, comment, duration, stake.
 */
export function photoProposal(composition: Composition, { city, date }: Place): Proposal {
  const { photo: draft, chosen, photoCurrency: currencyCode } = composition;
  const sides = photoSidesOf(composition);
  const conditions = conditionsOf(draft, draft.duelMode);
  const [isLocalPair, isTimed] = [!sides.participantEmployeeIds, draft.duelMode === "timed"];
  const hours = { startLocal: draft.startLocal || undefined, endLocal: draft.endLocal || undefined };
  // A set end time replaces the duration, which is then neither checked nor sent: the body carries
  // null in its place.
  if (isTimed && !hours.endLocal) demandLength(draft);
  const amountRule = `Общая ставка должна быть от 1 до 1 000 000 ${currencySign(currencyCode)}`;
  demand(
    hasSoundStake(draft),
    draft.stakeMode === "percentage" ? "Процент ставки должен быть от 1 до 100%" : amountRule,
  );
  // Two people from one city on one day make a single entry, so the review does not repeat a city
  // and its date.
  const cityDates = new Set(chosen.map(({ cityTitle, businessDate }) => `${cityTitle}: ${dottedDate(businessDate)}`));
  // A duel that is not timed leaves duration and hours out of the body, because spreading false
  // adds nothing. An empty comment becomes undefined for the same reason: it is no field to send.
  return {
    path: DUELS,
    body: {
      city,
      date,
      ...sides,
      ...photoStakeOf(draft, isLocalPair),
      ...(isTimed && { durationMinutes: hours.endLocal ? null : draft.durationMinutes, ...hours }),
      wagerComment: draft.wagerComment || undefined,
    },
    creation: { kind: isLocalPair ? "photo_pair" : "photo_group", city, days: chosen },
    terms: {
      ...conditions,
      ...hours,
      metric: "total_revenue",
      ofCities: false,
      step: "launch",
      sides: chosen.map(({ employee }) => ({ name: employee, stakePercent: draft.stakePercent })),
      kind: isLocalPair ? "photo_pair" : "photo_group",
      currencyCode,
      date: draft.crossCity ? [...cityDates].join("; ") : dottedDate(date),
    },
  };
}

/**
 * The draft's cities and stake are checked first. The comment's length is checked last, when the
 * terms are put together, and still before anything is returned.
 */
export function cityProposal({ city: draft, cities, cityCurrency: currencyCode }: Composition, place: Place): Proposal {
  const { participantCityCodes: codes, challengerCity, opponentCity, metric, stakeMode, windowMode: duelMode } = draft;
  const [isGroup, isPercent] = [draft.format === "group", stakeMode === "percentage"];
  demand(codes.length > 1, "Выбери минимум два разных города");
  demand(codes.length <= MOST_CITIES, "В групповой зарубе может быть не больше 13 городов");
  demand(metric, "Выбери, что определяет победителя: общий сбор или сбор на выход");
  const amountRule = `Ставка должна быть от 1 до 1 000 000 ${currencySign(currencyCode)}`;
  demand(hasSoundStake(draft), isPercent ? "Процент должен быть от 1 до 100" : amountRule);
  if (duelMode === "timed") demandLength(draft);
  // The days come from the current dates of the cities, not from the date that is open on the
  // page.
  const days = currentDays(codes, place);
  // One city outside the person's rights turns the launch into a challenge. With rights in A and
  // B, a duel of A and B starts at once, while A, B and C has to be accepted.
  const isDirect = codes.every((code) => place.startsFor.has(code));
  return {
    path: CITY_DUELS,
    body: {
      ...(isGroup ? { participantCityCodes: codes } : { challengerCity, opponentCity }),
      metric,
      stakeMode,
      ...(isPercent ? { stakePercent: draft.stakePercent } : { stakeAmount: draft.stakeAmount }),
      duelMode,
      durationMinutes: duelMode === "timed" ? draft.durationMinutes : undefined,
      wagerComment: draft.wagerComment || undefined,
      activateDirect: isDirect || undefined,
    },
    creation: { kind: isGroup ? "city_group" : "city_pair", city: challengerCity, days },
    terms: {
      ...conditionsOf(draft, duelMode),
      metric,
      ofCities: true,
      step: isDirect ? "launch" : "challenge",
      sides: codes.map((code) => ({ name: cities.find((each) => each.code === code)?.name ?? code })),
      kind: isGroup ? "city_group" : "city_pair",
      currencyCode,
      date: datesText(days),
    },
  };
}

/** The open city plays it on the open date, every other on its own current day. */
export function rematchProposal(final: DuelArchiveEntry, place: Place): Proposal {
  const { id: duelId, _offlineCurrent: sourceDuel } = final;
  // The sides are those of the original, taken from its days, whatever the form currently holds.
  const cities = sourceDuel.days.map(({ city }) => city);
  const ofCities = final.kind === "city";
  const isDirect = ofCities && cities.every((code) => place.startsFor.has(code));
  // Local means photographers of one city. Such a rematch takes the open date if that city is the
  // open one, and otherwise the city's own current date.
  const isLocal = !ofCities && !final.crossCity;
  const days =
    isLocal && cities[0] === place.city ? [{ city: place.city, businessDate: place.date }] : currentDays(cities, place);
  // The request names the original by its id and repeats none of its conditions; stake, mode and
  // sides are there for the review. A date is sent for a local rematch, but not for one between
  // cities.
  return {
    path: `${DUELS}/rematch`,
    body: ofCities
      ? { duelId, kind: "city", activateDirect: isDirect || undefined }
      : { duelId, businessDate: isLocal ? days[0]?.businessDate : undefined },
    creation: { kind: sourceDuel.kind, city: place.city, days, sourceDuel },
    terms: {
      ...final,
      ofCities,
      step: ofCities && !isDirect ? "challenge" : "launch",
      sides: final.participants.map(({ displayName, stakePercent }) => ({ name: displayName, stakePercent })),
      kind: sourceDuel.kind,
      date: datesText(days),
    },
  };
}
