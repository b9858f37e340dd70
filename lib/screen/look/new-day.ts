import type { Html } from "../../../contracts/html";
import { dayAndMonth } from "../../domain/calendar";
import { buttonHtml } from "./controls";
import { noticeHtml } from "./panels";

/**
 * Whoever works through the morning ends last night's work in peace, but must see that what comes now belongs to a new day. The
 * button carries its date as `mark`.
 */
export function newDayHtml(date: string, mark: `data-${string}`): Html {
  const actions = buttonHtml({ label: `Открыть ${dayAndMonth(date)}`, isSmall: true, marks: { [mark]: date } });
  return noticeHtml({ icon: "sun", text: "Начался новый рабочий день", actions });
}
