// A duel as the arena and the cabinet show it, whatever its server leaves out, numbers or names in another way.
import type {
  CityCaptain,
  CityDuel,
  CityDuelParticipant,
  DuelForecast,
  DuelKind,
  DuelParticipant,
  DuelStatus,
  PhotographerDuel,
  ResultComposition,
} from "../../contracts/arena";
import { asNumber, asRecord, asRecords, asText, firstText, isRecord } from "../parse";

type Fields = Record<string, unknown>;
/**
 * Keyed by the same city code that a side carries. The values stay unknown until captainOf reads
 * them as lists of records.
 */
type Captains = Readonly<Record<string, unknown>>;

const WAGER_LENGTH = 160;
/**
 * Holds just the words that need translating. Any other status passes through commonOf in lower
 * case, and an empty one counts as pending.
 */
const STATUSES: Readonly<Record<string, DuelStatus>> = {
  "": "pending",
  finished: "settled",
  completed: "settled",
  canceled: "cancelled",
};
/**
 * Anchored at both ends, so a real name that merely contains one of these phrases is kept.
 */
const NO_CAPTAIN = /^(ожидает подтверждения|pending|не назначен)$/i;
/**
 * The word must stand alone between hyphens, underscores or the ends: "photo_group" matches,
 * "grouped" does not.
 */
const GROUP = /(^|[_-])(group|multi)([_-]|$)/i;

/**
 * The first name with a value decides, even if that value is false: isCurrentUser: false wins over
 * isMine: true. Null and undefined count as not given.
 */
function flagOf(source: Fields, ...names: string[]): boolean {
  return Boolean(names.map((name) => source[name]).find((value) => value !== undefined && value !== null));
}

/** The first that is a number, in whole units. A name with "minor" tells of hundredths. */
export function duelAmount(source: unknown, ...names: string[]): number | undefined {
  // The order of the names is their priority. NaN as the fallback marks what is no number and
  // moves the search on, while a real 0 ends it. The unit follows from the field's name alone:
  // 300000 under revenueMinor gives 3000, under revenue it stays 300000.
  const record = asRecord(source);
  for (const name of names) {
    const amount = asNumber(record[name], Number.NaN);
    if (!Number.isNaN(amount)) return /minor/i.test(name) ? amount / 100 : amount;
  }
  // Undefined rather than 0, so that callers can chain further sources with ?? and still tell an
  // unknown amount from a zero one.
  return undefined;
}

/** What a record says that each side stakes. */
export function stakeIn(record: unknown): number | undefined {
  return duelAmount(record, "stakeAmount", "stake_amount", "stakeMinor", "stake_minor");
}

/**
 * Rounding removes the float error of the product: 0.29 * 100 is 28.999999999999996 and must
 * become 29. NaN stays NaN, so an unknown amount remains unknown in hundredths too.
 */
const minorOf = (amount: number) => Math.round(amount * 100);

/**
 * Any one sign is enough: the flag, a word in one of the descriptive fields, or more than two
 * sides. The flag is compared as text, so true, 1 and "TRUE" all count.
 */
function isGroup(duel: Fields, sides: number): boolean {
  const isMarked = /^(1|true)$/i.test(String(duel.isGroup ?? duel.is_group ?? "").trim());
  const words = ["format", "matchFormat", "duelFormat", "type", "duelType", "kind"];
  return isMarked || words.some((name) => GROUP.test(asText(duel[name]).trim())) || sides > 2;
}

function forecastOf(value: unknown): DuelForecast | undefined {
  if (!isRecord(value)) return undefined;
  const projected = asRecord(value.projectedScoreMinor);
  // One unknown score makes the sum NaN below, and the whole projection is then left out: half of
  // it could not be compared.
  const [a, b] = [asNumber(projected.a, Number.NaN), asNumber(projected.b, Number.NaN)];
  // Keeps an absent or null figure undefined, since 0 would say that nothing more is needed to
  // take the lead.
  const figure = (name: string) => ((value[name] ?? null) === null ? undefined : asNumber(value[name]));
  return {
    remainingSeconds: asNumber(value.remainingSeconds),
    model: value.model ? "linear" : undefined,
    trailingSide: value.trailingSide === "a" || value.trailingSide === "b" ? value.trailingSide : undefined,
    neededToLeadMinor: figure("neededToLeadMinor"),
    neededRevenueMinor: figure("neededRevenueMinor"),
    requiredPacePerHourMinor: figure("requiredPacePerHourMinor"),
    comebackProbabilityPct: figure("comebackProbabilityPct"),
    projectedScoreMinor: Number.isNaN(a + b) ? undefined : { a, b },
  };
}

function compositionOf(duel: Fields): ResultComposition | undefined {
  const composition = duel.resultComposition;
  if (!isRecord(composition)) return undefined;
  // The sides may be an object keyed by side, of which only the values matter here, or else a list
  // under participants.
  const entries = isRecord(composition.sides) ? Object.values(composition.sides) : composition.participants;
  return {
    basis: (composition.basis ?? duel.scoreBasis) as ResultComposition["basis"],
    participants: asRecords(entries).map((entry) => {
      // The finer counts may be nested one level deeper or lie on the entry itself; the totals
      // below are read from the entry in either case.
      const parts = isRecord(entry.composition) ? entry.composition : entry;
      const exits = entry.exits ?? parts.denominatorParticipants ?? parts.rosterExitCount;
      return {
        totalRevenueMinor: asNumber(entry.totalRevenueMinor ?? entry.scoreMinor),
        checkCount: asNumber(entry.checkCount ?? entry.includedCount),
        voidedCount: asNumber(entry.voidedCount),
        outsideWindowCount: asNumber(entry.outsideWindowCount),
        manualOrShiftDeltaMinor: asNumber(entry.manualOrShiftDeltaMinor),
        exits: exits === undefined ? undefined : asNumber(exits),
        revenuePerExitMinor: entry.revenuePerExitMinor === undefined ? undefined : asNumber(entry.revenuePerExitMinor),
        addonRevenueMinor: parts.addonRevenueMinor === undefined ? undefined : asNumber(parts.addonRevenueMinor),
      };
    }),
  };
}

/** What both kinds of duels say alike. */
function commonOf(duel: Fields, side: "photo" | "city", sides: number) {
  const [stake, window] = [asRecord(duel.stake), asRecord(duel.window)];
  // Trimmed and lowered before the lookup, because the keys of STATUSES are in lower case: "
  // Finished " becomes "settled".
  const status = asText(duel.status).trim().toLowerCase();
  const isOfMany = isGroup(duel, sides);
  const kind = asText(duel.kind);
  const wager = duel.wagerComment ?? duel.wager_comment ?? duel.betComment;
  const mode = firstText(window.mode, duel.duelMode, duel.windowMode);
  // Both readers spread this first and then set their own fields, so a later key of the same name
  // wins, as stakeMode does for photographers. A kind without the prefix of its side is rebuilt:
  // an empty one with three photographers gives "photo_group". A duration of 0 becomes null.
  return {
    id: asText(duel.id),
    status: STATUSES[status] ?? (status as DuelStatus),
    kind: (kind.startsWith(`${side}_`) ? kind : `${side}_${isOfMany ? "group" : "pair"}`) as DuelKind,
    isGroup: isOfMany,
    date: firstText(duel.date, duel.businessDate),
    currencyCode: asText(duel.currencyCode) || "RUB",
    stakeMode: /^percentage$/i.test(firstText(stake.mode, duel.stakeMode)) ? "percentage" : "fixed",
    duelMode: mode === "timed" ? "timed" : "day",
    durationMinutes: asNumber(window.durationMinutes ?? duel.durationMinutes) || null,
    startLocal: firstText(window.startLocal, duel.startLocal),
    endLocal: firstText(window.endLocal, duel.endLocal),
    wagerComment: asText(wager).trim().slice(0, WAGER_LENGTH),
    createdAt: asText(duel.createdAt),
    startedAt: asText(duel.startedAt) || undefined,
    scheduledEndsAt: asText(duel.scheduledEndsAt) || undefined,
    live: forecastOf(duel.live),
    resultComposition: compositionOf(duel),
    cancelReason: asText(duel.cancelReason),
    canCancel: duel.canCancel === true,
    canFinish: duel.canFinish === true,
    canTiebreak: duel.canTiebreak === true,
    finishRequired: Boolean(duel.finishRequired),
    readOnlyNetwork: Boolean(duel.readOnlyNetwork),
    _offlineCurrent: duel._offlineCurrent as PhotographerDuel["_offlineCurrent"],
  } as const;
}

function readPerson(person: Fields): DuelParticipant {
  // Tries four spellings of one figure, whole units before hundredths: for gapToLeader also
  // gap_to_leader, gapToLeaderMinor and gap_to_leader_minor.
  const amount = (name: string) => {
    const words = name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
    return duelAmount(person, name, words, `${name}Minor`, `${words}_minor`);
  };
  // A photographer without a revenue counts as 0, whereas readCitySide keeps NaN for a city. The
  // gap and the average below rely on a number here.
  const revenue = amount("revenue") ?? 0;
  const checkCount = Math.max(0, asNumber(person.checkCount ?? person.check_count ?? person.checks));
  // A sent average goes before a computed one. Otherwise 3000 over 4 checks gives 750, and no
  // checks give 0 instead of a division by zero.
  const averageCheck =
    amount("averageCheck") ?? amount("avgCheck") ?? (checkCount ? Math.round(revenue / checkCount) : 0);
  const gapToLeader = amount("gapToLeader") ?? 0;
  // The person's own fields come first, then the private salary record. With neither, the stake
  // stays undefined.
  const stakeAmount =
    duelAmount(person, "stakeAmount", "stakeMinor", "reservedAmount", "reservedAmountMinor") ??
    duelAmount(person.salaryPrivate, "stakeAmount", "stakeMinor");
  const pace = asNumber(asRecord(person.live).requiredPacePerHourMinor ?? person.requiredPacePerHourMinor);
  return {
    employeeId: firstText(person.employeeId, person.employee_id),
    name: firstText(person.name, person.full_name),
    avatarUrl: firstText(person.avatarUrl, person.avatar_url, person.avatar),
    networkPublic: Boolean(person.networkPublic),
    city: asText(person.city) || undefined,
    cityTitle: asText(person.cityTitle) || undefined,
    businessDate: asText(person.businessDate) || undefined,
    confirmed: Boolean(person.confirmed),
    reserved: Boolean(person.reserved),
    isCurrentUser: flagOf(person, "isCurrentUser", "isMine"),
    revenue,
    revenueMinor: minorOf(revenue),
    scoreMinor: asNumber(person.scoreMinor, minorOf(revenue)),
    checkCount,
    averageCheck,
    averageCheckMinor: minorOf(averageCheck),
    gapToLeader,
    gapToLeaderMinor: minorOf(gapToLeader),
    requiredPacePerHourMinor: pace || undefined,
    stakePercent: asNumber(person.stakePercent),
    stakeAmount,
    salary: amount("salary"),
    winSalary: amount("winSalary"),
    loseSalary: amount("loseSalary"),
    stakeDebt: amount("stakeDebt"),
  };
}

/**
 * The participants are read first, because their number helps to decide whether this is a group
 * duel, and their shares and revenues fill in what the duel itself does not state.
 */
export function readPhotographerDuel(duel: Fields): PhotographerDuel {
  const participants = asRecords(duel.participants).map(readPerson);
  const common = commonOf(duel, "photo", participants.length);
  const stake = asRecord(duel.stake);
  const stakeAmount = stakeIn(duel) ?? duelAmount(stake, "amountRubles", "amountMinor") ?? 0;
  // stakeBp is in hundredths of a per cent: 1000 gives 10.
  const percents = [duel.stakePercent, stake.percent, asNumber(duel.stakeBp) / 100];
  // The first share other than zero wins, so a 0 on the duel does not hide a 10 on a participant.
  // The duel's own figures go before those of the people.
  const stakePercent =
    [...percents, ...participants.map((person) => person.stakePercent)].map((each) => asNumber(each)).find(Boolean) ??
    0;
  // The sort works on the new array that map returns, so the participants keep their order. The
  // defaults cover a duel with fewer than two people.
  const [first = 0, second = 0] = participants.map(({ revenue }) => revenue).sort((one, other) => other - one);
  const revenueGap = duelAmount(duel, "revenueGap", "gapMinor") ?? first - second;
  // Without a stated transfer the stake is taken to have changed hands, but only once the duel is
  // settled; until then it is 0.
  const transfer = duelAmount(duel, "transfer", "transferMinor") ?? (common.status === "settled" ? stakeAmount : 0);
  // The winner may be a single id or a list. Flattened to text, the first id that is not empty is
  // taken: [11] gives "11".
  const [winner] = [duel.winnerEmployeeId, duel.winnerSubjectId, duel.winnerEmployeeIds]
    .flat()
    .map(asText)
    .filter(Boolean);
  return {
    ...common,
    participants,
    metric: "total_revenue",
    stakeMode: stakePercent > 0 ? "percentage" : common.stakeMode,
    stakeAmount,
    stakeMinor: minorOf(stakeAmount),
    stakePercent,
    crossCity: Boolean(duel.crossCity),
    city: asText(duel.city),
    cityTitle: asText(duel.cityTitle),
    cities: [duel.cities ?? []].flat().map(asText).filter(Boolean),
    revenueGap,
    gapMinor: minorOf(revenueGap),
    transfer,
    transferMinor: minorOf(transfer),
    winnerEmployeeId: winner ?? "",
    canApprove: duel.canApprove === true,
    tieNeedsDecision: Boolean(duel.tieNeedsDecision),
  };
}

/** The window and the date of a side may stand beside the sides: by city, by letter, or numbered. */
function windowOf(duel: Fields, side: Fields, place: number): Fields {
  // The place becomes a letter, 0 to "a" and 1 to "b", so the order of the sides decides which
  // window each one gets.
  const letter = String.fromCharCode(97 + place);
  const windows = asRecord(duel.localWindows);
  const names = [firstText(side.city, side.cityCode, side.code), firstText(side.cityId, side.city_id), letter];
  // The first two sides have letters, the later ones numbers from 3: localWindowA, localWindowB,
  // localWindow3.
  const numbered = duel[`localWindow${place < 2 ? letter.toUpperCase() : place + 1}`];
  const found = names.map((name) => windows[name]).find(isRecord) ?? asRecord(numbered);
  // The window is spread last, so a date of its own overrides the one from businessDates.
  return { businessDate: asRecord(duel.businessDates)[letter], ...found };
}

/** Until a leader has confirmed, some servers have a phrase in place of the name. */
export function captainOf(side: Fields, captain: Fields, captains: Captains = {}): Omit<CityCaptain, "id"> {
  const name = firstText(side.captainName, side.captain_name, captain.name, captain.employeeName);
  // The day's captains are consulted only when the name is one of the placeholder phrases, and
  // then only the first record for the city. With a real name `known` is empty, so the title and
  // avatar of someone else cannot slip in.
  const [known = {}] = NO_CAPTAIN.test(name) ? asRecords(captains[firstText(side.city, side.cityCode, side.code)]) : [];
  return {
    name: NO_CAPTAIN.test(name) ? firstText(known.name, known.employeeName) : name,
    title: firstText(
      side.captainTitle,
      side.captainRoleTitle,
      captain.title,
      captain.roleTitle,
      known.title,
      known.roleTitle,
    ),
    avatarUrl: firstText(
      side.captainAvatarUrl,
      side.captain_avatar_url,
      captain.avatarUrl,
      captain.avatar_url,
      known.avatarUrl,
      known.avatar_url,
    ),
  };
}

function readCitySide(side: Fields, beside: Fields, captains: Captains): CityDuelParticipant {
  const [captain, own, pay] = [asRecord(side.captain), asRecord(side.localWindow), asRecord(side.salaryPrivate)];
  const { name, title, avatarUrl } = captainOf(side, captain, captains);
  const amount = (...names: string[]) => duelAmount(side, ...names);
  // A score that is not known is no zero: the card says so.
  const revenue = amount("revenue", "totalRevenue", "revenueRubles", "totalRevenueMinor", "revenueMinor") ?? Number.NaN;
  // Math.max and Math.round pass NaN on, so an unknown number of exits does not turn into 0.
  const exits = Math.max(0, Math.round(amount("exits", "exitCount", "shifts") ?? Number.NaN));
  // Zero exits give 0, as a division would give Infinity or NaN. Otherwise 10000 over 4 exits
  // gives 2500, and an unknown revenue or count gives NaN.
  const perExit =
    amount("revenuePerExit", "perExit", "revenue_per_exit", "revenuePerExitMinor") ??
    (exits === 0 ? 0 : Math.round(revenue / exits));
  // The private record goes before the open fields. If neither has a salary, salaryPrivate is left
  // undefined below rather than filled with zeros.
  const salary =
    duelAmount(pay, "salaryBase", "salaryBaseMinor") ??
    amount("captainSalary", "salary", "captainSalaryRubles", "captainSalaryMinor", "salaryBaseMinor");
  const stakeAmount = amount("reserved", "reservedMinor", "stakeAmount", "stakeRubles", "stakeMinor", "riskMinor");
  const stakeDebt = duelAmount(pay, "stakeDebt", "stakeDebtMinor") ?? 0;
  // The outcomes can be worked out only from both figures: a salary of 900 and a stake of 100 give
  // 1000 for a win and 800 for a loss. Amounts that the side states itself go first.
  const hasBoth = salary !== undefined && stakeAmount !== undefined;
  // Where no permission is stated, the presence of any private pay field stands for it. An
  // explicit false is kept.
  const canViewSalary = side.canViewSalary ?? side.can_view_salary ?? Object.keys(pay).length > 0;
  return {
    cityId: firstText(side.cityId, side.city_id),
    city: firstText(side.city, side.cityCode, side.code),
    cityName: firstText(side.cityName, side.cityTitle, side.name, side.title, side.city),
    captainId: firstText(side.captainId, captain.id, captain.employeeId),
    captainName: name,
    captainTitle: title,
    captainAvatarUrl: avatarUrl,
    businessDate: firstText(side.businessDate, side.business_date, own.businessDate, beside.businessDate),
    localStart: firstText(
      side.localStart,
      side.startLocal,
      side.local_start,
      own.startLocal,
      own.start,
      beside.startLocal,
      beside.localStart,
    ),
    localEnd: firstText(
      side.localEnd,
      side.endLocal,
      side.local_end,
      own.endLocal,
      own.end,
      beside.endLocal,
      beside.localEnd,
    ),
    revenue,
    revenueMinor: minorOf(revenue),
    totalRevenueMinor: minorOf(revenue),
    exits,
    revenuePerExit: perExit,
    revenuePerExitMinor: minorOf(perExit),
    confirmed: flagOf(side, "confirmed", "isConfirmed") || Boolean(captain.confirmed),
    reserved: flagOf(side, "reserved", "stakeReserved", "isReserved"),
    winner: flagOf(side, "winner", "isWinner"),
    isOwnCaptain: flagOf(side, "isOwnCaptain", "is_own_captain"),
    canViewSalary: Boolean(canViewSalary),
    stakeAmount,
    salaryPrivate:
      salary === undefined
        ? undefined
        : { salaryBase: salary, salaryBaseMinor: minorOf(salary), stakeDebt, stakeDebtMinor: minorOf(stakeDebt) },
    winSalary: amount("winSalary", "winSalaryRubles", "winSalaryMinor") ?? (hasBoth ? salary + stakeAmount : undefined),
    loseSalary:
      amount("loseSalary", "loseSalaryRubles", "loseSalaryMinor") ?? (hasBoth ? salary - stakeAmount : undefined),
  };
}

/** `captains` are the day's, by city. */
export function readCityDuel(duel: Fields, captains: Captains = {}): CityDuel {
  // The first real array is used, even an empty one; the separately named sides serve only when
  // there is no array at all.
  const listed = [duel.sides, duel.participants].find(Array.isArray);
  const pair = [duel.challenger ?? duel.sideA ?? duel.cityA, duel.opponent ?? duel.sideB ?? duel.cityB];
  // Ids and city codes go into one list, since a winner may be named by either. Each side is later
  // matched by both.
  const winners = [duel.winnerCityIds, duel.winnerCityId, duel.winner_city_id, duel.winnerCity, duel.winnerCityCode]
    .flat()
    .map(asText)
    .filter(Boolean);
  const participants = asRecords(listed ?? pair).map((raw, place) => {
    const side = readCitySide(raw, windowOf(duel, raw, place), captains);
    // A side wins by its own flag or by being listed. The check for an empty name keeps a side
    // without an id from matching on nothing.
    return { ...side, winner: side.winner || [side.cityId, side.city].some((name) => name && winners.includes(name)) };
  });
  // The stake may be a record of its own; otherwise its amount is looked for on the duel itself.
  const stake = isRecord(duel.stake) ? duel.stake : duel;
  const stakeAmount =
    duelAmount(stake, "frozenAmountRubles", "resolvedAmountRubles", "amountRubles", "stakeAmount", "stakeMinor") ?? 0;
  // Unlike for photographers, the stake is not used in place of a transfer that is not stated: a
  // settled duel without one shows 0.
  const transfer = duelAmount(duel, "transfer", "transferMinor") ?? 0;
  // If several sides are marked as winners, the first gives the id and city, while each keeps its
  // own mark.
  const winner = participants.find((side) => side.winner);
  return {
    ...commonOf(duel, "city", participants.length),
    participants,
    metric:
      firstText(duel.metric, duel.settlementMetric, duel.scoreMetric) === "revenue_per_exit"
        ? "revenue_per_exit"
        : "total_revenue",
    stakeAmount,
    stakeMinor: minorOf(stakeAmount),
    stakePercent: asNumber(asRecord(duel.stake).percent ?? duel.stakePercent),
    transfer,
    transferMinor: minorOf(transfer),
    winnerCityId: winner?.cityId ?? "",
    winnerCity: winner?.city ?? "",
    canConfirm: duel.canConfirm === true,
    finishRequiresReason: duel.finishRequiresReason === true,
    awaitingTiebreak: duel.awaitingTiebreak === true,
    canViewOpponentSalary: duel.canViewOpponentSalary === true,
  };
}
