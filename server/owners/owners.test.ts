/*
 * Tests the owners' books from outside, by sending requests to a server in the same process and
 * checking statuses, replies and the figures read back. Each test opens its own server through
 * openBooks and writes as the owner. The tests fall into three concerns: what may not be entered,
 * what closed months and departed partners still allow, and what happens when a decision rests on
 * outdated figures. In the last group a request is often sent twice, to tell a harmless repeat
 * from a conflicting write.
 */
import { expect, test } from "vitest";
import type { DirectorDebtsLedger, DirectorExpenseItem, DirectorSummary } from "../../contracts/director";
import { sumOf } from "../../lib/domain/money";
import { payInsOf } from "../director/records";
import { auditLog } from "../ground/audit";
import { startInProcess } from "../in-process";

/**
 * These bodies are valid as they stand, so a test that overrides one field knows what caused the
 * refusal. They carry no `before` or expected figures, which leaves the checks for outdated data
 * out of play until a test adds them.
 */
const EXPENSE = { date: "2026-07-10", amount: 1000, comment: "" };
const PAY_IN = { partner: "owner", month: "2026-07", paid: 1000, mode: "add" };
const DEBT = { ledger: "kardo", date: "2026-07-10", amount: 1000 };
/**
 * A share is a fraction of one, so 0.5 is half and the 60 tried below is out of range.
 */
const PARTNER = { key: "owner", label: "Лерант", pct: 0.5 };

function openBooks() {
  const server = startInProcess();
  const line = server.connect("owner");
  // Takes the method and path as one string, "POST /api/dir-expenses", split at the space. The
  // status is merged with the reply's own fields, so a test can read both from one object.
  async function send(address: string, body: object) {
    const [method, path = ""] = address.split(" ");
    const headers = { "Content-Type": "application/json" };
    const response = await line(path, { method, headers, body: JSON.stringify(body) });
    const reply: { item?: DirectorExpenseItem; auditId?: number; dedup?: true } = await response.json();
    return { status: response.status, ...reply };
  }
  return { server, line, send };
}

test("what cannot be entered is refused as content, never as a missing right, and changes nothing", async () => {
  const { server, send } = openBooks();
  // Most rows are 422, for content that is wrong in itself. The two 409 rows are well formed but
  // clash with the state of the books: May 2026 is closed, and no partner has that key. January
  // 2020 is 422 because it lies before the books began. The voiding of pay-in 1 needs that record
  // in the seeded books, as an unknown id would give 404 before the reason was read.
  const refused: [string, object, number][] = [
    ["POST /api/dir-expenses", { ...EXPENSE, amount: 1.5 }, 422],
    ["POST /api/dir-expenses", { ...EXPENSE, amount: 0 }, 422],
    ["POST /api/dir-expenses", { ...EXPENSE, date: "2026-02-30" }, 422],
    ["POST /api/dir-expenses", { ...EXPENSE, date: "2020-01-10" }, 422],
    ["POST /api/dir-expenses", { ...EXPENSE, date: "2026-05-10" }, 409],
    ["POST /api/dir-settlement", { ...PAY_IN, paid: 1.5 }, 422],
    ["POST /api/dir-settlement", { ...PAY_IN, paid: -5 }, 422],
    ["POST /api/dir-settlement", { ...PAY_IN, mode: "set" }, 422],
    ["POST /api/dir-settlement", { ...PAY_IN, partner: "nobody" }, 409],
    ["POST /api/dir-settlement/void", { id: 1, reason: "ой" }, 422],
    ["PUT /api/dir-config", { partners: [] }, 422],
    ["PUT /api/dir-config", { partners: [PARTNER, PARTNER] }, 422],
    ["PUT /api/dir-config", { partners: [{ ...PARTNER, pct: 60 }] }, 422],
    ["POST /api/dir/debts", { ...DEBT, ledger: "other" }, 422],
    ["PUT /api/dir/debts/start", { kantora: 5 }, 422],
  ];
  // The address and body are compared along with the status only so that a failure shows which row
  // it was.
  for (const [address, body, status] of refused)
    expect([address, body, (await send(address, body)).status]).toEqual([address, body, status]);
  // An empty audit log shows that no refused write got as far as the trail.
  expect(auditLog(server.world)).toEqual([]);
});

test("a closed month gives up no expense and takes none, but still takes pay-ins and receipts", async () => {
  const { server, line, send } = openBooks();
  const owner = server.api("owner");
  // The seeded books must hold an expense in May 2026, or the id would be undefined and the
  // requests would end in 404.
  const [closed] = (await owner.get<{ items: DirectorExpenseItem[] }>("/api/dir-expenses?month=2026-05")).body.items;
  const { item: open } = await send("POST /api/dir-expenses", EXPENSE);
  const correction = { ...EXPENSE, reason: "Не тот месяц" };
  const receipt = { id: closed?.id, name: "чек.pdf", dataBase64: btoa("%PDF-1.4\n%%EOF") };
  const replies = [
    await send(`PUT /api/dir-expenses/${closed?.id}`, correction),
    await send(`PUT /api/dir-expenses/${open?.id}`, { ...correction, date: "2026-05-10" }),
    await send(`DELETE /api/dir-expenses/${closed?.id}`, correction),
    await send("POST /api/dir-settlement", { ...PAY_IN, month: "2026-05" }),
    await send("POST /api/dir-expense-receipt", receipt),
  ];
  // The first three are an expense corrected within the closed month, one moved into it and one
  // voided in it. The pay-in and the receipt pass because their routes never ask whether the
  // month's money is locked.
  expect(replies.map(({ status }) => status)).toEqual([409, 409, 409, 200, 200]);

  // The same address is asked for twice with only the Accept header changed: a browser's gets the
  // file, a script's the list.
  const typeFor = async (Accept: string) =>
    (await line(`/api/dir-expense-receipt?id=${closed?.id}`, { headers: { Accept } })).headers.get("Content-Type");
  expect([await typeFor("text/html,*/*"), await typeFor("*/*")]).toEqual(["application/pdf", "application/json"]);
});

test("a voided pay-in leaves the balance once, and can no longer be corrected", async () => {
  const { server, send } = openBooks();
  const settlement = async () =>
    (await server.api("owner").get<DirectorSummary>("/api/dir-summary?month=2026-07")).body.settlement;
  const before = await settlement();
  const { auditId: id } = await send("POST /api/dir-settlement", PAY_IN);
  // A function, so that each call sends a fresh request; a stored promise would give the same
  // reply twice.
  const voiding = () => send("POST /api/dir-settlement/void", { id, reason: "Дважды" });
  expect([(await voiding()).dedup, (await voiding()).dedup]).toEqual([undefined, true]);
  expect((await send("POST /api/dir-settlement/edit", { id, amount: 5 })).status).toBe(409);
  // Compares the whole settlement, so the second voiding can't have taken the 1000 off again.
  expect(await settlement()).toEqual(before);
});

test("whoever leaves the split takes nothing that they were paid out of the books, and may still be paid", async () => {
  const { server, send } = openBooks();
  const read = async () => (await server.api("owner").get<DirectorSummary>("/api/dir-summary?month=2026-07")).body;
  // Adds up everybody's balances, which shows whether money vanished from the books when a partner
  // was dropped.
  const total = ({ settlement }: DirectorSummary) => sumOf(Object.values(settlement), ({ balance }) => balance);
  await send("POST /api/dir-settlement", { ...PAY_IN, partner: "zorvik" });
  const before = await read();
  expect((await send("PUT /api/dir-config", { partners: [{ ...PARTNER, pct: 1 }] })).status).toBe(200);
  const after = await read();
  expect([total(after), after.settlement.zorvik?.paid]).toEqual([total(before), before.settlement.zorvik?.paid]);
  // The dropped partner is still listed with a share of 0, after the one who now holds the whole.
  expect(after.split).toMatchObject({ sumPct: 1, partners: [{ key: "owner" }, { label: "Зорвика", pct: 0 }] });
  expect((await send("POST /api/dir-settlement", { ...PAY_IN, partner: "zorvik" })).status).toBe(200);
});

test("what was decided on outdated figures is refused: a pay-in, a debt's operation and new shares", async () => {
  const { server, send } = openBooks();
  const owner = server.api("owner");
  // Read once, before any write, so these figures become outdated as soon as the first request
  // succeeds.
  const { settlement, split } = (await owner.get<DirectorSummary>("/api/dir-summary?month=2026-07")).body;
  const { ledgers } = (await owner.get<DirectorDebtsLedger>("/api/dir/debts")).body;
  const shares = { partners: [PARTNER], expectedPartners: split.partners };
  const writes: [string, object][] = [
    ["POST /api/dir-settlement", { ...PAY_IN, expectedPaid: settlement.owner?.paid }],
    ["POST /api/dir/debts", { ...DEBT, expectedTotal: ledgers.kardo.total }],
    ["PUT /api/dir-config", shares],
  ];
  for (const [address, body] of writes) {
    // The first pay-in raises the month's paid sum by 1000, so the same expectedPaid no longer
    // matches on the second try; the debt's total moves in the same way.
    const [first, again] = [await send(address, body), await send(address, body)];
    // The same shares once more change nothing, so whoever missed the answer may press again.
    expect([address, first.status, again.status]).toEqual([address, 200, body === shares ? 200 : 409]);
  }
  // Still sends the old expectedPartners but wants other shares, so it can't pass as a repeat.
  const others = { ...shares, partners: [{ ...PARTNER, pct: 1 }] };
  expect((await send("PUT /api/dir-config", others)).status).toBe(409);
});

test.each([
  ["2026-06", "2026-07"],
  ["2026-07", "2026-06"],
])("a rest that somebody has just paid in %s is not paid in %s by who has not seen that", async (theirs, own) => {
  const { server, send } = openBooks();
  // Gathers what a person would see for one month. The rest leaves out what later months have
  // paid, the same sum that the server works out in leftOf.
  const look = async (month: string) => {
    const { body } = await server.api("owner").get<DirectorSummary>(`/api/dir-summary?month=${month}`);
    const { paid = 0, paidEver = 0, balance = 0, paidLater = 0 } = body.settlement.owner ?? {};
    return { month, rest: balance - paidLater, expectedPaid: paid, expectedPaidEver: paidEver };
  };
  // The month and both expected sums travel with the look they came from, so an old look can be
  // paid on later. The amount is the whole rest unless another is given.
  const pay = async ({ rest, ...seen }: Awaited<ReturnType<typeof look>>, paid = rest) =>
    (await send("POST /api/dir-settlement", { ...PAY_IN, ...seen, paid })).status;

  // So that every month has a rest.
  payInsOf(server.world).length = 0;
  // Both looks are taken before either payment, so the second is already outdated when it is used.
  // It still passes, because 1000 is no more than what is left.
  const [first, second] = [await look(theirs), await look(own)];
  // There is enough for both.
  expect([await pay(first, 1000), await pay(second, 1000)]).toEqual([200, 200]);
  const [whole, again] = [await look(theirs), await look(own)];
  // Paying the first rest in full leaves too little for the second, whose look is older: 409. The
  // same sum passes after a fresh look, so the check is on what was seen and sets no upper limit.
  expect([await pay(whole), await pay(again), await pay(await look(own), again.rest)]).toEqual([200, 409, 200]);
});

test("a correction, a void and a debt's start are refused once a colleague has changed what was on screen", async () => {
  const { send } = openBooks();
  const { auditId: id } = await send("POST /api/dir-settlement", PAY_IN);
  const { item } = await send("POST /api/dir-expenses", EXPENSE);
  const expense = `/api/dir-expenses/${item?.id}`;
  const reason = "Ошибка в сумме";
  const correctPayIn = (amount: number) =>
    send("POST /api/dir-settlement/edit", { id, amount, before: { amount: 1000, comment: "" } });
  const correctExpense = (amount: number) => send(`PUT ${expense}`, { ...EXPENSE, amount, reason, before: EXPENSE });
  // The `before` values must equal the seeded starts, or even the first write would be refused.
  const setStart = (kardo: number) =>
    send("PUT /api/dir/debts/start", { kantora: 1, kardo, before: { kantora: 1_200_000, kardo: 450_000 } });
  for (const correct of [correctPayIn, correctExpense, setStart]) {
    // The second is the repeat of a write whose answer was lost, the third another person's.
    const replies = [await correct(2000), await correct(2000), await correct(3000)];
    // Each `before` still names the old state. The repeat passes because 2000 already stands as
    // wanted, while 3000 matches neither the old state nor the present one.
    expect(replies.map(({ status }) => status)).toEqual([200, 200, 409]);
  }
  const voidings = async (amount: number) => [
    (await send("POST /api/dir-settlement/void", { id, reason, before: { amount } })).status,
    (await send(`DELETE ${expense}`, { reason, before: { amount } })).status,
  ];
  // The corrections above left both amounts at 2000, so a voiding decided on 1000 is refused and
  // one decided on 2000 goes through.
  expect([await voidings(1000), await voidings(2000)]).toEqual([
    [409, 409],
    [200, 200],
  ]);
});
