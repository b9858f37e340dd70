// One person's word on a colleague's bonus, from the person's month and from the list of all that wait.
import type { Host } from "../../contracts/host";
import { createCommand } from "../../lib/screen/command";
import { report } from "../../lib/screen/outcome";

export function createBonusDecision(host: Host) {
  const decision = createCommand(host, { failure: "Не удалось" });

  /**
   * `about` says whose bonus and how much: a refresh may have put another one under the finger. Answers whether they are
   * to be read again. After a refusal too: a colleague has decided, or a corrected day has withdrawn the offer, and the
   * buttons must go.
   */
  return async function decide(status: string, control: HTMLElement, about: string): Promise<boolean> {
    const isApproval = status === "approved";
    const path = `/api/employee-bonuses/${encodeURIComponent(control.dataset.id ?? "")}/decide`;
    const question = isApproval ? "Одобрить бонус?" : "Отклонить бонус?";
    if (!(await host.confirm(`${question} ${about}`))) return false;
    const outcome = await decision.send({ path, body: { status }, control });
    report(host, outcome, isApproval ? "Бонус одобрен" : "Бонус отклонён");
    return outcome.kind !== "unanswered" && outcome.kind !== "ignored";
  };
}
