// Reads a month's summary and a view's details until they are of one observation, and admits them together.
import type { DirectorPartner, DirectorSummary } from "../../../contracts/director";
import { isSavedRead } from "../../../lib/net/read-boundary";
import { errorMessage } from "../../../lib/parse";
import type { DirectorData, DirectorView } from "./data";
import { type FetchOptions, isDenial } from "./fetch";
import { readExpenses } from "./finance-figures";
import { namesItsPartners, partnersIn } from "./month-figures";
import {
  isConfig,
  isExpenses,
  isMoneyGrid,
  MAIN_READS,
  NEEDS_REREAD,
  payrollSummaryProjection,
  sameDisplayReadObservation,
  summaryOf,
} from "./replies";
import type { ReadScope } from "./scope";

/** Checks keep arriving and minutes turn, so two replies can miss each other without anything being wrong. */
export const MOST_ATTEMPTS = 3;

type Detail = "money" | "expenses" | "config";
type Details = Partial<Pick<DirectorData, "dirMoney" | "dirExpenses" | "dirConfig">>;

const DETAILS_OF: Partial<Record<DirectorView, Detail[]>> = {
  summary: ["money"],
  finance: ["expenses", "config"],
  analytics: ["money"],
};

const PARSERS: Record<Detail, (reply: unknown) => Details | false> = {
  money: (reply) => isMoneyGrid(reply) && { dirMoney: reply },
  expenses: (reply) => isExpenses(reply) && { dirExpenses: readExpenses(reply) },
  config: (reply) => isConfig(reply) && { dirConfig: reply },
};

type Observation =
  | { summary: DirectorSummary; details: Details }
  | { summary?: undefined; errors: DirectorData["_directorSupplementErrors"] };

/** Some servers tell the owners' shares with their configuration alone. Without them the month is still a month. */
async function partnersFor(scope: ReadScope, summary: unknown, options: FetchOptions): Promise<DirectorPartner[]> {
  if (namesItsPartners(summary)) return [];
  const config = await scope.get(MAIN_READS.config(), options).catch(() => ({ partners: [] }));
  return partnersIn(config.partners);
}

/** On «Зарплаты» the one reply holds the summary too. */
export async function readSummary(scope: ReadScope, options: FetchOptions): Promise<DirectorSummary> {
  const month = scope.month();
  if (scope.view() !== "payroll") {
    const reply = await scope.get(MAIN_READS.summary(month), options);
    return summaryOf(reply, month, await partnersFor(scope, reply, options));
  }
  const reply = await scope.get(MAIN_READS.payroll(month), options);
  return payrollSummaryProjection(reply, month, await partnersFor(scope, reply.summaryProjection, options));
}

function failureText(outcome: PromiseSettledResult<unknown> | undefined): string {
  return outcome?.status === "rejected" ? errorMessage(outcome.reason, NEEDS_REREAD) : "";
}

/** `justRead` saves the first attempt its own summary. Rejects only with a denial. */
export async function observe(
  scope: ReadScope,
  options: FetchOptions,
  justRead?: DirectorSummary,
  attempt = 1,
): Promise<Observation> {
  const [month, view] = [scope.month(), scope.view()];
  const names = DETAILS_OF[view] ?? [];
  const [first, ...rest] = await Promise.allSettled([
    justRead ?? readSummary(scope, options),
    ...names.map((name) => scope.get(MAIN_READS[name](month), options)),
  ]);
  const failures = [first, ...rest].filter((outcome) => outcome.status === "rejected");
  const denial = failures.find(({ reason }) => isDenial(reason));
  if (denial) throw denial.reason;

  if (first.status === "fulfilled" && !failures.length) {
    const summary = first.value;
    const parsed = names.map((name, place) => {
      const reply = rest[place]?.status === "fulfilled" && rest[place].value;
      return sameDisplayReadObservation(summary, reply) && PARSERS[name](reply);
    });
    if (parsed.every(Boolean)) return { summary, details: Object.assign({}, ...parsed) };
    // The device would only hand out the same copies again.
    if (attempt < MOST_ATTEMPTS && !isSavedRead(summary)) return observe(scope, options, undefined, attempt + 1);
  }
  const textOf = (place: number) => failureText(first) || failureText(rest[place]) || NEEDS_REREAD;
  const failed = view === "payroll" ? ["payroll"] : names;
  return { errors: Object.fromEntries(failed.map((name, place) => [name, textOf(place)])) };
}

function isSameData({ readBoundary: a }: DirectorSummary, { readBoundary: b }: DirectorSummary): boolean {
  return a.epoch === b.epoch && a.commit === b.commit;
}

export function admitSummary({ data }: ReadScope, summary: DirectorSummary): void {
  const before = data.dirSummary;
  if (before === summary) return;
  // What was read beside older figures must not stand beside these.
  if (!before || !isSameData(before, summary)) data._dirbDayFin = {};
  if (JSON.stringify(before?.settlement) !== JSON.stringify(summary.settlement)) data._dirbSettleHist = {};
  data.dirSummary = summary;
  data._dirPayrollMonth = summary.regionalPayroll ? summary.month : "";
  data._dirLastUpdatedAt = summary.offlineSavedAt ?? Date.now();
  data._directorDataRevision += 1;
  if (!summary.regionalPayroll) return;
  data._directorDetailMonths.payroll = summary.month;
  delete data._directorSupplementErrors.payroll;
}

/** False when there was nothing to admit; the details' failures are recorded then. */
export function admitObservation(scope: ReadScope, observation: Observation): boolean {
  const { data } = scope;
  if (!observation.summary) {
    Object.assign(data._directorSupplementErrors, observation.errors);
    if (observation.errors.payroll) data._dirPayrollMonth = "";
    return false;
  }
  const { summary, details } = observation;
  admitSummary(scope, summary);
  Object.assign(data, details, { dirError: "", _dirRefreshError: "" });
  for (const name of DETAILS_OF[scope.view()] ?? []) {
    data._directorDetailMonths[name] = name === "config" ? "global" : summary.month;
    delete data._directorSupplementErrors[name];
  }
  data._directorDataRevision += 1;
  return true;
}
