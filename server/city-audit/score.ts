// The five blocks of the audit. A block without a finding scores 1, else as its gravest finding.
import type { AuditedCity, AuditIssue, CityAuditMetrics } from "../../contracts/city-audit";
import { AUDIT_PRIORITIES } from "../../lib/domain/director";

type Points = 1 | 2 | 3;

interface Finding extends AuditIssue {
  points: Points;
}

/** `bestPerHour` is the takings per hour of the network's best city. */
type Block = (metrics: CityAuditMetrics, bestPerHour: number) => Finding[];

const NO_FINDING: AuditIssue = {
  title: "Серьёзных отклонений нет",
  reason: "Все пять блоков в норме.",
  action: "Сохранить темп и сверить показатели через неделю.",
};

export const EARLY = "Месяц только начался: сбор, приток и концентрация ещё не оцениваются";

/**
 * Both bounds are inclusive, and the grave one is tested first, so it must not be below the
 * worrying one. With 10 and 25, a value of 9 gives 1, 10 gives 2 and 25 gives 3.
 */
function graded(value: number, worrying: number, grave: number): Points {
  if (value >= grave) return 3;
  return value >= worrying ? 2 : 1;
}

const efficiency: Block = ({ revenue, revenuePerHour }, bestPerHour) => {
  // Undefined revenue means not judged yet and must not pass for zero, hence the strict
  // comparison.
  if (revenue === 0) {
    const action = "Выяснить, почему нет выходов, и вывести людей на точки.";
    return [{ points: 3, title: "Нет сборов", reason: "В этом месяце город ничего не собрал.", action }];
  }
  if (revenuePerHour === undefined || !bestPerHour) return [];
  // With 750 an hour against a best of 1000 the lag is 25, which is already grave. The best city
  // itself lags 0, gets 1 point and so shows no issue.
  const lag = Math.round((1 - revenuePerHour / bestPerHour) * 100);
  return [
    {
      points: graded(lag, 10, 25),
      title: "Низкий сбор в час",
      reason: `Час работы приносит на ${lag}% меньше, чем в лучшем городе сети.`,
      action: "Разобрать слабые смены и поставить сильных фотографов в пиковые часы.",
    },
  ];
};

/**
 * Missing retention counts as 100, which is a loss of 0 and no finding. With 40% retained the loss
 * is 60 and scores 3. Likewise an undefined number of newcomers is not the same as none.
 */
const retention: Block = ({ newcomers, matureRetention5Pct: retained = 100 }) => [
  {
    points: graded(100 - retained, 30, 60),
    title: "Новички не закрепляются",
    reason: `До пятой смены дошли ${retained}% новичков прошлого месяца.`,
    action: "Закрепить за каждым новичком наставника и сразу назначить ему пять смен.",
  },
  {
    points: newcomers === 0 ? 2 : 1,
    title: "Нет притока новичков",
    reason: "В этом месяце не было ни одного первого дня.",
    action: "Назначить собеседования и вывести хотя бы одного новичка.",
  },
];

const concentration: Block = ({ topPointShare = 0, topPersonShare = 0 }) => [
  {
    points: graded(topPointShare, 40, 60),
    title: "Сбор держится на одной точке",
    reason: `Главная точка даёт ${topPointShare}% сбора.`,
    action: "Усилить вторую точку и проверить одну новую.",
  },
  {
    points: graded(topPersonShare, 20, 35),
    title: "Сбор держится на одном человеке",
    reason: `Лучший фотограф даёт ${topPersonShare}% сбора.`,
    action: "Поставить с ним в пару двух фотографов и передать его приёмы.",
  },
];

/**
 * The second measure is a fraction, not a percentage: 2 sleepers beside 6 people are 2 / 8 = 0.25,
 * which scores 2. The floor of 1 keeps an empty team from dividing 0 by 0.
 */
const discipline: Block = ({ openPastDays = 0, sleepers = 0, people = 0 }) => [
  {
    points: graded(openPastDays, 1, 3),
    title: "Дни остаются открытыми",
    reason: `Не закрыто прошедших дней: ${openPastDays}.`,
    action: "Закрыть прошедшие дни и закрывать каждый день в тот же вечер.",
  },
  {
    points: graded(sleepers / Math.max(1, sleepers + people), 0.25, 0.5),
    title: "Команда не выходит на смены",
    reason: `Сотрудников без смен за две недели: ${sleepers}.`,
    action: "Обзвонить спящих: вернуть в график или убрать из команды.",
  },
];

const leadership: Block = ({ leaderName }) => [
  {
    points: leaderName ? 1 : 3,
    title: "Нет руководителя",
    reason: "За результат города никто не отвечает.",
    action: "Назначить руководителя на вкладке «Зарплаты».",
  },
];

const BLOCKS = [efficiency, retention, concentration, discipline, leadership];

/** Until a week of the month is over, these say more about its few days than about the city. */
export function judgedEarly(metrics: CityAuditMetrics): CityAuditMetrics {
  // The named fields are dropped from a copy, so the blocks read them as undefined and raise
  // nothing over them. The caller's metrics stay whole.
  const { revenue, revenuePerHour, newcomers, topPointShare, topPersonShare, ...lasting } = metrics;
  return lasting;
}

export function scoreOf(metrics: CityAuditMetrics, bestPerHour: number) {
  const blocks = BLOCKS.map((block) => block(metrics, bestPerHour).filter(({ points }) => points > 1));
  // A block adds its gravest finding, not their sum, so the score runs from 5 to 15. Efficiency at
  // 3, concentration with findings of 2 and 3, and three quiet blocks make 3 + 3 + 1 + 1 + 1 = 9.
  const riskScore = blocks.reduce((sum, found) => sum + Math.max(1, ...found.map(({ points }) => points)), 0);
  // The sort is stable: findings of equal weight stay in the order of the blocks.
  const findings = blocks.flat().sort((first, second) => second.points - first.points);
  // What is not judged yet is not called fine.
  const none = metrics.revenue === undefined ? { ...NO_FINDING, reason: EARLY } : NO_FINDING;
  // The first priority whose bound is reached wins, so this relies on the list running from the
  // highest bound down.
  const { key, label } = AUDIT_PRIORITIES.find(({ from }) => riskScore >= from) ?? AUDIT_PRIORITIES[3];
  return {
    riskScore,
    riskMax: BLOCKS.length * 3,
    priority: { key, label },
    issues: findings.length ? findings.map(({ title, reason, action }) => ({ title, reason, action })) : [none],
  } satisfies Partial<AuditedCity>;
}
