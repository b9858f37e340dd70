// Checks that come in while somebody types a shift's takings. Nobody's correction is overwritten then, but whether the typed sum
// holds these checks already, only a person can say.
import type { RegionalShift } from "../../../contracts/regional";
import { isMovedByChecks } from "../../../lib/domain/checks";
import type { Region } from "../context";
import type { ListedShift } from "./shift-list";

type Checks = Record<"count" | "amount", number>;

/** They join the texts of the shift's form, whose draft then knows them as they were when the typing began. */
export function checkTexts({ check_count, check_total }: RegionalShift): Record<"check_count" | "check_total", string> {
  return { check_count: String(check_count), check_total: String(check_total) };
}

/** Nothing where somebody else has changed the takings, too. */
export function checksSinceTyped({ drafts }: Pick<Region, "drafts">, { key, shift }: ListedShift): Checks | undefined {
  const seen = drafts.seen(key, "revenue");
  if (!seen) return undefined;
  const before = { takings: Number(seen.revenue), checks: Number(seen.check_total) };
  const count = shift.check_count - Number(seen.check_count);
  const amount = shift.check_total - before.checks;
  const isTheirs = isMovedByChecks(before, { takings: shift.revenue, checks: shift.check_total });
  return isTheirs && count > 0 && amount > 0 ? { count, amount } : undefined;
}
