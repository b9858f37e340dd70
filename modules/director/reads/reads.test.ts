/*
 * Runs the director board's reads against a server behind the page's own host, and checks which
 * replies are admitted, which are dropped and what the status then says. Tests that need the page
 * get fresh reads, a recorder of board paints and the server's switches from openReads. With the
 * switches a test holds a request, refuses a path or moves the clock, so that a check or a write
 * lands between two chosen steps. Awaiting a hold's hit before making the change fixes that order;
 * without it the race under test might not happen.
 */
import { expect, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { citiesInUse } from "../../../server/ground/rights";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import type { DirectorView } from "./data";
import { fetchDirJson } from "./fetch";
import { createDirectorReads } from "./index";
import { payrollSummaryProjection } from "./replies";

const MONTH = "2026-07";
/**
 * The month is part of the pattern, so holds and request counts leave out the summaries of earlier
 * months, which are read for comparison.
 */
const SUMMARY = { path: /dir-summary\?month=2026-07/ };
const MONEY = { path: "/api/dir-money" };
const HISTORY = { path: "/api/dir-settlement/history" };
/**
 * A full refresh rather than a probe, and one that is never told to give way.
 */
const TICK = { probe: false, canContinue: () => true };
const NO_RIGHT = { ok: false, error: "Недостаточно прав" };

/** The reads by themselves, with the page's real host and no panels. */
async function openReads(view: DirectorView) {
  const { server, host, toasts, setOnline } = await mountScreen("receipts", "owner");
  const { switches } = server;
  // A whole minute lies ahead, so only the test itself moves the observation.
  switches.setClock("2026-07-16T18:43:00+03:00");
  host.state.route = "dir";
  const reads = createDirectorReads(host);
  // Set straight on the choice, so no request leaves until the test asks for one.
  Object.assign(reads.choice, { view, month: MONTH });
  const painted = vi.fn();
  reads.on("board", painted);
  return {
    server,
    switches,
    host,
    toasts,
    setOnline,
    reads,
    painted,
    data: reads.data,
    badge: () => reads.status().text,
    check: () => switches.deliverCheck({ employee: "Вера Зимина", amount: 500 }),
    // The view has to change before the read starts: a read captures the view it was asked for,
    // and a later change would end it.
    switchTo(next: DirectorView) {
      reads.choice.view = next;
      return reads.loadDirViewData();
    },
  };
}

test("a check between the summary and its details is answered by reading both again", async () => {
  const { reads, data, switches, check } = await openReads("summary");
  // Only the first request for the details waits. The repeated one must pass, or the second round
  // would hang as well.
  const held = switches.hold({ ...MONEY, times: 1 });
  const loading = reads.loadDir();
  await held.hit;
  // The summary is already admitted while its details are still on their way, so this is the
  // figure from before the check.
  const first = data.dirSummary?.totals.oborot ?? 0;
  check();
  held.off();
  expect([await loading, data.dirSummary?.totals.oborot]).toEqual([true, first + 500]);
  // A grid row starts with its name and ends with its total. Both halves must have grown by the
  // same 500, which proves that neither is left from the first round.
  expect(data.dirMoney?.grid.find(([name]) => name === "Общая сумма")?.at(-1)).toBe(first + 500);
});

// An empty grid with ok true has the right shape but no observation to match with the summary, so
// it is asked for three times. A plain 500 is final after one attempt.
test.each([
  ["never meet the summary", 200, { ok: true, grid: [] }, 3, "Финансовые данные требуют повторной загрузки"],
  ["fail", 500, { ok: false, error: "Сломалось" }, 1, "Сломалось"],
])("details that %s leave the summary on screen and say so", async (_name, status, body, attempts, error) => {
  const { reads, data, switches, badge } = await openReads("summary");
  const fault = switches.refuse(MONEY, status, body);
  expect(await reads.loadDir()).toBe(false);
  expect([fault.hits, data.dirMoney, data._directorSupplementErrors.money]).toEqual([attempts, null, error]);
  expect(badge()).toMatch(/^Не обновилось · данные \d\d:\d\d$/);
  // A cover would hide the summary, and only its details are missing.
  expect(reads.status().cover).toBeUndefined();
});

test("unforced reads share a request, and a forced one makes the earlier reply count for nothing", async () => {
  const { reads, data, switches, check } = await openReads("cities");
  // Holding one reply lets the forced request overtake the first, so the older answer arrives
  // last.
  const held = switches.holdReply({ ...SUMMARY, times: 1 });
  const early = [reads.loadDir(), reads.loadDir()];
  await held.hit;
  check();
  const fresh = await reads.loadDir(true);
  held.off();
  // Both early callers joined one read, so both learn that it was superseded, although its reply
  // did arrive in the end.
  expect(await Promise.all(early)).toEqual([false, false]);
  expect([switches.requests(SUMMARY).length, data._dirRefreshError]).toEqual([2, ""]);
  expect(fresh).toBe(true);
});

test("another month never shows the old one's figures, not even when it fails", async () => {
  const { reads, data, switches, toasts } = await openReads("summary");
  await reads.loadDir();
  switches.refuse({ path: "/api/dir-summary" }, 500);
  reads.choice.month = "2026-05";
  const loading = reads.loadDir(true);
  // Checked before the read is awaited: the old month's figures must go as soon as the read
  // starts, not when its reply comes.
  expect([data.dirSummary, data.dirMoney, reads.status().cover?.title]).toEqual([null, null, "Загружаю Май 2026"]);
  await loading;
  expect(reads.status().cover).toMatchObject({ title: "Не удалось загрузить Май 2026", isError: true });
  expect(toasts).toEqual(["Дир-сводная недоступна: Сервер временно недоступен"]);
});

test("an unchanged minute repaints nothing; a changed one repaints once and keeps the comparison", async () => {
  const { reads, switches, painted, check } = await openReads("summary");
  await reads.loadDir();
  // The comparison with June arrives after loadDir has resolved. Its paint has to be over before
  // the counter is cleared, or it would be counted as the refresh's own.
  await vi.waitFor(() => expect(reads.dirPrevSummaryFor()?.month).toBe("2026-06"));
  painted.mockClear();
  switches.setClock("2026-07-16T18:44:00+03:00");
  // The refresh succeeds, but the board's signature is the same as at the last paint, so the quiet
  // repaint is left out.
  expect([await reads.refreshDirLive(TICK), painted.mock.calls.length]).toEqual([true, 0]);
  check();
  expect([await reads.refreshDirLive(TICK), painted.mock.calls.length]).toEqual([true, 1]);
  expect(reads.dirPrevSummaryFor()?.month).toBe("2026-06");
});

test("the live refresh reads the month again only if something may have changed since a person's read left", async () => {
  const { reads, data, switches, check } = await openReads("cities");
  // One millisecond before the read leaves, so whatever that read brings is newer than this moment
  // and the refresh can settle for it: one request in all.
  const opened = performance.now() - 1;
  const held = switches.holdReply({ ...SUMMARY, times: 1 });
  const loading = reads.loadDir();
  await held.hit;
  const refreshing = reads.refreshDirLive({ ...TICK, currentSince: opened });
  held.off();
  await loading;
  expect([await refreshing, switches.requests(SUMMARY).length]).toEqual([true, 1]);

  const before = data.dirSummary?.totals.oborot ?? 0;
  const heldAgain = switches.holdReply({ ...SUMMARY, times: 1 });
  void reads.loadDir(true);
  await heldAgain.hit;
  check();
  // This moment lies after the forced read left, so its reply may lack the check. The refresh has
  // to read once more, and only then do the 500 show.
  const merging = reads.refreshDirLive({ ...TICK, currentSince: performance.now() + 1 });
  heldAgain.off();
  expect([await merging, data.dirSummary?.totals.oborot]).toEqual([true, before + 500]);
});

test("between the minutes only a director's expense reloads the board", async () => {
  const { reads, data, server, check } = await openReads("finance");
  await reads.loadDir();
  const before = data.dirExpenses?.total ?? 0;
  check();
  // A new check does not count for a probe; it waits for the next full refresh.
  expect(await reads.refreshDirLive({ ...TICK, probe: true })).toBe(false);
  const entry = { date: "2026-07-15", amount: 700, comment: "Вода", clientKey: "dir-expense:1" };
  // Posted past the page, so the reads can learn of the expense only from the server.
  await server.api("director").post("/api/dir-expenses", entry);
  expect(await reads.refreshDirLive({ ...TICK, probe: true })).toBe(true);
  // The expense list and the summary are separate replies. Both must have moved by 700, so the
  // probe has to reload the pair.
  expect([data.dirExpenses?.total, data.dirSummary?.totals.dirExpense]).toEqual([before + 700, before + 700]);
});

test("a read abandoned for typing frees the board, and admits nothing", async () => {
  const { reads, data, switches, check } = await openReads("summary");
  await reads.loadDir();
  const [shown, announced] = [data.dirSummary, vi.fn()];
  // Records the status kinds in order, to show that the abandoned read also ends its loading
  // state.
  reads.on("status", () => announced(reads.status().kind));
  check();
  let isTyping = false;
  const held = switches.holdReply(MONEY);
  // The condition is looked at again when the reply is in, so typing that starts halfway still
  // stops the read.
  const tick = reads.refreshDirLive({ probe: false, canContinue: () => !isTyping });
  await held.hit;
  isTyping = true;
  held.off();
  expect([await tick, announced.mock.calls.flat()]).toEqual([false, ["loading", "ok"]]);
  // The very same object, not an equal one: the new summary had been read before the details were
  // held, yet it must not be admitted alone.
  expect(data.dirSummary).toBe(shown);
});

test("a view switch takes over the read that followed a write", async () => {
  const { reads, data, check, switchTo } = await openReads("summary");
  await reads.loadDir();
  const before = data.dirSummary?.totals.oborot ?? 0;
  check();
  // Left running on purpose. The switch below changes the view, which ends this read, so the
  // switch itself has to bring the 500.
  void reads.loadDir(true);
  expect(await switchTo("cities")).toBe(true);
  expect([data.dirSummary?.totals.oborot, reads.status().kind]).toEqual([before + 500, "ok"]);
});

test("«Планы» ends a month read at once, without a word", async () => {
  const { reads, data, toasts, switchTo, badge } = await openReads("summary");
  const loading = reads.loadDir();
  void switchTo("today");
  // Read without awaiting anything: the badge must not stay on loading until the abandoned reply
  // arrives.
  expect(badge()).toBe("Готово");
  expect([await loading, data.dirSummary, toasts]).toEqual([false, null, []]);
});

test("a profile renewed during the first read does not leave the board loading for ever", async () => {
  const { reads, host } = await openReads("cities");
  const loading = reads.loadDir();
  // Same contents under a new identity, as after a renewal. The first read must still finish with
  // a result.
  host.state.profile = structuredClone(host.state.profile);
  expect(await loading).toBe(true);
});

test.each([SUMMARY, { path: "/api/dir-config" }])("a denial of %o leaves no figure", async (denied) => {
  const { reads, data, switches } = await openReads("finance");
  await reads.loadDir();
  // Debts and history come after the main read. They must be on hand first, or finding them gone
  // would prove nothing.
  await vi.waitFor(() => expect(data.dirDebts && data._dirbSettleHist[MONTH]).toBeTruthy());
  switches.refuse(denied, 403, NO_RIGHT);
  expect(await reads.refreshDirLive(TICK)).toBe(false);
  const gone = { dirSummary: null, dirExpenses: null, dirConfig: null, dirDebts: null };
  expect(data).toMatchObject({ ...gone, dirError: NO_RIGHT.error, dirLoading: false });
  // Compared apart from the rest, since toMatchObject would accept an empty record against a
  // filled one.
  expect(data._dirbSettleHist).toEqual({});
});

test("the pay-in history survives old summaries, arriving checks, quiet reads and one failure", async () => {
  const { reads, data, switches, check, switchTo } = await openReads("summary");
  const history = () => data._dirbSettleHist[MONTH]?.ok;
  await reads.loadDir();
  switches.setClock("2026-07-16T18:50:00+03:00");
  const held = switches.hold({ ...HISTORY, times: 1 });
  await switchTo("finance");
  await held.hit;
  // The check makes the history newer than the summary on screen, and the history must be taken
  // all the same.
  check();
  held.off();
  await vi.waitFor(() => expect(history()).toBe(true));

  check();
  const outage = switches.refuse(HISTORY, 500);
  await reads.refreshDirLive(TICK);
  await vi.waitFor(() => expect(history()).toBe(false));
  outage.off();
  await switchTo("cities");
  const entering = switchTo("finance");
  // Entering the view drops the failed entry before the new read answers, so an old failure does
  // not pass for the current state.
  expect(history()).toBeUndefined();
  await entering;
  await vi.waitFor(() => expect(history()).toBe(true));
  await reads.refreshDirLive(TICK);
  // Not awaited with waitFor: a quiet refresh must leave the good history in place rather than
  // clear it and read it again.
  expect(history()).toBe(true);
});

test("the debts' read after a write replaces the one that is running", async () => {
  const { reads, data, switches } = await openReads("finance");
  const held = switches.holdReply({ path: "/api/dir/debts", times: 1 });
  const early = reads.loadDirDebts();
  await held.hit;
  // Unlike the month's reads, a second call does not join the running one, whose reply may date
  // from before the write.
  expect(await reads.loadDirDebts()).toBe(true);
  const fresh = data.dirDebts;
  held.off();
  expect([await early, data.dirDebts === fresh, data.dirDebtsLoading]).toEqual([false, true, false]);
});

test("without a network a view switch shows the copy with its own time, and confirms nothing", async () => {
  const { reads, data, setOnline, switchTo, badge } = await openReads("summary");
  await reads.loadDir();
  await switchTo("cities");
  const readAt = Date.now();
  // Saving goes on after a read has resolved. Cutting the network earlier could leave no copy to
  // show.
  for (const path of ["dir-summary", "dir-money"])
    await globalThis.TarkelOfflineReads?.whenReadSaved(`/api/${path}?month=${MONTH}`);
  setOnline(false);
  // One hour on is still within the day that a saved copy may live, so the copy is shown, but
  // under the time of its reading.
  vi.setSystemTime(readAt + 3_600_000);
  await switchTo("summary");
  expect(badge()).toMatch(/^Сохранено на устройстве · данные/);
  expect(data._dirLastUpdatedAt).toBeLessThan(readAt + 60_000);
  expect([await reads.loadDir(true), reads.areAmountsCurrent()]).toEqual([false, false]);
});

test("«Переводы» confirms each city by itself, until its mark is written or a minute passes", async () => {
  const { reads, data, host, switches, check } = await openReads("transfers");
  const confirmed = () => data.dirSummary?.byCity.filter(({ city }) => reads.isTransfersConfirmed(city)).length;
  // One city's marks, once, so the other four are read without hindrance.
  const home = { path: new RegExp(`shipment-marks\\?city=${host.city.code()}`), times: 1 };
  const held = switches.hold(home);
  const loading = reads.loadDir();
  await held.hit;
  check();
  held.off();
  expect([Boolean(await loading), confirmed(), reads.areAmountsCurrent()]).toEqual([true, 5, true]);

  // Without this the marks already held could answer, and the refusal would never be met.
  globals.invalidateShipmentReads(host.city.code());
  switches.refuse(home, 500);
  // Five cities less the refused one leaves four, and the amounts stay current because the summary
  // itself was read.
  expect([await reads.loadDir(true), confirmed(), reads.areAmountsCurrent()]).toEqual([false, 4, true]);
  vi.setSystemTime(Date.now() + 60_000);
  expect(confirmed()).toBe(0);
});

test("«Аналитика» fills in five months in order, and a failed one or a failed report fails nothing else", async () => {
  const { reads, data, switches } = await openReads("analytics");
  const arrived: string[] = [];
  reads.on("history", (month) => arrived.push(month));
  switches.refuse({ path: /dir-summary\?month=2026-04|ad-roi/ }, 500);
  // A well-formed reply for the wrong month, given once, so the later call gets the real one.
  switches.refuse({ path: /audits-overview/, times: 1 }, 200, { ok: true, month: "2026-01", cities: [] });
  await reads.loadDir();
  await vi.waitFor(() => expect(arrived).toEqual(["2026-06", "2026-05", "2026-04", "2026-03", "2026-02"]), 10_000);
  // The failed month is kept as null, which differs from a month not yet read, and the board's
  // status stays ok.
  expect([data.dirPrevSummary.get("2026-04"), reads.status().kind]).toEqual([null, "ok"]);
  expect(data._dirAuditsRead).toMatchObject({ status: "error", error: "Сервер не подтвердил месяц ревизий" });
  expect([await reads.loadDirectorAudits(), data.dirAudits?.cities.length]).toEqual([true, 5]);
});

test("an open drawer follows the month, and holds only the rouble cities", async () => {
  const { reads, data, check } = await openReads("summary");
  const today = "2026-07-16";
  // Stands in for the open panel: once a refresh has dropped the day's entry, it asks for the day
  // again.
  reads.on("drawer", (date) => date === today && !data._dirbDayFin[date] && reads.dirbFetchDayFin(date));
  const takings = () => {
    const entry = data._dirbDayFin[today];
    return entry?.status === "ok" && entry.cities.reduce((sum, { fin }) => sum + (fin?.sum ?? 0), 0);
  };
  await reads.loadDir();
  await reads.dirbFetchDayFin(today);
  check();
  await reads.refreshDirLive(TICK);
  // Days count from zero, so index 15 is the 16th. The drawer's cities must add up to the
  // summary's figure for that day, new check included.
  await vi.waitFor(() => expect(takings()).toBe(data.dirSummary?.days[15]?.oborot));
});

test("a read is repeated once when the server asks for it, and a silent line ends in words", async () => {
  const { host, server, switches } = await openReads("summary");
  // Past the page's own chain, which repeats every 503 by itself.
  const transport = { ...host.transport, request: server.connect("owner") };
  const path = "/api/dir-config";
  const fault = switches.refuse({ path }, 503, { ok: false, code: "FINANCIAL_READ_RETRY", retryable: true });
  await expect(fetchDirJson(transport, path, { retryFinancialRead: true })).rejects.toThrow("Ошибка (503)");
  // The first request and a single repeat; the second 503 is passed on as the error.
  expect(fault.hits).toBe(2);
  fault.off();
  switches.hold({ path });
  await expect(fetchDirJson(transport, path, { timeoutMs: 20 })).rejects.toThrow(`Таймаут загрузки (${path})`);
});

test("«Зарплаты» is one request, and its failure stays on that view", async () => {
  const { reads, data, switches, switchTo, badge } = await openReads("payroll");
  await reads.loadDir();
  // The payroll reply carries the month's summary inside it, so no separate summary request is
  // made.
  expect(switches.requests({ path: /dir-/ }).map(({ path }) => path)).toEqual(["/api/dir-payroll"]);
  expect(data.dirSummary?.byCity[0]?.leaderSalaryBaseMinor).toBeGreaterThan(0);
  await switchTo("summary");
  const outage = switches.refuse({ path: "/api/dir-payroll" }, 500);
  const entering = switchTo("payroll");
  expect(badge()).toBe("Загружаю зарплаты…");
  await entering;
  // The summary is still in memory, but without fresh salaries this view must be covered.
  expect([badge(), reads.status().cover?.title]).toEqual(["Не обновилось", "Зарплаты не обновлены"]);
  await switchTo("cities");
  expect(badge()).toMatch(/^Обновлено/);
  outage.off();
  expect([await switchTo("payroll"), reads.status().cover]).toEqual([true, undefined]);
});

test("a payroll reply counts only with exactly the summary's cities", async () => {
  const { readBoundary, ...summaryProjection } = (
    await startInProcess().api("owner").get(`/api/dir-summary?month=${MONTH}`)
  ).body;
  const codes = citiesInUse(startInProcess().world).map(({ code }) => code);
  // Returns a function, because toThrow has to make the call itself.
  const merge = (cities: string[]) => () => {
    const byCity = cities.map((city) => ({ city, leaderSalaryMinor: 100 }));
    const regionalPayroll = { month: MONTH, groups: [] };
    return payrollSummaryProjection(
      { ok: true, month: MONTH, readBoundary, summaryProjection, byCity, regionalPayroll },
      MONTH,
    );
  };
  expect(merge(codes)().byCity[0]).toMatchObject({ currencyCode: "RUB", leaderSalaryMinor: 100 });
  // One city missing, one too many, each listed twice, and codes in capitals. The doubled list
  // names the right cities, so only comparing lengths catches it.
  const wrong = [codes.slice(1), [...codes, "more"], [...codes, ...codes], codes.map((code) => code.toUpperCase())];
  for (const cities of wrong) expect(merge(cities)).toThrow("Финансовые данные требуют повторной загрузки");
});
