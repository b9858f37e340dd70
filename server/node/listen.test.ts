// What only a real connection shows: most tests call the server in their own process.
import { createHash } from "node:crypto";
import { type IncomingMessage, request } from "node:http";
import { connect } from "node:net";
import { json } from "node:stream/consumers";
import { setTimeout } from "node:timers/promises";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createServer } from "../create-server";
import { passwordMatches } from "../ground/passwords";
import { isSignedIn, noCity } from "../ground/rights";
import { write } from "../ground/route";
import { newToken, openSession } from "../ground/sessions";
import type { Account } from "../ground/world";
import { listen } from "./listen";

/**
 * The setup makes one route for each of these, and the first test runs once per entry.
 */
const METHODS = ["POST", "PUT", "PATCH", "DELETE"] as const;

/**
 * Bodies that reached a route's `apply`, in order and emptied before each test. An empty list at
 * the end proves that a refused request changed nothing.
 */
let applied: unknown[];
let port: string;
let headers: Record<string, string>;
let account: Account;
/** Answers how the disk takes the next record. */
let save: () => Promise<void>;

beforeEach(async () => {
  applied = [];
  const routes = METHODS.map((method) =>
    write(`${method} /api/memos`, {
      who: isSignedIn,
      find: noCity,
      // The client key is taken out, so that `applied` compares with just the fields a test has
      // sent.
      apply({ body: { clientKey: _, ...body } }) {
        applied.push(body);
        return { ok: true, method };
      },
    }),
  );
  const site = { text: async () => "{{MESSAGE}}", serve: async () => undefined };
  const server = createServer({ demoPassword: "demo", extra: { routes }, site });
  const [first] = server.world.accounts;
  if (!first) throw new Error("the world has no account");
  account = first;
  save = async () => undefined;
  // Raised before the disk is asked and lowered only after it has taken the record. A rejected
  // `save` therefore leaves it up, and the next request under /api must first get the backlog
  // stored.
  let isBehind = false;
  const data = {
    saveSoon: () => undefined,
    isBehind: () => isBehind,
    async save() {
      isBehind = true;
      // Looks up the outer `save` at each call, so a test can fill or free the disk while the
      // server runs.
      await save();
      isBehind = false;
    },
  };
  const { url, close } = await listen(server, { data });
  onTestFinished(close);
  port = new URL(url).port;
  // The session is opened directly in the world, so no sign-in request comes before the test's
  // own.
  headers = { Cookie: `tarkel_session=${newToken(openSession(server.world, account, "", ""))}` };
});

async function send(method: string, more: Record<string, string> = {}, ...chunks: (string | Uint8Array)[]) {
  // Without an agent each request has its own connection, and none inherits one that the server
  // has hung up.
  const sending = request({ port, method, path: "/api/memos", headers: { ...headers, ...more }, agent: false });
  const answered = new Promise<IncomingMessage>((resolve) => sending.on("response", resolve));
  // The server may answer, and hang up, before all is sent.
  sending.on("error", () => {});
  for (const chunk of chunks) sending.write(chunk);
  sending.end();
  const answer = await answered;
  return { status: answer.statusCode, body: await json(answer) };
}

test.each(METHODS)("%s is heard without a body, with one of a known length, and in pieces", async (method) => {
  const body = JSON.stringify({ text: "Привет" });
  // Counted in bytes, since each Cyrillic letter takes two: this body has 17 characters but 23
  // bytes. A length of 17 would cut the JSON off.
  const length = { "Content-Length": String(Buffer.byteLength(body)) };
  const accepted = { status: 200, body: { ok: true, method } };
  expect(await send(method)).toMatchObject(accepted);
  expect(await send(method, { "Content-Length": "0" })).toMatchObject(accepted);
  expect(await send(method, length, body)).toMatchObject(accepted);
  // The cut after nine characters falls just behind the quote that opens the value, so neither
  // piece is JSON by itself.
  expect(await send(method, { "Transfer-Encoding": "chunked" }, body.slice(0, 9), body.slice(9))).toMatchObject(
    accepted,
  );
  // Both requests without a body arrive as an empty object, not as an error.
  expect(applied).toEqual([{}, {}, { text: "Привет" }, { text: "Привет" }]);
});

test("a method that no route has is answered as unknown", async () => {
  expect(await send("OPTIONS")).toMatchObject({ status: 404, body: { code: "UNKNOWN_ENDPOINT" } });
});

test("a body that is too large is refused, whether or not it tells its length", async () => {
  const tooLarge = { status: 413, body: { error: "Запрос слишком большой" } };
  // Only one byte follows the announced 99,000,000, so the refusal has to come from the header
  // alone.
  expect(await send("POST", { "Content-Length": "99000000" }, "{")).toMatchObject(tooLarge);
  const megabyte = new Uint8Array(1024 * 1024).fill(32);
  // The same megabyte of spaces 91 times makes 95,420,416 bytes. As no length is told, the excess
  // shows only while the body is being read.
  const chunks = Array.from({ length: 91 }, () => megabyte);
  expect(await send("POST", { "Transfer-Encoding": "chunked" }, ...chunks)).toMatchObject(tooLarge);
  expect(applied).toEqual([]);
});

test("a request that breaks off in the middle changes nothing and is no fault of the server", async () => {
  const complaint = vi.spyOn(console, "error");
  const head = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
  // The first promises 20 bytes and sends 8. The second sends a whole chunk of 8 but never the
  // empty chunk that ends a body.
  for (const begun of ['Content-Length: 20\r\n\r\n{"text":', 'Transfer-Encoding: chunked\r\n\r\n8\r\n{"text":\r\n']) {
    const socket = connect(Number(port), "127.0.0.1");
    socket.write(`POST /api/memos HTTP/1.1\r\nHost: localhost\r\n${head.join("")}${begun}`);
    // Gives the server time to start on the request before the connection goes.
    await setTimeout(50);
    socket.destroy();
  }
  expect((await send("POST")).status).toBe(200);
  // The one entry comes from the complete request just above, which also shows that the server
  // still answers.
  expect(applied).toEqual([{}]);
  expect(complaint).not.toHaveBeenCalled();
});

/** As a page sends it where only GET requests pass. */
function packet(): Record<string, string> {
  // The sum is taken over the plain body, while the chunk carries it in base64. One chunk, index 0
  // of 1, holds it all.
  const [chunk, sha256] = [btoa("{}"), createHash("sha256").update("{}").digest("hex")];
  const command = { id: "0".repeat(32), method: "POST", path: "/api/memos", sha256, index: 0, count: 1, chunk };
  return { "X-Tarkel-Command": btoa(JSON.stringify(command)) };
}

// The first two lie outside /api and /auth, where a 303 is what has to be stored first. The third
// is a GET, and counts as a write only for its X-Tarkel-Command header.
test.each<[string, string, () => RequestInit]>([
  ["a sign-out", "/logout", () => ({ method: "POST" })],
  ["a picture from the share sheet", "/share-receiver", () => ({ method: "POST", body: new FormData() })],
  ["a write that travels as a read", "/api/cdn-command", () => ({ headers: packet() })],
])("%s is confirmed once the disk has it", async (_what, path, init) => {
  vi.spyOn(console, "error").mockReturnValue();
  const ask = async () => {
    const { headers: more, ...rest } = init();
    // If redirects were followed, the status would be that of the next page and not of the answer
    // under test.
    const options: RequestInit = { ...rest, headers: { ...headers, ...more }, redirect: "manual" };
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, options);
    return [answer.status, await answer.text()];
  };
  save = () => Promise.reject(new Error("no space left"));
  expect(await ask()).toEqual([503, expect.stringContaining("Повтори позже")]);
  save = async () => undefined;
  expect(await ask()).toEqual([expect.toSatisfy((status) => status < 400), expect.anything()]);
});

test("a full disk takes neither the old password nor the sign-in of whoever sets a new one", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const change = async (path: string, fields: Record<string, string>) => {
    const body = new URLSearchParams({ currentPassword: "demo", ...fields });
    // The form page gets its fields form-encoded, the settings endpoint gets the same ones as
    // JSON.
    const sent = path.startsWith("/api") ? JSON.stringify(Object.fromEntries(body)) : body;
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method: "POST", headers, body: sent });
    const [cookie] = answer.headers.getSetCookie();
    // Taken from a failed answer too, as a browser would do. The last request of the test depends
    // on it.
    if (cookie) headers = { Cookie: cookie };
    return answer.text();
  };
  const own = { newPassword: "not-demo-1", repeatPassword: "not-demo-1" };
  const inSettings = { password: "not-demo-2", passwordRepeat: "not-demo-2" };

  save = () => Promise.reject(new Error("no space left"));
  expect(await change("/account/password", own)).toContain("Повтори позже");
  expect(await change("/api/me/password", inSettings)).toContain("Повтори позже");
  // The memory is still behind, so this is refused before its route runs, and `applied` stays
  // empty.
  expect(await send("POST")).toMatchObject({ status: 503 });
  expect([applied, await passwordMatches("demo", account.password)]).toEqual([[], true]);

  // The disk is found full only by the change itself.
  save = async () => undefined;
  // This stores the backlog, so the next change gets as far as its route and fails only when its
  // own result is saved.
  expect((await send("POST")).status).toBe(200);
  save = () => Promise.reject(new Error("no space left"));
  await change("/api/me/password", inSettings);
  save = async () => undefined;
  // Passes only if the refused change still handed over a cookie that the server knows.
  expect((await send("POST")).status).toBe(200);
});
