// What a projection may keep besides the labelled fields.

import type { ReadFamily } from "./policy";
import { words } from "./words";

/**
 * A family may be absent, so a lookup here can give undefined. The academy has no entry in either
 * table and uses the two separate lists at the end.
 */
type ByFamily = Readonly<Partial<Record<ReadFamily, ReadonlySet<string>>>>;

/**
 * Field names allowed within one family only. They add to the labelled fields and do not replace
 * them: a chat message's body is missing here, yet the projection of a chat search keeps it.
 * Adding a name lets that field into saved copies for the whole family, so personal data such as a
 * phone number must stay out.
 */
export const extraFields: ByFamily = {
  hiringV2: words(`candidateName displayName alternateContact scheduledLocal businessDate timezone meetingStatus
    attendanceStatus decisionStatus pathStatus pdScheduledDate decisionDueAt decisionComment sourceTitle
    referrerName plannedConductor legacyStatus version nextAction dueAt goalType targetCount actualCount
    problemCount caseType severity resolved totalCount nextCursor matchedCount attendedCount hiredCount
    noShowCount conversionRate`),
  arena: words(`employeeName cityTitle period xp level levelTitle levelEmoji levelProgress nextAt toNext wins losses
    draws streak leagueName badgeCode achievementCode participantsCount challengerName opponentName
    winnerName startsOn endsOn startedAt finishedAt rewardXp currentValue targetValue progressPercent
    seasonTitle practice description emoji floor next progress max current longest lastDate
    bestShiftMinor bestShiftRub code label desc unlockedAt have need pct employee employee_id level_code avgPerExit
    avgCheck maxCheck bestDay activeDays careerRevenue badgeCount tier icon value unlocked employees marathonDays
    citiesCount fieldSize isTop hero netWinnings decade all`),
  chat: words("authorName roomTitle createdAt editedAt deletedAt"),
  posts: words("createdAt updatedAt createdByName decidedByName decidedAt decisionNote photoCount pendingCount"),
  galleries: words(`cityTitle photoCount galleryCount selectedCount reshootCount reviewedCount averageRating expiresAt
    createdAt workflowStatus workflowUpdatedAt`),
  goals: words("cityCode mtdActual projected projectedDecade pct hit"),
  director: words(`displayName cityCode leaderSalary leaderSalaryBase leaderSalaryPaid leaderSalaryDue leaderSalaryDays
    baseRegionalSalary regionalDirectorSalary cityDuelAdjustment opening revCur revPrev dRev ad ratio
    adMonth selectedDate monthGoal forecastRevenue salaryForecast planPct daysInMonth passedDays
    mixedCurrency oborot baseOborot chistaya dirExpense`),
};

/**
 * Names shared by all families for values that hold further data, as tasks holds a list. The names
 * decade1 to decade3 come from the projection itself: targets {1: 10} turns into decade1 with
 * target 10, and that result must come through a second reduction unchanged.
 */
export const containers =
  words(`tasks items rows openSlots events assignees targets templates recurring reminders notes folders documents
  employees equipment inventory cities city shifts slots availability history days leads interviews
  sources recruiters summary stats totals total average decade1 decade2 decade3 report payroll payouts
  earnings mentees results data entries checklist categories ratings funnel note document employee
  shift day home current previous weeks points expenses leaderboard metrics series trends insights
  audits matrix`);

/**
 * Container names that count only within their family. Some arena names, such as current,
 * progress, level and employee, stand here and among the extra fields too, so both a plain value
 * and a nested object are provided for. A listed name is no promise that the data stays: a
 * director summary in mixed currencies keeps its currencyBuckets and loses its totals.
 */
export const extraContainers: ByFamily = {
  hiringV2: words(`overview quality goals blockers analytics candidate candidates attempt attempts stages counters
    funnel timeline groups totals metrics counts problemCases current previous daily series points
    conductors sources owners problems`),
  arena: words(`profile leaderboard leaderboardMemes awardRows achievements badges roles duels current history
    seasons champions archive league participants tower floors steps quests streak score reward
    statistics employee manager items rows totals leaders groups level records locked progress thresholds card leader
    last`),
  chat: words("items rooms people lastMessage reply root"),
  posts: words("post"),
  galleries: words("galleries photographers"),
  goals: words("sbor exits"),
  director: words("byCity regional regionalPayroll groups currencyBuckets leaders leaderCandidates monthly controls"),
};

/**
 * Replies from these paths are tables of headers and rows of cells. Their columns are chosen by
 * header text, so a header outside the set below goes together with its cell in each row.
 */
export const tablePaths = words("/api/analysis /api/points-analysis /api/staff-analysis");

/** The server's own column headers, compared as they are spelled. */
export const tableHeaders: ReadonlySet<unknown> = new Set([
  // Without it the names of the points' and the people's sheets would move to the first column, which shows places.
  "№",
  "ФИО",
  "Точка",
  "Выходы",
  "Средний сбор",
  "Общий сбор",
  "Сбор/Ч",
  "₽/час",
  "ЗП",
  "Время работы",
  "Комментарий",
  "ЗП общая",
  "средняя ЗП",
  "Время работы общее",
  "Среднее время работы",
  "Дата",
  "Выходов",
  "0",
  "П",
  "Н",
  "Ш",
  "СШ",
  "ПРО",
  "Учтённые часы",
  "Сбор всего",
  "ЗП начислено",
  "ЗП стажировщики",
  "Читым в кассу(не отправка)",
  "Сред. сбор/ч",
  "₽/выход",
  "Сред. ЗП/ч",
  "Max сбор",
  "Макс ЗП",
  "СП",
]);

/**
 * The academy's own list of plain fields. Neither answer nor correct is in it, and a lesson's
 * answer is dropped from its copy. The mark offlineMediaUnavailable is added by the projection
 * when it removes a lesson's media, and it has to survive when the copy is reduced again. Names
 * such as lessons, tests and progress are also containers below.
 */
export const academyScalars =
  words(`ok preview id code title kind rank badgeCode roleCode read locked passed bestPercent ord moduleId
  body contentType qtype text name pointsAward passPercent completed total progress lessons tests
  lessonsRead testsPassed totalLessons totalTests xp level levelTitle levelEmoji levelProgress nextAt
  toNext current longest lastActiveDate freezesAvailable freezes target done rewardXp scope issuedAt
  lessonId moduleTitle learners totalLearners started finished count position month date points
  rankTitle offlineMediaUnavailable weeklyXp place isMe awards daysLeft seasonStart seasonEnd`);

/**
 * Questions and options are listed so that a test can be kept with its texts. Marks of the right
 * answer belong in neither academy list; a test whose options carry them in an unknown shape is
 * refused whole.
 */
export const academyContainers =
  words(`modules module lessons lesson tests test questions results profile badges roles streak quest
  certificates continueLesson league rows items leaderboard leaders me stats progress overview options
  certificate certificateOwner`);
