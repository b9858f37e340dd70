// Whoever has many tabs finds them in groups: the groups stand as tabs, and the open one's own below as pills.

const MOST_IN_A_ROW = 8;

/** `tabs` are those that the person can open. */
export function arrangeTabs(page: HTMLElement, tabs: readonly HTMLElement[]): void {
  const groups = page.querySelector<HTMLElement>(".settings-groups");
  if (!groups) return;
  const isGrouped = tabs.length > MOST_IN_A_ROW;
  const open = page.querySelector<HTMLElement>(".settings-tab.is-active")?.dataset.group;
  groups.hidden = !isGrouped;
  const strip = page.querySelector(".settings-tabs");
  strip?.classList.toggle("tabs", !isGrouped);
  strip?.classList.toggle("pills", isGrouped);
  for (const tab of tabs) tab.classList.toggle("is-elsewhere", isGrouped && tab.dataset.group !== open);
  for (const group of groups.querySelectorAll<HTMLElement>("[data-settings-group]")) {
    const { settingsGroup } = group.dataset;
    const own = tabs.filter((tab) => tab.dataset.group === settingsGroup);
    group.hidden = own.length === 0;
    group.setAttribute("aria-pressed", String(settingsGroup === open));
    showCount(group, settingsGroup === open ? [] : own);
  }
}

/** What waits on a tab that does not show is told on its group. */
function showCount(group: HTMLElement, tabs: readonly HTMLElement[]): void {
  const badge = group.querySelector<HTMLElement>(".count");
  if (!badge) return;
  const counts = tabs.map((tab) => Number(tab.querySelector(".count:not([hidden])")?.textContent ?? 0));
  const sum = counts.reduce((total, count) => total + count, 0);
  badge.textContent = sum ? String(sum) : "";
  badge.hidden = !sum;
}
