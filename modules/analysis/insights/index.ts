// «Инсайты»: what stands behind the month. Its figures are the whole city's, whatever «Дни» is filtered by.
import type { Html } from "../../../contracts/html";
import { flip } from "../../../lib/dom/delegate";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml, noticeHtml, panelHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import type { Analysis, Tab } from "../context";
import type { MonthSheet } from "../month/sheet";
import { type MonthStats, statsOf } from "../month/stats";
import { checkSizesHtml, comparisonHtml, economyHtml, goalHtml, recordsHtml } from "./money";
import { monthHtml } from "./month";
import { pointsHtml, stabilityHtml, teamHtml } from "./people";
import { type Section, sectionHtml, sectionNavHtml, storedSections, storeSections } from "./sections";
import { pairsHtml, weekdaysHtml, weeksHtml } from "./time";
import "./insights.css";

const FAILED = "Не удалось загрузить данные";

function emptyMonthHtml(month: string): Html {
  const text = "Выбери другой месяц или город.";
  return html`<div class="panel">${emptyHtml({ icon: "calendar-off", title: `За ${monthLabelRu(month)} данных нет`, text })}</div>`;
}

/**
 * The set of open sections lives as long as the tab and is shared by the painting and the click
 * handlers. The handlers change it, store it and ask for a repaint; everything else is read from
 * `analysis` again at each painting, so no figures are kept here.
 */
export function createInsights(analysis: Analysis): Tab {
  const open = storedSections();

  // The economy needs just the month's sheet, so it is shown even without the insights; the other
  // panels here wait for them.
  function moneyPanels(sheet: MonthSheet, stats: MonthStats): (Html | false)[] {
    const insights = analysis.insights();
    if (!insights) {
      // A placeholder stands in while the insights are loading. After a failure there is none,
      // because `contentHtml` shows a notice with a retry button instead.
      const isAwaited = Boolean(analysis.insightsStatus().loading);
      return [economyHtml(sheet, stats), isAwaited && html`<div class="panel">${skeletonHtml(5)}</div>`];
    }
    return [
      goalHtml(insights),
      comparisonHtml(insights),
      economyHtml(sheet, stats),
      checkSizesHtml(insights),
      recordsHtml(insights),
    ];
  }

  /** A month before that cannot be read, or has no exits, leaves the comparison out. */
  function changesSince(sheet: MonthSheet): (Html | false)[] {
    const previous = analysis.previousSheet();
    // The loading note is for the first read. While an earlier sheet is at hand, it stays on
    // screen during a new read.
    if (!previous && analysis.previousStatus().loading) {
      const body = html`<p class="note">Загружаю прошлый месяц…</p>`;
      return [panelHtml({ title: "Точки · месяц к месяцу", icon: "map-pin", body })];
    }
    // A missing list and an empty one count alike, and both months need point shifts: without a
    // base, every point would look new.
    if (!sheet.pointShifts?.length || !previous?.pointShifts?.length) return [];
    return [pointsHtml(sheet, previous.pointShifts), teamHtml(sheet, previous.shifts ?? [])];
  }

  function sectionsOf(sheet: MonthSheet, stats: MonthStats): Section[] {
    return [
      {
        id: "money",
        title: "Деньги",
        icon: "wallet",
        hint: "цель, сравнение, экономика, чеки и рекорды",
        // Passed as a function, so building the list of sections does not yet build their panels.
        panels: () => moneyPanels(sheet, stats),
      },
      {
        id: "people",
        title: "Люди",
        icon: "users",
        hint: "кто стабилен, кто пришёл и кто пропал",
        panels: () => [stabilityHtml(sheet), ...changesSince(sheet)],
      },
      {
        id: "time",
        title: "Время",
        icon: "clock-3",
        hint: "недели, дни недели и лучшие связки",
        panels: () => [weeksHtml(sheet), weekdaysHtml(stats), pairsHtml(sheet)],
      },
    ];
  }

  function contentHtml(sheet: MonthSheet): Html {
    // Worked out once per painting and shared by the month's summary, the economy and the
    // weekdays, so that they agree.
    const stats = statsOf(sheet.days, sheet.todayDate);
    // A failed read is reported only when there are no insights at all. If earlier ones are still
    // held, they remain in view without a notice.
    const hasFailed = !analysis.insights() && Boolean(analysis.insightsStatus().failure);
    const retry = buttonHtml({
      label: "Повторить",
      icon: "refresh-cw",
      isSmall: true,
      marks: { "data-insights-retry": true },
    });
    const sections = sectionsOf(sheet, stats);
    return html`${sectionNavHtml(sections)}${sheet.days.length > 0 ? monthHtml({ sheet, stats, previous: analysis.previousSheet(), pace: analysis.insights()?.trendPct ?? null }) : emptyMonthHtml(sheet.month)}
      ${hasFailed && noticeHtml({ text: FAILED, icon: "cloud-off", tone: "warn", actions: retry })}
      ${sections.map((section) => sectionHtml(section, open.has(section.id)))}`;
  }

  // Bound once, when the tab is created, not with each painting; otherwise one click would be
  // handled several times.
  bindActions(analysis.host, analysis.page, {
    click: {
      "insights-retry": analysis.reloadInsights,
      "insights-section"(id, _summary, event) {
        // The painting folds and unfolds it, not the browser.
        event.preventDefault();
        flip(open, id);
        storeSections(open);
        analysis.repaint();
      },
      "insights-jump"(id) {
        // Added, not flipped: a jump to a section that is already open must not close it.
        open.add(id);
        storeSections(open);
        analysis.repaint();
        // Looked up after the repaint has been asked for, since the section has to be unfolded to
        // be worth scrolling to. An id without a section leaves the page where it is.
        const section = analysis.page.querySelector(`.insights-section[data-key="${id}"]`);
        section?.scrollIntoView({ behavior: "smooth", block: "start" });
      },
    },
  });

  return {
    id: "insights",
    comparesMonths: true,
    label: "Инсайты",
    paint(place) {
      const sheet = analysis.sheet();
      // Until there is a sheet the place is painted empty, which also clears whatever stood there
      // before.
      patch(place, sheet ? contentHtml(sheet) : html``);
    },
  };
}
