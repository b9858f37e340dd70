/*
 * Sends records through their text form and back. `kept` stores after each step as a running
 * server would, then revives the root from the collected texts alone, so whatever was not written
 * is lost. The tests compare content, shared identity, order and how many nodes were stored each
 * time.
 */
import { expect, test } from "vitest";
import { applied, type Beyond, createGraph, revive } from "./graph";

const isStaff = () => true;
const files = new Map<string, Uint8Array<ArrayBuffer>>();
const beyond: Beyond = {
  nameOf: (known) => (known === isStaff ? "isStaff" : undefined),
  named: () => isStaff,
  // Places are numbered by the size of the map, which is unique as long as nothing is removed.
  // Bytes are copied, so later changes to the source do not reach the stored file.
  put(content) {
    const place = `file ${files.size}`;
    files.set(place, typeof content === "string" ? new TextEncoder().encode(content) : new Uint8Array(content));
    return place;
  },
  get: (place) => files.get(place) ?? new Uint8Array(),
};

/** Stores after each step, and answers what a new start makes of it all. */
async function kept<Root extends object>(root: Root, ...steps: (() => void)[]) {
  const graph = createGraph(beyond);
  const texts = new Map<number, string>();
  const sizes: number[] = [];
  // The empty first step stores the root as given, so `sizes[0]` counts the whole graph.
  for (const step of [() => {}, ...steps]) {
    step();
    let found = graph.changesIn(root);
    // A promise has no text until its outcome is known. The changes of such a search are not
    // taken, so the next search finds them again.
    while (found.unsettled.length) {
      await Promise.all(found.unsettled);
      found = graph.changesIn(root);
    }
    for (const change of found.changes) texts.set(change[0], applied(texts.get(change[0]), change));
    found.taken();
    sizes.push(found.changes.length);
  }
  return { revived: revive(texts, beyond) as Root, sizes };
}

test("whatever records hold comes back as it was, and what two of them share is still one", async () => {
  const city = { code: "a", people: [] as object[] };
  const person = { city, name: 'Анна «Ёлка» "\n', photo: new Uint8Array([1, 2]), long: "я".repeat(5000) };
  city.people.push(person);
  // `odd` holds values that JSON lacks, and records such as `{ $: 1 }` that look like the format's
  // own marks and must still come back as plain records.
  const root = {
    city,
    byPerson: new Map<unknown, unknown>([[person, new Set([city, "x"])]]),
    odd: [undefined, null, Number.NaN, -0, Number.NEGATIVE_INFINITY, "", { $: 1 }, { $map: [2] }, {}],
    counts: new Int32Array([3, -4]),
    may: isStaff,
    password: Promise.resolve({ salt: "s" }),
  };
  const { revived } = await kept(root);
  // The promise is compared by its outcome, and replaced by 0 on both sides below.
  expect(await revived.password).toEqual({ salt: "s" });
  expect({ ...revived, password: 0 }).toEqual({ ...root, password: 0 });
  expect([...revived.byPerson.keys()]).toEqual([revived.city.people[0]]);
  expect([...revived.byPerson.keys()][0]).toBe(revived.city.people[0]);
});

test("only what has changed is stored again, and of what has grown only its end", async () => {
  const log = Array.from({ length: 100 }, (_, id) => ({ id }));
  const root = { log, day: { sum: 1 }, other: { sum: 1 } };
  const { revived, sizes } = await kept(
    root,
    () => Object.assign(root.day, { sum: 2 }),
    () => log.push({ id: 100 }),
    () => log.splice(0, 99),
    () => {},
  );
  // The changed day is one node. The push gives two, the list's new end and the new record; the
  // splice moves the front, so the list is written whole, as one; the idle step gives none.
  expect(sizes.slice(1)).toEqual([1, 2, 1, 0]);
  expect(revived).toEqual({ log: [{ id: 99 }, { id: 100 }], day: { sum: 2 }, other: { sum: 1 } });
});

test("maps and sets that have grown, and then changed, come back in their order", async () => {
  const root = { map: new Map<unknown, unknown>([["a", "]"]]), set: new Set<unknown>(["[x]"]) };
  // The brackets inside the strings try the joining of texts, which cuts at the last "]". Changing
  // "a" has the map written whole, and "d" is then added to that new text.
  const { revived } = await kept(
    root,
    () => root.map.set("b", [1]).set("c", "]}"),
    () => root.set.add(2).add("]"),
    () => root.map.set("a", 2),
    () => root.map.set("d", 3),
  );
  expect([...revived.map]).toEqual([...root.map]);
  expect([...revived.set]).toEqual([...root.set]);
});

// The error comes while storing, when the record is still at hand, and not at the next start.
test("records that could not come back are refused at once", () => {
  const store = (record: unknown) => () => createGraph(beyond).changesIn({ record });
  expect(store(() => 1)).toThrow("has no name");
  expect(store(new Date())).toThrow("a Date");
});
