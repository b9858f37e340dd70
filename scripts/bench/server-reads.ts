// How long the local server takes over the large world's reads, and how much memory all of them need together.
// `bench.ts` runs this file in a process of its own, or the browser's and the builder's memory would count.
import { cityDateIso } from "../../lib/domain/dates";
import { ROUTES } from "../../server/domains";
import { type Fetch, startInProcess } from "../../server/in-process";
import { median } from "./measures";

const LOGINS = ["owner", "manager", "photographer"];
const WARM_CALLS = 3;
/** It packs a month of the whole network into one file, which nobody calls a read. */
const BACKUP = "/api/export/backup/download";

export interface ServerReads {
  count: number;
  medianMs: number;
  worstMs: number;
  worst: string;
  backupMs: number;
  peakMegabytes: number;
}

/** The addresses of all reads that answer with no more than a city, a date and a month. Afterwards they are warm. */
export async function warmReads(fetch: Fetch, city: string, today: string): Promise<string[]> {
  const named = {
    city,
    date: today,
    month: today.slice(0, 7),
    period: "month",
    from: `${today.slice(0, 7)}-01`,
    to: today,
  };
  const addresses: string[] = [];
  for (const { method, path } of ROUTES) {
    if (method !== "GET" || path.includes(":")) continue;
    const address = `${path}?${new URLSearchParams(named)}`;
    const reply = await fetch(address);
    await reply.arrayBuffer();
    if (reply.status === 200) addresses.push(address);
  }
  return addresses;
}

async function measureReads(): Promise<ServerReads> {
  const server = startInProcess({ size: "large" });
  const [city] = server.world.cities;
  if (!city) throw new Error("bench: the world has no city");
  const times: { name: string; ms: number }[] = [];
  for (const login of LOGINS) {
    const fetch = server.connect(login);
    const today = cityDateIso(city.timezone, new Date(server.world.now()));
    for (const address of await warmReads(fetch, city.code, today)) {
      const calls: number[] = [];
      for (let call = 0; call < WARM_CALLS; call++) {
        const start = performance.now();
        await (await fetch(address)).arrayBuffer();
        calls.push(performance.now() - start);
      }
      times.push({ name: `${login}: ${address.split("?")[0]}`, ms: median(calls) });
    }
  }
  const [backup, reads] = [true, false].map((wanted) => times.filter(({ name }) => name.endsWith(BACKUP) === wanted));
  const worst = reads?.reduce((slowest, read) => (read.ms > slowest.ms ? read : slowest));
  return {
    count: reads?.length ?? 0,
    medianMs: median(reads?.map(({ ms }) => ms) ?? []),
    worstMs: worst?.ms ?? Number.NaN,
    worst: worst?.name ?? "",
    backupMs: backup?.[0]?.ms ?? Number.NaN,
    peakMegabytes: process.resourceUsage().maxRSS / 1000,
  };
}

if (process.argv[1] === import.meta.filename) console.log(JSON.stringify(await measureReads()));
