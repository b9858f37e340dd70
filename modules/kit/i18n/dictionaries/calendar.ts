import type { Texts } from "../phrases";

/** Names in calendar order, separated by spaces. The week begins on Monday. */
interface CalendarNames {
  months: string;
  /** As they stand after a day's number. */
  monthsInDates: string;
  shortMonths: string;
  weekdays: string;
  shortWeekdays: string;
}

const RUSSIAN: CalendarNames = {
  months: "январь февраль март апрель май июнь июль август сентябрь октябрь ноябрь декабрь",
  monthsInDates: "января февраля марта апреля мая июня июля августа сентября октября ноября декабря",
  shortMonths: "янв. февр. мар. апр. мая июн. июл. авг. сент. окт. нояб. дек.",
  weekdays: "понедельник вторник среда четверг пятница суббота воскресенье",
  shortWeekdays: "пн вт ср чт пт сб вс",
};

/** The places where a name stands: alone, after a day or a date, before a year. */
const FRAMES: Record<keyof CalendarNames, readonly string[]> = {
  shortMonths: ["#", "{0} # {1}"],
  monthsInDates: ["#", "{0} # {1}"],
  months: ["#", "# {0}"],
  weekdays: ["#", "{0} #"],
  shortWeekdays: ["#", "{0} # {1}"],
};

function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Dates are written by the browser in Russian, so no source file holds these words. */
export function calendarTexts(names: CalendarNames, yearMark: string): Texts {
  const texts: Record<string, string> = { "{0} г.": `{0} ${yearMark}`.trim() };
  for (const kind of ["shortMonths", "monthsInDates", "months", "weekdays", "shortWeekdays"] as const) {
    const translations = names[kind].split(" ");
    for (const [index, russian] of RUSSIAN[kind].split(" ").entries()) {
      for (const frame of FRAMES[kind]) {
        const [key, translation] = [frame.replace("#", russian), frame.replace("#", translations[index] ?? russian)];
        texts[key] = translation;
        texts[capitalised(key)] = capitalised(translation);
      }
    }
  }
  return texts;
}
