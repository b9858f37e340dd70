// What the widgets know of each plan, by scope. One read serves all widgets of a scope, and holds for 30 seconds.
import type { DayPlan, DayPlanOptions } from "../../../contracts/day-plan";
import type { Host } from "../../../contracts/host";
import { scopeOf } from "../options";
import { failureText, isDenial, readPlan } from "../reads";

const HOLD_MS = 30_000;

export interface HeldPlan {
  plan?: DayPlan;
  /** Of the last read. The plan beside it is then the last confirmed one. */
  error?: string;
  /** When the last answer came, good or bad. */
  at?: number;
  /** Only the read that stands here may store its answer. */
  reading?: Promise<void>;
}

export type HeldPlans = ReturnType<typeof createHeldPlans>;

export function createHeldPlans(host: Host, onChange: () => void) {
  const held = new Map<string, HeldPlan>();
  const of = (options: DayPlanOptions): HeldPlan => held.get(scopeOf(options)) ?? {};

  function store(options: DayPlanOptions, outcome: Pick<HeldPlan, "plan" | "error">): void {
    held.set(scopeOf(options), { ...outcome, at: Date.now() });
    onChange();
  }

  function read(options: DayPlanOptions): Promise<void> {
    const reading: Promise<void> = readPlan(host, options)
      .then(
        (plan) => ({ plan }),
        (error) => ({ plan: isDenial(error) ? undefined : of(options).plan, error: failureText(error) }),
      )
      .then((outcome) => {
        if (of(options).reading === reading && !host.signal.aborted) store(options, outcome);
      });
    held.set(scopeOf(options), { ...of(options), reading });
    return reading;
  }

  return {
    of,
    /** Reads unless an answer still holds or is on its way. */
    async ensure(options: DayPlanOptions, force = false): Promise<void> {
      const { reading, at } = of(options);
      // Either way round: a clock that was set back must not hold an answer for hours.
      const holds = at !== undefined && Math.abs(Date.now() - at) < HOLD_MS;
      if (force || !(reading || holds)) await read(options);
      else await reading;
    },
    /** The editor's plan is newer than any read under way. "today" and "tomorrow" are the server's own. */
    take(options: DayPlanOptions, plan: DayPlan): void {
      const { businessDate, workflow } = plan;
      const aliases = Object.entries({ today: workflow.operationalDate, tomorrow: workflow.nextDate });
      const dates = [businessDate, ...aliases.flatMap(([alias, date]) => (date === businessDate ? alias : []))];
      for (const date of dates) store({ ...options, date }, { plan });
    },
    /** Every plan stays on view, and is read anew at its next use. */
    outdate(): void {
      for (const [scope, { plan, error }] of held) held.set(scope, { plan, error });
    },
  };
}
