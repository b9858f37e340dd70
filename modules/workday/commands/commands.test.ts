/*
 * Checks what a page does with edits that go into an offline queue instead of to the server. A
 * stubbed outbox answers each command with 202 and keeps it in an array, so nothing leaves until a
 * test acts. Then confirm() hands the oldest queued body back to the page as if the server had
 * taken it. The edit is settled only if that body still matches what is on screen, the city and
 * the command's key; the last test drops the right to queue instead.
 */
import { expect, test, vi } from "vitest";
import type { OfflineCommandInit, OfflineCommandOptions } from "../../../contracts/offline-operations";
import type { OutboxEntry } from "../../../contracts/outbox";
import { asRecord } from "../../../lib/parse";
import { ANNA, startEvening, VERA } from "../workday.fixture";

/** A page whose day may be written offline, with an outbox that only collects. */
async function pageWithOutbox() {
  const evening = startEvening();
  const page = await evening.open();
  const pending: Pick<OutboxEntry, "meta" | "body" | "status">[] = [];
  async function request(
    _path: string,
    init: OfflineCommandInit,
    { operation, entityKey, city }: OfflineCommandOptions,
  ) {
    const clientKey = `op:${pending.length}`;
    const body = {
      ...asRecord(init.body),
      offlineOperation: operation,
      entityKey,
      expectedCity: city,
      clientKey,
    };
    pending.push({ meta: { kind: "operation-command", personalScope: "me" }, body, status: "pending" });
    return Response.json({ ok: true, queued: true, clientKey }, { status: 202 });
  }
  vi.stubGlobal("TarkelOfflineOperations", { request, capabilities: () => [{ city: page.state.summaryCity }] });
  vi.stubGlobal("TarkelOfflineResources", { scope: () => "me", canWrite: () => true });
  vi.stubGlobal("TarkelPWA", { queuedEntries: async () => pending });
  page.state._dayOfflineContext = { capability: { protocol: 3 }, current: {}, dayId: page.state.dayId ?? "" };
  page.line.isOnline = false;

  function confirm(changes = {}): void {
    // Takes the oldest command out of the queue, and lets a test alter fields of its body first.
    // The receipt names Vera's row even where a plan is confirmed.
    const body = { ...pending.shift()?.body, ...changes };
    const receipt = { shift: { id: page.row(VERA).savedId } };
    page.context.parts.commands.takeConfirmation(body, receipt);
  }
  return { ...evening, page, pending, confirm };
}

test("a queued row is unconfirmed until the outbox says so, and a flush does not loop over it", async () => {
  const { page, pending, confirm } = await pageWithOutbox();
  await page.type(VERA, "revenue", "900");
  expect([await page.flush(), pending.length, page.seen.badge]).toEqual([false, 1, "pending"]);
  expect(page.row(VERA)._saveError).toBe("Сохранено на устройстве — ждёт подтверждения сервера");
  confirm();
  expect(await page.flush()).toBe(true);
});

test.each([
  ["was edited since", {}, "950"],
  ["is another city's", { expectedCity: "primorsk" }, "900"],
  ["is another command's", { clientKey: "op:other" }, "900"],
])("a confirmation of a row that %s settles nothing", async (_name, changes, takings) => {
  // In the first case 950 is typed over the queued 900. The other two type 900 again, so that only
  // the altered city or key can keep the row unsynced.
  const { page, confirm } = await pageWithOutbox();
  await page.type(VERA, "revenue", "900");
  await page.flush();
  await page.type(VERA, "revenue", takings);
  confirm(changes);
  expect(page.row(VERA)).toMatchObject({ revenue: takings, _unsynced: true });
});

test.each([
  ["60000", false],
  ["61000", true],
])("the confirmation of a plan of 60000 while %s is on screen leaves it pending: %s", async (typed, isPending) => {
  const { page, confirm } = await pageWithOutbox();
  page.typePlan("60000");
  await page.flush();
  page.typePlan(typed);
  confirm();
  expect(page.screen.hasPendingWorkdayWrites()).toBe(isPending);
});

test("without the right to queue, a direct write waits for the day's queued ones", async () => {
  const { page, clock } = await pageWithOutbox();
  await page.type(VERA, "revenue", "900");
  await page.flush();
  // Without this context the page would queue the camera as well. Vera's command is still in the
  // queue, so Anna's direct write has something to wait for.
  page.state._dayOfflineContext = undefined;
  page.line.heal();
  await page.type(ANNA, "camera", "Z6");
  await clock.pass(1000);
  expect([page.line.writes(), page.seen.errors]).toEqual([
    [],
    ["Дождитесь сверки очереди рабочего дня. Черновик сохранён"],
  ]);
});
