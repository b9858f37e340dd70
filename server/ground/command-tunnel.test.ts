/*
 * Sends JSON writes through the command tunnel of a server started in the same process and checks
 * what comes back. `packetsOf` cuts a body into numbered packets, and `send` delivers one of them
 * in the header of a GET. Each test case starts its own server, so the fixed packet id never meets
 * another case's command.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { type Fetch, startInProcess, TEST_DATE } from "../in-process";

function packetsOf(path: string, body: object) {
  const bytes = Buffer.from(JSON.stringify(body));
  const sha256 = createHash("sha256").update(bytes).digest("hex");
  const count = Math.ceil(bytes.length / 2048);
  return Array.from({ length: count }, (_unused, index) => {
    const chunk = bytes.subarray(index * 2048, (index + 1) * 2048).toString("base64url");
    return { id: "ab".repeat(16), method: "POST", path, index, count, sha256, chunk };
  });
}

async function send(fetch: Fetch, packet: object | undefined) {
  const headers = { "X-Tarkel-Command": Buffer.from(JSON.stringify(packet)).toString("base64url") };
  return (await fetch("/api/cdn-command", { headers })).json();
}

/**
 * Each of the 1500 letters takes two bytes in UTF-8, so the JSON is a little over 3000 bytes: more
 * than one chunk of 2048, less than two.
 */
const report = { business_day_id: `d1-${TEST_DATE}`, cash: 100, issues: "я".repeat(1500) };

test("a command in two packets runs once, however often they are sent", async () => {
  const server = startInProcess();
  const fetch = server.connect("manager");
  const [first, second] = packetsOf("/api/work-day/report", report);
  const cursor = server.world.cursor;

  expect(await send(fetch, first)).toMatchObject({ staged: true });
  const [completion, twin] = await Promise.all([send(fetch, second), send(fetch, second)]);
  expect(completion).toMatchObject({ complete: true, status: 200, body: btoa('{"ok":true}') });
  expect([twin, await send(fetch, first)]).toEqual([completion, completion]);

  expect(server.world.cursor).toBe(cursor + 1);
  const stored = await server.api("manager").get(`/api/work-day/report?day_id=${report.business_day_id}`);
  expect(stored.body).toMatchObject({ report });
});

// The tunnel itself reports completion; 403 is the status of the write inside.
test("the tunnel is no way around the rights", async () => {
  const [packet] = packetsOf("/api/work-day/report", { ...report, issues: "" });
  expect(await send(startInProcess().connect("observer"), packet)).toMatchObject({ complete: true, status: 403 });
});

// The wrong digest shows only when the body is put together, and the command is then dropped. The
// others fail while the packet is read: the path resolves to /logout, GET is not accepted, and
// index 1 lies outside a count of 1.
test.each([{ sha256: "0".repeat(64) }, { path: "/api/../logout" }, { method: "GET" }, { index: 1 }])(
  "a packet with %o is refused and leaves its id free",
  async (damage) => {
    const fetch = startInProcess().connect("manager");
    const [packet] = packetsOf("/api/user-prefs", { prefs: {} });
    expect(await send(fetch, { ...packet, ...damage })).toMatchObject({ errorCode: "CDN_INVALID_COMMAND" });
    expect(await send(fetch, packet)).toMatchObject({ complete: true, status: 200 });
  },
);

test("a new session cookie reaches the device but not the page's scripts", async () => {
  const fetch = startInProcess().connect("photographer");
  const [packet] = packetsOf("/api/my/password", { password: "12345678", password_repeat: "12345678" });
  const completion = await send(fetch, packet);
  expect(completion.status).toBe(200);
  expect(JSON.stringify(completion.headers)).not.toMatch(/cookie/i);
  expect((await fetch("/api/me")).status).toBe(200);
});
