/*
 * Builds the bar above an analysis view, passing month choice, tabs and status on to the view bar.
 */
import type { Html } from "../../contracts/html";
import { tabsHtml } from "../../lib/screen/look/controls";
import { monthChoiceHtml, viewBarHtml } from "../../lib/screen/look/view-bar";
import type { Tab } from "./context";

interface Bar {
  tabs: readonly Tab[];
  open: Tab | undefined;
  month: string;
  currentMonth: string;
  status: string;
}

export function barHtml({ tabs, open, month, currentMonth, status }: Bar): Html {
  const choices = tabs.map(({ id, label }) => ({ value: id, label }));
  const stepper = !open?.hasNoMonth && monthChoiceHtml(month, currentMonth);
  // With fewer than two tabs there is nothing to switch, so the month choice takes the start
  // instead of the end.
  if (choices.length < 2) return viewBarHtml({ start: stepper, status, hasMore: open?.hasMore });
  const start = tabsHtml({ label: "Вид анализа", mark: "data-tab", chosen: open?.id ?? "", choices });
  return viewBarHtml({ start, status, end: stepper, hasMore: open?.hasMore });
}
