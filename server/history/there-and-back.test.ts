// What is taken back, while a colleague has changed something beside it, must leave exactly the colleague's change.
import { expect, test } from "vitest";
import type { AuditFeedReply } from "../../contracts/history";
import type { Reply } from "../../contracts/reply";
import { asRecords, asText } from "../../lib/parse";
import { planAt } from "../day-plan/plan.fixture";
import { auditLog } from "../ground/audit";
import { TEST_DATE } from "../in-process";
import {
  CITY,
  type Deed,
  LONG,
  MONTH,
  type Office,
  openOffice,
  sumsAfter,
  sumsOf,
  YESTERDAY,
} from "../testing/there-and-back.fixture";
import { OTHER_DATA } from "./fields";

/**
 * btoa takes characters up to U+00FF, so each \x escape here stands for one byte of the image.
 */
const PNG = `data:image/png;base64,${btoa("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x01\0\0\0\x01\x08\x06\0\0\0\x1f\x15\xc4\x89")}`;

/**
 * Takes one list out of a GET reply. The work day keeps its rows under "shifts", hence the third
 * argument; the other callers rely on "items".
 */
const itemsOf = async ({ get }: Office, path: string, list = "items") =>
  asRecords((await get<Reply>(`/api/${path}`))[list]);
/**
 * The id is looked up when the deed runs, in the office it runs in, so the same deed can be
 * replayed in a new office without carrying ids over. It follows the list's order at that moment.
 */
const first = async (office: Office, path: string) => asText((await itemsOf(office, path))[0]?.id);
const book = `expenses?city=${CITY}&kind=expense`;

/**
 * Finds the shift by the name it bears now, then writes by its id. Once the person of a shift has
 * been changed, the old name no longer leads to it. The given fields are spread last, so they
 * could override the reason as well.
 */
async function typeInto(office: Office, name: string, fields: object): Promise<unknown> {
  const shifts = await itemsOf(office, `work-day?city=${CITY}&date=${TEST_DATE}`, "shifts");
  const id = shifts.find((shift) => shift.employee_name === name)?.id;
  return office.post("/api/work-day/shift", { date: TEST_DATE, id, reason: "сверка", ...fields });
}

/**
 * Reads the login's key and revision right before the write, so that the expected revision is the
 * one that stands now.
 */
async function setAccess(office: Office, login: string, change: object): Promise<unknown> {
  const known = (await itemsOf(office, "admin/staff-credentials")).find((item) => item.login === login) ?? {};
  const { accountKey: targetRef, accessRevision: expectedRevision, role, cities } = known;
  const asked = { action: "save", targetRef, expectedRevision, expectedActorId: office.server.account("owner").id };
  // Role and cities go along as they are and the change is spread last: a change of the role keeps
  // the cities, and a change of the cities keeps the role.
  return office.send("POST", "/api/admin/account-access", { role, cities, ...asked, ...change });
}

/** Each is taken back by the history's undo. */
const UNDONE: Record<string, Deed> = {
  "a shift's person": (office) => {
    // The id and the name go together, since the undo compares both to tell whether the shift
    // passed to somebody else.
    const card = office.server.world.cities[0]?.employees.find(({ fullName }) => fullName === "Дарья Соколова");
    return typeInto(office, "Анна Ветрова", { employee_id: card?.id, employee_name: card?.fullName });
  },
  "a shift's takings": (office) => typeInto(office, "Анна Ветрова", { revenue: 9000 }),
  "a shift's level": (office) => typeInto(office, "Анна Ветрова", { level_code: "N" }),
  "a check's sum": async (office) => {
    const check = (await itemsOf(office, `checks?city=${CITY}&date=${TEST_DATE}`))[0] ?? {};
    // The sum that is being corrected is sent in minor units and the new one in whole units: a
    // check of 1500 is expected as 150 000.
    const asked = { amount: 9000, expected_amount_minor: Number(check.amount) * 100, reason: "опечатка" };
    return office.send("PATCH", `/api/checks/${check.id}`, asked);
  },
  "the day's plan": ({ post }) => post("/api/work-day/plan", { day_id: `d1-${TEST_DATE}`, plan: 77_000 }),
  "an expense's sum": async (office) =>
    office.send("PATCH", `/api/expenses/${await first(office, book)}`, { amount: 99_000 }),
  "an expense's date": async (office) =>
    office.send("PATCH", `/api/expenses/${await first(office, book)}`, { date: YESTERDAY }),
  "a refused expense": async (office) =>
    office.post(`/api/expenses/${await first(office, book)}/approval`, { approval: "rejected" }),
  "a deleted expense": async (office) =>
    office.send("DELETE", `/api/expenses/${await first(office, book)}`, { reason: "дубль" }),
  "a stock item": async (office) =>
    office.post("/api/inventory", { id: await first(office, `inventory?city=${CITY}`), qty: 40 }),
  "a piece of equipment": async (office) =>
    office.post("/api/equipment", { id: await first(office, `equipment?city=${CITY}`), note: "царапина" }),
  "the month's plan": ({ send }) => send("PUT", "/api/targets", { city: CITY, month: MONTH, target: 5 }),
  "a point's place on the map": ({ post }) => post("/api/point-coords", { name: "Вокзальная", lat: 58.1, lon: 56.2 }),
  "a partner's role": (office) => setAccess(office, "director", { role: "regional", cities: [CITY] }),
  "an administrator's role": (office) => setAccess(office, "admin", { role: "manager" }),
  "a manager's cities": (office) => setAccess(office, "manager", { cities: ["primorsk"] }),
};

const check = ({ server }: Office, employee: string) =>
  server.switches.deliverCheck({ city: CITY, employee, amount: 1500 });
const rates = (body: object) => (office: Office) => office.send("POST", "/api/rates", body);

/** What a colleague does meanwhile, and whether it may stand in the way. */
const MEANWHILE: Record<string, { isBeside: boolean; deed: Deed }> = {
  "other people's money": {
    isBeside: true,
    // The expense is a new one and the takings belong to another person's shift, so none of this
    // touches a record that a case above has changed. That is why the undo has to succeed beside
    // it.
    async deed(office) {
      const spent = { kind: "expense", date: TEST_DATE, category: "Прочее", amount: 900, comment: "скотч" };
      await office.post("/api/expenses", spent);
      await rates({ tiers: { Ш: [11, 12, 13] } })(office);
      await office.send("PATCH", "/api/cities/1", { regional_pct: 0.07, regional_tg: "regional2" });
      await typeInto(office, "Марья Ёлкина", { revenue: 14_400 });
    },
  },
  "a check of who was there": { isBeside: false, deed: (office) => check(office, "Анна Ветрова") },
  "a check of who is there now": { isBeside: false, deed: (office) => check(office, "Дарья Соколова") },
};

// Each change meets each of the colleague's deeds in an office of its own, so no pair sees what
// another pair has left.
test.each(Object.entries(UNDONE))(
  "%s is undone beside a colleague's change, or is refused and moves nothing",
  LONG,
  async (_name, change) => {
    for (const [meanwhile, { isBeside, deed }] of Object.entries(MEANWHILE)) {
      const office = openOffice();
      await change(office);
      // The newest event is read before the colleague's deed, which may write events of its own.
      // Later, limit=1 could give one of those instead of the change.
      const [event] = (await office.get<AuditFeedReply>("/api/audit?limit=1")).events;
      expect(JSON.stringify(event), "whoever takes it back reads what it was").not.toContain(OTHER_DATA.label);
      await deed(office);
      // Needed only where a refusal is allowed: then the sums must stay as they were just before
      // the request. Beside other people's money a refusal already fails the test, so nothing has
      // to be kept.
      const before = isBeside ? {} : await sumsOf(office);
      const { status } = await office.owner.post("/api/audit/undo", { auditId: event?.id, reason: "" });
      const isUndone = status === 200;
      // The deed's name stands on both sides, so that a failure inside the loop shows which deed
      // it was.
      if (isBeside) expect([meanwhile, status]).toEqual([meanwhile, 200]);
      // After an undo the office must equal a new one in which only the colleague's deed took
      // place; after a refusal it must equal itself from before. A half-applied undo fits neither.
      expect([meanwhile, await sumsOf(office)]).toEqual([meanwhile, isUndone ? await sumsAfter(deed) : before]);
    }
  },
);

/** The newest expense, of which that is changed. */
const alter =
  (change: object): Deed =>
  async (office) =>
    office.send("PATCH", `/api/expenses/${await first(office, book)}`, { reason: "сверка", ...change });
/**
 * Decides on the expense that heads the list when the deed runs, the same one that alter reaches
 * while the order of the list stays.
 */
const decide =
  (approval: string): Deed =>
  async (office) =>
    office.post(`/api/expenses/${await first(office, book)}/approval`, { approval });
/**
 * Corrects the check that heads the day's list. For one of 1500 it sends 150 000 as the expected
 * minor units and, in the cases below, 150 as the new amount.
 */
const correctNewestCheck =
  (amount: number): Deed =>
  async (office) => {
    const [newest = {}] = await itemsOf(office, `checks?city=${CITY}&date=${TEST_DATE}`);
    const asked = { amount, expected_amount_minor: Number(newest.amount) * 100, reason: "лишний ноль" };
    return office.send("PATCH", `/api/checks/${newest.id}`, asked);
  };
/**
 * Throws when the plan is not accepted. The test ignores what a deed returns, so a refused plan
 * would otherwise go unnoticed and leave nothing to take back.
 */
const planParts =
  (teamAmountMinor: number, pdAmountMinor: number): Deed =>
  async ({ server }) => {
    const parts = await planAt({ login: "owner" }, server).setTarget(teamAmountMinor, pdAmountMinor, 1);
    if (parts.status !== 200) throw new Error(JSON.stringify(parts.body));
  };
const photographed: Deed = async (office) =>
  office.post(`/api/inventory/${await first(office, `inventory?city=${CITY}`)}/files`, { name: "a.png", data: PNG });
/**
 * Picks a unit that somebody holds. The undo would have to bring the status "issued" back, which
 * the undo of equipment refuses, since that is the business of issue and return.
 */
const repaired: Deed = async (office) => {
  const issued = (await itemsOf(office, `equipment?city=${CITY}`)).find(({ status }) => status === "issued");
  return office.post("/api/equipment", { id: issued?.id, status: "repair" });
};

/** What was there before, the change that is taken back, what has become of the same record meanwhile, and whether it can go. */
test.each<[string, Deed[], Deed, Deed, boolean]>([
  [
    "takings lowered over a mistyped check that was corrected since",
    [(office) => check(office, "Анна Ветрова")],
    (office) => typeInto(office, "Анна Ветрова", { revenue: 11_550 }),
    correctNewestCheck(150),
    false,
  ],
  [
    "the level of a shift whose check was corrected since",
    [(office) => check(office, "Анна Ветрова")],
    (office) => typeInto(office, "Анна Ветрова", { level_code: "N" }),
    correctNewestCheck(150),
    true,
  ],
  ["the words of an expense that was refused since", [], alter({ comment: "бумага" }), decide("rejected"), true],
  [
    "the date of an approved expense whose sum was corrected since",
    [decide("approved")],
    alter({ date: YESTERDAY }),
    alter({ amount: 40_000 }),
    true,
  ],
  ["an item's photo", [], photographed, rates({ trainee: 12 }), false],
  ["the repair of what somebody holds", [], repaired, rates({ trainee: 12 }), false],
  [
    "the plan of the first days",
    [planParts(5_000_000, 1_000_000)],
    planParts(5_000_000, 2_000_000),
    () => undefined,
    true,
  ],
  [
    "the plan of the first days, divided anew since",
    [planParts(5_000_000, 1_000_000)],
    planParts(5_000_000, 2_000_000),
    planParts(4_000_000, 3_000_000),
    false,
  ],
])("%s: only its own change is taken back, or none is offered", async (_name, agreed, change, meanwhile, isOffered) => {
  // Plays the deeds one after another in a new office; later ones rely on what earlier ones left,
  // such as a correction on a delivered check.
  const after = async (deeds: Deed[]) => {
    const office = openOffice();
    for (const deed of deeds) await deed(office);
    return office;
  };
  // The day plan is read along with the usual sums, because two of the cases change how the plan
  // is divided.
  const sums = (office: Office) => sumsOf(office, [`operations/day-plan?city=${CITY}&date=${TEST_DATE}`]);
  const office = await after(agreed);
  // The id is foretold from the length of the log: with 7 events there, the change is taken to
  // write number 8. A change that logs several events is therefore undone by its first.
  const auditId = auditLog(office.server.world).length + 1;
  await change(office);
  await meanwhile(office);
  // Taken before the undo. When it is offered, the model is another office that never saw the
  // change; when it is not, it is this office as it stands, which the refused request must leave
  // alone.
  const left = await sums(isOffered ? await after([...agreed, meanwhile]) : office);
  // More than one event is asked for, as the colleague's deed may have put newer ones above the
  // change.
  const { events } = await office.get<AuditFeedReply>("/api/audit?limit=20");
  const { status } = await office.owner.post("/api/audit/undo", { auditId, reason: "" });
  // The feed and the request must agree: what is offered gives 200, and what is not offered gives
  // 422 even when it is asked for directly.
  expect([events.find(({ id }) => id === auditId)?.undo.available, status]).toEqual([isOffered, isOffered ? 200 : 422]);
  expect(await sums(office)).toEqual(left);
});

const close: Deed = ({ post }) => post("/api/work-day/commit", { date: TEST_DATE, status: "closed", plan: 50_000 });
const reopen: Deed = ({ post }) => post("/api/work-day/reopen", { date: TEST_DATE, reason: "опечатка" });
/**
 * Sets after how many shifts the bonus is due, with the amount kept at 500, so that two rules
 * differ in one number.
 */
const rule =
  (shiftsBonusN: number): Deed =>
  ({ send }) =>
    send("POST", "/api/ops-settings", { shiftsBonusN, shiftsBonusAmount: 500 });
/**
 * The two parts add up to 1. The case of the owner who leaves gives the whole to the first and
 * later sends this same list to restore the split.
 */
const OWNERS = [
  { key: "owner", label: "Лерант", pct: 0.6 },
  { key: "zorvik", label: "Зорвика", pct: 0.4 },
];
const shares =
  (partners: object[]): Deed =>
  ({ send }) =>
    send("PUT", "/api/dir-config", { partners });
/**
 * Serves twice in one case: once while the owner is in the split, and once after that owner has
 * left it.
 */
const payIn: Deed = ({ send }) =>
  send("POST", "/api/dir-settlement", { mode: "add", month: MONTH, partner: "zorvik", paid: 1000, comment: "" });

/** What has been agreed before, the way there, a change meanwhile, and the way back. */
test.each<[string, Deed[], Deed, Deed, Deed]>([
  ["a day that is opened after the bonuses' rule has changed", [rule(1), close], reopen, rule(30), close],
  [
    "the network's rates, which were a city's own for a while",
    [rates({ city: CITY, trainee: 12 })],
    rates({ trainee: 12 }),
    rates({ city: CITY, tiers: { Ш: [11, 12, 13] } }),
    rates({ trainee: 10 }),
  ],
  ["an owner who leaves the split", [payIn], shares([{ ...OWNERS[0], pct: 1 }]), payIn, shares(OWNERS)],
])("%s: back again, only the change in between is left", async (_name, agreed, there, meanwhile, back) => {
  // Both sides of the comparison begin with the same agreed deeds, so they differ in the way there
  // and back alone.
  const after = async (deeds: Deed[]) => {
    const office = openOffice();
    for (const deed of [...agreed, ...deeds]) await deed(office);
    return sumsOf(office);
  };
  // For the rates, a trainee rate of 12 is set for the network and later put back to 10, while the
  // city gets new tiers in between. The result must equal an office where just the tiers were set,
  // with the city's own 12 intact.
  expect(await after([there, meanwhile, back])).toEqual(await after([meanwhile]));
});
