/*
 * Translates goal messages into English, Belarusian and Kazakh, in that order. Keys must match the
 * Russian text in the code exactly.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Размер": ["Size", "Памер", "Мөлшері"],
  "Процент должен быть больше 0 и не больше 100": ["The percentage must be above 0 and at most 100", "Працэнт павінен быць большы за 0 і не большы за 100", "Пайыз 0-ден үлкен және 100-ден аспауы керек"],
  "Правило не найдено": ["Rule not found", "Правіла не знойдзена", "Ереже табылмады"],
};
