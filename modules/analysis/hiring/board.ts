// What the period has brought, and where candidates are lost.

import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { citiesText } from "../../../lib/domain/counts";
import { formatNumber } from "../../../lib/domain/money";
import { asFigure, asNumber, asNumbers, asText } from "../../../lib/parse";
import { type Fact, factsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { emptyHtml, noticeHtml, panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import { toneClass } from "../../../lib/screen/look/tone";
import { pluralize } from "../../../lib/text";
import { peopleHtml } from "./people";
import { type Counters, type HiringReport, hasMarks } from "./report";
import { reviewHtml } from "./review";
import { sourcesHtml } from "./sources";

/** Rates are the server's own: without a base there is none. */
const rateText = (rate: unknown) => `${asFigure(rate) ?? "—"}%`;

/** The words stand once, and are heard with each figure. */
function deltaHtml(current: unknown, previous: unknown, isFirst: boolean): Html {
  const [now, before] = [asFigure(current), asFigure(previous)];
  // Without a readable figure on both sides nothing is drawn, since a missing period counted as
  // zero would look like growth.
  if (now === null || before === null) return html``;
  const change = now - before;
  // More always counts as good here, so a counter where a rise is bad would need its own tone.
  // Going from 5 to 8 gives "+3" in the good tone, and an unchanged figure is a muted 0 without a
  // plus.
  const tone = change === 0 ? "muted" : change > 0 ? "good" : "bad";
  return html`<b class="${toneClass(tone)}">${change > 0 && "+"}${formatNumber(change)}</b> <span class="${!isFirst && "sr-only"}">к прошлому периоду</span>`;
}

/** What has become of those of the stage before. */
function lossesOf({ stages }: HiringReport, code: string): (string | false)[] {
  // A code the report does not list gives -1, and the first stage has no neighbour before it. Both
  // cases read undefined from the array and end in the empty list below, so such a row simply has
  // no loss text.
  const place = stages.findIndex((stage) => stage.code === code);
  const [before, stage] = [stages[place - 1], stages[place]];
  if (!before || !stage) return [];
  const { count, ahead, unmarked } = asNumbers(stage, ["count", "ahead", "unmarked"]);
  // People who are still ahead of the stage, or whose outcome nobody marked, are not losses. With
  // 100 before, 60 counted, 10 ahead and 5 unmarked, 25 are lost. The floor of zero covers a stage
  // that holds more people than the one before it.
  const lost = Math.max(0, asNumber(before.count) - count - ahead - unmarked);
  // Parts that do not apply stay false and are filtered out by funnelHtml before the parts are
  // joined.
  return [
    lost ? formatNumber(-lost) : "без потерь",
    ahead > 0 && `ещё впереди ${ahead}`,
    unmarked > 0 && `без исхода ${unmarked}`,
  ];
}

/** The screen's picture: how many of the candidates have come how far. */
function funnelHtml(report: HiringReport): Html {
  const { summary, compared, before, rates, hasManualMarks, largestDrop } = report;
  // The report must both offer the marks and carry all four of them as counts. flowHtml applies
  // the same condition, so the two panels agree on whether marks can be shown.
  const isMarked = hasManualMarks && hasMarks(summary);
  const fromLeads = asNumber(summary.fromLeads);
  const origins = `${fromLeads} ${pluralize(fromLeads, "лид", "лида", "лидов")} · ${asNumber(summary.directInterviews)} сразу на собес`;
  // This rate is taken from the stage list, unlike those of the other steps, which come from
  // rates.
  const started = report.stages.find(({ code }) => code === "firstShift")?.conversionFromPreviousPct;
  // The first element does three jobs: it picks the counter in the summary and in both compared
  // periods, becomes the row's data-key, and is looked up as a stage code by lossesOf. Renaming
  // one therefore breaks more than the label. Whatever follows the detail is appended to the note
  // after the losses.
  const steps: readonly [counter: keyof Counters, label: string, detail: string, ...meaning: string[]][] = [
    ["candidates", "Кандидаты", origins],
    ["interviews", "Собеседования", `${rateText(rates.candidateToInterviewPct)} кандидатов`],
    ["showed", "Пришли", `${rateText(rates.showPct)} явка`],
    ["hired", "Наняты", `${rateText(rates.hirePct)} от пришедших`],
    ["manualFirstExitAttended", "Вышли · отметка", "Ручная отметка, не факт смены"],
    [
      "firstShift",
      "Фактический первый выход",
      `${rateText(started)} от нанятых`,
      "Принятая смена или чек",
      "явная связь сотрудника",
    ],
    ["fiveShifts", "Дошли до 5 смен", `${rateText(rates.fiveShiftsPct)} от первого фактического выхода`],
    ["retained30d", "30 дней", `${rateText(rates.retained30dPct)} зрелых когорт`],
  ];
  const rows = steps.map(([counter, label, detail, ...meaning], place) => {
    const isMark = counter === "manualFirstExitAttended";
    // Only the row of manual marks can be unknown. It then shows a dash over an empty meter,
    // because a zero would claim that nobody came.
    const isKnown = !isMark || isMarked;
    const value = isKnown ? asNumber(summary[counter]) : 0;
    // The marks need a complete set in the earlier period too, otherwise the change would be
    // measured against answers that were never collected.
    const isCompared = isKnown && (!isMark || hasMarks(before));
    // Each meter is drawn against all candidates, so the bars share one scale down the funnel. The
    // loss in the note is counted from the neighbouring stage instead: 30 hired of 120 candidates
    // fill a quarter, whatever the number who showed up.
    return html`<li data-key="${counter}">
      <span>${label}</span>
      ${meterHtml({ value, of: asNumber(summary.candidates), tone: isMark ? "muted" : "info", size: "thick" })}
      <b class="figure">${isKnown ? value : "—"}</b>
      <span class="note">${isCompared && deltaHtml(compared[counter], before[counter], place === 0)}</span>
      <span class="note">${dotted([detail, ...lossesOf(report, counter), ...meaning].filter(Boolean))}</span>
    </li>`;
  });
  // The foot appears only when the report names a largest drop. Its count is negated, so 12 people
  // lost read as a negative figure, like the losses in the rows.
  return panelHtml({
    title: "Честная воронка",
    icon: "funnel",
    note: "конверсия между соседними этапами",
    isWide: true,
    body: html`<ol class="hiring-funnel">${rows}</ol>`,
    foot:
      largestDrop &&
      html`<span>Главный провал: <b>${asText(largestDrop.fromLabel)} → ${asText(largestDrop.toLabel)}</b></span><b class="tone-bad">${formatNumber(-asNumber(largestDrop.lost))}</b>`,
  });
}

function networkHtml({ cityCount, averages, rates }: HiringReport["network"]): Html | false {
  const parts = [
    `${asNumber(averages.candidates)} кандидата`,
    `${asNumber(averages.interviews)} собеседования`,
    `${asNumber(averages.hired)} найма на город`,
    `явка ${rateText(rates.showPct)}`,
    `найм ${rateText(rates.hirePct)}`,
  ];
  const text = html`<strong>Среднее по сети · ${citiesText(cityCount)}</strong> <span class="note">${parts.join(" · ")}</span>`;
  // Of a single city it would only repeat the figures above.
  return cityCount > 1 && noticeHtml({ icon: "network", text, isBrief: true });
}

/** The ordinary flow of leads and interviews: their statuses of today, whatever became of the people since. */
function flowHtml({ summary, hasManualMarks }: HiringReport): Html {
  const isMarked = hasManualMarks && hasMarks(summary);
  // The counter name is checked against Counters, so a misspelt one fails to compile instead of
  // showing an empty figure.
  const fact = (label: string, counter: keyof Counters): Fact => [label, formatNumber(asNumber(summary[counter]))];
  const group = (title: string, facts: readonly Fact[], rest?: Html) =>
    html`<section><h4 class="caption">${title}</h4>${factsHtml(facts)}${rest}</section>`;
  const unlinked = asNumber(summary.unknownHireLink);
  const contradictory = [asFigure(summary.unknownLeadStatus), asFigure(summary.unknownInterviewStatus)];
  // Both figures have to be readable before the remark is made, and at least one must differ from
  // zero: 0 and 2 show it, while 0 and 0, or a missing figure beside 2, do not.
  const isContradictory = !contradictory.includes(null) && contradictory.some(Boolean);
  // Without usable marks the group keeps its title but lists no facts, and says that the metric is
  // unavailable rather than showing zeros.
  const marksOfExit = isMarked
    ? group(
        "Отметка первого выхода",
        [fact("Вышли (отметка)", "manualFirstExitAttended"), fact("Не вышли (отметка)", "manualFirstExitNoShow")],
        html`<p class="note">Нет отметки / неизвестно: ${asNumber(summary.manualFirstExitUnknown)}</p>`,
      )
    : group("Выход после собеседования · отметки", [], html`<p class="note">Метрика недоступна для этих данных</p>`);
  return panelHtml({
    title: "Обычный Найм · текущие статусы",
    icon: "list-checks",
    note: "Реальные лиды и собеседования · люди по явным связям",
    body: html`<div class="hiring-flow">
        ${group("Лиды", [
          fact("Новые", "leadNew"),
          fact("Перезвонить", "leadCallback"),
          fact("Не ответили", "leadNoAnswer"),
          fact("Отказались", "leadRefused"),
          fact("Записаны", "leadScheduled"),
        ])}
        ${group("План собеседований", [
          fact("Запланированы", "planned"),
          fact("Подтверждены", "confirmed"),
          fact("Отменены", "cancelled"),
        ])}
        <div class="stack">${group("Результат собеседования", [fact("Пришли", "showed"), fact("Не пришли", "noShow")])}${marksOfExit}</div>
      </div>
      <div class="hiring-notes note">
        <p>Ручные отметки первого выхода — это ответы, а не факт смены, начисление зарплаты или подтверждение работы. Факт появляется по принятой смене или чеку с явной связью сотрудника.</p>
        <p>Исторические решения и значения сохранены. Неизвестные и противоречивые исходы не трактуются.${
          unlinked > 0 && html` <b>Нужно связать с сотрудником: ${unlinked}.</b>`
        }</p>
        ${isContradictory && html`<p>Одновременные противоречивые записи показаны как неопределённые, без выбора по имени.</p>`}
      </div>`,
  });
}

function emptyBoardHtml(report: HiringReport): Html {
  const [title, text] = ["За выбранный период лидов и собеседований нет", "Проверь город или период выше"];
  // Money can have been spent on hiring although nobody came.
  return html`<div class="panel">${emptyHtml({ icon: "users", title, text })}</div>${report.sources.length > 0 && sourcesHtml(report)}`;
}

export function boardHtml(report: HiringReport, mayLink: boolean): Html {
  // Candidates alone decide this. With none, the funnel, statuses, network average, people and
  // review list are all left out, even if another counter holds a figure.
  const isEmpty = !asNumber(report.summary.candidates);
  // On a phone it folds, unless it explains why there is nothing.
  const banner = noticeHtml({
    text: html`<strong>Новая статистика с 15 августа 2026</strong> <span class="${classes("note", !isEmpty && "folds")}">Старые лиды и собеседования сохранены, но не входят в эти показатели.</span>`,
    isBrief: true,
  });
  if (isEmpty) return html`${banner}${emptyBoardHtml(report)}`;
  return html`${banner}
    ${panelGridHtml([funnelHtml(report), flowHtml(report)])}
    ${networkHtml(report.network)}
    ${sourcesHtml(report)}
    ${peopleHtml(report)}
    ${reviewHtml(report.needsReview, mayLink)}`;
}
