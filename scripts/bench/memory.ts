import { sleep } from "../../lib/async";
import { asNumber, asRecords } from "../../lib/parse";
import type { Send } from "./browser";

/** In a row. What one collection finds dead can hold more, which only a later one takes. */
const IDLE_COLLECTIONS = 8;
const MOST_COLLECTIONS = 30;
const COLLECTION_GAP_MS = 250;

export async function metrics(send: Send): Promise<(name: string) => number> {
  await send("Performance.enable");
  const known = asRecords((await send("Performance.getMetrics")).metrics);
  return (name) => asNumber(known.find((metric) => metric.name === name)?.value, Number.NaN);
}

/** What the page still holds once collecting frees no more nodes and listeners. */
export async function heldMemory(send: Send) {
  let [nodes, listeners, megabytes] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, 0];
  for (let idle = 0, count = 0; idle < IDLE_COLLECTIONS && count < MOST_COLLECTIONS; count++) {
    await send("HeapProfiler.collectGarbage");
    await sleep(COLLECTION_GAP_MS);
    const figure = await metrics(send);
    const isLess = figure("Nodes") < nodes || figure("JSEventListeners") < listeners;
    idle = isLess ? 0 : idle + 1;
    nodes = Math.min(nodes, figure("Nodes"));
    listeners = Math.min(listeners, figure("JSEventListeners"));
    megabytes = figure("JSHeapUsedSize") / 1e6;
  }
  return { megabytes, nodes, listeners };
}
