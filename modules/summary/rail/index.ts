import { findElements } from "../../../lib/dom/elements";
import type { Part, Summary } from "../context";
import type { Targets } from "../targets";

export function createRail({ host }: Summary, _parts: { targets: Targets }): Part {
  const { summaryLayoutButton, summaryBlocksPop } = findElements({
    summaryLayoutButton: "button",
    summaryBlocksPop: "element",
  });
  summaryLayoutButton.addEventListener("click", () => summaryBlocksPop.toggleAttribute("hidden"), {
    signal: host.signal,
  });
  return {};
}
