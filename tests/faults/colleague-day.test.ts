// The workday's cards, which save by themselves, and the day's report.
import { vi } from "vitest";
import { globals } from "../../lib/globals";
import { planAt } from "../../server/day-plan/plan.fixture";
import { type InProcessServer, TEST_DATE } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { activeChecks } from "../../server/workday/records";
import { mountScreen } from "../support/mount-screen";
import { type SharedForm, type SharedForms, testSharedDeletions, testSharedForms } from "./colleague";
import { at, explain, PATIENTLY, press, pressUntil, ready } from "./hands";

const NAME = "Глеб Орлов";

/**
 * Looks the shift up by name on each call and skips cancelled ones. It gives undefined when there
 * is no city, and also once the shift has been passed to another employee.
 */
function shiftIn({ world }: InProcessServer) {
  const shifts = world.cities[0] ? dayOf(world.cities[0], TEST_DATE).shifts : [];
  return shifts.find((shift) => shift.fields.employee_name === NAME && !shift.cancelled);
}

/**
 * Finds the shift by its bonus of 500 and not by name, because one of the deletion cases puts
 * another person into it and `shiftIn` would then find nothing. Both changes in those cases set
 * this bonus.
 */
const replaced = ({ world }: InProcessServer) =>
  world.cities[0] &&
  dayOf(world.cities[0], TEST_DATE).shifts.find((shift) => shift.fields.bonus === 500 && !shift.cancelled);

/**
 * Sends only the keys that locate the shift and the changed fields, so a change of the camera says
 * nothing about the takings.
 */
const change = (fields: object) => (server: InProcessServer) =>
  server.api("owner").post("/api/work-day/shift", { ...about(server), ...fields });

function about(server: InProcessServer) {
  return { city: "severogorsk", date: TEST_DATE, id: shiftIn(server)?.id };
}

const CARD: Pick<SharedForm, "open" | "gone"> = {
  // The card is found by the shift's id on the server. Waiting for the camera field makes sure the
  // row has unfolded before anything is typed into it.
  async open(server) {
    const mounted = await mountScreen("today", "manager", { server });
    const card = `.beta-row[data-saved-id="${shiftIn(server)?.id}"]`;
    await press(`${card} [data-beta-toggle]`);
    await ready(`${card} [data-field=camera]`);
    return mounted;
  },
  gone: {
    change: (server) =>
      server.api("owner").post(`/api/work-day/shift/${shiftIn(server)?.id}/cancel`, { reason: "Двойная запись" }),
    said: /Выход удалили, а твоя правка создаёт его заново/,
  },
};

const day = ({ world }: InProcessServer) => world.cities[0] && dayOf(world.cities[0], TEST_DATE);

/**
 * Sends the stored report with the given fields laid over it. After a report of 9000 and 300, a
 * change of cash to 11 000 still sends 300 photos, so the other field stays as it was.
 */
const report = (fields: object) => (server: InProcessServer) =>
  server
    .api("owner")
    .post("/api/work-day/report", { business_day_id: day(server)?.id, ...day(server)?.report, ...fields });

const PLANNED = "Анна Ветрова";

/**
 * Works on tomorrow's plan as admin, while the page is opened by a manager, so the changes come
 * from another login.
 */
const planOf = (server: InProcessServer) => planAt({ login: "admin", date: "tomorrow" }, server);

const changePlan = (changes: object) => (server: InProcessServer) => planOf(server).patch(PLANNED, changes);

const FORMS: SharedForms = {
  "a person's row of the day plan": {
    async open(server) {
      const mounted = await mountScreen("day-plan", "manager", { server });
      await globals.openDayPlan({ city: "severogorsk", cityTitle: "Северогорск", date: "tomorrow" });
      await ready("[data-dp-row] [name=minimumTarget]");
      return mounted;
    },
    field: "[data-dp-row] [name=minimumTarget]",
    mine: { text: "5000", held: 500_000 },
    insist: () => press("[data-dp-mine]"),
    // The plan keeps sums in hundredths: 5000 typed is held as 500_000, and the colleague's
    // 600_000 is shown as 6000. The target comes first because it is the field being typed; the
    // note is the one `other` changes.
    async held(server) {
      const { targets, note } = (await planOf(server).rowOf(PLANNED)).row;
      return [targets.minimumMinor, note];
    },
    same: { change: changePlan({ minimumTargetMinor: 600_000 }), held: 600_000, shown: /сегодня [\d:]+: 6000/ },
    other: { change: changePlan({ note: "У фонтана" }), held: "У фонтана" },
    gone: {
      // The deletion names the row by its `target`, which is read from the plan just before it is
      // sent.
      change: async (server) => planOf(server).send("delete_row", (await planOf(server).rowOf(PLANNED)).target),
      said: /Эту строку удалили/,
    },
  },
  "the day's report": {
    // The report is stored before the page is mounted, so the form has a saved cash sum to start
    // from.
    async open(server) {
      await report({ cash: 9000, photos_count: 300 })(server);
      const mounted = await mountScreen("today", "manager", { server });
      await pressUntil("#shiftReportButton", "#shiftReportDialog[open]");
      // Waits for the stored cash to appear in the field. Text typed before that could be
      // overwritten when the form fills in.
      await vi.waitUntil(() => at<HTMLInputElement>("#shiftReportCash")?.value, PATIENTLY);
      return mounted;
    },
    field: "#shiftReportCash",
    mine: { text: "12 000", held: 12_000 },
    save: () => press("#shiftReportSubmit"),
    held: (server) => [day(server)?.report?.cash, day(server)?.report?.photos_count],
    same: { change: report({ cash: 11_000 }), held: 11_000, shown: /Виктор Лерант, сегодня [\d:]+: 11000/ },
    other: { change: report({ photos_count: 350 }), held: 350 },
    gone: "a day keeps its report",
  },
  "a shift's takings on the workday": {
    ...CARD,
    field: ".beta-row.open [data-field=revenue]",
    mine: { text: "81000", held: 81_000 },
    insist: () => press(".beta-row.open [data-workday-takings=own]"),
    // Takings first and camera second, matching the typed field and the one changed by `other`.
    // The camera case below swaps the two.
    held: (server) => [shiftIn(server)?.fields.revenue, shiftIn(server)?.fields.camera],
    same: { change: change({ revenue: 80_000 }), held: 80_000, shown: /Сбор изменил коллега. На сервере 80 000 ₽/ },
    other: { change: change({ camera: "Canon R9" }), held: "Canon R9" },
  },
  "a shift's camera on the workday": {
    ...CARD,
    field: ".beta-row.open [data-field=camera]",
    mine: { text: "Canon R6", held: "Canon R6" },
    // Here the manager's own camera is kept through the cancel button of the dialog, not through
    // its confirming one, and Canon R6 is what should be held.
    async insist() {
      await press(".beta-row.open [data-workday-resolve-conflicts]");
      await press("#confirmDialog[open] #confirmCancelBtn");
    },
    held: (server) => [shiftIn(server)?.fields.camera, shiftIn(server)?.fields.revenue],
    same: {
      change: change({ camera: "Canon R9" }),
      held: "Canon R9",
      shown: /Выход изменил коллега/,
    },
    other: { change: change({ revenue: 80_000 }), held: 80_000 },
  },
};

testSharedForms(FORMS);

const INSTEAD = "Вера Зимина";

/**
 * Shared by both deletions of a shift, which differ just in what the colleague does meanwhile.
 * `held` gives 500 while the shift stands with the colleague's bonus, and undefined once it is
 * cancelled.
 */
const ABSENT = {
  open: CARD.open,
  ask: () => press(".beta-row.open [data-delete-row]"),
  // Takes no argument and always gives the same reason, whereas the check's case passes `explain`
  // itself.
  agree: () => explain("Не вышел"),
  held: (server: InProcessServer) => replaced(server)?.fields.bonus,
  theirs: 500,
};

const lastCheck = ({ world }: InProcessServer) =>
  world.cities[0] &&
  activeChecks(dayOf(world.cities[0], TEST_DATE)).find(({ employeeName }) => employeeName === INSTEAD);

testSharedDeletions({
  "a check": {
    // The check is delivered before the page is mounted, so it can be there from the first load.
    async open(server) {
      server.switches.deliverCheck({ employee: INSTEAD, amount: 500 });
      return mountScreen("today", "manager", { server });
    },
    ask: () => pressUntil("[data-delete-check-adm]", "dialog[open] .danger-action-form"),
    agree: explain,
    // The body mixes two units: `amount` is in whole roubles, `expected_amount_minor` in
    // hundredths. The delivered 500 is therefore expected as 50_000 and becomes 700.
    change: (server) =>
      server.api("owner").send("PATCH", `/api/checks/${lastCheck(server)?.id}`, {
        amount: 700,
        expected_amount_minor: 50_000,
      }),
    said: /Чек уже изменён: сейчас 700/,
    // Answers 700 as long as the colleague's version of the check is active, and undefined when
    // none of this employee's checks is left.
    held: (server) => lastCheck(server)?.amount,
    theirs: 700,
  },
  "the shift of somebody who has not come": {
    ...ABSENT,
    // The colleague who came instead, in the place of the first.
    change: change({ employee_name: INSTEAD, employee_id: "", bonus: 500 }),
    said: RegExp(`На этом выходе теперь ${INSTEAD}`),
  },
  "the shift of somebody who is given a bonus": {
    ...ABSENT,
    change: change({ bonus: 500 }),
    said: /Бонус выхода тем временем изменился: сейчас 500/,
  },
});
