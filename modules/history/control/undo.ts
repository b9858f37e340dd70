// Takes a change back, and with a merged one all the saves that it stands for.
import type { Host } from "../../../contracts/host";
import type { ShownEvent } from "../../../lib/domain/audit/merge";
import { readByPhotographer } from "../../../lib/screen/check-correction";
import { tellEnding } from "../../../lib/screen/ending";
import { equalExpenseText } from "../../../lib/screen/equal-record";
import { createIntentKeys, fingerprintOf } from "../../../lib/screen/intent-keys";
import { isFailed } from "../../../lib/screen/outcome";
import type { EventWrites } from "./writes";

/**
 * Walks the saves from the newest to the oldest and sends one request for each. It resolves to
 * false on a cancelled dialog, an ignored request or a queued one, and throws the server's message
 * on a failure.
 */
export function createUndo(host: Host, writes: EventWrites) {
  const keys = createIntentKeys({ keepAs: "tarkel:audit-undo" });

  /** Answers whether the server itself has done it already. */
  return async function undo({ _rawEvents: saves }: ShownEvent): Promise<boolean> {
    // An expense that was deleted or rejected may have been entered anew.
    const twins = saves.flatMap(({ undo: { twins: equal = [] } }) => equal);
    // One twin is quoted in the question, while the ids of all of them go out in `beside`.
    const [latest] = twins;
    const question = latest
      ? ["Отменить это изменение?", equalExpenseText(latest), "После отмены их будет два."].join(" ")
      : "Отменить это изменение? Будет создана отдельная запись аудита.";
    if (!(await host.confirm(question, { okLabel: "Отменить изменение", cancelLabel: "Не отменять" }))) return false;
    const { checkId, employeeName = "" } = saves.at(-1)?.target ?? {};
    const words = await host.prompt({
      title: "Причина отмены",
      label: "Причина отмены (необязательно):",
      placeholder: checkId ? readByPhotographer(employeeName) : "",
      okText: "Отменить изменение",
      cancelText: "Не отменять",
    });
    // Null is a cancelled dialog. An empty answer goes on, since the reason is optional.
    if (words === null) return false;
    const reason = words.trim();
    const queued: string[] = [];
    // Newest first: each save is only undone while its own values still stand.
    for (const { id, action, entity, _offlineCurrent } of saves.toReversed()) {
      const body = { auditId: id, reason, beside: twins.map((twin) => twin.id) };
      const slot = String(id);
      // The reason and the twins are in the body, so they take part in the key too.
      const key = keys.keyFor(slot, fingerprintOf(body));
      // Access grants go without a baseline, and `writes.send` adds its offline part only where
      // there is one.
      const isAccess = entity === "access_grant" || action.startsWith("access_grant.");
      const outcome = await writes.send({
        operation: "audit.undo",
        id,
        body,
        key,
        title: "Отмена изменения",
        ...(!isAccess && _offlineCurrent && { baseline: _offlineCurrent }),
      });
      // Stops here with the older saves unsent; newer ones that already went through stay undone.
      if (outcome.kind === "ignored") return false;
      if (isFailed(outcome)) throw new Error(outcome.message);
      // A queued key is held back from release and handed to `tellEnding`, which is given the
      // words for both endings.
      if (outcome.kind === "queued") queued.push(outcome.key);
      else keys.release(slot, key);
    }
    const done = "Изменение отменено, запись добавлена в журнал";
    const waits = "Отмена сохранена на устройстве · ожидает подтверждения сервера";
    if (queued.length) void tellEnding(host, queued, { done, waits });
    else host.toast(done, "info");
    // One queued save among three is enough for false.
    return queued.length === 0;
  };
}
