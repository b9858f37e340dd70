// A month of work that has left its traces, for the demo server. It goes through the server's own routes, so the log
// agrees with the records. Tests begin without it.
import type { AuditAction } from "../../lib/domain/audit/actions";
import { addDaysIso, cityWallClockToMs } from "../../lib/domain/dates";
import type { CrmServer } from "../create-server";
import { type AuditEvent, auditLog } from "../ground/audit";
import type { Body } from "../ground/http";
import { withoutNews } from "../ground/notifications";
import { isManagement } from "../ground/rights";
import { newToken, openSession } from "../ground/sessions";
import { type City, utcTime, type World } from "../ground/world";
import { inventoryOf, stockOf, unitsOf } from "../inventory/records";
import { dayOf } from "../workday/days";
import { activeChecks, type Day, liveShifts, type Shift } from "../workday/records";
import { findingsOf } from "./findings";
import { maySeeCase } from "./reviews";

interface Teller {
  /** Refusals are collected: a seed that the rules have outgrown must not pass for one that worked. */
  send(login: string, address: string, body?: Body): Promise<Body>;
  pause(seconds: number): void;
}

interface Step {
  at: number;
  run(teller: Teller): Promise<unknown>;
}

/** Who keeps each city's day, by its place in the network. */
const KEEPERS = ["manager", "admin", "regional", "manager2", "regional2"];
const SPENDING = ["Такси с оборудованием", "Фотобумага", "Срочный ремонт", "Конверты", "Аренда точки"];
const CITY_WITH_OPEN_DAYS = 4;
const HOUR_MS = 3_600_000;
const PROOF = { name: "сверка.pdf", mime: "application/pdf", data: `data:application/pdf;base64,${btoa("%PDF-1.7")}` };

interface Place {
  city: City;
  index: number;
  keeper: string;
}

function stepOn({ city }: Place, back: number, time: string, run: Step["run"]): Step {
  return { at: cityWallClockToMs(addDaysIso(city.seed.today, -back), time, city.timezone), run };
}

function dayBack({ city }: Place, back: number): Day {
  return dayOf(city, addDaysIso(city.seed.today, -back));
}

const idOf = ({ city, date }: Day) => ({ city: city.code, date });

/** Those that can be changed and deleted without anything else. */
function plainShifts(day: Day): Shift[] {
  return liveShifts(day).filter(
    (shift) => activeChecks(day, shift).length > 1 && !shift.sales.length && !shift.issued.size,
  );
}

/** There are days on which hardly anybody went out. */
function busyDayBack(place: Place, back: number): Day {
  const day = dayBack(place, back);
  return plainShifts(day).length > 1 ? day : busyDayBack(place, back + 1);
}

function save({ keeper }: Place, { send }: Teller, day: Day, shift: Shift | undefined, share: number, reason = "") {
  const revenue = Math.round((shift?.fields.revenue ?? 0) * share);
  return send(keeper, "POST /api/work-day/shift", { ...idOf(day), id: shift?.id, revenue, reason });
}

/** The owner opens a closed day, somebody corrects it, and it is closed again. */
function corrected(place: Place, at: number, back: number, reason: string, run: (teller: Teller, day: Day) => unknown) {
  let found: Day | undefined;
  const day = () => {
    found ??= busyDayBack(place, back);
    return found;
  };
  return [
    stepOn(place, at, "12:10", ({ send }) => send("owner", "POST /api/work-day/reopen", { ...idOf(day()), reason })),
    stepOn(place, at, "12:25", async (teller) => run(teller, day())),
    stepOn(place, at, "12:50", ({ send }) =>
      send(place.keeper, "POST /api/work-day/commit", { ...idOf(day()), status: "closed" }),
    ),
  ];
}

function everywhere(place: Place): Step[] {
  const { city, index, keeper } = place;
  return [
    ...corrected(place, 11, 12, "Нашли ошибку в сборе", async (teller, day) => {
      const [shift] = plainShifts(day);
      await save(place, teller, day, shift, 0.8, "Гость вернул фотографии");
      teller.pause(400);
      if (index % 2) await save(place, teller, day, shift, 1.25);
    }),
    stepOn(place, 9, "18:05", ({ send }) => {
      const amount = (index + 3) * 250 * city.seed.moneyScale;
      const expense = { category: "Прочее", comment: SPENDING[index] ?? "", amount };
      return send(keeper, "POST /api/expenses", { ...idOf(dayBack(place, 10)), ...expense });
    }),
    stepOn(place, 6, "15:40", async ({ send }) => {
      if (inventoryOf(city).isClosed) return;
      const item = stockOf(city).find(({ qty, status }) => qty > 2 && status === "working");
      const change = { id: item?.id, qty: (item?.qty ?? 1) - 1, reason: "Потеряли на выезде" };
      await send("owner", "POST /api/inventory", { city: city.code, ...change });
    }),
  ];
}

/** Checks that were changed when their day was over, and a burst of quick saves. */
function lateChecks(place: Place): Step[] {
  const { keeper } = place;
  return [
    ...corrected(place, 7, 8, "Фотограф прислал другой чек", async ({ send }, day) => {
      const [check, other] = activeChecks(day, plainShifts(day)[0]);
      const seen = (amount = 0) => ({ expected_amount_minor: amount * 100 });
      const raised = { amount: (check?.amount ?? 0) + 200, reason: "Сумма с чека", ...seen(check?.amount) };
      await send(keeper, `PATCH /api/checks/${check?.id}`, raised);
      await send(keeper, `DELETE /api/checks/${other?.id}`, { reason: "Пробит дважды", ...seen(other?.amount) });
    }),
    ...corrected(place, 4, 5, "Дописать наличные", async (teller, day) => {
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
    stepOn(place, 1, "10:20", async (teller) => {
      const day = dayBack(place, 4);
      await save(place, teller, day, plainShifts(day)[0], 1.1);
      teller.pause(90);
      await save(place, teller, day, plainShifts(day)[1], 0.9, "Ошиблись нулём");
    }),
    stepOn(place, 1, "11:05", async ({ send }) => {
      const [shift] = plainShifts(dayBack(place, 3));
      await send(keeper, `POST /api/work-day/shift/${shift?.id}/cancel`, { reason: "Выход записан дважды" });
    }),
    stepOn(place, 1, "12:30", ({ send }) => {
      const expense = { category: "Прочее", comment: "Вода для смены", amount: 400 * city.seed.moneyScale };
      return send(keeper, "POST /api/expenses", { ...idOf(dayBack(place, 3)), ...expense });
    }),
  ];
}

/** Somebody came back for a week, got a flash, and has left with it. */
function leftWithGear(place: Place): Step[] {
  const { city } = place;
  const person = () => city.employees.find(({ status }) => status === "fired");
  const setStatus = async ({ send }: Teller, id: string | undefined, status: string) => {
    const { employees } = await send("owner", `GET /api/employees?city=${city.code}`);
    const card = (employees as Body[]).find((each) => each.id === id);
    await send("owner", "POST /api/employees", { ...card, status });
  };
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

/** What people have made of it so far. */
function decisions(world: World): Step[] {
  const review = ({ send }: Teller, login: string, command: string, rule: string, more: Body) => {
    const account = world.accounts.find((each) => each.login === login);
    const found = [...findingsOf(world).values()].find(
      (each) => each.holds && each.rule === rule && account && maySeeCase(account, each),
    );
    const body = { targetKind: "integrity_issue", targetKey: found?.key, city: found?.city?.code ?? "", meta: {} };
    return send(login, `POST /api/audit-review/${command}`, { ...body, ...more });
  };
  const ago = (hours: number, run: Step["run"]): Step => ({ at: world.startedAt - hours * HOUR_MS, run });
  return [
    ago(9, (teller) =>
      review(teller, "regional", "submit", "expense_after_shipment", {
        reason: "Чек принесли на следующий день, деньги из кассы",
      }),
    ),
    ago(8, async (teller) => {
      const reason = "Сверили с фотографом, сумма верная";
      await review(teller, "owner", "resolve", "check_changed_after_close", { reason, file: PROOF });
    }),
    ago(7, (teller) =>
      review(teller, "owner", "resolve", "inventory_revision_mismatch", { reason: "Списали по акту", quickOk: true }),
    ),
    ago(6, async ({ send }) => {
      const lowered = auditLog(world).findLast(
        ({ action, before, after }) => action === "inventory.upsert" && Number(before?.qty) > Number(after?.qty),
      );
      await send("owner", "POST /api/audit/undo", { auditId: lowered?.id, reason: "Нашли на складе" });
    }),
  ];
}

/** How events were written before records had snapshots. */
function addOldEvents(world: World): void {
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
    auditLog(world).push(event);
  };
  old("work_day.shift_edit", "work_shift", shift.id, { revenue, new: true });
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
  const steps = [
    ...places.flatMap(everywhere),
    ...places.slice(0, 2).flatMap(lateChecks),
    ...places.slice(CITY_WITH_OPEN_DAYS).flatMap(openDays),
    ...places.filter(({ index }) => index === 0 || index === CITY_WITH_OPEN_DAYS).flatMap(leftWithGear),
    ...decisions(world),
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
      if (!account) throw new Error(`history: no account "${login}"`);
      const token = newToken(openSession(world, account, "", "127.0.0.1"));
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
  addOldEvents(world);
  world.now = () => moment;
  try {
    await withoutNews(world, async () => {
      for (const { at, run } of steps) {
        moment = Math.max(moment, at);
        await run(teller);
      }
    });
  } finally {
    world.now = clock;
    world.sessions.length = sessions;
  }
  return refused;
}
