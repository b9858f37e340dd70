// Lets somebody in as a photographer, or turns them away.
import type { Host } from "../../../contracts/host";
import type { RegistrationDecisionReply } from "../../../contracts/notifications";
import { globals } from "../../../lib/globals";
import { createCommand } from "../../../lib/screen/command";
import { isFailed, report } from "../../../lib/screen/outcome";

/**
 * Also the last part of the request's path, so the words must match the server's routes.
 */
export type Decision = "approve" | "reject";

/** Answers what the server has decided by now: also when a colleague was faster, the request waits no more. */
export function createDecisions(host: Host) {
  const command = createCommand(host, { failure: "Ошибка", keyField: false, keyHeaders: ["Idempotency-Key"] });

  return async (id: string, decision: Decision, whose: string): Promise<Decision | "decided" | undefined> => {
    const question = `Отклонить заявку на регистрацию? ${whose}. Кандидат не получит доступ, отменить нельзя.`;
    // Only a rejection asks first; an approval goes out at once.
    const isMeant = decision === "approve" || (await host.confirm(question, { okLabel: "Отклонить", danger: true }));
    if (!isMeant) return undefined;
    const outcome = await command.send({
      path: `/api/registrations/${encodeURIComponent(id)}/${decision}`,
      about: id,
    });
    if (isFailed(outcome)) {
      report(host, outcome);
      // A conflict is reported like other failures, yet gives a truthy answer, so the caller
      // reloads and the card moves to its real status. After another failure undefined leaves the
      // card waiting.
      return outcome.kind === "conflict" ? "decided" : undefined;
    }
    // Neither failed nor accepted: no toast, and nothing counts as decided.
    if (outcome.kind !== "accepted") return undefined;
    const { reused } = outcome.reply as Partial<RegistrationDecisionReply>;
    const approved = reused ? "Принят — привязан к карточке ✓" : "Фотограф принят ✓";
    host.toast(decision === "approve" ? approved : "Заявка отклонена", "info");
    // Not awaited, so the caller gets its answer without waiting for the directory.
    if (decision === "approve") void globals.ensureDirectory(true);
    return decision;
  };
}
