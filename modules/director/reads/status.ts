// What the board says about its reads.
import { monthLabelRu } from "../../../lib/domain/calendar";
import { isSavedRead } from "../../../lib/net/read-boundary";
import type { DirectorData, DirectorView } from "./data";

interface ReadStatus {
  kind: "loading" | "error" | "warn" | "ok";
  text: string;
  /** A read of the month is under way. */
  loading: boolean;
  /** The view has its figures. */
  ready: boolean;
  /** What stands in place of the board while it has none. A failed refresh over figures shows only in the badge. */
  cover?: { title: string; hint: string; isError: boolean };
}

/**
 * The time is in the device's own zone, with two digits each for hours and minutes, such as 14:05.
 */
function timeOf(moment: number): string {
  return new Date(moment).toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
}

/**
 * Payroll is tested before the month within each outcome, because its texts name its own button.
 * The caller passes hasFailed as isError, so a read that has not yet begun gets the same cover as
 * a running one.
 */
function coverOf(isPayroll: boolean, month: string, isError: boolean): ReadStatus["cover"] {
  const label = monthLabelRu(month);
  if (isError && isPayroll)
    return { title: "Зарплаты не обновлены", hint: "Нажми «Зарплаты» ещё раз, чтобы повторить.", isError };
  if (isError)
    return { title: `Не удалось загрузить ${label}`, hint: "Обнови экран или повтори переключение месяца.", isError };
  if (isPayroll) return { title: "Загружаю зарплаты…", hint: "Собираю актуальный расчёт и выплаты.", isError };
  return { title: `Загружаю ${label}`, hint: "Собираю дни, расходы и выплаты.", isError };
}

export function readStatusOf(data: DirectorData, view: DirectorView, month: string): ReadStatus {
  const [isPayroll, isMonthly] = [view === "payroll", view !== "today"];
  // A summary of another month counts as none. With July still held and August chosen, ready turns
  // false and the cover hides July's figures.
  const summary = data.dirSummary?.month === month ? data.dirSummary : null;
  const ready = summary !== null && (!isPayroll || data._dirPayrollMonth === month);
  // The view of today takes no part in the month's loading and failures, so its badge can end only
  // in gaps, a saved copy or the plain ok.
  const loading = isMonthly && (data.dirLoading || (isPayroll && data.dirPayrollLoading));
  const failure = (isPayroll && data._directorSupplementErrors.payroll) || data._dirRefreshError || data.dirError;
  const hasFailed = isMonthly && !loading && failure !== "";
  const time = ready && data._dirLastUpdatedAt ? timeOf(data._dirLastUpdatedAt) : "";
  const gaps = summary?.dataFlags.length ?? 0;

  function badge(): [ReadStatus["kind"], string] {
    // The order of these tests decides the badge. A running read hides an earlier failure, and a
    // failure outranks gaps, which outrank the note of a saved copy.
    if (loading) return ["loading", isPayroll ? "Загружаю зарплаты…" : "Обновляю…"];
    if (hasFailed) return ["error", time ? `Не обновилось · данные ${time}` : "Не обновилось"];
    // Here the kind is loading although the loading field is false: nothing runs and nothing
    // failed, but the figures are not there yet.
    if (isMonthly && !ready) return ["loading", isPayroll ? "Зарплаты ещё не загружены" : "Данные ещё не загружены"];
    if (gaps) return ["warn", `Пробелы: ${gaps} · ${time}`];
    if (isSavedRead(summary)) return ["warn", `Сохранено на устройстве · данные ${time}`];
    return ["ok", time ? `Обновлено · ${time}` : "Готово"];
  }

  const [kind, text] = badge();
  return { kind, text, loading, ready, cover: isMonthly && !ready ? coverOf(isPayroll, month, hasFailed) : undefined };
}
