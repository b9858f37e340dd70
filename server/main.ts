// The local CRM server. Settings: PORT, HOST, DEMO_PASSWORD, WORLD=large, DIST_DIR, DATA_DIR, MAP_KEY, TEST_MODE=1.
import { networkInterfaces } from "node:os";
import { setImmediate } from "node:timers/promises";
import { errorMessage } from "../lib/parse";
import { createServer } from "./create-server";
import { passwordMatches } from "./ground/passwords";
import { recordHistory } from "./history/seed";
import { type KeptData, openData } from "./node/kept";
import { listen } from "./node/listen";
import { siteFiles } from "./node/site-files";
import { recallHistory } from "./summary/recall";
import { withRemoteSwitches } from "./testing/remote-switches";
import { createTestServer } from "./testing/test-server";

/**
 * The default holds only where DATA_DIR is not set at all. Set to nothing it stays empty, and then
 * no data is kept.
 */
const { PORT, HOST, DEMO_PASSWORD, WORLD, DIST_DIR, DATA_DIR = "data", MAP_KEY, TEST_MODE } = process.env;
const testMode = TEST_MODE === "1";
const port = Number(PORT || 8080);
const options = {
  demoPassword: DEMO_PASSWORD || "demo",
  size: WORLD === "large" ? "large" : "usual",
  site: siteFiles(DIST_DIR || "dist"),
  mapKey: MAP_KEY,
  push: (request: Request) => fetch(request),
} as const;

/** What another device can open, where the server listens for all of them. */
function addressInNetwork(url: string): string {
  // Only a server bound to every interface can be reached at another of its addresses. Otherwise,
  // or where no outside IPv4 address is found, the listener's own URL is shown.
  const isForAll = ["0.0.0.0", "::"].includes(HOST ?? "");
  const own = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  const { address } = own.find(({ internal, family }) => !internal && family === "IPv4") ?? {};
  return isForAll && address ? `http://${address}:${new URL(url).port}` : url;
}

/**
 * The order matters: the world is filled first, then keeping begins, and only then does the server
 * listen. No request can so meet a world without its history, or change one that is not yet being
 * kept.
 */
async function start(data?: KeptData): Promise<void> {
  const world = data?.world;
  const server = testMode
    ? withRemoteSwitches(createTestServer({ ...options, now: Date.now() }))
    : createServer({ ...options, world });
  // A world from kept data already has its past, so only a new one of usual size gets the demo
  // history. A refused step is reported and the start goes on.
  if (options.size === "usual" && !world) {
    for (const refusal of await recordHistory(server))
      console.error(`server: the demo history lacks a step: ${refusal}`);
  }
  await data?.begin(server.world);
  const { url } = await listen(server, { host: HOST || undefined, port, data });

  // A password from the environment is mentioned by its variable and not printed.
  const password = DEMO_PASSWORD ? "the password from DEMO_PASSWORD" : `the password "${options.demoPassword}"`;
  const accounts = server.world.accounts.filter(({ isClosed }) => !isClosed);
  // In kept data people may have changed their passwords, so each open account is tried. The
  // answers stand in the order of `accounts`, which the loop below relies on.
  const areOpened = await Promise.all(
    accounts.map((account) => passwordMatches(options.demoPassword, account.password)),
  );
  const isForNobody = !areOpened.includes(true);
  const signIn = isForNobody
    ? `Each signs in with their own password. In kept data ${password} is nobody's`
    : `Sign in with ${password} as`;
  console.log(`\nTarkel Operations is at ${addressInNetwork(url)}\n\n${signIn}:`);
  for (const [place, { login, fullName }] of accounts.entries())
    console.log(
      `  ${login.padEnd(15)}${fullName}${areOpened[place] || isForNobody ? "" : " (has set another password)"}`,
    );
  // Browsers accept no IP address as the name a passkey belongs to, hence the hint with localhost.
  if (!HOST) console.log(`\nPasskeys need a host name: to try them, open ${url.replace("127.0.0.1", "localhost")}`);
  if (testMode) console.log(`\nTest switches answer under ${url}/__test/ on loopback.`);
  if (data) {
    const begun = world ? `go on since ${new Date(data.since).toLocaleString("ru-RU")}` : "begin anew";
    console.log(`\nThe data in ${DATA_DIR}/ ${begun}. To set them aside: npm start -- --new`);
  }
  if (data?.warning) console.error(`\n${data.warning}`);
  // Runs once the server already listens; the callback gives way to the event loop, so requests
  // are answered in between.
  if (options.size === "large") await recallHistory(server.world, () => setImmediate());
}

try {
  // Test servers and large worlds start afresh every time and leave the data directory alone.
  const isKept = DATA_DIR && !testMode && options.size === "usual";
  await start(isKept ? await openData(DATA_DIR, { isNew: process.argv.includes("--new") }) : undefined);
} catch (error) {
  console.error(`The server cannot start: ${errorMessage(error)}`);
  // Setting the code instead of exiting lets the message be written out before the process ends.
  process.exitCode = 1;
}
