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
  if (choices.length < 2) return viewBarHtml({ start: stepper, status });
  const start = tabsHtml({ label: "Анализ", mark: "data-tab", chosen: open?.id ?? "", choices });
  return viewBarHtml({ start, status, end: stepper });
}

/** On a phone the bar is wider than the window: the open tab is brought to its middle. False while the bar is hidden. */
export function revealOpenTab(bar: Element): boolean {
  const track = bar.querySelector(".tabs");
  const tab = track?.querySelector("[aria-selected=true]");
  if (!track?.clientWidth || !tab) return false;
  const [own, view] = [tab.getBoundingClientRect(), track.getBoundingClientRect()];
  if (own.left < view.left || own.right > view.right) {
    track.scrollLeft += own.left - view.left - (view.width - own.width) / 2;
  }
  return true;
}
