/*
 * Tests the payroll through the server's own routes, from payouts and payslips to the exported
 * files. Each test opens a city of its own with openPayroll and changes it by requests or by
 * writing straight into its lists of payouts, awards and duel postings. It then reads the figures
 * back and compares them with one another more often than with fixed sums. June 2026 serves as a
 * closed month, and July runs up to the 16th. The rule that returns most is that a month and its
 * decades leave the same sum to pay.
 */
import { decodePDFRawStream, PDFArray, PDFDocument, PDFRawStream } from "@cantoo/pdf-lib";
import excel from "exceljs";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import type { PayoutCredits, PayoutHistory, PayrollReport, PayslipReport } from "../../contracts/payroll";
import type { PortalSettlement } from "../../contracts/portal-today";
import { payrollRange } from "../../lib/domain/calendar";
import { formatNumber, sumOf } from "../../lib/domain/money";
import { leftToPay, overpaidOf } from "../../lib/domain/payouts";
import { cityByCode } from "../ground/rights";
import { TEST_DATE } from "../in-process";
import { awardsOf } from "../pay/awards";
import { duelPostingsOf } from "../pay/postings";
import { openCity } from "../summary/summary.fixture";
import { payoutsOf } from "./records";
import { owesSalaries } from "./report";

/**
 * July is the running month here, so what has to be complete is tested on this one.
 */
const JUNE = "2026-06";

/**
 * Adds to the opened city the readers these tests share. The JSON readers ask as the owner and
 * return the body alone; a test that needs the status calls the server itself.
 */
function openPayroll(code = "severogorsk") {
  const opened = openCity(code);
  const { owner, server, query } = opened;
  // The range's two ends become the query's from and to, as the payroll and its CSV expect them.
  // The month's files and the payslip take `query` instead.
  const periodQuery = (month: string, decade: string) =>
    `city=${code}&${new URLSearchParams({ ...payrollRange(month, decade) })}`;
  return {
    ...opened,
    periodQuery,
    payroll: async (month: string, decade = "month") =>
      (await owner.get<PayrollReport>(`/api/payroll?${periodQuery(month, decade)}`)).body,
    payslip: async (id: string, month: string) =>
      (await owner.get<PayslipReport>(`/api/payroll/payslip/${id}?${query(month)}`)).body,
    history: async (month: string) => (await owner.get<PayoutHistory>(`/api/payroll/payouts?${query(month)}`)).body,
    // Returns the raw response, so that a test can read it as text or as bytes.
    file: (path: string) => server.connect("owner")(path),
  };
}

// Two cities, because only one of them sells keychains, and the sums must agree with and without
// that column.
test.each(["severogorsk", "aksai"])(
  "in %s a closed month is the summary's pay, its decades and its payslips",
  async (code) => {
    const { city, payroll, payslip, summary } = openPayroll(code);
    const [first] = city.employees;
    // Written into the list directly, so that the duels' column is not empty. The summary has no
    // duels, which is why the adjustment is subtracted before the two are compared.
    duelPostingsOf(city).push({ employeeId: first?.id ?? "", name: "", date: `${JUNE}-15`, amount: 700 });
    const { rows, totals } = await payroll(JUNE);
    const { total } = (await summary(JUNE)).totals;
    expect(totals.payout - totals.duelAdjustment).toBe(
      total.photoSalary + total.traineeSalary + total.referralBonus + total.bonus,
    );
    expect([totals.revenue, totals.addonInstantPhoto + totals.addonKeychain]).toEqual([
      total.baseSum,
      total.addonSales,
    ]);
    expect(totals.addonKeychain > 0).toBe(code === "severogorsk");
    expect(sumOf(rows, (row) => row.payout)).toBe(totals.payout);
    const decades = await Promise.all(["1", "2", "3"].map((decade) => payroll(JUNE, decade)));
    // Holds only if each day falls into exactly one decade: a gap would make the sum smaller, an
    // overlap larger.
    expect(sumOf(decades, (decade) => decade.totals.payout)).toBe(totals.payout);

    for (const { id, fullName } of city.employees) {
      const { gross, breakdown } = await payslip(id, JUNE);
      // The total is set apart from its parts, or their sum would count it twice.
      const { total: due, ...parts } = gross;
      const row = rows.find(({ employee }) => employee === fullName)?.payout ?? 0;
      // Three ways to the same figure: the payslip's total, its parts and its days. Somebody
      // without a row must have 0 in each.
      expect([due, sumOf(Object.values(parts), Number), sumOf(breakdown, (day) => day.payout)]).toEqual([
        row,
        row,
        row,
      ]);
    }
  },
);

// The payout of 100 gives the cabinet a date to show. The payslip is then read twice, by the owner
// with an id and by the employee without one, and must have the same total.
test("the running day is owed to nobody yet, and the cabinet's payslip is the manager's", async () => {
  const { server, payslip, post } = openPayroll();
  const id = server.account("photographer").employeeId ?? "";
  await post("/api/payroll/payout", { employee_id: id, month: "2026-07", amount: 100 });
  const slip = await payslip(id, "2026-07");
  // The 16th is the running day and not closed, so its pay is missing from the breakdown.
  expect(slip.breakdown.map(({ date }) => date)).not.toContain("2026-07-16");
  const { body } = await server.api("photographer").get("/api/my/payslip?month=2026-07");
  expect(body).toMatchObject({ gross: { total: slip.gross.total }, paidAt: "2026-07-16" });
});

/** What the pages show, read back through the embedded fonts' own tables of characters. */
async function textsOfPdf(bytes: ArrayBuffer): Promise<string[]> {
  // The pages hold glyph numbers instead of letters, so a search for plain text in the file would
  // find nothing. Each font brings a table from glyph to character, and the runs of glyphs are
  // translated through these.
  const pdf = await PDFDocument.load(bytes);
  // Objects that are no raw streams give an empty text, which the filter below then drops.
  const decoded = (stream: unknown) =>
    stream instanceof PDFRawStream ? new TextDecoder().decode(decodePDFRawStream(stream).decode()) : "";
  // An entry such as <0003> <0041> says that glyph 0003 is character 0x41, an "A". Glyphs are put
  // in lower case here and in the runs, since hexadecimal digits may be written either way.
  const tables = pdf.context
    .enumerateIndirectObjects()
    .map(([, object]) => decoded(object))
    .filter((text) => text.includes("beginbfchar"))
    .map(
      (text) =>
        new Map(
          [...text.matchAll(/<(\w{4})> <(\w{4})>/g)].map(([, glyph = "", code]) => [
            glyph.toLowerCase(),
            Number(`0x${code}`),
          ]),
        ),
    );
  // Only the first page is read, and of its contents only the first stream.
  const contents = pdf.getPage(0).node.Contents();
  const drawing = contents instanceof PDFArray ? decoded(contents.lookup(0)) : "";
  // Each glyph takes four hexadecimal digits, so a run of twelve is three characters.
  const runs = [...drawing.matchAll(/<(\w+)> Tj/g)].map(([, glyphs = ""]) => glyphs.toLowerCase().match(/.{4}/g) ?? []);
  // Which font a run is set in is not tracked: each run is read through each table. The wrong
  // table yields nonsense or zero characters, so a caller can ask whether a text is among the
  // results, but not compare the whole list.
  return tables.flatMap((table) =>
    runs.map((run) => String.fromCharCode(...run.map((glyph) => table.get(glyph) ?? 0))),
  );
}

// The CSV, the workbook and the PDF are each compared with the same payroll answer, row by row
// where the format allows it.
test("the three files hold the screen's numbers, and a name is never a formula", async () => {
  const { city, payroll, file, query, periodQuery } = openPayroll();
  // Set on the card directly, before the payroll is read, so that the expected rows carry the
  // name, too.
  Object.assign(city.employees[0] ?? {}, { fullName: "=1+1" });
  const { rows, totals } = await payroll(JUNE);

  const csv = (await (await file(`/api/payroll.csv?${periodQuery(JUNE, "month")}`)).text()).trim().split("\r\n");
  // The place is looked up by its heading and used for the workbook as well, so the two files must
  // keep their columns in the same order.
  const column = csv[0]?.split(";").indexOf("Начислено") ?? 0;
  const owed = [...rows, totals].map(({ payout }) => payout);
  // The totals come last, after the people in the payroll's own order.
  expect(csv.slice(1).map((line) => Number(line.split(";")[column]))).toEqual(owed);
  // In the CSV the leading apostrophe makes a spreadsheet take the name as text. Exactly one line
  // may have it.
  expect(csv.filter((line) => line.startsWith("'=1+1;"))).toHaveLength(1);

  const workbook = await new excel.Workbook().xlsx.load(
    await (await file(`/api/export/payroll.xlsx?${query(JUNE)}`)).arrayBuffer(),
  );
  // exceljs counts columns from 1 and leaves index 0 of the values empty. Cutting off three
  // therefore drops that slot and the two rows above the people.
  const cells = (place: number) => workbook.worksheets[0]?.getColumn(place + 1).values.slice(3);
  // The workbook needs no apostrophe: a cell that holds a string is no formula, and exceljs would
  // read a formula back as an object, not as this name.
  expect([cells(0), cells(column)]).toEqual([[...rows.map(({ employee }) => employee || "—"), "ИТОГО"], owed]);

  const texts = await textsOfPdf(await (await file(`/api/export/payroll.pdf?${query(JUNE)}`)).arrayBuffer());
  // Looks for the texts anywhere among the results, because textsOfPdf returns misread runs as
  // well.
  expect(texts).toEqual(
    expect.arrayContaining(["ИТОГО", "Начислено", "К выплате", rows[1]?.employee, ...owed.map(formatNumber)]),
  );
});

test("a pasted character that XML does not allow leaves the workbook readable", async () => {
  const { city, file, query } = openPayroll();
  // U+FFFF is no legal character in XML 1.0, and one of them is enough to make a parser reject the
  // whole sheet.
  Object.assign(city.employees[0] ?? {}, { fullName: "Анна\uffff Ветрова" });
  const workbook = await (await file(`/api/export/payroll.xlsx?${query(JUNE)}`)).arrayBuffer();
  // A workbook is a zip archive, with its cell texts in this entry. If the entry is absent, an
  // empty text fails the expectation below instead of throwing here.
  const texts = strFromU8(unzipSync(new Uint8Array(workbook))["xl/sharedStrings.xml"] ?? new Uint8Array());
  expect(texts).toContain("<t>Анна Ветрова</t>");
});

test("the summary's workbook ends in the month's sums", async () => {
  const { file, query, summary } = openPayroll();
  const workbook = await new excel.Workbook().xlsx.load(
    await (await file(`/api/export/summary.xlsx?${query(JUNE)}`)).arrayBuffer(),
  );
  // With June's 30 days the sums stand in row 33; a month of another length would have them
  // elsewhere.
  const row = workbook.worksheets[0]?.getRow(33);
  expect([row?.getCell(1).value, row?.getCell(2).value]).toEqual(["Итого", (await summary(JUNE)).totals.total.sum]);
});

test("a key pays once, counts for its own period only and changes no day", async () => {
  const { city, post, payroll, history, summary } = openPayroll();
  const { id = "", fullName } = city.employees[0] ?? {};
  // Taken before the payout, because the city already has payouts in July: what follows is
  // compared with this state and not with zero.
  const [days, earlier] = [await summary(), await history("2026-07")];
  const payout = { employee_id: id, ...payrollRange("2026-07", "2"), amount: 1500, client_key: "one" };
  expect((await post("/api/payroll/payout", payout)).body.dedup).toBe(false);
  // The same key, but with a name instead of the id and another note: still the same payout, so
  // nothing is added.
  const byName = { ...payout, employee_id: undefined, employee_name: fullName, note: "ещё раз" };
  expect((await post("/api/payroll/payout", byName)).body).toMatchObject({ ok: true, dedup: true });
  // A key that comes back with 1600 instead of 1500 is no repeat and must be refused.
  const other = await post("/api/payroll/payout", { ...payout, amount: 1600 });
  expect([other.status, other.body.error]).toEqual([409, expect.stringContaining("другую сумму")]);

  // The payout was recorded under the old name. It is found in the new name's row because it
  // carries the employee's id.
  Object.assign(city.employees[0] ?? {}, { fullName: "Новая Фамилия" });
  const paid = async (decade: string) =>
    (await payroll("2026-07", decade)).rows.find(({ employee }) => employee === "Новая Фамилия")?.paid;
  // The month has 0 as paid although the decade has 1500: what is paid for a part of the period is
  // kept in paidOverlapping, apart from what is paid for the period itself.
  expect([await paid("2"), await paid("month")]).toEqual([1500, 0]);
  const { total, items } = await history("2026-07");
  // Three requests have left one payout of 1500. Its empty note shows that the repeat did not
  // overwrite the first.
  expect([total - earlier.total, items.length - earlier.items.length]).toEqual([1500, 1]);
  expect(items[0]).toMatchObject({ note: "", paidAt: expect.stringMatching(/^2026-07-16 15:42:\d\d$/) });
  expect(await summary()).toEqual(days);
});

test("a payout that was typed before its person moved to another city is still the old city's, and dated in the cabinet", async () => {
  const { city, server, owner, post, history } = openPayroll();
  const account = server.account("photographer");
  const card = city.employees.find(({ id }) => id === account.employeeId);
  const { id = "", fullName: full_name = "", level: level_code = "", phone = "" } = card ?? {};
  // Saving the card under another city is what moves the person.
  const move = { id, full_name, level_code, phone, status: "active", city: "primorsk" };
  expect((await owner.post("/api/employees", move)).status).toBe(200);
  const payout = { employee_id: id, month: "2026-07", amount: 1500 };
  // No card is left in the old city, so the payout is accepted only because its July payroll still
  // has a row of that name.
  expect((await post("/api/payroll/payout", payout)).status).toBe(200);
  expect((await history("2026-07")).items[0]).toMatchObject({ employee: full_name, amount: 1500 });
  // The employee now belongs to the new city, yet the date comes from a payout in the old one: the
  // cabinet gathers the payouts of each city that has their pay.
  const { body } = await server.api("photographer").get("/api/my/payslip?month=2026-07");
  expect(body).toMatchObject({ paidAt: "2026-07-16" });
});

test("what a row of two namesakes was paid is divided by their pay once one of them is renamed", async () => {
  const { city, owner, post, payroll, history } = openPayroll();
  const named = (fullName: string) => city.employees.find((card) => card.fullName === fullName);
  // Goes through the route that saves a card, where other tests here write the new name into the
  // card directly.
  const rename = (card: (typeof city.employees)[number] | undefined, full_name: string) =>
    owner.post("/api/employees", {
      id: card?.id,
      city: city.code,
      full_name,
      level_code: card?.level,
      status: "active",
    });
  const [one, other] = [named("Анна Ветрова"), named("Марья Ёлкина")];
  // Here `left` is a plain difference and may be negative, unlike what leftToPay gives; sums of it
  // can therefore be compared before and after the rows are joined.
  const rowsOf = async (names: string[]) =>
    (await payroll("2026-07")).rows
      .filter(({ employee }) => names.includes(employee))
      .map(({ employee, payout, paid, paidOverlapping }) => ({
        employee,
        payout,
        left: payout - paid - paidOverlapping,
      }));
  const apart = await rowsOf(["Анна Ветрова", "Марья Ёлкина"]);
  expect((await rename(other, "Анна Ветрова")).status).toBe(200);
  const [shared] = await rowsOf(["Анна Ветрова"]);
  // Joining the two rows must neither create nor lose any debt.
  expect(shared?.left).toBe(sumOf(apart, ({ left }) => left));
  // The shared row's whole debt is paid under one of the two ids.
  const payout = { employee_id: one?.id, month: "2026-07", amount: shared?.left };
  expect((await post("/api/payroll/payout", payout)).status).toBe(200);
  const { total } = await history("2026-07");

  expect((await rename(other, "Марья Ёлкина")).status).toBe(200);
  // After the rename each is even, including the one whose id is not on the payout: it is shared
  // out by what each had earned, and not by the id.
  expect(await rowsOf(["Анна Ветрова", "Марья Ёлкина"])).toEqual(apart.map((row) => ({ ...row, left: 0 })));
  // The division is worked out when the rows are read. The list of payouts keeps its total.
  expect((await history("2026-07")).total).toBe(total);
});

test("who was hired anew on a second card reads there what that one is owed, and not what the first was paid", async () => {
  const { city, server, owner, post, payroll } = openPayroll();
  const card = { city: city.code, full_name: "Анна Ветрова", level_code: "SH", status: "active" };
  // A second card under a name that is already in use gets an id of its own, while the payroll
  // still shows one row for both.
  const { id } = (await owner.post("/api/employees", card)).body;
  // The only work on the new card is this shift on the running day, so the day has to be closed
  // below before its pay counts.
  const shift = { date: TEST_DATE, employee_id: id, client_key: "new", level_code: "SH", revenue: 10_000 };
  await post("/api/work-day/shift", { ...shift, start_time: "09:00", end_time: "12:00" });
  await post("/api/work-day/commit", { date: TEST_DATE, status: "closed" });
  // The owner reads both cabinets with `as`, in the fixed order of new card, then first card, on
  // which the expectations rely.
  const cabinets = () =>
    Promise.all(
      [id, server.account("photographer").employeeId].map(async (as) => {
        const { body } = await owner.get(`/api/my/payslip?as=${as}&month=2026-07`);
        return body as unknown as { left: number; overpaid: number };
      }),
    );
  const left = async () => {
    const row = (await payroll("2026-07")).rows.find(({ employee }) => employee === card.full_name);
    return row ? leftToPay(row) : 0;
  };
  const [anew, first] = await cabinets();
  // The new card is owed its 4000 in full. Had the payouts of the first been counted here by name,
  // less would be left or a surplus would show.
  expect([anew, first?.overpaid]).toMatchObject([{ left: 4000, overpaid: 0 }, 0]);
  expect(4000 + (first?.left ?? 0)).toBe(await left());

  // The row's whole debt is paid under the new id. Both cabinets must read as even, with no
  // surplus for the one and no debt for the other.
  await post("/api/payroll/payout", { employee_id: id, month: "2026-07", amount: await left() });
  expect(await cabinets()).toMatchObject([
    { left: 0, overpaid: 0 },
    { left: 0, overpaid: 0 },
  ]);
});

test("a payout that stands under a namesake without any work stays with the one who has earned it", async () => {
  const { city, owner, post, payroll, history } = openPayroll();
  const name = "Анна Ветрова";
  // Without a row the figures are zero, so a missing row shows as a difference in the comparison
  // and not as an exception.
  const rowOf = async (employee: string) =>
    (await payroll("2026-07")).rows.find((row) => row.employee === employee) ?? {
      payout: 0,
      paid: 0,
      paidOverlapping: 0,
    };
  const card = { city: city.code, full_name: name, level_code: "N", status: "active" };
  // This namesake never gets a shift; the id exists only for the payout to stand under.
  const { id } = (await owner.post("/api/employees", card)).body;
  const before = await rowOf(name);
  const amount = before.payout - before.paid - before.paidOverlapping;
  // The sum is what the name's row still lacks, all of it earned on the other card.
  expect((await post("/api/payroll/payout", { employee_id: id, month: "2026-07", amount })).status).toBe(200);
  const paid = await history("2026-07");

  expect((await owner.post("/api/employees", { ...card, id, full_name: "Анна Ветрова-Лис" })).status).toBe(200);
  // The rename takes the paid id out of the shared name. The earner's row must keep the amount
  // nevertheless, and the history must not change at all.
  expect([await rowOf(name), await history("2026-07")]).toEqual([{ ...before, paid: before.paid + amount }, paid]);
});

// Each flaw is laid over a payout that would otherwise pass. The sums and the period fail with
// 400, an unknown or absent payee with 404. In the third case the month is removed, since with a
// month the two dates would not be read.
test.each([
  [{ amount: 0 }, 400],
  [{ amount: "5о0" }, 400],
  [{ month: undefined, from: "2026-07-02", to: "2026-07-10" }, 400],
  [{ employee_name: "Никто Такой" }, 404],
  [{ employee_name: undefined }, 404],
])("a payout with %j is refused", async (flaw, status) => {
  // A flaw of undefined removes the field altogether, because JSON leaves such fields out.
  const { city, post } = openPayroll();
  const payout = { employee_name: city.employees[0]?.fullName, month: "2026-07", amount: 100 };
  expect((await post("/api/payroll/payout", { ...payout, ...flaw })).status).toBe(status);
});

test("the seeded decades are paid, and the latest in part", async () => {
  const { payroll } = openPayroll();
  // Rows without a name are left aside.
  const named = async (month: string, decade: string) =>
    (await payroll(month, decade)).rows.filter((row) => row.employee);
  // Somebody whose deductions exceed their earnings has a negative payout and is expected to have
  // been paid 0, hence the lower bound.
  expect((await named(JUNE, "2")).filter(({ paid, payout }) => paid !== Math.max(0, payout))).toEqual([]);
  expect((await named("2026-07", "1")).some(({ paid, payout }) => paid > 0 && paid < payout)).toBe(true);
});

test("a surplus that is larger than the next decade's pay is taken off once, not off each decade after it", async () => {
  const { city, post, payroll } = openPayroll();
  const { id, fullName } = city.employees[0] ?? {};
  // Empties the city's own list in place, so the surplus below is the only thing paid in June.
  payoutsOf(city, JUNE).length = 0;
  const rowOf = async (decade: string) => {
    const row = (await payroll(JUNE, decade)).rows.find(({ employee }) => employee === fullName);
    return row ?? { payout: 0, paid: 0 };
  };
  const [first, second, third] = await Promise.all(["1", "2", "3"].map(async (decade) => (await rowOf(decade)).payout));
  // If the decades pay 5000, 4000 and 6000, this is 9100 for the first. Its surplus of 4100 clears
  // the second, and the remaining 100 comes off the third, which leaves 5900. The month, with
  // 15000 earned and 9100 paid, must say the same.
  const amount = Number(first) + Number(second) + 100;
  await post("/api/payroll/payout", { employee_id: id, ...payrollRange(JUNE, "1"), amount });
  const left = [leftToPay(await rowOf("2")), leftToPay(await rowOf("3")), leftToPay(await rowOf("month"))];
  expect(left).toEqual([0, Number(third) - 100, Number(third) - 100]);
});

// The four sums leave the older decade short, settle both exactly, reach into later pay, and
// exceed everything that is owed. The preview is asked first, then the same payout is made, and
// its effect must be what was announced.
test.each([-400, 0, 500, 900_000])("a payout of what two decades are owed and %i counts as announced", async (more) => {
  const { city, owner, post, payroll } = openPayroll();
  const { id: employee_id, fullName: employee_name = "" } = city.employees[0] ?? {};
  payoutsOf(city, JUNE).length = 0;
  const rowOf = async (month: string, decade: string) =>
    (await payroll(month, decade)).rows.find(({ employee }) => employee === employee_name) ?? expect.unreachable();
  // The two places where a surplus can still go once June's first two decades are settled.
  const lefts = async () => [leftToPay(await rowOf(JUNE, "3")), leftToPay(await rowOf("2026-07", "2"))];
  const [first, second] = [(await rowOf(JUNE, "1")).payout, (await rowOf(JUNE, "2")).payout];
  const [third = 0, july = 0] = await lefts();
  // It is made for the second decade while the first is unpaid as well, so what exceeds the second
  // goes back to the first before it goes forward.
  const payout = { city: city.code, ...payrollRange(JUNE, "2"), amount: first + second + more };
  const asked = new URLSearchParams({ ...payout, employee_name, amount: String(payout.amount) });
  const { credits, overpaid } = (await owner.get<PayoutCredits>(`/api/payroll/credits?${asked}`)).body;
  await post("/api/payroll/payout", { ...payout, employee_id });
  const [thirdNow = 0, julyNow = 0] = await lefts();
  // The effect is measured, not read from the answer: the first decade by what now counts as paid,
  // the later two by how much less is left.
  const counted = [
    { ...payrollRange(JUNE, "1"), amount: (await rowOf(JUNE, "1")).paid },
    { ...payrollRange(JUNE, "3"), amount: third - thirdNow },
    { ...payrollRange("2026-07", "2"), amount: july - julyNow },
  ];
  // The order counts, too: oldest period first. Periods that got nothing are not announced.
  expect(credits).toEqual(counted.filter(({ amount }) => amount));
  // With -400 the first decade gets 400 less than it pays. With 500 it is paid in full and the
  // rest goes on. Only what the third decade and July cannot absorb, as with 900,000, is called
  // overpaid.
  expect([credits[0]?.amount, overpaid]).toEqual([first + Math.min(0, more), Math.max(0, more - third - july)]);
});

test("a payout is announced for no decade that another one's surplus has made up for", async () => {
  const { city, owner, payroll } = openPayroll();
  const { id: employeeId = "", fullName: name = "" } = city.employees[0] ?? {};
  const payOf = async (decade: string) =>
    (await payroll(JUNE, decade)).rows.find(({ employee }) => employee === name)?.payout ?? expect.unreachable();
  const [first, second, third] = [await payOf("1"), await payOf("2"), await payOf("3")];
  const paid = { id: "", employeeId, name, note: "", paidAt: 0, paidByName: "" };
  // The list is replaced by one payout, for the third decade with the first one's pay on top. As
  // it does not pass through the route, no credit is booked, and the first decade is made up for
  // by the surplus alone.
  payoutsOf(city, JUNE).splice(0, Infinity, { ...paid, ...payrollRange(JUNE, "3"), amount: third + first });
  const planned = { ...payrollRange(JUNE, "2"), amount: String(second + 500) };
  const asked = new URLSearchParams({ city: city.code, employee_name: name, ...planned });
  const { credits, overpaid } = (await owner.get<PayoutCredits>(`/api/payroll/credits?${asked}`)).body;
  // The second decade takes its own pay and June needs nothing more, so the extra 500 must go to
  // July. Naming the first decade here would settle it twice.
  expect([credits, overpaid]).toEqual([[{ ...payrollRange("2026-07", "2"), amount: 500 }], 0]);
});

test("what is paid for a month as a whole is announced for none of its decades beside one's payout", async () => {
  const { city, owner, post, payroll } = openPayroll();
  const { id: employee_id, fullName: employee_name = "" } = city.employees[0] ?? {};
  payoutsOf(city, JUNE).length = 0;
  const { rows } = await payroll(JUNE);
  const amount = rows.find(({ employee }) => employee === employee_name)?.payout;
  // The month is paid in full, which settles its decades without any payout in their own names.
  await post("/api/payroll/payout", { employee_id, month: JUNE, amount });
  const planned = { ...payrollRange(JUNE, "1"), amount: "300" };
  const asked = new URLSearchParams({ city: city.code, employee_name, ...planned });
  // The 300 planned for the first decade therefore goes to July whole, with nothing announced for
  // June.
  const credits = [{ ...payrollRange("2026-07", "2"), amount: 300 }];
  expect((await owner.get(`/api/payroll/credits?${asked}`)).body).toMatchObject({ credits, overpaid: 0 });
});

test("what is paid for a day that is open again is announced as no surplus", async () => {
  const { owner, post, payroll } = openPayroll();
  const third = async () => (await payroll(JUNE, "3")).rows[0] ?? expect.unreachable();
  // The pay is noted before the day is opened again, as afterwards that day's part is missing from
  // it.
  const { employee, payout: due } = await third();
  await post("/api/work-day/reopen", { date: "2026-06-25", reason: "поздний чек" });
  const payout = { city: "severogorsk", employee_name: employee, ...payrollRange(JUNE, "3"), amount: 300 };
  const asked = new URLSearchParams({ ...payout, amount: "300" });
  const { openPaid, credits } = (await owner.get<PayoutCredits>(`/api/payroll/credits?${asked}`)).body;
  await post("/api/payroll/payout", payout);
  const row = await third();
  // Of the new payout and the pay for the reopened day, only the 300 are a surplus. The day's own
  // part is openPaid, and together with the remaining payout it makes up the former pay.
  expect([row.openPaid, overpaidOf(row), row.payout + row.openPaid]).toEqual([openPaid, 300, due]);
  expect([openPaid > 0, credits.map(({ amount }) => amount)]).toEqual([true, [300]]);
});

test("what was overpaid last month is taken off the next payout; a correction that comes after that is owed anew", async () => {
  const { city, post, payroll } = openPayroll();
  const { id = "", fullName } = city.employees[0] ?? {};
  // Fails loudly when the row is missing, since a row of zeros could pass for somebody who is
  // even.
  async function stateOf(month: string, decade: string) {
    const row = (await payroll(month, decade)).rows.find(({ employee }) => employee === fullName);
    if (!row) throw new Error("not on the payroll");
    return { row, left: leftToPay(row), overpaid: overpaidOf(row) };
  }
  const due = (await stateOf("2026-07", "2")).left;
  const [lastOfJune, next] = [payrollRange(JUNE, "3"), payrollRange("2026-07", "2")];
  // June's third decade has been paid already, so the whole 700 is a surplus.
  await post("/api/payroll/payout", { employee_id: id, ...lastOfJune, amount: 700 });
  expect(await stateOf(JUNE, "3")).toMatchObject({ overpaid: 700 });
  expect(await stateOf("2026-07", "2")).toMatchObject({ left: due - 700, row: { surplusPeriods: [lastOfJune] } });

  // Paying what is left books the 700 against June, after which neither side may show a debt or a
  // surplus.
  await post("/api/payroll/payout", { employee_id: id, ...next, amount: due - 700 });
  const everywhere = () =>
    Promise.all([stateOf(JUNE, "3"), stateOf(JUNE, "month"), stateOf("2026-07", "2"), stateOf("2026-07", "month")]);
  // Read by decade and by month, because the credit must even out both views.
  expect((await everywhere()).map(({ left, overpaid }) => [left, overpaid])).toEqual(Array(4).fill([0, 0]));
  duelPostingsOf(city).push({ employeeId: id, name: "", date: `${JUNE}-25`, amount: 300 });
  // The 300 that come later are owed in June, in its decade and its month. July stays at 0, which
  // shows that the settled surplus is not used a second time.
  expect((await everywhere()).map(({ left }) => left)).toEqual([300, 300, 0, 0]);
});

/** What somebody is owed for June and July: by the months, and by their decades. */
function leftOf(name: string, payroll: (month: string, decade: string) => Promise<PayrollReport>) {
  // The pair holds the months' sum first and the decades' second. Both cover June and July, so in
  // a sound payroll they are equal.
  return Promise.all(
    [["month"], ["1", "2", "3"]].map(async (decades) => {
      const asked = [JUNE, "2026-07"].flatMap((month) => decades.map((decade) => [month, decade] as const));
      const rows = asked.map(async ([month, decade]) => {
        // Somebody who is not on a period's payroll is owed 0 for it.
        const row = (await payroll(month, decade)).rows.find(({ employee }) => employee === name);
        return row ? leftToPay(row) : 0;
      });
      return sumOf(await Promise.all(rows), Number);
    }),
  );
}

test("what is paid for a month as a whole pays its decades, the oldest first", async () => {
  const { city, post, payroll, history } = openPayroll();
  const { id: employeeId = "", fullName: name = "" } = city.employees[0] ?? {};
  payoutsOf(city, JUNE).length = 0;
  const pay = (amount: number, period: object) =>
    post("/api/payroll/payout", { employee_id: employeeId, ...period, amount });
  const inJune = async (decade: string) => {
    const row = (await payroll(JUNE, decade)).rows.find(({ employee }) => employee === name) ?? expect.unreachable();
    return { left: leftToPay(row), overpaid: overpaidOf(row), payout: row.payout };
  };
  const [first, second, third] = [await inJune("1"), await inJune("2"), await inJune("3")];
  // 1000 more than the first decade pays: that one is settled, the second is 1000 short of its
  // pay, and the third is untouched.
  await pay(first.payout + 1000, { month: JUNE });
  const lefts = [await inJune("1"), await inJune("2"), await inJune("3")].map(({ left }) => left);
  expect(lefts).toEqual([0, second.payout - 1000, third.payout]);

  // Whatever comes afterwards, the decades have as much left as their months.
  const july = (await payroll("2026-07", "2")).rows.find(({ employee }) => employee === name)?.payout ?? 0;
  // The steps build on one another: a surplus, a loss in a decade already paid, a second payout
  // for the month, a late bonus, July paid short, and at last whatever the months still leave.
  // Those that ask for the present debt are functions because it is known only when their turn
  // comes.
  const events: (() => unknown)[] = [
    () => pay(third.payout + 500, payrollRange(JUNE, "3")),
    () => duelPostingsOf(city).push({ employeeId, name, date: `${JUNE}-05`, amount: -300 }),
    async () => pay((await inJune("month")).left + 700, { month: JUNE }),
    () => awardsOf(city).push({ employeeId, name, date: `${JUNE}-15`, amount: 200, source: "bonus:late" }),
    () => pay(july - 1000, { month: "2026-07" }),
    async () => pay((await leftOf(name, payroll))[0] ?? 0, { month: "2026-07" }),
  ];
  for (const happen of events) {
    // One after another and never at once, since each step starts from the state that the one
    // before has left.
    await happen();
    const [ofMonths, ofDecades] = await leftOf(name, payroll);
    expect(ofDecades).toBe(ofMonths);
  }
  // The last step has paid what the months had left, so by both counts nothing may remain.
  expect(await leftOf(name, payroll)).toEqual([0, 0]);
  // Nothing need be written down for it, as it is for a surplus.
  expect((await history(JUNE)).items.filter(({ note }) => note.includes("01.06.2026 — 30.06.2026"))).toEqual([]);
});

test("a closed day that is opened again takes nobody's payout for a surplus; payroll, payslip and file name it, and add up", async () => {
  const { city, post, payroll, payslip, file, periodQuery } = openPayroll();
  const date = "2026-06-25";
  const third = () => payroll(JUNE, "3");
  // Sums the surpluses over all rows, so that one wrongly shown for anybody would be noticed.
  const surplus = ({ rows }: PayrollReport) => sumOf(rows, overpaidOf);
  // Read from July's first decade, where a surplus of June would show up as money to be taken off.
  const beside = async () => sumOf((await payroll("2026-07", "1")).rows, (row) => row.surplusBeside);
  expect([surplus(await third()), (await third()).openDates]).toEqual([0, []]);
  expect((await post("/api/work-day/reopen", { date, reason: "поздний чек" })).status).toBe(200);
  // Makes sure the case is a real one: somebody now has more paid than the closed days pay. The
  // surpluses must still add up to 0.
  expect((await third()).rows.some(({ paid, payout }) => paid > payout)).toBe(true);
  expect([surplus(await third()), (await third()).openDates, await beside()]).toEqual([0, [date], 0]);

  const { id = "", fullName } = city.employees[0] ?? {};
  const { gross, paid, openPaid, openDates } = await payslip(id, JUNE);
  expect([openDates, paid - openPaid]).toEqual([[date], gross.total]);
  const csv = (await (await file(`/api/payroll.csv?${periodQuery(JUNE, "month")}`)).text()).trim().split("\r\n");
  // The byte order mark in front of the first heading is removed, or that heading would not be
  // found by its name.
  const [head = [], ...rows] = csv.map((line) => line.replace("\uFEFF", "").split(";"));
  // The note on the open day is the last line. It is taken off here so that the loop below meets
  // only people and the totals.
  expect(rows.pop()).toEqual(["Без незакрытого дня: 25 июня"]);
  const inFile = (row: string[] | undefined, heading: string) => Number(row?.[head.indexOf(heading)]);
  expect(
    inFile(
      rows.find(([name]) => name === fullName),
      "Из них за незакрытые дни",
    ),
  ).toBe(openPaid);
  // Holds for each person and for the totals: what was paid, without the part for the reopened
  // day, equals what the closed days pay.
  for (const row of rows)
    expect(inFile(row, "Выплачено") - inFile(row, "Из них за незакрытые дни")).toBe(inFile(row, "Начислено"));
});

// The payout once stands for the decade with the reopened days and once for the whole month, as
// the two are set against the pay in different ways.
test.each(["3", "month"])("while a paid day is open again, nothing else is owed less (paid by %s)", async (decade) => {
  const { city, post, payroll } = openPayroll();
  const { id, fullName: name = "" } = city.employees[0] ?? {};
  const due = await leftOf(name, payroll);
  const june = payoutsOf(city, JUNE);
  // Remembered before the list is emptied, since what was paid until now is owed again afterwards.
  const paid = sumOf(june, ({ employeeId, amount }) => (employeeId === id ? amount : 0));
  june.length = 0;
  // The first two decades stay unpaid where only the third was.
  const { payout = 0 } = (await payroll(JUNE, decade)).rows.find(({ employee }) => employee === name) ?? {};
  await post("/api/payroll/payout", { employee_id: id, ...payrollRange(JUNE, decade), amount: payout });
  // If 1000 was left, 9000 had been paid and 3000 is paid anew, then 7000 is left. The same shift
  // applies to both views.
  const expected = due.map((left) => left + paid - payout);
  // Both days belong to June's third decade. Opening them lowers its pay below what was paid, and
  // that difference must not be taken off anything else.
  for (const date of ["2026-06-25", "2026-06-28"]) await post("/api/work-day/reopen", { date, reason: "поздний чек" });
  expect(await leftOf(name, payroll)).toEqual(expected);
});

test("a surplus that its own month has set against its pay is not taken off an older month, too", async () => {
  const { city, payroll } = openPayroll();
  const { id: employeeId = "", fullName: name = "" } = city.employees[0] ?? {};
  const everyLeft = () => leftOf(name, payroll);
  const [due = 0] = await everyLeft();
  // June now owes 500 more, while the loss leaves July's first decade 300 beyond its pay.
  awardsOf(city).push({ employeeId, name, date: `${JUNE}-25`, amount: 500, source: "bonus:late" });
  duelPostingsOf(city).push({ employeeId, name, date: "2026-07-05", amount: -300 });
  // 500 more and 300 less make 200. Were the 300 taken off in July and off June's bonus as well,
  // the debt would change by -100.
  expect(await everyLeft()).toEqual([due + 200, due + 200]);
});

test("a surplus that is taken off two decades is named once on their month's payroll", async () => {
  const { city, post, payroll } = openPayroll();
  const { id = "", fullName } = city.employees[0] ?? {};
  // Gives July's first decade something to be paid as well, so that the 700 from June is split
  // between two decades.
  duelPostingsOf(city).push({ employeeId: id, name: "", date: "2026-07-05", amount: 300 });
  const lastOfJune = payrollRange(JUNE, "3");
  await post("/api/payroll/payout", { employee_id: id, ...lastOfJune, amount: 700 });
  const row = (await payroll("2026-07")).rows.find(({ employee }) => employee === fullName);
  // The month must show 700 once and name June's decade once, although each of its own decades has
  // taken a part of it.
  expect(row).toMatchObject({ surplusBeside: 700, surplusPeriods: [lastOfJune] });
});

/** Somebody gets so much too much and then works in another city. */
async function moveOverpaid(surplus = 700) {
  const { server, owner } = openPayroll();
  const { employeeId: id, fullName: full_name } = server.account("photographer");
  const period = payrollRange("2026-07", "2");
  async function rowIn(city: string) {
    const { rows } = (await owner.get<PayrollReport>(`/api/payroll?${new URLSearchParams({ city, ...period })}`)).body;
    return rows.find(({ employee }) => employee === full_name) ?? expect.unreachable();
  }
  // Pays exactly what the row leaves, unless a surplus is given, so a later call for the new city
  // already respects what is taken off there.
  const pay = async (city: string, surplus = 0) => {
    const amount = leftToPay(await rowIn(city)) + surplus;
    return owner.post("/api/payroll/payout", { city, employee_id: id, ...period, amount });
  };
  await pay("severogorsk", surplus);
  const [there, card] = [
    { city: "primorsk", date: "2026-07-16" },
    { level_code: "SH", status: "active" },
  ];
  // The move comes after the payout, so the surplus was made while the card still belonged to the
  // old city.
  await owner.post("/api/employees", { id, full_name, ...card, city: "primorsk" });
  const shift = { employee_id: id, employee_name: full_name, level_code: "SH", start_time: "10:00", revenue: 9000 };
  await owner.post("/api/work-day/shift", { ...there, ...shift });
  // Without closing the day its pay would be in no row, and there would be nothing to take the
  // surplus off.
  await owner.post("/api/work-day/commit", { ...there, status: "closed" });
  return { server, owner, full_name, rowIn, pay };
}

test("who was overpaid and then moved is paid less in the new city, and is even in both", async () => {
  const { server, rowIn, pay } = await moveOverpaid();
  // The period carries its city, because by its dates alone it could not be told from the row's
  // own.
  expect(await rowIn("primorsk")).toMatchObject({ surplusBeside: 700, surplusPeriods: [{ city: "Северогорск" }] });
  const { left } = (await server.api("photographer").get("/api/my/payslip?month=2026-07")).body;
  expect(left, "the cabinet says what the payroll pays").toBe(leftToPay(await rowIn("primorsk")));
  expect((await pay("primorsk")).status).toBe(200);
  // The new city hands out 700 less than its pay, yet its row reads as paid in full: the
  // difference is credited there and taken from the old city's surplus.
  for (const city of ["severogorsk", "primorsk"])
    expect([city, (await rowIn(city)).paid]).toEqual([city, (await rowIn(city)).payout]);
});

test("the cabinet says what the new city has paid too much while the old one still owes", async () => {
  // The old city still owes 2000 when the person leaves.
  const { server, pay } = await moveOverpaid(-2000);
  await pay("primorsk");
  const { employeeId = "" } = server.account("photographer");
  const lost = { employeeId, name: "", date: TEST_DATE, amount: -500 };
  // The new city has been paid out in full by now, so the loss of 500 turns that much of its
  // payout into too much.
  duelPostingsOf(cityByCode(server.world, "primorsk")).push(lost);
  const slip = await server
    .api("photographer")
    .get<PortalSettlement & { gross: { total: number } }>("/api/my/payslip?month=2026-07");
  const { gross, paid, left, advance } = slip.body;
  // The two are not set off against each other. The old city's 2000 stays owed, and the 500 is
  // named as an advance, so paid and left together exceed the pay by exactly that.
  expect([left, advance, paid + left - gross.total]).toEqual([2000, 500, 500]);
});

// Run with the namesake in the old city and in the new one, since either makes it uncertain whose
// surplus the name's row shows.
test.each(["severogorsk", "primorsk"])(
  "what a namesake in %s may have got too much is taken off nobody's pay after a move",
  async (city) => {
    const { owner, full_name, rowIn } = await moveOverpaid();
    // This card has the same name and no work. Its mere existence is enough to stop the surplus
    // from crossing over.
    expect((await owner.post("/api/employees", { city, full_name, level_code: "N", status: "active" })).status).toBe(
      200,
    );
    const [old, moved] = [await rowIn("severogorsk"), await rowIn("primorsk")];
    // The old city still shows its 700 as overpaid, while the new one takes nothing off and owes
    // its full pay.
    expect([overpaidOf(old), moved.surplusBeside, leftToPay(moved)]).toEqual([700, 0, moved.payout]);
  },
);

test("an advance for a decade to somebody who has earned nothing is on the month's payroll, too", async () => {
  const { city, post, payroll, history } = openPayroll();
  const known = new Set((await payroll("2026-07")).rows.map(({ employee }) => employee));
  // Somebody with a card but no row in July, so that the payout alone must bring them onto the
  // payroll.
  const idle = city.employees.find(({ fullName }) => !known.has(fullName));
  await post("/api/payroll/payout", { employee_id: idle?.id, ...payrollRange("2026-07", "2"), amount: 1500 });
  const { rows } = await payroll("2026-07");
  // Paid and paidOverlapping together must account for the whole history. An advance without a row
  // would be missing from the left side.
  expect(sumOf(rows, ({ paid, paidOverlapping }) => paid + paidOverlapping)).toBe((await history("2026-07")).total);
});

test("a bonus that was approved after a city's last day of work is owed, too", () => {
  const { city } = openPayroll("lesogorsk");
  // The city must owe nothing beforehand, or the second result would prove nothing.
  const before = owesSalaries(city);
  // The date lies after the running month, so a search that ended with the last day of work would
  // not see it. It is recorded by name, without an id.
  awardsOf(city).push({ employeeId: "", name: "Анна Ветрова", date: "2026-08-02", amount: 1500, source: "bonus:1" });
  expect([before, owesSalaries(city)]).toEqual([false, true]);
});
