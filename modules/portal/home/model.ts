// The board's record, and the rules that turn it into a status and signals.
import type {
  PortalDayDuel,
  PortalHomeShift,
  PortalMenteeItem,
  PortalPersonalPlan,
  PortalWeekStats,
} from "../../../contracts/portal-today";
import { sumOf } from "../../../lib/domain/money";
import { HOUR_MS } from "../../../lib/durations";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { pluralize } from "../../../lib/text";
import { fmtRub } from "../cabinet";
import { figureOf, parseDayDuel, parseMentees, parsePay, parsePersonalPlan, parseWeek } from "../figures";

/**
 * Built by parseHome from one reply. statusMeta picks a single status from it and buildAttention
 * derives the signals, so neither has to look at the raw reply again.
 */
export interface Home {
  /** Its plan and takings are those of the earnings, where those were read. */
  shift: PortalHomeShift;
  /** Absent when the earnings did not come. */
  earned?: number;
  duel?: PortalDayDuel;
  personalPlan?: PortalPersonalPlan;
  mentees: PortalMenteeItem[];
  /**
   * Selling is allowed only when the reply says literally true. Anything else, a missing section
   * included, reads as false.
   */
  addon: { canSell: boolean; reason: string };
  /** Unfinished ones. */
  tasks: { id: string; title: string; isOverdue: boolean; isReturned: boolean }[];
  /**
   * True as soon as the reply names at least one section error; which section failed is not kept.
   */
  hasFailedSections: boolean;
  /** Only a full read renews these two. */
  galleries: { title: string; expiresAt: number; sentBackCount: number }[];
  week?: PortalWeekStats;
}

/**
 * "check" goes with starting a new receipt, "checks" with looking at those already made. The two
 * differ by one letter and are easily swapped.
 */
export type BoardAction = "check" | "addon" | "tasks" | "shifts" | "galleries" | "stats" | "checks";

export interface Status {
  tone: string;
  label: string;
  title: string;
  action: BoardAction;
  actionLabel: string;
  icon: string;
}

/**
 * The tone does not rank a signal: its place in the list built by buildAttention does.
 */
export interface Signal {
  tone: "bad" | "warn";
  icon: string;
  title: string;
  text: string;
  action?: BoardAction;
  /** The task to open there. */
  task?: string;
}

/**
 * Statuses are lower-cased before the comparison, so entries here must be lower case. A status
 * that is not listed, an empty one included, leaves the task among the unfinished.
 */
const TERMINAL_TASKS = ["done", "cancelled", "canceled", "rejected", "void", "archived"];
/**
 * Inclusive: a trainee at exactly 30 minutes already counts as silent.
 */
const SILENT_TRAINEE_MIN = 30;
const EXPIRING_SOON_MS = 6 * HOUR_MS;
/**
 * Eight signals can apply at once; those beyond the fourth are dropped from the end.
 */
const MOST_SIGNALS = 4;

/**
 * Flags are compared with true, so a text such as "true" or a 1 does not switch them on. The
 * exception is a task's overdue mark, which is accepted under two names and by truthiness. A
 * gallery date that cannot be parsed becomes NaN, which fails both comparisons in buildAttention,
 * so such a gallery is not reported as expiring.
 */
export function parseHome(reply: Record<string, unknown>): Home {
  const [shift, earnings, addon] = [asRecord(reply.shift), asRecord(reply.earnings), asRecord(reply.addon)];
  // Needed only when the pay has no total of its own. With 5000 earned today and 800 for the
  // trainee, `earned` becomes 4200. If either figure is missing it stays undefined, so that an
  // unknown sum is not shown as a zero or as too large a one.
  const [withTrainersShare, trainersShare] = [
    figureOf(earnings.earnedToday),
    figureOf(asRecord(earnings.rate).trainee),
  ];
  const [gear, givenAway] = [asRecord(shift.gear), asRecord(shift.givenAway)];
  // Plan and revenue fall back to the shift's own figures only when those of the earnings are null
  // or undefined. A zero in the earnings is a real value and wins.
  return {
    shift: {
      exists: shift.exists === true,
      state: asText(shift.state) || "none",
      location: asText(shift.location),
      date: asText(shift.date),
      startTime: asText(shift.startTime),
      endTime: asText(shift.endTime),
      level: asText(shift.level),
      checksCount: figureOf(shift.checksCount),
      givenAway: { amount: asNumber(givenAway.amount), to: asText(givenAway.to) },
      plan: asNumber(asRecord(earnings.progress).planTarget ?? shift.plan),
      revenue: asNumber(earnings.shiftRevenue ?? shift.revenue),
      gear: { camera: asText(gear.camera), powerbank: gear.powerbank === true },
    },
    earned:
      parsePay(earnings.pay)?.total ??
      (withTrainersShare === undefined || trainersShare === undefined ? undefined : withTrainersShare - trainersShare),
    duel: parseDayDuel(earnings.duel),
    personalPlan: parsePersonalPlan(earnings.personalPlan),
    mentees: parseMentees(asRecord(reply.mentees)),
    addon: { canSell: addon.can_sell === true, reason: asText(addon.reason) },
    tasks: asRecords(asRecord(reply.tasks).tasks)
      .filter(({ status }) => !TERMINAL_TASKS.includes(asText(status).toLowerCase()))
      .map((task) => ({
        id: asText(task.id),
        title: asText(task.title),
        isOverdue: Boolean(task.overdue || task.is_overdue),
        isReturned: task.returned === true,
      })),
    hasFailedSections: Object.keys(asRecord(reply.sectionErrors)).length > 0,
    galleries: asRecords(asRecord(reply.galleries).galleries)
      .filter(({ status }) => status !== "deleted")
      .map(({ title, expiresAt, sentBackCount }) => ({
        title: asText(title),
        expiresAt: Date.parse(asText(expiresAt)),
        sentBackCount: asNumber(sentBackCount),
      })),
    week: isRecord(reply.week) ? parseWeek(reply.week) : undefined,
  };
}

/** `isAtPoint`: the shift's point, where it has one, stands in place of the title. */
const STATUSES = new Map<string, Status & { isAtPoint?: true }>([
  [
    "active",
    {
      tone: "live",
      label: "Смена идёт",
      title: "Рабочая смена",
      isAtPoint: true,
      action: "check",
      actionLabel: "Пробить чек",
      icon: "zap",
    },
  ],
  [
    "scheduled",
    {
      tone: "soon",
      label: "Смена готова",
      title: "Сегодня есть выход",
      isAtPoint: true,
      action: "check",
      actionLabel: "Пробить первый чек",
      icon: "play",
    },
  ],
  [
    "completed",
    {
      tone: "done",
      label: "Выход завершён",
      title: "Итоги смены",
      isAtPoint: true,
      action: "checks",
      actionLabel: "Посмотреть чеки",
      icon: "circle-check",
    },
  ],
  [
    "closed",
    {
      tone: "done",
      label: "День закрыт",
      title: "Итоги сохранены",
      action: "checks",
      actionLabel: "История чеков",
      icon: "lock-keyhole",
    },
  ],
  [
    "none",
    {
      tone: "idle",
      label: "Сегодня без выхода",
      title: "Выбери следующую смену",
      action: "shifts",
      actionLabel: "Записаться на смену",
      icon: "calendar-plus",
    },
  ],
]);

/**
 * Reached only by a state that has no entry in STATUSES. An empty state does not get here, since
 * parseHome has already turned it into "none".
 */
const UNKNOWN_STATUS: Status = {
  tone: "idle",
  label: "Смена не найдена",
  title: "Проверь расписание",
  action: "shifts",
  actionLabel: "Открыть смены",
  icon: "calendar-plus",
};

/** An exit that is only planned counts as a shift that is ready. */
export function statusMeta({ shift, personalPlan }: Home): Status {
  // A plan counts only while there is no real shift and the day is not closed; otherwise its rows
  // could present a closed day as ready to start.
  const rows = personalPlan?.available && !shift.exists && shift.state !== "closed" ? personalPlan.rows : [];
  // The first row still in force decides. Rows that are excluded, cancelled or replaced are passed
  // over, and with none left the shift's own state is used.
  const planned = rows.find(({ excluded, status }) => !excluded && status !== "cancelled" && status !== "replaced");
  // With state "none" and one valid row at «Парк», the lookup key becomes "scheduled", so the
  // board offers the first receipt under the title «Парк» and not the sign-up for a shift.
  const status = STATUSES.get(planned ? "scheduled" : shift.state);
  const point = planned ? planned.locationName : shift.location;
  // The point replaces the title only for entries marked isAtPoint, and only when it is not empty.
  // "closed" and "none" keep their own titles even if the shift has a location.
  return status ? { ...status, title: (status.isAtPoint && point) || status.title } : UNKNOWN_STATUS;
}

/**
 * Gives an empty string for an empty list, which tasksText relies on to tell that nothing was
 * returned.
 */
const titlesOf = (records: readonly { title: string }[]) => records.map(({ title }) => title).join(" · ");

/** What came back is named: whoever has handed it in takes it for done. */
function tasksText(tasks: Home["tasks"]): string {
  const overdue = tasks.filter(({ isOverdue }) => isOverdue).length;
  const returned = titlesOf(tasks.filter(({ isReturned }) => isReturned));
  // With «Отчёт» returned and two tasks overdue this reads «Вернули на доработку: Отчёт · 2
  // просрочено». With none overdue the second part is the number 0, which filter(Boolean) removes
  // before the join.
  if (returned)
    return [`Вернули на доработку: ${returned}`, overdue && `${overdue} просрочено`].filter(Boolean).join(" · ");
  return overdue ? `${overdue} просрочено — открой и закрой главное` : "Есть поручения от руководителя";
}

/**
 * Network state and time are passed in, so the same input gives the same list. The order of the
 * entries is their priority. Offline, with failed sections, receipts given away and no camera, the
 * four places are taken and even overdue tasks are not shown.
 */
export function buildAttention(home: Home, { isOnline, now }: { isOnline: boolean; now: number }): Signal[] {
  const { shift, tasks } = home;
  const sentBack = home.galleries.filter(({ sentBackCount }) => sentBackCount > 0);
  // Counts frames, not galleries: two galleries with 2 and 3 sent back give 5, while the signal's
  // text names both galleries.
  const photos = sumOf(sentBack, ({ sentBackCount }) => sentBackCount);
  const silent = home.mentees.filter(({ ended, sinceMin }) => !ended && sinceMin >= SILENT_TRAINEE_MIN);
  // A gallery that ends exactly now is already out, and one with exactly six hours left is still
  // in.
  const expiring = home.galleries.filter(
    ({ expiresAt }) => expiresAt > now && expiresAt - now <= EXPIRING_SOON_MS,
  ).length;
  // Each entry is either a signal or false, which keeps the conditions in the order of priority.
  // The tasks entry points at the first returned task, and has no task to open when none was
  // returned.
  const signals: (Signal | false)[] = [
    !isOnline && {
      tone: "bad",
      icon: "wifi-off",
      title: "Нет сети",
      text: "Чеки сохранятся в очереди и уйдут после подключения",
    },
    home.hasFailedSections && {
      tone: "bad",
      icon: "cloud-alert",
      title: "Часть данных не обновилась",
      text: "Деньги не подменены нулями — попробуем ещё раз автоматически",
    },
    shift.givenAway.to !== "" && {
      tone: "warn",
      icon: "receipt",
      title: `Чеки на ${fmtRub(shift.givenAway.amount)} записаны на другого`,
      text: `${shift.givenAway.to}. Если это ошибка, скажи руководителю`,
      action: "checks",
    },
    shift.exists &&
      !shift.gear.camera && {
        tone: "warn",
        icon: "camera",
        title: "Не указана камера",
        text: "Выключи «Пульт смены» в профиле и заполни снаряжение или попроси руководителя",
      },
    tasks.length > 0 && {
      tone: tasks.some(({ isOverdue }) => isOverdue) ? "bad" : "warn",
      icon: "list-checks",
      title: `${tasks.length} ${pluralize(tasks.length, "задача", "задачи", "задач")}`,
      text: tasksText(tasks),
      action: "tasks",
      task: tasks.find(({ isReturned }) => isReturned)?.id,
    },
    photos > 0 && {
      tone: "warn",
      icon: "images",
      title: `Переснять или поправить: ${photos} ${pluralize(photos, "кадр", "кадра", "кадров")}`,
      text: titlesOf(sentBack),
      action: "galleries",
    },
    silent.length > 0 && {
      tone: "warn",
      icon: "timer-reset",
      title: `ПД без чека: ${silent.length}`,
      text: silent
        .slice(0, 2)
        .map(({ name }) => name)
        .join(" · "),
    },
    expiring > 0 && {
      tone: "warn",
      icon: "gallery-horizontal-end",
      title: `${expiring} ${pluralize(expiring, "галерея истекает", "галереи истекают", "галерей истекают")}`,
      text: "Скачай или предупреди клиента",
      action: "galleries",
    },
  ];
  // The false entries must go before the cut, or they would use up places among the four.
  return signals.filter((signal) => signal !== false).slice(0, MOST_SIGNALS);
}
