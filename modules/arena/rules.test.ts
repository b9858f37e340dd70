// The arena's pure decisions, as tables.
import { expect, onTestFinished, test, vi } from "vitest";
import { readPhotographerDuel } from "../../lib/domain/duel-records";
import { hearServerClock } from "../../lib/net/server-clock";
import { openArena } from "../../server/arena/arena.fixture";
import { cityProposal, photoProposal } from "./commands/proposals";
import { reviewOf } from "./commands/review";
import { actionStanding } from "./commands/sources";
import type { Composition } from "./composer/composition";
import { duelDraftFor, normalizeDuelStakeValue, readCityDraft, readPhotoDraft } from "./composer/drafts";
import { countdownText, updateCountdown } from "./countdown";
import { readEligibleCities } from "./reads/cities";
import { cityLeagueReply, shownSeasonId } from "./reads/league";
import { createDuelWatch } from "./signals";

const DATE = "2026-07-16";
/**
 * Neither city may be started at once by default; the test of city duels puts its own set in place
 * of this empty one.
 */
const PLACE = { city: "a", date: DATE, currentDates: { a: DATE, b: DATE }, startsFor: new Set<string>() };
/**
 * The currency is a parameter so that one row below can pair people who are paid in different
 * currencies.
 */
const person = (id: string, currencyCode = "RUB") => ({
  employee_id: id,
  employee: id,
  revenue: 0,
  currencyCode,
  city: "a",
  cityTitle: "А",
  businessDate: DATE,
});

/**
 * The overrides are spread after the stored draft has been read, so they escape its bounds: a
 * duration of 5 reaches the proposal as 5, which the table of refusals relies on. The two
 * currencies differ so that each message shows whose sign it took.
 */
function composed(photo: object = {}, city: object = {}, chosen = [person("1"), person("2")]): Composition {
  return {
    photo: { ...readPhotoDraft({ first: "1", second: "2", participantEmployeeIds: ["1", "2"] }, ""), ...photo },
    city: {
      ...readCityDraft({ opponentCity: "b", participantCityCodes: ["a", "b"], metric: "total_revenue" }, "", "a"),
      ...city,
    },
    candidates: chosen,
    chosen,
    cities: [],
    mayCrossCities: true,
    searches: { photo: "", city: "" },
    photoCurrency: "RUB",
    cityCurrency: "KZT",
  };
}

// The fallback of 700 serves only text that is no number. An empty field gives the minimum of 1
// instead, 12.6 is rounded up to 13, and values beyond the range stop at 100 percent or at a
// million.
test.each([
  ["percentage", 150, 100],
  ["fixed", "", 1],
  ["fixed", "пять", 700],
  ["fixed", 12.6, 13],
  ["fixed", 2_000_000, 1_000_000],
] as const)("a %s stake of %j becomes %d", (kind, typed, stake) => {
  expect(normalizeDuelStakeValue(kind, typed, 700)).toBe(stake);
});

// The known people are 1, 2 and 3, so the stored "9" leaves its place empty and nobody moves up
// into it. Out-of-range numbers are replaced silently here, whereas a proposal refuses them.
test.each([
  ["three make a group", { participantEmployeeIds: ["1", "2", "3"] }, { format: "group", first: "1", second: "2" }],
  ["a pair keeps an emptied place", { first: "9", second: "2" }, { format: "pair", first: "", second: "2" }],
  ["nobody plays against themselves", { first: "1", second: "1" }, { second: "", participantEmployeeIds: ["1"] }],
  ["numbers are bounded", { durationMinutes: 5, stakeAmount: 0 }, { durationMinutes: 15, stakeAmount: 500 }],
])("a stored draft: %s", (_what, stored, shown) => {
  expect(duelDraftFor(readPhotoDraft(stored, ""), ["1", "2", "3"])).toMatchObject(shown);
});

/**
 * A pair names its two sides one by one, while a group sends a list; the expected bodies below
 * build on these.
 */
const PAIR = { city: "a", date: DATE, participantAId: "1", participantBId: "2" };
const GROUP = { city: "a", date: DATE, participantEmployeeIds: ["1", "2"] };

// In the second row an end time takes the place of the duration, so the 5 minutes are sent as null
// and not refused. A whole-day duel sends neither, even though its draft has an end time. The
// percentage label belongs to the day pair; the group keeps the usual one.
test.each([
  [{ duelMode: "day", endLocal: "21:00" }, { ...PAIR, stakeAmount: 500 }, "Запустить и зарезервировать ставки"],
  [
    { durationMinutes: 5, endLocal: "21:00" },
    { ...PAIR, stakeAmount: 500, durationMinutes: null, endLocal: "21:00" },
    "Запустить и зарезервировать ставки",
  ],
  [
    { duelMode: "day", stakeMode: "percentage" },
    { ...PAIR, participantAStakePercent: 10, participantBStakePercent: 10 },
    "Запустить с процентной ставкой",
  ],
  [
    { format: "group", stakeMode: "percentage" },
    { ...GROUP, stakePercent: 10, durationMinutes: 30 },
    "Запустить и зарезервировать ставки",
  ],
])("the photographers' form with %j", (draft, sent, action) => {
  const { body, terms } = photoProposal(composed(draft), PLACE);
  // toEqual ignores members that are undefined, so a body may carry those beyond the ones listed.
  expect([body, reviewOf(terms).action]).toEqual([sent, action]);
});

// Each row holds a function, so that the error is thrown inside the expectation and not while the
// table is built. In the first cross-city row only one of the draft's two people is among the
// chosen, so the line-up is out of date.
test.each([
  [() => photoProposal(composed({ durationMinutes: 5 }), PLACE), "Длительность должна быть от 15 минут до 12 часов"],
  [() => photoProposal(composed({ stakeAmount: 0 }), PLACE), "Общая ставка должна быть от 1 до 1 000 000 ₽"],
  [() => photoProposal(composed({ crossCity: true }, {}, [person("1")]), PLACE), "Обнови состав городов"],
  [
    () => photoProposal(composed({ crossCity: true }, {}, [person("1"), person("2", "KZT")]), PLACE),
    "Выбери города с одинаковой валютой",
  ],
  [() => cityProposal(composed({}, { participantCityCodes: ["a"] }), PLACE), "Выбери минимум два разных города"],
  [() => cityProposal(composed({}, { stakeAmount: 0 }), PLACE), "Ставка должна быть от 1 до 1 000 000 ₸"],
  [
    () => cityProposal(composed({}, { stakeMode: "percentage", stakePercent: 101 }), PLACE),
    "Процент должен быть от 1 до 100",
  ],
])("form %# is refused", (propose, message) => {
  expect(propose).toThrow(message);
});

// A direct start needs both cities in startsFor. With only "a" there, activateDirect stays
// undefined and the review asks to check the terms.
test.each([
  { own: ["a", "b"], activateDirect: true, title: "Запуск денежного матча" },
  { own: ["a"], activateDirect: undefined, title: "Проверь условия денежного матча" },
])("a city duel of $own starts at once: $activateDirect", ({ own, activateDirect, title }) => {
  const { body, terms } = cityProposal(composed(), { ...PLACE, startsFor: new Set(own) });
  expect([body, reviewOf(terms)]).toMatchObject([{ activateDirect }, { title }]);
});

test("a duel that its server numbers can be acted on; one without a baseline says what is missing", () => {
  // The row is filed under the text "7" while the duel comes with the number 7, so finding it
  // proves that ids are made text on the way.
  const sources = { rows: new Map([["7", { city: "a", readPath: "/read" }]]), days: new Map(), currentDates: {} };
  const standingOf = (_offlineCurrent?: object) =>
    actionStanding(sources, readPhotographerDuel({ id: 7, _offlineCurrent }));
  expect(standingOf({ kind: "photo_pair", duelId: 7 })).toMatchObject({ city: "a", entityKey: "arena:photo_pair:7" });
  // The function is passed uncalled; expect calls it with no argument, which is the case without a
  // baseline.
  expect(standingOf).toThrow("Сначала загрузите исходный матч");
});

test("a final in the list of cities is one of cities, and is played again as such", () => {
  // The entry names no kind and the reply has no items, so the kind in the result can only come
  // from the parser.
  const history = [{ id: 5, participants: [{ cityTitle: "Приморск" }] }];
  expect(cityLeagueReply.parse({ ok: true, history }).history).toMatchObject([
    { id: "5", kind: "city", participants: [{ displayName: "Приморск" }] },
  ]);
});

test("cities are found under any of their names; one whose leader is not named cannot play", () => {
  // The three shapes are a bare code, a slug with a title, and a code with a nested captain. The
  // last also has a captainName that only says confirmation is awaited, and the nested name must
  // win over it.
  const cities = [
    "a",
    { slug: "b", title: "Б", captain_name: "Олег" },
    { city: "c", captain: { employeeName: "Ия" }, captainName: "Ожидает подтверждения" },
  ];
  const read = readEligibleCities({ eligibleCities: [], cities }, []);
  expect(read.map(({ code, name, captains }) => [code, name, captains[0]?.name])).toEqual([
    ["a", "a", undefined],
    ["b", "Б", "Олег"],
    ["c", "c", "Ия"],
  ]);
});

test("a tie is silent and the return of a leader is news; each alert comes once", async () => {
  // The seed supplies a complete duel, and the test replaces only the names, scores and end. A
  // group is passed over because the script below has two sides.
  const duel = (await openArena().network()).photo.find(({ status, isGroup }) => status === "active" && !isGroup);
  if (!duel) throw new Error("The seed has no running pair");
  // One watch serves all five calls, since its memory of leaders and alerts is what is tested;
  // their order matters.
  const watch = createDuelWatch();
  // The end lies sixty minutes after the epoch, so `minute` below is simply the time on a clock
  // that starts at zero.
  const scheduledEndsAt = new Date(60 * 60_000).toISOString();
  function see(scores: number[], minute: number): string[] {
    const participants = (duel?.participants ?? []).map((side, index) => ({
      ...side,
      name: "АБ"[index] ?? "",
      revenueMinor: scores[index] ?? 0,
    }));
    return watch(duel ? [{ ...duel, participants, scheduledEndsAt }] : [], minute * 60_000);
  }
  // Minute 0 is the first sight and minute 1 a tie, both silent. At minute 2 A leads after the
  // tie, which is news. At minute 55 there are 300 seconds left, within both limits, so both
  // alerts come together; at 56 they have been given already.
  expect([see([2, 1], 0), see([2, 2], 1), see([3, 2], 2), see([3, 2], 55), see([3, 2], 56)]).toEqual([
    [],
    [],
    ["В зарубе сменился лидер: А"],
    ["До конца зарубы 30 минут", "До конца зарубы 10 минут"],
    [],
  ]);
});

test("the countdown", () => {
  // 3725 seconds are one hour, two minutes and five seconds. Under an hour the hour is dropped and
  // the minutes get two digits.
  expect([3725, 65, 0].map(countdownText)).toEqual(["осталось 1:02:05", "осталось 01:05", "время вышло"]);
});

test("on a computer that is two hours ahead a duel's time is not over before it is", () => {
  // Only Date is faked, so timers go on running as usual.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-07-16T18:00:00Z") });
  // Registered before anything can fail, so the real clock comes back for the later tests in
  // either case.
  onTestFinished(() => {
    vi.useRealTimers();
    localStorage.clear();
  });
  // The header says 16:00 while the computer says 18:00. By the computer the duel's end at 16:30
  // would be long past; by the server thirty minutes remain.
  hearServerClock(new Response(null, { headers: { Date: "Thu, 16 Jul 2026 16:00:00 GMT" } }));
  const root = document.createElement("div");
  // The start is the end less the minutes: 30 gives 16:00, which has just come, and 29 gives
  // 16:01, so that chip keeps its text.
  const chip = (minutes: number) =>
    `<p data-duel-countdown="2026-07-16T16:30:00Z" data-duel-minutes="${minutes}"><span>с начала</span></p>`;
  root.innerHTML = chip(30) + chip(29);
  updateCountdown(root);
  // The second one begins in a minute.
  expect([...root.children].map(({ textContent }) => textContent)).toEqual(["осталось 30:00", "с начала"]);
});

test("the shown season is the chosen one, else the active one, else a finished one", () => {
  const seasons = (["draft", "finished", "active"] as const).map((status) => ({ id: status, status }));
  // Each slice removes the best remaining candidate: first the active season, then the finished
  // one. A draft that nobody chose is not shown, hence the last empty string.
  const shown = [
    shownSeasonId(seasons, "draft"),
    shownSeasonId(seasons, "gone"),
    shownSeasonId(seasons.slice(0, 2), ""),
    shownSeasonId(seasons.slice(0, 1), ""),
  ];
  expect(shown).toEqual(["draft", "active", "finished", ""]);
});
