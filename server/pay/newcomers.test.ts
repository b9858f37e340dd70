/*
 * Follows people on their first days at work: what they earn, who is paid for teaching them and
 * which day counts as their first. Each case starts its own server, enters shifts by a check or by
 * hand, and then reads the day or the payroll back. The first test moves the clock along with the
 * days, since a check is delivered at the current time.
 */
import { expect, test } from "vitest";
import type { InterviewRecord } from "../../contracts/hiring";
import type { PayrollReport } from "../../contracts/payroll";
import type { RosterEmployee } from "../../contracts/team";
import type { WorkDayReply } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { planOf } from "../day-plan/plans";
import { addRow } from "../day-plan/records";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { dayOf } from "../workday/days";

const DAYS = ["2026-08-03", "2026-08-04", "2026-08-05"];
const NEW_CITY = { code: "novy_gorod", title: "Новый Город", timezone: "", country_code: "KZ", team: [] };
const TAKINGS = 4000;

// The last column is the level expected on each of the three days. A card without a level gives P
// on the first day and N afterwards, while a card with SH keeps it throughout.
test.each([
  ["severogorsk", "", ["P", "N", "N"]],
  ["novy_gorod", "", ["P", "N", "N"]],
  ["novy_gorod", "SH", ["SH", "SH", "SH"]],
])(
  "all that somebody hired in %s with the level «%s» takes is owed to people with a name",
  async (city, level, levels) => {
    const server = startInProcess();
    const owner = server.api("owner");
    // Set before the hiring, so that the interview and the card belong to the first working day.
    server.switches.setClock(`${DAYS[0]}T12:00:00+03:00`);
    await owner.post("/api/cities", NEW_CITY);
    const meeting = {
      city,
      name: "Ада Новикова",
      phone: "89005550011",
      scheduledDate: DAYS[0],
      time: "13:00",
      sourceCode: "flyers",
    };
    const { interview } = (await owner.post<{ interview: InterviewRecord }>("/api/interviews", meeting)).body;
    const card = { city, full_name: meeting.name, level_code: level, status: "active", interviewId: interview.id };
    const { employee } = (await owner.post<{ employee: RosterEmployee }>("/api/employees", card)).body;

    const worked: (string | undefined)[] = [];
    let spent = 0;
    for (const date of DAYS) {
      // The clock moves before the check is delivered, so that the check falls on the day that is
      // then closed.
      server.switches.setClock(`${date}T18:00:00+03:00`);
      server.switches.usePlainPlan(city);
      server.switches.deliverCheck({ city, employee: employee.id, amount: TAKINGS });
      const closing = await owner.post("/api/work-day/commit", { city, date, status: "closed", plan: 5000 });
      // The error is compared too, so that a failed closing prints its reason.
      expect([closing.status, closing.body.error]).toEqual([200, undefined]);
      const { shifts, finance } = (await owner.get<WorkDayReply>(`/api/work-day?city=${city}&date=${date}`)).body;
      worked.push(shifts.find(({ employee_id }) => employee_id === employee.id)?.level_code);
      // What the day's takings lose on the way to its net. Over the three days this must equal the
      // payouts of the payroll.
      spent += finance.oborot - finance.net;
    }
    expect(worked).toEqual(levels);

    const period = `from=${DAYS[0]}&to=${DAYS.at(-1)}`;
    const { rows } = (await owner.get<PayrollReport>(`/api/payroll?city=${city}&${period}`)).body;
    // One row with 3 × 4000 = 12000. Pay owed to a trainer without a name would stand here as a
    // second row.
    expect(rows.map((row) => [row.employee, row.revenue])).toEqual([[meeting.name, DAYS.length * TAKINGS]]);
    expect(sumOf(rows, ({ payout }) => payout)).toBe(spent);
  },
);

test.each(["their first check", "the manager"])(
  "whoever the day's plan names as a newcomer's mentor is paid for teaching once %s has opened the shift, whatever level the card has",
  async (opener) => {
    const server = startInProcess();
    const city = cityByCode(server.world, "severogorsk");
    const day = dayOf(city, TEST_DATE);
    // The first two cards without a shift today, so the shift opened below is the first of the day
    // for the newcomer.
    const [mentor, newcomer] = city.employees.filter(
      ({ id }) => !day.shifts.some((shift) => shift.fields.employee_id === id),
    );
    if (!mentor || !newcomer) throw new Error("Everybody is at work");
    // The card says N, and so does the shift the manager sends. The P expected at the end can
    // therefore come from neither.
    newcomer.level = "N";
    addRow(planOf(city, TEST_DATE), { employeeId: mentor.id });
    // `mentorId` is what ties the two rows of the plan together; the mentor's own row says nothing
    // of teaching.
    addRow(planOf(city, TEST_DATE), {
      employeeId: newcomer.id,
      name: newcomer.fullName,
      roleKind: "pd",
      mentorId: mentor.id,
    });
    if (opener === "their first check")
      server.switches.deliverCheck({ city: city.code, employee: newcomer.id, amount: TAKINGS });
    else {
      const shift = { employee_id: newcomer.id, employee_name: newcomer.fullName, level_code: "N", revenue: TAKINGS };
      await server.api("manager").post("/api/work-day/shift", { city: city.code, date: TEST_DATE, ...shift });
    }
    // The new shift is the last in the list. Its `trainee_name` holds the one who teaches:
    // `shareOutDay` credits the trainer's pay to that name.
    expect(day.shifts.at(-1)?.fields).toMatchObject({ level_code: "P", trainee_name: mentor.fullName });
  },
);

test.each(["", "card"])(
  "a first day that is entered late shows on the next one, which is paid as one too: %s",
  async (card) => {
    const server = startInProcess();
    const owner = server.api("owner");
    await owner.post("/api/cities", NEW_CITY);
    const [city, name] = [NEW_CITY.code, "Ада Новикова"];
    const fields = { city, full_name: name, level_code: "P", status: "active" };
    // Without a card this stays an empty string, and the shifts below carry only the typed name.
    const hired = card && (await owner.post<{ employee: RosterEmployee }>("/api/employees", fields)).body.employee;
    const person = { employee_name: name, employee_id: hired ? hired.id : "", level_code: "P", revenue: TAKINGS };
    // Reads all three days anew at each call, so a late entry can show on a day that was saved
    // before it.
    const told = async () => {
      const days = DAYS.map((date) => owner.get<WorkDayReply>(`/api/work-day?city=${city}&date=${date}`));
      return (await Promise.all(days)).map(({ body }) => body.shifts.map((shift) => shift.first_shift_date));
    };
    await owner.post("/api/work-day/shift", { ...person, city, date: DAYS[1], client_key: "second" });
    // The second day is entered first. With nothing before it, its shift names no earlier first
    // day.
    expect(await told()).toEqual([[], [""], []]);
    await owner.post("/api/work-day/shift", { ...person, city, date: DAYS[0], client_key: "first" });
    // The late entry itself names none, but the shift already saved for 4 August now points back
    // to 3 August.
    expect(await told()).toEqual([[""], [DAYS[0]], []]);
  },
);
