// The money of a working day: shifts, checks, add-on sales and the day's closing.
import { sumOf } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { planAt } from "../../server/day-plan/plan.fixture";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, TEST_DATE } from "../../server/in-process";
import { guardedChecksOf } from "../../server/workday/check-guard";
import { dayOf } from "../../server/workday/days";
import { deliveriesOf } from "../../server/workday/delivery-inbox";
import { activeChecks, liveShifts } from "../../server/workday/records";
import { mountScreen } from "../support/mount-screen";
import { agree, at, explain, press, pressUntil, ready, tap, type } from "./hands";
import type { MoneyWrites, Mounted } from "./money-write";

/**
 * The form in the last editor of the city's block, where a shift that was just added is looked
 * for.
 */
const NEW_OF_REGION = "[data-reg-workday-city=severogorsk] .region-editor:last-child form";
const TOMORROW = "2026-07-17";
const ANNA = "Анна Ветрова";
const VERA = "Вера Зимина";
/** The city whose bots have trouble. */
const GUARDED = "primorsk";
const GLEB = "Глеб Орлов";

const cityOf = ({ world }: InProcessServer) => cityByCode(world, "severogorsk");
/**
 * Nothing is kept between calls: the day is looked up anew each time, so a reading after a write
 * shows what the server holds then.
 */
const today = (server: InProcessServer) => dayOf(cityOf(server), TEST_DATE);
const shiftOf = (server: InProcessServer, name: string) =>
  today(server).shifts.find(({ fields }) => fields.employee_name === name);
/**
 * Built from the shift's stored id, so it can point only at a shift that the server already has.
 */
const cardOf = (server: InProcessServer, name: string) => `.beta-row[data-saved-id="${shiftOf(server, name)?.id}"]`;
/**
 * Gives the whole list of a person's amounts and not their sum, so a check entered twice shows as
 * [1500, 1500] instead of [1500].
 */
const checksOf = (name: string) => (server: InProcessServer) =>
  activeChecks(today(server))
    .filter(({ employeeName }) => employeeName === name)
    .map(({ amount }) => amount);

/**
 * Waits for the first shift row before handing the page over, so the presses that follow find the
 * day drawn.
 */
const openAs =
  (login = "manager") =>
  async (server: InProcessServer) => {
    const mounted = await mountScreen("today", login, { server });
    await ready(".beta-row");
    return mounted;
  };
const open = openAs();

const withCheck = (server: InProcessServer) => server.switches.deliverCheck({ employee: VERA, amount: 500 });
/**
 * Takes the last active check of the day at the moment of the call. The rows that use it deliver a
 * check first, so there is one to find.
 */
const checkButton = (server: InProcessServer, mark: string) =>
  `[data-${mark}-check-adm="${activeChecks(today(server)).at(-1)?.id}"]`;

/**
 * Writes straight into the server's records. Only an empty end time is filled with 21:00; a shift
 * that already has one keeps it.
 */
function endShifts(server: InProcessServer): void {
  for (const { fields } of today(server).shifts) fields.end_time ||= "21:00";
}

/**
 * The add-on buttons belong to Anna's card, so the card is unfolded first, and the page is handed
 * over once they are there.
 */
async function openSection(server: InProcessServer) {
  const mounted = await open(server);
  await press(`${cardOf(server, ANNA)} [data-beta-toggle]`);
  await ready(".workday-sect-addons [data-addon-delta]");
  return mounted;
}

const salesOf = (server: InProcessServer) => shiftOf(server, ANNA)?.sales ?? [];

/**
 * Starts from the button that opens the dialog, so the same steps serve both for the first attempt
 * and for resuming. The employee is chosen by the id of the shift and not by name, and setting the
 * value directly fires no event.
 */
async function enterCheck({ server }: Mounted): Promise<void> {
  await tap("[data-workday-manual-check-open]");
  const choice = await ready("#workdayManualCheckEmployee");
  Object.assign(choice, { value: shiftOf(server, VERA)?.id });
  await type("#workdayManualCheckAmount", "1500");
  await press("#workdayManualCheckSubmit");
}

/**
 * Each row pairs an action on the page with a reading taken from the server, so a number that is
 * merely shown on the screen does not pass for a stored one.
 */
export const DAY_WRITES: MoneyWrites = {
  "a shift's takings": {
    route: "POST /api/work-day/shift",
    login: "manager",
    open,
    // Typing is the whole write: no button is pressed to save it.
    make: ({ server }) => type(`${cardOf(server, GLEB)} [data-field=revenue]`, "3000"),
    held: (server) => shiftOf(server, GLEB)?.fields.revenue,
    once: 3000,
    unanswered: "waits",
  },
  "a new shift": {
    route: "POST /api/work-day/shift",
    login: "manager",
    open,
    // The second step finds the row by its being open and not by its saved id, so it still works
    // if the name has been stored in between.
    async make() {
      await press("#addRowButton");
      await type('.beta-row[data-saved-id=""] [data-field=employee]', "Пётр Новый");
      await type(".beta-row.open [data-field=revenue]", "4321");
    },
    // Counts shifts by their unusual takings, so a second shift stored by a repeated write would
    // read as 2.
    held: (server) => today(server).shifts.filter(({ fields }) => fields.revenue === 4321).length,
    once: 1,
    unanswered: "waits",
    addsUp: true,
  },
  "a new shift of the region": {
    route: "POST /api/work-day/shift",
    login: "regional",
    async open(server) {
      const mounted = await mountScreen("regional", "regional", { server });
      await press("[data-reg-view=workday]");
      await ready("[data-reg-add-shift=severogorsk]");
      return mounted;
    },
    async make() {
      await press("[data-reg-add-shift=severogorsk]");
      await type(`${NEW_OF_REGION} [name=employee_name]`, "Пётр Новый");
      await type(`${NEW_OF_REGION} [name=revenue]`, "4321");
      // They are still being read.
      await ready(`${NEW_OF_REGION} [name=trainee_employee_id]`);
      await press(`${NEW_OF_REGION} [type=submit]`);
    },
    // Presses only the submit button. Going through the whole of make again would add another
    // form, and with it another shift.
    again: () => press(`${NEW_OF_REGION} [type=submit]`),
    held: (server) => today(server).shifts.filter(({ fields }) => fields.revenue === 4321).length,
    once: 1,
    unanswered: "repeats",
    addsUp: true,
  },
  "a shift's deletion": {
    route: "POST /api/work-day/shift/:id/cancel",
    login: "manager",
    open,
    // The card is unfolded first, because the delete button is inside it.
    async make({ server }) {
      await press(`${cardOf(server, GLEB)} [data-beta-toggle]`);
      await press(`${cardOf(server, GLEB)} [data-delete-row]`);
      await explain();
    },
    // Looks among the live shifts only, so a cancelled shift counts as gone even if its record is
    // kept.
    held: (server) => liveShifts(today(server)).some(({ fields }) => fields.employee_name === GLEB),
    once: false,
    unanswered: "reads",
  },
  "a day's plan": {
    route: "POST /api/work-day/plan",
    login: "manager",
    before: (server) => server.switches.usePlainPlan(),
    open,
    make: () => type("#planInput", "61000"),
    held: (server) => today(server).plan,
    once: 61_000,
    unanswered: "waits",
  },
  "a check entered by hand": {
    route: "POST /api/checks/manual",
    login: "manager",
    open,
    make: enterCheck,
    resume: enterCheck,
    held: checksOf(VERA),
    once: [1500],
    unanswered: "reads",
    addsUp: true,
  },
  "a corrected check": {
    route: "PATCH /api/checks/:id",
    login: "manager",
    before: withCheck,
    open,
    // Leaving the field ends the edit; there is no button to confirm it. The delivered check of
    // 500 then reads as [700], while a correction stored as a second check would read as two
    // amounts.
    async make({ server }) {
      await pressUntil(checkButton(server, "edit"), ".check-editor input");
      await type(".check-editor input", "700");
      at(".check-editor input")?.blur();
    },
    held: checksOf(VERA),
    once: [700],
    unanswered: "waits",
  },
  "a deleted check": {
    route: "DELETE /api/checks/:id",
    login: "manager",
    before: withCheck,
    open,
    async make({ server }) {
      await pressUntil(checkButton(server, "delete"), ".danger-action-dialog[open]");
      await explain();
    },
    held: checksOf(VERA),
    once: [],
    unanswered: "waits",
  },
  "goods handed out": {
    route: "POST /api/addon-issues",
    login: "manager",
    open: openSection,
    // One press adds one piece, and 6 is the count expected after it, so a press that was counted
    // twice would show as 7.
    make: () => press('.workday-sect-addons [data-addon-delta="1"]'),
    held: (server) => [...(shiftOf(server, ANNA)?.issued.values() ?? [])][0],
    once: 6,
    unanswered: "reads",
  },
  "a corrected add-on sale": {
    route: "PATCH /api/addon-sales/:id",
    login: "manager",
    open: openSection,
    async make() {
      await press("[data-addon-correct]");
      await type("[data-addon-line-total]", "500");
      await type("#addonCorrectionDialog [name=reason]", "Скидка гостю");
      await press("#addonCorrectionDialog [type=submit]");
    },
    // Sends the dialog once more with the total and the reason already typed.
    again: () => press("#addonCorrectionDialog [type=submit]"),
    // Adds up the lines of each sale in minor units, so the typed 500 is held as 500 × 100 =
    // 50,000. The list has one total for each sale.
    held: (server) => salesOf(server).map(({ lines }) => sumOf(lines, ({ line_total_minor }) => line_total_minor)),
    once: [50_000],
    unanswered: "repeats",
  },
  "an annulled add-on sale": {
    route: "DELETE /api/addon-sales/:id",
    login: "manager",
    open: openSection,
    async make() {
      await press("[data-addon-delete]");
      await type("#addonCorrectionDialog [name=reason]", "Гость вернул товар");
      await press("#addonCorrectionDelete");
    },
    again: () => press("#addonCorrectionDelete"),
    // An annulled sale stays in the list with a mark, so the expected result is one marked sale
    // and not an empty list.
    held: (server) => salesOf(server).map(({ voided }) => Boolean(voided)),
    once: [true],
    unanswered: "repeats",
  },
  "a day's closing": {
    route: "POST /api/work-day/commit",
    login: "manager",
    before: endShifts,
    open,
    async make() {
      await press("#closeShiftButton");
      await agree();
    },
    // A day counts as closed as soon as it has a closedWith, whatever is in it.
    held: (server) => today(server).closedWith !== undefined,
    once: true,
    unanswered: "reads",
  },
  "a day's reopening": {
    route: "POST /api/work-day/reopen",
    login: "owner",
    // The day is closed through the API before the page opens, so the page finds a closed day with
    // its reopening button.
    async before(server) {
      endShifts(server);
      await server
        .api("owner")
        .post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
    },
    open: openAs("owner"),
    async make() {
      await press("#reopenShiftButton");
      await explain();
    },
    held: (server) => today(server).closedWith !== undefined,
    once: false,
    unanswered: "reads",
  },
  "a messenger's check recorded today": {
    route: "POST /api/check-delivery-inbox/record-today",
    login: "manager",
    before: (server) => server.switches.failDelivery({ employee: VERA, amount: 900 }),
    open,
    // The delivery is the last one in the city's inbox, which the failed delivery above has
    // filled. Recording it takes a choice, a written explanation and a confirmation, in that
    // order.
    async make({ server }) {
      await tap(`[data-preview-check-delivery="${deliveriesOf(cityOf(server)).at(-1)?.id}"]`);
      await press('[data-review="today"]');
      await type("#checkDeliveryDialog textarea", "Сверено с гостем");
      await press('[data-review="record"]');
    },
    held: checksOf(VERA),
    once: [900],
    unanswered: "reads",
  },
  "a messenger's check sent again": {
    route: "POST /api/check-delivery-inbox/retry",
    login: "manager",
    before: (server) => server.switches.failDelivery({ employee: VERA, amount: 900 }),
    open,
    // Sending again takes a single press after the preview, with no explanation to type.
    async make({ server }) {
      await tap(`[data-preview-check-delivery="${deliveriesOf(cityOf(server)).at(-1)?.id}"]`);
      await press('[data-review="retry"]');
    },
    held: checksOf(VERA),
    once: [900],
    unanswered: "reads",
  },
  "a suspicious check's approval": {
    route: "POST /api/check-guard/action",
    login: "owner",
    // Opens the page of the other city, and the reading below has to look there too: cityOf would
    // give the wrong one.
    open: (server) => mountScreen("today", "owner", { server, city: GUARDED }),
    async make() {
      await tap('[data-check-guard-action="approve"]');
      await type("dialog[open] textarea", "Сверено с гостем");
      await press("dialog[open] [type=submit]");
    },
    // A check without a decision is passed over, so only approvals are counted.
    held: (server) =>
      guardedChecksOf(cityByCode(server.world, GUARDED)).filter(({ decision }) => decision?.action === "approve")
        .length,
    once: 1,
    unanswered: "reads",
  },
  "a manager's own check": {
    route: "POST /api/photographer/check",
    login: "manager",
    // The open called inside is the function declared above and not this method, since a method's
    // name is not visible in its own body. The dialog is then opened by the page's global
    // function, without a button.
    async open(server) {
      const mounted = await open(server);
      await globals.openPhotographerDialog();
      return mounted;
    },
    async make() {
      await type("#photogAmount", "1234");
      await press("#photogPunch");
    },
    // Presses with the amount still in the field, while resume types it anew before pressing.
    again: () => press("#photogPunch"),
    async resume() {
      await type("#photogAmount", "1234");
      await press("#photogPunch");
    },
    // Counts all active checks of 1234 on that day, whoever they belong to, so a doubled one reads
    // as 2.
    held: (server) => activeChecks(today(server)).filter(({ amount }) => amount === 1234).length,
    once: 1,
    unanswered: "repeats",
    addsUp: true,
  },
  "a shift's reported cash": {
    route: "POST /api/work-day/report",
    login: "manager",
    open,
    // The report button is pressed until its dialog is really open, and only then is the cash
    // typed.
    async make() {
      await pressUntil("#shiftReportButton", "#shiftReportDialog[open]");
      await type("#shiftReportCash", "12000");
      await press("#shiftReportForm [type=submit]");
    },
    again: () => press("#shiftReportForm [type=submit]"),
    held: (server) => today(server).report?.cash,
    once: 12_000,
    unanswered: "repeats",
  },
  "a person's target in the day plan": {
    route: "POST /api/operations/day-plan",
    login: "manager",
    // The dialog is opened for a date given here, and the reading below must ask for the same date
    // to see what was typed.
    async open(server) {
      const mounted = await mountScreen("day-plan", "manager", { server });
      await globals.openDayPlan({ city: "severogorsk", cityTitle: "Северогорск", date: TOMORROW });
      return mounted;
    },
    make: () => type("#dayPlanDialog [name=minimumTarget]", "4321"),
    // Targets are held in minor units, so the typed 4321 is looked for as 432,100. The result is
    // the number of people with that target, and only one should have it.
    async held(server) {
      const { roster } = await planAt({ date: TOMORROW }, server).read();
      return roster.filter(({ targets }) => targets.minimumMinor === 432_100).length;
    },
    once: 1,
    unanswered: "waits",
  },
};
