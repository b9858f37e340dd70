// A day of random colleagues: `SEED=7 npm run colleagues`. Six people do plausible things to the same records by real clicks and
// keys, on a bad network; then what each meant and was told is compared with what the server holds. It is run by hand.
import { sleep } from "../../lib/async";
import { type AuditEvent, auditLog } from "../../server/ground/audit";
import { type App, expect, TEST_DATE, test } from "../support/app";
import { ACTIONS } from "./actions";
import { CARD, NAMING } from "./actions/card";
import type { Action } from "./actions/hands";
import { CITY, closeDay, openClosedDay } from "./actions/workday";
import { prepareDay } from "./dawn";
import { type Difference, differences, factsOf, isClosed, lostInSilence, overwrittenUnseen } from "./ledger";
import { createPerson, dayTime, type Person, randomBy } from "./person";

/** Of the day that runs. */
let seed = "";
const ROUND_MS = Number(process.env.MINUTES ?? 1.5) * 60_000;
/** Fewer of them, on a busy machine: `WHO=manager,regional`. */
const WHO = process.env.WHO?.split(",") ?? Object.keys(ACTIONS);
/** On a good network each does all they can in turn, from that action on: `EACH=1` tries the actions themselves. */
const EACH = Number(process.env.EACH ?? 0);
const SETTLE_MS = 60_000;
/** Of every sum that this person enters. */
const LAST_DIGITS: Record<string, number> = {
  manager: 1,
  regional: 2,
  recruiter: 3,
  photographer: 4,
  photographer2: 6,
  owner: 7,
};
const FIRST_ROUTE: Record<string, string> = {
  manager: "today",
  regional: "today",
  recruiter: "leads",
  owner: "approvals",
};

const TUNNEL_MS = 15_000;

function tell(app: App, who: string, what: string): void {
  console.log(dayTime(app.world.now()), who.padEnd(13), what);
}

/** Each strikes one person. */
const TROUBLES: Record<string, (app: App, person: Person) => unknown> = {
  "an answer is lost": ({ switches }, { login }) => switches.dropReply({ method: "WRITE", login, times: 1 }),
  "a request is lost": ({ switches }, { login }) => switches.cut({ method: "WRITE", login, times: 1 }),
  "an answer is late": ({ switches }, { login }) => switches.delayReply({ login, times: 3 }, 4000),
  "an answer is garbled": ({ switches }, { login }) => switches.garbleReply({ method: "WRITE", login, times: 1 }),
  "a request arrives twice": ({ switches }, { login }) => switches.double({ method: "WRITE", login, times: 1 }),
  "the server refuses": ({ switches }, { login }) => switches.refuse({ method: "WRITE", login, times: 1 }),
  "no network for 5 s": async (_app, { page }) => {
    await page.context().setOffline(true);
    await sleep(5000);
    await page.context().setOffline(false);
  },
  /** Meanwhile they go on with the same record. */
  "no network for a minute": async (app, person) => {
    await person.page.context().setOffline(true);
    person.isCutOff = true;
    await sleep(TUNNEL_MS);
    await app.fastForward(60_000 - TUNNEL_MS);
    person.isCutOff = false;
    await person.page.context().setOffline(false);
  },
  "reloads the page": (_app, person) => {
    person.interrupt();
    return person.page.reload({ waitUntil: "commit" });
  },
  "opens a second tab": async (app, person) => {
    person.interrupt();
    person.page = await app.openTab(person.page, FIRST_ROUTE[person.login]);
  },
  "all clocks jump by 10 min": (app) => app.fastForward(600_000),
};

/** An evening begins with who has come, and is spent on the cards. Whoever is cut off goes on with the same record. */
function choicesOf({ login, isCutOff }: Person, last: string, random: () => number): [string, Action][] {
  const all = Object.entries(ACTIONS[login] ?? {});
  if (EACH) return all;
  if (!last && NAMING in (ACTIONS[login] ?? {})) return all.filter(([name]) => name === NAMING);
  const ofCards = all.filter(([name]) => name in CARD);
  if (isCutOff) return last in CARD ? ofCards : all.filter(([name]) => name === last);
  return ofCards.length && random() < 0.5 ? ofCards : all;
}

async function live(app: App, person: Person, end: number): Promise<void> {
  let last = "";
  for (let turn = 0; Date.now() < end; turn++) {
    const dice = `${seed} ${person.login} ${turn}`;
    const random = randomBy(dice);
    const choices = choicesOf(person, last, random);
    const [name, action] = choices[EACH ? turn + EACH - 1 : Math.floor(random() * choices.length)] ?? [];
    if (!name || !action) return;
    last = name;
    await person.clear().catch(() => {});
    const outcome = await person.act(name, `${dice} ${name}`, () => action(person, app.world));
    tell(app, person.login, `${name}: ${outcome}`);
  }
}

async function makeTrouble(app: App, people: Person[], end: number): Promise<void> {
  const random = randomBy(`${seed} trouble`);
  const pick = <Item>(items: Item[]) => items[Math.floor(random() * items.length)] as Item;
  while (Date.now() < end) {
    // However many they are, each has the same share of it.
    await sleep((12_000 + random() * 24_000) / people.length);
    const [person, [name, strike]] = [pick(people), pick(Object.entries(TROUBLES))];
    tell(app, person.login, `— ${name}`);
    await Promise.resolve(strike(app, person)).catch(() => {});
  }
}

const QUIET_MS = 30_000;

/** Answers who still has something on its way by then. */
async function waitUntilSettled(people: Person[], limit: number, when: string): Promise<string[]> {
  const end = Date.now() + limit;
  const left: string[] = [];
  for (const person of people) {
    await person.clear().catch(() => {});
    let isSettled = await person.isSettled();
    while (!isSettled && Date.now() < end) {
      await sleep(500);
      await person.clear().catch(() => {});
      isSettled = await person.isSettled();
    }
    if (isSettled) continue;
    const state = await person.page.locator("#saveState, #pwaSyncChip").filter({ visible: true }).allInnerTexts();
    left.push(`${person.login}: «${state.join("» «")}» has not ended by itself ${when}`);
  }
  return left;
}

/** Everybody looks at their first screen again, until nothing is on its way any more. */
async function settle(app: App, people: Person[]): Promise<string[]> {
  for (const person of people) {
    await person.clear().catch(() => {});
    for (const page of person.page.context().pages()) {
      await page.reload({ waitUntil: "commit" });
      await app.booted(page);
    }
  }
  // A page that has just begun says of its queue only seconds later that it goes out, or that it was refused.
  await sleep(5000);
  return waitUntilSettled(people, SETTLE_MS, "after a reload");
}

/** Somebody closes the day, with all its questions, and the owner has to open it again. Answers what nobody could do. */
async function endEvening(app: App, people: Person[]): Promise<string[]> {
  const undone: string[] = [];
  for (const [name, doIt] of Object.entries({ "closes the day": closeDay, "opens the closed day": openClosedDay })) {
    const person = people.find(({ login }) => name in (ACTIONS[login] ?? {}));
    if (!person) continue;
    await person.clear().catch(() => {});
    const outcome = `${name}: ${await person.act(name, seed, () => doIt(person, app.world))}`;
    tell(app, person.login, outcome);
    if (isClosed(app.world, CITY, TEST_DATE) !== (doIt === closeDay)) undone.push(`${person.login} ${outcome}`);
  }
  return undone;
}

/** What the server has heard about the shift or the record that a fact names. */
function writesAbout(events: readonly AuditEvent[], fact: string): string[] {
  const id = / of (?:shift )?([^\s,]+)/.exec(fact)?.[1];
  return events
    .filter(({ entityId }) => entityId === id)
    .map(({ ts, actor, action, after }) => `    ${ts} ${actor.login} ${action}: ${JSON.stringify(after)}`);
}

function report({ fact, before, found, notes }: Difference, events: readonly AuditEvent[]): string {
  const told = notes.map(({ time, who, action, meant, told, words }) => {
    const values = [...new Set(meant.map((facts) => facts[fact]))].join(" or ");
    return `    ${time} ${who} ${action}: meant ${values}, was told ${told} («${words.join("» «")}»)`;
  });
  const writes = told.length ? told : ["    nobody meant to change it", ...writesAbout(events, fact)];
  return [`  ${fact}: was ${before}, is ${found}`, ...writes].join("\n");
}

async function liveThroughDay(app: App): Promise<void> {
  // A busy machine takes minutes to start six browsers.
  test.setTimeout(ROUND_MS + 900_000);
  // Of refused and lost requests. Anything else in the console fails the round.
  app.expectError(/failed to load|Не удалось загрузить/i);
  prepareDay(app, Object.values(LAST_DIGITS));
  const people: Person[] = [];
  // One after another: a busy machine would start none of them in time.
  for (const login of WHO) {
    const phone = login.startsWith("photographer");
    // Without its service worker, a page that is loaded anew in a tunnel would be gone.
    const page = await app.open(login, { route: FIRST_ROUTE[login], phone, serviceWorker: true });
    await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 40_000 });
    people.push(await createPerson(login, LAST_DIGITS[login] ?? 0, page, app.world.now));
  }
  const [before, logged] = [factsOf(app.world), auditLog(app.world).length];
  const end = Date.now() + ROUND_MS;
  // Over a slow network people go on before they are answered.
  if (!EACH) app.switches.delayReply({ path: /^\/api\// }, 1000 + randomBy(`${seed} network`)() * 1000);
  await Promise.all([EACH > 0 || makeTrouble(app, people, end), ...people.map((person) => live(app, person, end))]);
  tell(app, "everybody", "— the day is over, the network is well again");
  app.switches.heal();
  // What is typed has to go out by itself, or ask something. Nobody reloads a page for it.
  const unsaved = await waitUntilSettled(people, QUIET_MS, "on the open page");
  unsaved.push(...(await settle(app, people)));
  const undone = EACH ? [] : await endEvening(app, people);
  const notes = people.flatMap((person) => person.notes);
  const after = factsOf(app.world);
  const found = differences(before, after, notes);
  const saved = notes.filter(({ told }) => told === "saved").length;
  console.log(`\nSeed ${seed}: ${notes.length} things meant, ${saved} told to be saved, ${found.length} differences`);
  const silent = lostInSilence(after, notes).map(
    ({ time, who, action, meant, words }) =>
      `not there, and not a word: ${time} ${who} ${action} ${JSON.stringify(meant.at(-1))} («${words.join("» «")}»)`,
  );
  const events = auditLog(app.world).slice(logged);
  const unseen = overwrittenUnseen(events, people);
  console.log([...found.map((each) => report(each, events)), ...unseen, ...silent, ...unsaved, ...undone].join("\n"));
  expect([...found.map(({ fact }) => fact), ...unseen, ...silent, ...unsaved, ...undone]).toEqual([]);
}

for (const each of (process.env.SEED ?? "").split(","))
  test(`a day of colleagues, seed ${each}`, async ({ app }) => {
    seed = each;
    await liveThroughDay(app);
  });
