// The decisions on a case. One that stands on a baseline waits in the outbox, also online, until the server proves it.
import type { DangerDecision } from "../../contracts/dialogs";
import type { AuditReviewCommand, ReviewBaseline } from "../../contracts/history";
import type { Host } from "../../contracts/host";
import { earlierWords } from "../../lib/domain/audit/review";
import { asText } from "../../lib/parse";
import { answerTo, isAwaited } from "../../lib/screen/answer";
import { createCommand } from "../../lib/screen/command";
import { type FollowedWrite, followWrites, isJustConfirmed, standingOf } from "../../lib/screen/follow";
import { createIntentKeys, fingerprintOf } from "../../lib/screen/intent-keys";
import { isFailed, type Outcome, report } from "../../lib/screen/outcome";
import { OWNERS } from "../../lib/settings";
import type { ReviewKind } from "./centre";
import { type Issue, recordNameOf } from "./issue";

interface Dialog {
  path: "submit" | "resolve" | "reopen";
  title: string;
  detail: string;
  okText: string;
  tone: "danger" | "neutral";
  takesProof?: false;
  success: string;
}

const DIALOGS: Readonly<Record<ReviewKind, Dialog>> = {
  resolve: {
    path: "resolve",
    title: "Закрыть расхождение",
    detail: "Опиши результат проверки. Причина и приложенный файл останутся в истории.",
    okText: "Закрыть инцидент",
    tone: "danger",
    success: "Расхождение закрыто и осталось в истории",
  },
  quick: {
    path: "resolve",
    title: "Подтвердить: всё в порядке",
    detail: "Коротко укажи, что именно проверено. Причина останется в Истории.",
    okText: "Подтвердить ОК",
    tone: "neutral",
    success: "Отмечено: всё проверено",
  },
  submit: {
    path: "submit",
    title: "Отправить разбор",
    detail: `Опиши, что произошло. Разбор увидят ${OWNERS.both}; до их решения случай останется в открытой очереди.`,
    okText: "Отправить на проверку",
    tone: "neutral",
    success: `Разбор отправлен ${OWNERS.toBoth}`,
  },
  reopen: {
    path: "reopen",
    title: "Вернуть на проверку",
    detail: "Укажи, почему закрытый случай нужно снова проверить. Действие останется в Истории.",
    okText: "Вернуть в открытые",
    tone: "neutral",
    takesProof: false,
    success: "Случай возвращён в открытую очередь",
  },
};

/** What became of a decision that was made on this device. */
export type ReviewMark = { state: "waiting" } | { state: "refused"; message: string };

interface Ears {
  /** The server has confirmed a decision; the promise settles once that is on screen. */
  settled(): Promise<unknown>;
  changed(): void;
}

function targetOf({ id, auditEventId, city, kind, entityType, entity, entityId }: Issue) {
  return {
    targetKind: auditEventId ? "audit_event" : "integrity_issue",
    targetKey: auditEventId ? `audit_event:${auditEventId}` : id,
    city,
    meta: { auditId: auditEventId, type: kind, entity: entityType || entity, entityId },
  } satisfies Partial<AuditReviewCommand>;
}

export function createReviews(host: Host, ears: Ears) {
  const command = createCommand(host, { failure: "Не удалось сохранить решение" });
  // A key outlives every failure, refusals too: the same decision sent again must never count twice.
  const keys = createIntentKeys({});
  let followed: readonly FollowedWrite[] = [];
  /** Confirmed, but not yet read back: without its mark the card would ask for the decision once more. */
  const arriving = new Set<string>();
  /** Made here. A refusal is told in a toast too: the case may have left the list by then. */
  const own = new Set<string>();
  let running: { id: string; kind: ReviewKind } | undefined;

  function standing(issue: Issue): FollowedWrite | undefined {
    const { targetKey } = targetOf(issue);
    return standingOf(followed.filter(({ body }) => body.targetKey === targetKey));
  }

  function markOf(issue: Issue): ReviewMark | undefined {
    const write = standing(issue);
    if (write?.state === "refused") return { state: "refused", message: write.message };
    return write?.state === "waiting" || (write && arriving.has(write.key)) ? { state: "waiting" } : undefined;
  }

  async function readBack(confirmed: readonly FollowedWrite[]): Promise<void> {
    for (const { key, path, body } of confirmed) {
      arriving.add(key);
      keys.release(`${path}:${asText(body.targetKey)}`, key);
    }
    await ears.settled();
    for (const { key } of confirmed) arriving.delete(key);
    ears.changed();
  }

  followWrites(host, { path: "/api/audit-review" }, (writes) => {
    followed = writes;
    const confirmed = writes.filter(isJustConfirmed);
    if (confirmed.length) void readBack(confirmed);
    for (const write of writes) {
      if (write.state === "refused" && write.isNews && own.has(write.key) && !isAwaited(write.key))
        host.toast(write.message, "error");
    }
    ears.changed();
  });

  async function send(issue: Issue, kind: ReviewKind, { reason, proof: file }: DangerDecision): Promise<Outcome> {
    const { path: name, success, title } = DIALOGS[kind];
    const path = `/api/audit-review/${name}`;
    const target = targetOf(issue);
    const body = {
      ...target,
      reason,
      ...(kind !== "reopen" && { file }),
      ...(name === "resolve" && { quickOk: kind === "quick" }),
    };
    const slot = `${path}:${target.targetKey}`;
    const key = keys.keyFor(slot, fingerprintOf(body));
    // The new decision takes its place; behind it nothing more could be sent about this case.
    const refused = standing(issue);
    if (refused?.state === "refused") await globalThis.TarkelPWA?.discardRejected(refused.entry);

    const current = issue._offlineCurrent;
    const entity = issue.auditEventId || current?.targetKey.split(":")[1];
    // Before it leaves: the refusal can be there as soon as the outbox has it.
    own.add(key);
    const sent = await command.send({
      path,
      body,
      key,
      about: target.targetKey,
      ...(current && {
        offline: {
          operation: `audit.review.${name}`,
          city: current.city,
          current,
          entityKey: `audit-event:${entity}`,
          title: `${title}: ${issue.title}`,
        },
      }),
    });
    const outcome = await answerTo(host, sent);
    const earlier = outcome.kind === "accepted" && earlierWords(outcome.reply.review, reason);
    const done = earlier ? `Расхождение уже закрыто · ${earlier}` : success;
    report(host, outcome, done, "Предложение сохранено на устройстве · ждёт подтверждения сервера");
    if (outcome.kind === "accepted") keys.release(slot, key);
    return outcome;
  }

  /** The dialog keeps what the server refuses. Answers whether the server itself has confirmed it already. */
  async function ask(issue: Issue, kind: ReviewKind): Promise<boolean> {
    const { path, success, ...dialog } = DIALOGS[kind];
    let present = issue;
    let sending: Promise<Outcome> | undefined;
    const subject = [issue.title, recordNameOf(issue)].filter(Boolean).join(": ");
    await host.danger({
      ...dialog,
      detail: `${subject}. ${dialog.detail}`,
      async send(decision) {
        sending = send(present, kind, decision);
        const outcome = await sending;
        // The next press stands on what the server has refused this one over.
        if (outcome.kind === "conflict" && outcome.reply.current)
          present = { ...issue, _offlineCurrent: outcome.reply.current as ReviewBaseline };
        return !isFailed(outcome);
      },
    });
    return (await sending)?.kind === "accepted";
  }

  return {
    markOf,
    running: () => running,
    /** One at a time in the whole centre. */
    async decide(issue: Issue, kind: ReviewKind): Promise<boolean> {
      if (running) return false;
      running = { id: issue.id, kind };
      ears.changed();
      try {
        return await ask(issue, kind);
      } finally {
        running = undefined;
        ears.changed();
      }
    },
  };
}
