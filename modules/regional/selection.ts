/** What the person looks at. */
export interface Selection {
  view: RegionView;
  /** "YYYY-MM"; empty before the first read. */
  month: string;
  /** The working date, whose workdays, transfers and payouts are shown. */
  date: string;
  /** Nobody has chosen a month or a date: the server names the running day. */
  isRunningDay: boolean;
  /** The manager's account number; empty for the person's own region until it is read. */
  uid: string;
}

export const REGION_VIEWS = {
  operations: { label: "Планы", icon: "calendar-check" },
  summary: { label: "Сводные", icon: "layout-dashboard" },
  workday: { label: "Рабочий день", icon: "zap" },
  transfers: { label: "Переводы", icon: "receipt-russian-ruble" },
  team: { label: "Команда", icon: "users-round" },
  inventory: { label: "Ревизии", icon: "package-search" },
} as const;

export type RegionView = keyof typeof REGION_VIEWS;

export function isRegionView(name: string): name is RegionView {
  return Object.hasOwn(REGION_VIEWS, name);
}

export function firstSelection(): Selection {
  return { view: "operations", month: "", date: "", isRunningDay: true, uid: "" };
}
