import type { DangerOptions } from "../../../contracts/dialogs";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import type { WorkdayRow } from "../../../contracts/workday";
import { parseMoney } from "../../../lib/domain/money";
import { asNumber, asRecord } from "../../../lib/parse";
import { TEST_IDENTITY } from "../../../lib/settings";
import type { WorkdayContext } from "../context";
import { describeTakings, postTimed, showNotice } from "../writes";
import type { SaveQueue } from "./save-queue";

const LINKED_RECORDS = ["linked_addons", "linked_day_plan", "linked_plan", "linked_hiring"];

/** What still hangs on a shift whose deletion was refused. */
export function describeDependencies(reply: Reply, formatMoney: (amount: number) => string): string {
  const linked = asRecord(reply.dependencies);
  const count = (name: string) => asNumber(linked[name]);
  const total = count("postedTotalMinor") / 100;
  const posted = count("postedSales");
  return [
    count("issuedQty") && `выдано товара: ${count("issuedQty")} шт.`,
    count("sales") && `допродаж: ${count("sales")}`,
    posted && (total ? `проведено продаж: ${posted} на ${formatMoney(total)}` : `проведено продаж: ${posted}`),
    count("checks") && `чеков: ${count("checks")}`,
    count("activeChecks") && `активных чеков: ${count("activeChecks")}`,
    (linked.durationMinutes ?? null) !== null && `длительность: ${count("durationMinutes")} мин.`,
  ]
    .filter(Boolean)
    .join(" · ");
}

function isTestShift(row: WorkdayRow): boolean {
  return [row.employee, row.telegram].some((text) => text.toLowerCase().replace(/^@/, "") === TEST_IDENTITY);
}

/** A row that the server never saw goes at once. A saved shift goes only with a reason and the server's word. */
export function createRowDeletion(context: WorkdayContext, queue: SaveQueue) {
  const { bridge, state, owners } = context;
  const nameOf = (row: WorkdayRow) => row.employee || "без имени";
  const deletedIds = new Set<string>();

  function ordinaryQuestion(row: WorkdayRow): DangerOptions {
    return {
      title: `Удалить выход «${nameOf(row)}»?`,
      detail: `Сбор ${bridge.formatMoney(parseMoney(row.revenue))}. Действие останется в истории.`,
      okText: "Удалить выход",
    };
  }

  const testQuestion: DangerOptions = {
    title: `Отменить тестовый выход ${TEST_IDENTITY}?`,
    detail:
      "Выход исчезнет из рабочего списка. Исходный выход, чеки и история применения плана сохранятся. Подтверди, что это тестовый выход. Сервер проверит нулевые суммы и отсутствие действующих чеков, начислений и защищённых денежных связей.",
    okText: "Отменить выход",
  };

  function linkedQuestion(row: WorkdayRow, refusal: Reply): DangerOptions {
    const linked = describeDependencies(refusal, bridge.formatMoney);
    const facts = linked ? `Связанные данные: ${linked}.` : "У выхода есть защищённые связанные записи.";
    return {
      title: `Отменить тестовый выход «${nameOf(row)}»?`,
      detail: `${facts} Подтверди, что это нулевой тестовый выход. Исходный выход, чеки и история сохранятся. Сервер не разрешит отмену при действующих чеках, начислениях или защищённых денежных связях.`,
      okText: "Отменить выход",
    };
  }

  function removeLocalRow(row: WorkdayRow): void {
    owners.editor.checkpoint();
    queue.cancelScheduledSave(row.id);
    deletedIds.add(row.id);
    state.rows = state.rows.filter((other) => other !== row);
    owners.drafts.persistDraft();
    context.render({ persistDraft: false });
  }

  /** Nothing when the operator stepped back or the row is no longer the one they meant. */
  async function askAndCancel(row: WorkdayRow, question: DangerOptions, asTest: boolean, isCurrent: StillCurrent) {
    const decision = await bridge.askDangerAction(question);
    if (!decision) return undefined;
    return queue.withSavesHeld(row, async () => {
      if (!isCurrent()) return undefined;
      context.writeRuntime("deleteRow");
      const shift = `/api/work-day/shift/${encodeURIComponent(row.savedId ?? "")}`;
      const purge = { ...decision, is_test: true, expected_revision: state.dayRevision };
      const { response, data } = asTest
        ? await postTimed(context, `${shift}/cancel-test`, purge)
        : await postTimed(context, `${shift}/cancel`, decision);
      return isCurrent() ? { isCancelled: response.ok && data.ok !== false, asTest, data } : undefined;
    });
  }

  async function cancelShift(row: WorkdayRow, isCurrent: StillCurrent): Promise<boolean> {
    const mayPurge = state.profile?.can_approve === true;
    const isTest = mayPurge && isTestShift(row);
    let result = await askAndCancel(row, isTest ? testQuestion : ordinaryQuestion(row), isTest, isCurrent);
    if (result && !result.isCancelled && mayPurge && !isTest && LINKED_RECORDS.includes(result.data.code ?? "")) {
      result = await askAndCancel(row, linkedQuestion(row, result.data), true, isCurrent);
    }
    if (!result) return false;
    const { isCancelled, asTest, data } = result;
    if (!isCancelled) {
      const refusal = data.error || (asTest ? "Тестовый выход не отменён" : "Удаление выхода отклонено сервером");
      const linked = describeDependencies(data, bridge.formatMoney);
      bridge.showToast(linked ? `${refusal} — ${linked}` : refusal, "error");
      return false;
    }
    const revision = data.revision ?? data.day_revision ?? asRecord(data.day).revision;
    if (typeof revision === "number") state.dayRevision = revision;
    owners.merge.noteAcknowledgedWrite();
    removeLocalRow(row);
    context.showSaveState("saved");
    if (asTest) bridge.showToast("Выход отменён. Исходные записи и история сохранены", "success");
    return true;
  }

  /**
   * A save that was stuck in the network, or a colleague's, makes a deleted shift anew. It is not cancelled unasked:
   * checks may hang on it by now, and they would be voided with it.
   */
  function tellOfReturnedRows(): void {
    const returned = state.rows.filter((row) => deletedIds.delete(row.id));
    if (returned.length === 0) return;
    const shifts = returned.map((row) => describeTakings(bridge, row));
    const advice = "Правка дошла до сервера уже после удаления. Если выход не нужен, удали его ещё раз.";
    showNotice(bridge, "Удалённый выход вернулся", shifts, advice);
  }

  async function deleteRow(rowId: string): Promise<boolean> {
    context.writeRuntime("deleteRow");
    const row = state.rows.find((candidate) => candidate.id === rowId);
    if (!row) return false;
    const read = owners.merge.captureWorkdayReadContext();
    // A first save that is on its way, or was never answered, may have made the shift already.
    const mayExist = () => row.savedId === null && row._unansweredSaves !== undefined;
    if (queue.hasPending(rowId) || mayExist()) {
      await queue.withSavesHeld(row, async () => mayExist() && owners.merge.compareWithServer());
      if (!read.current()) return false;
      if (!state.rows.includes(row)) return true;
    }
    // The command cannot be called back, and would make the shift anew.
    if (row._offlinePendingClientKey) throw new Error("Выход ждёт отправки. Удалить его можно после ответа сервера");
    const { savedId } = row;
    if (savedId === null) {
      removeLocalRow(row);
      context.showSaveState("draft-saved");
      return true;
    }
    if (!bridge.isOnline() && !context.offlineDayReady()) {
      throw new Error("Сохранённый выход нельзя удалить без связи. Подключись и повтори");
    }
    const isCurrent = () =>
      read.current() &&
      !state.dayClosedPersisted &&
      context.canDeleteRow() &&
      state.rows.includes(row) &&
      row.savedId === savedId;
    try {
      return isCurrent() && (await cancelShift(row, isCurrent));
    } catch (error) {
      if (isCurrent()) throw error;
      return false;
    }
  }

  return { deleteRow, tellOfReturnedRows };
}
