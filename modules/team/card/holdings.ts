// What somebody still has when they leave: nobody else would take it over unasked.
import type { Host } from "../../../contracts/host";
import { waitAtMost } from "../../../lib/async";
import { accepted, exchange, withQuery } from "../../../lib/net/api";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { readCard } from "./find";

const MOST_NAMED = 5;
/** The question comes all the same. */
const PATIENCE_MS = 3000;
const CLOSED = ["done", "cancelled"];

function namesText(label: string, names: readonly string[] = []): string {
  if (!names.length) return "";
  const more = names.length - MOST_NAMED;
  return `${label}: ${names.slice(0, MOST_NAMED).join(", ")}${more > 0 ? ` +${more}` : ""}.`;
}

/** For the question before a dismissal or a deletion: equipment, open tasks and rules that make more of them. */
export async function holdingsText(host: Host, id: string, city: string): Promise<string> {
  async function listOf(path: string, name: string) {
    const answer = await exchange(host.transport, path, { cache: "no-store" });
    return asRecords(accepted(answer, "")[name]);
  }
  const equipment = async () =>
    ((await readCard(host, city, id))?.equipment ?? []).map(({ name, serial }) => `${name} ${serial}`.trim());
  const tasks = async () =>
    (await listOf(withQuery("/api/tasks", { assignee: id }), "tasks"))
      .filter(({ status }) => !CLOSED.includes(asText(status)))
      .map(({ title }) => `«${asText(title)}»`);
  const rules = async () =>
    (await listOf("/api/tasks/recurring", "rules"))
      .filter(({ enabled, assignee, holder }) => enabled === true && asText(asRecord(holder ?? assignee).id) === id)
      .map(({ title }) => `«${asText(title)}»`);

  const soon = (names: Promise<string[]>) =>
    waitAtMost(
      names.catch(() => undefined),
      PATIENCE_MS,
    );
  const [inHand, open, resting] = await Promise.all([soon(equipment()), soon(tasks()), soon(rules())]);
  const told = [
    namesText("Техника на руках", inHand),
    namesText("Открытые задачи", open),
    namesText("Регулярные задачи остановятся", resting),
    !(inHand && open && resting) && "Не удалось проверить всё, что числится за сотрудником.",
  ];
  return told.filter(Boolean).join(" ");
}
