// Whoever forgot to close yesterday presses «Закрыть смену» in the morning, on a day on which nobody has worked yet.
import { whileDisabled } from "../../../lib/dom/dom";
import { addDaysIso } from "../../../lib/domain/dates";
import { rowIsEmpty } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { readJson, SIDE_LIMIT_MS } from "../../../lib/net/api";
import { asRecord, asRecords } from "../../../lib/parse";
import { pluralize } from "../../../lib/text";
import { host, state } from "../page";
import { isYetToStart } from "../view/figures";
import { closeButtons } from "./day-status";
import type { ChosenDay } from "./open-day";

async function isLeftOpen(city: string, date: string): Promise<boolean> {
  const read = readJson(host.transport, "/api/work-day", { city, date }, AbortSignal.timeout(SIDE_LIMIT_MS));
  const reply = (await read.catch(() => undefined))?.reply;
  return asRecords(reply?.shifts).length > 0 && asRecord(reply?.day).status !== "closed";
}

/** Then it is asked before anybody fills in what the day lacks. */
export function hasNobodyBegun(): boolean {
  const rows = state.rows.filter((row) => !rowIsEmpty(row));
  return rows.length > 0 && rows.every(isYetToStart);
}

/**
 * Closed by mistake, a day takes no checks, and only an owner can open it again. So the question names shifts that are still to
 * come, and the day before where that is open: then the answer that has the focus leads there.
 */
export async function confirmDay({ city, date }: ChosenDay, question: string, doubts = ""): Promise<boolean> {
  const count = state.rows.filter(isYetToStart).length;
  const toCome = `${count} ${pluralize(count, "выход ещё не начался", "выхода ещё не начались", "выходов ещё не начались")}.`;
  const before = addDaysIso(date, -1);
  const label = globals.formatDayShort(before);
  const isUnworked = count > 0 || !state.rows.some(({ startedAt }) => startedAt);
  const isOpen = isUnworked && (await whileDisabled(closeButtons(), () => isLeftOpen(city, before)));
  let isMeant = false;
  const lines = [question, count > 0 && toCome, isOpen && `Смена за ${label} ещё открыта.`, doubts];
  const closes = await host.confirm(lines.filter(Boolean).join("\n"), {
    ...(isOpen && { cancelLabel: `Перейти к ${label}` }),
    declined: () => {
      isMeant = isOpen;
    },
  });
  if (isMeant) void globals.openBusinessDate(before);
  return closes;
}
