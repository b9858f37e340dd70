/*
 * Closes and reopens a day through the real screen against a server that runs in the same process.
 * A test prepares the server's day, mounts the screen, presses the buttons and answers the
 * dialogs, then compares the questions and toasts with what the server holds. The day is the
 * server's own live record: closedWith is set while it is closed and undefined while it is open.
 * The page goes on from test to test, so a dialog that a test has opened is also closed by it.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { DirectorPayrollReply } from "../../../contracts/director";
import type { PayrollReport } from "../../../contracts/payroll";
import { sleep } from "../../../lib/async";
import { bonusesOf } from "../../../server/bonuses/records";
import { cityByCode } from "../../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { agree, at, explain, press, ready, shows, type } from "../../../tests/faults/hands";
import { mountScreen } from "../../../tests/support/mount-screen";
import { state } from "../page";

const CHECKING = "Сервер не ответил. Проверяю, что стало со сменой…";
/**
 * For answers that come only after requests or a look-up of the day.
 */
const SLOW = { timeout: 20_000 };

/** The closing opens the next day's plan, which must not come over the next test's page. */
async function leaveNextPlan(): Promise<void> {
  // Waits for the plan to open first: a close that came too early would find nothing, and the
  // dialog would appear later.
  await ready("#dayPlanDialog[open]");
  document.querySelector<HTMLDialogElement>("#dayPlanDialog")?.close();
}

test("of a first day without a trainer the closing asks who it was", async () => {
  const server = startInProcess();
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  // Fills only the ends that are missing, so that the closing has none to name and its question is
  // about the trainer.
  for (const { fields } of day.shifts) fields.end_time ||= "21:00";
  const place = { location_name: "Набережная", camera: "R6", start_time: "10:00", end_time: "20:00" };
  // She has no trainer and is not among the city's employees, which gives the closing one question
  // for each.
  const newcomer = { city: "severogorsk", date: TEST_DATE, employee_name: "Ада Новикова", revenue: 3000, ...place };
  await server.api("owner").post("/api/work-day/shift", newcomer);
  await mountScreen("today", "owner", { server });
  await ready(".beta-row");
  await press("#closeShiftButton");
  await shows("#confirmDialog[open]", /Закрыть без стажировщика.*Первый день: Ада Новикова\./);
  await press("#confirmDialog[open] #confirmCancelBtn");
  // Declining is not the end of it: the focus goes to the field that would answer the question,
  // and the day stays open.
  await expect.poll(() => document.activeElement?.getAttribute("data-field")).toBe("trainee");
  expect(day.closedWith).toBeUndefined();
  await press("#closeShiftButton");
  await agree();
  // Agreeing to the missing trainer does not close the day yet. A second question counts the
  // shifts and names who is not in the team.
  await shows("#confirmDialog[open]", /В базу попадёт выходов.*Нет в команде: Ада Новикова\./);
  await agree();
  await expect.poll(() => day.closedWith !== undefined, SLOW).toBe(true);
  await leaveNextPlan();
});

test("the closing takes the ends that are still missing, once it has named them, and none before the last check", async () => {
  const server = startInProcess();
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  server.switches.setClock(`${TEST_DATE}T22:30:00+03:00`);
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  const { setOnline, toasts } = await mountScreen("today", "owner", { server });
  // Picked before anything closes, as the same objects that the server fills in, so the later
  // checks see their new ends.
  const open = day.shifts.filter(({ fields }) => !fields.end_time);
  // Without a network the day stays open, and so do the shifts.
  await ready(".beta-row");
  setOnline(false);
  await press("#closeShiftButton");
  await expect.poll(() => toasts.at(-1), SLOW).toBe("Нет связи с сервером. Закрой смену, когда она вернётся");
  // The refusal offline must leave the page's rows alone as well: as many are without an end as
  // before.
  expect(state.rows.filter(({ endedAt }) => !endedAt)).toHaveLength(open.length);
  setOnline(true);
  // Refuses one commit only. The test waits for the hit before it presses again, so the second
  // attempt meets a working server.
  const refused = server.switches.refuse({ path: "/api/work-day/commit", times: 1 }, 422);
  await press("#closeShiftButton");
  await agree();
  await refused.hit;
  await press("#closeShiftButton");
  await shows("#confirmDialog[open]", /Конец впишется сам: Анна Ветрова 22:30, /);
  // The refused closing had already been agreed to, yet it must not have left any ends behind;
  // naming them in the question writes none either.
  expect(open.filter(({ fields }) => fields.end_time)).toEqual([]);
  server.switches.setClock(`${TEST_DATE}T22:40:00+03:00`);
  // This check arrives while the question is still open and names 22:30. The end that is saved
  // must be 22:40, for a shift can't end before its last check.
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 300 });
  await agree();
  await expect.poll(() => day.closedWith !== undefined, SLOW).toBe(true);
  expect(open.filter(({ fields }) => !fields.end_time)).toEqual([]);
  expect(open.find(({ fields }) => fields.employee_name === "Анна Ветрова")?.fields.end_time).toBe("22:40");
  await leaveNextPlan();
});

test("a card asks whom half a name means", async () => {
  const server = startInProcess();
  const owner = server.api("owner");
  // A second Кирилл beside Кирилл Беляев makes the first name alone ambiguous.
  await owner.post("/api/employees", { city: "severogorsk", full_name: "Кирилл Иной", status: "active" });
  const { toasts } = await mountScreen("today", "owner", { server });
  await press("#addRowButton");
  const field = "#betaList .open [data-field=employee]";
  await type(field, "кирилл");
  // Leaving the field ends the typing, and only then is the card to ask who is meant.
  at(field)?.blur();
  await shows("#betaList .open [data-key=who]", "Кто это?Кирилл БеляевКирилл Иной");
  await press('#betaList .open [data-workday-person="Кирилл Иной"]');
  const { shifts } = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  await expect.poll(() => shifts.at(-1)?.fields.employee_name, SLOW).toBe("Кирилл Иной");
  // Once a person is chosen the question is gone from the card, and no toast has come up on the
  // way.
  expect([at("#betaList [data-key=who]"), toasts]).toEqual([null, []]);
});

test("the closing names takings below their checks and second first days", async () => {
  const server = startInProcess();
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  for (const { fields } of day.shifts) fields.end_time ||= "21:00";
  const shiftOf = (name: string) => day.shifts.find(({ fields }) => fields.employee_name === name);
  // Marks this shift as a first day for somebody who has had one already.
  Object.assign(shiftOf("Глеб Орлов")?.fields ?? {}, { level_code: "P" });
  await mountScreen("today", "manager", { server });
  await ready(".beta-row");
  await press("#closeShiftButton");
  // The count of shifts and the 600 ₽ come from the day the server starts with; only the ends and
  // one level are changed here.
  await shows("#confirmDialog[open]", /В базу попадёт выходов: 9\..* Расхождение: Марья Ёлкина, 600 ₽\./);
  await shows("#confirmDialog[open]", /Первый день уже был: Глеб Орлов, [^,]*снова «П»/);
  await press("#confirmDialog[open] #confirmCancelBtn");
});

test("a shift whose card waits for an answer is named before the closing asks anything", async () => {
  const { toasts } = await mountScreen("today", "manager", { server: startInProcess() });
  await ready(".beta-row");
  const row = state.rows.find(({ employee }) => employee === "Вера Зимина");
  // Puts the row into the state of a draft that met a newer revision on the server and waits for
  // the person to choose between them.
  Object.assign(row ?? {}, { revenue: "4900", _unsynced: true, _conflictRevision: "newer" });
  await press("#closeShiftButton");
  const told = "Вера Зимина: выбери на карточке, что оставить. Черновик сохранён на устройстве.";
  await expect.poll(() => toasts).toContain(told);
  // The closing stops at such a row before its first question, so no dialog may be open.
  expect(at("#confirmDialog[open]")).toBeNull();
});

// With dropReply the command does its work and only the answer is lost; with cut it changes
// nothing. The page can't tell the two apart and has to look the day up.
test.each([
  ["closed", "dropReply", ["Смена закрыта"]],
  ["closed", "cut", ["Смена не закрылась. Закрой её ещё раз"]],
  ["opened", "dropReply", ["Смена открыта — можно редактировать"]],
  ["opened", "cut", ["Смена осталась закрытой. Открой её ещё раз"]],
] as const)("a day that is being %s under «%s» is looked up, and the person told", async (wanted, fault, found) => {
  const server = startInProcess();
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  for (const { fields } of day.shifts) fields.end_time ||= "21:00";
  const command = { city: "severogorsk", date: TEST_DATE, status: "closed" };
  // A day can only be opened again once it is closed, so this is done past the screen.
  if (wanted === "opened") await server.api("owner").post("/api/work-day/commit", command);
  const { toasts } = await mountScreen("today", "owner", { server });
  await ready(".beta-row");

  // The fault strikes once and only the command itself, so the look-up that follows gets its
  // answer.
  server.switches[fault]({ method: "POST", path: /work-day\/(commit|reopen)$/, times: 1 });
  if (wanted === "closed") {
    await press("#closeShiftButton");
    await agree();
  } else {
    await press("#reopenShiftButton");
    await explain();
  }
  // Toasts about other things are left out, but of those about the shift the order and the number
  // must be exact: first the notice of the look-up, then one result.
  await expect.poll(() => toasts.filter((text) => /смен/i.test(text)), SLOW).toEqual([CHECKING, ...found]);
  // Closed in two of the four cases: a closing whose reply was lost, and a reopening that was cut.
  // In the other two both comparisons differ and the day is open.
  const isClosed = (wanted === "closed") === (fault === "dropReply");
  expect(day.closedWith !== undefined).toBe(isClosed);
  await ready(isClosed ? "#reopenShiftButton" : "#closeShiftButton");
  if (wanted === "closed" && isClosed) await leaveNextPlan();
});

test("a plan that a colleague changes while a day is being closed is shown before the day closes with it", async () => {
  const server = startInProcess();
  server.switches.usePlainPlan();
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  for (const { fields } of day.shifts) fields.end_time ||= "21:00";
  const { toasts } = await mountScreen("today", "owner", { server });
  await ready(".beta-row");
  await press("#closeShiftButton");
  // The plan changes between the question and the answer, so the person agrees to a plan that is
  // no longer the day's.
  await server.api("admin").post("/api/work-day/plan", { day_id: day.id, plan: 55_000 });
  await agree();
  // The dot in 55.000 stands for whatever space separates the thousands.
  await expect.poll(() => toasts.join(), SLOW).toMatch(/План дня тем временем изменился: теперь 55.000/);
  expect(day.closedWith).toBeUndefined();
  // The first agreement was for the old plan and closed nothing. The day closes only when it is
  // asked for again, with the new plan known.
  await press("#closeShiftButton");
  await agree();
  await expect.poll(() => day.closedWith !== undefined, SLOW).toBe(true);
  await leaveNextPlan();
});

test("the question before a day is opened again names the approved bonuses that it has brought", async () => {
  const server = startInProcess();
  const [owner, city] = [server.api("owner"), cityByCode(server.world, "severogorsk")];
  for (const { fields } of dayOf(city, TEST_DATE).shifts) fields.end_time ||= "21:00";
  await owner.post("/api/ops-settings", { sborBonusRub: 1000, sborBonusAmount: 900 });
  await owner.post("/api/work-day/commit", { city: city.code, date: TEST_DATE, status: "closed" });
  // The bonus is offered by the closing just above, so the day must be closed before there is one
  // to find and approve.
  const offer = bonusesOf(city).find(({ offeredFor }) => offeredFor?.startsWith("takings:"));
  await owner.post(`/api/employee-bonuses/${offer?.id}/decide`, { status: "approved" });
  await mountScreen("today", "owner", { server });
  await press("#reopenShiftButton");
  const name = city.employees.find(({ id }) => id === offer?.employeeId)?.fullName;
  // The 900 is the amount set before the closing, and the name is looked up from the bonus, so the
  // test does not depend on who earned it.
  await shows("dialog[open]", new RegExp(`Одобренные бонусы правки не изменят: ${name}, 900.₽\\. `));
  await press("dialog[open] [data-dialog-cancel]");
});

test.each([
  ["agreed", "#confirmOkBtn"],
  ["present", "#confirmCancelBtn"],
] as const)(
  "a day that is opened again after the rates and the leader have changed goes on by the %s terms",
  async (terms, button) => {
    const server = startInProcess();
    const owner = server.api("owner");
    const city = "severogorsk";
    const day = dayOf(cityByCode(server.world, city), TEST_DATE);
    for (const { fields } of day.shifts) fields.end_time ||= "21:00";
    const close = () => owner.post("/api/work-day/commit", { city, date: TEST_DATE, status: "closed" });
    // What the day pays: the photographers' rows and the leader's share for this date. The month
    // has to contain TEST_DATE, or the leader's part would be undefined and compare equal to
    // itself.
    const paid = async () => {
      const { rows } = (await owner.get<PayrollReport>(`/api/payroll?city=${city}&from=${TEST_DATE}&to=${TEST_DATE}`))
        .body;
      const { byCity } = (await owner.get<DirectorPayrollReply>("/api/dir-payroll?month=2026-07")).body;
      const leaderDays = byCity.find((row) => row.city === city)?.leaderSalaryDays;
      return [rows, leaderDays?.find(({ date }) => date === TEST_DATE)];
    };
    await close();
    const agreed = await paid();
    await owner.post("/api/rates", { tiers: { Ш: [11, 12, 13] } });
    await owner.post("/api/director/city-leader", { city, tgId: String(server.account("admin").id) });
    // Neither the new rates nor the new leader may touch a day that is already closed.
    expect(await paid()).toEqual(agreed);

    const { toasts } = await mountScreen("today", "owner", { server });
    await press("#reopenShiftButton");
    await explain();
    await shows(
      "#confirmDialog[open]",
      /на прежних условиях\?.*Доля руководителя: [\d\s]+₽ → [\d\s]+₽, получит Оксана Селезнёва, а не Ольга Громова\./,
    );
    // The focus rests on keeping the former terms, so Enter changes nobody's pay.
    expect(document.activeElement?.textContent).toBe("Оставить прежние");
    // The reason has been given, but the day stays closed until the question about the terms is
    // answered.
    expect(day.closedWith).toBeDefined();
    // Both buttons open the day. Cancel is an answer here too: it takes the present terms.
    await press(`#confirmDialog[open] ${button}`);
    await expect.poll(() => toasts, SLOW).toContain("Смена открыта — можно редактировать");
    // The choice shows only in the pay after the second closing: the same as at first under the
    // agreed terms, different under the present ones.
    await close();
    if (terms === "agreed") expect(await paid()).toEqual(agreed);
    else expect(await paid()).not.toEqual(agreed);
  },
);

test.each([
  ["agreed", 35],
  ["present", 11],
] as const)("yesterday is closed by the %s rates when they were changed this morning", async (choice, percent) => {
  const server = startInProcess();
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  for (const { fields } of day.shifts) fields.end_time ||= "21:00";
  // The next plan is offered once for each revision, also in a page that goes on from test to test.
  day.revision += percent;
  // One day on, in milliseconds, and before the rates change: TEST_DATE is yesterday by then, and
  // its day is still open.
  server.switches.setClock(server.world.now() + 86_400_000);
  await server.api("owner").post("/api/rates", { tiers: { Ш: [11, 12, 13] } });
  await mountScreen("today", "manager", { server });
  await ready(".beta-row");
  await press("#closeShiftButton");
  await agree();
  const question =
    /на прежних условиях\? С тех пор они изменились\. Если пересчитать: ЗП фотографов: [\d\s]+₽ → [\d\s]+₽\. Доля рук/;
  await shows("#confirmDialog[open]", question);
  expect(day.closedWith).toBeUndefined();
  // Whoever has read the question: a quicker Enter belongs to the press before.
  await sleep(750);
  // Enter goes to the focused button, which keeps the former rates; the present ones take a
  // deliberate press.
  if (choice === "agreed") await userEvent.keyboard("{Enter}");
  else await press("#confirmDialog[open] #confirmCancelBtn");
  // The rates are posted as percentages and kept as fractions: the first of the new ones, 11, is
  // stored as 0.11, and the former one is 0.35.
  await expect.poll(() => day.closedWith?.salaryRates.tiers.Ш?.[0], SLOW).toBe(percent / 100);
  await leaveNextPlan();
});
