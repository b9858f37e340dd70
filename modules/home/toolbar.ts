// The title and the sync badge above both presentations.
import type { HomeDashboardReply } from "../../contracts/home";
import type { LiveBoardReply } from "../../contracts/live-board";
import type { ReadStatus } from "../../lib/screen/read-notice";

interface SyncBadge {
  text: string;
  tone?: "loading" | "error" | "warn";
}

/** «Сегодня» is the city's calendar date, so after midnight the running day is called by its name. */
export function dashboardDateLabel(date: string, today: string): string {
  if (!date || date === today) return "Сегодня";
  const midnight = new Date(`${date}T00:00:00`);
  if (Number.isNaN(midnight.getTime())) return date;
  const label = midnight.toLocaleDateString("ru-RU", { weekday: "short", day: "numeric", month: "long" });
  return label.charAt(0).toUpperCase() + label.slice(1);
}

function liveText({ stale, generated_at_text }: LiveBoardReply): string {
  if (stale) return "live · устарело";
  return generated_at_text ? `live · ${generated_at_text}` : "live";
}

/** `live` is the live board while it is on screen. A failed live refresh leaves the badge to the figures that stay. */
export function syncBadge(status: ReadStatus, dashboard?: HomeDashboardReply, live?: LiveBoardReply): SyncBadge {
  if (status.isWaitedFor) return { text: "Загрузка…", tone: "loading" };
  const { failure } = status;
  if (failure && (failure.mode !== "quiet" || !(dashboard || live))) {
    const reason = failure.message === "Ошибка" ? `Ошибка (${failure.status})` : failure.message;
    return { text: `Главная недоступна: ${reason}`, tone: "error" };
  }
  if (status.savedAt !== undefined) return { text: "Офлайн · сохранённые данные", tone: "warn" };
  const atRisk = dashboard?.totals.citiesAtRisk ?? 0;
  const tone = atRisk > 0 ? "warn" : undefined;
  if (live) return { text: liveText(live), tone };
  if (!dashboard) return { text: "Загрузка…" };
  return { text: atRisk > 0 ? `Под риском: ${atRisk}` : "Готово", tone };
}
