/*
 * Keyed by the Russian text, with English, Belarusian and Kazakh in that order; a text reworded in
 * the tab needs its key changed here too.
 */
import type { TextTable } from "../../../contracts/texts";

export const texts: TextTable = {
  "Не удалось загрузить рейтинг": ["Could not load the rating", "Не ўдалося загрузіць рэйтынг", "Рейтингті жүктеу мүмкін болмады"],
  "Собираю твой рейтинг…": ["Putting your rating together…", "Збіраю твой рэйтынг…", "Рейтингің жиналуда…"],
  "Рейтинг загружен, но карточка пока недоступна.": ["The rating is loaded, but its card is not available yet.", "Рэйтынг загружаны, але картка пакуль недаступная.", "Рейтинг жүктелді, бірақ карточка әзірге қолжетімсіз."],
};
