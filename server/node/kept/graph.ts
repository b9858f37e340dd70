// The server's records as lines of text. Every object, list, map or set is a node with a number of its own, and its text
// names the others by theirs: two records that share a third still share it afterwards. What has changed since the last
// time is found by looking at each node's members, so no domain has to say so.
import { isRecord } from "../../../lib/parse";

/** With a third member the text is only what has been added to the end of a list, map or set. */
export type Change = readonly [id: number, text: string, isAdded?: 1];

/** What no line holds: functions are kept by their names, files and long texts beside the lines, each once. */
export interface Beyond {
  nameOf(known: object): string | undefined;
  named(name: string): unknown;
  /** Answers where it lies. */
  put(content: Uint8Array | string): string;
  get(place: string): Uint8Array<ArrayBuffer>;
}

export interface Found {
  changes: Change[];
  /** A promise is kept as its outcome: await these and search again. */
  unsettled: Promise<unknown>[];
  /** The changes are stored, and count as known from now on. */
  taken(): void;
}

interface Node {
  id: number;
  /** As they were last stored. */
  members?: readonly unknown[];
  /** The last search that met it. */
  met: number;
}

type Kind = "list" | "record" | "$map" | "$set" | "$file" | "$numbers" | "$promise";

const ROOT_ID = 1;
const LONG_TEXT = 4096;
const OTHERS: Readonly<Record<string, unknown>> = {
  undefined: undefined,
  NaN: Number.NaN,
  Infinity: Number.POSITIVE_INFINITY,
  "-Infinity": Number.NEGATIVE_INFINITY,
};

function kindOf(value: object): Kind {
  if (Array.isArray(value)) return "list";
  const prototype: unknown = Object.getPrototypeOf(value);
  if (prototype === Object.prototype || prototype === null) return "record";
  if (value instanceof Map) return "$map";
  if (value instanceof Set) return "$set";
  if (value instanceof Uint8Array) return "$file";
  if (value instanceof Int32Array || value instanceof Float64Array) return "$numbers";
  if (value instanceof Promise) return "$promise";
  throw new Error(`The records hold what cannot be kept: a ${value.constructor.name}`);
}

/** Most are as they were, so it looks without making a list of the members anew. */
function isAsStored(value: object, kind: Kind, known: readonly unknown[]): boolean {
  if (kind === "list") return (value as unknown[]).length === known.length && beginsWith(value as unknown[], known);
  if (kind !== "record") return false;
  let place = 0;
  for (const name in value) {
    if (known[place] !== name || !Object.is(known[place + 1], value[name as keyof typeof value])) return false;
    place += 2;
  }
  return place === known.length;
}

function beginsWith(members: readonly unknown[], known: readonly unknown[]): boolean {
  return members.length >= known.length && known.every((member, place) => Object.is(member, members[place]));
}

/** A node's text with a change. */
export function applied(text = "", [, next, isAdded]: Change): string {
  return isAdded ? `${text.slice(0, text.lastIndexOf("]"))},${next.slice(next.indexOf("[") + 1)}` : next;
}

export function createGraph(beyond: Beyond) {
  const nodes = new WeakMap<object, Node>();
  const outcomes = new WeakMap<object, readonly [value: unknown]>();
  const longTexts = new Map<string, string>();
  let lastId = 0;
  let search = 0;

  function nodeOf(value: object): Node {
    const known = nodes.get(value);
    if (known) return known;
    lastId += 1;
    const node = { id: lastId, met: 0 };
    nodes.set(value, node);
    return node;
  }

  /** Keys and values in turn where there are keys. Undefined for a promise that has not settled. */
  function membersOf(value: object, kind: Kind, known?: readonly unknown[]): readonly unknown[] | undefined {
    if (kind === "list") return (value as unknown[]).slice();
    if (kind === "$map") return [...(value as Map<unknown, unknown>)].flat(1);
    if (kind === "$set") return [...(value as Set<unknown>)];
    // Nobody changes a file in place.
    if (kind === "$file") return known ?? [beyond.put(value as Uint8Array)];
    if (kind === "$numbers") return [value.constructor.name, ...(value as Int32Array)];
    if (kind === "$promise") return outcomes.get(value);
    const members: unknown[] = [];
    for (const name in value) members.push(name, value[name as keyof typeof value]);
    return members;
  }

  function write(value: unknown): string {
    if (typeof value === "string") {
      if (value.length < LONG_TEXT) return JSON.stringify(value);
      const place = longTexts.get(value) ?? beyond.put(value);
      longTexts.set(value, place);
      return `{"$text":"${place}"}`;
    }
    if (typeof value === "boolean" || value === null) return String(value);
    if (typeof value === "number" && Number.isFinite(value)) return Object.is(value, -0) ? "-0" : String(value);
    if (typeof value === "object") return `{"$":${nodeOf(value).id}}`;
    if (typeof value !== "function") return `{"$other":"${String(value)}"}`;
    const name = beyond.nameOf(value);
    if (name) return `{"$function":${JSON.stringify(name)}}`;
    throw new Error(`The records hold a function that has no name: ${String(value).slice(0, 200)}`);
  }

  function textOf(kind: Kind, members: readonly unknown[]): string {
    const written = members.map(write);
    if (kind === "list") return `[${written.join()}]`;
    if (kind !== "record") return `{"${kind}":[${written.join()}]}`;
    const isMarked = members.some((name, place) => place % 2 === 0 && String(name).startsWith("$"));
    if (isMarked) return `{"$record":[${written.join()}]}`;
    return `{${written.map((text, place) => (place % 2 ? text : `${place ? "," : ""}${text}:`)).join("")}}`;
  }

  /** The root is always the same object. What `rests` has not changed since the last time. */
  function changesIn(root: object, rests: ReadonlySet<object> = new Set()): Found {
    search += 1;
    const open: object[] = [root];
    const found: { node: Node; members: readonly unknown[]; change: Change }[] = [];
    const unsettled: Promise<unknown>[] = [];
    nodeOf(root).met = search;

    for (let value = open.pop(); value; value = open.pop()) {
      const [node, kind] = [nodeOf(value), kindOf(value)];
      const isSame = node.members && isAsStored(value, kind, node.members);
      const members = isSame ? node.members : membersOf(value, kind, node.members);
      if (!members) {
        const promise = value as Promise<unknown>;
        unsettled.push(promise.then((outcome) => outcomes.set(promise, [outcome])));
        continue;
      }
      for (const member of members) {
        if (typeof member !== "object" || member === null) continue;
        const next = nodeOf(member);
        if (next.met !== search && !(next.members && rests.has(member))) open.push(member);
        next.met = search;
      }
      if (isSame) continue;
      const { id, members: known = [] } = node;
      const hasGrown = beginsWith(members, known);
      if (node.members && hasGrown && members.length === known.length) continue;
      // The log of all changes and the kept replies would otherwise be named anew at each of them.
      const isAdded = ["list", "$map", "$set"].includes(kind) && hasGrown && known.length > 0;
      const text = textOf(kind, isAdded ? members.slice(known.length) : members);
      found.push({ node, members, change: isAdded ? [id, text, 1] : [id, text] });
    }
    return {
      changes: found.map(({ change }) => change),
      unsettled,
      taken() {
        for (const { node, members } of found) node.members = members;
      },
    };
  }

  return { changesIn };
}

/** The root that these texts make up. */
export function revive(texts: ReadonlyMap<number, string>, beyond: Pick<Beyond, "named" | "get">): object {
  const shells = new Map<number, object>();
  /** Members may lead back to the record that holds them, so they go in once it is there. */
  const fillings: (() => void)[] = [];

  function read(value: unknown): unknown {
    if (!isRecord(value)) return value;
    if (typeof value.$ === "number") return shellOf(value.$);
    if (typeof value.$function === "string") return beyond.named(value.$function);
    if (typeof value.$text === "string") return new TextDecoder().decode(beyond.get(value.$text));
    return OTHERS[String(value.$other)];
  }

  function pairsIn(members: readonly unknown[], take: (name: unknown, member: unknown) => void): void {
    for (let place = 0; place < members.length; place += 2) take(read(members[place]), read(members[place + 1]));
  }

  function shellFor(parsed: Record<string, unknown> | unknown[]): object {
    if (Array.isArray(parsed)) {
      fillings.push(() => {
        for (const [place, member] of parsed.entries()) if (isRecord(member)) parsed[place] = read(member);
      });
      return parsed;
    }
    const [mark = "", members] = Object.entries(parsed)[0] ?? [];
    if (!mark.startsWith("$") || !Array.isArray(members)) {
      fillings.push(() => {
        for (const [name, member] of Object.entries(parsed)) if (isRecord(member)) parsed[name] = read(member);
      });
      return parsed;
    }
    const [first, ...others] = members;
    if (mark === "$file") return beyond.get(String(first));
    if (mark === "$promise") return Promise.resolve(read(first));
    if (mark === "$numbers") return first === "Int32Array" ? Int32Array.from(others) : Float64Array.from(others);
    if (mark === "$set") {
      const set = new Set();
      fillings.push(() => {
        for (const member of members) set.add(read(member));
      });
      return set;
    }
    if (mark === "$map") {
      const map = new Map();
      fillings.push(() => pairsIn(members, (name, member) => map.set(name, member)));
      return map;
    }
    const record: Record<string, unknown> = {};
    fillings.push(() => pairsIn(members, (name, member) => Object.assign(record, { [String(name)]: member })));
    return record;
  }

  function shellOf(id: number): object {
    const known = shells.get(id);
    if (known) return known;
    const text = texts.get(id);
    if (text === undefined) throw new Error(`record ${id} is missing`);
    const shell = shellFor(JSON.parse(text));
    shells.set(id, shell);
    return shell;
  }

  const root = shellOf(ROOT_ID);
  for (let fill = fillings.pop(); fill; fill = fillings.pop()) fill();
  return root;
}
