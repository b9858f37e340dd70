// Chromium with an empty profile on disk, driven over its bare debugging pipe. The test runner would watch the page's
// requests and console, and on a slowed processor that watching alone adds hundreds of milliseconds to a visit.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable, Writable } from "node:stream";
import { asRecord, asText, parseJson } from "../../lib/parse";
import { launchOptions } from "../chromium.mjs";

/**
 * Resolves with the answer's result. Rejects when Chromium answers with an error, or gives no
 * answer within ANSWER_LIMIT_MS.
 */
export type Send = (method: string, params?: object) => Promise<Record<string, unknown>>;

const FLAGS = [
  "--headless",
  "--remote-debugging-pipe",
  "--no-sandbox",
  "--no-first-run",
  "--password-store=basic",
  "--disable-extensions",
  "--disable-field-trial-config",
  "--disable-dev-shm-usage",
  // The whole page has to fit: a change outside the window is never presented, and its key would seem to hang.
  "--window-size=1440,1100",
];
const ANSWER_LIMIT_MS = 120_000;

export function launchBrowser() {
  const { executablePath, args } = launchOptions();
  if (!executablePath) throw new Error("bench: Chromium was not found; name it in CHROMIUM_PATH");
  const profile = mkdtempSync(join(tmpdir(), "tarkel-bench-profile-"));
  const child = spawn(executablePath, [...FLAGS, ...args, `--user-data-dir=${profile}`, "about:blank"], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
  });
  // Chromium reads commands from descriptor 3 and writes answers to descriptor 4, hence the two
  // pipes after the three ignored streams.
  const [, , , commands, answers] = child.stdio;
  if (!(commands instanceof Writable && answers instanceof Readable)) throw new Error("bench: Chromium has no pipe");
  // Listened for from the start: an exit that came before `close` would otherwise be missed, and
  // waiting for it would never end.
  const exited = once(child, "exit");

  const awaited = new Map<unknown, (answer: Record<string, unknown>) => void>();
  let lastId = 0;
  let unfinished = "";
  answers.setEncoding("utf8").on("data", (text) => {
    // A zero byte ends each message, but a chunk can stop anywhere. From `{"id":1}\0{"id"` the
    // first part is handled and `{"id"` waits for the next chunk.
    const messages = (unfinished + text).split("\0");
    unfinished = messages.pop() ?? "";
    // Events carry no id, so they find nobody waiting and are dropped.
    for (const answer of messages.map((message) => asRecord(parseJson(message)))) awaited.get(answer.id)?.(answer);
  });

  // All sessions share one pipe and one counter, so an id is enough to find the caller. Without a
  // sessionId, JSON leaves the field out and the command goes to the browser itself.
  const session =
    (sessionId?: string): Send =>
    (method, params) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        const limit = setTimeout(() => reject(new Error(`bench: ${method} got no answer`)), ANSWER_LIMIT_MS).unref();
        awaited.set(id, ({ result, error }) => {
          awaited.delete(id);
          clearTimeout(limit);
          if (error) reject(new Error(`bench: ${method}: ${asText(asRecord(error).message)}`));
          else resolve(asRecord(result));
        });
        commands.write(`${JSON.stringify({ id, sessionId, method, params })}\0`);
      });
  const send = session();

  return {
    send,
    async newTab(): Promise<{ send: Send; close(): Promise<unknown> }> {
      const { targetId } = await send("Target.createTarget", { url: "about:blank" });
      const { sessionId } = await send("Target.attachToTarget", { targetId, flatten: true });
      return { send: session(asText(sessionId)), close: () => send("Target.closeTarget", { targetId }) };
    },
    async close(): Promise<void> {
      // The browser may be gone before it answers, so its exit also ends this wait.
      await Promise.race([send("Browser.close"), exited]);
      await exited;
      // Only after the exit, because a running browser still writes to its profile.
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
