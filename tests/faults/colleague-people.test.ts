// Those who are hired, employed and booked.
import { expect, onTestFinished, vi } from "vitest";
import type { InterviewRecord, LeadRecord } from "../../contracts/hiring";
import type { ShiftSlot } from "../../contracts/shifts";
import type { RosterEmployee, SeasonalAnswer } from "../../contracts/team";
import { globals } from "../../lib/globals";
import { mountCabinet } from "../../modules/portal/cabinet.fixture";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedDeletion, type SharedForms, testSharedDeletions, testSharedForms } from "./colleague";
import { agree, at, PATIENTLY, press, tap, textOf, type } from "./hands";

/** The first city's candidates change through the outbox, the third's directly. */
const [CITY, DIRECT] = ["severogorsk", "kedrovsk"];
/**
 * Both lead cards expect this wording, so a save through the outbox and a direct one must report a
 * deleted lead in the same way.
 */
const GONE = /Этой записи больше нет/;
/** With who and when. */
const theirs = (value: string) => new RegExp(`Виктор Лерант, [^:]*\\d:\\d\\d: ${value}`);
/**
 * Speaks for the other manager and also reads back what is stored. The screens below are mounted
 * with the same owner account; only the cabinet belongs to a photographer.
 */
const colleague = (server: InProcessServer) => server.api("owner");

/**
 * Finds the first lead that is still "new" and asks the server afresh on each call. The changes
 * made through it must therefore leave the status alone: once a lead is deleted or moved on, the
 * next new one is returned, or undefined.
 */
async function leadIn(server: InProcessServer, city: string) {
  const { body } = await colleague(server).get<{ leads: LeadRecord[] }>(`/api/leads?city=${city}`);
  return body.leads.find(({ status }) => status === "new");
}

/**
 * Builds one set of cases that serves both cities. The colleague's "same" change hits the comment
 * that is being typed here, the "other" one hits the Telegram handle beside it.
 */
const lead = (city: string): SharedForms[string] => {
  // Works in two steps because the table is built at load, before there is a server. The id is
  // looked up when the change runs, and only the id, the city and the changed fields are sent.
  const change = (fields: object) => async (server: InProcessServer) =>
    colleague(server).post("/api/leads", { id: (await leadIn(server, city))?.id, city, ...fields });
  return {
    async open(server) {
      const mounted = await mountScreen("leads", "owner", { server, city });
      const id = (await leadIn(server, city))?.id;
      // The row is unfolded first and its edit button tapped second, both by the id that was just
      // read, so the form belongs to the lead that held() looks up later.
      await tap(`[data-lb-toggle="${id}"]`);
      await tap(`[data-lead-id="${id}"][data-lead-action=edit]`);
      return mounted;
    },
    field: "#leadForm [name=comment]",
    mine: { text: "Звонить после шести", held: "Звонить после шести" },
    save: () => press("#leadForm [type=submit]"),
    async held(server) {
      const now = await leadIn(server, city);
      return [now?.comment, now?.telegram];
    },
    same: {
      change: change({ comment: "Занят до пятницы" }),
      held: "Занят до пятницы",
      shown: theirs("Занят до пятницы"),
    },
    other: { change: change({ telegram: "@zoya" }), held: "@zoya" },
    gone: {
      change: async (server) => colleague(server).send("DELETE", `/api/leads/${(await leadIn(server, city))?.id}`),
      said: GONE,
    },
  };
};

/**
 * Picks the first planned interview. The edits below touch only the comment and the handle, so the
 * same card is found again when the result is read.
 */
async function interviewIn(server: InProcessServer, city: string) {
  const { body } = await colleague(server).get<{ interviews: InterviewRecord[] }>(`/api/interviews?city=${city}`);
  return body.interviews.find(({ status }) => status === "planned");
}

/** The card's other editor, for its contacts alone. */
const contacts = (city: string): SharedForms[string] => ({
  ...interview(city),
  // Stands after the spread, so this open, field and save replace those of interview(city), while
  // the texts, the colleague's changes and the reading back stay shared. interview is a const
  // declared further down; that works because contacts is first called when FORMS is built.
  async open(server) {
    const mounted = await mountScreen("interviews", "owner", { server, city });
    // Without a planned interview the test fails right here, and the call's never type leaves card
    // as a plain record for the next line.
    const card = (await interviewIn(server, city)) ?? expect.unreachable();
    // Two awaits are needed: one for the module that hiringOffline() delivers, one for the form it
    // opens. If either is absent, the optional chaining opens nothing.
    await (await globals.hiringOffline?.())?.openHiringEdit("interview", card);
    return mounted;
  },
  field: "#offlineHiringEditForm [name=comment]",
  save: () => press("#offlineHiringEditForm [type=submit]"),
});

const interview = (city: string): SharedForms[string] => {
  // The id goes into the path and the action into the body, so a change consists of "edit" plus
  // the fields given.
  const change = (fields: object) => async (server: InProcessServer) => {
    const id = (await interviewIn(server, city))?.id;
    return colleague(server).send("PATCH", `/api/interviews/${id}`, { action: "edit", ...fields });
  };
  return {
    async open(server) {
      const mounted = await mountScreen("interviews", "owner", { server, city });
      // The empty record only satisfies the type when no interview is planned; the dialog would
      // then open without an id.
      await globals.openInterviewEditDialog((await interviewIn(server, city)) ?? ({} as InterviewRecord));
      return mounted;
    },
    field: "#interviewEditForm [name=comment]",
    mine: { text: "Придёт с камерой", held: "Придёт с камерой" },
    save: () => press("#interviewEditForm [type=submit]"),
    async held(server) {
      const now = await interviewIn(server, city);
      return [now?.comment, now?.telegram];
    },
    same: { change: change({ comment: "Опоздает" }), held: "Опоздает", shown: theirs("Опоздает") },
    other: { change: change({ telegram: "@zoya" }), held: "@zoya" },
    gone: "an interview is only called off",
  };
};

/**
 * Compared with === against both card ids and employeeId, so it has to stay a string.
 */
const ANNA = "101";

/**
 * Looks through two cities because one case moves her to primorsk. After that move the first list
 * no longer has her and the second request finds her; with neither, the result is undefined.
 */
async function cardOf(server: InProcessServer): Promise<RosterEmployee | undefined> {
  for (const city of [CITY, "primorsk"]) {
    const { body } = await colleague(server).get<{ employees: RosterEmployee[] }>(`/api/employees?city=${city}`);
    const card = body.employees.find(({ id }) => id === ANNA);
    if (card) return card;
  }
  return undefined;
}

/**
 * Sends the whole card as it stands at that moment with the given fields laid over it. A change of
 * the phone thus carries along the telegram that the form saved just before.
 */
const changeEmployee = (fields: object) => async (server: InProcessServer) =>
  colleague(server).post("/api/employees", { ...(await cardOf(server)), ...fields });

async function autumnOf(server: InProcessServer) {
  const { body } = await colleague(server).get<{ items: SeasonalAnswer[] }>(`/api/autumn-status?city=${CITY}`);
  return body.items.find(({ employeeId }) => employeeId === ANNA);
}

/**
 * Reads the current answer first and passes its revision on as expectedRevision, so the colleague
 * writes on top of the newest state. The given fields come last and win: desiredShiftsPerWeek: 2
 * replaces the stored number and leaves the days as they were.
 */
const changeAutumn = (fields: object) => async (server: InProcessServer) => {
  const answer = await autumnOf(server);
  const body = { ...answer, city: CITY, expectedRevision: answer?.revision, ...fields };
  return colleague(server).post(`/api/autumn-status/${ANNA}`, body);
};

/** The form says under its fields what became of the save, and closes once that has arrived. */
const saveAndHear = (button: string, receipt: string) => async () => {
  // Taken before the press, since the form closes afterwards. The element held here can still be
  // read once it has left the page, whereas a new lookup would find nothing.
  const caption = at(receipt) ?? expect.unreachable();
  await press(button);
  // Waiting has to be seen first. "idle" also counts as an end below, so a caption still at rest
  // from before the press would otherwise finish the wait too early.
  await expect.poll(() => caption.dataset.state, PATIENTLY).toBe("waiting");
  // Accepts a refusal as readily as a confirmation: this helper only waits for an outcome, and the
  // case judges it.
  await expect.poll(() => caption.dataset.state, PATIENTLY).toMatch(/confirmed|refused|idle/);
};

const saveEmployee = saveAndHear("#employeeSubmit", "#employeeCaption");

/**
 * The Saturday of the week that bookingIn asks for: Monday the 13th plus five days is the 18th.
 * Both dates have to move together.
 */
const SATURDAY = "2026-07-18";

/**
 * Takes the first slot of that Saturday, or undefined when there is none.
 */
async function bookingIn(server: InProcessServer) {
  const { body } = await colleague(server).get<{ slots: ShiftSlot[] }>(`/api/shift-slots?city=${CITY}&week=2026-07-13`);
  return body.slots.find(({ slot_date }) => slot_date === SATURDAY);
}

const changeBooking = (fields: object) => async (server: InProcessServer) =>
  colleague(server).post("/api/shift-slots", { city: CITY, id: (await bookingIn(server))?.id, ...fields });

/**
 * A save ends in one of two ways: the form shows the colleague's value, or the status line
 * confirms. Waiting for the confirmation alone would run into the timeout whenever there is a
 * conflict.
 */
const saveContacts = async () => {
  await press("#profileSaveBtn");
  const isShown = () => at("#portalProfileForm [data-theirs]") !== null;
  // Both conditions query the page again on each pass, so a redrawn form does no harm. A missing
  // status counts as empty text and does not match.
  await vi.waitUntil(() => isShown() || /подтверждены|на сервере ✓/.test(textOf("#profileStatus") ?? ""), PATIENTLY);
};

/** The manager corrects them meanwhile: by the name and the handle checks find their photographer. */
const ownContacts = (isKeptHere: boolean): SharedForms[string] => ({
  async open(server) {
    // Set before the cabinet mounts, so the whole visit runs under one setting.
    globalThis.TarkelOfflineAccess?.setEnabled(isKeptHere);
    // The switch sits on globalThis and outlives the test. Its reset is registered before
    // mounting, so later tests get it back even if the mount fails.
    onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
    const mounted = await mountCabinet("profile", "photographer", { server });
    // Typing may start only once the stored name is in the field; a name that arrived later could
    // replace what was typed.
    await expect.poll(() => at<HTMLInputElement>("#profileFullName")?.value, PATIENTLY).toBe("Анна Ветрова");
    return mounted;
  },
  field: "#profileFullName",
  mine: { text: "Анна Светлова", held: "Анна Светлова" },
  save: saveContacts,
  // Reads the manager's card and not the cabinet, so it shows what really reached the server.
  async held(server) {
    const card = await cardOf(server);
    return [card?.full_name, card?.telegram];
  },
  same: {
    change: changeEmployee({ full_name: "Анна Ветрова-Ли" }),
    held: "Анна Ветрова-Ли",
    shown: theirs("Анна Ветрова-Ли"),
  },
  other: { change: changeEmployee({ telegram: "anna_new" }), held: "anna_new" },
  gone: "whoever works here has a card",
});

/**
 * Built once at load, so the entries hold functions that take a server, and no id or record is
 * read ahead.
 */
const FORMS: SharedForms = {
  "one's own contacts": ownContacts(true),
  "one's own contacts where nothing is kept on the device": ownContacts(false),
  "an employee's card, after one's own first save": {
    async open(server) {
      const mounted = await mountScreen("team", "owner", { server });
      await press(`[data-emp-id="${ANNA}"] [data-team-action=edit]`);
      // This first save belongs to opening: the colleague's change then meets a form that has
      // already written to the card once and stayed open or been reopened by its own rules.
      await type("#employeeForm [name=telegram]", "anna");
      await saveEmployee();
      return mounted;
    },
    field: "#employeeForm [name=level_code]",
    mine: { text: "SSH", held: "SSH" },
    save: saveEmployee,
    // The server keeps the level as N while the form names it Н, hence the two spellings below.
    // The "gone" case is a move to another city, and cardOf still finds the card there.
    async held(server) {
      const card = await cardOf(server);
      return [card?.level_code, card?.phone];
    },
    same: { change: changeEmployee({ level_code: "N" }), held: "N", shown: theirs("Н") },
    other: { change: changeEmployee({ phone: "9002220002" }), held: "9002220002" },
    gone: { change: changeEmployee({ city: "primorsk" }), said: /Изменено коллегой/ },
  },

  "somebody's plans for the autumn": {
    async open(server) {
      const mounted = await mountScreen("team", "owner", { server });
      await tap(`[data-emp-id="${ANNA}"] [data-team-action=autumn]`);
      return mounted;
    },
    field: "#autumnStatusForm [name=desiredShiftsPerWeek]",
    mine: { text: "5", held: 5 },
    save: () => press("#autumnStatusForm [type=submit]"),
    // The typed "5" comes back as the number 5. join() turns the days into one string, ["mon",
    // "sun"] into "mon,sun", so they compare as a plain value; without an answer both are
    // undefined.
    async held(server) {
      const answer = await autumnOf(server);
      return [answer?.desiredShiftsPerWeek, answer?.availableDays.join()];
    },
    same: { change: changeAutumn({ desiredShiftsPerWeek: 2 }), held: 2, shown: theirs("2") },
    other: { change: changeAutumn({ availableDays: ["mon", "sun"] }), held: "mon,sun" },
    gone: "they go with their person's card",
  },
  "a booking on the shift board": {
    async open(server) {
      const mounted = await mountScreen("shifts", "owner", { server });
      // The chip is addressed by the booking's id, which ties the form to the slot that bookingIn
      // finds again later.
      await tap(`[data-chip="${(await bookingIn(server))?.id}"]`);
      return mounted;
    },
    field: "#shiftSlotForm [name=phone]",
    mine: { text: "9001112233", held: "9001112233" },
    save: saveAndHear("#shiftSlotSave", "#shiftSlotReceipt"),
    async held(server) {
      const booking = await bookingIn(server);
      return [booking?.phone, booking?.status];
    },
    same: { change: changeBooking({ phone: "9002220002" }), held: "9002220002", shown: theirs("9002220002") },
    other: { change: changeBooking({ status: "no_answer" }), held: "no_answer" },
    gone: {
      async change(server) {
        // Read before the deletion, because the id is needed in the path as well as in the body.
        const id = (await bookingIn(server))?.id;
        return colleague(server).send("DELETE", `/api/shift-slots/${id}`, { city: CITY, id });
      },
      said: /Эта запись уже удалена/,
    },
  },
  "a lead's card that is saved through the outbox": lead(CITY),
  "a lead's card that is saved directly": lead(DIRECT),
  "an interview's card that is saved through the outbox": interview(CITY),
  "an interview's card that is saved directly": interview(DIRECT),
  "an interview's contacts on a leased card": contacts(CITY),
  "an interview's contacts on a card that allows only those": contacts("primorsk"),
};

testSharedForms(FORMS);

const agreedLead = (city: string): SharedDeletion => {
  // Remembered here because the colleague's change turns "new" into "callback", after which leadIn
  // would no longer find this lead. open() must therefore run before the other steps.
  let id = "";
  return {
    async open(server) {
      const mounted = await mountScreen("leads", "owner", { server, city });
      id = (await leadIn(server, city))?.id ?? "";
      await tap(`[data-lb-toggle="${id}"]`);
      return mounted;
    },
    // A function, so the id is read at the time of asking and not while it is still empty.
    ask: () => tap(`[data-lead-id="${id}"][data-lead-action=delete]`),
    change: (server) =>
      colleague(server).post(`/api/leads/${id}/status`, { city, status: "callback", callback_at: "2026-07-17T12:00" }),
    agree,
    said: /Карточка уже изменена коллегой/,
    // Searches by id whatever the status. "callback" shows that the lead outlived the deletion;
    // undefined would mean it is gone.
    async held(server) {
      const { body } = await colleague(server).get<{ leads: LeadRecord[] }>(`/api/leads?city=${city}`);
      return body.leads.find((each) => each.id === id)?.status;
    },
    theirs: "callback",
  };
};

testSharedDeletions({ "a lead who has just been promised a call": agreedLead(CITY) });
