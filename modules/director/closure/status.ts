/*
 * Reads whether one month can be closed, and holds the rule for offering it. createStatusRead asks
 * for the month and passes each reply through parseStatus, which refuses an answer for another
 * month and fills in what was left out. mayBeClosed can therefore read the nested lists without
 * checks of its own.
 */
import type { ClosurePreview, MonthClosureStatus } from "../../../contracts/director";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { addMonthsIso, monthLabelRu } from "../../../lib/domain/calendar";
import { withQuery } from "../../../lib/net/api";
import { asRecord, isRecord } from "../../../lib/parse";
import { parseMonthRest } from "../../../lib/screen/payments/month-rest";
import { createRead, type Read } from "../../../lib/screen/read";

export const CLOSURE_PATH = "/api/dir/month-closure";

const OFFERED_MONTHS = 12;

/** Newest first. The running month is never among them. */
export function mclMonthOptions(today: string): string[] {
  // Cutting today to "YYYY-MM" and starting at -1 skips the running month: 2026-07-15 gives
  // 2026-06 first and 2025-07 last.
  return Array.from({ length: OFFERED_MONTHS }, (_unused, back) => addMonthsIso(today.slice(0, 7), -1 - back));
}

export function monthLabels(months: readonly string[]): string {
  return months.map(monthLabelRu).join(", ");
}

function isStatusOf(month: string, reply: Reply): reply is Reply & Pick<MonthClosureStatus, "ok" | "month"> {
  return reply.ok === true && reply.month === month;
}

const NO_STATUS = {
  closed: false,
  isLastClosed: false,
  monthEnded: false,
  laterClosed: [],
  preconditions: { open_days: [], pending_expenses: 0 },
};
const NO_CLOSURE = { closedAt: "", closedBy: "", snapshot: { oborot: 0, net: 0, partners: [] } };
const NO_PREVIEW: ClosurePreview = {
  oborot: 0,
  expenses: { total: 0 },
  salary: { accrued: 0 },
  net: 0,
  partners: [],
  carryover_in: { byPartner: {}, months: [] },
  dataFlags: [],
};

/** What a reply leaves out counts as no, none and 0. */
function filled<Value extends object>(sent: unknown, empty: Value): Value {
  const members = Object.entries(empty).map(([name, none]) => {
    // Only null and undefined give way to the default, so a sent 0, false or "" stays as it is.
    const value = asRecord(sent)[name] ?? none;
    return [name, isRecord(none) ? filled(value, none) : value];
  });
  // The sent members go first: those without a default, such as earlierOpen, survive, and the
  // filled ones then replace any null.
  return { ...asRecord(sent), ...Object.fromEntries(members) };
}

function parseStatus(month: string, reply: Reply): MonthClosureStatus {
  if (!isStatusOf(month, reply)) throw new Error("Сервер вернул другой месяц. Повтори загрузку.");
  // These two stay undefined when absent instead of turning into zeros, because mayBeClosed takes
  // a missing preview as a refusal.
  const { info, preview, rest } = reply;
  return {
    ...filled({ ...reply }, { ok: reply.ok, month, ...NO_STATUS }),
    info: isRecord(info) ? filled(info, NO_CLOSURE) : undefined,
    preview: isRecord(preview) ? filled(preview, NO_PREVIEW) : undefined,
    rest: parseMonthRest(rest),
  };
}

export function createStatusRead(
  host: Host,
  month: string,
  paint: () => void,
  preview?: "1",
): Read<MonthClosureStatus> {
  return createRead(host, {
    // Without preview the spread adds nothing, so the parameter is left out of the query.
    url: () => withQuery(CLOSURE_PATH, { month, ...(preview && { preview }) }),
    parse: (reply) => parseStatus(month, reply),
    paint,
    onStatus: paint,
    failure: "Ошибка",
    tries: 3,
  });
}

/** Pending expenses and gaps in the data warn, and never stand in the way. */
export function mayBeClosed(status: MonthClosureStatus): boolean {
  const { closed, monthEnded, laterClosed, earlierOpen, preconditions, preview } = status;
  // Months close in sequence: a later closed month or an earlier open one rules this month out.
  const isNext = !closed && !laterClosed.length && !earlierOpen;
  return monthEnded && isNext && !preconditions.open_days.length && preview !== undefined;
}
