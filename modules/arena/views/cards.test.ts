/*
 * Checks the duel cards, the banner, the ranking and the search filter by the text they give. The
 * helpers take a duel from the arena fixture, replace its takings and flags, and the resulting
 * markup is parsed into an element that is never attached to the page. Most expectations thus
 * cover both the view and the rules for scores and status beneath it. Each helper opens a fresh
 * arena, so one test's duel does not affect another's.
 */
import { expect, test } from "vitest";
import type { CityDuel, CityDuelParticipant, PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { ANNA, GLEB, MARYA, openArena, TIMUR } from "../../../server/arena/arena.fixture";
import { workdayActiveDuelBannerHtml } from "./banner";
import { cityDuelCardHtml } from "./city-cards";
import { duelCardHtml } from "./photographer-cards";
import { duelLiveDuration, duelMatchesArenaFilter } from "./records";
import { rankingOf } from "./scores";

/**
 * Whitespace is collapsed, so line breaks in a template do not matter to the expectations. `all`
 * gives the texts of the matches in document order, whatever the order of the selectors.
 */
function drawn({ markup }: Html) {
  const root = Object.assign(document.createElement("div"), { innerHTML: markup });
  const textOf = (node: Element) => (node.textContent ?? "").replace(/\s+/g, " ").trim();
  return { text: textOf(root), all: (selector: string) => [...root.querySelectorAll(selector)].map(textOf) };
}

/** A duel as the server sends it, with these takings. */
async function photoDuel(takings: number[], changes: Partial<PhotographerDuel> = {}): Promise<PhotographerDuel> {
  const far = openArena();
  // The number of takings decides how many employees take part, in this fixed order and four at
  // the most. The tests' expected names follow from it.
  const participantEmployeeIds = [ANNA, TIMUR, MARYA, GLEB].slice(0, takings.length);
  const duel = await far.photoDuel((await far.create({ participantEmployeeIds, stakeAmount: 500 })).body.id);
  if (!duel) throw new Error("The duel was not made");
  const participants = duel.participants.map((person, index) => {
    const revenue = takings[index] ?? 0;
    // Both fields are set from one taking, with scoreMinor in hundredths, so that revenue and
    // score agree.
    return { ...person, revenue, scoreMinor: revenue * 100 };
  });
  // The changes are spread last, so a test can override anything set before them, including the
  // status.
  return { ...duel, isGroup: takings.length > 2, participants, ...changes };
}

/**
 * One side whose salary is not visible serves as the pattern for all, so the sides differ only in
 * what the test passes, besides their city code and name.
 */
async function cityDuel(sides: Partial<CityDuelParticipant>[], changes: Partial<CityDuel> = {}): Promise<CityDuel> {
  const [duel] = (await openArena().network("admin", "primorsk")).city;
  const rival = duel?.participants.find((side) => !side.canViewSalary);
  if (!duel || !rival) throw new Error("The seed has no city duel");
  // Sides become c0, c1 and so on, named А, Б, В and Г; a fifth would have an empty name. A field
  // given explicitly as undefined removes the pattern's value, which the test of a partial record
  // relies on.
  const participants = sides.map((side, index) => ({
    ...rival,
    city: `c${index}`,
    cityName: "АБВГ"[index] ?? "",
    ...side,
  }));
  // The metric is fixed to total revenue, so that the sums given by `taking` decide who leads.
  return { ...duel, metric: "total_revenue", isGroup: sides.length > 2, participants, ...changes };
}

const taking = (...sums: number[]) => sums.map((revenue) => ({ revenue }));

// In the first row, 700 is 78 percent of the best score, 900, and 500 is 56. Two equal scores
// share place 2, and the next is 4, not 3. The second row has two leaders and so no lead, and its
// negative score still gets a share of 2; when nobody has scored, the shares are 0.
test.each([
  { scores: [700, 900, 500, 700], places: [1, 2, 2, 4], shares: [100, 78, 78, 56], lead: 200 },
  { scores: [500, 900, 900, -5], places: [1, 1, 3, 4], shares: [100, 100, 56, 2], lead: 0 },
  { scores: [0, 0], places: [1, 1], shares: [0, 0], lead: 0 },
])("$scores stand in the places $places", ({ scores, places, shares, lead }) => {
  const ranking = rankingOf(scores, (score) => score);
  expect(ranking.rows.map((row) => row.place)).toEqual(places);
  expect(ranking.rows.map((row) => Math.round(row.share))).toEqual(shares);
  expect(ranking.lead).toBe(lead);
});

test("a duration counts whole minutes", () => {
  // 3 725 seconds are an hour, two minutes and five seconds; the seconds are dropped, and a
  // negative duration counts as zero.
  expect([3725, 59, -4].map(duelLiveDuration)).toEqual(["1 ч 02 мин", "0 мин", "0 мин"]);
});

test("every amount of a card and of the banner is in the duel's own currency", async () => {
  const currencyCode = "KZT";
  // Live data with a model makes the pairs draw their forecast too, which has amounts of its own.
  // The groups go without it.
  const live = {
    remainingSeconds: 600,
    model: "linear",
    neededToLeadMinor: 5100,
    projectedScoreMinor: { a: 1, b: 2 },
  } as const;
  const photo = [await photoDuel([900, 700], { currencyCode, live }), await photoDuel([900, 700, 1], { currencyCode })];
  const city = [
    await cityDuel(taking(9, 7), { currencyCode, live }),
    await cityDuel(taking(9, 7, 1), { currencyCode }),
  ];
  const views = [...photo.map(duelCardHtml), ...city.map(cityDuelCardHtml), workdayActiveDuelBannerHtml(photo, city)];
  // Each view is reduced to the set of currency signs found in it. One amount left in roubles
  // would add a second sign, and a view with no amounts would give an empty string.
  expect(views.map(({ markup }) => [...new Set(markup.match(/[₽₸]/g))].join())).toEqual(["₸", "₸", "₸", "₸", "₸"]);
});

// Each row gives the takings, the overrides and the exact buttons in order. A tie offers names
// only where canTiebreak is set, and then just those who share the top score: with 8, 3 and 8, the
// first and the third.
test.each<[string, number[], Partial<PhotographerDuel>, string[]]>([
  ["a running pair", [9, 7], {}, ["Отменить", "Завершить зарубу"]],
  ["another city's", [9, 7], { readOnlyNetwork: true }, []],
  ["a final", [9, 7], { status: "settled" }, ["Отменить финал"]],
  ["a final of a closed month", [9, 7], { status: "settled", canCancel: false }, []],
  ["a challenge", [0, 0], { status: "pending", canApprove: true, canCancel: false }, ["Подтвердить"]],
  ["a tie that is not ours to decide", [8, 8], { tieNeedsDecision: true, canTiebreak: false }, ["Отменить"]],
  [
    "a group's tie",
    [8, 3, 8],
    { tieNeedsDecision: true, canTiebreak: true },
    ["Анна Ветрова", "Марья Ёлкина", "Отменить"],
  ],
])("the buttons of %s", async (_name, takings, changes, buttons) => {
  expect(drawn(duelCardHtml(await photoDuel(takings, changes))).all("button")).toEqual(buttons);
});

test("a group's tie that was decided shows the chosen winner, not the first row", async () => {
  // Anna and Marya both have 8, and Anna comes first among the participants. Marya is the declared
  // winner, so the stage and the crowned row must both name her.
  const card = drawn(duelCardHtml(await photoDuel([8, 3, 8], { status: "settled", winnerEmployeeId: MARYA })));
  expect([card.all(".duel-stage strong"), card.all(".standing.is-winner b")]).toEqual([
    ["Марья Ёлкина"],
    ["Марья Ёлкина"],
  ]);
});

test("a city's mark follows the score while it runs, and the declared winner afterwards", async () => {
  // Collects the names of the sides that bear a chip, so an empty list means that nobody is
  // marked.
  const marked = async (sides: Partial<CityDuelParticipant>[], changes?: Partial<CityDuel>) =>
    drawn(cityDuelCardHtml(await cityDuel(sides, changes))).all(".versus-name:has(.chip) b");
  expect(await marked(taking(9, 7))).toEqual(["А"]);
  expect(await marked(taking(7, 7))).toEqual([]);
  expect(await marked(taking(9, 7), { status: "pending" })).toEqual([]);
  // The declared winner is the side with 7 against 9, which shows that the score no longer decides
  // once the duel is settled.
  expect(await marked(taking(9, 7), { status: "settled", winnerCity: "c1" })).toEqual(["Б"]);
});

test("only the cities that share the lead are offered in a tie, which may also be called off", async () => {
  const duel = await cityDuel(taking(500, 900, 900, 0), { awaitingTiebreak: true, canTiebreak: true, canCancel: true });
  expect(drawn(cityDuelCardHtml(duel)).all("button")).toEqual(["Б", "В", "Отменить"]);
});

test("a challenge names who is awaited and shows no score; a partial record shows none either", async () => {
  // The first side keeps the pattern's confirmation, so only Б is awaited. The two dashes are the
  // hidden scores, and no text of a split bar follows them.
  const challenge = drawn(cityDuelCardHtml(await cityDuel([{}, { confirmed: false }], { status: "pending" })));
  expect(challenge.all(".match-status, .versus-score strong, .split-bar")).toEqual(["Ждём подтверждения: Б", "—", "—"]);

  // One missing figure is enough to replace the whole comparison with an error and a retry button.
  const partial = drawn(cityDuelCardHtml(await cityDuel([{}, { exits: undefined }])));
  expect(partial.text).toContain("Счёт недоступен");
  expect(partial.all(".versus, [data-city-duel-retry]")).toEqual(["Повторить"]);
});

test("the banner lists live duels only, the running ones first", async () => {
  // The stake is 0 here, but the participants keep the 500 they were created with, which is why
  // the terms below read «10% → 500 ₽».
  const pair = await photoDuel([9500, 12000], { stakeAmount: 0, stakePercent: 10, status: "pending" });
  const group = await photoDuel([5, 9, 9]);
  // The settled copy is dropped, so two are counted. The group was passed last but runs, so it
  // precedes the waiting pair; its two scores of 9 leave no lead, while the pair's gap is 12 000
  // less 9 500.
  const banner = drawn(workdayActiveDuelBannerHtml([pair, { ...pair, status: "settled" }, group], []));
  expect(banner.all("header .note, .duel-line-terms > *")).toEqual([
    "2 активных и ожидающих",
    "счёт равный",
    "весь день · 500 ₽",
    "Ждёт подтверждения · разрыв 2 500 ₽",
    "весь день · 10% → 500 ₽",
  ]);
  expect(workdayActiveDuelBannerHtml([{ ...pair, status: "cancelled" }], []).markup).toBe("");
});

test("a search ignores case and is narrowed by the filter", async () => {
  const duel = await photoDuel([9, 7]);
  const passes = (filter: "all" | "city" | "mine" | "actions", search = "") =>
    duelMatchesArenaFilter(duel, { filter, search });
  // The search term is also trimmed. Орлов is the fourth employee and not in this duel of two, so
  // that search must find nothing.
  expect([
    passes("all", " вЕТРОВА "),
    passes("all", "Орлов"),
    passes("city"),
    passes("mine"),
    passes("actions"),
  ]).toEqual([true, false, false, true, false]);
});
