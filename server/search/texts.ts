/*
 * Maps Russian phrases to their English, Belarusian and Kazakh wordings, with {0} as a
 * placeholder.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Не работает": ["No longer employed", "Не працуе", "Жұмыс істемейді"],
  "Задача": ["Task", "Задача", "Тапсырма"],
  "до {0}": ["until {0}", "да {0}", "мерзімі {0}"],
  "Запрос": ["Query", "Запыт", "Сұрау"],
};
