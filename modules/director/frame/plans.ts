import { findElements } from "../../../lib/dom/elements";
import { patch } from "../../../lib/dom/patch";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { Part } from "../context";

/** The place of the network's command center. */
export function createPlans(): Part {
  const { dirNetworkHost } = findElements({ dirNetworkHost: "element" });
  const action = buttonHtml({ label: "Открыть «Сводку»", marks: { "data-ddbt-view": "summary" } });
  const notice = emptyHtml({
    icon: "calendar-clock",
    title: "Планы городов пока недоступны",
    text: "Оборот, расходы и дележ месяца — во вкладке «Сводка».",
    action,
  });
  return { views: ["today"], paint: () => patch(dirNetworkHost, notice) };
}
