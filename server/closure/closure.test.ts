/*
 * Drives the closing and reopening of months through the requests of an in-process server and
 * reads the outcome back from the closure status, the director's board, payroll and documents.
 * Most tests start with May closed and June over but for one open day, so June can be closed after
 * closeOpenDay and not before. Within a test the steps build on each other: a closure, a changed
 * setting or a moved clock holds for all that follows, so their order matters.
 */
import { expect, test } from "vitest";
import type { DirectorSummary, MonthClosureStatus } from "../../contracts/director";
import type { DocumentRecord } from "../../contracts/documents";
import type { OfflineCapabilityLease } from "../../contracts/offline-operations";
import { monthLabelRu } from "../../lib/domain/calendar";
import { holdingsIn } from "../cities/regionals";
import { planOf } from "../day-plan/plans";
import { cityDays } from "../director/city-month";
import { ownersOf } from "../director/records";
import { listedExpenses } from "../expenses/records";
import { type InProcessServer, startInProcess, TEST_DATE } from "../in-process";
import { openCity } from "../summary/summary.fixture";

const [MAY, JUNE] = ["2026-05", "2026-06"];
const OPEN_DAY = "2026-06-24";
const PATH = "/api/dir/month-closure";

/**
 * Gives back bodies without the HTTP status, since a refusal is told apart here by its error text
 * or code.
 */
const monthsOf = (owner: ReturnType<InProcessServer["api"]>) => ({
  status: async (month: string) => (await owner.get<MonthClosureStatus>(`${PATH}?month=${month}&preview=1`)).body,
  close: async (month: string) => (await owner.post(PATH, { month })).body,
  reopen: async (month: string) => (await owner.post(`${PATH}/reopen`, { month })).body,
});

/**
 * Closures go through the owner's own requests, while days and expenses go through the post of the
 * opened city.
 */
function openClosure() {
  const opened = openCity("zarechye");
  const { owner, post } = opened;
  return {
    ...opened,
    ...monthsOf(owner),
    closeOpenDay: () => post("/api/work-day/commit", { date: OPEN_DAY, status: "closed" }),
    spend: (date: string) => post("/api/expenses", { kind: "expense", date, amount: 700, category: "Прочее" }),
  };
}

test("months close in ascending order once they are over and their days closed, and open again from the last", async () => {
  const { status, close, reopen, closeOpenDay } = openClosure();
  expect(await status(JUNE)).toMatchObject({ preconditions: { open_days: [{ city: "zarechye", date: OPEN_DAY }] } });
  // Awaited one after another, and as each is refused the state stays the same for the next. July
  // is still running, June has an open day, May is closed already, December lies before a closed
  // month, and June has no closure to take back.
  const refusals = [
    await close("2026-07"),
    await close(JUNE),
    await close(MAY),
    await close("2025-12"),
    await reopen(JUNE),
  ];
  expect(refusals.map(({ error }) => error)).toEqual([
    "Месяц ещё идёт — закрытие недоступно",
    "Сначала закрой дни (1)",
    "Месяц уже закрыт",
    "Закрывай месяцы по возрастанию — сначала откати более поздние закрытия.",
    "Месяц не закрыт",
  ]);
  await closeOpenDay();
  // May is the last closed month here, so it may be reopened. That in turn blocks June, although
  // its days are all closed by now.
  expect((await reopen(MAY)).ok).toBe(true);
  expect((await close(JUNE)).error).toBe("Сначала закрой Май 2026");
  expect(await status(JUNE)).toMatchObject({ earlierOpen: MAY });
  // May has to come first: the elements are evaluated from left to right, and June is refused
  // while May is open.
  expect([(await close(MAY)).ok, (await close(JUNE)).ok]).toEqual([true, true]);
  expect((await reopen(MAY)).error).toBe("Откат доступен только у последнего закрытого месяца");
});

test("a month in which nobody worked and nothing was spent need not be closed before the next", async () => {
  const server = startInProcess();
  for (const city of server.world.cities) planOf(city, TEST_DATE).rows.length = 0;
  server.switches.setClock("2026-10-05T12:00:00Z");
  const owner = server.api("owner");
  const { status, close } = monthsOf(owner);
  const [AUGUST, SEPTEMBER] = ["2026-08", "2026-09"];
  // August is left out on purpose. Closing June and July is enough for September to pass, which
  // shows that the empty month between them is skipped.
  for (const month of [JUNE, "2026-07"]) {
    // The refusal names the earliest month that is in the way: June in the first round, July once
    // June is closed.
    expect((await close(SEPTEMBER)).error).toBe(`Сначала закрой ${monthLabelRu(month)}`);
    const { open_days } = (await status(month)).preconditions;
    // The open days may belong to several cities, so the city is sent along with the date.
    for (const { city, date } of open_days) await owner.post("/api/work-day/commit", { city, date, status: "closed" });
    expect(await close(month)).toMatchObject({ ok: true });
  }
  expect(await close(SEPTEMBER)).toMatchObject({ ok: true });
  // The skipped month is not closed by this. It stays open with a later closure after it.
  expect(await status(AUGUST)).toMatchObject({ closed: false, laterClosed: [SEPTEMBER] });
});

test("the preview is the board's month; the closure keeps it, locks the money and files an escaped report", async () => {
  const { server, city, owner, post, status, close, reopen, closeOpenDay, spend } = openClosure();
  // Changed in place before the closure, because the report takes the partner's label at the
  // moment it is written.
  Object.assign(ownersOf(server.world).partners[1] ?? {}, { label: "<script>x</script>" });
  await closeOpenDay();
  const { kpis, settlement } = (await owner.get<DirectorSummary>(`/api/dir-summary?month=${JUNE}`)).body;
  const { preview } = await status(JUNE);
  expect(preview).toMatchObject({ oborot: kpis.oborot, net: kpis.chistaya, expenses: { total: kpis.expense } });
  // Net is turnover less expenses less accrued salaries, so the preview's salary must close the
  // gap between the board's figures.
  expect(kpis.oborot - kpis.expense - (preview?.salary.accrued ?? 0)).toBe(kpis.chistaya);
  // What is left of this month plus what was carried in is the partner's balance on the board. The
  // comparison also relies on both listing the partners in the same order.
  expect(preview?.partners.map(({ key, rest }) => rest + (preview.carryover_in.byPartner[key] ?? 0))).toEqual(
    Object.values(settlement).map(({ balance }) => balance),
  );

  expect(await close(JUNE)).toMatchObject({ report: { ok: true, format: "html" } });
  const pending = listedExpenses(city).find(({ date, approval }) => date === OPEN_DAY && approval === "pending");
  const writes = [
    await spend(OPEN_DAY),
    await post(`/api/expenses/${pending?.id}/approval`, { approval: "rejected" }),
    await post("/api/work-day/reopen", { date: OPEN_DAY, reason: "проверка" }),
    await post("/api/shipment-marks", { date: OPEN_DAY, sent: true }),
  ];
  // The expense, its approval and the reopening of the day would move the money of a closed month
  // and are refused. The shipment mark passes, as sending the takings may happen after the
  // closure.
  expect(writes.map(({ status }) => status)).toEqual([409, 409, 409, 200]);
  // Read before the reopening, which deletes the closure and with it the id of the report that is
  // needed below.
  const { info } = await status(JUNE);
  expect(info).toMatchObject({ closedBy: "Виктор Лерант", snapshot: { oborot: kpis.oborot, net: kpis.chistaya } });

  await reopen(JUNE);
  expect((await spend(OPEN_DAY)).status).toBe(200);
  const report = (login: string) => server.connect(login)(`/api/documents/${info?.pdfDocumentId}/view`);
  expect(await (await report("observer")).text()).toContain("<td>&lt;script&gt;x&lt;/script&gt;</td>");
  expect((await report("manager")).status).toBe(403);

  // The month is open again, and its report stays among the documents of those who may read it.
  const filed = async (login: string) => {
    const { documents } = (await server.api(login).get<{ documents: DocumentRecord[] }>("/api/documents")).body;
    return documents.filter(({ id }) => id === info?.pdfDocumentId).map(({ title }) => title);
  };
  expect([await filed("director"), await filed("manager")]).toEqual([["Закрытие месяца · Июнь 2026"], []]);
  expect((await server.api("manager").post("/api/documents/zip", { ids: [info?.pdfDocumentId] })).status).toBe(403);
});

test("new shares, rates and holders leave alone what was agreed for a month, also once it is open again for a late expense", async () => {
  const { city, owner, post, close, reopen, closeOpenDay } = openClosure();
  const board = async () => (await owner.get<DirectorSummary>(`/api/dir-summary?month=${JUNE}`)).body;
  // A day without exits, so the refund on it changes the month's expenses with no shift behind it.
  const idle = cityDays(city, JUNE).find(({ exits }) => !exits);
  const refund = { kind: "expense", date: idle?.date, amount: -7000, category: "Прочее" };
  expect((await post("/api/expenses", refund)).status).toBe(200);
  await closeOpenDay();
  await close(JUNE);
  const openDays = () => cityDays(city, JUNE).filter(({ date }) => date === OPEN_DAY);
  // Payroll totals and the salaries of the holders, without those who got nothing, so that a new
  // holder with a zero does not count as a difference.
  const people = async () => [
    (await owner.get(`/api/payroll?city=${city.code}&from=${OPEN_DAY}&to=${OPEN_DAY}`)).body.totals,
    holdingsIn(city, JUNE, openDays())
      .map(({ holder, salary }) => [holder.username, salary])
      .filter(([, salary]) => salary),
  ];
  // Taken after the closure and before the changes: all later comparisons are made against these
  // figures.
  const [{ totals, settlement }, paid] = [await board(), await people()];
  const changes = { admin_pct: 0.5, regional_tg: "manager2" };
  expect((await owner.send("PATCH", `/api/cities/${city.id}`, changes)).status).toBe(200);
  const tiers = Object.fromEntries(["П", "Н", "Ш", "СШ", "ПРО"].map((level) => [level, [11, 12, 13]]));
  expect((await owner.post("/api/rates", { tiers })).status).toBe(200);
  const [first, second, ...others] = ownersOf(city.world).partners;
  // The first two partners swap their shares, so the sum stays what it was while the split would
  // differ if it were worked out anew.
  const partners = [{ ...first, pct: second?.pct }, { ...second, pct: first?.pct }, ...others];
  expect((await owner.send("PUT", "/api/dir-config", { partners })).status).toBe(200);
  expect(await board()).toMatchObject({ totals, settlement });
  // The reopened month no longer has a closure to read from, yet it must keep the agreed shares
  // and rates.
  await reopen(JUNE);
  expect(await board()).toMatchObject({ totals, settlement });

  // Also a day that is opened again for it.
  expect((await post("/api/work-day/reopen", { date: OPEN_DAY, reason: "поздний расход" })).status).toBe(200);
  await closeOpenDay();
  expect([await board(), await people()]).toMatchObject([{ totals, settlement }, paid]);
  // A second closure must take up the shares of the first one, not the ones set in between.
  await close(JUNE);
  expect(await board()).toMatchObject({ totals, settlement });
});

test("a proposal from a device passes the same checks, and stands on the closures that it saw", async () => {
  const { owner, status, closeOpenDay } = openClosure();
  type Context = { current: object; entityKey: string; offlineOperations: OfflineCapabilityLease };
  // Fetched once, before anything is closed. The same baseline goes with each proposal below, so
  // it grows stale as soon as June is closed.
  const context = await owner.get<Context>("/api/finance/offline-context?kind=director&city=personal");
  const { current: expectedCurrent, entityKey, offlineOperations: lease } = context.body;
  const envelope = {
    offlineProtocol: 3,
    expectedActor: lease.actor,
    expectedCity: lease.city,
    expectedCurrent,
    entityKey,
  };
  const propose = async (path: string, offlineOperation: string, more = {}) => {
    const body = { ...envelope, offlineOperation, clientKey: `op:${offlineOperation}`, month: JUNE, ...more };
    return (await owner.post(path, body)).body;
  };
  // The refused proposal does not use up its client key: the same one is accepted after the day is
  // closed.
  expect((await propose(PATH, "director.close")).error).toBe("Сначала закрой дни (1)");
  await closeOpenDay();
  expect(await propose(PATH, "director.close")).toMatchObject({ ok: true, offlineReceipt: {} });
  // The baseline knows nothing of June's closure, hence the conflict. Naming the closing operation
  // as the previous one accounts for that difference, and the same request then passes.
  expect((await propose(`${PATH}/reopen`, "director.reopen")).code).toBe("FINANCE_CONFLICT");
  await propose(`${PATH}/reopen`, "director.reopen", { previousClientKey: "op:director.close" });
  expect((await status(JUNE)).closed).toBe(false);
});
