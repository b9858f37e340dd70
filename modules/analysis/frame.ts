import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { addMonthsIso, monthLabelRu } from "../../lib/domain/calendar";
import { cityWallClock } from "../../lib/domain/dates";
import { tabsHtml } from "../../lib/screen/look/controls";
import { monthStepperHtml, viewBarHtml } from "../../lib/screen/look/view-bar";
import type { ReadStatus } from "../../lib/screen/read-notice";
import type { Tab } from "./context";

const MONTHS_OFFERED = 12;

/** The last twelve months, and the chosen one where the arrows have led beyond them. */
function monthSelectHtml(chosen: string, current: string): Html {
  const recent = Array.from({ length: MONTHS_OFFERED }, (_, back) => addMonthsIso(current, -back));
  const options = [...new Set([chosen, ...recent])]
    .sort()
    .reverse()
    .map(
      (month) =>
        html`<option value="${month}" data-key="${month}" ${month === chosen && "selected"}>${monthLabelRu(month)}</option>`,
    );
  return html`<select aria-label="Месяц и год" data-month-select>${options}</select>`;
}

interface Bar {
  tabs: readonly Tab[];
  open: Tab | undefined;
  month: string;
  currentMonth: string;
  status: string;
}

export function barHtml({ tabs, open, month, currentMonth, status }: Bar): Html {
  const choices = tabs.map(({ id, label }) => ({ value: id, label }));
  const stepper =
    !open?.hasNoMonth && monthStepperHtml({ month, latest: currentMonth, label: monthSelectHtml(month, currentMonth) });
  if (choices.length < 2) return viewBarHtml({ start: stepper, status });
  const start = tabsHtml({ label: "Анализ", mark: "data-tab", chosen: open?.id ?? "", choices });
  return viewBarHtml({ start, status, end: stepper });
}

/** In the city's time: the operator may sit in another zone. */
export function statusText({ loading, failure, savedAt, hasData }: ReadStatus, at: number, timezone: string): string {
  if (loading) return "Обновляем…";
  if (failure) return hasData ? "Не обновлено" : "";
  if (savedAt !== undefined || !at) return "";
  return `Обновлено ${cityWallClock(timezone, new Date(at)).time}`;
}
