// The queue as a plain list by city, in the server's order, beside the rail.
import type { Html } from "../../../contracts/html";
import { createStillList } from "../../../lib/dom/at-work";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { formatDayShort } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { registerRail } from "../../../lib/screen/rail-blocks";
import type { Approvals } from "../context";
import { canApproveCity } from "../rights";
import { expensesText, kindChipHtml, moneyOf, totalOf } from "../wording";
import type { Decisions } from "./decisions";
import { byCity, type CityGroup, type QueueItem } from "./items";
import { approveAllHtml, cityHeadHtml, decisionButtonsHtml, itemName, onDecisionClick, purposeHtml } from "./pieces";
import { APPROVALS_BLOCKS } from "./rail";
import type { Queue } from "./store";

const NOTHING_WAITS = {
  icon: "badge-check",
  title: "Нет расходов на одобрении 👍",
  text: "Всё одобрено — новые расходы появятся здесь автоматически.",
};

/**
 * Both views share `queue` and `decisions`. This one keeps no state of the queue itself, only the
 * held order in `still`.
 */
export function createClassic({ host, receipts, repaint }: Approvals, queue: Queue, decisions: Decisions) {
  const { approvalsList: list } = findElements({ approvalsList: "element" });
  const still = createStillList<QueueItem>(list, ({ id }) => id, repaint);
  const drawn = () => still.hold(queue.all()).map(({ row }) => row);
  // A row in progress is still drawn but no longer waits. "Approve all" takes its items from here,
  // so it covers only rows that are on screen.
  const waiting = () => drawn().filter(({ id }) => !queue.progressOf(id));

  function approvalRow(item: QueueItem): Html {
    const progress = queue.progressOf(item.id);
    const isBusy = Boolean(progress);
    // The decision is read only once the row is "gone". While it is "sending" this is false, so
    // both buttons are disabled but keep their plain labels.
    const decided = progress === "gone" && queue.decided.get(item.id);
    return html`<article class="${classes("approvals-row approvals-line", isBusy && "approval-row-pending")}" data-key="${item.id}" data-id="${item.id}"${itemName(item)}>
      <div class="approvals-line-main">
        <header>
          <strong class="amount approvals-amount">${moneyOf(item)}</strong>${kindChipHtml(item.kind)}
          <span class="note approvals-date">${formatDayShort(item.date)}</span>
        </header>
        ${purposeHtml(item)}${receipts.approvalFilesHtml(item)}
      </div>
      ${canApproveCity(host, item.city) && decisionButtonsHtml({ isMain: false, isBusy, decided })}
    </article>`;
  }

  function groupHtml(group: CityGroup): Html {
    // Rows in progress drop out of the head's count and sum, yet are still drawn below it. With
    // three rows and one being sent, the head says 2.
    const counted = group.items.filter(({ id }) => !queue.progressOf(id));
    return html`<section class="panel list approvals-group" data-key="${group.city}" data-city="${group.city}">
      ${cityHeadHtml(group, counted)}${group.items.map(approvalRow)}
    </section>`;
  }

  function listHtml(): Html {
    // The two differ while a decided row is still drawn. If the last row is "gone", `groups` has
    // one entry and `items` none: the summary falls back to its general text, the button goes, and
    // the empty panel does not show yet.
    const [groups, items] = [byCity(drawn()), waiting()];
    const summary = items.length
      ? `${expensesText(items.length)} ждут одобрения · ${totalOf(items)}`
      : "Расходы, ожидающие одобрения, по всем твоим городам.";
    return html`<div class="panel apvb-bar-line">
        <p id="approvalsSummary"><b>${summary}</b></p>
        ${items.length > 0 && globals.canApprove() && approveAllHtml("Одобрить все", decisions.isBusy("all"))}
      </div>
      ${groups.length ? groups.map(groupHtml) : html`<div id="approvalsEmpty" class="panel" data-key="nothing">${emptyHtml(NOTHING_WAITS)}</div>`}`;
  }

  // The rail gets the queue's own `waiting`, not the one above that is limited to drawn rows.
  registerRail("approvals", "Блоки одобрений", APPROVALS_BLOCKS, queue.waiting);
  // `onDecisionClick` passes only the id and the decision, so `decideApproval` uses its default
  // `leave` and removes the item from the queue.
  bindActions(host, list, {
    click: {
      "approval-action": onDecisionClick(decisions.decideApproval),
    },
  });

  return {
    waiting,
    paint(): void {
      patch(list, listHtml());
      globals.layoutSweep("approvals");
    },
    // The rows are taken out, not just hidden, so a search of the page by `data-id` cannot hit a
    // row of the view that is not shown.
    hide: () => void patch(list, html``),
  };
}
