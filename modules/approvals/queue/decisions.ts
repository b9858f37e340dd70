// Every change that this screen makes to an expense. A decision names the state that is wanted, so it carries no key
// and may be sent again; none waits on the device.
import { approvedText, decidedFacts } from "../../../lib/domain/expenses";
import { announceExpenseChange } from "../../../lib/net/expense-notice";
import { asNumber } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { type EqualRecord, equalExpenseText, sendBeside } from "../../../lib/screen/equal-record";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { recountApprovals } from "../badge";
import type { Approvals } from "../context";
import { canApproveCity } from "../rights";
import { expensesText, moneyOf, totalOf } from "../wording";
import type { QueueItem } from "./items";
import type { Decision, Queue } from "./store";

const RECONCILE_MS = 900;
const sumOf = (items: readonly QueueItem[]) => totalOf(items).replaceAll(" · ", " + ");
const countAndSum = (items: readonly QueueItem[]) => `${items.length} на ${sumOf(items)}`;
const JUST_CHANGED = "Расход только что исправили — проверь его и реши заново";

export type Decisions = ReturnType<typeof createDecisions>;

export function createDecisions({ host, openView, repaint }: Approvals, queue: Queue, refreshOpenView: () => unknown) {
  const command = createCommand(host, { keyField: false, failure: "Ошибка" });
  /** "all", "selected", or "city:" and the code. */
  const bulkBusy = new Set<string>();
  let reconcileTimer: ReturnType<typeof setTimeout> | undefined;

  const mayDecide = ({ city }: QueueItem) => canApproveCity(host, city);

  /** A burst of decisions ends in one quiet read. */
  function scheduleApprovalsReconcile(): void {
    clearTimeout(reconcileTimer);
    reconcileTimer = setTimeout(() => {
      if (openView() !== "expenses") void recountApprovals(host);
      refreshOpenView();
    }, RECONCILE_MS);
  }

  function reread(): Promise<unknown> {
    return openView() === "expenses" ? queue.read.reload() : recountApprovals(host);
  }

  async function post(
    path: string,
    body: object,
    items: readonly QueueItem[],
    action: Decision | "pending",
  ): Promise<Outcome> {
    const outcome = await command.send({ path: `/api/expenses/${path}`, body });
    if (outcome.kind === "accepted") {
      for (const item of items) {
        queue.decided.set(item.id, action);
        announceExpenseChange({ ...item, action });
      }
      // Without an answer it may have been applied, and a refusal often means that the expense has changed.
    } else scheduleApprovalsReconcile();
    return outcome;
  }

  /** What is decided is the expense on screen. Taking a decision back is about its state alone. */
  function postDecision(item: QueueItem, approval: Decision): Promise<Outcome> {
    const body = { approval, ...decidedFacts(item), before: "pending" };
    return post(`${encodeURIComponent(item.id)}/approval`, body, [item], approval);
  }

  /** What was rejected may have been entered anew. */
  function takeBack(item: QueueItem, decision: Decision): Promise<Outcome> {
    const question = {
      textFor: (equal: EqualRecord) => [equalExpenseText(equal), "Вернуть и этот?"].join(" "),
      okLabel: "Вернуть и этот",
      cancelLabel: "Не возвращать",
    };
    return sendBeside(host, question, (beside) => {
      const body = { approval: "pending", before: decision, beside };
      return post(`${encodeURIComponent(item.id)}/approval`, body, [item], "pending");
    });
  }

  function succeeded(outcome: Outcome, failure: (message: string) => string): boolean {
    if (isFailed(outcome)) host.toast(failure(outcome.message), "error");
    return outcome.kind === "accepted";
  }

  /** `leave` takes the decided expense off the screen. */
  async function decideApproval(id: string, decision: Decision, leave: () => unknown = () => queue.remove(id)) {
    const item = queue.waiting().find((waiting) => waiting.id === id);
    if (!item || !mayDecide(item)) return undefined;
    if (queue.isJustChanged(id)) return void host.toast(JUST_CHANGED, "warn");
    queue.mark(id, "sending");
    if (!succeeded(await postDecision(item, decision), (why) => `Не удалось: ${why}`))
      return void queue.mark(id, undefined);
    await leave();
    host.toast(`${decision === "approved" ? "Расход одобрен" : "Расход отклонён"}: ${moneyOf(item)}`);
    scheduleApprovalsReconcile();
    return item;
  }

  async function inBulk(key: string, items: readonly QueueItem[], question: string, work: () => Promise<void>) {
    if (bulkBusy.has(key) || !items.length || !items.every(mayDecide) || !(await host.confirm(question))) return;
    bulkBusy.add(key);
    repaint();
    await work().finally(() => bulkBusy.delete(key));
    repaint();
  }

  /** One after the other. What fails stays in the queue. */
  function decideSelected(items: readonly QueueItem[], decision: Decision): Promise<void> {
    const [what, sum] = [expensesText(items.length), sumOf(items)];
    const question = decision === "approved" ? `Одобрить ${what} на ${sum}?` : `Отклонить ${what} на ${sum}?`;
    return inBulk("selected", items, question, async () => {
      const failures: string[] = [];
      for (const item of items) {
        const outcome = await decideQuietly(item, decision);
        if (outcome?.kind !== "accepted") failures.push(outcome && isFailed(outcome) ? outcome.message : "");
      }
      const done = items.length - failures.length;
      const text = decision === "approved" ? `Одобрено: ${done}` : `Отклонено: ${done}`;
      const reasons = [...new Set(failures)].filter(Boolean).join(". ");
      const undone = `${text}, не удалось: ${failures.length}`;
      if (!failures.length) host.toast(text);
      else host.toast(reasons ? `${undone}. ${reasons}` : undone, "error");
      scheduleApprovalsReconcile();
    });
  }

  /** Nothing where it was not sent. */
  async function decideQuietly(item: QueueItem, decision: Decision): Promise<Outcome | undefined> {
    // While its turn was coming, it may have been decided on its own card or by a colleague.
    if (!mayDecide(item) || !queue.waiting().some(({ id }) => id === item.id)) return undefined;
    queue.mark(item.id, "sending");
    const outcome = await postDecision(item, decision);
    if (outcome.kind === "accepted") queue.remove(item.id);
    else queue.mark(item.id, undefined);
    return outcome;
  }

  async function approveAtOnce(path: string, scope: object, items: readonly QueueItem[]): Promise<void> {
    // Nobody has seen what came or changed since the queue was read. It stays there.
    const seen = Object.fromEntries(items.map((item) => [item.id, decidedFacts(item)]));
    const outcome = await post(path, { ...scope, seen }, items, "approved");
    if (!succeeded(outcome, (why) => `Не удалось одобрить: ${why}`) || outcome.kind !== "accepted") return;
    const approved = asNumber(outcome.reply.approved);
    host.toast(approvedText(approved, items.length), approved ? "info" : "warn");
    await reread();
  }

  host.signal.addEventListener("abort", () => clearTimeout(reconcileTimer));

  return {
    decideApproval,
    decideSelected,
    isBusy: (key: string) => bulkBusy.has(key),
    /** `shown` are those on screen: newer ones may wait until the list moves on. */
    approveCityApprovals(city: string, shown: readonly QueueItem[]): Promise<void> {
      const items = shown.filter((item) => item.city === city);
      const question = `Одобрить все ожидающие расходы в городе ${items[0]?.cityTitle} (${countAndSum(items)})?`;
      return inBulk(`city:${city}`, items, question, () => approveAtOnce("approve-all", { city }, items));
    },
    approveAllApprovals(items: readonly QueueItem[]): Promise<void> {
      const question = `Одобрить все ожидающие расходы во всех твоих городах (${countAndSum(items)})?`;
      return inBulk("all", items, question, () => approveAtOnce("approve-all-cities", {}, items));
    },
    async returnToQueue(item: QueueItem, decision: Decision): Promise<void> {
      if (!mayDecide(item) || !succeeded(await takeBack(item, decision), (why) => `Не удалось отменить: ${why}`))
        return;
      host.toast("Возвращено в очередь");
      await reread();
    },
  };
}
