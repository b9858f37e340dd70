// Somebody changes one record three times without a network, and a colleague is faster with the first change. Each later one is on
// the server in the end, or its person finds it with its text.
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { AcademyCatalogue } from "../../contracts/academy";
import type { AdminCitiesReply } from "../../contracts/cities";
import type { LeadRecord } from "../../contracts/hiring";
import type { PostsReply } from "../../contracts/posts";
import type { RosterEmployee } from "../../contracts/team";
import { sleep } from "../../lib/async";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { globals } from "../../lib/globals";
import { newClientKey } from "../../lib/net/client-key";
import { CATALOGUE } from "../../modules/academy/editor/catalogue";
import { messagesOf, openTeamRoom, TEAM } from "../../modules/chat/chat.fixture";
import { showCatalog, stockOf } from "../../modules/inventory/inventory.fixture";
import { colleagueWrites, noteOnServer } from "../../modules/summary/summary.fixture";
import { cityCode, driveOf } from "../../server/documents/records";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../server/in-process";
import { slotsOn } from "../../server/shifts/records";
import { mountScreen } from "../support/mount-screen";
import { agree, at, explain, PATIENTLY, press, pressTab, ready, tap, textOf, type } from "./hands";
import type { Mounted } from "./money-write";

const CITY = "severogorsk";

type Fields = Readonly<Record<string, unknown>>;

/**
 * One step of a chain. `losesNone` lays the `is` of the changes over each other in their order, so
 * a later value for the same name wins, and it looks for `text` only when the server does not hold
 * what `is` says. The keys of `is` must therefore be those of the object that the chain's `held`
 * gives.
 */
interface Change {
  make(server: InProcessServer): Promise<unknown>;
  /** As the server then holds it. */
  is: Fields;
  /** By which its person knows it again, wherever they are told. */
  text: string | RegExp;
}

/**
 * One record and how to reach it. `losesNone` calls `open` with the network on, makes the changes
 * without it, lets the colleague write straight to the server, and then compares `held` with the
 * changes. Whatever the page needs to have read before it goes offline has to be read within
 * `open`.
 */
interface Chain {
  open(server: InProcessServer): Promise<Mounted>;
  /** Three, where the screen lets somebody make as many. */
  changes: readonly [Change, Change, ...Change[]];
  /**
   * Undefined is allowed for a record that is not there: it spreads to an empty object, so the
   * changes still expected of it count as missing.
   */
  held(server: InProcessServer): object | undefined | Promise<object | undefined>;
  /** A colleague's first change: the person's own one, and another. */
  colleague: Readonly<Record<"the same" | "another", (server: InProcessServer) => unknown>>;
}

const queued = async () => (await globalThis.TarkelPWA?.queuedEntries()) ?? [];
/**
 * The syncing flag stands beside the entries, so a pass of sending that starts or ends counts as
 * movement even while the entries stay as they are.
 */
const stateOfQueue = async () => JSON.stringify([globalThis.TarkelPWA?.OFFLINE.syncing, await queued()]);

/** A form that was saved stays open until the server's word. */
function hasClosed(): boolean {
  // Gives false on the very call that presses the dismiss button, even if the dialog closes at
  // once. Only a later call that finds no open dialog gives true, so it has to be polled. Where
  // several are open, each call takes the first in the document.
  const dialog = at("dialog[open]");
  dialog?.querySelector<HTMLElement>("[data-dialog-dismiss]")?.click();
  return !dialog;
}

/** Each change is on the device before the next one is made. */
async function make(change: Change, server: InProcessServer): Promise<void> {
  // Taken before the change is made: read afterwards, it could already hold the new entry, and the
  // wait below would see no difference. The entries are compared whole, so a change that is merged
  // into a waiting entry counts as well as a new one.
  const before = await stateOfQueue();
  await change.make(server);
  await vi.waitUntil(async () => (await stateOfQueue()) !== before, PATIENTLY);
  // The slower interval leaves a form half a second between two presses of its dismiss button,
  // instead of the five milliseconds of `PATIENTLY`.
  await vi.waitUntil(hasClosed, { ...PATIENTLY, interval: 500 });
}

const QUIET_MS = 1500;

/** Nothing is sent, refused or taken back any more. */
async function settled(): Promise<void> {
  // Waits for stillness, not for an empty queue: a refused entry that stays where it is counts as
  // settled. Each difference starts the time again, so a change seen at 1400 ms puts the end at
  // 2900 ms or later. It has no limit of its own; a queue that never rests runs into the timeout
  // of the test.
  let since = performance.now();
  // The empty string equals no serialized state, so the first round always counts as a change and
  // the quiet time starts from there.
  for (let last = ""; performance.now() - since < QUIET_MS; await sleep(50)) {
    const now = await stateOfQueue();
    if (now !== last) since = performance.now();
    last = now;
  }
}

/**
 * `innerText` leaves out what is hidden but also what stands in inputs and text areas, so the
 * values of the visible ones are added. Text that a person gets back in a reopened form is found
 * this way.
 */
function textIn(part: Element): string {
  const fields = [...part.querySelectorAll<HTMLInputElement>("input, textarea")].filter((each) =>
    each.checkVisibility(),
  );
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden tells nobody anything
  return [(part as HTMLElement).innerText, ...fields.map(({ value }) => value)].join(" ");
}

/** The messages since the network came back, what stands on the page, and the queue behind the chip. */
async function inSight({ toasts, reload }: Mounted, told: number): Promise<string> {
  // The page is loaded anew first, so a text that is merely left over in an open form does not
  // count as found.
  await reload();
  const parts = [...document.querySelectorAll("[data-route-page]:not([hidden]), dialog[open]")].map(textIn);
  if ((await queued()).length) {
    // The queue is opened only when it has entries, read through its own element, and closed again
    // so that its dialog does not stay in the way. If the element is missing, the test fails here
    // instead of reading nothing.
    await globals.openDeviceQueue();
    parts.push(textIn(at("#deviceQueue") ?? expect.unreachable()));
    at<HTMLDialogElement>("#deviceQueueDialog")?.close();
  }
  // Runs of white space become one space, so a text that the page breaks over two lines still
  // matches an expected text written with single spaces.
  return [...toasts.slice(told), ...parts].join(" · ").replace(/\s+/g, " ");
}

/**
 * The order makes the conflict: the changes wait on the device, the colleague's write reaches the
 * server first, and only then does the network return. Were the network back earlier, the person's
 * own first change could win the race and nothing would be tested.
 */
async function losesNone({ open, changes, held, colleague }: Chain, whose: "the same" | "another"): Promise<void> {
  const server = startInProcess();
  const mounted = await open(server);
  mounted.setOnline(false);
  for (const change of changes) await make(change, server);
  // A colleague's write that was refused would leave no conflict, and the rest would pass without
  // proving anything.
  expect(await colleague[whose](server)).toMatchObject({ status: 200 });
  // Counted before the network returns, so messages from the time offline, which may carry the
  // same text, do not pass for news of what became of the change.
  const told = mounted.toasts.length;
  mounted.setOnline(true);
  await settled();

  // What the record would be if all changes were applied in order. For the shares of a city, 0.25,
  // then 0.11, then 0.24 give `admin_pct` 0.24 and `regional_pct` 0.11.
  const final: Fields = Object.assign({}, ...changes.map(({ is }) => is));
  // Asks the server afresh on each poll and gives the changes that are neither held there nor in
  // sight. The text that was searched comes along, so a failed expectation shows what the person
  // would have seen.
  async function lost(): Promise<unknown[]> {
    const now: Fields = { ...(await held(server)) };
    // What a later one has replaced need not be found.
    const isHeld = ({ is }: Change) =>
      Object.entries(is).every(
        ([name, value]) => isCanonicallyEqual(now[name], value) || !isCanonicallyEqual(final[name], value),
      );
    // The first change is left out, since it is the one the colleague was faster with. Of three
    // marks "no_answer", "scheduled", "refused", the second also drops out because "refused" has
    // replaced it, so only the third must be held or found.
    const missing = changes.slice(1).filter((change) => !isHeld(change));
    // Looking at the page reloads it, so this is done only when something is missing on the
    // server.
    const shown = missing.length ? await inSight(mounted, told) : "";
    // A plain string becomes a pattern here, so its special characters count: the dot in "3 шт."
    // matches any character. A text with brackets or a plus sign would need escaping.
    return missing.filter(({ text }) => !RegExp(text).test(shown)).map(({ is }) => [is, shown]);
  }
  await expect.poll(lost, { ...PATIENTLY, interval: 1000 }).toEqual([]);
}

/**
 * The person, the colleague and the final comparison all find the booking by its place, so it must
 * stay the first slot of that day through each change made to it.
 */
const bookingIn = (server: InProcessServer) => slotsOn(cityByCode(server.world, CITY), "2026-07-18")[0];

const booking =
  (fill: () => Promise<void>) =>
  async (server: InProcessServer): Promise<void> => {
    await tap(`[data-chip="${bookingIn(server)?.id}"]`);
    await fill();
    await press("#shiftSlotSave");
  };

const changeBooking = (status: string) => (server: InProcessServer) =>
  server.api("admin").post("/api/shift-slots", { city: CITY, id: bookingIn(server)?.id, status });

/**
 * Finds the lead by the name that `open` of the chain has stored. Its status would not do, because
 * the changes are to that very status.
 */
async function leadIn(server: InProcessServer, city: string) {
  const { body } = await server.api("owner").get<{ leads: LeadRecord[] }>(`/api/leads?city=${city}`);
  return body.leads.find(({ name }) => name === leadName);
}
/**
 * Shared by both chains of leads and set again whenever one of them is opened; until then `leadIn`
 * has nothing to go by.
 */
let leadName = "";

const marks = (city: string): Chain => {
  const mark = (status: string, text: string): Change => ({
    make: async (server) => type(`[data-lead-status-select="${(await leadIn(server, city))?.id}"]`, status),
    is: { status },
    text,
  });
  const decide = (status: string) => async (server: InProcessServer) =>
    server.api("regional").post(`/api/leads/${(await leadIn(server, city))?.id}/status`, { status });
  return {
    async open(server) {
      const mounted = await mountScreen("leads", "owner", { server, city });
      const { body } = await server.api("owner").get<{ leads: LeadRecord[] }>(`/api/leads?city=${city}`);
      // Chosen while the lead is still "new", before the person or the colleague marks it.
      leadName = body.leads.find(({ status }) => status === "new")?.name ?? "";
      return mounted;
    },
    changes: [mark("no_answer", "«Не ответил»"), mark("scheduled", "«Записан»"), mark("refused", "«Отказался»")],
    held: (server) => leadIn(server, city),
    colleague: { "the same": decide("no_answer"), another: decide("scheduled") },
  };
};

/**
 * Goes by the id noted when the screen was opened, so a document is still found under its first
 * title after `rename` has given it another.
 */
const documentIn = ({ world }: InProcessServer, name: string) =>
  driveOf(world).documents.find((each) => each.id === documentIds.get(name));
const documentIds = new Map<string, string>();

async function openDocuments(server: InProcessServer): Promise<Mounted> {
  // Noted before anything asks for a document. The key is the title, or the name where there is no
  // title, without a file ending: "x.pdf" is kept as "x". Each opening overwrites the ids of the
  // server before.
  for (const { id, name, title } of driveOf(server.world).documents)
    documentIds.set((title || name).replace(/\.\w+$/, ""), id);
  return mountScreen("documents", "owner", { server, city: CITY });
}

/** What is asked in a dialog that stays open until the server's receipt. */
const inDialog =
  (name: string, action: string, dialog: string, fill: () => Promise<void>) =>
  async (server: InProcessServer): Promise<void> => {
    await tap(`[data-id='${documentIn(server, name)?.id}'] [data-docs-do=${action}]`);
    await fill();
    await press(`${dialog} [type=submit]`);
  };

const changeDocument = (name: string, rest: string, fields: object) => (server: InProcessServer) =>
  server.api("owner").post(`/api/documents/${documentIn(server, name)?.id}${rest}`, fields);

const rename = (name: string, title: string): Change => ({
  make: inDialog(name, "rename", "#docsMetadataDialog", () => type("#docsMetadataName input", title)),
  is: { title },
  text: title,
});

/**
 * The pattern takes the day with or without its year, and also the form that the date field itself
 * holds, because `textIn` reads the values of fields too.
 */
const setExpiry = (name: string): Change => ({
  make: inDialog(name, "expiry", "#docsMetadataDialog", () => type("#docsMetadataDate input", "2026-12-31")),
  is: { expiresAt: "2026-12-31" },
  text: /31\.12(\.2026)?|2026-12-31/,
});

/**
 * The text of a note is not among these facts. That is enough for the chain of the note, where the
 * text is the first change and `losesNone` judges from the second on.
 */
function factsOf(server: InProcessServer, name: string): Fields {
  const { title, expiresAt, city = null } = documentIn(server, name) ?? {};
  return { title, expiresAt, city: cityCode(city) };
}

const PLAN = "Схема точек";
const PHONES = "Телефоны охраны";

async function messageIn(server: InProcessServer) {
  return (await messagesOf(server)).at(-1);
}

async function write(text: string): Promise<void> {
  await type("[data-compose-text]", text);
  // The keyboard writes to whatever has the focus, so the field is clicked before Enter is
  // pressed.
  await userEvent.click(at("[data-compose-text]") ?? expect.unreachable());
  await userEvent.keyboard("{Enter}");
}

const correct = (body: string): Change => ({
  async make(server) {
    // The last message on the server, which during the chain still has its first text: no
    // correction has left the device, and the colleague comes after all three. Each correction
    // thus begins from the same message.
    const message = (await messageIn(server)) ?? expect.unreachable();
    (await globals.teamChat())?.service.chat?.edits.begin({ roomId: TEAM }, message);
    await write(body);
  },
  is: { body },
  text: body,
});

/**
 * Sent under the login that also opened the room, so it is the writer's own correction from
 * elsewhere.
 */
const editMessage = (body: string) => async (server: InProcessServer) => {
  const message = await messageIn(server);
  return server.api("manager").post(`/api/team-chat/messages/${message?.id}/edit`, { body });
};

const catalogueIn = async (server: InProcessServer) =>
  (await server.api("owner").get<AcademyCatalogue>(CATALOGUE)).body;

/**
 * `place` counts the edit buttons on the page and is also the key in `is`. It meets the index
 * under which `held` of the chain gives the title, so `renameModule(1, …)` expects its title under
 * 1.
 */
const renameModule = (place: number, title: string): Change => ({
  async make() {
    document.querySelectorAll<HTMLElement>('[aria-label="Изменить"][data-acadm-module]')[place]?.click();
    await type("[data-acadm-form] [name=title]", title);
    await press("[data-acadm-form] [type=submit]");
    // The form is closed only after it says that the change is saved on the device. Its button is
    // found by its label, since `hasClosed` deals with open dialogs alone.
    await vi.waitUntil(() => /сохранено на устройстве/.test(textOf("[data-acadm-form]")), PATIENTLY);
    const buttons = [...document.querySelectorAll<HTMLElement>("[data-acadm-form] button")];
    buttons.find(({ textContent }) => textContent?.trim() === "Закрыть")?.click();
  },
  is: { [place]: title },
  text: title,
});

/**
 * Reads the catalogue just before writing, so the expected state it sends along is the current
 * one. The new client key makes it an operation of its own, and the first module is the one that
 * `renameModule(0, …)` changes.
 */
const moduleOfColleague = (title: string) => async (server: InProcessServer) => {
  const { modules, offlineOperations, offlineCurrent } = await catalogueIn(server);
  return server.api("owner").post("/api/academy/admin/module", {
    ...modules[0],
    title,
    offlineProtocol: 3,
    offlineOperation: "academy.admin.module",
    entityKey: "academy-admin:content",
    expectedActor: offlineOperations.actor,
    expectedCity: "global",
    expectedCurrent: offlineCurrent,
    clientKey: `op:${newClientKey()}`,
  });
};

async function postIn(server: InProcessServer) {
  return (await server.api("owner").get<PostsReply>("/api/posts")).body.items[0];
}

/**
 * Sends the post as the server has it at that moment, with only the given fields replaced, so the
 * colleague's write changes nothing else by accident.
 */
const postOfColleague = (fields: object) => async (server: InProcessServer) => {
  const { id, title, body, city } = (await postIn(server)) ?? {};
  return server.api("owner").post("/api/posts", { id, title, body, city, ...fields });
};

const ANNA = "101";

async function cardIn(server: InProcessServer) {
  const { body } = await server.api("owner").get<{ employees: RosterEmployee[] }>(`/api/employees?city=${CITY}`);
  return body.employees.find(({ id }) => id === ANNA);
}

/**
 * The field's name serves both the form and `is`, so it must be called the same in the form and in
 * the employee's record on the server.
 */
const changeCard = (field: string, value: string): Change => ({
  async make() {
    await press(`[data-emp-id="${ANNA}"] [data-team-action=edit]`);
    // What waits comes into the form a moment after it has opened.
    await sleep(500);
    await type(`#employeeForm [name=${field}]`, value);
    await press("#employeeSubmit");
  },
  is: { [field]: value },
  text: value,
});

const cardOfColleague = (fields: object) => async (server: InProcessServer) =>
  server.api("admin").post("/api/employees", { ...(await cardIn(server)), ...fields });

async function cityIn(server: InProcessServer) {
  const { cities } = (await server.api("owner").get<AdminCitiesReply>("/api/cities?all=1")).body;
  return cities.find(({ id }) => id === "1");
}

/**
 * The percent is typed and shown as a whole number, while `is` holds the share as a fraction: "25"
 * on the page is 0.25 on the server.
 */
const share = (selector: string, percent: string, is: Fields): Change => ({
  async make() {
    await type(`.city-row[data-id="1"] ${selector}`, percent);
    at(`.city-row[data-id="1"] ${selector}`)?.blur();
  },
  is,
  text: `${percent}%`,
});

const changeCity = (fields: object) => (server: InProcessServer) =>
  server.api("admin").send("PATCH", "/api/cities/1", fields);

const NOTE = `#summaryTable [data-note="${TEST_DATE}"]`;
/**
 * Wrapped in an object under the name that `writeNote` uses, because `losesNone` compares by
 * field. Of the three notes only "Ливень" has to be held or found, as it replaces "Дождь и ветер".
 */
const noteIn = async (server: InProcessServer) => ({ note: await noteOnServer(server, TEST_DATE) });

const writeNote = (note: string): Change => ({
  async make() {
    await type(NOTE, note);
    at(NOTE)?.blur();
  },
  is: { note },
  text: note,
});

/**
 * `losesNone` expects a reply with status 200, so one is given once the colleague's helper has
 * finished.
 */
const noteOfColleague = (note: string) => async (server: InProcessServer) => {
  await colleagueWrites(server, TEST_DATE, note);
  return { status: 200, body: {} };
};

const STRAPS = "Ремень для камеры";
const strapsIn = (server: InProcessServer) => stockOf(server, "owner").only(STRAPS);
const cardOfStraps = async (server: InProcessServer, inside: string) =>
  `#inbList [data-inb-id="${(await strapsIn(server)).id}"] ${inside}`;

async function openMove(server: InProcessServer): Promise<void> {
  await press(await cardOfStraps(server, "[data-inv-detail]"));
  await press("#invAssetDetailDialog [data-inv-action=move]");
  await ready("#invMoveCity");
}

/** Nine, of which three go to another city and one breaks. */
const STOCK: Chain = {
  async open(server) {
    const mounted = await mountScreen("inventory", "manager", { server });
    showCatalog();
    // The device has read where things may go.
    await openMove(server);
    // Opening the move leaves dialogs behind; each poll dismisses the first open one until none is
    // left, and the chain starts from the bare list.
    await vi.waitUntil(hasClosed, PATIENTLY);
    return mounted;
  },
  changes: [
    {
      async make(server) {
        await openMove(server);
        await type("#invMoveCity", "primorsk");
        await type("#invMoveQty", "3");
        await press("#invMoveConfirm");
      },
      is: { qty: 6 },
      text: "3 шт.",
    },
    {
      // Of nine straps three are moved and one breaks: 9 − 3 − 1 = 5. If the colleague's equal
      // move counted as well, 9 − 3 − 3 − 1 = 2 would remain, and this change would have to be in
      // sight with its reason.
      async make(server) {
        await press(await cardOfStraps(server, "[data-inv-action=qty-dec]"));
        await explain("Порвался");
      },
      is: { qty: 5 },
      text: "5 шт. · Причина: Порвался",
    },
  ],
  held: strapsIn,
  colleague: {
    async "the same"(server) {
      const { id: itemId } = await strapsIn(server);
      return server.api("owner").post("/api/inventory/move", { itemId, toCity: "primorsk", qty: 3 });
    },
    // Changes the same record but not its quantity, so 5 is still the number to expect after both
    // of the person's changes.
    another: async (server) => stockOf(server, "owner").change(await strapsIn(server), { comment: "В сейфе" }),
  },
};

const CHAINS: Readonly<Record<string, Chain>> = {
  "a row of the stock": STOCK,
  "a booking on the shift board": {
    open: (server) => mountScreen("shifts", "manager", { server }),
    changes: [
      {
        async make(server) {
          await tap(`[data-status-caret][data-id="${bookingIn(server)?.id}"]`);
          await tap(".shift-status-menu [data-status=no_answer]");
        },
        is: { status: "no_answer" },
        text: "Не отвечает",
      },
      {
        make: booking(() => type("#shiftSlotForm [name=phone]", "9001112233")),
        is: { phone: "9001112233" },
        text: /900.?111.?22.?33/,
      },
      {
        make: booking(() => type("#shiftSlotForm [name=name]", "Зоя Гостева")),
        is: { name: "Зоя Гостева" },
        text: "Зоя Гостева",
      },
    ],
    held: bookingIn,
    colleague: { "the same": changeBooking("no_answer"), another: changeBooking("confirmed") },
  },
  "the marks of a lead that is leased": marks(CITY),
  "the marks of a lead": marks("primorsk"),
  "a document": {
    open: openDocuments,
    changes: [
      {
        async make(server) {
          await tap(`[data-id='${documentIn(server, PLAN)?.id}'] [data-docs-do=share]`);
          await agree();
        },
        is: { city: "" },
        text: "общ",
      },
      rename(PLAN, "Точки лета"),
      setExpiry(PLAN),
    ],
    held: (server) => factsOf(server, PLAN),
    colleague: {
      "the same": changeDocument(PLAN, "/city", { city: "" }),
      another: changeDocument(PLAN, "", { title: "Имя коллеги" }),
    },
  },
  "a note": {
    async open(server) {
      const mounted = await openDocuments(server);
      // The device has read it.
      await tap(`[data-id='${documentIn(server, PHONES)?.id}'] [data-docs-do=note]`);
      // An empty value does not end the wait, so the editor is dismissed only after the note's
      // text has arrived in it.
      await vi.waitUntil(() => at<HTMLTextAreaElement>("#noteEditorBody")?.value, PATIENTLY);
      await press("#noteEditorDialog [data-dialog-dismiss]");
      return mounted;
    },
    changes: [
      {
        make: inDialog(PHONES, "note", "#noteEditorDialog", () => type("#noteEditorBody", "Мой список")),
        is: { text: "Мой список" },
        text: "Мой список",
      },
      setExpiry(PHONES),
      rename(PHONES, "Охрана лета"),
    ],
    held: (server) => factsOf(server, PHONES),
    colleague: {
      "the same": changeDocument(PHONES, "/note", { title: PHONES, body: "Мой список" }),
      another: changeDocument(PHONES, "/note", { title: PHONES, body: "Список коллеги" }),
    },
  },
  "a message that its writer also corrects on another device": {
    async open(server) {
      const mounted = await openTeamRoom("manager", { server });
      await write("Сбор в девять");
      // The message must be on the server before the network goes, because the corrections look it
      // up there.
      await expect.poll(async () => (await messageIn(server))?.body, PATIENTLY).toBe("Сбор в девять");
      return mounted;
    },
    changes: [correct("Сбор в десять"), correct("Сбор в одиннадцать"), correct("Сбор в полдень")],
    held: messageIn,
    colleague: { "the same": editMessage("Сбор в десять"), another: editMessage("Сбор отменён") },
  },
  "the modules of the course": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await pressTab("#academyTabBtn");
      await ready('[aria-label="Изменить"][data-acadm-module]');
      await globalThis.TarkelOfflineOperations?.whenReadSaved(CATALOGUE);
      return mounted;
    },
    changes: [
      renameModule(0, "Моё название"),
      renameModule(1, "Второе название"),
      {
        async make() {
          await press('[aria-label="Удалить"][data-acadm-delete]');
          await agree();
        },
        is: { count: 5 },
        text: "Подход к клиенту: ",
      },
    ],
    async held(server) {
      const { modules } = await catalogueIn(server);
      // Spreading the list gives its places as keys, 0, 1 and so on, beside `count`. Renamed
      // modules and the deleted one can so be compared like the fields of one record.
      return { ...modules.map(({ title }) => title), count: modules.length };
    },
    colleague: { "the same": moduleOfColleague("Моё название"), another: moduleOfColleague("Название коллеги") },
  },
  "a post": {
    async open(server) {
      // Written before the screen is mounted, so the list that the page loads already has a post
      // to edit.
      await server.api("manager").post("/api/posts", { title: "Пирс", body: "Снимаем до заката", city: CITY });
      const mounted = await mountScreen("posts", "manager", { server });
      // Without a network no post is opened.
      await press(`[data-post-edit='${(await postIn(server))?.id}']`);
      await ready("#postBody");
      return mounted;
    },
    changes: [
      {
        async make() {
          await type("#postBody", "Снимаем до десяти");
          await press("#postSaveDraft");
        },
        is: { body: "Снимаем до десяти" },
        text: "Снимаем до десяти",
      },
      {
        make: async (server) => press(`[data-post-submit='${(await postIn(server))?.id}']`),
        is: { status: "pending" },
        text: "Пост не отправлен на согласование",
      },
    ],
    held: postIn,
    colleague: {
      "the same": postOfColleague({ body: "Снимаем до десяти" }),
      another: postOfColleague({ body: "Снимаем до девяти" }),
    },
  },
  "an employee's card": {
    open: (server) => mountScreen("team", "owner", { server }),
    changes: [
      changeCard("phone", "9001110001"),
      changeCard("telegram", "anna_new"),
      changeCard("vk_user_id", "777111"),
    ],
    held: cardIn,
    colleague: {
      "the same": cardOfColleague({ phone: "9001110001" }),
      another: cardOfColleague({ phone: "9002220002" }),
    },
  },
  "a city's shares": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await globals.loadAdminCities();
      await pressTab("#citiesTabBtn");
      return mounted;
    },
    changes: [
      share(".city-admin-input", "25", { admin_pct: 0.25 }),
      share(".city-regional-input:not(.city-regional-director-input)", "11", { regional_pct: 0.11 }),
      share(".city-admin-input", "24", { admin_pct: 0.24 }),
    ],
    held: cityIn,
    colleague: { "the same": changeCity({ admin_pct: 0.25 }), another: changeCity({ admin_pct: 0.2 }) },
  },
  "a day's note": {
    open: (server) => mountScreen("summary", "manager", { server }),
    changes: [writeNote("Дождь"), writeNote("Дождь и ветер"), writeNote("Ливень")],
    held: noteIn,
    colleague: { "the same": noteOfColleague("Дождь"), another: noteOfColleague("Солнце") },
  },
};

// Each chain runs twice, once for each colleague, on a server of its own. The minute allows for
// several waits of up to twenty seconds in one run.
test.each(
  Object.entries(CHAINS).flatMap(([name, chain]) =>
    (["the same", "another"] as const).map((whose) => [name, whose, chain] as const),
  ),
)("%s: a colleague makes %s change first", (_name, whose, chain) => losesNone(chain, whose), 60_000);

test.each(["refused", "not sent yet"])(
  "a count leaves together with the move behind which it was made, %s",
  async (state) => {
    const server = startInProcess();
    const { setOnline } = await STOCK.open(server);
    const statesOfQueue = async () => (await queued()).map(({ status }) => status);
    setOnline(false);
    for (const change of STOCK.changes) await make(change, server);
    if (state === "refused") {
      // Set before the network returns, so the first attempt of the move meets it. Only the move
      // is refused, yet both entries must end as failed: the count was made on the quantity that
      // the move left.
      server.switches.refuse({ method: "POST", path: "/api/inventory/move", times: 1 }, 409);
      setOnline(true);
      await expect.poll(statesOfQueue, PATIENTLY).toEqual(["failed", "failed"]);
    }
    await globals.openDeviceQueue();
    await press("#deviceQueue [data-queue-remove]");
    // The question before removal has to name the count too, since agreeing takes away both
    // entries with one press.
    await expect.poll(() => textOf("#confirmDialog[open]")).toContain("5 шт. · Причина: Порвался");
    await agree();
    await expect.poll(queued, PATIENTLY).toEqual([]);
    setOnline(true);
    await settled();
    // Nine means that neither change was sent. The count alone would have left 8, the move alone
    // 6; `settled` before it gives anything still on its way the time to arrive.
    expect(await strapsIn(server)).toMatchObject({ qty: 9 });
  },
);
