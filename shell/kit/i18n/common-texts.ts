// The rows that no source file spells out, so no check can ask for them: every core dictionary holds them.
import type { TextTable } from "../../../contracts/texts";
import { OWNERS } from "../../../lib/settings";

/** Names in calendar order, separated by spaces: Russian, then as in a row. The week begins on Monday. */
type Names = readonly [string, string, string, string];

/** Each kind of name with the places where it stands: alone, after a day or a date, before a year. */
const CALENDAR: readonly { frames: readonly string[]; names: Names }[] = [
  {
    frames: ["#", "{0} # {1}"],
    names: [
      "янв. февр. мар. апр. мая июн. июл. авг. сент. окт. нояб. дек.",
      "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec",
      "студз. лют. сак. крас. мая чэрв. ліп. жн. вер. кастр. ліст. снеж.",
      "қаң. ақп. нау. сәу. мам. мау. шіл. там. қыр. қаз. қар. жел.",
    ],
  },
  {
    frames: ["#", "{0} # {1}"],
    names: [
      "января февраля марта апреля мая июня июля августа сентября октября ноября декабря",
      "January February March April May June July August September October November December",
      "студзеня лютага сакавіка красавіка мая чэрвеня ліпеня жніўня верасня кастрычніка лістапада снежня",
      "қаңтар ақпан наурыз сәуір мамыр маусым шілде тамыз қыркүйек қазан қараша желтоқсан",
    ],
  },
  {
    frames: ["#", "# {0}"],
    names: [
      "январь февраль март апрель май июнь июль август сентябрь октябрь ноябрь декабрь",
      "January February March April May June July August September October November December",
      "студзень люты сакавік красавік май чэрвень ліпень жнівень верасень кастрычнік лістапад снежань",
      "қаңтар ақпан наурыз сәуір мамыр маусым шілде тамыз қыркүйек қазан қараша желтоқсан",
    ],
  },
  {
    frames: ["#", "{0} #"],
    names: [
      "понедельник вторник среда четверг пятница суббота воскресенье",
      "Monday Tuesday Wednesday Thursday Friday Saturday Sunday",
      "панядзелак аўторак серада чацвер пятніца субота нядзеля",
      "дүйсенбі сейсенбі сәрсенбі бейсенбі жұма сенбі жексенбі",
    ],
  },
  {
    frames: ["#", "{0} # {1}"],
    names: ["пн вт ср чт пт сб вс", "Mon Tue Wed Thu Fri Sat Sun", "пн аў ср чц пт сб нд", "дс сс ср бс жм сб жс"],
  },
];

function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Dates are written by the browser in Russian. */
function calendarRows(): TextTable {
  const rows: Record<string, TextTable[string]> = {};
  for (const { frames, names } of CALENDAR) {
    const [russian, english, belarusian, kazakh] = names;
    for (const index of russian.split(" ").keys()) {
      for (const frame of frames) {
        for (const written of [String, capitalised]) {
          const cell = (list: string) => written(frame.replace("#", list.split(" ")[index] ?? ""));
          rows[cell(russian)] = [cell(english), cell(belarusian), cell(kazakh)];
        }
      }
    }
  }
  return rows;
}

export const COMMON_TEXTS: TextTable = {
  ...calendarRows(),
  "{0} г.": ["{0}", "{0} г.", "{0} ж."],
  "{0} г. в {1}": ["{0}, {1}", "{0} г. у {1}", "{0} ж., {1}"],
  // Between two names, each in an element of its own.
  и: ["and", "і", "және"],
  П: ["P", "П", "П"],
  СП: ["SP", "СП", "СП"],
  Н: ["N", "Н", "Н"],
  Ш: ["SH", "Ш", "Ш"],
  СШ: ["SSH", "СШ", "СШ"],
  ПРО: ["PRO", "ПРО", "ПРО"],
  ИФ: ["IF", "ИФ", "ИФ"],
  "{0} {чек|чека|чеков}": ["{0} {check|checks}", "{0} {чэк|чэкі|чэкаў}", "{0} чек"],
  "{0} {выход|выхода|выходов}": ["{0} {shift|shifts}", "{0} {выхад|выхады|выхадаў}", "{0} шығу"],
  "{0} и ещё {1}": ["{0} and {1} more", "{0} і яшчэ {1}", "{0} және тағы {1}"],
  [OWNERS.both]: ["Lerant and Zorvika", "Лерант і Зорвіка", "Лерант пен Зорвика"],
  [OWNERS.either]: ["Lerant or Zorvika", "Лерант або Зорвіка", "Лерант немесе Зорвика"],
  [OWNERS.toBoth]: ["Lerant and Zorvika", "Леранту і Зорвіцы", "Лерант пен Зорвикаға"],
  [OWNERS.byEither]: ["Lerant or Zorvika", "Лерантам або Зорвікай", "Лерант немесе Зорвика"],
  [OWNERS.partner]: ["Zorvika", "Зорвіка", "Зорвика"],
  [OWNERS.creditor]: ["Zorvikos", "Зорвікас", "Зорвикос"],
  [OWNERS.toCreditor]: ["Zorvikos", "Зорвікасу", "Зорвикосқа"],
  // The sign comes from the city; without it these would read as a deadline and as somebody who gave a task.
  "до {0} ₽": ["up to {0} ₽", "да {0} ₽", "{0} ₽ дейін"],
  "до {0} ₸": ["up to {0} ₸", "да {0} ₸", "{0} ₸ дейін"],
  "от {0} ₽": ["from {0} ₽", "ад {0} ₽", "{0} ₽ бастап"],
  "от {0} ₸": ["from {0} ₸", "ад {0} ₸", "{0} ₸ бастап"],
};
