/*
 * Gives the gallery messages in other languages. Each entry is keyed by the Russian sentence
 * itself and lists English, Belarusian and Kazakh in that order.
 */
import type { TextTable } from "../../contracts/texts";

/**
 * A key that ends with a full stop has one in every translation too, and the advice that goes with
 * a limit is an entry of its own without one.
 */
export const texts: TextTable = {
  "Галерея не найдена": ["Gallery not found", "Галерэя не знойдзена", "Галерея табылмады"],
  "В галерею можно добавить только фото JPEG, PNG, WebP или GIF": ["Only JPEG, PNG, WebP or GIF photos can be added to a gallery", "У галерэю можна дадаць толькі фота JPEG, PNG, WebP або GIF", "Галереяға тек JPEG, PNG, WebP немесе GIF фотосын қосуға болады"],
  "Достигнут лимит галерей.": ["The limit of galleries is reached.", "Дасягнуты ліміт галерэй.", "Галерея лимитіне жетті."],
  "Удали старые": ["Delete old ones", "Выдалі старыя", "Ескілерін жой"],
  "Достигнут лимит фото в галерее.": ["The gallery's photo limit is reached.", "Дасягнуты ліміт фота ў галерэі.", "Галереядағы фото лимитіне жетті."],
  "Создай новую": ["Create a new one", "Ствары новую", "Жаңасын жаса"],
  "Фото не найдено": ["Photo not found", "Фота не знойдзена", "Фото табылмады"],
  "Эту галерею больше нельзя продлить": ["This gallery cannot be extended again", "Гэтую галерэю больш нельга падоўжыць", "Бұл галереяны енді ұзартуға болмайды"],
};
