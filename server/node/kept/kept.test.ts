// What the server has confirmed outlives it, however it ends. Each test runs the real process on a folder of its own.
import { type ChildProcess, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import {
  appendFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { brotliDecompressSync } from "node:zlib";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { addMonthsIso, payrollRange } from "../../../lib/domain/calendar";
import { cityOperationalDateIso } from "../../../lib/domain/dates";
import { createServer } from "../../create-server";
import { planOf } from "../../day-plan/plans";
import { openSession, sessionUnder } from "../../ground/sessions";
import type { World } from "../../ground/world";
import { payrollOf } from "../../payroll/report";
import { openData } from ".";

/**
 * The city-bound kinds of write below name this city, and so do the reads that look for them
 * afterwards.
 */
const CITY = "severogorsk";
/**
 * Ten minutes in milliseconds, since a test may start the real process many times or move hundreds
 * of megabytes.
 */
const PATIENTLY = 600_000;

/**
 * Set anew before each test and read only when a helper is called, so `start` and `file` follow
 * the current test.
 */
let folder: string;

// Only the parent is made here. The folder itself comes with the first `openData`, so a test that
// writes into it earlier must make it first.
beforeEach(() => {
  const place = mkdtempSync(join(tmpdir(), "tarkel-data-"));
  onTestFinished(() => rmSync(place, { recursive: true, force: true }));
  // Longer than a socket's path may be.
  folder = join(place, "Данные CRM за весь год и за все наши города до единого");
});

interface Running {
  url: string;
  /**
   * A function, because the text of both streams goes on growing after the start.
   */
  said(): string;
  /**
   * Resolves only when the process has exited, so the next start does not meet the former one on
   * the same folder.
   */
  kill(): Promise<void>;
}

/** Answers what the terminal shows where the server does not start. No file may grow beyond `roomKb`. */
async function start({ options = "", roomKb = "unlimited" as number | "unlimited" } = {}): Promise<Running | string> {
  // Port 0 lets the system choose a free port, which is why the address is read from the output.
  // The other names are set so that the caller's own environment does not reach the server.
  const env = { ...process.env, DATA_DIR: folder, PORT: "0", HOST: "", TEST_MODE: "", WORLD: "" };
  // Bash counts `ulimit -f` in units of 1024 bytes, and the limit outlasts `exec`. Without `exec`
  // the kill would hit the shell and could leave the server running on the folder.
  const command = `ulimit -f ${roomKb}; exec "${process.execPath}" --import tsx server/main.ts ${options}`;
  const server: ChildProcess = spawn("bash", ["-c", command], { env });
  let said = "";
  for (const stream of [server.stdout, server.stderr]) stream?.on("data", (text) => (said += text));
  // Listened for from the beginning: `once` would wait forever for an exit that came before it was
  // called.
  const ended = once(server, "exit");
  // Also ends the process when an expectation throws halfway through the test.
  onTestFinished(() => void server.kill("SIGKILL"));
  // Ends in one of two ways: the address shows up in the output, or the process exits by itself
  // and its words are the answer.
  while (server.exitCode === null) {
    const [, url] = /is at (\S+)/.exec(said) ?? [];
    const kill = async () => {
      server.kill("SIGKILL");
      await ended;
    };
    if (url) return { url, said: () => said, kill };
    // This is the promise version of the timer. Awaiting it gives the streams their turn, without
    // which `said` would never grow.
    await setTimeout(50);
  }
  return said;
}

/**
 * For tests that need a running server: a start that failed becomes an error with the terminal's
 * text in it.
 */
async function run(more?: Parameters<typeof start>[0]): Promise<Running> {
  const server = await start(more);
  if (typeof server === "string") throw new Error(server);
  return server;
}

/**
 * The cookie hangs on the answer to the form itself, so the redirect must not be followed. Of
 * `a=b; Path=/` only `a=b` is sent back later. No cookie gives an empty string, which the password
 * test takes for a refusal.
 */
async function signIn({ url }: Running, login: string): Promise<string> {
  const form = new URLSearchParams({ login, password: "demo" });
  const answer = await fetch(`${url}/login`, { method: "POST", redirect: "manual", body: form });
  return answer.headers.getSetCookie().at(-1)?.split(";")[0] ?? "";
}

/**
 * Without a body `init` is undefined, spreading it adds nothing, and the request is a GET. It
 * rejects when the server dies before the answer is complete, and `writeAll` counts on that.
 */
async function ask({ url }: Running, cookie: string, path: string, body?: object) {
  const init = body && { method: "POST", body: JSON.stringify(body) };
  const answer = await fetch(url + path, { ...init, headers: { cookie } });
  return { status: answer.status, text: await answer.text() };
}

/**
 * The sum identifies a write: `body` puts it in, and `mark` is the text by which it is found in
 * what `shown` answers.
 */
interface Kind {
  login: string;
  path: string;
  body(sum: number, date: string): object;
  /** Where it shows afterwards, once for each write. */
  shown(date: string): string;
  /**
   * Must be closed on both sides: `"amount":5001,` with its comma does not match 50011.
   */
  mark(sum: number): string;
}

/**
 * With both quotes it matches a whole JSON string, in whatever field the kind has put it.
 */
const named = (sum: number) => `"проба ${sum}"`;

/** Each write has a sum of its own. */
const KINDS: Kind[] = [
  {
    login: "manager",
    path: "/api/work-day/shift",
    body: (revenue, date) => ({ city: CITY, date, employee_name: `проба ${revenue}`, revenue }),
    shown: (date) => `/api/work-day?city=${CITY}&date=${date}`,
    // The field belongs to the mark, so the same name under another field would not count as a
    // second write.
    mark: (sum) => `"employee_name":"проба ${sum}"`,
  },
  {
    login: "photographer",
    path: "/api/my/check",
    body: (amount) => ({ amount }),
    // Also of yesterday: a business day may end meanwhile.
    shown: () => "/api/my/checks-log",
    mark: (sum) => `"amount":${sum},`,
  },
  {
    login: "manager",
    path: "/api/expenses",
    body: (amount, date) => ({ city: CITY, date, amount, category: "Такси", comment: `проба ${amount}` }),
    shown: (date) => `/api/expenses?city=${CITY}&from=${date}&to=${date}&limit=500`,
    mark: named,
  },
  {
    login: "owner",
    path: "/api/dir-expenses",
    body: (amount, date) => ({ date, amount, comment: `проба ${amount}` }),
    shown: (date) => `/api/dir-expenses?month=${date.slice(0, 7)}`,
    mark: named,
  },
  {
    login: "owner",
    path: "/api/dir-settlement",
    // Each sum is added as a payment of its own, and the history is read because a total could not
    // tell a doubled payment from two.
    body: (paid, date) => ({ partner: "owner", month: date.slice(0, 7), paid, mode: "add" }),
    shown: (date) => `/api/dir-settlement/history?month=${date.slice(0, 7)}`,
    mark: (sum) => `"amount":${sum},`,
  },
  {
    login: "manager",
    path: "/api/team-chat/rooms/staff/messages",
    body: (sum) => ({ body: `проба ${sum}` }),
    shown: () => "/api/team-chat/rooms/staff/messages?limit=100",
    mark: named,
  },
  {
    login: "manager",
    path: "/api/tasks",
    body: (sum, date) => ({ title: `проба ${sum}`, assignee_employee_ids: ["101"], due_date: date }),
    shown: () => "/api/tasks?limit=500",
    mark: (sum) => `"title":"проба ${sum}"`,
  },
  {
    login: "owner",
    path: "/api/documents/note",
    body: (sum) => ({ title: `проба ${sum}`, body: "" }),
    shown: () => "/api/documents/search?pageSize=200&q=проба",
    // Relies on `mime` following the title directly in the answer. If the order of the fields
    // changes, the count falls to 0 though nothing is lost.
    mark: (sum) => `"title":"проба ${sum}","mime"`,
  },
  {
    login: "owner",
    path: "/api/posts",
    body: (sum) => ({ title: `проба ${sum}`, city: CITY }),
    shown: () => `/api/posts?city=${CITY}`,
    mark: (sum) => `"title":"проба ${sum}"`,
  },
  {
    login: "photographer",
    path: "/api/my/galleries",
    body: (sum) => ({ title: `проба ${sum}` }),
    shown: () => "/api/my/galleries",
    mark: (sum) => `"title":"проба ${sum}","token"`,
  },
];

// Ten kinds with twenty sums each make 200 writes. The kinds run side by side while the server is
// killed and started again beneath them.
test("killed at any moment, it has each confirmed write once, and each city's money as before", {
  timeout: PATIENTLY,
}, async () => {
  // Reassigned after each kill. `writeAll` reads the variable at each attempt, so a repeated
  // request goes to the new process and its new port.
  let server = await run();
  // Each login signs in once and uses its cookie through all restarts, so the sessions have to
  // outlive the kills as well.
  const logins = [...new Set(KINDS.map(({ login }) => login))];
  const cookies = new Map<string, string>();
  for (const login of logins) cookies.set(login, await signIn(server, login));
  const cookieOf = (login: string) => cookies.get(login) ?? "";
  let confirmed = 0;
  async function writeAll(kind: Kind, sums: number[]): Promise<void> {
    for (const sum of sums) {
      // `/api/dir-expenses` with 5001 gives `apidirexpenses-5001`. The key stays the same at each
      // attempt: a write that was stored just before its answer got lost must not be entered
      // twice.
      const key = `${kind.path.replace(/\W/g, "")}-${sum}`;
      const body = { ...kind.body(sum, date), clientKey: key, client_key: key };
      // Without an answer it is sent again under its key, as the app does.
      for (let answer: Awaited<ReturnType<typeof ask>> | undefined; !answer; ) {
        // Only a broken connection leads to another attempt. An answer with any status but 200
        // fails the test.
        answer = await ask(server, cookieOf(kind.login), kind.path, body).catch(() => undefined);
        if (answer && answer.status !== 200) throw new Error(`${kind.path}: ${answer.text}`);
        if (!answer) await setTimeout(50);
      }
      confirmed += 1;
    }
  }

  let kills = 0;
  // 5001 to 5020: all of four digits, so no sum is the beginning of another.
  const sums = Array.from({ length: 20 }, (_, place) => 5001 + place);
  const writing = Promise.all(KINDS.map((kind) => writeAll(kind, sums))).then(() => true);
  // Goes on until all is written and there have been ten kills at least. If the writes end early,
  // the remaining rounds kill a server that has just started.
  for (let isDone = false; !isDone || kills < 10; kills++) {
    // Not after some time: a slow machine would have to start it many more times.
    const last = confirmed + Math.random() * 40;
    // The timer resolves to undefined and `writing` to true, so the comparison tells which came
    // first. A failed write rejects the race and ends the test here.
    while (!isDone && confirmed < last) isDone = (await Promise.race([writing, setTimeout(5)])) === true;
    await server.kill();
    server = await run();
  }
  await writing;

  for (const { login, path, shown, mark } of KINDS) {
    const { text } = await ask(server, cookieOf(login), shown(date));
    // A mark that occurs once splits the text in two, less one is 1. A lost write gives 0, a
    // doubled one 2.
    const counts = sums.map((sum) => text.split(mark(sum)).length - 1);
    // The path stands on both sides only so that a failure says which kind it was.
    expect({ path, counts }).toEqual({ path, counts: sums.map(() => 1) });
  }

  const month = date.slice(0, 7);
  const money = [
    `/api/summary?city=${CITY}&month=${month}`,
    `/api/payroll?city=${CITY}&from=${month}-01&to=${month}-10`,
    `/api/dir-summary?month=${month}`,
  ];
  // `readBoundary` is cut out before comparing. The pattern stops at the first closing brace, so
  // it holds only while that object has no other inside it.
  const read = () =>
    Promise.all(
      money.map(async (path) => (await ask(server, cookieOf("owner"), path)).text.replace(/"readBoundary":{.*?}/, "")),
    );
  const before = await read();
  await server.kill();
  server = await run();
  expect(await read()).toEqual(before);
});

const NEW_PASSWORD = "not-demo-1";

// `openFolder` hands back the stored world only if its `intents` exceed what was seeded. A
// password change must therefore count as work by itself, or the next start would make the demo
// anew with the old password.
test.each<[string, (server: Running, cookie: string) => Promise<{ status: number }>]>([
  [
    "the settings",
    (server, cookie) =>
      ask(server, cookie, "/api/me/password", {
        currentPassword: "demo",
        password: NEW_PASSWORD,
        passwordRepeat: NEW_PASSWORD,
      }),
  ],
  [
    "its own page",
    ({ url }, cookie) => {
      const fields = { currentPassword: "demo", newPassword: NEW_PASSWORD, repeatPassword: NEW_PASSWORD };
      const form = { method: "POST", headers: { cookie }, body: new URLSearchParams(fields) };
      // The redirect is itself the answer to be judged: its status is below 400, as is the 200 of
      // the other way.
      return fetch(`${url}/account/password`, { ...form, redirect: "manual" });
    },
  ],
])("a password changed in %s alone is work that a restart keeps", { timeout: PATIENTLY }, async (_place, change) => {
  let server = await run();
  expect((await change(server, await signIn(server, "manager"))).status).toBeLessThan(400);
  await server.kill();
  server = await run();
  // `signIn` sends the old password, which must no longer bring a cookie.
  expect(await signIn(server, "manager")).toBe("");
  await expect.poll(server.said).toMatch(/manager .*has set another password/);
});

test("a long journal begins again with all that it held", { timeout: PATIENTLY }, async () => {
  const { world } = createServer({ demoPassword: "demo" });
  const data = await openData(folder);
  await data.begin(world);
  // Lifts the count above what `begin` has noted as seeded. Otherwise `openData` would take the
  // demo for untouched and answer no world.
  world.intents += 1;
  const [account] = world.accounts;
  const sizes: number[] = [];
  for (let round = 0; round < 12; round++) {
    const text = String(round).repeat(2000);
    // Every round replaces all 1500 values, so there is a large change to store each time and the
    // journal nears `GROWTH` times its first length.
    Object.assign(account?.prefs ?? {}, Object.fromEntries(Array.from({ length: 1500 }, (_, place) => [place, text])));
    await data.save();
    sizes.push(statSync(file()).size);
  }
  // Appending only lengthens the file, so a size below the one before shows that `begin` has
  // replaced it.
  expect(sizes.some((size, place) => size < (sizes[place - 1] ?? 0))).toBe(true);

  // The folder itself is still held by `data`, so its contents are opened under another path.
  const copy = join(folder, "copy");
  for (const name of ["world.jsonl", "files"]) cpSync(join(folder, name), join(copy, name), { recursive: true });
  expect((await openData(copy)).world?.accounts[0]?.prefs).toEqual(account?.prefs);
});

// Ten lines of 60 million characters exceed the longest string that V8 allows, about 537 million.
// The file can only be read line by line.
test("a journal that no text can hold is read to its end", { timeout: PATIENTLY }, async () => {
  const { world } = createServer({ demoPassword: "demo" });
  const data = await openData(folder);
  await data.begin(world);
  // Has the shape of a journal line: a moment and its changes. All ten lines concern the same
  // record number, so `read` keeps one text for it and not ten.
  const text = JSON.stringify([Date.now(), [[1e9, JSON.stringify(["x".repeat(60_000_000)])]]]);
  const line = lineOf(text);
  const lengthened = join(folder, "copy");
  mkdirSync(lengthened);
  cpSync(join(folder, "files"), join(lengthened, "files"), { recursive: true });
  // The head and the first changes, which `begin` has written. The long lines go behind them.
  const [first = "", second = ""] = readFileSync(file(), "utf8").split("\n");
  const path = join(lengthened, "world.jsonl");
  writeFileSync(path, `${first}\n${second}\n`);
  for (let times = 0; times < 10; times++) appendFileSync(path, line);
  world.intents += 1;
  await data.save();
  // Index 2 is the line that the last `save` appended. At the end of the copy it counts only if
  // the reading gets past all the long ones.
  appendFileSync(path, `${readFileSync(file(), "utf8").split("\n")[2]}\n`);
  expect((await openData(lengthened)).world?.intents).toBe(world.intents);
});

test("the tokens that an earlier version kept are nowhere in the folder after the first start", async () => {
  const { world } = createServer({ demoPassword: "demo" });
  const [account] = world.accounts;
  if (!account) throw new Error("the world has no account");
  const [token, session] = ["a-device-s-own-cookie", openSession(world, account, "", "")];
  // Gives the session its earlier shape, with the token itself and no digest.
  Object.assign(session, { token, tokenDigest: undefined });
  world.intents += 1;
  const earlier = await openData(folder);
  await earlier.begin(world);
  // `begin` has just taken the count as seeded, so only this raise makes the world one that
  // somebody has worked in.
  world.intents += 1;
  await earlier.save();
  const isIn = (path: string) => readFileSync(path, "utf8").includes(token);
  // Without this the absence below would prove nothing.
  expect(isIn(file())).toBe(true);

  const copy = join(folder, "copy");
  for (const name of ["world.jsonl", "files"]) cpSync(join(folder, name), join(copy, name), { recursive: true });
  // Makes `read` put a copy aside as `world.damaged-….jsonl`. That copy holds the token too, so
  // `blotOut` has something to do.
  appendFileSync(join(copy, "world.jsonl"), "a damaged line\n");
  const data = await openData(copy);
  if (!data.world) throw new Error("nobody has worked in the data");
  await data.begin(data.world);
  // The device stays signed in: `hideTokens` has put the digest in the token's place, and the
  // session is found by that.
  expect(sessionUnder(data.world, token)?.account.login).toBe(account.login);
  const stored = readdirSync(copy).filter((name) => name.endsWith(".jsonl"));
  // The three are the journal, the state beside it and the damaged copy. The second is clear only
  // because `begin` calls `setBeside` once more after storing.
  expect([stored.length, stored.filter((name) => isIn(join(copy, name)))]).toEqual([3, []]);
});

test("a card that was kept before it had one of its fields has an empty one from then on", async () => {
  const { world } = createServer({ demoPassword: "demo" });
  const [card] = world.cities[0]?.employees ?? [];
  Reflect.deleteProperty(card ?? {}, "docExpiry");
  const earlier = await openData(folder);
  await earlier.begin(world);
  world.intents += 1;
  await earlier.save();
  const copy = join(folder, "copy");
  for (const name of ["world.jsonl", "files"]) cpSync(join(folder, name), join(copy, name), { recursive: true });
  const { world: kept } = await openData(copy);
  // `completeCards` lays the card's own fields over `BLANK_CARD`, so only the missing one is
  // filled in.
  expect(kept?.cities[0]?.employees[0]).toEqual({ ...card, docExpiry: "" });
});

test("records are found again under the name that an earlier version gave their store", async () => {
  const { world } = createServer({ demoPassword: "demo" });
  const notesIn = (kept?: World) => kept?.cities.map((city) => planOf(city, date).summaryNote);
  // The city's title is in the note, so notes hung on the wrong city would show.
  for (const city of world.cities) planOf(city, date).summaryNote = `дождь: ${city.title}`;
  const earlier = await openData(folder);
  await earlier.begin(world);
  world.intents += 1;
  await earlier.save();
  const copy = join(folder, "copy");
  cpSync(join(folder, "files"), join(copy, "files"), { recursive: true });
  // `nameToday` turns the second into the first: `day-plan` is kept, the file's name goes, and
  // `plansOf` loses its `Of`.
  const [now, before] = ["day-plan.plans", "day-plan/records.ts: plansOf"];
  // Cuts off the 16 digits of the digest and the space. Changed texts need a new digest, or
  // `readLine` would refuse them.
  const texts = readFileSync(file(), "utf8")
    .trim()
    .split("\n")
    .map((line) => line.slice(17));
  // If the name were not there, the replacement below would change nothing and the test would pass
  // for no reason.
  expect(texts.join()).toContain(now);
  writeFileSync(join(copy, "world.jsonl"), texts.map((text) => lineOf(text.replace(now, before))).join(""));
  expect(notesIn((await openData(copy)).world)).toEqual(notesIn(world));
});

/** Of a server whose stores had no names yet: somebody entered an expense and looked at October's payroll. Without its pictures. */
const earlierDemo = brotliDecompressSync(readFileSync(join(import.meta.dirname, "earlier-demo.jsonl.br"))).toString();

// Each case changes the stored text in its own way and names the warning it may bring. In `$11.2`
// the pattern has just one group, so it reads as `$1` followed by 1.2.
test.each<[string, RegExp, (text: string) => string]>([
  ["goes on, unless the seed has changed since", /^$|paid other sums/, (text) => text],
  ["that comes from another seed is set aside", /paid other sums/, (text) => text.replace(/(fortune\D+)1.06/, "$11.2")],
  [
    "whose records are none of today's is set aside",
    /cannot read/,
    (text) => text.replace('"version":1', '"version":0'),
  ],
])("an earlier version's demo %s, and each past month's payroll comes out even", async (_what, warning, made) => {
  mkdirSync(join(folder, "files"), { recursive: true });
  // The names are digests, but `get` reads by name and compares nothing, so empty files are enough
  // to stand for the contents.
  for (const [, name = ""] of earlierDemo.matchAll(/\$(?:file|text)\W+(\w{64})/g))
    writeFileSync(join(folder, "files", name), "");
  writeFileSync(
    file(),
    earlierDemo
      .split("\n")
      .map((text) => lineOf(made(text)))
      .join(""),
  );
  const data = await openData(folder);
  expect(data.warning).toMatch(warning);
  // Either the world was taken up and nothing moved, or there is no world and exactly one folder
  // holds what was set aside.
  expect(readdirSync(folder).filter((name) => name.startsWith("before-"))).toHaveLength(data.world ? 0 : 1);

  // Where the data were set aside, `data.world` is undefined and the sums below are those of a
  // newly made demo.
  const { world } = createServer({ demoPassword: "demo", world: data.world });
  const uneven = world.cities.flatMap((city) =>
    [-2, -3, -4].flatMap((back) => {
      const { rows } = payrollOf(city, payrollRange(addMonthsIso(city.seed.today.slice(0, 7), back), "month"));
      // Even means that the payout is covered exactly: 300 with 200 paid and 100 paid overlapping
      // passes, 299 would be listed.
      return rows.filter(({ payout, paid, paidOverlapping }) => payout !== paid + paidOverlapping);
    }),
  );
  expect(uneven).toEqual([]);
});

const file = () => join(folder, "world.jsonl");
/**
 * Must agree with `lineOf` in journal.ts, but takes a text that is already JSON, so a test can
 * alter it and still have a line that counts.
 */
const lineOf = (text: string) => `${createHash("sha256").update(text).digest("hex").slice(0, 16)} ${text}\n`;
/**
 * Taken once for the whole run, so writing and reading name the same day even if it ends in
 * between.
 */
const date = cityOperationalDateIso("Europe/Moscow");

/**
 * The key follows from the amount: spending the same amount again is the same write repeated, not
 * a second expense.
 */
function spend(server: Running, cookie: string, amount: number) {
  const body = {
    city: CITY,
    date,
    amount,
    category: "Такси",
    comment: `проба ${amount}`,
    clientKey: `spent-${amount}`,
  };
  return ask(server, cookie, "/api/expenses", body);
}

async function spentIn(server: Running, cookie: string): Promise<string[]> {
  const { text } = await ask(server, cookie, `/api/expenses?city=${CITY}&from=${date}&to=${date}&limit=500`);
  return (text.match(/проба \d+/g) ?? []).sort();
}

test("on a full disk a write is refused and not confirmed, and goes through once there is room", {
  timeout: PATIENTLY,
}, async () => {
  let server = await run();
  const cookie = await signIn(server, "manager");
  await spend(server, cookie, 6000);
  await server.kill();

  // Leaves at least 16 KB above the present size: a file of 300,000 bytes gives 293 + 16 = 309.
  server = await run({ roomKb: Math.ceil(statSync(file()).size / 1024) + 16 });
  const stored = ["проба 6000"];
  let last = 6000;
  // Only amounts that were not refused go into `stored`. `last` ends as the first one that was
  // refused with 503.
  for (let isFull = false; !isFull; ) {
    last += 1;
    isFull = (await spend(server, cookie, last)).status === 503;
    if (!isFull) stored.push(`проба ${last}`);
  }
  expect((await spend(server, cookie, last)).text).toContain("Повтори позже");
  // What only the memory holds must not look as if it were safe.
  expect((await ask(server, cookie, `/api/expenses?city=${CITY}`)).status).toBe(503);
  await server.kill();

  server = await run();
  // The list is compared whole: nothing confirmed is missing, and the refused amount has not
  // slipped in.
  expect(await spentIn(server, cookie)).toEqual(stored);
  // The same key as the refused attempt, which must not be remembered as done.
  expect((await spend(server, cookie, last)).status).toBe(200);
  expect(await spentIn(server, cookie)).toEqual([...stored, `проба ${last}`]);
});

test("a folder that cannot be used is named and left alone", { timeout: PATIENTLY }, async () => {
  let server = await run();
  const cookie = await signIn(server, "manager");
  for (const amount of [7001, 7002, 7003]) await spend(server, cookie, amount);
  expect(await start()).toContain("Another server works with the data");
  await server.kill();

  // Only the lines before the damaged one can be trusted.
  const lines = readFileSync(file(), "utf8").split("\n");
  const damagedAt = lines.findIndex((line) => line.includes("проба 7002"));
  // The text changes and its digest does not, so `readLine` refuses the line. `read` stops there,
  // which also loses 7003 behind it.
  const damaged = lines.with(damagedAt, lines[damagedAt]?.replace("7002", "7000") ?? "").join("\n");
  writeFileSync(file(), damaged);
  server = await run();
  await expect.poll(server.said).toContain("The data are damaged");
  expect(await spentIn(server, cookie)).toEqual(["проба 7001"]);
  await server.kill();
  // Nor does the next start take it away.
  server = await run();
  const [kept = ""] = readdirSync(folder).filter((name) => name.startsWith("world.damaged-"));
  expect(readFileSync(join(folder, kept), "utf8")).toBe(damaged);
  await server.kill();

  // One more character shifts the first line against its digest. Without a head there is nothing
  // to go on from, so the start is refused and the file stays as it is.
  writeFileSync(file(), `x${readFileSync(file(), "utf8")}`);
  const spoilt = readFileSync(file(), "utf8");
  expect(await start()).toMatch(/damaged at its beginning.*world\.before\.jsonl/s);
  expect(readFileSync(file(), "utf8")).toBe(spoilt);

  // A missing journal with an earlier state beside it is no first start: making a new demo would
  // hide that there were data.
  rmSync(file());
  expect(await start()).toMatch(/is missing.*world\.before\.jsonl/s);

  writeFileSync(file(), spoilt);
  server = await run({ options: "--new" });
  expect(await spentIn(server, await signIn(server, "manager"))).toEqual([]);
  const [aside = ""] = readdirSync(folder).filter((name) => name.startsWith("before-"));
  // The damaged journal has been moved, not rewritten, so it is found character for character in
  // the folder set aside.
  expect(readFileSync(join(folder, aside, "world.jsonl"), "utf8")).toBe(spoilt);
});
