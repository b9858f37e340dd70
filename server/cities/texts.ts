import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Ник в Telegram — латинские буквы, цифры и подчёркивания": ["A Telegram handle consists of Latin letters, digits and underscores", "Нік у Telegram — лацінскія літары, лічбы і падкрэсліванні", "Telegram нигі латын әріптерінен, цифрлардан және астыңғы сызықтан тұрады"],
  "Укажи название города": ["Enter the city's name", "Пазнач назву горада", "Қаланың атауын көрсет"],
  "Город не найден": ["City not found", "Горад не знойдзены", "Қала табылмады"],
};
