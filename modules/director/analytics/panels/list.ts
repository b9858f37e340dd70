/*
 * Gathers the analytics panels into one ordered table of keys, titles and renderers. Each renderer
 * takes the same model and returns either markup or nothing, so whoever walks the table can treat
 * all panels alike. The table holds no state and works nothing out itself; the figures are
 * computed when a renderer is called.
 */
import type { Html } from "../../../../contracts/html";
import type { Analytics } from "../model";
import { adPaybackHtml } from "./ad-payback";
import { cityShiftHtml, concentrationHtml, idleCostHtml } from "./cities";
import { decadesHtml, monthCompareHtml } from "./comparisons";
import { monthHeatPanelHtml, recordsHtml, trajectoryHtml, weekdaysHtml } from "./days";
import { expenseStructureHtml, monthsTrendHtml } from "./months";
import { stockTakesHtml } from "./stock-takes";

interface AnalyticsPanel {
  /** The element's id, and its name in the stored layout. */
  key: string;
  /**
   * Kept apart from the heading that the renderer writes, and the two may differ: the city shift
   * is named here in fewer words than in its own head.
   */
  title: string;
  /**
   * Left out means an ordinary width; the trajectory alone sets it.
   */
  isWide?: boolean;
  /** Nothing when it has nothing to say: the panel then hides itself. */
  render(model: Analytics): Html | undefined;
}

/** In their usual order. */
export const PANELS: readonly AnalyticsPanel[] = [
  { key: "dirbTrajectory", title: "Траектория месяца", render: trajectoryHtml, isWide: true },
  { key: "dirbMonthCompare", title: "Месяц к месяцу", render: monthCompareHtml },
  { key: "dirbWeekdays", title: "Деньги по дням недели", render: weekdaysHtml },
  { key: "dirbRecords", title: "Рекорды месяца", render: recordsHtml },
  { key: "dirbMonthHeat", title: "Тепло месяца", render: monthHeatPanelHtml },
  { key: "dirbMonthsTrend", title: "Динамика месяцев", render: monthsTrendHtml },
  { key: "dirbExpenseStructure", title: "Расходы к обороту", render: expenseStructureHtml },
  { key: "dirbDecadesCmp", title: "Декады: этот vs прошлый", render: decadesHtml },
  { key: "dirbIdleCost", title: "Пустые дни · недобор", render: idleCostHtml },
  { key: "dirbAdRoi", title: "Окупаемость рекламы", render: adPaybackHtml },
  { key: "dirbConcentration", title: "Концентрация сети", render: concentrationHtml },
  { key: "dirbCityShift", title: "Доли сети · сдвиг", render: cityShiftHtml },
  { key: "dirbAudits", title: "Ревизии инвентаря", render: stockTakesHtml },
];
