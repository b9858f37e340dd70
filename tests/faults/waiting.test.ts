// What waits on a device, while something happens to the city that it is for. What may go out does so by itself; the rest is
// shown to its person with all that they have typed.
import { expect, test } from "vitest";
import { globals } from "../../lib/globals";
import { leaveWaiting } from "./waiting";

const [OWN, OTHER, NEW] = ["severogorsk", "primorsk", "kedrovsk"];
const PATIENTLY = { timeout: 60_000, interval: 100 };

type Device = Awaited<ReturnType<typeof leaveWaiting>>;

/** Each step is the cities that the person has from then on. The page hears of them by itself, or at its next minute. */
const EVENTS: Readonly<Record<string, { steps: string[][]; isLeft?: true }>> = {
  "another city is granted": { steps: [[OWN, OTHER, NEW]] },
  "another city is taken away": { steps: [[OWN]] },
  "its own city is taken away": { steps: [[OTHER]], isLeft: true },
  "its own city is taken away and granted again": { steps: [[OTHER], [OWN, OTHER]] },
};

async function settle({ outbox, left }: Device, isLeft = false): Promise<void> {
  const isOver = async () => {
    const states = Object.values(await left());
    return !outbox.PWA.syncing && (isLeft ? !states.includes("waits") : !states.length);
  };
  await expect
    .poll(isOver, PATIENTLY)
    .toBe(true)
    .catch(() => undefined);
}

test.each(Object.entries(EVENTS))(
  "%s while one of every kind waits",
  async (_name, { steps, isLeft }) => {
    const device = await leaveWaiting([OWN, OTHER], OWN);
    const { server, entries, outbox, arrived } = device;
    for (const [place, cities] of steps.entries()) {
      server.account("manager").cities = cities;
      if (place) void globals.refreshCities();
      else device.setOnline(true);
      await settle(device, !cities.includes(OWN));
    }
    expect(outbox.PWA.paused).toBe(false);
    if (!isLeft) return expect(await device.left()).toEqual({});

    expect(arrived).toEqual([]);
    expect(Object.keys(await device.left())).toHaveLength(entries.length);
    const typed = (rows: typeof entries) => rows.map(({ body: { expectedActor, ...fields } }) => fields);
    expect(typed(await outbox.pwaQueueRecords())).toEqual(typed(entries));
  },
  120_000,
);
