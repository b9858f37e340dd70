// The view «Расходы»: one queue, shown as the board or as the classic list.
import type { Visit } from "../../../contracts/screen";
import { isAtWork } from "../../../lib/dom/at-work";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { createPresentation } from "../../../lib/screen/look/presentation";
import { revealRow } from "../../../lib/screen/reveal";
import type { Approvals, View } from "../context";
import { createBoard } from "./board";
import { createClassic } from "./classic";
import { createDecisions } from "./decisions";
import { createQueue } from "./store";
import "./queue.css";

export function createQueueView(approvals: Approvals, refreshOpenView: () => unknown) {
  const { host, repaint } = approvals;
  const elements = findElements({
    approvalsPage: "element",
    approvalsNotice: "element",
    approvalsStatus: "element",
    approvalsSwitch: "element",
    approvalsEditor: "element",
    approvalsBetaBoard: "element",
    approvalsClassic: "element",
  });
  const page = elements.approvalsPage;
  const presentation = createPresentation({ screen: "approvals" });
  // `board` is declared further down, so this callback must not run before that line has been
  // reached. The check leaves the board's filter alone while somebody is at work there.
  const queue = createQueue(approvals, elements.approvalsNotice, () => {
    if (!isAtWork(elements.approvalsBetaBoard)) board.dropEmptyFilter();
  });
  // The order is fixed: decisions act on the queue, and both views take the queue and the
  // decisions.
  const decisions = createDecisions(approvals, queue, refreshOpenView);
  const board = createBoard(approvals, elements.approvalsBetaBoard, queue, decisions);
  const classic = createClassic(approvals, queue, decisions);

  function paint(): void {
    const { hasData, loading } = queue.read.status;
    const isBoard = presentation.isBoard();
    // The text shows only during a first load. A reload with data already there leaves the old
    // cards in place and says nothing.
    patch(elements.approvalsStatus, html`${loading === "load" && !hasData && "Загружаю очередь одобрений…"}`);
    patch(elements.approvalsSwitch, presentation.html());
    elements.approvalsEditor.hidden = isBoard;
    elements.approvalsBetaBoard.hidden = !hasData || !isBoard;
    elements.approvalsClassic.hidden = !hasData || isBoard;
    // The other view is emptied before the chosen one is painted, so an expense does not stand on
    // the page twice under the same id.
    (isBoard ? classic : board).hide();
    (isBoard ? board : classic).paint();
  }

  function load(visit: Visit): Promise<boolean> {
    presentation.enter();
    board.startAfresh();
    return queue.read.reload(visit);
  }

  // The board is told to show the card before the page is searched. The result is false when no
  // row with this id is drawn. The id is escaped because it goes into a selector.
  function reveal(id: string): boolean {
    if (presentation.isBoard()) board.show(id);
    const row = page.querySelector(`.approvals-row[data-id="${CSS.escape(id)}"]`);
    revealRow(row);
    return Boolean(row);
  }

  presentation.bind(page, repaint, host.signal);
  // "Approve all" takes the `waiting` of the view that is showing, so the question counts what the
  // person can see there.
  bindActions(host, page, {
    click: {
      "apvb-approve-all": () => decisions.approveAllApprovals((presentation.isBoard() ? board : classic).waiting()),
      "apvb-refresh"() {
        board.startAfresh();
        return queue.read.reload();
      },
    },
  });

  // `refresh` goes straight to the queue's read and, unlike `load`, does not start the board
  // afresh.
  const view: View = { paint, load, refresh: queue.read.refresh, leave: board.rest };
  return { ...view, reveal };
}
