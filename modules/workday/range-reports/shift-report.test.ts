/*
 * Drives the shift report form against a server run in process that loses the reply to the first
 * save. The second save has to tell the form's own earlier report from a change that a colleague
 * made meanwhile.
 */
import { expect, test } from "vitest";
import { cityByCode } from "../../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { dayOf } from "../../../server/workday/days";
import { at, press, type } from "../../../tests/faults/hands";
import { mountScreen } from "../../../tests/support/mount-screen";

const PATH = "/api/work-day/report";

// With no change between, the second save is stored and the dialog closes. With one, the
// colleague's report stays stored and the dialog remains open, showing the text in "told".
test.each([
  { meanwhile: undefined, stored: { cash: 1200, issues: "Дождь и ветер" }, told: "" },
  { meanwhile: { cash: 1100 }, stored: { cash: 1100, issues: "Дождь" }, told: "1100" },
  { meanwhile: { shots_count: 7 }, stored: { cash: 1000, issues: "Дождь", shots_count: 7 }, told: "Изменено" },
])("a report that had arrived without an answer is corrected by the next save: $told", async (expected) => {
  const server = startInProcess();
  const day = dayOf(cityByCode(server.world, "severogorsk"), TEST_DATE);
  day.report = undefined;
  await mountScreen("today", "manager", { server });
  await press("#shiftReportButton");
  await type("#shiftReportCash", "1000");
  await type("#shiftReportIssues", "Дождь");
  const lost = server.switches.dropReply({ method: "POST", path: PATH, times: 1 });
  await press("#shiftReportSubmit");
  // Both waits matter: the first save must have reached the server and the form must be idle
  // before anyone writes again.
  await lost.hit;
  await expect.poll(() => at("#shiftReportSubmit")?.ariaBusy).toBeNull();
  if (expected.meanwhile) {
    const { business_day_id } = server.switches.requests({ method: "POST", path: PATH })[0]?.body ?? {};
    // Equals what the first save sent, so the colleague's write starts from the stored report.
    const before = { cash: 1000, shots_count: 0, photos_count: 0, issues: "Дождь" };
    await server.api("owner").post(PATH, { business_day_id, ...before, ...expected.meanwhile, before });
  }

  await type("#shiftReportCash", "1200");
  await type("#shiftReportIssues", "Дождь и ветер");
  await press("#shiftReportSubmit");
  // A closed dialog reads as an empty text, which is how success is recognised.
  const dialog = () => at("#shiftReportDialog[open]")?.textContent?.replace(/\s/g, " ") ?? "";
  if (expected.told) await expect.poll(dialog).toContain(expected.told);
  else await expect.poll(dialog).toBe("");
  expect(day.report).toMatchObject(expected.stored);
});
