/*
 * Holds messages and labels about cities, keyed by their Russian wording, each with its English,
 * Belarusian and Kazakh versions. Position alone tells the languages apart, so a new row must keep
 * that order.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Ник в Telegram — латинские буквы, цифры и подчёркивания": ["A Telegram handle consists of Latin letters, digits and underscores", "Нік у Telegram — лацінскія літары, лічбы і падкрэсліванні", "Telegram нигі латын әріптерінен, цифрлардан және астыңғы сызықтан тұрады"],
  "Укажи название города": ["Enter the city's name", "Пазнач назву горада", "Қаланың атауын көрсет"],
  "Город не найден": ["City not found", "Горад не знойдзены", "Қала табылмады"],
  "Доли города в сумме не могут быть больше 100%": ["A city's shares cannot add up to more than 100%", "Долі горада ў суме не могуць быць большымі за 100%", "Қала үлестерінің қосындысы 100%-дан аспауы керек"],
  "Название города": ["City name", "Назва горада", "Қала атауы"],
};
