/*
 * Keys two Russian messages to their translations, held in the order English, Belarusian, Kazakh.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Не удалось проверить доступ.": ["Could not verify access.", "Не ўдалося праверыць доступ.", "Рұқсатты тексеру мүмкін болмады."],
  "Проверь подключение и повтори": ["Check the connection and try again", "Правер падключэнне і паўтары", "Қосылымды тексеріп, қайтала"],
};
