/*
 * Maps the Russian phrases of month closure to their translations, in the fixed order English,
 * Belarusian, Kazakh.
 */
import type { TextTable } from "../../contracts/texts";

/**
 * The second "Партнёр" is the Belarusian word, which is spelled like its Russian key.
 */
export const texts: TextTable = {
  "Партнёр": ["Partner", "Партнёр", "Серіктес"],
  "Итоги месяца тем временем изменились — проверь их и подтверди снова": [
    "The month's totals have changed meanwhile: check them and confirm again",
    "Вынікі месяца тым часам змяніліся — праверце іх і пацвердзіце зноў",
    "Ай қорытындысы осы уақытта өзгерді — тексеріп, қайта растаңыз",
  ],
  "Месяц не закрыт": ["The month is not closed", "Месяц не закрыты", "Ай жабылмаған"],
};
