/*
 * Maps Russian calendar words, short labels and counted phrases to English for the translator.
 */
import type { Texts } from "../../phrases";
import { calendarTexts } from "../calendar";

/**
 * Keys with braces are matched as patterns, so "{0} {чек|чека|чеков}" turns "5 чеков" into "5
 * checks"; the other keys are looked up whole.
 */
export const common: Texts = {
  ...calendarTexts(
    {
      months: "January February March April May June July August September October November December",
      monthsInDates: "January February March April May June July August September October November December",
      shortMonths: "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec",
      weekdays: "Monday Tuesday Wednesday Thursday Friday Saturday Sunday",
      shortWeekdays: "Mon Tue Wed Thu Fri Sat Sun",
    },
    "",
  ),
  // Between two names, each in an element of its own.
  и: "and",
  П: "P",
  СП: "SP",
  Н: "N",
  Ш: "SH",
  СШ: "SSH",
  ПРО: "PRO",
  ИФ: "IF",
  "{0} {чек|чека|чеков}": "{0} {check|checks}",
  "{0} {выход|выхода|выходов}": "{0} {shift|shifts}",
  "{0} и ещё {1}": "{0} and {1} more",
};
