// What somebody still has when they leave: nobody else would take it over unasked.
import type { Host } from "../../../contracts/host";
import { waitAtMost } from "../../../lib/async";
import { addMonthsIso } from "../../../lib/domain/calendar";
import { cityFacts } from "../../../lib/domain/city";
import { cityDateIso } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { leftToPay } from "../../../lib/domain/payouts";
import { globals } from "../../../lib/globals";
import { accepted, exchange, withQuery } from "../../../lib/net/api";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";
import { readCard } from "./find";

const MOST_NAMED = 5;
/** The question comes all the same. */
const PATIENCE_MS = 3000;
const CLOSED = ["done", "cancelled"];

/**
 * A read that failed arrives as undefined and yields no sentence, just like an empty list. The
 * closing sentence of holdingsText tells the two apart.
 */
function namesText(label: string, names: readonly string[] = []): string {
  if (!names.length) return "";
  // With seven names, 7 - 5 = 2, so five are written out and " +2" follows. With exactly five the
  // rest is 0 and nothing is added.
  const more = names.length - MOST_NAMED;
  return `${label}: ${names.slice(0, MOST_NAMED).join(", ")}${more > 0 ? ` +${more}` : ""}.`;
}

/** What the last months still owe them. Whoever is dismissed leaves the lists in which somebody would see it. */
async function owedTo({ transport, state }: Host, id: string, city: string): Promise<string[]> {
  const { timezone, currency } = cityFacts(state.cities, city);
  // The month is the one on the city's own calendar, which near midnight can differ from the
  // device's.
  const month = cityDateIso(timezone).slice(0, 7);
  // This month and the two before it, asked for at once: in January that is January, December and
  // November. If one slip fails, the whole sum fails, so a partial debt is never shown as the full
  // one.
  const slips = [0, -1, -2].map(async (back) => {
    const path = withQuery(`/api/payroll/payslip/${encodeURIComponent(id)}`, {
      city,
      month: addMonthsIso(month, back),
    });
    const slip = accepted(await exchange(transport, path, { cache: "no-store" }), "");
    const [payout, paid] = [asNumber(asRecord(slip.gross).total), asNumber(slip.paid)];
    return leftToPay({
      payout,
      paid,
      surplusBeside: asNumber(slip.surplusBeside),
      openPaid: asNumber(slip.openPaid),
    });
  });
  const owed = sumOf(await Promise.all(slips), Number);
  // No debt gives an empty list, not undefined: it was checked and there is nothing to tell.
  return owed ? [globals.formatMoney(owed, currency)] : [];
}

/** For the question before a dismissal or a deletion: pay, equipment, open tasks and rules that make more of them. */
export async function holdingsText(host: Host, id: string, city: string): Promise<string> {
  async function listOf(path: string, name: string) {
    const answer = await exchange(host.transport, path, { cache: "no-store" });
    return asRecords(accepted(answer, "")[name]);
  }
  // Somebody who is no longer in the city's directory counts as holding nothing, not as a failed
  // read. The trim removes the space left by an empty serial.
  const equipment = async () =>
    ((await readCard(host, city, id))?.equipment ?? []).map(({ name, serial }) => `${name} ${serial}`.trim());
  // The request narrows by assignee, and closed tasks are dropped here. A status outside CLOSED,
  // even an unfamiliar one, counts as open.
  const tasks = async () =>
    (await listOf(withQuery("/api/tasks", { assignee: id }), "tasks"))
      .filter(({ status }) => !CLOSED.includes(asText(status)))
      .map(({ title }) => `«${asText(title)}»`);
  // The request names no person, so the match is made here. A rule's holder outranks its assignee,
  // who counts only where there is no holder.
  const rules = async () =>
    (await listOf("/api/tasks/recurring", "rules"))
      .filter(({ enabled, assignee, holder }) => enabled === true && asText(asRecord(holder ?? assignee).id) === id)
      .map(({ title }) => `«${asText(title)}»`);

  // The catch keeps one failed read from rejecting Promise.all below and losing the other answers.
  const soon = (names: Promise<string[]>) =>
    waitAtMost(
      names.catch(() => undefined),
      PATIENCE_MS,
    );
  // All four are already running when the waiting starts, so the limits overlap: the question is
  // held up for about 3 seconds, not 12. The order must match the names taken from the result.
  const reads = [owedTo(host, id, city), equipment(), tasks(), rules()];
  const [owed, inHand, open, resting] = await Promise.all(reads.map(soon));
  // An empty list is truthy, so the last sentence appears only when a read gave no list at all.
  const told = [
    namesText("Ещё не выплачено", owed),
    namesText("Техника на руках", inHand),
    namesText("Открытые задачи", open),
    namesText("Регулярные задачи остановятся", resting),
    !(owed && inHand && open && resting) && "Не удалось проверить всё, что числится за сотрудником.",
  ];
  // Empty text means that everything was read and nothing is held.
  return told.filter(Boolean).join(" ");
}
