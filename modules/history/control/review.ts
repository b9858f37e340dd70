// «Закрыть изменение»: an approver says what was checked, in words or with a picture.
import type { AuditEvent, AuditReviewCommand, ReviewBaseline } from "../../../contracts/history";
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { earlierWords } from "../../../lib/domain/audit/review";
import { bindActions } from "../../../lib/screen/actions";
import { answerTo } from "../../../lib/screen/answer";
import { tellEnding } from "../../../lib/screen/ending";
import { readDataUrl } from "../../../lib/screen/files/content";
import { bindFileIntake, type FileLimits, PROOF_LIMITS } from "../../../lib/screen/files/intake";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { createIntentKeys, fingerprintOf } from "../../../lib/screen/intent-keys";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import type { EventWrites } from "./writes";

/**
 * What the dialog is opened for: one change or several, all closed with the same words. Their
 * order matters, because the picture travels with the first.
 */
interface Review {
  title: string;
  subtitle: string;
  events: readonly AuditEvent[];
}

/**
 * The limits themselves come from the shared proof limits, except the count. The sentences are
 * this dialog's own.
 */
const LIMITS = {
  types: [PROOF_LIMITS.types[0], "Можно прикрепить PNG, JPEG или PDF"],
  size: [PROOF_LIMITS.size[0], "Файл слишком большой, максимум 20 МБ"],
  count: [1, "Можно прикрепить один файл"],
} as const satisfies FileLimits;

export function createReviewDialog(host: Host, writes: EventWrites, settled: () => void) {
  const elements = findElements({
    auditReviewDialog: "dialog",
    auditReviewTitle: "element",
    auditReviewSubtitle: "element",
    auditReviewFileName: "element",
    auditReviewReason: "textarea",
  });
  // Kept beside the form, as it is not one of its fields: reading, sending and guarding the form
  // each have to look at it here.
  let file: File | undefined;
  /** As long as the dialog is open, whatever the server answers: those that have arrived are repeated unchanged. */
  let keys = createIntentKeys({});
  /** By change, what the server has refused it over: the next press goes on from there. */
  const moved = new Map<AuditEvent["id"], ReviewBaseline>();
  // What an earlier review of a change said, when the server kept that one. Emptied at the start
  // of each sending.
  let earlier = "";

  // Takes the place of the file before, and `undefined` removes it. The size is rounded but never
  // shown as zero: 200 bytes read as 1 КБ, 1536 as 2 КБ.
  function attach(next: File | undefined): void {
    file = next;
    const size = next && `${Math.max(1, Math.round(next.size / 1024))} КБ`;
    paintText(
      elements.auditReviewFileName,
      next ? `${next.name || "скрин"} · ${size}` : "Можно вставить скрин из буфера обмена",
    );
  }

  /** One after the other, and none behind a refusal: the person still has the words and the picture then. */
  async function send(reason: string, { title, events }: Review): Promise<Outcome | undefined> {
    const proof = file && { name: file.name || "screenshot.png", mime: file.type, data: await readDataUrl(file) };
    let result: Outcome | undefined;
    earlier = "";
    for (const [place, { id, city, action, entity, _offlineCurrent }] of events.entries()) {
      // A change without a city is sent under the one now chosen.
      const body: Omit<AuditReviewCommand, "clientKey"> = {
        targetKind: "audit_event",
        targetKey: `audit_event:${id}`,
        city: city || host.city.code(),
        reason,
        meta: { eventId: id, action, entity },
        ...(place === 0 && proof && { file: proof }),
      };
      // The fingerprint covers the whole body, so words or a picture changed between two presses
      // ask for a key of their own, and an unchanged body asks for the same one.
      const key = keys.keyFor(String(id), fingerprintOf(body));
      // What the server showed at the last refusal is newer than what the event brought along, so
      // it goes first.
      const baseline = moved.get(id) ?? _offlineCurrent;
      const sent = await writes.send({
        operation: "audit.review.resolve",
        id,
        body,
        key,
        title,
        ...(baseline && { baseline }),
      });
      // Over a line that has just been silent, nobody waits for each of the others.
      const outcome = result?.kind === "queued" ? sent : await answerTo(host, sent);
      if (outcome.kind === "conflict" && outcome.reply.current) moved.set(id, outcome.reply.current as ReviewBaseline);
      // The changes before this one stay closed. The next press runs through the list from its
      // start again.
      if (isFailed(outcome) || outcome.kind === "ignored") return outcome;
      if (outcome.kind === "accepted") earlier ||= earlierWords(outcome.reply.review, reason);
      // Once one change is queued, the whole result stays queued, whatever the later ones return:
      // accepted, queued, accepted ends as queued, and the person is told that it still waits.
      if (result?.kind !== "queued") result = outcome;
    }
    return result;
  }

  const dialog = createFormDialog<Review, { reason: string }>(host, elements.auditReviewDialog, {
    // Nothing of the last opening may reach the next one: neither its picture, nor its keys, nor
    // the states it was refused over.
    fill({ title, subtitle }) {
      paintText(elements.auditReviewTitle, title);
      paintText(elements.auditReviewSubtitle, subtitle);
      attach(undefined);
      keys = createIntentKeys({});
      moved.clear();
    },
    read(fields) {
      const reason = fields.text("reason");
      // Either is enough: a picture without words is sent with an empty reason.
      if (!reason && !file) fields.refuse("Напиши причину или прикрепи скрин", "reason");
      return { reason };
    },
    send: ({ reason }, review) => send(reason, review),
    guard: () => file !== undefined,
    success: false,
    // A queued review has not been decided yet, so `settled` is not called for it here. Its ending
    // is followed by its key instead.
    done({ kind, key }) {
      if (kind === "queued") {
        const waits = "Предложение сохранено на устройстве. Решение появится после проверки сервером.";
        void tellEnding(host, key, { waits });
      } else {
        host.toast(earlier ? `Изменение уже закрыто · ${earlier}` : "Разбор закрыт", "success");
        settled();
      }
    },
  });

  const intake = bindFileIntake(host, elements.auditReviewDialog, { limits: LIMITS, take: ([first]) => attach(first) });
  bindActions(host, elements.auditReviewDialog, { click: { "audit-review-pick": () => intake.choose() } });

  return {
    open(review: Review): void {
      // The focus moves to the words only if the dialog really opened.
      if (dialog.open(review)) elements.auditReviewReason.focus();
    },
  };
}
