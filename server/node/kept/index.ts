// Keeps the server's world in a folder: all that hangs on it, without a line in any domain.
import { mkdirSync, readdirSync, renameSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../../lib/parse";
import { sha256Of } from "../../ground/bytes";
import { STORES } from "../../ground/records";
import { rightNamed } from "../../ground/rights";
import { BLANK_CARD, type City, type World } from "../../ground/world";
import { type Beyond, createGraph, type Found, revive } from "./graph";
import { BEGIN_ANEW, createJournal, OfAnotherVersion, type Stored } from "./journal";
import { lockFolder } from "./lock";
import { areStillRight, type KeptSums, seededMoney } from "./past";

type Place = World | City;

interface Root {
  world: World;
  /** By a store's name what each place has in it. */
  stores: Map<string, Map<Place, object>>;
  /** How many writes the demo is made of. While there are no more, nobody has worked in it. */
  seeded: number;
  /** Of the moment at which the demo was made. The folders of earlier versions lack it. */
  seededMoney?: string;
}

/** The world's clock and the like: each run has its own. */
const OF_THIS_RUN = "of this run";
const SAVE_SOON_MS = 5000;
const OWN_ENTRIES = /^(world\..+|files)$/;
/** More than one run could have changed between two looks of an open page. */
const UNSEEN_CHANGES = 1000;

/** The demo has been made anew around the present. Whoever only looked at it stays signed in, and finds it as they set it. */
function keepSignIns(from: World, to: World): void {
  for (const session of from.sessions) {
    const account = to.accounts.find(({ login }) => login === session.account.login);
    if (!account) continue;
    account.prefs = session.account.prefs;
    to.sessions.push({ ...session, account });
  }
}

/** Open pages may have seen changes that were never stored, and must not take the next ones for those. */
function outrunCursor(world: World): void {
  world.cursor += UNSEEN_CHANGES;
  for (const city of world.cities) city.cursor = world.cursor;
}

function warningOf(stored: Stored | undefined): string {
  if (!stored?.damaged) return "";
  const until = new Date(stored.until).toLocaleString("ru-RU");
  return `The data are damaged: what was stored after ${until} cannot be read. The damaged file stays as ${stored.damaged}.`;
}

/** Answers where it lies from now on. */
function setAside(folder: string): string {
  const place = join(folder, `before-${new Date().toISOString().slice(0, 19).replaceAll(":", "-")}`);
  const entries = readdirSync(folder).filter((name) => OWN_ENTRIES.test(name));
  if (entries.length) mkdirSync(place);
  for (const name of entries) renameSync(join(folder, name), join(place, name));
  return place;
}

/** Earlier versions kept the tokens themselves. Answers those that it has found. */
function hideTokens({ sessions }: World): string[] {
  return (sessions as (World["sessions"][number] & { token?: string })[]).flatMap((session) => {
    const { token } = session;
    if (!token) return [];
    session.tokenDigest = sha256Of(token);
    delete session.token;
    return token;
  });
}

/** Cards that were kept before there was one of their fields. */
function completeCards({ cities }: World): void {
  for (const card of cities.flatMap(({ employees }) => employees)) {
    const own = { ...card };
    Object.assign(card, BLANK_CARD, own);
  }
}

/** Enters what has been made since the last time. Answers the records that nobody has asked for since. */
function takeStock({ world, stores: entered }: Root): Set<object> {
  const resting = new Set<object>();
  for (const [name, { made }] of STORES) {
    const records = entered.get(name) ?? new Map<Place, object>();
    entered.set(name, records);
    for (const place of [world, ...world.cities]) {
      const own = made.get(place);
      if (!own) continue;
      records.set(place, own.records);
      if (!own.wereUsed) resting.add(own.records);
      own.wereUsed = false;
    }
  }
  return resting;
}

/** What was kept with the records, and is computed anew by now. */
const NO_LONGER_KEPT = [
  "leaderboard.histories",
  "cities.decidedAfter",
  "summary.keptWork",
  "pay.keptDays",
  "pay.knownPeople",
  "analysis.keptDays",
  "city-audit.keptDays",
  "gamification.untouchedDays",
  "home.keptCurves",
];

/** Earlier versions called a store by its file and its constant: «payroll/records.ts: payoutsOf». */
function nameToday(name: string): string {
  return name.replace(/^([\w-]+)\/.*: (\w+?)(Of)?$/, "$1.$2");
}

/** Hangs each store's records on their places again. */
function hangUp(root: Root): void {
  for (const [known, records] of root.stores) {
    const name = nameToday(known);
    if (NO_LONGER_KEPT.includes(name)) continue;
    const store = STORES.get(name);
    if (!store) throw new Error(`nothing keeps "${name}" any more`);
    for (const [place, own] of records) store.made.set(place, { records: own, wereUsed: true });
  }
}

/** Answers what it has found. With another past, people would have been paid for other days than they worked. */
function demandSamePast({ world, stores, seededMoney: known }: Root): string {
  const money = seededMoney(world);
  const sums = (stores.get("summary/periods.ts: keptWork") ?? new Map()) as KeptSums;
  if (known ? known === money : areStillRight(sums)) return money;
  throw new OfAnotherVersion("whose made-up past paid other sums");
}

export interface KeptData {
  /** As the last run has left it. Without it a new one is to be made. */
  world?: World;
  since: number;
  /** For the terminal: what could not be read. */
  warning: string;
  /** From now on this world is kept. */
  begin(world: World): Promise<void>;
  /** Answers once everything that has happened so far is on the disk. */
  save(): Promise<void>;
  /** For what nobody waits for. */
  saveSoon(): void;
  /** The disk has refused something that the memory holds. */
  isBehind(): boolean;
}

/**
 * Throws a sentence for the terminal where the folder cannot be used, and changes nothing in it then. One that only another version
 * can go on with is set aside.
 */
export async function openData(folder: string, { isNew = false } = {}): Promise<KeptData> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (!(await lockFolder(folder))) {
    throw new Error(`Another server works with the data in ${folder}. Stop it, or name another folder in DATA_DIR.`);
  }
  if (isNew) setAside(folder);
  try {
    return await openFolder(folder);
  } catch (error) {
    if (!(error instanceof OfAnotherVersion)) throw error;
    const place = setAside(folder);
    const warning = `${folder} came from a version of the server ${error.message}, so the demo begins anew. That version still opens it: DATA_DIR=${place}`;
    return { ...(await openFolder(folder)), warning };
  }
}

async function openFolder(folder: string): Promise<KeptData> {
  const journal = createJournal(folder);
  const stored = await journal.read();
  const ofThisRun = new Set<unknown>();

  const beyond: Beyond = {
    put: journal.put,
    get: journal.get,
    nameOf(known) {
      const { name } = known as () => unknown;
      return ofThisRun.has(known) ? OF_THIS_RUN : rightNamed(name) === known ? name : undefined;
    },
    named(name) {
      const right = rightNamed(name);
      if (right || name === OF_THIS_RUN) return right;
      throw new Error(`no right is called "${name}" any more`);
    },
  };

  function restore(texts: ReadonlyMap<number, string>): Root {
    try {
      const root = revive(texts, beyond) as Root;
      hangUp(root);
      return root;
    } catch (error) {
      throw new Error(`This version of the server cannot read ${folder}: ${errorMessage(error)}. ${BEGIN_ANEW}`);
    }
  }

  const former = stored && restore(stored.texts);
  if (former) completeCards(former.world);
  const openTokens = former ? hideTokens(former.world) : [];
  const isWorkedIn = former && former.world.intents > former.seeded;
  const past = isWorkedIn ? demandSamePast(former) : undefined;
  const since = (isWorkedIn && stored?.since) || Date.now();
  let graph = createGraph(beyond);
  let root: Root | undefined;
  let last: Promise<void> = Promise.resolve();
  let next: Promise<void> | undefined;
  let soon: ReturnType<typeof setTimeout> | undefined;

  /** Now and then all is looked through: somebody may have changed records that they had asked for long before. */
  let isThorough = true;
  let isBehind = false;

  async function search(kept: Root, { changesIn }: typeof graph): Promise<Found> {
    const resting = takeStock(kept);
    const found = changesIn(kept, isThorough ? undefined : resting);
    isThorough = found.unsettled.length > 0;
    if (!isThorough) return found;
    await Promise.all(found.unsettled);
    return search(kept, { changesIn });
  }

  async function store(): Promise<void> {
    if (!root) return;
    const isAnew = journal.isDue();
    const searched = isAnew ? createGraph(beyond) : graph;
    try {
      const { changes, taken } = await search(root, searched);
      if (isAnew) await journal.begin(since, changes);
      else if (changes.length) await journal.append(changes);
      taken();
      graph = searched;
      isBehind = false;
    } catch (error) {
      isBehind = true;
      // What was asked for before it is still to be stored.
      isThorough = true;
      throw error;
    }
  }

  /** Whoever comes while one is being written shares the next. */
  function save(): Promise<void> {
    next ??= last
      .catch(() => undefined)
      .then(() => {
        next = undefined;
        return store();
      });
    last = next;
    return next;
  }

  return {
    world: isWorkedIn ? former?.world : undefined,
    since,
    warning: warningOf(stored),
    async begin(world) {
      world.isKept = true;
      for (const own of [world.now, world.push, world.siteFile]) ofThisRun.add(own);
      if (isWorkedIn) outrunCursor(world);
      else if (former) keepSignIns(former.world, world);
      // What is seeded only later would lie around another day.
      for (const { make } of STORES.values()) make(world);
      const seeded = isWorkedIn ? former.seeded : world.intents;
      root = { world, stores: new Map(), seeded, seededMoney: past ?? seededMoney(world) };
      try {
        if (openTokens.length) await journal.blotOut(openTokens);
        await store();
        if (openTokens.length) journal.setBeside();
      } catch (error) {
        throw new Error(`${folder} takes no more data: ${errorMessage(error)}. What lies there is safe`);
      }
    },
    save,
    isBehind: () => isBehind,
    saveSoon() {
      if (soon) return;
      soon = setTimeout(() => {
        soon = undefined;
        isThorough = true;
        save().catch((error) => console.error("server: the records could not be stored", error));
      }, SAVE_SOON_MS).unref();
    },
  };
}
