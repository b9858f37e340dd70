// While the page's script travels and runs, so do the start-up's reads and the files of the first screen.
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { firstCityCode } from "../../lib/domain/first-city";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { prepareDurable } from "../../lib/durable-storage";
// Notes, before the first read leaves, whose sign-in answers it.
import "../../lib/net/account-change";
import { CITIES_PATH, noEarlyReads, PREFS_PATH, PROFILE_PATH, workdayPath } from "../../lib/net/early-reads";
import { versioned } from "../../lib/net/module-files";
import { asRecord, asRecords, asText, parseJson } from "../../lib/parse";
import { readStored, writeStored } from "../../lib/storage";

/** From the build: the routes of each screen, and its files under `/assets/js/`. The cabinet stands as "portal". */
declare const __FIRST_SCREENS__: string;
/** What the page itself brings, compressed. */
declare const __FIRST_LOAD_BYTES__: number;

const ROLE_KEY = "tarkel:last-role";
/** A short document measures the line roughly, and files that come too late cost more than those that come too soon. */
const TIME_SHARE = 0.8;

const screens: [routes: string[], files: string[]][] = JSON.parse(__FIRST_SCREENS__);
const reads = noEarlyReads();
/** A device seldom changes hands, so the last role is acted on at once. A wrong guess only costs its bytes. */
const guessedRole = readStored(ROLE_KEY);
let isDayAsked = false;

function ask(path: string): Promise<Response> {
  const answer = fetch(path, { cache: "no-store" });
  reads.set(path, answer);
  // Whoever needs it later asks anew: the network may be back by then.
  answer.catch(() => reads.delete(path));
  return answer;
}

function preload(route: string): void {
  const files = screens.find(([routes]) => routes.includes(route))?.[1] ?? [];
  const arrivals = files.map((file) => {
    const as = file.endsWith(".css") ? "style" : "script";
    const link = Object.assign(document.createElement("link"), {
      rel: "preload",
      as,
      href: versioned(`/assets/js/${file}`),
    });
    document.head.append(link);
    return new Promise((resolve) => link.addEventListener("load", resolve));
  });
  // Now the line has nothing else to bring.
  void Promise.all(arrivals).then(loadFonts);
}

function haveScriptsRun(): boolean {
  return document.documentElement.hasAttribute("data-scripts-ran");
}

/**
 * The time that a line as fast as it was for this document needs to bring the page's script. Other files beside it would
 * make it late, and it has much to do while they travel.
 */
function untilLineIsFree(): number {
  const [visit] = performance.getEntriesByType("navigation");
  if (!(visit instanceof PerformanceNavigationTiming) || !visit.responseEnd || !visit.encodedBodySize) return 0;
  const perByte = (visit.responseEnd - visit.responseStart) / visit.encodedBodySize;
  return visit.responseEnd + TIME_SHARE * __FIRST_LOAD_BYTES__ * perByte - performance.now();
}

/** A day without a draft has nothing to show until the server has answered. One with a draft is read after its paint. */
async function askDay(citiesAnswer: Promise<Response>, preferredCity: unknown): Promise<void> {
  // First, while the page's script cannot yet have read the answer.
  const cities = asRecords(asRecord(await (await citiesAnswer).clone().json()).cities);
  const user = await signedIn;
  // The role was only a guess, and a recruiter has no workday at any address.
  if (!user.role || user.role === "employee" || user.mustChangePassword || isHiringOnly(user)) return;
  const code = firstCityCode(cities, preferredCity, user);
  const city = cities.find((each) => each.code === code);
  if (!city || haveScriptsRun()) return;
  const date = cityOperationalDateIso(asText(city.timezone));
  const hasDraft = Object.keys(localStorage).some((key) => key.endsWith(`:${code}:${date}`));
  if (hasDraft) return;
  void ask(workdayPath(code, date));
}

/** With them at hand the page is laid out once, not again for every font that arrives. */
function loadFonts(): void {
  const oneOfEachSubset = `a₽${String.fromCodePoint(0x44f)}`;
  document.fonts.load('1em "Golos Text"', oneOfEachSubset).catch(() => undefined);
}

function preloadAfterPage(route: string): void {
  const preloadUnlessAsked = () => {
    if (!haveScriptsRun()) preload(route);
  };
  setTimeout(preloadUnlessAsked, untilLineIsFree());
}

function prepareFor(role: string): void {
  // Whoever was here before has most of the files.
  const bring = role === guessedRole ? preload : preloadAfterPage;
  if (role === "employee") {
    bring("portal");
    return;
  }
  const cities = reads.get(CITIES_PATH) ?? ask(CITIES_PATH);
  const { startRoute, defaultCity } = asRecord(parseJson(readStored("tk:prefs")));
  const route = location.hash.slice(1).split("?")[0] || asText(startRoute) || readStored("tkr_route") || "summary";
  bring(route);
  if (route !== "today" || isDayAsked) return;
  isDayAsked = true;
  askDay(cities, defaultCity).catch(() => undefined);
}

async function userOf(answer: Promise<Response>): Promise<Record<string, unknown>> {
  return asRecord(asRecord(await (await answer).clone().json()).user);
}

function followProfile({ role, mustChangePassword }: Record<string, unknown>): void {
  if (typeof role !== "string" || role === guessedRole || mustChangePassword) return;
  writeStored(ROLE_KEY, role);
  // Once the page's script has run, it asks for everything itself.
  if (!haveScriptsRun()) prepareFor(role);
}

globalThis.TarkelEarlyReads = reads;
const signedIn = userOf(ask(PROFILE_PATH));
signedIn.then(followProfile).catch(() => undefined);
// A screen's address is a manager's, and the day cannot be asked for before its city is known.
if (!guessedRole && location.hash.length > 1) void ask(CITIES_PATH);
void ask(PREFS_PATH);
if (guessedRole) prepareFor(guessedRole);
prepareDurable();
// From the device they come at once.
if (navigator.serviceWorker?.controller) document.addEventListener("readystatechange", loadFonts, { once: true });
