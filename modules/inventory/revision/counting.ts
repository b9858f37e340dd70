// The three commands of a stock-take: start, mark a line, finish.
import type { InventoryRevision, InventoryRevisionLine, RevisionVerdict } from "../../../contracts/inventory";
import { isRecord } from "../../../lib/parse";
import { tellDone, tellEnding } from "../../../lib/screen/ending";
import { type Accepted, isFailed, type Outcome, report } from "../../../lib/screen/outcome";
import { pluralize } from "../../../lib/text";
import type { Inventory } from "../context";
import { revisionPath } from "../frame/reads";
import type { InventoryCommand } from "../frame/road";
import type { Drafts } from "./drafts";
import { type Refusal, type Standing, standingOf, startOf } from "./standing";

/**
 * Carries the commands of a stock-take from the checks before sending to what the person is told
 * afterwards. All of them go through send, which notes the command in underWay, so that a second
 * press does nothing and the screen can show it as busy. Queued starts and finishes are remembered
 * in awaited, and tellNews reports them later, when outbox and read agree. Marks that failed stay
 * in failed and hold back the finish until they are made again or forgotten. These notes live in
 * memory alone; the rest is worked out anew from the revision and the outbox writes.
 */
const CHECK = "/api/inventory/audit/check";
const FINISH = "/api/inventory/audit/finish";
const START = "start";
const CHANGED = "Ревизия изменилась. Проверь сохранение отметок перед завершением";

interface Mark {
  verdict: Exclude<RevisionVerdict, "">;
  /** Only with "diff". */
  actual?: number;
  comment: string;
}

export function createCounting(inventory: Inventory, drafts: Drafts) {
  const { host, revision: read } = inventory;
  /** By line, or a command's name: empty while it is sent, then the key that the outbox is about to show. */
  const underWay = new Map<number | string, string>();
  /** Lines whose last mark could not even be stored. */
  const failed = new Map<number, string>();
  /** What was asked for here and is told of once it has come true. */
  const awaited = new Set<string>();

  // A finished stock-take counts as none, so check and finish go no further once it has closed.
  const openRevision = () => (read.data?.audit?.status === "open" ? read.data.audit : undefined);

  function isUnderWay(name: number | string): boolean {
    const key = underWay.get(name);
    if (key && inventory.writes().some((write) => write.key === key)) underWay.delete(name);
    return underWay.has(name);
  }

  /** Without a baseline the server has to judge at once. */
  async function send(name: number | string, command: Omit<InventoryCommand, "readPath" | "only">) {
    // Noted before the first wait, so that a second call made meanwhile finds the name taken.
    underWay.set(name, "");
    inventory.repaint();
    const only = command.current ? "queue" : "server";
    const outcome = await inventory.send({ ...command, readPath: revisionPath(command.city), only });
    if (outcome.kind === "queued") underWay.set(name, outcome.key);
    else {
      // Whatever came of it, only a read that began afterwards tells how the lines stand now.
      await inventory.reload();
      underWay.delete(name);
    }
    return outcome;
  }

  async function dismiss(refusal: Refusal | undefined): Promise<void> {
    if (refusal) await globalThis.TarkelPWA?.discardRejected(refusal.entry);
  }

  async function start(): Promise<void> {
    const { data } = read;
    if (!data || isUnderWay(START)) return;
    const isCurrent = host.capture();
    const before = startOf(inventory.writes(), data);
    // The old refusal is discarded before a new start is sent, so that the two do not stand side
    // by side in the outbox.
    if (before?.state === "refused") await dismiss(before);
    const outcome = await send(START, {
      operation: "inventory.audit_start",
      path: "/api/inventory/audit/start",
      title: "Начало ревизии",
      city: data.city,
      entityKey: `inventory-audit:${data.city}`,
      body: { city: data.city },
      current: data.offlineCurrent,
    });
    // Noted even if the person has moved on, because tellNews can still report the start at a
    // later paint.
    if (outcome.kind === "queued") awaited.add(outcome.key);
    if (isCurrent()) {
      report(host, outcome, undefined, "Начало ревизии сохранено на устройстве · ожидает сервера");
      if (outcome.kind === "accepted") tellStarted(outcome);
    }
    inventory.repaint();
  }

  // Takes only key and reply, so that both an accepted outcome and a write confirmed later fit.
  function tellStarted({ key, reply }: Pick<Accepted, "key" | "reply">): void {
    tellDone(host, key, reply.resumed === true ? "Продолжаем открытую ревизию" : "Ревизия начата — отмечай позиции");
  }

  /** Also after a wait: that the stock has changed is more than that the write has arrived. */
  function tellFinished(applied: unknown): void {
    host.toast(applied ? `Ревизия завершена · остатки обновлены: ${applied}` : "Ревизия завершена", "success");
  }

  /** What was queued here has been confirmed, and the read shows it. */
  function tellNews(): void {
    const { audit } = read.data ?? {};
    for (const write of inventory.writes()) {
      if (write.state !== "confirmed" || !audit || !awaited.has(write.key)) continue;
      const isStart = write.body.offlineOperation === "inventory.audit_start";
      // A confirmed finish waits until the read says "done" as well. Its key stays in awaited, and
      // the next call looks again. A start needs only that some revision is there.
      if (!isStart && audit.status !== "done") continue;
      // Removed before telling, otherwise each later paint would repeat the news.
      awaited.delete(write.key);
      if (isStart) tellStarted(write);
      else tellFinished(write.reply.applied);
    }
  }

  // An empty text stands for no problem. A queued mark gives it too, as there is no reply yet to
  // compare with.
  function problemOf(outcome: Outcome, line: InventoryRevisionLine, { verdict, actual }: Mark): string {
    if (isFailed(outcome))
      return outcome.kind === "unanswered" ? "Сервер не ответил — сверяю фактическое состояние" : outcome.message;
    if (outcome.kind !== "accepted") return "";
    const saved = outcome.reply.line;
    // The quantity the server must have stored. With 5 expected, "ok" needs 5, "missing" needs 0,
    // and "diff" with an actual of 3 needs 3.
    const counted = { ok: line.qty_expected, missing: 0, diff: actual }[verdict];
    const isConfirmed = isRecord(saved) && saved.id === line.id && saved.qty_actual === counted;
    return isConfirmed ? "" : "Сервер не подтвердил отметку позиции. Обнови ревизию";
  }

  async function check(line: InventoryRevisionLine, mark: Mark): Promise<void> {
    const revision = openRevision();
    if (!revision || isUnderWay(line.id) || isUnderWay(FINISH)) return;
    const { proposals, isFinishing } = standingOf(revision, inventory.writes());
    // underWay lets go of a queued mark once the outbox lists it. From then on this check keeps a
    // second mark of the same line from being sent on top.
    if (proposals.has(line.id) || isFinishing) return host.toast("Отметка уже ожидает сервера");
    const isCurrent = host.capture();
    failed.delete(line.id);
    const { verdict, actual, comment } = mark;
    // base_checked_at tells the server which earlier mark this one was made on. The body has
    // qty_actual only for "diff".
    const outcome = await send(line.id, {
      operation: "inventory.audit_check",
      path: CHECK,
      title: line.name,
      city: revision.city,
      entityKey: String(line.id),
      current: line._offlineCurrent,
      body: {
        audit_id: revision.id,
        line_id: line.id,
        verdict,
        comment,
        base_checked_at: line.checked_at,
        ...(verdict === "diff" && { qty_actual: actual }),
      },
    });
    const problem = problemOf(outcome, line, mark);
    // Without an answer the mark may have arrived, and the read that followed shows it.
    if (problem && outcome.kind !== "unanswered") failed.set(line.id, problem);
    // Also for a queued mark, since the outbox now holds what was typed. With a problem the draft
    // stays, and nothing has to be typed again.
    if (!problem) drafts.drop(line.id);
    if (isCurrent()) {
      if (problem) host.toast(problem, "error");
      else if (outcome.kind === "queued")
        void tellEnding(host, outcome.key, { waits: "Отметка сохранена на устройстве · ожидает сервера" });
    }
    inventory.repaint();
  }

  /** Why it cannot be finished yet. `show` leads to the place. */
  function obstacleOf({ counts, refusals }: Standing): { text: string; isError?: boolean; show?: string } | undefined {
    // Only the first obstacle is told, and unchecked lines come last. With 8 of 10 checked, left
    // is 2, but an open draft is named before them.
    const left = counts.total - counts.checked;
    // Line ids are numbers, while the names of start and finish are strings, so only marks count
    // here.
    if ([...underWay.keys()].some((name) => typeof name === "number" && isUnderWay(name)))
      return { text: "Подожди: отметка ещё сохраняется" };
    if (drafts.all().size)
      return { text: "Сначала сохрани открытое расхождение", isError: true, show: "[data-inva-editor]" };
    if (refusals.size || failed.size) return { text: CHANGED, isError: true, show: ".inv-line-problem" };
    if (!left) return undefined;
    const noun = pluralize(left, "позиция", "позиции", "позиций");
    return { text: `Осталось проверить ${left} ${noun}`, show: '[data-standing="none"]' };
  }

  /** What the person has looked through. The confirmation of an own mark changes none of it. */
  function reviewed({ id, lines }: InventoryRevision, { proposals, refusals }: Standing): string {
    // A waiting mark stands in for the line's own values: a proposed "diff" of 3 and the same mark
    // once confirmed give the same text. A refusal changes the text, because the person agreed to
    // a count that included that mark.
    const marks = lines.map(({ id: lineId, verdict, qty_actual, comment }) => {
      const mark = proposals.get(lineId) ?? { verdict, actual: qty_actual, comment };
      return [lineId, mark.verdict, mark.actual, mark.comment, refusals.has(lineId)];
    });
    return JSON.stringify([id, marks]);
  }

  // With both baselines the finish goes out as an apply command that names the key of each
  // proposed mark as a dependency. Otherwise it is a plain finish, which asks for differences to
  // be applied only when there is no baseline, since apply_diffs is the opposite of current.
  function finishCommand(revision: InventoryRevision, { counts, proposals }: Standing) {
    const { id, etag, city, _offlineCurrent: current, _offlineApplyCurrent: applyCurrent } = revision;
    const common = { path: FINISH, city, entityKey: String(id), title: "Завершение ревизии" };
    if (current && applyCurrent) {
      const lineDependencies = [...proposals].map(([lineId, { key }]) => ({ lineId, clientKey: key }));
      const body = { auditId: id, auditEtag: etag, applyDiffs: true, force: false, lineDependencies };
      return { ...common, operation: "inventory.audit_apply", current: applyCurrent, body };
    }
    // A plain finish with a baseline would leave differences unapplied, so it is made only if no
    // mark waits and no line is "diff" or "missing". This throws before send is reached, and
    // nothing is noted as under way.
    if (current && (proposals.size || counts.diff + counts.missing))
      throw new Error("Для применения нужен полный исходный снимок ревизии");
    const body = { audit_id: id, audit_etag: etag, apply_diffs: !current, force: false };
    return { ...common, operation: "inventory.audit_finish", current, body };
  }

  async function finish(): Promise<void> {
    const revision = openRevision();
    if (!revision || isUnderWay(FINISH)) return;
    const standing = standingOf(revision, inventory.writes());
    if (standing.isFinishing) return;
    const obstacle = obstacleOf(standing);
    if (obstacle) {
      host.toast(obstacle.text, obstacle.isError ? "error" : "info");
      const place = obstacle.show && inventory.page.querySelector(`#inbAudit ${obstacle.show}`);
      if (place) place.scrollIntoView({ behavior: "smooth", block: "center" });
      return;
    }
    // Both forms of the finish carry the etag, so a blank one stops it before the person is asked.
    if (!revision.etag.trim()) return host.toast("Обнови ревизию перед завершением", "error");
    const isCurrent = host.capture();
    const { total, checked, diff, missing } = standing.counts;
    const isAgreed = await (diff + missing
      ? host.confirm(
          `Завершить ревизию? Проверено ${checked} из ${total}. Расхождений: ${diff + missing}. Фактические остатки будут применены.`,
          { okLabel: "Применить и завершить", danger: true },
        )
      : host.confirm(`Завершить ревизию? Все позиции проверены (${total}), расхождений нет.`, {
          okLabel: "Завершить",
        }));
    if (!isAgreed || !isCurrent()) return;
    // Reads and outbox may have changed while the question stood open. The standing is therefore
    // taken afresh, and the finish is sent only if nothing obstructs it and the marks are those
    // the person agreed to.
    const newest = openRevision();
    const now = newest && standingOf(newest, inventory.writes());
    if (!now || obstacleOf(now) || reviewed(newest, now) !== reviewed(revision, standing))
      return host.toast(CHANGED, "error");
    // Built from the newest revision, so that the etag is the present one even if an own mark was
    // confirmed meanwhile.
    const outcome = await send(FINISH, finishCommand(newest, now));
    if (outcome.kind === "queued") awaited.add(outcome.key);
    if (isCurrent()) tellFinish(outcome);
    inventory.repaint();
  }

  // Without an answer the finish may still have gone through, hence the warning not to press
  // again. send has read the revision anew by then.
  function tellFinish(outcome: Outcome): void {
    if (outcome.kind === "accepted") tellFinished(outcome.reply.applied);
    else if (outcome.kind === "unanswered")
      host.toast("Сервер не подтвердил завершение. Ревизия будет обновлена — не нажимай повторно", "error");
    else report(host, outcome, undefined, "Завершение сохранено как предложение · остатки ждут сервера");
  }

  return {
    start,
    check,
    finish,
    tellNews,
    isStarting: () => isUnderWay(START),
    isFinishing: () => isUnderWay(FINISH),
    isSaving: (lineId: number) => isUnderWay(lineId),
    problemOf: (lineId: number) => failed.get(lineId) ?? "",
    /** The confirmed state stands again. */
    async forget(lineId: number): Promise<void> {
      // A problem can sit in two places, here and as a refusal in the outbox. obstacleOf looks at
      // both, so both have to go before the finish is free.
      failed.delete(lineId);
      const revision = openRevision();
      await dismiss(revision && standingOf(revision, inventory.writes()).refusals.get(lineId));
    },
  };
}
