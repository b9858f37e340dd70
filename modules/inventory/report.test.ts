/*
 * Tests the report dialog from the region's screen against the test server. `openRegion` takes a
 * finished stock-take from the month's overview, so both tests start from an id, city and month
 * that belong together. The first follows a report until its caller no longer wants it; the second
 * spoils the target, then the server's answer.
 */
import { expect, test } from "vitest";
import type { InventoryRevision } from "../../contracts/inventory";
import type { RegionalAuditsOverview } from "../../contracts/regional";
import { globals } from "../../lib/globals";
import { mountScreen } from "../../tests/support/mount-screen";
import { at, click, textOf } from "./inventory.fixture";

const MONTH = "2026-06";

async function openRegion() {
  const screen = await mountScreen("regional", "regional2");
  const overview = await screen.server
    .api("regional2")
    .get<RegionalAuditsOverview>(`/api/regional/inventory/audits-overview?month=${MONTH}`);
  const row = overview.body.cities.find(({ status }) => status === "done");
  if (!row?.audit_id) throw new Error("fixture: no finished stock-take");
  return { ...screen, target: { auditId: row.audit_id, city: row.city, month: MONTH, title: row.city_title } };
}

/**
 * Undefined when the dialog is not in the page, which is why the second test asks for "not true"
 * instead of false.
 */
const isOpen = () => at<HTMLDialogElement>("#invReportDialog")?.open;

test("a report is shown line by line, and goes once its screen shows something else", async () => {
  const { target, server } = await openRegion();
  const path = `/api/regional/inventory/audit/history?audit_id=${target.auditId}`;
  const { audit } = (await server.api("regional2").get<{ audit: InventoryRevision }>(path)).body;
  // An empty or missing serial becomes an empty array and vanishes in the flattening.
  const serials = audit.lines.flatMap(({ serial }) => serial || []);
  let isWanted = true;
  expect(await globals.openInventoryReport(target, () => isWanted)).toBe(true);
  expect(textOf("#inventoryReportTitle")).toBe(`${target.title} · ${MONTH}`);
  expect(textOf("#invReportBody")).toContain("Расхождение");
  // Without a single serial the loop below would pass and prove nothing.
  expect(serials.length).toBeGreaterThan(0);
  for (const serial of serials) expect(textOf("#invReportBody")).toContain(`S/N ${serial}`);
  isWanted = false;
  // Polled, because the dialog notices the change only at the next tick of its timer.
  await expect.poll(isOpen).toBe(false);
  expect(textOf("#invReportBody")).toBe("");
});

test("only the very report that was asked for is shown, and a failed one can be read again", async () => {
  const { target, server } = await openRegion();
  const open = (change: object) => globals.openInventoryReport({ ...target, ...change }, () => true);
  for (const flaw of [{ auditId: 0 }, { city: " Primorsk" }, { month: "2026-13" }])
    expect(await open(flaw)).toBe(false);
  expect(isOpen()).not.toBe(true);
  // Well formed, so the request is sent. The saved audit belongs to another month, and the reply
  // is refused.
  expect(await open({ month: "2026-05" })).toBe(false);
  expect(textOf("#invReportNotice")).toContain("Сервер не подтвердил выбранный отчёт");

  server.switches.refuse({ path: "/api/regional/inventory/audit/history" }, 500);
  expect(await open({})).toBe(false);
  server.switches.heal();
  // The dialog stayed open after the failure, so the retry still has its target.
  click("#invReportNotice [data-error-retry]");
  await expect.poll(() => textOf("#invReportBody")).toContain("Ожидалось");
});
