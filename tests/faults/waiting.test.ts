// What waits on a device, while something happens to the city that it is for. What may go out does so by itself; the rest is
// shown to its person with all that they have typed.
import { expect, test } from "vitest";
import { globals } from "../../lib/globals";
import { cityByCode } from "../../server/ground/rights";
import type { City } from "../../server/ground/world";
import { leadsOf } from "../../server/hiring/records";
import { tasksIn, tasksOf } from "../../server/tasks/records";
import { aliasesOf } from "../../server/team/aliases";
import { leaveWaiting } from "./waiting";

/**
 * Each device here starts with OWN and OTHER and its entries are made for OWN. NEW comes in solely
 * as a later grant.
 */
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

/**
 * Ends when the outbox is idle and, by the flag, either nothing is left or nothing still waits.
 * With isLeft, a row that shows its error counts as over. Without it such a row keeps the poll
 * going until the minute has passed.
 */
async function settle({ outbox, left }: Device, isLeft = false): Promise<void> {
  const isOver = async () => {
    const states = Object.values(await left());
    return !outbox.OFFLINE.syncing && (isLeft ? !states.includes("waits") : !states.length);
  };
  // The catch makes running out of time an ordinary return, so that the expectations after it can
  // show which entries remain and why, not a bare false.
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
    // The first step is taken while the device is offline, so it meets the change on connecting. A
    // later step finds it online and has to ask for the cities anew.
    for (const [place, cities] of steps.entries()) {
      server.account("manager").cities = cities;
      if (place) void globals.refreshCities();
      else device.setOnline(true);
      // Judged by the step and not by the event: after [OTHER] the entries must stop waiting with
      // an error, after [OWN, OTHER] they must be gone.
      await settle(device, !cities.includes(OWN));
    }
    expect(outbox.OFFLINE.paused).toBe(false);
    if (!isLeft) return expect(await device.left()).toEqual({});

    expect(arrived).toEqual([]);
    // The rows are keyed by name, so two rows of one name would count as one and fail here.
    expect(Object.keys(await device.left())).toHaveLength(entries.length);
    // The actor is left out of the comparison. Every other field must be just as it was when the
    // entry was made, and in the same order.
    const typed = (rows: typeof entries) => rows.map(({ body: { expectedActor, ...fields } }) => fields);
    expect(typed(await outbox.queueRecords())).toEqual(typed(entries));
  },
  120_000,
);

/** What colleagues have done meanwhile to every lead, task and person of the city. The new tasks are for such a person. */
const RECORDS: Readonly<Record<string, (home: City, away: City) => unknown>> = {
  deleted(home) {
    for (const records of [leadsOf(home), tasksOf(home.world), home.employees]) records.splice(0);
  },
  closed(home) {
    for (const lead of leadsOf(home)) lead.status = "refused";
    // The revision goes up with the status, so the task is past the revision that it had when the
    // device read it.
    for (const task of tasksIn(home)) Object.assign(task, { status: "cancelled", revision: task.revision + 1 });
    for (const person of home.employees) person.status = "fired";
  },
  moved(home, away) {
    for (const task of tasksIn(home)) Object.assign(task, { city: away, revision: task.revision + 1 });
    // What splice takes out is pushed straight in, so a lead stands in one city's list and not in
    // both.
    leadsOf(away).push(...leadsOf(home).splice(0));
    away.employees.push(...home.employees.splice(0));
  },
  merged(home) {
    // The last card becomes the main one: of [A, B, C] the city keeps [C], while B and A become
    // aliases that point to C. The tasks of waiting.ts are given to the first card, which is thus
    // merged away wherever there are two or more.
    const [main, ...others] = home.employees.splice(0).reverse();
    if (!main) throw new Error("Nobody works there");
    home.employees.push(main);
    for (const card of others) aliasesOf(home.world).set(card.id, { card, mainId: main.id });
    for (const task of tasksIn(home)) task.employeeId = main.id;
  },
};

/** As its person finds it on the device. */
async function cardsInQueue(): Promise<(string | null)[]> {
  await globals.openDeviceQueue();
  return [...document.querySelectorAll("#deviceQueueDialog article")].map(({ textContent }) => textContent);
}

test.each(Object.entries(RECORDS))(
  "what waits arrives or can be read and used elsewhere when its record was %s",
  async (_name, happen) => {
    const device = await leaveWaiting([OWN, OTHER], OWN);
    const { server, entries, outbox } = device;
    // The records change before the network is back, so each entry was made on what is no longer
    // so.
    happen(cityByCode(server.world, OWN), cityByCode(server.world, OTHER));
    device.setOnline(true);
    await settle(device, true);
    expect(Object.values(await device.left())).not.toContain("waits");

    const accepted = server.switches.requests({ method: "WRITE" }).filter(({ status = 0 }) => status < 300);
    // The client key ties a write to its entry. Whatever was not accepted must still be in the
    // queue, one for one.
    const arrived = new Set(accepted.map(({ body }) => body.clientKey));
    const left = entries.filter(({ body }) => !arrived.has(body.clientKey));
    expect((await outbox.queueRecords()).map(({ id }) => id).sort()).toEqual(left.map(({ id }) => id).sort());
    await expect.poll(cardsInQueue).toHaveLength(left.length);
    const cards = await cardsInQueue();
    for (const { body } of left) {
      // An entry without typed text, such as a status edit, gives an empty string, and then any
      // card with one of the two buttons will do. The lookahead keeps "task-create" from being
      // found in the card of "task-create-files".
      const typed = JSON.stringify(body).match(/Набрано: [\w-]+/)?.[0] ?? "";
      expect(cards).toContainEqual(
        expect.stringMatching(new RegExp(`${typed}(?!-).*(Скопировать текст|Изменить)`, "s")),
      );
    }
  },
  120_000,
);
