/*
 * Checks the journal of approved expenses: paging, filters, their memory for each account, the
 * default period and reading without a network. The tests work through the page's own fields and
 * compare what is shown with the requests the server received. Several mount the screen again on
 * the same server, which stands for a reload or for another account on the same device.
 */
import { expect, test, vi } from "vitest";
import { mountScreen } from "../../../tests/support/mount-screen";
import { enter, find, findAll, textOf } from "../approvals.fixture";

const JOURNAL_READ = { method: "GET", path: "/api/expenses/approved-all" };

const rowCount = () => findAll("[data-approved-expense-id]").length;
/**
 * Reads the field as it stands now, since a repaint may have replaced the element.
 */
const valueIn = (name: string) => find<HTMLInputElement>(`[data-approved-expenses-${name}]`).value;

test("added pages stay through a quiet reload, and each currency has its own total", async () => {
  const { reload } = await mountScreen("approvals-approved", "observer");
  // The default period runs from the first of the month to the present day, and a first page holds
  // 50 rows.
  expect([valueIn("from"), valueIn("to"), rowCount()]).toEqual(["2026-07-01", "2026-07-16", 50]);
  expect(textOf("#approvedSummary")).toMatch(/Загружена часть истории 50 .*,00 ₽ · .*,00 ₸/);

  find("[data-approved-expenses-more]").click();
  await expect.poll(rowCount).toBeGreaterThan(50);
  // Taken after the second page has arrived; a reload that fell back to the first page would show
  // 50 rows again.
  const [count, summary] = [rowCount(), textOf("#approvedSummary")];
  await reload();
  expect([rowCount(), textOf("#approvedSummary")]).toEqual([count, summary]);
});

test("typing reads once, and the filter is remembered for its account alone", async () => {
  const { server } = await mountScreen("approvals-approved", "owner");
  // The end now lies before the default start of 2026-07-01, so the start has to move with it; the
  // query below shows both on 2026-06-10.
  enter("[data-approved-expenses-to]", "2026-06-10");
  await expect.poll(() => textOf("#approvedSummary")).toContain("Загружено по фильтрам");
  // Reads made so far are counted, so that only those caused by typing are compared.
  const readsBefore = server.switches.requests(JOURNAL_READ).length;
  // Three events in a row must lead to one read, made with the last text.
  for (const text of ["н", "не", "нет такого "]) enter("[data-approved-expenses-search]", text, "input");
  await expect.poll(() => textOf("#approvedList")).toContain("Одобренных расходов по фильтрам нет");
  const queries = server.switches
    .requests(JOURNAL_READ)
    .slice(readsBefore)
    .map(({ query }) => decodeURIComponent(query));
  // The space typed at the end is left out of the query, yet it stays in the field, as the next
  // mount shows.
  expect(queries).toEqual(["?limit=50&from=2026-06-10&to=2026-06-10&q=нет+такого"]);

  await mountScreen("approvals-approved", "owner", { server });
  expect([valueIn("from"), valueIn("search")]).toEqual(["2026-06-10", "нет такого "]);
  // The same server under another login: the filter of the first account must not appear here.
  await mountScreen("approvals-approved", "observer", { server });
  expect([valueIn("from"), valueIn("search")]).toEqual(["2026-07-01", ""]);
});

// With only a search chosen, both ends of the period follow the day, so August begins at
// 2026-08-01. A chosen start stays at 2026-06-10, and only the end moves on.
test.each([
  ["search", "т", "2026-08-01"],
  ["from", "2026-06-10", "2026-06-10"],
])(
  "what nobody has chosen of the period goes on with the day, in an open page and after a reload: %s",
  async (...[name, chosen, from]) => {
    const { open, server } = await mountScreen("approvals-approved", "owner");
    const type = name === "search" ? "input" : "change";
    enter(`[data-approved-expenses-${name}]`, chosen, type);
    // The day changes under an open page, which must notice it when the screen is opened again.
    vi.setSystemTime(Date.parse("2026-08-01T12:00:00+03:00"));
    await open("approvals-approved");
    // The first pair comes from the page that stayed open, the second from a new mount; both must
    // agree.
    const periods = [[valueIn("from"), valueIn("to")]];
    await mountScreen("approvals-approved", "owner", { server });
    periods.push([valueIn("from"), valueIn("to")]);
    expect(periods).toEqual(Array(2).fill([from, "2026-08-01"]));
  },
);

// Each address is the full one the screen asks for, query included, because the saved copy is
// looked up by it.
test.each([
  ["approvals", "/api/expenses/pending-all", "#approvalsNotice", "#approvalsBetaBoard"],
  [
    "approvals-approved",
    `${JOURNAL_READ.path}?limit=50&from=2026-07-01&to=2026-07-16`,
    "#approvedNotice",
    "#approvedList",
  ],
])("without a network #%s shows what the device saved", async (fragment, address, notice, list) => {
  const { open, setOnline } = await mountScreen(fragment, "owner");
  const online = textOf(list);
  // Saving may finish after the list is painted, so the network is cut only once the copy is
  // there.
  await expect.poll(() => globalThis.TarkelOfflineReads?.getSaved(address)).toBeTruthy();
  setOnline(false);
  await open(fragment);
  expect(textOf(notice)).toContain("Сохранённые данные");
  expect(textOf(list)).toBe(online);
});
