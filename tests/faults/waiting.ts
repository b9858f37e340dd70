// Every kind of entry that may wait on the device, each made as its screen makes it, without a network.
import type { HiringCard } from "../../contracts/hiring";
import type { OutboxEntry, OutboxKind, WriteBody } from "../../contracts/outbox";
import { OPERATIONS, operationDomain, routesOf } from "../../lib/domain/offline-catalogue";
import { globals } from "../../lib/globals";
import { newClientKey } from "../../lib/net/client-key";
import { asRecords, asText } from "../../lib/parse";
import { shownEntries } from "../../modules/offline/outbox/queue";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { createCatalogueDomain, sourceOf } from "../../server/testing/catalogue-domain";
import { mountScreen } from "../support/mount-screen";

/**
 * Keeps the first operation of each domain: for operations of the domains a, a, b the places 0 and
 * 2 stay.
 */
const COMMANDS = [...OPERATIONS].filter(
  (name, place, all) => all.findIndex((other) => operationDomain(other) === operationDomain(name)) === place,
);
/** The first bytes of a picture are all that its type is told by. */
const PICTURE = Uint8Array.of(0xff, 0xd8, 0xff, 0xe0, 0, 16, 74, 70, 73, 70, 0, 1);
/** As of a document; to the others it is one like any. */
const ID = "1".repeat(32);
const photo = () => new File([PICTURE], "снимок.jpg", { type: "image/jpeg" });

/**
 * Refuses null and undefined alone, while 0, false and an empty string pass. The name in the error
 * tells which part of the set-up was missing.
 */
const present = <Value>(value: Value | null | undefined, name: string): Value => {
  if (value === null || value === undefined) throw new Error(`The device has no ${name}`);
  return value;
};

/**
 * The cities are set before the screen is mounted, so that the page starts with them. The engine
 * and the outbox are taken from the global object after that, since the mounted screen is what
 * they belong to.
 */
async function openDevice(cities: string[], city: string) {
  const { extra, arrived } = createCatalogueDomain(COMMANDS);
  const server = startInProcess({ extra });
  server.account("manager").cities = cities;
  const page = await mountScreen("offline.queue", "manager", { server, city });
  const engine = present(globalThis.TarkelOfflineOperations, "engine of commands");
  const outbox = present(globalThis.TarkelPWA, "outbox");
  const [hiring, resources] = [await globals.hiringOffline?.(), await globals.offlineResources()];
  const read = async (path: string) => (await fetch(path)).json();
  const leads = async (): Promise<HiringCard[]> =>
    asRecords((await read(`/api/leads?city=${city}`)).leads) as unknown as HiringCard[];
  return {
    ...page,
    server,
    arrived,
    engine,
    outbox,
    city,
    read,
    leads,
    hiring: present(hiring, "hiring"),
    resources: present(resources, "tasks and documents"),
  };
}

type Device = Awaited<ReturnType<typeof openDevice>>;
/** Reads what it stands on, and answers how it is made once the network is gone. */
type Kind = (device: Device, typed: string) => Promise<() => Promise<unknown>>;

/** A command of every domain in the catalogue. */
const commands: Kind = async ({ engine, city }) => {
  // One path is read, waited for and later handed over as readPath. Build it here alone, or a
  // command could name a read that was not saved.
  const pathOf = (name: string) => `${sourceOf(name)}?city=${city}`;
  await Promise.all(COMMANDS.map((name) => engine.read(pathOf(name))));
  // The answers must be saved before the network goes, because the commands are made from them
  // without it.
  await Promise.all(COMMANDS.map((name) => engine.whenReadSaved(pathOf(name))));
  return async () => {
    for (const operation of COMMANDS) {
      const [route] = routesOf(operation);
      const options = { operation, city, current: { id: 1 }, entityKey: "1", readPath: pathOf(operation) };
      // The body carries the operation's name instead of the marked text, so these entries have no
      // "Набрано" in them.
      const init = { method: route?.method, body: { city, typed: operation } };
      await engine.request(present(route, operation).pattern.replaceAll("*", ID), init, options);
    }
  };
};

/**
 * The owner creates the task on the server and the device then reads the list. What comes back
 * looks the task up by its title when called, which is after the network has gone, so every caller
 * needs a title of its own.
 */
async function task({ server, outbox, resources, city }: Device, title: string) {
  const [person] = present(
    server.world.cities.find(({ code }) => code === city),
    city,
  ).employees;
  await server.api("owner").post("/api/tasks", { title, assignee_employee_ids: [person?.id], due_date: TEST_DATE });
  // This read puts the new task on the device. Without it the later listTasks would have to find a
  // task that the device has not heard of.
  await outbox.readTasks("/api/tasks");
  return async () =>
    present(
      (await resources.listTasks()).find((each) => each.title === title),
      title,
    );
}

/**
 * Takes the first target of the device's city and throws when there is none, so a task is not made
 * for nobody.
 */
const assigneeOf = async ({ read, city }: Device) =>
  present(asRecords((await read("/api/tasks/assignees")).targets).find((one) => one.city === city)?.id, "assignee");

/** Why no change of the cities concerns them. */
const OF_RECORD = "names no city, so the server alone judges it by its record";
const OF_ACCOUNT = "belongs to the account";
const OF_PHOTOGRAPHER = "a photographer has one city, that of their card";

/**
 * The record must name every OutboxKind, so a new kind does not compile until it has either a way
 * to be made or a reason to be left out. A function is run by leaveWaiting, a string is passed
 * over.
 */
const KINDS: Readonly<Record<OutboxKind, Kind | string>> = {
  "operation-command": commands,
  "summary-note":
    async ({ outbox, city }, note) =>
    async () =>
      outbox.enqueueSummaryNote({ city, date: TEST_DATE, note, expectedNote: null, clientKey: newClientKey() }),
  "hiring-create":
    async ({ hiring, city }, name) =>
    async () =>
      hiring.enqueueCandidate("/api/leads", {
        city,
        name,
        phone: "+79005550101",
        sourceCode: "avito",
        clientKey: newClientKey(),
      }),
  async "hiring-edit"({ outbox, leads, city }) {
    // The first lead is edited here and the second by the hiring command, so that the two entries
    // do not change one record.
    const [card] = await leads();
    // The state of the lead is taken while there is a network and sent along as what the edit was
    // made on.
    const edit = { city, status: "callback", callback_at: null, expectedCurrent: card?.offlineEditState };
    return async () => outbox.enqueueHiringEdit(`/api/leads/${card?.id}/status`, edit, "lead");
  },
  async "hiring-command"({ hiring, leads }, comment) {
    // The city needs at least two leads, otherwise the preparation stops here.
    const card = present((await leads())[1], "second lead");
    return async () => hiring.enqueueHiringCommand("lead", card, "edit", { comment });
  },
  async "task-create"(device, title) {
    // The assignee is asked of the server, so it has to be known before the network goes. The
    // client key is made later, together with the entry.
    const assignee = await assigneeOf(device);
    const fields = { title, due_date: TEST_DATE, assignee_employee_ids: [assignee], expectedCities: [device.city] };
    return async () => device.outbox.enqueueTask({ ...fields, clientKey: newClientKey() });
  },
  async "task-command"(device, comment) {
    // The task has a fixed title, as the marked text goes into the comment.
    const given = await task(device, "Стенд");
    return async () => device.resources.commandTask(await given(), "comment", { comment });
  },
  async "task-file"(device) {
    const given = await task(device, "Витрина");
    return async () => device.resources.uploadTask(await given(), photo());
  },
  async "task-create-files"(device, title) {
    const assignee = await assigneeOf(device);
    // This kind goes through the resources rather than straight to the outbox, and the assignees
    // must be stored on the device by the time it is made.
    await globalThis.TarkelOfflineReads?.whenReadSaved("/api/tasks/assignees");
    const fields = { title, due_date: TEST_DATE, assignee_employee_ids: [assignee], expectedCities: [device.city] };
    return async () => device.resources.createTaskWithFiles({ ...fields, clientKey: newClientKey() }, [photo()]);
  },
  async "document-upload"({ outbox, resources, city }, name) {
    // The folders are read now and looked up again from the device when the upload is made.
    await outbox.readDocuments(`/api/documents/offline-capabilities?city=${city}`);
    return async () => {
      const capability = present((await resources.getDocumentCapabilities())[0], "folder");
      // The actor, the destination and the employee go back just as the capability gave them, with
      // null for an employee that it does not name.
      const { actor: expectedActor, destination, expectedEmployee = null } = capability;
      // The destination is sent twice: flattened into city and folder here, and whole in the
      // proof.
      const place = { city: destination.city, folder: destination.folderId, title: "" };
      const proof = { offlineProtocol: 1, expectedActor, destination, expectedEmployee };
      const facts: WriteBody = { name, type: "image/jpeg", owner_id: "", category: "", clientKey: newClientKey() };
      return outbox.enqueueDocument(photo(), { ...facts, ...place, ...proof }, capability);
    };
  },

  "task-comment": OF_RECORD,
  "expense-file": OF_RECORD,
  "expense-receipt": OF_RECORD,
  "reminder-create": OF_ACCOUNT,
  "reminder-edit": OF_ACCOUNT,
  "reminder-toggle": OF_ACCOUNT,
  "reminder-delete": OF_ACCOUNT,
  check: OF_PHOTOGRAPHER,
  "addon-sale": OF_PHOTOGRAPHER,
  "shift-request": OF_PHOTOGRAPHER,
  "shift-withdraw": OF_PHOTOGRAPHER,
  "profile-edit": OF_PHOTOGRAPHER,
  "gallery-create": OF_PHOTOGRAPHER,
  "gallery-photo": OF_PHOTOGRAPHER,
};

/** A manager's device on which one of each waits for this city, still without a network. */
export async function leaveWaiting(cities: string[], city: string) {
  const device = await openDevice(cities, city);
  // Drops the kinds that have a reason instead of a function. The rest keep the order in which
  // KINDS lists them.
  const kinds = Object.entries(KINDS).flatMap(([kind, make]) => (typeof make === "string" ? [] : [{ kind, make }]));
  const made: (() => Promise<unknown>)[] = [];
  // Each preparation ends before the next begins, all with a network. The text names the kind, as
  // in "Набрано: task-create", and the tests look for it on the cards.
  for (const { kind, make } of kinds) made.push(await make(device, `Набрано: ${kind}`));
  // The border between the two halves: all reading is done above it, and every entry is made below
  // it and so has to wait.
  device.setOnline(false);
  // One at a time, so that the times of creation follow the order of making, by which stored()
  // sorts.
  for (const make of made) await make();

  const { outbox } = device;
  // A command is named by its operation and not by its kind. Otherwise the commands of all domains
  // would fall under one key in left().
  const nameOf = ({ body, meta }: OutboxEntry) => asText(body.offlineOperation) || asText(meta.kind);
  const stored = async () => (await outbox.queueRecords()).sort((a, b) => a.createdAt - b.createdAt);
  return {
    ...device,
    entries: await stored(),
    /** What the person still finds on the device, and how it stands there. */
    async left(): Promise<Record<string, string>> {
      // Read anew at each call, unlike entries, which is what the queue held when everything had
      // just been made.
      const rows = await shownEntries();
      // Any status but "failed" reads as "waits", also that of an entry being sent at the moment.
      // A failed one shows its last error, for instance {"task-create": "waits", "summary-note":
      // the error's text}.
      return Object.fromEntries(rows.map((row) => [nameOf(row), row.status === "failed" ? row.lastError : "waits"]));
    },
  };
}
