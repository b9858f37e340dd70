/*
 * Answers requests about cities: their list, creation, settings, archiving, provisioning and team.
 * Each route says who may call it and how its city is found, and the helpers above the routes read
 * the input and throw a Refusal or a conflict when it cannot be accepted. Input is read in full
 * before a city is touched, and the settings, the team and the archiving are written inside a
 * callback of cityTrail.changed, which records them. Values left out of a settings request fall
 * back to the stored ones. Operations that may come from an offline client share cityEntity, whose
 * baseline is also what several replies send as _offlineCurrent.
 */
import type { AdminCitiesReply, CityAutomationReply } from "../../contracts/cities";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { COUNTRY_CODES } from "../../lib/domain/countries";
import { dottedDate } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { asRecord, asText } from "../../lib/parse";
import { lentUntil } from "../access/grants";
import { cancelDuelsOf } from "../arena/course";
import { hasBonusToDecide } from "../bonuses/records";
import { listedExpenses } from "../expenses/records";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { decimalOf, demandUnmoved, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { recordById } from "../ground/records";
import {
  citiesInUse,
  demand,
  demandInUse,
  isAdministrator,
  isApprover,
  isManagement,
  isSignedIn,
  noCity,
  type Right,
  seesCity,
  visibleCities,
} from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { openDaysUntil } from "../home/alerts";
import { owesSalaries } from "../payroll/report";
import { seesRates } from "../rates/rights";
import { isMoneyLocked } from "../summary/money-guard";
import { businessDate } from "../workday/days";
import { adminRow, cityBaseline, cityRecord, cityReply, citySettings } from "./admin-row";
import { createCity, isZone, preflight } from "./creation";
import { noteTerms } from "./handovers";
import { demandOthersPay } from "./own-pay";
import { provisioningOf, reconcileTeam, repeatProvisioning, verifyCity } from "./provisioning";
import { readRent, rentOf, rentReminders } from "./rent";
import { effectiveShares } from "./shares";
import { peopleOf, readTeam, saveTeam, teamOf } from "./team";
import { managesCities, templateRoutes } from "./template";

const MOST_PEOPLE = 30;

/** Whoever sees the settings' list of cities: its page asks unprompted. */
const seesAdministration: Right = seesRates;

const cityTrail = auditTrail<City>({
  entity: "city",
  right: isAdministrator,
  // The city as its history shows it. A field missing here leaves no trace in the history when it
  // changes.
  describe: (city) => {
    const { enabled, day, amount, address, deposit } = rentOf(city);
    // In one order, whichever the team's form has sent: what differs is then what has changed.
    const items = teamOf(city).items.toSorted((one, other) => one.username.localeCompare(other.username));
    // They have the city with it, some until a date.
    const administrators = items.filter(({ adminRole }) => adminRole !== "none");
    // Rent is kept in whole units and shown here in hundredths: 25000 becomes 2500000, and an
    // amount of null becomes 0. The leading plus drops a needless decimal from the network's
    // share, so 0.2 reads as 20% and 0.125 as 12.5%.
    return {
      id: city.id,
      city,
      fields: {
        name: city.title,
        timezone: city.timezone,
        countryCode: city.countryCode,
        // A city without a share of its own has the network's, which may be another one by the time somebody reads this.
        adminPct: city.shares.admin || `${+(effectiveShares(city).admin * 100).toFixed(1)}% (общая)`,
        regionalPct: city.shares.regional,
        regionalDirectorPct: city.shares.regionalDirector,
        regionalTelegram: city.regionalTelegram,
        regionalDirectorTelegram: city.regionalDirectorTelegram,
        rentEnabled: enabled,
        rentDay: day,
        rentAmountMinor: (amount ?? 0) * 100,
        rentAddress: address,
        rentDepositMinor: deposit * 100,
        adminChat: administrators
          .map(({ username, tgId, expiresOn }) => `${username || tgId}${expiresOn && ` (${dottedDate(expiresOn)})`}`)
          .join(", "),
        team: items.map(({ username, tgId, adminRole, workRole, vkRole, expiresOn }) => ({
          name: username || tgId,
          adminRole,
          workRole,
          vkRole,
          expiresOn,
        })),
        archived: city.isArchived === true,
      },
      target: { route: "settings", recordLabel: city.title },
    };
  },
});

/**
 * An absent value keeps the current share. The condition is a negated one so that NaN, for which
 * both comparisons are false, is refused too.
 */
function readShare(value: unknown, current: number): number {
  const share = value === undefined ? current : decimalOf(value);
  if (!(share >= 0 && share <= 1)) throw new Refusal(400, "Доля должна быть числом от 0 до 100%");
  return share;
}

/**
 * The sum is checked with the shares that really apply, but what is returned is what was entered.
 * With a network share of 0.2, an admin share of 0 beside 0.5 and 0.4 makes 1.1 and is refused.
 */
function readShares(body: Body, { shares: current, world }: City): City["shares"] {
  const shares = {
    admin: readShare(body.admin_pct, current.admin),
    regional: readShare(body.regional_pct, current.regional),
    regionalDirector: readShare(body.regional_director_pct, current.regionalDirector),
  };
  // Rounded, because fractions that make exactly 1 on paper can add up to a hair more.
  const total = sumOf(Object.values(effectiveShares({ shares, world })), (share) => share);
  if (Number(total.toFixed(9)) > 1) throw new Refusal(400, "Доли города в сумме не могут быть больше 100%");
  return shares;
}

/**
 * Leading @ signs are dropped, however many. An empty name passes and means that nobody holds the
 * role. The case is kept, since holderOf lowers it when comparing.
 */
function readUsername(value: unknown, current: string): string {
  const username = value === undefined ? current : asText(value).trim().replace(/^@+/, "");
  // Here it also is a login, which may hold dots and hyphens.
  if (!/^[\w.-]{0,32}$/.test(username))
    throw new Refusal(400, "Ник в Telegram — латинские буквы, цифры и подчёркивания");
  return username;
}

/** `before` holds what the field showed. Nobody takes a share from somebody whom they have not seen named. */
function demandUnmovedSettings(call: Call, city: City): void {
  const { input } = call;
  const { title, timezone, countryCode: country_code, shares } = city;
  // Keyed by the request's names and not the city's, so that one key finds the same setting in
  // `before`, in the input and here. The rent is missing because readRent guards it by its
  // revision.
  const settings: Body = {
    title,
    timezone,
    country_code,
    admin_pct: shares.admin,
    regional_pct: shares.regional,
    regional_director_pct: shares.regionalDirector,
    regional_tg: city.regionalTelegram,
    regional_director_tg: city.regionalDirectorTelegram,
  };
  // Narrows each side to the fields that `before` mentions. A request without `before` therefore
  // has nothing compared.
  const only = (values: Body) =>
    Object.fromEntries(Object.keys(asRecord(input.before)).map((key) => [key, values[key]]));
  demandUnmoved(input, only(settings), only(input), only(settings), cityTrail.lastChange(call, city.id));
}

function readPlace(body: Body, city: City) {
  // Blank counts as absent, here and for the country, and keeps the city's own value.
  const timezone = asText(body.timezone).trim() || city.timezone;
  const countryCode = asText(body.country_code).trim().toUpperCase() || city.countryCode;
  if (!isZone(timezone)) throw new Refusal(422, "Часовой пояс не найден");
  if (!COUNTRY_CODES.includes(countryCode)) throw new Refusal(422, "Выбери страну из списка");
  return { timezone, countryCode };
}

/**
 * Changes nothing itself. The result has the city's own property names, because the PATCH route
 * copies it onto the city as it is.
 */
function readSettings(body: Body, city: City) {
  const title = readText(body.title ?? city.title, "Название города", 80).trim();
  if (!title) throw new Refusal(400, "Укажи название города");
  return {
    title,
    ...readPlace(body, city),
    shares: readShares(body, city),
    regionalTelegram: readUsername(body.regional_tg, city.regionalTelegram),
    regionalDirectorTelegram: readUsername(body.regional_director_tg, city.regionalDirectorTelegram),
  };
}

/**
 * The two usernames, regional_tg and regional_director_tg, are left out on purpose: a request with
 * only these gets through for an archived city. Any other setting that is added must be listed
 * here, or it could be changed there as well.
 */
const CITY_FIELDS = [
  "title",
  "timezone",
  "country_code",
  "admin_pct",
  "regional_pct",
  "regional_director_pct",
  "office_rent",
];

/** An archived city still takes who gets the shares of days that were closed while nobody held it. */
function demandChangeable(input: Body, city: City): void {
  // Only undefined counts as not sent; null or an empty string is an attempt to change the field.
  if (CITY_FIELDS.some((field) => input[field] !== undefined)) demandInUse(city);
}

const findCity = (call: Call) => recordById(call, (city) => [city], "Город не найден");

/**
 * Shared by the offline operations on an existing city; each adds its own name.
 */
const cityEntity: Entity<{ city: City }> = {
  entityKey: ({ city }) => city.id,
  baseline: ({ city }) => cityBaseline(city),
  conflictCode: "CITY_CONFLICT",
};

/** Nobody could close a day there any more, and photographers are owed for closed days only. */
function demandClosedDays(city: City): void {
  const dates = openDaysUntil(city, businessDate(city)).map(({ date }) => dottedDate(date).slice(0, 5));
  if (!dates.length) return;
  throw new Refusal(422, `Сначала закрой дни города, иначе за них никто не получит зарплату: ${dates.join(", ")}`);
}

/** What waits in a closed month was left undecided when that was closed. */
function demandDecidedExpenses(city: City): void {
  const waiting = listedExpenses(city).filter(
    ({ approval, date }) => approval === "pending" && !isMoneyLocked(city, date),
  );
  if (!waiting.length) return;
  throw new Refusal(422, `Сначала одобри или отклони расходы города, которые ждут решения: ${waiting.length}`);
}

function archive(call: Call, { city }: { city: City }) {
  if (citiesInUse(call.world).length === 1) throw new Refusal(422, "Последний город архивировать нельзя");
  demandClosedDays(city);
  demandDecidedExpenses(city);
  // Comes after all the refusals, so that an archiving which is turned down has not cancelled any
  // duels.
  cancelDuelsOf(call, city);
  cityTrail.changed(call, city, { action: "city.archive" }, () => {
    city.isArchived = true;
  });
  return { ...cityReply(call, city), archived: true };
}

/**
 * Serves both the POST and the DELETE route: deleting a city archives it, and its record stays in
 * the world's list.
 */
const archiving = {
  who: isApprover,
  refusal: "Архивировать город может только руководитель с правом одобрения",
  find: findCity,
  apply: archive,
  offline: { ...cityEntity, name: "city.archive" },
};

export const dueWork = [rentReminders];

export const routes = [
  ...templateRoutes,
  read("GET /api/cities", {
    who: isSignedIn,
    find: noCity,
    reply(call) {
      const { world, account, input } = call;
      // With `all` the reply is the settings page's list, archived cities included, for those who
      // may see it. Without it, it is the everyday list for whoever is signed in.
      if (input.all) {
        demand(seesAdministration(account));
        const cities = world.cities.filter((city) => seesCity(account, city));
        const reply: AdminCitiesReply = {
          ok: true,
          cities: cities.map((city) => adminRow(call, city)),
          offlineOperations: leaseOf(call, "personal"),
          offlineCityCapabilities: [leaseOf(call, "personal"), ...cities.map((city) => leaseOf(call, city))],
        };
        return reply;
      }
      // An archived city is listed until its people are paid and moved on or let go, and their bonuses decided: nowhere else do its payroll and its
      // team open.
      const isUnsettled = (city: City) =>
        city.employees.some(({ status }) => status !== "fired") || hasBonusToDecide(city) || owesSalaries(city);
      const unsettled = world.cities.filter(
        (city) => city.isArchived && isManagement(account) && seesCity(account, city) && isUnsettled(city),
      );
      // Everybody gets the basic record, and only management the settings. lent_until is left out
      // altogether, not sent empty, when the city is not on loan.
      const cities = [...visibleCities(world, account), ...unsettled].map((city) => {
        const lent_until = lentUntil(world, account, city);
        return {
          ...cityRecord(city),
          is_active: !city.isArchived,
          ...(lent_until && { lent_until }),
          ...(isManagement(account) && citySettings(city)),
        };
      });
      return { ok: true, cities };
    },
  }),
  write("POST /api/cities/preflight", { who: managesCities, find: noCity, ignoresKey: true, apply: preflight }),
  write("POST /api/cities", {
    who: managesCities,
    refusal: "Новый город создаёт главный администратор",
    find: noCity,
    apply(call) {
      const city = createCity(call);
      cityTrail.created(call, city, { action: "city.create" });
      return cityReply(call, city);
    },
    offline: {
      name: "city.create",
      // A city that is yet to be made has no id, so its key is matched by a prefix instead. For
      // the same reason it has no baseline and goes under the personal lease.
      entityKey: () => /^city:new:/,
      baseline: null,
      conflictCode: cityEntity.conflictCode,
      city: () => "personal",
      // The new city's first baseline is taken from the reply that apply has made.
      created: ({ city }) => asRecord(city)._offlineCurrent,
    },
  }),
  write("PATCH /api/cities/:id", {
    who: isAdministrator,
    find: findCity,
    settlesDebts: true,
    guard: (call, { city }) => demandUnmovedSettings(call, city),
    apply(call, { city }) {
      demandChangeable(call.input, city);
      const wanted = readSettings(call.input, city);
      // Needs the completed settings, not the raw input: a share that was not sent equals the
      // stored one here and so does not count as a change to one's own pay.
      demandOthersPay(call.account, city, wanted);
      const { office_rent: typed } = call.input;
      // Without typed rent this is the stored record itself, and copying it onto itself below
      // changes nothing.
      const rent = typed === undefined ? rentOf(city) : readRent(typed, city, cityTrail.lastChange(call, city.id));
      // A request that changes any share goes down as "dir_config.update", even if it renames the
      // city too. A new regional manager alone is still "city.update".
      const action = isCanonicallyEqual(wanted.shares, city.shares) ? "city.update" : "dir_config.update";
      cityTrail.changed(call, city, { action }, () => {
        // Must come before the assignments: it is given only the city, and after them it would
        // find the new shares and holders where it needs the former ones.
        noteTerms(city);
        Object.assign(city, wanted);
        Object.assign(rentOf(city), rent);
      });
      return cityReply(call, city);
    },
    offline: { ...cityEntity, name: "city.update" },
  }),
  write("POST /api/cities/:id/archive", archiving),
  write("DELETE /api/cities/:id", archiving),
  write("POST /api/cities/:id/provision", {
    who: isAdministrator,
    find: findCity,
    apply(call, { city }) {
      repeatProvisioning(city);
      // Noted and not compared, because the fields that cityTrail describes say nothing of
      // provisioning. It is noted even when a run under way makes the repeat do nothing.
      cityTrail.noted(call, city, { action: "city.provision" });
      return cityReply(call, city);
    },
    offline: { ...cityEntity, name: "city.provision" },
  }),
  read("GET /api/cities/:id/automation", {
    who: seesAdministration,
    find: findCity,
    reply(call, { city }): CityAutomationReply {
      return { ok: true, city: adminRow(call, city), ...provisioningOf(city), _offlineCurrent: cityBaseline(city) };
    },
  }),
  write("POST /api/cities/:id/automation/verify", {
    who: isAdministrator,
    find: findCity,
    ignoresKey: true,
    // Stores no verdict: the answer is worked out from the last run and the clock at the moment of
    // asking.
    apply: (_call, { city }) => ({ ok: true, verification: verifyCity(city) }),
  }),
  read("GET /api/cities/:id/team", {
    who: seesAdministration,
    find: findCity,
    // The team's own item is spread last, so its fields win over those of the person. A member
    // whom peopleOf does not know is listed with the item's fields alone.
    reply: (call, { city }) => ({
      ok: true,
      items: teamOf(city).items.map((item) => ({
        ...peopleOf(call).find(({ tgId }) => tgId === item.tgId),
        ...item,
      })),
      _offlineCurrent: cityBaseline(city),
      offlineOperations: leaseOf(call, city),
    }),
  }),
  write("POST /api/cities/:id/team", {
    who: managesCities,
    refusal: "Команду города меняет главный администратор",
    find: findCity,
    guard(call, { city }) {
      const { before } = call.input;
      // The whole list is compared, so a change to any member since the form was opened stops the
      // save. Without `before` there is no such check.
      if (before === undefined || isCanonicallyEqual(before, teamOf(city).items)) return;
      const message = "Команду уже изменил другой руководитель. Проверь её и сохрани снова";
      throw conflict(message, cityTrail.lastChange(call, city.id));
    },
    apply(call, { city }) {
      // Members with a source are not the form's to edit. They are taken out of what was sent by
      // their tgId, or saving the form would store them a second time as ordinary members.
      const permanent = cityBaseline(city).team.filter((member) => "source" in member);
      const items = readTeam(call.input.items).filter(({ tgId }) => !permanent.some((member) => member.tgId === tgId));
      const isChanged = cityTrail.changed(call, city, { action: "city.team" }, () => saveTeam(city, items));
      // Saving an unchanged list starts no run. If reconcileTeam declines because another run is
      // unfinished, the team stays saved all the same.
      if (isChanged) reconcileTeam(city);
      return cityReply(call, city);
    },
    offline: { ...cityEntity, name: "city.team" },
  }),
  read("GET /api/city-provision/people", {
    who: managesCities,
    find: noCity,
    reply(call) {
      const wanted = asText(call.input.q).trim().toLowerCase().replace(/^@/, "");
      // An id has to match in full, while a name may match in any part, across the space between
      // full name and username too.
      const fits = ({ tgId, fullName, username }: ReturnType<typeof peopleOf>[number]) =>
        tgId === wanted || `${fullName} ${username}`.toLowerCase().includes(wanted);
      // An empty query finds nobody; without this check it would match everyone, as every string
      // includes the empty one.
      return { ok: true, items: wanted ? peopleOf(call).filter(fits).slice(0, MOST_PEOPLE) : [] };
    },
  }),
  write("POST /api/city-provision/resolve-vk", {
    who: managesCities,
    find: noCity,
    ignoresKey: true,
    apply({ input }) {
      // Takes a bare name, one with @ or a whole address, and keeps what follows the host. What is
      // left must be 3 to 32 characters long and begin with a letter, so a trailing slash is
      // refused.
      const name = asText(input.value)
        .trim()
        .replace(/^(https?:\/\/)?([^/]+\/)?@?/, "");
      if (!/^[A-Za-z][\w.]{2,31}$/.test(name)) throw new Refusal(422, "VK не подтвердил профиль");
      const known = /^id(\d+)$/.exec(name)?.[1];
      // A name such as id123 holds its own number, "123". Any other gets one computed from its
      // letters, the same each time and between 100000 and 999999: "abc" goes 7, 314, 9832, 304891
      // and gives "404891".
      const vkId =
        known ?? String(100_000 + ([...name].reduce((sum, letter) => sum * 31 + letter.charCodeAt(0), 7) % 900_000));
      return { ok: true, vkId, vkUsername: name, avatar: "" };
    },
  }),
];
