import type { Host } from "../../contracts/host";
import type { BuiltEntry, Role, Screen, Service } from "../../contracts/screen";
import { sleep } from "../../lib/async";
import { OutdatedPage } from "../../lib/net/fetch-script";
import { addIcons } from "../../shell/kit/icons";
import type { Parcel } from "./fetch-entry";
import { firstReadPaths } from "./first-reads";
import { mountMarkup } from "./mount-markup";

interface DoorParts {
  entries: readonly BuiltEntry[];
  fetchEntry(entry: BuiltEntry): Promise<Parcel>;
  host: Host;
  elements?: PageElements;
  onMounted?(): void;
}

type Mounted = Partial<Screen & Service>;

const SERVICE_RETRY_MS = 15_000;

/** What a person can do about a screen that did not open. */
export function wayOnAfter(failure: unknown): string {
  return failure instanceof OutdatedPage ? "Сначала примени обновление." : "Проверь соединение и повтори.";
}

/** Without what a screen notes there for itself, such as a filter. */
const screenAddress = () => location.hash.split("?")[0];

function isScreen(mounted: Mounted | undefined): mounted is Screen {
  return mounted?.open !== undefined;
}

/** Loads each entry at its first use, mounts it once, and stands in for its names until then. */
export function createDoor({ entries, fetchEntry, host, elements, onMounted }: DoorParts) {
  const mounted = new Map<BuiltEntry, Mounted>();
  const attempts = new Map<BuiltEntry, Promise<Mounted>>();
  const inPage = new Set<BuiltEntry>();
  /** What was pressed and has not come yet, by screen. */
  const awaited = new Map<string, Promise<unknown>>();
  const entryOf = (route: string) => entries.find(({ routes }) => routes?.includes(route));
  const entryNamed = (id?: string) => entries.find((entry) => entry.id === id);

  /** Only asks for the files, so that they are there at the first use. */
  function prefetch(id: string | undefined): void {
    const entry = entryNamed(id);
    if (entry) fetchEntry(entry).catch(() => undefined);
  }

  async function fetchAndMount(entry: BuiltEntry): Promise<Mounted> {
    const fetched = fetchEntry(entry);
    for (const id of entry.companions ?? []) prefetch(id);
    const { markup, icons, useSheets, evaluate } = await fetched;
    useSheets();
    addIcons(icons);
    // A mount that threw is tried again over the markup that is already there.
    if (!inPage.has(entry)) mountMarkup(markup, elements);
    inPage.add(entry);
    const record = evaluate().mount(host);
    mounted.set(entry, record);
    onMounted?.();
    return record;
  }

  /** Callers share one attempt; after a failure the next use starts anew. */
  async function mount(entry: BuiltEntry): Promise<Mounted> {
    const ready = mounted.get(entry);
    if (ready) return ready;
    const attempt = attempts.get(entry) ?? fetchAndMount(entry).finally(() => attempts.delete(entry));
    attempts.set(entry, attempt);
    return attempt;
  }

  /** Rejects when the entry cannot be had, and tells nobody. */
  async function ensure(id: string): Promise<void> {
    const entry = entryNamed(id);
    if (!entry) throw new Error(`The build has no entry ${id}`);
    await mount(entry);
  }

  async function loadQuietly(id: string, onFailure?: (error: unknown) => void): Promise<boolean> {
    try {
      await ensure(id);
      return true;
    } catch (error) {
      console.warn(`[module] ${id} failed to load`, error);
      onFailure?.(error);
      return false;
    }
  }

  const load = (id: string): Promise<boolean> =>
    loadQuietly(id, (error) => host.toast(`Не удалось открыть раздел. ${wayOnAfter(error)}`, "error"));

  function call(entry: BuiltEntry, name: string, args: unknown[]): unknown {
    const operation: unknown = Reflect.get(mounted.get(entry) ?? {}, name);
    if (typeof operation === "function") return operation(...args);
    console.error(`[module] ${entry.id} lists ${name} and does not have it`);
    return undefined;
  }

  /** Who presses again on a weak line means the same thing, and would close what the first press opens. */
  function joinPresses(name: string, args: readonly unknown[], start: () => Promise<unknown>): Promise<unknown> {
    if (args.length) return start();
    const press = `${screenAddress()} ${name}`;
    const first = awaited.get(press) ?? start().finally(() => awaited.delete(press));
    awaited.set(press, first);
    return first;
  }

  function namesOf(entry: BuiltEntry): [string, (...args: unknown[]) => unknown][] {
    type UntilLoaded = (run: () => unknown, name: string, args: readonly unknown[]) => unknown;
    const standIns = (names: readonly string[] = [], untilLoaded: UntilLoaded) =>
      names.map((name): [string, (...args: unknown[]) => unknown] => [
        name,
        (...args) =>
          mounted.has(entry) ? call(entry, name, args) : untilLoaded(() => call(entry, name, args), name, args),
      ]);
    // A screen's own may be what changes the address.
    const opensDialog = (name: string) => !entry.routes && /^open\w*Dialog/.test(name);
    return [
      ...standIns(entry.offers, (run, name, args) =>
        joinPresses(name, args, async () => {
          const asked = screenAddress();
          const hasCome = await load(entry.id);
          const isWanted = !opensDialog(name) || screenAddress() === asked;
          return hasCome && isWanted ? run() : undefined;
        }),
      ),
      ...standIns(entry.offersQuietly, async (run) => ((await loadQuietly(entry.id)) ? run() : undefined)),
      ...standIns(entry.ifLoaded, () => undefined),
      ...standIns(entry.trueUntilLoaded, async () => true),
    ];
  }

  /** Nobody asked for a service, so nobody is told of its failure: it is asked for again until it comes. */
  async function startService(entry: BuiltEntry): Promise<void> {
    while (!host.state.bootHalted && !host.signal.aborted) {
      const service = await mount(entry).catch((error) => console.warn(`[module] ${entry.id} failed to load`, error));
      if (service) return void (await service.start?.());
      await sleep(SERVICE_RETRY_MS);
    }
  }

  return {
    ensure,
    load,
    has: (id: string) => entryNamed(id) !== undefined,
    /** What the route's screen will ask for first; nothing once it is there, or on its way since an earlier press. */
    firstReads(route: string): string[] {
      const entry = entryOf(route);
      if (!entry?.firstReads || mounted.has(entry) || attempts.has(entry)) return [];
      return firstReadPaths(entry.firstReads, route, host);
    },
    /** Nothing for a name that is no route. */
    entryOf: (route: string) => entryOf(route)?.id,
    /** What the entries offer to other areas, by global name. */
    names: Object.fromEntries(entries.flatMap(namesOf)),
    prefetch,
    screenOf(route: string): Screen | undefined {
      const entry = entryOf(route);
      const record = entry && mounted.get(entry);
      return isScreen(record) ? record : undefined;
    },
    startServices(role: Role): void {
      for (const entry of entries.filter(({ startsFor }) => startsFor?.includes(role))) {
        startService(entry).catch((error) => console.error(`[startup] service failed: ${entry.id}`, error));
      }
    },
  };
}
