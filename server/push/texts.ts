/*
 * Gives the push texts in English, Belarusian and Kazakh. The keys repeat the Russian wording of
 * the code letter for letter, so both must change together.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Адрес подписки": ["Subscription address", "Адрас падпіскі", "Жазылым мекенжайы"],
  "Браузер прислал неверную подписку": ["The browser sent a wrong subscription", "Браўзер даслаў няправільную падпіску", "Браузер қате жазылым жіберді"],
  "Приложение прислало неверный номер устройства": ["The app sent a wrong device number", "Праграма даслала няправільны нумар прылады", "Қолданба қате құрылғы нөмірін жіберді"],
};
