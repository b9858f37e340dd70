// How many tasks are overdue or handed in, on the menu's entry. The list that it reads is the screen's own.
import { defineEntry } from "../../lib/define-entry";
import { paintCount } from "../../lib/dom/count";
import { tasksOf } from "./core";
import { needsAttention } from "./core/rules";

const EVERY_MS = 300_000;

export default defineEntry({
  startsFor: ["manager"],
  mount(host) {
    const tasks = tasksOf(host);

    function renderTskNavBadge(): void {
      paintCount(document.getElementById("tasksNavBadge"), tasks.list.sent?.filter(needsAttention).length ?? 0);
    }

    tasks.onChange(renderTskNavBadge);
    // A start on the tasks' own screen has read the list before, and what changes nothing is not told.
    renderTskNavBadge();
    return {
      start() {
        const timer = setInterval(() => document.hidden || tasks.list.refresh(), EVERY_MS);
        host.signal.addEventListener("abort", () => clearInterval(timer));
        return tasks.list.refresh();
      },
    };
  },
});
