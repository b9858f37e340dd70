/*
 * Runs the hiring writes against a server in the same process, with the lead screen mounted in a
 * real document. `openDesk` prepares each desk: it signs in, reads both lists, picks a lead and an
 * interview to act on, and hands back `stored`, which looks into the server's own records. A test
 * acts through `writes`, lets the queue run empty where a command may wait in it, and then
 * compares those records with what was sent. Lost replies, refusals and colleagues are staged
 * through `server`, and a missing network through `setOnline`, so the order of these calls decides
 * what each test proves.
 */
import { expect, test, vi } from "vitest";
import type { InterviewRecord, LeadRecord } from "../../../contracts/hiring";
import { globals } from "../../../lib/globals";
import { cityByCode } from "../../../server/ground/rights";
import { interviewsOf, leadsOf } from "../../../server/hiring/records";
import { messagesOf } from "../../../server/hiring-sms/records";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { createDrafts } from "../drafts";
import { createLists } from "../reads/lists";
import { createWrites, type HiringWrites } from ".";

/**
 * The blank attribution which the tests spread and then override, so that a test names only the
 * fields it is about.
 */
const SOURCE = { sourceCode: "avito", recruiterEmployeeId: "", sourceCampaign: "", sourceDetail: "" };
const ZOYA = { name: "Зоя Ким", phone: "8 900 111-22-33", telegram: "", comment: "" };
const NEW_LEAD = { ...ZOYA, chatUrl: "" };

/**
 * Reads the queue anew at each call. Where `TarkelPWA` is absent the queue counts as empty.
 */
const waiting = async () => (await globalThis.TarkelPWA?.queuedEntries()) ?? [];
const panelText = (list: string) => document.querySelector(`[data-hiring-pending="${list}"]`)?.textContent ?? "";
/**
 * Maps each entry to its last error instead of counting entries, so a poll that runs out prints
 * what held the queue up. An entry without an error still leaves one element in the array and
 * keeps the poll going. In the third city, whose writes are direct, the queue is empty and this
 * passes at once.
 */
const settled = () => expect.poll(async () => (await waiting()).map(({ lastError }) => lastError)).toEqual([]);

/** The first city's cards are leased, the second's allow queued edits, the third's are written directly. */
async function openDesk(place: number, login = "owner", server = startInProcess()) {
  const code = server.world.cities[place]?.code ?? "";
  const page = await mountScreen("leads", login, { server, city: code });
  const { leads, interviews } = createLists(page.host, () => {});
  // True only when both lists have been read. It serves below as `changed` and as `reload`, so an
  // accepted write and a conflict both refresh the two lists.
  const reload = async () => (await Promise.all([leads.reload(), interviews.reload()])).every(Boolean);
  await reload();
  const lead = leads.data?.leads.find(({ status }) => status === "new");
  const interview = interviews.data?.interviews.find(
    (each) => each.scheduledDate === TEST_DATE && each.status === "planned",
  );
  // Stops here with a clear reason when the seed changes, rather than in some later expectation
  // about an undefined card.
  if (!lead || !interview) throw new Error("The seed has no new lead or no interview today");
  const city = cityByCode(server.world, code);
  // A function, not a value: it searches the server's records at the moment of the call, so it
  // shows what has arrived since. A deleted card comes out as undefined.
  const stored = () => ({
    lead: leadsOf(city).find(({ id }) => id === lead.id),
    interview: interviewsOf(city).find(({ id }) => id === interview.id),
  });
  const writes = createWrites(page.host, { changed: reload, reload });
  return { ...page, code, city, leads, interviews, lead, interview, stored, writes };
}

type Act = (writes: HiringWrites, lead: LeadRecord, interview: InterviewRecord) => Promise<{ kind: string }>;
/**
 * The detail has spaces around it on purpose: " У метро " goes out and "У метро" has to be stored.
 * Revision 1 is what the record holds after this single correction.
 */
const correction = { ...SOURCE, sourceCode: "flyers", sourceDetail: " У метро ", reason: "Со слов кандидата" };
const corrected = { sourceCode: "flyers", sourceDetail: "У метро", revision: 1 };

const WRITES: [string, Act, object][] = [
  [
    "a call back",
    (writes, lead) => writes.setLeadStatus(lead, "callback", "2026-08-01T10:30"),
    { lead: { status: "callback", callbackAt: "2026-08-01 10:30" } },
  ],
  [
    "a lead's card and source",
    (writes, lead) =>
      writes.editLead(lead, { ...NEW_LEAD, name: ` ${"😀".repeat(130)}`, telegram: "zoya" }, { correction }),
    { lead: { name: "😀".repeat(120), telegram: "zoya", attribution: corrected } },
  ],
  [
    "a booking",
    (writes, lead) => writes.convertLead(lead, { scheduledDate: TEST_DATE, time: "18:00" }),
    { lead: { status: "scheduled" } },
  ],
  [
    "a moved and edited interview",
    (writes, _, interview) =>
      writes.editInterview(
        interview,
        { ...ZOYA, telegram: "zoya", age: 20, status: "confirmed", scheduledDate: "2026-08-02", time: "09:00" },
        { correction },
      ),
    {
      interview: { telegram: "@zoya", age: 20, status: "planned", scheduledDate: "2026-08-02", attribution: corrected },
    },
  ],
  [
    "a no-show",
    (writes, _, interview) => writes.saveInterviewWorkflow(interview, { status: "no_show" }),
    { interview: { status: "no_show" } },
  ],
  [
    "SMS off",
    (writes, _, interview) => writes.switchInterviewSms(interview, false),
    { interview: { smsEnabled: false } },
  ],
  ["an SMS", (writes, _, interview) => writes.sendInterviewSms(interview), {}],
];

// Crosses the seven rows with the three cities, which makes 21 cases. Title and place come first
// in each tuple because `%s` and `%i` take the arguments in that order.
test.each(WRITES.flatMap((row) => [0, 1, 2].map((place) => [row[0], place, row[1], row[2]] as const)))(
  "%s reaches the server and is proven, in city %i",
  async (_name, place, act, expected) => {
    const { writes, lead, interview, stored } = await openDesk(place);
    const outcome = await act(writes, lead, interview);
    // Which of the two kinds it is depends on the city, so both pass here. A queued outcome says
    // nothing yet about the server, hence the wait before `stored` is read.
    expect(outcome).toMatchObject({ kind: expect.stringMatching(/queued|accepted/) });
    await settled();
    expect(stored()).toMatchObject(expected);
  },
);

// `refuse` also serves to script a reply with status 200. The correction is answered with a bare
// revision and the card's own fields are turned down with 422, so the write ends halfway: the
// source is saved, the name is not.
test("a correction whose reply names only its revision is what the next try stands on", async () => {
  const { server, writes, lead } = await openDesk(2);
  server.switches.refuse({ path: /attribution$/ }, 200, { ok: true, revision: 1 });
  server.switches.refuse({ method: "POST", path: "/api/leads" }, 422, { ok: false, error: "Проверь имя" });
  let base: LeadRecord | undefined;
  const advanced = (next: LeadRecord) => {
    base = next;
  };
  await writes.editLead(lead, NEW_LEAD, { correction, advanced });
  const { reason, ...saved } = correction;
  // The caller's new base joins the attribution that was sent with the revision from the reply,
  // and keeps the old name since that part was refused. The reason is taken out first because it
  // is not expected in the card's attribution.
  expect(base).toMatchObject({ name: lead.name, attribution: { ...saved, attributionRevision: 1 } });
});

test("a lead added without a network waits in sight, and arrives once though the first reply is lost", async () => {
  const { server, writes, code, city, leads, setOnline } = await openDesk(0, "recruiter");
  setOnline(false);
  expect(await writes.createLead(code, NEW_LEAD, SOURCE, "lead-0001")).toMatchObject({ kind: "queued" });
  await expect.poll(() => panelText("leads")).toMatch(/Зоя Ким.*Сохранено на телефоне/s);
  await leads.reload();
  // Still offline, the reload leaves 45 leads and a time of saving. The waiting lead is not among
  // them; it is seen only in the pending panel.
  expect([leads.data?.leads.length, leads.status.savedAt]).toEqual([45, expect.any(Number)]);

  // One reply is lost after the server has taken the lead, so the count grows from 45 to 46 while
  // the device still holds the entry. Waiting for `attempts` to rise makes sure that the first try
  // is over before the clock moves.
  server.switches.dropReply({ method: "POST", path: "/api/leads", times: 1 });
  setOnline(true);
  await vi.waitUntil(() => leadsOf(city).length === 46, 8000);
  await expect.poll(async () => (await waiting())[0]?.attempts).toBeGreaterThan(0);
  // Moves the clock on by a minute so that a pause of up to that length between tries has passed,
  // then asks for the second try. One lead of that name afterwards means that the repeated send
  // made no second record.
  vi.setSystemTime(Date.now() + 60_000);
  await globalThis.TarkelPWA?.flushQueue();
  await settled();
  expect(leadsOf(city).filter(({ name }) => name === ZOYA.name)).toHaveLength(1);
  await expect
    .poll(() => [panelText("leads").trim(), document.querySelector("#hireSegLeads")?.textContent])
    .toEqual(["", expect.stringContaining("46 в воронке")]);
});

// The tail is part of the address and also picks the expected end: with "/status" the colleague's
// refusal stands, and with an empty tail the lead was deleted, so `stored` finds none.
test.each([
  [0, "POST", "/status"],
  [1, "POST", "/status"],
  [0, "DELETE", ""],
])("in city %i an edit made offline does not overwrite a colleague's %s", async (place, method, tail) => {
  const { server, writes, lead, stored, setOnline } = await openDesk(place);
  setOnline(false);
  // The order is the point: the edit is queued from the old card, the colleague's change reaches
  // the server while the device is offline, and only then may the queue go out. With the network
  // back any sooner, the edit could arrive first and there would be no conflict.
  await writes.setLeadStatus(lead, "no_answer");
  await server.api("regional").send(method, `/api/leads/${lead.id}${tail}`, { status: "refused" });
  setOnline(true);
  await expect.poll(() => panelText("leads")).toContain("Ваш вариант сохранён; автоматическая перезапись остановлена.");
  if (place === 0) expect(panelText("leads")).toMatch(new RegExp(`${lead.name}[^№]*· Статус: Не ответил\\s`));
  expect(stored().lead?.status).toBe(tail ? "refused" : undefined);
});

// Three additions share one key: Зоя, Лев, then Зоя again. Two records must come of them, so
// neither may the key alone merge two people nor may a repeat of the same person add a third.
test("a draft that was open in two windows makes both people, and the same person once", async () => {
  const { writes, code, city, setOnline } = await openDesk(0);
  const attribution = { ...SOURCE, sourceDetail: "" };
  const add = (name: string, phone: string) =>
    writes.createLead(code, { ...NEW_LEAD, name, phone }, attribution, "draft:in-two-windows");
  setOnline(false);
  await add("Зоя Ким", "8 900 111-22-33");
  await add("Лев Орлов", "8 900 111-22-44");
  setOnline(true);
  // Both are on the server before the third call, so the repeat meets a finished record and not an
  // entry that still waits in the queue.
  await settled();
  await add("Зоя Ким", "8 900 111-22-33");
  await settled();
  const names = leadsOf(city).map(({ name }) => name);
  expect(names.filter((name) => ["Зоя Ким", "Лев Орлов"].includes(name)).sort()).toEqual(["Зоя Ким", "Лев Орлов"]);
});

test("campaign and detail both outlive the outbox, whichever of them is changed", async () => {
  const { writes, code, leads } = await openDesk(0);
  // The detail contains a " · " of its own and must come back as one text, not cut at that sign.
  const both = { ...SOURCE, sourceCampaign: "Лето", sourceDetail: "У метро · выход 2" };
  // Returns the lead as freshly read, not the one that was edited. The next correction needs it,
  // because a correction carries the revision of the card it starts from.
  async function arrived(attribution: object): Promise<LeadRecord> {
    await settled();
    await leads.reload();
    const lead = leads.data?.leads.find(({ name }) => name === ZOYA.name);
    if (!lead) throw new Error("The lead has not arrived");
    expect(lead.attribution).toMatchObject(attribution);
    return lead;
  }
  await writes.createLead(code, NEW_LEAD, both, "lead-0002");
  let lead = await arrived(both);
  // The first round changes the campaign and keeps the detail; the second keeps the campaign
  // "Осень" and empties the detail. So each field is changed once while the other has to hold.
  for (const notes of [
    { ...both, sourceCampaign: "Осень" },
    { ...SOURCE, sourceCampaign: "Осень" },
  ]) {
    await writes.editLead(lead, NEW_LEAD, { correction: { ...notes, reason: "" } });
    lead = await arrived(notes);
  }
});

test("a direct edit does not overwrite a colleague's either", async () => {
  const { server, writes, code, lead, stored } = await openDesk(2);
  // The colleague's comment lands after `openDesk` has read the lists, so the lead in hand is out
  // of date when it is edited.
  await server.api("regional").post("/api/leads", { id: lead.id, city: code, comment: "Занят до пятницы" });
  expect(await writes.editLead(lead, NEW_LEAD)).toMatchObject({ kind: "conflict" });
  expect(stored().lead?.comment).toBe("Занят до пятницы");
});

test("a card takes one command at a time, and none once its lease has run out", async () => {
  const { writes, lead, interview, setOnline } = await openDesk(0);
  setOnline(false);
  await writes.setLeadStatus(lead, "no_answer");
  // The first command cannot leave while offline, so a second one with other data for the same
  // card is turned down instead of replacing it.
  expect(await writes.setLeadStatus(lead, "refused")).toMatchObject({
    message: "Запись уже ожидает отправки с другими данными",
  });
  // Sets the clock to the very moment of expiry, which already counts as too late. The interview
  // is used here because the lead has a command waiting and would be refused for that reason.
  vi.setSystemTime(interview._offlineCommandOperations?.expiresAt ?? 0);
  expect(await writes.setInterviewStatus(interview, "confirmed")).toMatchObject({
    message: "Для этой команды сначала откройте карточку с интернетом",
  });
});

test("an SMS also goes to a candidate who has confirmed", async () => {
  const { server, writes, interviews } = await openDesk(0);
  const confirmed = interviews.data?.interviews.find((each) => each.status === "confirmed" && each.smsConsentConfirmed);
  // When the seed has no such interview the value is undefined, which fails the match, so the test
  // cannot pass without having sent anything.
  expect(confirmed && (await writes.sendInterviewSms(confirmed))).toMatchObject({ kind: "queued" });
  await settled();
  expect(messagesOf(server.world)).toMatchObject([{ interviewId: confirmed?.id, kind: "manual" }]);
});

test("a refused new lead says who is on file already, and shows all that was typed", async () => {
  const { server, writes, code } = await openDesk(0);
  const refusal = { ok: false, duplicate: true, existing: { name: "Зоя Ким", entity: "lead" } };
  server.switches.refuse({ method: "POST", path: "/api/leads" }, 409, refusal);
  await writes.createLead(code, { ...NEW_LEAD, comment: "После 18" }, SOURCE, "lead-0003");
  // The pattern wants the typed comment before the refusal, and the refusal has to name the person
  // from `existing` along with the list where that person is.
  await expect.poll(() => panelText("leads")).toMatch(/После 18.*Не отправлено: Зоя Ким: уже есть в лидах/s);
});

test("a device that cannot store sends a new interview directly", async () => {
  const { writes, code, city } = await openDesk(0);
  // Makes every IndexedDB `put` fail as on a full device. The network is up, so the booking has to
  // come back as accepted and not as queued.
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  const fields = {
    ...ZOYA,
    age: null,
    scheduledDate: TEST_DATE,
    time: "18:00",
    smsEnabledOverride: true,
    smsConsentConfirmed: true,
  };
  const outcome = await writes.createInterview({ city: code, fields, attribution: SOURCE }, "meeting-0001");
  // Restored before the checks, so that a failed expectation does not leave storage broken for the
  // tests that follow.
  full.mockRestore();
  expect([outcome.kind, interviewsOf(city).at(-1)]).toMatchObject(["accepted", { name: ZOYA.name, smsConsent: true }]);
});

test("a booking that had arrived without an answer moves to the day which its draft names by now", async () => {
  const { server, writes, code, city } = await openDesk(2);
  const sms = { smsEnabledOverride: true, smsConsentConfirmed: true };
  const book = (scheduledDate: string) => {
    const fields = { ...ZOYA, ...sms, age: null, scheduledDate, time: "18:00" };
    return writes.createInterviewOnline({ city: code, fields, attribution: SOURCE }, "meeting-0002");
  };
  const first = await book(TEST_DATE);
  // Only some kinds of outcome have a reply. The first one is kept to be played back below as the
  // answer to a key that the server already knows.
  const known = "reply" in first ? first.reply : {};
  // The second booking asks for July 17 but is told of the record made for the test day. The
  // client has to notice the difference and move that record; a list of exactly one booking shows
  // that it did not add another.
  server.switches.refuse({ method: "POST", path: "/api/interviews" }, 200, { ...known, idempotent: true });
  expect(await book("2026-07-17")).toMatchObject({ kind: "accepted" });
  const booked = interviewsOf(city).filter(({ name }) => name === ZOYA.name);
  expect(booked).toMatchObject([{ scheduledDate: "2026-07-17", status: "planned" }]);
});

// Two cases: another person altogether, and the same name with another phone. In both the earlier
// booking must keep its phone and its day.
test.each(["Лев Орлов", ZOYA.name])(
  "%s, typed over the draft of a booking that had arrived, is booked once, too, and moves nobody",
  async (name) => {
    const { server, code, city, ...desk } = await openDesk(2);
    const sms = { smsEnabledOverride: true, smsConsentConfirmed: true };
    const book = (writes: HiringWrites, contacts: object, scheduledDate: string) => {
      const fields = { ...ZOYA, ...contacts, ...sms, age: null, scheduledDate, time: "18:00" };
      return writes.createInterviewOnline({ city: code, fields, attribution: SOURCE }, "meeting-0003");
    };
    const first = await book(desk.writes, {}, TEST_DATE);
    const known = "reply" in first ? first.reply : {};
    const creation = { method: "POST", path: "/api/interviews" };
    // Counts the creations from here on. The first and third are answered with the earlier
    // person's booking. The second is carried out but its reply is lost, which is why this attempt
    // ends as unanswered.
    for (const nth of [1, 3]) server.switches.refuse({ ...creation, nth }, 200, { ...known, idempotent: true });
    server.switches.dropReply({ ...creation, nth: 2 });
    const next = { name, phone: "+7 900 555-44-33" };
    expect(await book(desk.writes, next, "2026-07-17")).toMatchObject({ kind: "unanswered" });
    // A phone that ends the page ends its session as well.
    sessionStorage.clear();
    // A new desk on the same server, with the session's storage empty, tries again. It gets the
    // old booking once more as the third creation, and has to end on the record which the second
    // one made: a further copy would push the first booking out of the last two.
    const { writes } = await openDesk(2, "owner", server);
    expect(await book(writes, next, "2026-07-17")).toMatchObject({ kind: "accepted" });
    expect(interviewsOf(city).slice(-2)).toMatchObject([
      { phone: ZOYA.phone, scheduledDate: TEST_DATE },
      { ...next, scheduledDate: "2026-07-17" },
    ]);
  },
);

test.each([0, 1])("an interview's contacts are corrected on the device, in city %i", async (place) => {
  const { interview, stored } = await openDesk(place);
  await (await globals.hiringOffline?.())?.openHiringEdit("interview", interview);
  const form = document.querySelector<HTMLFormElement>("#offlineHiringEditForm");
  // Setting a value on a missing field would throw, so an empty object stands in and the poll for
  // 33 is what fails then.
  Object.assign(form?.elements.namedItem("age") ?? {}, { value: "33" });
  // Unlike `submit()`, this raises the submit event, so the form's own handler runs.
  form?.requestSubmit();
  await expect.poll(() => stored().interview?.age).toBe(33);
  await settled();
});

test("a form's draft comes back with its key, gets a new one when it changes after a failure, and goes with the save", async () => {
  const { host, code } = await openDesk(0);
  const form = document.body.appendChild(document.createElement("form"));
  const name = form.appendChild(Object.assign(document.createElement("input"), { name: "name" }));
  const drafts = createDrafts(host, form, "leads");
  const kept = async () =>
    ((await globalThis.TarkelPWA?.listDeviceDrafts("leads", code)) ?? []).map(({ clientKey, fields }) => [
      clientKey,
      fields.name,
    ]);
  const keys: string[] = [];
  // Assigning a value raises no event by itself, so the input event is sent by hand and bubbles up
  // to the form.
  const type = (value: string) => Object.assign(name, { value }).dispatchEvent(new Event("input", { bubbles: true }));
  const submit = (kind: "queued" | "ignored") =>
    drafts.submit(async (key) => ({ kind, key: keys[keys.push(key) - 1] ?? "" }));
  // Plays closing and opening the form: the fields are emptied first, so whatever is in them after
  // `attach` came from the stored draft.
  async function reopen(): Promise<void> {
    form.reset();
    drafts.begin();
    await drafts.attach();
  }

  await reopen();
  type("Зоя");
  await reopen();
  expect(name.value).toBe("Зоя");
  await submit("ignored");
  await submit("ignored");
  // Two failures without a change in between use one key, and the draft is still kept under it.
  expect([await kept(), keys[1]]).toEqual([[[keys[0], "Зоя"]], keys[0]]);
  type("Зоя Ким");
  await submit("ignored");
  await expect.poll(kept).toEqual([[keys[2], "Зоя Ким"]]);
  await submit("queued");
  // Four submits used two keys: the first two shared one, and the changed name got another that
  // the last two shared. The queued outcome is what removed the draft.
  expect([await kept(), new Set(keys).size]).toEqual([[], 2]);
  form.remove();
});

test("a change of city shows nothing of the former one, and another tab's change is read", async () => {
  const { server, city, selectCity } = await openDesk(0);
  const segment = () => document.querySelector("#hireSegLeads")?.textContent;
  // Takes a lead away on the server behind the screen's back. Only the event, marked as remote,
  // can bring the count from 45 to 44.
  leadsOf(city).pop();
  dispatchEvent(
    new CustomEvent("tarkel:hiring-data-changed", { detail: { city: city.code, source: "legacy", remote: true } }),
  );
  await expect.poll(segment).toContain("44 в воронке");
  await selectCity(server.world.cities[1]?.code ?? "");
  // Checked at once and without a poll: the old city's number must be gone even before the new
  // city's 15 has arrived.
  expect(segment()).not.toContain("44");
  await expect.poll(segment).toContain("15 в воронке");
});
