/*
 * Tests the penalties view against a server that runs in the same process, from the mounted screen
 * down to the check of a reply. The first tests act through the page as an owner, an observer and
 * a manager, and wait by polling, because the readings are asynchronous. The last group takes a
 * good reply, spoils one thing in it and expects a refusal. Tests that need special data or rights
 * prepare the server before the screen is mounted, so that the first reading already sees them.
 */
import { expect, test } from "vitest";
import type { UnclosedPenaltyJournal } from "../../../contracts/approvals";
import { cityByCode } from "../../../server/ground/rights";
import { startInProcess } from "../../../server/in-process";
import { type Penalty, penaltiesOf } from "../../../server/penalties/records";
import { FIRST_RULE } from "../../../server/penalties/rule";
import { mountScreen } from "../../../tests/support/mount-screen";
import { enter, find, findAll, textOf } from "../approvals.fixture";
import { penaltiesAddress, USUAL_FILTER, validateApprovalPenaltyData } from "./reply";

/**
 * Names the request both for counting what was sent and for spoiling its reply.
 */
const CANCEL = { method: "POST", path: "/api/system/unclosed-penalty-cancel" };

const rowCount = () => findAll("[data-approval-penalty-id]").length;

test("a penalty is cancelled with a reason, once, although the first reply is lost", async () => {
  const { server, toasts } = await mountScreen("approvals-penalties", "owner");
  // Narrowing to one city gives a known start of two rows, and the drop to one row later proves
  // the cancellation.
  enter("[data-penalty-city]", "aksai");
  await expect.poll(rowCount).toBe(2);
  find("[data-approval-penalty-cancel]").click();
  expect(textOf("#approvalPenaltyCancelSummary")).toBe("Аксай · 06.07.2026 · 3 000,00 ₸");

  async function submit(reason: string, problem: string): Promise<void> {
    enter("[data-approval-penalty-reason]", reason, "input");
    find("[data-approval-penalty-confirm]").click();
    await expect.poll(() => textOf("#approvalPenaltyCancelDialog")).toContain(problem);
  }

  // The spaces do not count: two letters are left, one short of the minimum of three.
  await submit("  да  ", "Напиши причину отмены — минимум 3 символа.");
  // The refusal has to come from the form itself, so no request may have left.
  expect(server.switches.requests(CANCEL)).toEqual([]);
  // Spoils one reply. The status is still 200, but the page finds no confirmation in it and must
  // not report success.
  server.switches.garbleReply({ ...CANCEL, times: 1 });
  await submit("Не было связи", "Нет подтверждения сервера (200)");
  // Sends the same reason again from the dialog, which stayed open after the failure. One row
  // fewer and a single success message show that the repeat did no harm.
  find("[data-approval-penalty-confirm]").click();
  await expect.poll(rowCount).toBe(1);
  expect(toasts).toEqual(["Штраф отменён: обратная проводка создана"]);
  expect(find<HTMLDialogElement>("#approvalPenaltyCancelDialog").open).toBe(false);
});

test("an observer pages through the cases and cancels none", async () => {
  const server = startInProcess();
  // With 100 cases to a page, 137 cases make one full page and one of 37. Each has a single step
  // of 500, so the total must be 137 × 500 = 68 500.
  const late = Array.from({ length: 137 }, (_, id): Penalty => {
    return {
      id: `${id}`,
      sourceDate: "2026-05-05",
      steps: [{ date: "2026-05-06", amount: 500, at: 0 }],
      rule: FIRST_RULE,
    };
  });
  penaltiesOf(cityByCode(server.world, "primorsk")).push(...late);
  await mountScreen("approvals-penalties", "observer", { server });
  enter("[data-penalty-city]", "primorsk");
  await expect.poll(() => textOf("#approvalsPenaltyPages")).toContain("Показано 1–100 из 137");
  // The button carries the offset of its page, so 100 opens cases 101 to 137.
  find("[data-penalty-page='100']").click();
  await expect.poll(() => textOf("#approvalsPenaltyPages")).toContain("Показано 101–137 из 137");
  // The totals cover all 137 cases on the second page too, not just the 37 in sight.
  expect(textOf("#approvalsPenaltyMetrics")).toContain("68 500,00 ₽ 137 кейсов");
  // One search covers both claims: an observer is offered no cancelling, and after the last page
  // no enabled button leads to offset 200.
  expect(findAll("[data-approval-penalty-cancel], [data-penalty-page='200']:enabled")).toEqual([]);
});

test("an approver who does not manage penalties gets the queue in their place", async () => {
  const server = startInProcess();
  // Gives the right to approve alone, which opens the screen but not its penalties.
  server.account("manager").rights.can_approve = true;
  await mountScreen("approvals-penalties", "manager", { server });
  const hidden = ["#approvalsPenaltiesTab", "#approvalsPenaltiesPanel", "#approvalsBetaBoard"].map(
    (id) => find(id).hidden,
  );
  // The address falls back to the plain route. The tab and the panel of the penalties are hidden,
  // and the queue's board is shown.
  expect([location.hash, hidden]).toEqual(["#approvals", [true, true, false]]);
});

/**
 * Each entry breaks one rule in place and leaves the rest of the reply intact. The doubled case is
 * made by copying the second over the first, so the number of cases stays right and a mere count
 * would not notice it.
 */
const FAULTS: Record<string, (reply: UnclosedPenaltyJournal) => unknown> = {
  "another page size": ({ page }) => Object.assign(page, { limit: 50 }),
  "a missing case": ({ ledger }) => ledger.pop(),
  "a case twice": ({ ledger }) => ledger.copyWithin(0, 1, 2),
  "a cancelled case among the active": ({ ledger }) => Object.assign(ledger[0] ?? {}, { cancelled: true }),
  "stage 0": ({ ledger }) => Object.assign(ledger[0] ?? {}, { stageCount: 0 }),
  "cases without sums": ({ summary }) => summary.currencies.splice(0),
  "sums that do not add up": ({ summary }) => Object.assign(summary.currencies[0] ?? {}, { activeAmountMinor: 1 }),
  "a currency that all time lacks": ({ overallSummary }) => overallSummary.currencies.pop(),
};

test.each(Object.entries(FAULTS))("a reply with %s is refused", async (_, spoil) => {
  const { body } = await startInProcess().api("owner").get<UnclosedPenaltyJournal>(penaltiesAddress(USUAL_FILTER));
  // The copy is shallow: the page, ledger and summaries inside are the same objects as in body, so
  // the damage done below is seen at the next call.
  const validate = () => validateApprovalPenaltyData({ ...body }, USUAL_FILTER);
  // Proves that the reply is good before it is spoiled. Otherwise the refusal below could come
  // from some other flaw.
  expect(validate).not.toThrow();
  spoil(body);
  expect(validate).toThrow("Некорректные полные итоги штрафов — повтори обновление");
});
