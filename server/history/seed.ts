// A month of work that has left its traces, for the demo server. It goes through the server's own routes, so the log
// agrees with the records. Tests begin without it.
import type { IssueRule } from "../../contracts/history";
import type { AuditAction } from "../../lib/domain/audit/actions";
import { addDaysIso, cityWallClockToMs } from "../../lib/domain/dates";
import { leaderPay } from "../../lib/domain/day-money";
import type { CrmServer } from "../create-server";
import { type AuditEvent, auditLog } from "../ground/audit";
import type { Body } from "../ground/http";
import { withoutNews } from "../ground/notifications";
import { isManagement } from "../ground/rights";
import { newToken, openSession } from "../ground/sessions";
import { type City, utcTime, type World } from "../ground/world";
import { stockOf, unitsOf } from "../inventory/records";
import { paymentState } from "../summary/payments";
import { dayOf } from "../workday/days";
import { financeOf } from "../workday/finance";
import { activeChecks, type Day, liveShifts, type Shift } from "../workday/records";
import { checkTrail } from "../workday/trails";
import { type Finding, findingsOf } from "./findings";
import { maySeeCase, reviewUnder, statusOf } from "./reviews";

interface Teller {
  /** Refusals are collected: a seed that the rules have outgrown must not pass for one that worked. */
  send(login: string, address: string, body?: Body): Promise<Body>;
  /**
   * Moves the story's clock without any waiting, so what is sent next in the same step gets a
   * later time.
   */
  pause(seconds: number): void;
}

/**
 * One moment of the story. `at` is absolute, in milliseconds, so the steps of cities in different
 * time zones can be sorted together; `run` looks up its records when its turn comes and sees what
 * earlier steps have done.
 */
interface Step {
  at: number;
  run(teller: Teller): Promise<unknown>;
}

/** Who keeps each city's day, by its place in the network. */
const KEEPERS = ["manager", "admin", "regional", "manager2", "regional2"];
const PROOF = { name: "сверка.pdf", mime: "application/pdf", data: `data:application/pdf;base64,${btoa("%PDF-1.7")}` };

/**
 * `index` is the city's place in the network. It picks the keeper from `KEEPERS` and the tales
 * from `STORIES`, so the order of both lists has to match.
 */
interface Place {
  city: City;
  index: number;
  keeper: string;
}

/**
 * `back` counts days before the city's own today, and `time` is what a clock in that city shows.
 */
function stepOn({ city }: Place, back: number, time: string, run: Step["run"]): Step {
  return { at: cityWallClockToMs(addDaysIso(city.seed.today, -back), time, city.timezone), run };
}

function dayBack({ city }: Place, back: number): Day {
  return dayOf(city, addDaysIso(city.seed.today, -back));
}

const idOf = ({ city, date }: Day) => ({ city: city.code, date });

/** Those that can be changed and deleted without anything else. */
function plainShifts(day: Day): Shift[] {
  // More than one check, because `lateChecks` changes the first check of such a shift and deletes
  // the second.
  return liveShifts(day).filter(
    (shift) => activeChecks(day, shift).length > 1 && !shift.sales.length && !shift.issued.size,
  );
}

/** There are days on which hardly anybody went out. */
function busyDayBack(place: Place, back: number): Day {
  // Two plain shifts are needed because the stories take the first or the second of them. A
  // quieter day sends the search one day further back.
  const day = dayBack(place, back);
  return plainShifts(day).length > 1 ? day : busyDayBack(place, back + 1);
}

/**
 * The new revenue is a share of what the shift has at this moment. Callers give a reason with the
 * saves that lower it, 0.8 and 0.9, and none with those that raise it.
 */
function save({ keeper }: Place, { send }: Teller, day: Day, shift: Shift | undefined, share: number, reason = "") {
  // Rounded to the nearest 50: a revenue of 12 340 with a share of 0.8 is 9 872, which is saved as
  // 9 850.
  const revenue = Math.round(((shift?.fields.revenue ?? 0) * share) / 50) * 50;
  return send(keeper, "POST /api/work-day/shift", { ...idOf(day), id: shift?.id, revenue, reason });
}

/**
 * With no case found the body has no `targetKey`, so the server refuses the command and the
 * refusal is collected like the others instead of stopping the story.
 */
function review({ send }: Teller, login: string, command: string, found: Finding | undefined, more: Body) {
  const body = { targetKind: "integrity_issue", targetKey: found?.key, city: found?.city?.code ?? "", meta: {} };
  return send(login, `POST /api/audit-review/${command}`, { ...body, ...more });
}

/** What was paid for the day by its old figures is paid by the new ones. */
function settledAgain(place: Place, at: number, time: string, dayOfStory: () => Day): Step {
  // The sums are worked out when the step runs, five minutes after the day is closed again, so
  // they already contain the correction.
  return stepOn(place, at, time, async ({ send }) => {
    const day = dayOfStory();
    const money = financeOf(day);
    const shipped = paymentState(day.payments.shipment, money.transfer).outdatedAmount;
    const paid = paymentState(day.payments.regional, leaderPay(money, "regional")).outdatedAmount;
    const marks = [
      ["shipment-marks", { sent: true, paidBefore: shipped }],
      ["regional-salary-marks", { paid: true, kind: "regional", paidBefore: paid }],
    ] as const;
    // An undefined `outdatedAmount` means there is nothing to settle, and that mark is not sent.
    // Otherwise the old sum goes along as `paidBefore`.
    for (const [path, mark] of marks)
      if (mark.paidBefore !== undefined) await send("owner", `POST /api/${path}`, { ...idOf(day), ...mark });
  });
}

/** The owner opens a closed day, somebody corrects it, and it is closed again. */
function corrected(
  place: Place,
  { at, back, hour, reason }: { at: number; back: number; hour: string; reason: string },
  run: (teller: Teller, day: Day) => unknown,
) {
  // The day is chosen once, when the first step runs, and the later steps share it. A second
  // search could pick another: when a check is deleted from a shift that had two, the shift is no
  // longer plain, the day may fall below two plain shifts, and the closing would go to an older
  // day than the one reopened.
  let found: Day | undefined;
  const day = () => {
    found ??= busyDayBack(place, back);
    return found;
  };
  // `at` and `back` both count days before today, so `at: 11, back: 12` corrects a day on the date
  // after it. The order matters: the owner reopens at :10, the change comes at :25, the keeper
  // closes at :50, and payments are settled at :55. Pauses inside `run` should fit in the 25
  // minutes before the closing.
  return [
    stepOn(place, at, `${hour}:10`, ({ send }) =>
      send("owner", "POST /api/work-day/reopen", { ...idOf(day()), reason }),
    ),
    stepOn(place, at, `${hour}:25`, async (teller) => run(teller, day())),
    stepOn(place, at, `${hour}:50`, ({ send }) =>
      send(place.keeper, "POST /api/work-day/commit", { ...idOf(day()), status: "closed" }),
    ),
    settledAgain(place, at, `${hour}:55`, day),
  ];
}

/** A guest got their money back, and half an hour later came once more. */
const returnedMoney = (place: Place) =>
  corrected(place, { at: 11, back: 12, hour: "11", reason: "Нашли ошибку в сборе" }, async (teller, day) => {
    const [shift] = plainShifts(day);
    await save(place, teller, day, shift, 0.8, "Гость вернул фотографии");
    // From 11:25 this leads to 11:31:40, well before the day is closed at 11:50.
    teller.pause(400);
    await save(place, teller, day, shift, 1.25);
  });

/** On the day whose transfer has changed since it was sent. */
const lateExpense = (place: Place) =>
  stepOn(place, 5, "18:05", ({ send }) => {
    const expense = { category: "Прочее", comment: "Такси с оборудованием", amount: 750 * place.city.seed.moneyScale };
    return send(place.keeper, "POST /api/expenses", { ...idOf(dayBack(place, 6)), ...expense });
  });

/** Today's check that was entered twice: the history tells who deleted it, and an owner has looked at it. */
const doubleCheck = (place: Place) =>
  stepOn(place, 0, "08:00", async (teller) => {
    const { world } = place.city;
    const day = dayBack(place, 0);
    const check = day.checks.find(({ voided }) => voided);
    const account = world.accounts.find(({ login }) => login === place.keeper);
    if (!check?.voided || !account) return;
    const known = new Set(findingsOf(world).keys());
    // Brings the clock to the very moment the check was voided. From 08:00 to a check voided at
    // 09:30 that is 5 400 seconds; for an earlier one the number is negative and the clock goes
    // back.
    teller.pause((check.voided.at - world.now()) / 1000);
    const note = { action: "check.delete", reason: check.voided.reason } as const;
    // The check is voided in the records already, so the trail gets its entry with a change that
    // does nothing. This is why the step calls the trail itself and sends no deletion.
    checkTrail.removed({ world, account, source: "crm" }, { day, check }, note, () => {});
    // The case is recognised by its key being new since `known` was taken, so that set has to be
    // filled before the trail is written. The owner answers it here because the round of decisions
    // was a day earlier.
    const found = [...findingsOf(world).values()].find(({ key }) => !known.has(key));
    await review(teller, "owner", "resolve", found, { reason: ANSWERS.unresolved_critical_audit });
  });

const lostStock = (place: Place) =>
  stepOn(place, 6, "15:40", async ({ send }) => {
    // More than two, so that something is left after one is lost: 3 becomes 2.
    const item = stockOf(place.city).find(({ qty, status }) => qty > 2 && status === "working");
    const change = { id: item?.id, qty: (item?.qty ?? 1) - 1, reason: "Потеряли на выезде" };
    await send("owner", "POST /api/inventory", { city: place.city.code, ...change });
  });

/** Checks that were changed when their day was over, and a burst of quick saves. */
function lateChecks(place: Place): Step[] {
  const { keeper } = place;
  return [
    ...corrected(
      place,
      { at: 7, back: 8, hour: "12", reason: "Фотограф прислал другой чек" },
      async ({ send }, day) => {
        const [check, other] = activeChecks(day, plainShifts(day)[0]);
        // The amount the sender believes the check has, in hundredths: 1 500 goes out as 150 000.
        const seen = (amount = 0) => ({ expected_amount_minor: amount * 100 });
        const raised = { amount: (check?.amount ?? 0) + 200, reason: "Сумма с чека", ...seen(check?.amount) };
        await send(keeper, `PATCH /api/checks/${check?.id}`, raised);
        await send(keeper, `DELETE /api/checks/${other?.id}`, { reason: "Пробит дважды", ...seen(other?.amount) });
      },
    ),
    ...corrected(place, { at: 4, back: 5, hour: "16", reason: "Дописать наличные" }, async (teller, day) => {
      // Shifts are read anew for each save, so the raises build on each other: 10 000 becomes 10
      // 500, then 11 050, then 11 600 after rounding. The saves are nine seconds apart, and
      // `savesIn` joins such saves of one record by one person while the pause stays within
      // `LONGEST_PAUSE_MS`.
      for (let saves = 0; saves < 3; saves++) {
        await save(place, teller, day, plainShifts(day)[1], 1.05);
        teller.pause(9);
      }
    }),
  ];
}

/** Two days of this city were never closed, and somebody still writes in them. */
function openDays(place: Place): Step[] {
  const { city, keeper } = place;
  return [
    stepOn(place, 2, "10:20", async (teller) => {
      const day = dayBack(place, 4);
      await save(place, teller, day, plainShifts(day)[0], 1.1);
      teller.pause(90);
      await save(place, teller, day, plainShifts(day)[1], 0.9, "Ошиблись нулём");
    }),
    stepOn(place, 2, "11:05", async ({ send }) => {
      const [shift] = plainShifts(dayBack(place, 3));
      await send(keeper, `POST /api/work-day/shift/${shift?.id}/cancel`, { reason: "Выход записан дважды" });
    }),
    stepOn(place, 2, "12:30", ({ send }) => {
      const expense = { category: "Прочее", comment: "Вода для смены", amount: 400 * city.seed.moneyScale };
      return send(keeper, "POST /api/expenses", { ...idOf(dayBack(place, 3)), ...expense });
    }),
  ];
}

/** Somebody came back for a week, got a flash, and has left with it. */
function leftWithGear(place: Place): Step[] {
  const { city } = place;
  const person = () => city.employees.find(({ status }) => status === "fired");
  // The card is fetched first and sent back whole with only the status replaced, so its other
  // fields go along unchanged.
  const setStatus = async ({ send }: Teller, id: string | undefined, status: string) => {
    const { employees } = await send("owner", `GET /api/employees?city=${city.code}`);
    const card = (employees as Body[]).find((each) => each.id === id);
    await send("owner", "POST /api/employees", { ...card, status });
  };
  // Kept between the two steps, a week apart. Once the person is active again, a new search for
  // somebody fired would miss them, so the second step must use the id that the first one found.
  let id: string | undefined;
  return [
    stepOn(place, 20, "10:00", async (teller) => {
      id = person()?.id;
      await setStatus(teller, id, "active");
      const unit = unitsOf(city).find(({ status }) => status === "in_stock");
      await teller.send("owner", `POST /api/equipment/${unit?.id}/issue`, { employee_id: id, note: "На неделю" });
    }),
    stepOn(place, 13, "19:30", (teller) => setStatus(teller, id, "fired")),
  ];
}

/** What an owner writes to a case that is settled. */
const ANSWERS: Record<IssueRule, string> = {
  checks_above_revenue: "Сверили с фотографом, сбор верный",
  check_changed_after_close: "Сверили с фотографом, сумма верная",
  expense_after_shipment: "Остаток отправили",
  inventory_revision_mismatch: "Списали по акту",
  equipment_inactive_holder: "Вернёт на этой неделе",
  financial_change_timing: "Деньги из кассы, всё сходится",
  unresolved_critical_audit: "Проверили, всё верно",
};

/** Beside today's takings, one of each is still open: few enough that somebody new to the centre reads them. */
const LEFT_OPEN: readonly IssueRule[] = ["inventory_revision_mismatch", "unresolved_critical_audit"];

/** What people have made of it so far. */
function decisions(world: World, place: Place): Step[] {
  // Cases are looked up at the time of the call and limited to what this login may see. Only the
  // status "open" counts, so a case that is submitted, resolved, reopened or mended is passed
  // over.
  const openCases = (login: string) => {
    const account = world.accounts.find((each) => each.login === login);
    return [...findingsOf(world).values()].filter(
      (each) => statusOf(each, reviewUnder(world, each.key)) === "open" && account && maySeeCase(account, each),
    );
  };
  return [
    stepOn(place, 1, "12:40", (teller) => {
      // Once submitted, this case is no longer "open", so the owner's round at 15:40 skips it and
      // it stays waiting for a decision.
      const found = openCases("regional").find(({ rule }) => rule === "expense_after_shipment");
      return review(teller, "regional", "submit", found, { reason: "Чек принесли на следующий день, деньги из кассы" });
    }),
    stepOn(place, 1, "13:40", async ({ send }) => {
      // The latest stock change in the log that lowered a quantity, in whichever city. An event
      // without a quantity before or after compares as NaN and is never taken.
      const lowered = auditLog(world).findLast(
        ({ action, before, after }) => action === "inventory.upsert" && Number(before?.qty) > Number(after?.qty),
      );
      await send("owner", "POST /api/audit/undo", { auditId: lowered?.id, reason: "Нашли на складе" });
    }),
    stepOn(place, 1, "15:40", async (teller) => {
      const cases = openCases("owner").filter(({ severity }) => severity === "critical");
      // The first case of each rule is left alone. With three critical cases of
      // `unresolved_critical_audit`, one stays open and two are resolved. A rule without a case
      // gives undefined, which matches nothing in the filter below.
      const left = LEFT_OPEN.map((rule) => cases.find((each) => each.rule === rule));
      for (const each of cases.filter((found) => !left.includes(found))) {
        const proof = each.rule === "check_changed_after_close" && { file: PROOF };
        // Each command brings its own reason, so `demandWords` has no need to borrow the words of
        // an earlier one.
        await review(teller, "owner", "resolve", each, { reason: ANSWERS[each.rule], ...proof });
        teller.pause(40);
      }
    }),
  ];
}

/** What has happened in each city, by its place in the network. */
const STORIES: ((place: Place) => Step | Step[])[][] = [
  [lateExpense, leftWithGear, doubleCheck],
  [lateChecks],
  [returnedMoney],
  [lostStock],
  [openDays],
];

/** How events were written before records had snapshots. */
function addOldEvents(world: World): void {
  // These events go straight into the log and carry neither `before` nor `after`. If the city, the
  // owner, a plain shift or its check is missing, nothing is added.
  const [city] = world.cities;
  const owner = world.accounts[0];
  if (!city || !owner) return;
  const day = dayOf(city, addDaysIso(city.seed.today, -29));
  const [shift] = plainShifts(day);
  const [check] = activeChecks(day, shift);
  if (!shift || !check) return;
  const { employee_name, employee_id, revenue } = shift.fields;
  const where = { route: "today", city: city.code, businessDate: day.date, businessDayId: day.id, shiftId: shift.id };
  const person = { employeeId: employee_id, employeeName: employee_name };
  const old = (action: AuditAction, entity: string, entityId: string, detail: Body): void => {
    const entityType = entity === "photo_check" ? "check" : entity;
    const event: AuditEvent = {
      id: auditLog(world).length + 1,
      ts: utcTime(cityWallClockToMs(day.date, "21:15", city.timezone)),
      actor: { id: owner.id, fullName: owner.fullName, login: owner.login },
      source: "import",
      city: city.code,
      right: isManagement,
      action,
      reason: "",
      entity,
      entityId,
      target: { ...where, ...person, entityType, entityId },
      detail: { ...detail, employee_name, date: day.date, currency: city.currencyCode },
    };
    // `eventById` reads the log at `id - 1`, so an id must be the event's place counted from one.
    // The length is taken just before the push, and nothing may come in between.
    auditLog(world).push(event);
  };
  old("work_day.shift_edit", "work_shift", shift.id, { revenue, new: true });
  // The older amount is made up from the present one: a check of 1 500 is told as raised from 1
  // 400.
  old("check.edit", "photo_check", check.id, { prev: check.amount - 100, amount: check.amount });
  old("work_day.status_change", "business_day", day.id, { from: "open", to: "closed" });
}

/** Answers what was refused: nothing, as long as the story keeps to the rules. */
export async function recordHistory({ world, fetch }: Pick<CrmServer, "world" | "fetch">): Promise<string[]> {
  const refused: string[] = [];
  const places = KEEPERS.flatMap((keeper, index) => {
    const city = world.cities[index];
    return city ? [{ city, index, keeper }] : [];
  });
  // Every city tells its own stories, but the decisions are added once, with the first city's
  // clock, because they already go through the cases of the whole network. Sorting puts all cities
  // on one line of time.
  const steps = [
    ...places.flatMap((place) => STORIES[place.index]?.flatMap((story) => story(place)) ?? []),
    ...places.slice(0, 1).flatMap((place) => decisions(world, place)),
  ].sort((one, other) => one.at - other.at);

  const clock = world.now;
  const sessions = world.sessions.length;
  let moment = 0;
  const teller: Teller = {
    pause(seconds) {
      moment += seconds * 1000;
    },
    async send(login, address, body) {
      const [method = "", path = ""] = address.split(" ");
      const account = world.accounts.find((each) => each.login === login);
      // An unknown login is a mistake in the story itself, so it stops the seed, whereas a refusal
      // by the server is only noted.
      if (!account) throw new Error(`history: no account "${login}"`);
      // Each request opens a session of its own; they pile up at the end of `world.sessions` until
      // the `finally` below cuts them off.
      const token = newToken(openSession(world, account, "", "127.0.0.1"));
      // A GET request with a body makes the `Request` constructor throw, so the body is left out
      // there.
      const request = new Request(new URL(path, "http://localhost"), {
        method,
        headers: { "Content-Type": "application/json" },
        body: method === "GET" ? undefined : JSON.stringify(body ?? {}),
      });
      const response = await fetch(request, { address: "127.0.0.1", cookieJar: { token } });
      const reply: Body = await response.json();
      if (!response.ok) refused.push(`${login} ${address}: ${response.status} ${String(reply.error)}`);
      return reply;
    },
  };
  // Comes before the steps, so these events, dated 29 days back, stand in the log ahead of what
  // the stories write from 20 days back on.
  addOldEvents(world);
  // From here the server takes its time from the story, so what the routes record is dated in the
  // past.
  world.now = () => moment;
  try {
    await withoutNews(world, async () => {
      for (const { at, run } of steps) {
        // Pauses may carry a step past the planned time of the next one, which then starts where
        // the clock already is. A step that ends at 10:21:30 moves one planned for 10:21 to
        // 10:21:30.
        moment = Math.max(moment, at);
        await run(teller);
      }
    });
  } finally {
    // Done even when a step throws: otherwise the server would go on living at a moment of the
    // story, with the teller's sessions still open.
    world.now = clock;
    world.sessions.length = sessions;
  }
  return refused;
}
