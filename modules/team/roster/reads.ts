// The roster, and the two reads that only add to its cards. Neither of them holds the roster up or takes it away.
import type { LiveReloadContext } from "../../../contracts/live";
import type { Visit } from "../../../contracts/screen";
import type { SeasonalAnswer } from "../../../contracts/team";
import { waitAtMost } from "../../../lib/async";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { asRecords } from "../../../lib/parse";
import { mergePaints } from "../../../lib/screen/merged-paint";
import { createRead } from "../../../lib/screen/read";
import { createAssignees } from "../../../lib/screen/task-assignees";
import type { Team } from "../context";
import { parseRoster, parseSeasonalAnswer, parseStaffFigures } from "../replies";

const SEASONAL_LIMIT_MS = 3500;
const ROSTER_TRIES = 3;
const ANSWERS_WAIT_MS = 40;
const ABOVE_WAIT_MS = 1000;

export type TeamReads = ReturnType<typeof createReads>;

export function createReads({ host, repaint }: Team) {
  const painter = mergePaints(repaint);
  let above: Promise<unknown> | undefined;
  const inCity = (path: string, query = {}) => withQuery(path, { city: host.city.code(), ...query });

  const roster = createRead(host, {
    url: () => inCity("/api/employees"),
    parse: parseRoster,
    async complete(reply) {
      await waitAtMost(above, ABOVE_WAIT_MS);
      return reply;
    },
    paint(people) {
      // The other screens' suggestions learn of a colleague's changes only this way.
      if (people) globals.invalidateEmployeeRoster();
    },
    onNews: painter.soon,
    paintsOnOpening: true,
    tries: ROSTER_TRIES,
    failure: "Не удалось загрузить команду",
  });
  const seasonal = createRead(host, {
    url: () => inCity("/api/autumn-status"),
    parse: (reply) => asRecords(reply.items).map(parseSeasonalAnswer),
    onNews: painter.soon,
    paintsOnOpening: true,
    limitMs: SEASONAL_LIMIT_MS,
    failure: "Статус недоступен",
  });
  const figures = createRead(host, {
    url: () =>
      globals.canSeeAnalytics()
        ? inCity("/api/analytics/leaderboard", { month: host.city.businessDate().slice(0, 7) })
        : undefined,
    parse: parseStaffFigures,
    onNews: painter.soon,
    paintsOnOpening: true,
    failure: "Не удалось загрузить рейтинг",
  });

  const assignees = createAssignees(host, painter.soon);

  /** Whoever waits for the roster finds it on screen, with the answers if they are as good as here. */
  async function shown(read: Promise<boolean>, answers?: Promise<boolean>): Promise<boolean> {
    const isFresh = await read;
    await waitAtMost(answers, ANSWERS_WAIT_MS);
    painter.settle();
    return isFresh;
  }

  function readAll(how: "load" | "reload", visit: Visit): Promise<boolean> {
    const answers = seasonal[how](visit);
    void figures[how](visit);
    if (mayGiveTasks(host.state)) void assignees.load();
    return shown(roster[how](visit), answers);
  }

  return {
    roster,
    mayReceiveTasks: assignees.mayReceive,
    seasonal,
    figures,
    /** What stands above the people comes with them, and pushes none of them away. */
    open(visit: Visit, readAbove: Promise<unknown>): Promise<boolean> {
      above = readAbove;
      return readAll("load", visit);
    },
    /** After a write. */
    reload: (visit: Visit) => readAll("reload", visit),
    /** The figures are those of closed days, so they are asked for again only when no answer came. */
    refresh(context: LiveReloadContext): Promise<boolean> {
      if (!seasonal.status.loading) void seasonal.refresh(context);
      const { failure } = figures.status;
      if (failure && (failure.status === 0 || failure.status >= 500)) void figures.refresh(context);
      return shown(roster.refresh(context));
    },
    /** Nothing until the answers have come. Somebody whom they do not name has not answered. */
    answerOf(employeeId: string): SeasonalAnswer | undefined {
      const answers = seasonal.data;
      return (
        answers && (answers.find((known) => known.employeeId === employeeId) ?? parseSeasonalAnswer({ employeeId }))
      );
    },
    /** A read that left before this answer was saved is dropped. */
    keepAnswer(answer: SeasonalAnswer): void {
      seasonal.amend((answers) => [...answers.filter(({ employeeId }) => employeeId !== answer.employeeId), answer]);
      painter.now();
    },
  };
}
