/*
 * Checks a city's monthly summary from outside, through the routes of an in-process server: who
 * may read and write it, its targets, notes, marks and exports, and the plans that the seed gives
 * it. Tests open servers of their own, so a write in one cannot change the figures of another.
 * Expected amounts are mostly read from the seed before a change instead of being written out.
 * Where a request builds on the state left by an earlier one, the two are awaited in order.
 */
import { gunzipSync, strFromU8 } from "fflate";
import { describe, expect, test } from "vitest";
import type { PayoutHistory } from "../../contracts/payroll";
import type { RegionalSalaryMarksRecord, ShipmentMarksRecord, SummaryNotesReply } from "../../contracts/summary";
import { formatNumber, sumOf } from "../../lib/domain/money";
import { expensesOf } from "../expenses/records";
import { toBase64 } from "../ground/bytes";
import { readUpload } from "../ground/files";
import { citiesInUse } from "../ground/rights";
import { dayOf } from "../workday/days";
import { expense, MONTH, openCity } from "./summary.fixture";
import { plansOf } from "./targets";

const DATE = "2026-07-15";

describe("rights", () => {
  const READS = ["summary", "obzvon-summary", "targets", "decade-targets", "summary-notes", "expenses"].concat(
    "shipment-marks",
    "regional-salary-marks",
    "export/summary.csv",
  );

  test.each([
    ["manager", "severogorsk", 200],
    ["observer", "aksai", 200],
    ["regional2", "kedrovsk", 200],
    ["regional2", "severogorsk", 403],
    ["recruiter", "severogorsk", 403],
    ["photographer", "severogorsk", 403],
  ])("every read answers %s about %s with %i", async (login, code, status) => {
    // One server serves the whole case, for these are reads and can be sent together. Comparing
    // the full list of statuses shows which path differs.
    const { server, query } = openCity(code);
    const replies = await Promise.all(READS.map((path) => server.connect(login)(`/api/${path}?${query()}`)));
    expect(replies.map((reply) => reply.status)).toEqual(READS.map(() => status));
  });

  test.each([
    ["PUT", "/api/targets", ["owner", "admin"]],
    ["POST", "/api/decade-targets", ["owner", "admin"]],
    ["POST", "/api/shipment-marks", ["owner", "regional", "director"]],
    ["POST", "/api/regional-salary-marks", ["owner", "regional", "director"]],
    ["POST", "/api/summary-notes", ["owner", "admin", "manager", "regional", "director"]],
  ])("%s %s is for %j, and raises the city's cursor", async (method, path, allowed) => {
    // One body carries the fields of five routes at once, so the same table can drive them all. A
    // refusal therefore comes from the account and not from a missing field.
    const body = { city: "severogorsk", month: MONTH, date: DATE, decade: 1, target: 5, sent: true, paid: true };
    // The first server only lends its list of logins. Each login then writes to a server of its
    // own, or the cursor raised by an allowed account would still be up when a forbidden one is
    // checked.
    for (const { login } of openCity().server.world.accounts) {
      const { server, city } = openCity();
      const { status } = await server.api(login).send(method, path, { ...body, note: "текст" });
      // A refused write must leave the cursor where a new city has it, at no more than 1. The
      // login stands in both arrays so that a failure names the account.
      expect([login, status, city.cursor > 1]).toEqual(
        allowed.includes(login) ? [login, 200, true] : [login, 403, false],
      );
    }
  });
});

describe("targets", () => {
  test("a past month is forecast as its fact, a coming one as nothing", async () => {
    const { owner, summary } = openCity();
    const set = async (month: string, target: number) =>
      (await owner.send("PUT", "/api/targets", { city: "severogorsk", month, target })).body;
    // Both turnovers are read before a target is set, as the yardstick for the replies below.
    const [july, june] = [(await summary()).totals.total.sum, (await summary("2026-06")).totals.total.sum];
    // A target of four times the turnover makes the share a quarter: 1000 taken of 4000 planned is
    // 25.
    expect(await set(MONTH, july * 4)).toMatchObject({ pct: 25 });
    // June is over by the demo's clock, so its forecast equals what was taken. A target of 0 must
    // give 0 percent and not a division by zero.
    expect(await set("2026-06", 0)).toMatchObject({ target: 0, pct: 0, mtdActual: june, projected: june });
    expect(await set("2026-09", 100)).toMatchObject({ target: 100, pct: 0, mtdActual: 0, projected: 0 });
  });

  test("a decade's plan is set and cleared alone, and nonsense is refused", async () => {
    const { post } = openCity("zarechye");
    // The arguments are `unknown` so that malformed values can be sent as a client might send
    // them.
    const set = (decade: unknown, target: unknown) => post("/api/decade-targets", { month: MONTH, decade, target });
    await set(1, 100);
    await set(3, 300);
    // In turn: a decade that does not exist, a negative plan, a text that is no number, and a plan
    // left out.
    const refused = [await set(4, 1), await set(2, -500), await set(2, "1.2.3"), await set(2, undefined)];
    expect(refused.map(({ status }) => status)).toEqual([400, 400, 400, 400]);
    // A plan of 0 removes the decade's key instead of storing 0. That decade 2 is absent as well
    // shows that the refused writes left nothing behind.
    expect((await set(1, 0)).body.targets).toEqual({ 3: 300 });
  });
});

test("a queued note arrives once, never overwrites a colleague's, and is removed by an empty one", async () => {
  const { server, owner } = openCity();
  // `clientKey` tells one queued save from another, and `expectedNote` is the note its writer saw,
  // null for none.
  const send = (clientKey: string, note: string, expectedNote: string | null) =>
    server.api("manager").post("/api/summary-notes", {
      offlineProtocol: 1,
      expectedActorId: "3",
      clientKey: `note-key-${clientKey}`,
      city: "severogorsk",
      date: DATE,
      note,
      expectedNote,
    });
  const stored = async () =>
    (await owner.get<SummaryNotesReply>("/api/summary-notes?city=severogorsk")).body.notes[DATE];

  // The stored note has lost its outer spaces, so the next save expects "первая" without them.
  expect((await send("1", "  первая ", null)).body).toMatchObject({ ok: true, date: DATE, note: "первая" });
  await send("2", "вторая", "первая");
  // The first save is sent again under its old key, after the second has replaced its note. It
  // gets its first answer back; handled as a new save it would conflict, for it expects no note at
  // all.
  expect((await send("1", "  первая ", null)).body).toMatchObject({ ok: true, note: "первая" });
  const conflict = { errorCode: "NOTE_CONFLICT", currentNote: "вторая", requestedNote: "третья" };
  expect(await send("3", "третья", "первая")).toMatchObject({ status: 409, body: conflict });
  // A direct save that names no expected note is held back too, as the note there was written by
  // the manager and not by the owner.
  const direct = await owner.post("/api/summary-notes", { city: "severogorsk", date: DATE, note: "третья" });
  expect(direct).toMatchObject({ status: 409, body: conflict });
  expect((await send("4", "я".repeat(301), "вторая")).status).toBe(400);
  expect(await stored()).toBe("вторая");
  // A note of nothing but a space counts as empty once trimmed. The date then loses its key, and
  // does not keep an empty text.
  await send("5", " ", "вторая");
  expect(await stored()).toBeUndefined();
});

describe("marks", () => {
  // Adds the two marks' readers to an opened city. Without a month they ask for the fixture's
  // default, since `query` fills it in.
  function openMarks(code?: string) {
    const opened = openCity(code);
    const { owner, query } = opened;
    return {
      ...opened,
      shipments: async (month?: string) =>
        (await owner.get<ShipmentMarksRecord>(`/api/shipment-marks?${query(month)}`)).body,
      payouts: async (month?: string) =>
        (await owner.get<RegionalSalaryMarksRecord>(`/api/regional-salary-marks?${query(month)}`)).body,
    };
  }

  test("the seed's marks are true to its figures, but for a transfer and a payout that were changed", async () => {
    const outdated: string[] = [];
    for (const { code } of citiesInUse(openCity().server.world)) {
      const { shipments, payouts } = openMarks(code);
      for (const month of ["2026-01", "2026-04", "2026-06", MONTH]) {
        const [{ marks, reviews }, { invalidated }] = [await shipments(month), await payouts(month)];
        // Guards the check below from passing for want of data: a month without marks would have
        // nothing outdated either.
        expect(Object.keys(marks).length).toBeGreaterThan(9);
        // Merging the two records by date lists a day once, even if its transfer and its payout
        // are both outdated. The list follows the order of the cities, then of the months.
        outdated.push(...Object.keys({ ...reviews, ...invalidated }).map((date) => `${code} ${date}`));
      }
    }
    expect(outdated).toEqual(["severogorsk 2026-07-10", "primorsk 2026-07-11"]);
  });

  test("an expense on a closed day keeps its marks and asks for their review, until they are set again", async () => {
    const { city, day, post, shipments, payouts } = openMarks();
    const date = "2026-07-08";
    // The earlier figures come from a second server with the same seed, so the tested city has not
    // been read when the expense goes in.
    const before = await openCity().day(date);
    // The expense is put straight into the city's records, past the routes, so the marks have to
    // notice the change by comparing amounts.
    expensesOf(city).push(expense(date, 1000));
    const after = await day(date);
    // An expense of 1000 lowers the transfer by 650 and not by 1000, because the shares taken out
    // of the net sum shrink along with it and bear the other 350.
    expect(await shipments()).toMatchObject({
      marks: { [date]: true },
      reviews: { [date]: { previousTransfer: before?.transfer, currentTransfer: (before?.transfer ?? 0) - 650 } },
    });
    // The mark now shows the present share, while the share it was set for is kept as `previous`.
    expect(await payouts()).toMatchObject({
      amounts: { [date]: after?.regionalShare },
      invalidated: { [date]: { previous: before?.regionalShare } },
    });
    // A mark without `sent` is refused, and not taken for a mark being removed.
    expect((await post("/api/shipment-marks", { date })).status).toBe(400);
    await post("/api/shipment-marks", { date, sent: true });
    expect((await shipments()).reviews).not.toHaveProperty(date);
  });

  test("a sent day that is reopened and takes more shows both amounts", async () => {
    const { city, day, post, shipments } = openMarks();
    await shipments();
    await post("/api/shipment-marks", { date: DATE, sent: true });
    // Read after the day is marked and before it is reopened, so this is the amount that the mark
    // stands for.
    const previousTransfer = (await day(DATE))?.transfer;
    await post("/api/work-day/reopen", { date: DATE, reason: "забыли чек" });
    // The shift can be given its new revenue only after the reopening above, hence the order.
    await post("/api/work-day/shift", { date: DATE, id: dayOf(city, DATE).shifts[0]?.id, revenue: 30_000 });
    const currentTransfer = (await day(DATE))?.transfer;
    expect((await shipments()).reviews[DATE]).toEqual({
      reason: "transfer_changed",
      previousTransfer,
      currentTransfer,
    });
  });

  test("the seed's receipts are real files, and one that is deleted stays deleted", async () => {
    const { server, owner, shipments } = openMarks();
    const address = "/api/shipment-receipt?city=severogorsk&date=2026-07-09";
    // Asks the server anew at each call, so the second call sees the list as it is after the
    // deletion.
    const files = async () => (await shipments()).receipts["2026-07-09"]?.items ?? [];
    const types = (await files()).map(async ({ id }) => {
      const content = await (await server.connect("manager")(`${address}&fileId=${id}`)).arrayBuffer();
      // The downloaded bytes go back through the reader that takes uploads, and the type it
      // reports is what is compared.
      return (await readUpload("", toBase64(new Uint8Array(content)), { maxBytes: 1e6 })).type;
    });
    expect(await Promise.all(types)).toEqual(["image/png", "application/pdf"]);
    await owner.send("DELETE", `${address}&fileId=1`);
    // `toMatchObject` also compares the length of an array, so this proves that one file is left
    // and that it is the PDF.
    expect(await files()).toMatchObject([{ isImage: false }]);
  });
});

describe("exports", () => {
  // Reads the CSV as a spreadsheet would. It must begin with the three bytes of the UTF-8 mark,
  // which `TextDecoder` then drops, so the first heading is free of it. Rows part at CRLF, so a
  // bare line feed inside a note does not split its row.
  async function csvRows({ server, query }: ReturnType<typeof openCity>) {
    const bytes = await (await server.connect("owner")(`/api/export/summary.csv?${query()}`)).arrayBuffer();
    expect([...new Uint8Array(bytes, 0, 3)]).toEqual([0xef, 0xbb, 0xbf]);
    return new TextDecoder().decode(bytes).trimEnd().split("\r\n");
  }

  test.each(["severogorsk", "primorsk"])("the CSV of %s holds the table's figures", async (code) => {
    const opened = openCity(code);
    const { days, totals } = await opened.summary();
    const [head = [], ...rows] = (await csvRows(opened)).map((row) => row.split(";"));
    // The rows below the heading must come in this order: the days, the total, the three decades
    // and the average.
    const figures = [...days, totals.total, totals.decade1, totals.decade2, totals.decade3, totals.average];
    // Columns are found by heading and not by place. A heading that is missing gives NaN in each
    // row.
    const column = (heading: string) => rows.map((row) => Number(row[head.indexOf(heading)]));
    const columns = {
      Оборот: "sum",
      "ЗП фото": "photoSalary",
      Расход: "expense",
      "Расход Ад": "adExpense",
      Чистая: "net",
      "Админ Состав": "adminShare",
      Регионал: "regionalShare",
      Отправка: "transfer",
    } as const;
    for (const [heading, figure] of Object.entries(columns)) {
      expect(column(heading)).toEqual(figures.map((row) => row[figure]));
    }
    expect(head.includes("Рег дир")).toBe(code === "primorsk");

    // Subtracts columns row by row: 1000 less parts of 200 and 100 is 700. `|| 0` turns the NaN of
    // a missing column into 0, which lets one formula serve a city without "Рег дир".
    const less = (from: string, ...parts: string[]) =>
      column(from).map((amount, place) => amount - sumOf(parts, (part) => column(part)[place] || 0));
    // The average is rounded figure by figure.
    const sums = (amounts: number[]) => amounts.slice(0, -1);
    const net = less("Оборот", "ЗП фото", "ЗП стаж", "Агронабор", "Бонус", "Расход");
    expect(sums(net)).toEqual(sums(column("Чистая")));
    // What the net sum leaves after the shares and the advertising must equal the transfer without
    // the fine, since the fine is sent on top.
    const kept = less("Чистая", "Админ Состав", "Регионал", "Рег дир", "Расход Ад");
    expect(sums(kept)).toEqual(sums(less("Отправка", "Штраф")));
  });

  test("a tick that is older than the sum beside it names what was sent", async () => {
    const opened = openCity();
    const { body } = await opened.owner.get<ShipmentMarksRecord>(`/api/shipment-marks?${opened.query()}`);
    // Takes the first day under review, whichever it is, so the test does not depend on the seed's
    // date.
    const [[date = "", review] = []] = Object.entries(body.reviews);
    const [head = [], ...rows] = (await csvRows(opened)).map((row) => row.split(";"));
    const sentOn = (day: string) => rows.find(([first]) => first === day)?.[head.indexOf("Отпр.")];
    expect([sentOn("2026-07-09"), sentOn(date)]).toEqual([
      "да",
      `сверить: отправлено ${formatNumber(review?.previousTransfer)}`,
    ]);
  });

  // A cell that begins with =, +, - or @ would be read by a spreadsheet as a formula, so it gets
  // an apostrophe. The last note begins with a letter and needs none; its semicolon, quotes and
  // line break call for quoting, with the inner quotes doubled.
  test.each([
    ["=1+1", "'=1+1"],
    ["+7 900", "'+7 900"],
    ["-5", "'-5"],
    ["@кто", "'@кто"],
    ['а;"б"\n=в', '"а;""б""\n=в"'],
  ])("the note %j stays a text", async (note, cell) => {
    const opened = openCity();
    await opened.post("/api/summary-notes", { date: DATE, note });
    // The note is the last cell, so the row's end is cut to the cell's length plus one for the
    // separator: for '=1+1 that is six characters, ;'=1+1.
    expect((await csvRows(opened)).find((row) => row.startsWith(DATE))?.slice(-cell.length - 1)).toBe(`;${cell}`);
  });

  test("the backup is the owner's, holds the month and nothing of the accounts", async () => {
    const { server, owner, query, summary } = openCity();
    const ask = (login: string) => server.connect(login)(`/api/export/backup/download?month=${MONTH}`);
    expect([(await ask("admin")).status, (await ask("observer")).status]).toEqual([403, 403]);
    const text = strFromU8(gunzipSync(new Uint8Array(await (await ask("owner")).arrayBuffer())));
    type Kept = { days: { shifts: { revenue: number }[] }[]; payouts: { amount: number }[] };
    const { cities }: { cities: Kept[] } = JSON.parse(text);
    const shifts = cities[0]?.days.flatMap((day) => day.shifts) ?? [];
    const paid = await owner.get<PayoutHistory>(`/api/payroll/payouts?${query()}`);
    // The first city of the backup is compared with the summary and the payouts of severogorsk, so
    // the check relies on that city coming first.
    expect([
      cities.length,
      sumOf(shifts, ({ revenue }) => revenue),
      sumOf(cities[0]?.payouts ?? [], ({ amount }) => amount),
    ]).toEqual([5, (await summary()).totals.total.baseSum, paid.body.total]);
    const { accounts, sessions } = server.world;
    const secrets = [
      "password",
      ...accounts.map(({ accountId }) => accountId),
      ...sessions.map(({ tokenDigest }) => tokenDigest),
    ];
    // The search runs over the raw text, so a match counts however deep in the JSON it lies.
    expect(secrets.filter((secret) => text.includes(secret))).toEqual([]);
  });
});

test("a month is planned as at the demo's start, on whichever day somebody first reads it", async () => {
  const targets = [`${MONTH}-16`, `${MONTH}-28`].map((date) => {
    const { server, city } = openCity();
    // The clock has to move before `plansOf` is called, because the first read makes the plans and
    // keeps them.
    server.switches.setClock(`${date}T20:00:00+03:00`);
    return plansOf(city, MONTH);
  });
  expect(targets[1]).toEqual(targets[0]);
});
