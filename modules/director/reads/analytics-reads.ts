// The two reports of «Аналитика». Neither is held to the month's observation, and neither can fail the board.
import type { StillCurrent } from "../../../contracts/globals/shell";
import { errorMessage } from "../../../lib/parse";
import type { AuditsRead } from "./data";
import { AUX_READS, isAdRoi, isAudits, NEEDS_REREAD } from "./replies";
import { createJoiner, type ReadScope } from "./scope";

interface AuditsOptions {
  force?: boolean;
  canContinue?: StillCurrent;
  /** What is on screen stays there until the reply. */
  quiet?: boolean;
}

export function createAnalyticsReads(scope: ReadScope) {
  const { data, host } = scope;
  const joined = createJoiner<boolean>();
  // Serves as the join key: a forced read raises it and so gets a key of its own, while unforced
  // reads share the latest one.
  let forcedAudits = 0;

  async function loadAdRoi(quiet: boolean): Promise<void> {
    // Taken before the request, so that the reply is judged by the month and context it was asked
    // for.
    const [month, canContinue, wipesIfDenied] = [scope.month(), scope.captureDirectorRead(), scope.watchForDenial()];
    try {
      const report = await scope.get(AUX_READS.adRoi(month), { canContinue });
      if (!canContinue()) return;
      if (!isAdRoi(report)) throw new Error(NEEDS_REREAD);
      data.dirAdRoi = report;
      data._directorDetailMonths.adRoi = month;
      delete data._directorSupplementErrors.adRoi;
    } catch (error) {
      // The denial check runs first, even for an outdated read. In either case the error is not
      // recorded and no repaint is asked for here.
      if (wipesIfDenied(error) || !canContinue()) return;
      data._directorSupplementErrors.adRoi = errorMessage(error, NEEDS_REREAD);
    }
    scope.repaint({ quiet });
  }

  async function readAudits(entry: AuditsRead): Promise<boolean> {
    const wipesIfDenied = scope.watchForDenial();
    try {
      const overview = await scope.get(AUX_READS.audits(entry.month), { canContinue: entry.current });
      if (!entry.current()) return false;
      // A well-formed overview of another month is refused too, or its figures would stand under
      // the wrong month.
      if (!isAudits(overview) || overview.month !== entry.month) throw new Error("Сервер не подтвердил месяц ревизий");
      data.dirAudits = overview;
      entry.status = "ready";
    } catch (error) {
      if (wipesIfDenied(error) || !entry.current()) return false;
      // A failed quiet read also clears the overview that had stayed on screen.
      data.dirAudits = null;
      entry.status = "error";
      entry.error = errorMessage(error, NEEDS_REREAD);
    }
    scope.tell("audits");
    return entry.status === "ready";
  }

  /** True when the overview was admitted. */
  function loadDirectorAudits({ force, quiet, canContinue = () => true }: AuditsOptions = {}): Promise<boolean> {
    const [month, isSameContext] = [scope.month(), host.capture()];
    const isWanted = () => isSameContext() && scope.month() === month && scope.view() === "analytics" && canContinue();
    if (!isWanted() || !scope.summary()) return Promise.resolve(false);
    if (force) forcedAudits += 1;
    // Must be worked out before the new entry replaces the old one, whose status it reads.
    const staysShown = quiet && data._dirAuditsRead?.current() && data._dirAuditsRead.status === "ready";
    // Refers to `entry` from the next line, so it may be called only after that; it stays false
    // until the callback below stores the entry.
    const current = (): boolean => data._dirAuditsRead === entry && isWanted();
    const entry: AuditsRead = { month, status: staysShown ? "ready" : "loading", error: "", current };
    return joined(String(forcedAudits), current, () => {
      data._dirAuditsRead = entry;
      if (!staysShown) data.dirAudits = null;
      scope.tell("audits");
      return readAudits(entry);
    });
  }

  return { loadAdRoi, loadDirectorAudits };
}
