// The region's own forms, and what holds for the whole network: salary rates, the rating's formula.
import { vi } from "vitest";
import type { RateConfig } from "../../contracts/rates";
import type { WorkDayReply } from "../../contracts/workday-api";
import { globals } from "../../lib/globals";
import type { InProcessServer } from "../../server/in-process";
import { activeFormula, FIRST_FORMULA } from "../../server/rating/formula";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedDeletions, testSharedForms } from "./colleague";
import { explain, PATIENTLY, press, pressTab } from "./hands";

/**
 * The day that is queried, the day the clock is set to and, cut to "2026-07", the month of the
 * formula all come from here, so they cannot drift apart.
 */
const TODAY = "2026-07-16";
const NAME = "Тимур Садыков";
/**
 * Used for the deletion alone; the form cases work on the other employee's shift.
 */
const MISSING = "Глеб Орлов";
/**
 * The region's screens are mounted as "regional", so there the colleague is another account. The
 * rates and the formula are opened by the owner as well.
 */
const colleague = (server: InProcessServer) => server.api("owner");

async function dayOf(server: InProcessServer): Promise<WorkDayReply> {
  return (await colleague(server).get<WorkDayReply>(`/api/work-day?city=severogorsk&date=${TODAY}`)).body;
}

/**
 * Finds a shift by the employee's name. After a change of employee_name the old name finds
 * nothing, which is why the deletion below searches by another mark.
 */
async function shiftIn(server: InProcessServer, name = NAME) {
  const { shifts } = await dayOf(server);
  return shifts.find(({ employee_name }) => employee_name === name);
}

/**
 * Takes the shift's identity and revision from the server just before writing, so the colleague's
 * change builds on the current state. Only the given fields are added: { revenue: 82_000 } says
 * nothing of the camera.
 */
const changeShift = (fields: object, name?: string) => async (server: InProcessServer) => {
  const { id, client_key, revision } = (await shiftIn(server, name)) ?? {};
  const { day } = await dayOf(server);
  const body = { business_day_id: day.id, id, client_key, expected_revision: revision, ...fields };
  return colleague(server).post("/api/work-day/shift", body);
};

/**
 * The plan belongs to the day and is checked against the day's revision, not the shift's. The
 * field is spelled expectedRevision here and expected_revision for a shift.
 */
const changePlan = (plan: number) => async (server: InProcessServer) => {
  const { day } = await dayOf(server);
  return colleague(server).post("/api/work-day/plan", { day_id: day.id, plan, expectedRevision: day.revision });
};

async function openWorkday(server: InProcessServer) {
  const mounted = await mountScreen("regional", "regional", { server });
  // A whole minute lies ahead, so only what happens here moves the figures.
  server.switches.setClock(`${TODAY}T18:43:00+03:00`);
  // Both switches are set before the view is opened, so its figures are drawn under them from the
  // start.
  server.switches.usePlainPlan();
  await press("#regionalRoot [data-reg-view=workday]");
  return mounted;
}

/**
 * The order follows the cases below: Ш is edited here, Н is what the colleague changes beside it.
 * A level without rates gives undefined.
 */
async function ratesOf(server: InProcessServer) {
  const { tiers } = (await colleague(server).get<RateConfig>("/api/rates")).body;
  return [tiers.Ш?.[0], tiers.Н?.[0]] as const;
}

/**
 * Replaces only the first rate of one level and keeps the rest of its row: [a, b, c] with 36
 * becomes [36, b, c]. The other levels are not sent.
 */
const changeRate = (level: string, rate: number) => async (server: InProcessServer) => {
  const { tiers } = (await colleague(server).get<RateConfig>("/api/rates")).body;
  return colleague(server).post("/api/rates", { tiers: { [level]: [rate, ...(tiers[level] ?? []).slice(1)] } });
};

/**
 * Starts from FIRST_FORMULA, not from the formula in force. The merge is shallow, so a change
 * inside leader has to bring the whole leader object along, as the "other" case does.
 */
const changeFormula = (change: object) => (server: InProcessServer) =>
  colleague(server).post("/api/ratings/rules", { ...FIRST_FORMULA, ...change });

const openShift = (name: string) => async (server: InProcessServer) => {
  const mounted = await openWorkday(server);
  const rows = () => [...document.querySelectorAll(".region-editor")];
  // The list is queried anew on each pass until a row contains the name, since the rows may appear
  // only after the view has opened.
  const row = await vi.waitUntil(() => rows().find(({ textContent }) => textContent?.includes(name)), PATIENTLY);
  row.querySelector<HTMLElement>(".region-editor-head")?.click();
  return mounted;
};

const FORMS: SharedForms = {
  "the region's shift": {
    open: openShift(NAME),
    field: ".region-shift-form [name=revenue]",
    mine: { text: "81 000", held: 81_000 },
    save: () => press(".region-shift-form [type=submit]"),
    // Insisting is the same press as saving, followed by the explanation that is then asked for.
    async insist() {
      await press(".region-shift-form [type=submit]");
      await explain();
    },
    // The text "81 000" is typed with a space and stored as the number 81000, so the comparison is
    // free of formatting.
    async held(server) {
      const shift = await shiftIn(server);
      return [shift?.revenue, shift?.camera];
    },
    same: { change: changeShift({ revenue: 82_000 }), held: 82_000, shown: "Коллега: 82000" },
    other: { change: changeShift({ camera: "Canon R9" }), held: "Canon R9" },
    gone: {
      // A shift goes away by being cancelled with a reason, and its id has to be read first for
      // the path.
      async change(server) {
        const shift = await shiftIn(server);
        return colleague(server).post(`/api/work-day/shift/${shift?.id}/cancel`, { reason: "Двойная запись" });
      },
      said: /Удалён/,
    },
  },
  "the region's plan of a day": {
    open: openWorkday,
    field: "[data-reg-workday-city=severogorsk] .region-plan [name=plan]",
    mine: { text: "90 000", held: 90_000 },
    save: () => press("[data-reg-workday-city=severogorsk] .region-plan [type=submit]"),
    // The two values come from different records, the plan from the day and the camera from a
    // shift. The "other" change thus touches the same day without touching its plan.
    async held(server) {
      return [(await dayOf(server)).day.plan, (await shiftIn(server))?.camera];
    },
    same: { change: changePlan(95_000), held: 95_000, shown: "Коллега: 95000" },
    other: { change: changeShift({ camera: "Canon R9" }), held: "Canon R9" },
    gone: "a day stays",
  },
  "the network's rates": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      // The form is set up before its tab is pressed, so the field is there when typing starts.
      await globals.setupRatesAdmin();
      await pressTab("#ratesTabBtn");
      return mounted;
    },
    field: "#ratesForm [name='tier-Ш-0']",
    mine: { text: "20", held: 20 },
    save: () => press("#ratesSaveButton"),
    held: ratesOf,
    same: { change: changeRate("Ш", 36), held: 36, shown: /Виктор Лерант, сегодня [\d:]+: 36/ },
    other: { change: changeRate("Н", 31), held: 31 },
    gone: "every level has its rates",
  },
  "the rating's formula": {
    async open(server) {
      const mounted = await mountScreen("team.formula", "owner", { server });
      // onActivated does nothing because the result is read from the server and not from this
      // callback.
      await globals.openRatingFormula({ city: "severogorsk", month: TODAY.slice(0, 7), onActivated: () => {} });
      return mounted;
    },
    field: "#ratingRuleForm [name=eloHalfLifeDays]",
    mine: { text: "90", held: 90 },
    save: () => press("#ratingRuleForm [type=submit]"),
    // Asks the server's world directly for the formula in force, so no request is needed and the
    // pair is returned at once.
    held({ world }) {
      const { eloHalfLifeDays, leader } = activeFormula(world);
      return [eloHalfLifeDays, leader.plan];
    },
    same: { change: changeFormula({ eloHalfLifeDays: 120 }), held: 120, shown: /Виктор Лерант, сегодня [\d:]+: 120/ },
    other: { change: changeFormula({ leader: { ...FIRST_FORMULA.leader, plan: 35, battle: 0 } }), held: 35 },
    gone: "there is one formula",
  },
};

testSharedForms(FORMS);

testSharedDeletions({
  "the region's shift of somebody who has not come": {
    open: openShift(MISSING),
    // The :has() part picks the row whose form is open, so the button of another shift cannot be
    // hit.
    ask: () => press(".region-editor:has(.region-shift-form) [data-reg-shift-delete]"),
    change: changeShift({ employee_name: "Вера Зимина", employee_id: "", bonus: 500 }, MISSING),
    // The deletion is agreed to by giving a reason, not by a plain confirmation.
    agree: () => explain("Не вышел"),
    said: /На этом выходе теперь Вера Зимина/,
    // The colleague has put another name on the shift, so the bonus of 500 serves as its mark. If
    // the shift had been deleted, the search would give undefined.
    held: async (server) => (await dayOf(server)).shifts.find(({ bonus }) => bonus === 500)?.bonus,
    theirs: 500,
  },
});
