// A saved shift is cancelled by the server, for a reason that the operator gives.
import type { DangerDecision, DangerOptions } from "../../../contracts/dialogs";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import type { WorkdayRow } from "../../../contracts/workday";
import { parseMoney } from "../../../lib/domain/money";
import { asNumber, asRecord } from "../../../lib/parse";
import { readByPhotographer } from "../../../lib/screen/check-correction";
import { TEST_IDENTITY } from "../../../lib/settings";
import type { WorkdayContext } from "../context";
import { showSaveState } from "../controller/painting";
import { shownVersion } from "../merge/shown-version";
import { formatMoney, postTimed } from "../writes";
import type { SaveQueue } from "./save-queue";

interface Cancellation {
  context: WorkdayContext;
  queue: SaveQueue;
  row: WorkdayRow;
  isCurrent: StillCurrent;
  removeLocalRow(row: WorkdayRow): void;
}

type Question = DangerOptions & { title: string };

interface Cancelled {
  isCancelled: boolean;
  asTest: boolean;
  data: Reply;
}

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

export async function cancelShift({ context, queue, row, isCurrent, removeLocalRow }: Cancellation): Promise<boolean> {
  const { host, state, parts } = context;
  const name = row.employee || "без имени";
  const money = (amount: number) => formatMoney(host, amount);
  const mayPurge = state.profile?.can_approve === true;

  function ordinaryQuestion(): Question {
    return {
      title: `Удалить выход «${name}»?`,
      // Not what was typed here and never got there.
      detail: `Сбор ${money(parseMoney((row._serverConflict ?? row).revenue))}. Действие останется в истории. ${
        row._checkCount > 0
          ? `Отменить нельзя: вместе с выходом удалятся его чеки. ${readByPhotographer(row.employee)}`
          : "Отменить нельзя."
      }`,
      okText: "Удалить выход",
    };
  }

  const testQuestion: Question = {
    title: `Отменить тестовый выход ${TEST_IDENTITY}?`,
    detail:
      "Выход исчезнет из рабочего списка. Исходный выход, чеки и история применения плана сохранятся. Подтверди, что это тестовый выход. Сервер проверит нулевые суммы и отсутствие действующих чеков, начислений и защищённых денежных связей.",
    okText: "Отменить выход",
  };

  function linkedQuestion(refusal: Reply): Question {
    const linked = describeDependencies(refusal, money);
    const facts = linked ? `Связанные данные: ${linked}.` : "У выхода есть защищённые связанные записи.";
    return {
      title: `Отменить тестовый выход «${name}»?`,
      detail: `${facts} Подтверди, что это нулевой тестовый выход. Исходный выход, чеки и история сохранятся. Сервер не разрешит отмену при действующих чеках, начислениях или защищённых денежных связях.`,
      okText: "Отменить выход",
    };
  }

  /** What the question names: a check that arrives meanwhile must not be voided unseen. */
  function captureSeen() {
    const [typed, stored] = [row._dirtyMoney?.revenue && parseMoney(row.revenue), row._serverRevenue];
    // Of a name that is being typed, or was refused, the server has the former one.
    const former = row._personBefore ?? shownVersion(row) ?? row;
    const expected_names = [row.employee, former.employee];
    const expected_bonus = row._dirtyMoney?.bonus ? undefined : parseMoney(row.bonus);
    return () => {
      // What the operator had typed may have arrived, too, and is no news.
      const hasTypedArrived = typed !== undefined && typed !== false && !row._dirtyMoney?.revenue;
      return { expected_revenue: hasTypedArrived ? typed : stored, expected_bonus, expected_names };
    };
  }

  function cancel(decision: DangerDecision, seen: () => object, asTest: boolean): Promise<Cancelled | undefined> {
    return queue.withSavesHeld(row, async () => {
      if (!isCurrent()) throw new Error("вернись к этому дню и повтори");
      context.demandWriteRight();
      const shift = `/api/work-day/shift/${encodeURIComponent(row.savedId ?? "")}`;
      const purge = { ...decision, is_test: true, expected_revision: state.dayRevision };
      const { response, data } = asTest
        ? await postTimed(context, `${shift}/cancel-test`, purge)
        : await postTimed(context, `${shift}/cancel`, { ...decision, ...seen() });
      const isCancelled = response.ok && data.ok !== false;
      return isCurrent() || !isCancelled ? { isCancelled, asTest, data } : undefined;
    });
  }

  function refusalOf({ asTest, data }: Cancelled): string {
    const refusal = data.error || (asTest ? "Тестовый выход не отменён" : "Удаление выхода отклонено сервером");
    const linked = describeDependencies(data, money);
    return linked ? `${refusal} — ${linked}` : refusal;
  }

  const offersPurge = ({ isCancelled, asTest, data }: Cancelled) =>
    !isCancelled && !asTest && mayPurge && LINKED_RECORDS.includes(data.code ?? "");

  /** Nothing when the operator stepped back, or has turned away from a shift that is gone. */
  async function askAndCancel(question: () => Question, asTest: boolean): Promise<Cancelled | undefined> {
    let seen = captureSeen();
    let result: Cancelled | undefined;
    let failure: unknown;
    await host.danger({
      ...question(),
      async send(decision) {
        result = undefined;
        try {
          result = await cancel(decision, seen, asTest);
          if (!result || result.isCancelled || !isCurrent() || offersPurge(result)) return true;
          await parts.merge.compareWithServer();
          host.toast(refusalOf(result), "error");
        } catch (error) {
          if (isCurrent()) throw error;
          failure = error;
        }
        seen = captureSeen();
        return !isCurrent() || question();
      },
    });
    if (failure) throw failure;
    return result;
  }

  const isTest = mayPurge && isTestShift(row);
  let result = await askAndCancel(isTest ? () => testQuestion : ordinaryQuestion, isTest);
  if (result && isCurrent() && offersPurge(result)) {
    const { data } = result;
    result = await askAndCancel(() => linkedQuestion(data), true);
  }
  if (!result) return false;
  const { isCancelled, asTest, data } = result;
  if (!isCancelled && !isCurrent()) throw new Error(refusalOf(result));
  if (!isCancelled) return false;
  const revision = data.revision ?? data.day_revision ?? asRecord(data.day).revision;
  if (typeof revision === "number") state.dayRevision = revision;
  parts.merge.noteAcknowledgedWrite();
  removeLocalRow(row);
  showSaveState(context, "saved");
  if (asTest) host.toast("Выход отменён. Исходные записи и история сохранены", "success");
  return true;
}
