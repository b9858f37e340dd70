// Built code imports these from lib/. The screens' bridges reach them by global name.
import { MONTHS_GENITIVE } from "../lib/domain/calendar";
import { statusOptionLabel } from "../lib/domain/levels";
import { formatAmount, parseMoney } from "../lib/domain/money";
import { SHIFT_DAYS, SHIFT_STATUS_MAP, SHIFT_STATUSES, SHIFT_TIMES, shiftColor } from "../lib/domain/shift-board";
import { INTERVIEW_STATUSES } from "../lib/domain/staff-tables";
import { expose, globals } from "../lib/globals";
import { asNumber } from "../lib/parse";
import { formatDuration, pluralize } from "../lib/text";
import { exposeUntyped } from "./blocks/untyped";

function pluralDays(count: number): string {
  return pluralize(count, "день", "дня", "дней");
}

expose({
  pluralize(count, one, few, many, wordOnly = false) {
    const word = pluralize(count, one, few, many);
    return wordOnly ? word : `${count} ${word}`;
  },
  pluralRu: pluralize,
  pluralDays,
  _pluralDays: pluralDays,
  fmtRub: (value) => formatAmount(value, "RUB", "ru-RU"),
  formatHours: (hours) => asNumber(hours).toLocaleString("ru-RU", { maximumFractionDigits: 1 }),
  formatDuration,
  parseMoney,
  statusOptionLabel,
  cityTitleOf: (code) => globals.state.cities.find((city) => city.code === code)?.title ?? "",
  openChatLightbox: (src, name) => globals.openMediaLightbox(src, name),
});
exposeUntyped({ PORTAL_MONTHS_GEN: MONTHS_GENITIVE, INTERVIEW_STATUSES });
exposeUntyped({ SHIFT_DAYS, SHIFT_TIMES, SHIFT_STATUSES, SHIFT_STATUS_MAP, shiftColor });
