/*
 * Draws the panel of things to check on the days tab. Candidates are gathered in a fixed order of
 * weight from the source check, the calendar's counts and the month's statistics; those that don't
 * apply fall out, and the first few that remain become rows. The view brings the figures, but the
 * source check is asked of the analysis at the moment of the call, so the panel can change while
 * the view stays the same.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { daysText } from "../../../lib/domain/counts";
import { formatDayShort } from "../../../lib/domain/dates";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { countPast } from "../month/stats";
import type { DaysView } from "./view";
import { coverageText, moneyText } from "./words";

const SHOWN = 3;

interface Finding {
  tone: Tone;
  icon: string;
  title: string;
  text: string;
  canRetry?: boolean;
}

/**
 * A result that is held wins over a failure: once the check has answered, only its orphan count
 * matters, and zero gives no finding. Without a result, a failure offers a retry, and anything
 * else counts as still pending.
 */
function sourcesFinding({ analysis }: DaysView): Finding | undefined {
  const consistency = analysis.insights()?.checks.consistency;
  if (consistency) {
    if (!consistency.orphanCount) return undefined;
    const text = "Проверь исходные чеки в предупреждении выше.";
    return { tone: "warn", icon: "receipt", title: "Есть чеки без выхода", text };
  }
  if (analysis.insightsStatus().failure) {
    const text = "Итоги дней доступны.";
    return { tone: "warn", icon: "cloud-off", title: "Не удалось проверить источники", text, canRetry: true };
  }
  const text = "Итоги дней загружены; сверка чеков ещё не завершена.";
  return { tone: "info", icon: "clock-3", title: "Сверка источников ещё не готова", text };
}

/** The most important first. */
function findingsOf(view: DaysView): Finding[] {
  const { sheet, stats, calendar } = view;
  const found: (Finding | undefined | false)[] = [sourcesFinding(view)];
  const idle = countPast(calendar, "idle", sheet.todayDate);
  const unknown = countPast(calendar, "unknown", sheet.todayDate);
  const { missing, invalid } = stats.coverage;
  // The order decides what is cut. With orphan receipts, two idle days, a worst day and missing
  // hours, the first three are shown and the hours are left out.
  found.push(
    idle > 0 && {
      tone: "warn",
      icon: "moon",
      title: `${daysText(idle)} без выходов`,
      text: "Проверь, это плановый простой или потерянная смена.",
    },
    stats.worst !== undefined && {
      tone: "bad",
      icon: "trending-down",
      title: `Ниже других закрытых дней · ${formatDayShort(stats.worst.date)}`,
      text: `${moneyText(stats.worst.takings)} при среднем дне ${moneyText(stats.mean)}.`,
    },
    missing + invalid > 0 && {
      tone: "warn",
      icon: "clock-alert",
      title: "Не всё время учтено",
      text: coverageText(stats.coverage),
    },
    unknown > 0 && {
      tone: "info",
      icon: "calendar-off",
      title: `${daysText(unknown)} без данных`,
      text: "Отсутствие записи не считается подтверждённым простоем.",
    },
  );
  // Filtered before it is cut, so that a candidate that does not apply takes up none of the
  // places.
  const findings = found.filter((each) => each !== undefined && each !== false).slice(0, SHOWN);
  if (findings.length > 0) return findings;
  // Reached only when the source check has answered without orphans, since a pending or failed
  // check is itself a finding.
  const text = "Месяц выглядит ровно. Можно перейти к деталям по точкам и людям.";
  return [{ tone: "good", icon: "circle-check", title: "Критичных сигналов нет", text }];
}

export function attentionHtml(view: DaysView): Html {
  const rows = findingsOf(view).map(
    ({ tone, icon: name, title, text, canRetry }) => html`<li>${icon(name, toneClass(tone))}<div>
      <strong>${title}</strong><p class="note">${text}</p>
      ${canRetry && buttonHtml({ label: "Повторить", icon: "refresh-cw", isSmall: true, marks: { "data-sources-retry": true } })}
    </div></li>`,
  );
  return panelHtml({
    title: "Что проверить",
    icon: "list-checks",
    body: html`<ul class="analysis-findings">${rows}</ul>`,
  });
}
