/*
 * Lists the saved competitions and offers forms that propose new ones. The path of the reply
 * decides the offers: a personal read gives a challenge to one opponent, the others give contests
 * of photographers, within a city or between cities, and contests of cities. Each offer goes
 * through offerCompetition, which adds the command key, and carries the working-day tokens it
 * stands on as `current`. Where the days depend on what is chosen, selectCurrent picks them from
 * the baseline. Keys in `desk.seen` keep overlapping sections from showing a competition or a form
 * twice.
 */
import type { CityDuel, PhotographerDuel } from "../../../../contracts/arena";
import type { OperationRead } from "../../../../contracts/offline-operations";
import { readCityDuel, readPhotographerDuel } from "../../../../lib/domain/duel-records";
import { DUEL_STATUS_LABELS } from "../../../../lib/domain/duels";
import { pathName } from "../../../../lib/domain/offline-catalogue";
import { asRecord, asRecords, asText } from "../../../../lib/parse";
import type { Desk, Section, SectionForms } from "../desk";
import type { Draw, FormDesign, FormField, Values } from "../form/design";
import { integer, money } from "../values";
import { addEntry, addLine, type Row } from "./listing";
import { dateText } from "./words";

/** New competitions. Each stands on the working days that it touches, and the server refuses it once they moved. */

const PEOPLE_READ = "/api/work-day/duels/participants";
const DAY = /^\d{4}-\d{2}-\d{2}$/;

const METRICS = [
  ["total_revenue", "Общий сбор"],
  ["revenue_per_exit", "Сбор на выход"],
] as const;

/**
 * Kept out of STAKE because the personal challenge has no such choice: without a mode, `stake`
 * treats the number as a fixed sum.
 */
const STAKE_MODE: FormField = {
  name: "stakeMode",
  label: "Ставка",
  type: "select",
  choices: [
    ["fixed", "Фиксированная сумма"],
    ["percentage", "Процент"],
  ],
};
const STAKE: readonly FormField[] = [
  { name: "stake", label: "Размер ставки (сумма или %)" },
  { name: "duration", label: "Длительность в минутах (пусто — весь день)", type: "number" },
  { name: "wagerComment", label: "Комментарий", type: "textarea" },
];

function stake({ stakeMode, stake: typed, duration, wagerComment }: Values) {
  // The result of money is divided by 100, so 1500 from it becomes 15 and is sent as a stake of 15
  // or as 15 percent.
  const size = money(typed, "размер ставки") / 100;
  const isShare = stakeMode === "percentage";
  // Written as a negation so that NaN is refused along with zero and negative numbers. Exactly 100
  // percent passes.
  if (!(size > 0) || (isShare && size > 100)) throw new Error("Укажите положительную ставку; процент — до 100%.");
  // Either stakePercent or stakeAmount is present, not both. An empty duration becomes null, which
  // the city forms turn into a whole-day contest.
  return {
    ...(isShare ? { stakePercent: size } : { stakeAmount: size }),
    durationMinutes: duration ? integer(duration, "длительность") : null,
    wagerComment,
  };
}

/** The token without the lease that came with it. */
function arenaDay({ _offlineOperations, ...token }: Row): Row {
  return token;
}

/**
 * City and date name a working day together. addBetweenCities writes the same form by hand for its
 * lookups, so the separator has to change in all these places or in none.
 */
const placeOf = ({ city, businessDate }: Row) => `${asText(city)}|${asText(businessDate)}`;

/** As the arena's own screens build it. */
function arenaCreateCurrent(kind: string, days: readonly Row[]) {
  // The zero character sorts below any other, so a city whose code begins another's comes first:
  // `ab` stands before `ab-c`, which a `|` between the parts would reverse.
  const order = ({ city, businessDate }: Row) => `${asText(city)}\0${asText(businessDate)}`;
  // Sorted, so that the same days give the same value in whatever order they were chosen. The map
  // makes a new array, and the caller's list keeps its order.
  const sorted = days.map(arenaDay).sort((a, b) => (order(a) < order(b) ? -1 : 1));
  return { schema: 1, kind, duelId: null, sourceHash: null, linkHash: null, days: sorted };
}

type Offer = Pick<FormDesign, "key" | "title" | "fields" | "selectCurrent" | "path"> & {
  kind: string;
  current: unknown;
  city: FormDesign["city"];
  body(draw: Draw): object;
};

function offerCompetition(place: Element, section: Section, desk: Desk, { kind, body, ...form }: Offer): void {
  // Takes off one leading `arena:`, so `arena:42` and `42` both give `42`. The body and the entity
  // key use this same form and thereby speak of the same command.
  const commandKey = (clientKey: unknown) => asText(clientKey).replace(/^arena:/, "");
  desk.form(place, section, {
    ...form,
    // The command key is spread in last, so nothing that a body returns can replace it.
    build: (draw) => ({ ...body(draw), commandKey: commandKey(draw.clientKey) }),
    operation: "arena.command",
    // For a `photo_pair` with the client key `arena:42` this gives `arena-create:photo_pair:42`,
    // so proposals with different client keys stay separate entities.
    entityKey: (sent) => `arena-create:${kind}:${commandKey(sent.clientKey)}`,
  });
}

const personName = ({ name, employee_name }: Row) => asText(name) || asText(employee_name) || "Фотограф";
/**
 * Makes a list of whatever the field holds: undefined gives an empty one, `a` gives one entry, and
 * a list of two stays a list of two.
 */
const listOf = (value: Values[string] | undefined) => [value ?? []].flat();

function addChallenge(place: Element, section: Section, token: Row, desk: Desk): void {
  const { city, value } = section;
  const date = asText(value.date);
  const opponents = asRecords(value.eligibleOpponents).map((row) => [asText(row.employeeId), personName(row)] as const);
  const key = `own-create:${city}:${date}`;
  // A section without opponents leaves the key unmarked, so another section for the same city and
  // date can still offer the form.
  if (!opponents.length || desk.seen.has(key)) return;
  desk.seen.add(key);
  offerCompetition(place, section, desk, {
    key: `arena-own-create:${city}:${date}`,
    title: "Вызвать соперника",
    fields: [{ name: "opponentEmployeeId", label: "Соперник", type: "select", choices: opponents }, ...STAKE],
    path: "/api/my/duels",
    kind: "photo_pair",
    city,
    current: arenaCreateCurrent("photo_pair", [token]),
    body: ({ fields }) => ({ date, opponentEmployeeId: fields.opponentEmployeeId, ...stake(fields) }),
  });
}

function addPhotographers(place: Element, section: Section, token: Row, people: readonly Row[], desk: Desk): void {
  const [city, date] = [asText(token.city), asText(token.businessDate)];
  const key = `photo-create:${city}:${date}`;
  // Both city and date must match the token, as the proposal stands on that one working day;
  // somebody saved for another date is not offered.
  const present = people.filter((row) => row.employee_id && row.city === city && row.businessDate === date);
  // An employee met in several saved reads appears once, at the place of the first row and with
  // the name from the last.
  const choices = [...new Map(present.map((row) => [asText(row.employee_id), personName(row)]))];
  if (choices.length < 2 || desk.seen.has(key)) return;
  desk.seen.add(key);
  const common = { path: "/api/work-day/duels", city };
  offerCompetition(place, section, desk, {
    ...common,
    key: `arena-photo-pair:${city}:${date}`,
    title: "Новое соревнование фотографов",
    fields: [
      { name: "participantAId", label: "Первый участник", type: "select", choices },
      { name: "participantBId", label: "Второй участник", type: "select", choices },
      STAKE_MODE,
      ...STAKE,
    ],
    kind: "photo_pair",
    current: arenaCreateCurrent("photo_pair", [token]),
    body({ fields }) {
      const { participantAId, participantBId } = fields;
      if (participantAId === participantBId) throw new Error("Выберите двух разных участников");
      // A pair states the percentage for each side: 10 is sent as participantAStakePercent 10 and
      // participantBStakePercent 10, and stakePercent itself is left out. With a fixed sum
      // `shares` is undefined, its spread adds nothing, and stakeAmount travels in `terms`.
      const { stakePercent, ...terms } = { stakePercent: undefined, ...stake(fields) };
      const shares = stakePercent && { participantAStakePercent: stakePercent, participantBStakePercent: stakePercent };
      return { city, date, participantAId, participantBId, ...terms, ...shares };
    },
  });
  offerCompetition(place, section, desk, {
    ...common,
    key: `arena-photo-group:${city}:${date}`,
    title: "Новое групповое соревнование фотографов",
    fields: [
      { name: "participants", label: "От двух до пяти участников", type: "multi", choices },
      STAKE_MODE,
      ...STAKE,
    ],
    kind: "photo_group",
    current: arenaCreateCurrent("photo_group", [token]),
    body({ fields }) {
      // The limits named in the label are enforced here, when the body is built, on however many
      // were ticked.
      const chosen = listOf(fields.participants);
      if (chosen.length < 2 || chosen.length > 5) throw new Error("Выберите от двух до пяти участников");
      return { city, date, participantEmployeeIds: chosen, ...stake(fields) };
    },
  });
}

const participantsIn = (saved: readonly OperationRead[]) =>
  saved.filter(({ path }) => pathName(path) === PEOPLE_READ).flatMap(({ value }) => asRecords(value.items));

interface Colleague {
  id: string;
  city: string;
  date: string;
  currency: string;
  name: string;
}

/**
 * Reads both a saved row and a Colleague that comes back in the baseline, whose fields are `id`,
 * `date` and `currency`. Upper case makes `rub` and `RUB` one currency in the later comparison.
 */
function colleagueOf(row: Row): Colleague {
  const date = asText(row.businessDate ?? row.date);
  const currency = asText(row.currencyCode ?? row.currency).toUpperCase();
  return { id: asText(row.employee_id ?? row.id), city: asText(row.city), date, currency, name: personName(row) };
}

/**
 * Resolves the ticked ids against the people of the baseline, not against the newest saved reads.
 * Both the body and selectCurrent call it, so the same conditions hold for what is sent and for
 * the days beneath it.
 */
function chosenColleagues({ fields, baseline }: Draw): Colleague[] {
  const ids = new Set(listOf(fields.participants));
  const chosen = asRecords(asRecord(baseline).people)
    .map(colleagueOf)
    .filter(({ id }) => ids.has(id));
  // The last comparison catches an id that the baseline does not know: with three ticked and two
  // found the proposal is refused, not quietly made smaller.
  if (ids.size < 2 || ids.size > 5 || chosen.length !== ids.size) {
    throw new Error("Выберите от двух до пяти сохранённых фотографов");
  }
  // Two cities are enough for any size: three photographers may include two from the same city.
  if (new Set(chosen.map(({ city }) => city)).size < 2) {
    throw new Error("Для межгорода выберите фотографов из разных городов");
  }
  // The command carries a single currencyCode, taken from the first of them, so it has to be true
  // of all.
  if (new Set(chosen.map(({ currency }) => currency)).size > 1) {
    throw new Error("Выберите города с одинаковой валютой");
  }
  return chosen;
}

/**
 * Gives one token for each distinct place, in the order asked, and throws if one is missing. Asked
 * for `a|d`, `a|d` and `b|d`, it returns two tokens. `nameOf` decides what a place is: city and
 * date by default, the city alone for contests of cities.
 */
function demandDays(baseline: unknown, places: readonly string[], nameOf = placeOf): Row[] {
  const days = asRecords(asRecord(baseline).days);
  return [...new Set(places)].map((wanted) => {
    const day = days.find((token) => nameOf(token) === wanted);
    if (!day) throw new Error("Исходные рабочие дни участников не сохранены");
    return day;
  });
}

async function addBetweenCities(place: Element, section: Section, desk: Desk): Promise<void> {
  const { role, cities } = asRecord(asRecord(section.value.offlineOperations).actor);
  // `cities` has to be null itself: a list stops here, and so does a missing value.
  if (role !== "admin" || cities !== null || desk.seen.has("photo-cross-city-create")) return;
  // Newest first, because the two loops below keep the first copy they meet of a day and of a
  // person. The filter has made a new array, so the sort does not disturb the list of snapshots.
  const saved = (await desk.snapshots())
    .filter(({ domain }) => domain === "arena")
    .sort((a, b) => b.savedAt - a.savedAt);
  const days = new Map<string, Row>();
  for (const token of saved.flatMap(({ value }) => asRecords(value.offlineArenaDays))) {
    if (!days.has(placeOf(token))) days.set(placeOf(token), arenaDay(token));
  }
  const people = new Map<string, Colleague>();
  for (const colleague of participantsIn(saved).map(colleagueOf)) {
    const { id, city, date, currency } = colleague;
    // Without a saved token for the same city and date a person could be ticked, but demandDays
    // would then refuse the proposal.
    const isKnown = id && city && DAY.test(date) && currency && days.has(`${city}|${date}`);
    // Usability is judged first, so a newer row that lacks something does not hide an older one
    // that is complete. Each person is offered with one date only.
    if (isKnown && !people.has(id)) people.set(id, colleague);
  }
  if (new Set([...people.values()].map(({ city }) => city)).size < 2) return;
  desk.seen.add("photo-cross-city-create");
  const choices = [...people.values()].map(
    ({ id, name, city, date, currency }) =>
      [id, `${name} · ${desk.cityTitle(city)} · ${dateText(date)} · ${currency}`] as const,
  );
  offerCompetition(place, section, desk, {
    key: "arena-photo-cross-city",
    title: "Межгородское соревнование фотографов",
    fields: [
      { name: "participants", label: "От двух до пяти фотографов из разных городов", type: "multi", choices },
      STAKE_MODE,
      ...STAKE,
    ],
    path: "/api/work-day/duels",
    kind: "photo_group",
    // The city is known only after the choice, so it is read from the finished body.
    city: (body) => asText(body.city),
    current: { people: [...people.values()], days: [...days.values()] },
    body(draw) {
      const chosen = chosenColleagues(draw);
      // First in the order of the baseline, not of the ticking. Its city and date head the
      // command, while participantDates gives everybody their own date.
      const [first] = chosen;
      return {
        crossCity: true,
        city: first?.city,
        date: first?.date,
        participantEmployeeIds: chosen.map(({ id }) => id),
        participantDates: Object.fromEntries(chosen.map(({ id, date }) => [id, date])),
        currencyCode: first?.currency,
        ...stake(draw.fields),
      };
    },
    // The baseline holds every saved day, so that the choice can still change. Only the days of
    // the chosen people go into the proposal.
    selectCurrent(draw) {
      const places = chosenColleagues(draw).map(({ city, date }) => `${city}|${date}`);
      return arenaCreateCurrent("photo_group", demandDays(draw.baseline, places));
    },
  });
  addLine(
    place,
    "Межгород использует сохранённые рабочие даты и одну валюту. Действующий состав, права и ставки проверит сервер.",
  );
}

function addCityOffers(place: Element, section: Section, desk: Desk): void {
  const { city, value } = section;
  const dates = asRecord(value.offlineArenaCurrentDates);
  // Keeps the tokens whose date is the current one of their own city. That is what later allows a
  // day to be found by its city alone.
  const days = asRecords(value.offlineArenaDays)
    .filter((token) => dates[asText(token.city)] === token.businessDate)
    .map(arenaDay);
  const codes = [...new Set(days.map((token) => asText(token.city)))].sort();
  const key = `city-create:${city}`;
  // A contest needs a second city with a current day, and the section's own city must have one
  // too, since it takes part in both forms.
  if (codes.length < 2 || !codes.includes(city) || desk.seen.has(key)) return;
  desk.seen.add(key);
  const metric: FormField = { name: "metric", label: "Показатель", type: "select", choices: METRICS };
  const terms = (fields: Values) => {
    // Worked out first because duelMode follows from it: an empty duration gives null and `day`,
    // while 90 gives `timed` with 90 minutes.
    const agreed = stake(fields);
    return {
      metric: fields.metric,
      stakeMode: fields.stakeMode === "percentage" ? "percentage" : "fixed",
      duelMode: agreed.durationMinutes === null ? "day" : "timed",
      ...agreed,
    };
  };
  /** One for each city. A draft from before midnight has yesterday's: the server tells the person so. */
  const daysOf = (baseline: unknown, wanted: readonly string[]) =>
    demandDays(baseline, wanted, (token) => asText(token.city));
  const named = (shown: readonly string[]) => shown.map((code) => [code, desk.cityTitle(code)] as const);
  const common = { path: "/api/work-day/city-duels", city, current: { days } };
  offerCompetition(place, section, desk, {
    ...common,
    key: `arena-city-pair:${city}`,
    title: "Новое соревнование городов",
    fields: [
      {
        name: "opponentCity",
        label: "Второй город",
        type: "select",
        choices: named(codes.filter((code) => code !== city)),
      },
      metric,
      STAKE_MODE,
      ...STAKE,
    ],
    kind: "city_pair",
    // The challenger is fixed to the section's city, which is why that city is missing from the
    // choices above.
    body: ({ fields }) => ({ challengerCity: city, opponentCity: fields.opponentCity, ...terms(fields) }),
    selectCurrent: ({ fields, baseline }) =>
      arenaCreateCurrent("city_pair", daysOf(baseline, [city, asText(fields.opponentCity)])),
  });
  // The section's own city always comes first and cannot be dropped by unticking it. For city `a`,
  // ticking `a` and `b` or `b` alone both give `a`, `b`; ticking just `a` throws.
  function all(fields: Values): string[] {
    const others = listOf(fields.participantCityCodes).filter((code) => code !== city);
    if (!others.length) throw new Error("Выберите минимум два города");
    return [city, ...others];
  }
  offerCompetition(place, section, desk, {
    ...common,
    key: `arena-city-group:${city}`,
    title: "Новое групповое соревнование городов",
    fields: [
      {
        name: "participantCityCodes",
        label: `Города (включая ${desk.cityTitle(city)})`,
        type: "multi",
        choices: named(codes),
        start: [city],
      },
      metric,
      STAKE_MODE,
      ...STAKE,
    ],
    kind: "city_group",
    body: ({ fields }) => ({ participantCityCodes: all(fields), ...terms(fields) }),
    selectCurrent: ({ fields, baseline }) => arenaCreateCurrent("city_group", daysOf(baseline, all(fields))),
  });
}

async function arenaCreateForms(place: Element, section: Section, desk: Desk): Promise<void> {
  const { value, city, path } = section;
  const tokens = asRecords(value.offlineArenaDays);
  if (!tokens.length || !desk.writable()) return;
  // A personal read leads to the challenge alone, and only if it holds a token for its own city
  // and date. The return keeps the forms for other people's contests away from it.
  if (path.startsWith("/api/my/")) {
    const own = tokens.find((token) => token.city === city && token.businessDate === value.date);
    if (own) addChallenge(place, section, own, desk);
    return;
  }
  // An actor with an employeeId gets none of the forms below, though the saved competitions are
  // still listed.
  if (asRecord(asRecord(value.offlineOperations).actor).employeeId) return;
  const people = participantsIn(await desk.snapshots());
  for (const token of tokens) {
    // A reply may bring tokens of several cities, which the city forms need; the forms for
    // photographers are limited to the section's own.
    if (token.city === city) addPhotographers(place, section, token, people, desk);
  }
  await addBetweenCities(place, section, desk);
  addCityOffers(place, section, desk);
}

type Contest = PhotographerDuel | CityDuel;

/** Also finals. What stands in lists of the same names without sides, such as a league's rows, is none. */
function contestsIn({ path, value }: Section): Contest[] {
  const { photo, city, items, duel, otherChallenges, cityDuel, moderationDuels } = value;
  // The archive holds both kinds.
  const isOfCities = ({ kind }: Row) => path.includes("/city-duels") || asText(kind).startsWith("city");
  // Flattening lets each of these fields hold a single record or a list of them.
  const contests = [
    ...asRecords([photo, duel, otherChallenges, moderationDuels].flat()).map(readPhotographerDuel),
    ...asRecords([city, cityDuel].flat()).map((contest) => readCityDuel(contest)),
    ...asRecords(items).map((contest) => (isOfCities(contest) ? readCityDuel(contest) : readPhotographerDuel(contest))),
  ];
  return contests.filter(({ participants }) => participants.length > 0);
}

const sidesOf = ({ participants }: Contest) =>
  participants.map((side) => ("cityName" in side ? side.cityName : side.name)).join(" — ");

/**
 * A percentage is shown as it is; a sum is written in the currency of the section's city.
 */
function stakeOf({ stakeMode, stakePercent, stakeAmount }: Contest, section: Section, desk: Desk): string {
  return stakeMode === "percentage" ? `${stakePercent}%` : desk.sumIn(section.city, stakeAmount);
}

/** The saved competitions as lines, then the forms. What is done with a running one stays with the arena. */
export const arenaForms: SectionForms = async (place, section, desk) => {
  for (const contest of contestsIn(section)) {
    // The kind is part of the key, so a contest of cities and one of photographers with the same
    // id are both shown.
    const key = `duel:${contest.kind}:${contest.id}`;
    if (desk.seen.has(key)) continue;
    desk.seen.add(key);
    const entry = addEntry(place, sidesOf(contest), [DUEL_STATUS_LABELS[contest.status], contest.wagerComment]);
    addLine(entry, `Ставка: ${stakeOf(contest, section, desk)}`);
  }
  await arenaCreateForms(place, section, desk);
};
