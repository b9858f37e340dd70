/** The board's seven views: their tabs, which sections each shows, and which one was open last. */
import { patch } from "../../../lib/dom/patch";
import { tabsHtml } from "../../../lib/screen/look/controls";
import { readStored, writeStored } from "../../../lib/storage";
import { type DirectorView, normalizeDirView } from "../reads/data";

// Keys that begin with "tq:" follow the account to its other devices.
const DIRECTOR_VIEW_STORAGE = "tq:dir:view:v2";
const OLDER_VIEW_STORAGE = "tq:dir:view";

/** `older` is the nearest view of the builds that know only their own keys. */
const DIRB_VIEWS: Record<DirectorView, { label: string; older: string }> = {
  today: { label: "Планы", older: "plans" },
  summary: { label: "Сводка", older: "board" },
  cities: { label: "Города", older: "cities" },
  payroll: { label: "Зарплаты", older: "payroll" },
  finance: { label: "Финансы", older: "money" },
  transfers: { label: "Переводы", older: "ship" },
  analytics: { label: "Аналитика", older: "analytics" },
};

export function storedDirView(): DirectorView {
  return normalizeDirView(readStored(DIRECTOR_VIEW_STORAGE));
}

export function persistDirView(view: DirectorView): void {
  writeStored(DIRECTOR_VIEW_STORAGE, view);
  writeStored(OLDER_VIEW_STORAGE, DIRB_VIEWS[view].older);
}

export function paintViewTabs(place: HTMLElement, chosen: DirectorView): void {
  const choices = Object.entries(DIRB_VIEWS).map(([value, { label }]) => ({ value, label }));
  if (!patch(place, tabsHtml({ label: "Раздел вкладки Дир", mark: "data-ddbt-view", chosen, choices }))) return;
  // A phone has room for four tabs, and the view may have been chosen without a tap on its own.
  place.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest", inline: "center" });
}

/** A section names its views in `data-in-view`. Its `hidden` stays its owner's. */
export function applyViewLayout(board: HTMLElement, view: DirectorView): void {
  for (const key of Object.keys(DIRB_VIEWS)) board.classList.toggle(`is-${key}`, key === view);
  for (const section of board.querySelectorAll<HTMLElement>("[data-in-view]")) {
    section.classList.toggle("dirb-view-hidden", !section.dataset.inView?.split(" ").includes(view));
  }
}
