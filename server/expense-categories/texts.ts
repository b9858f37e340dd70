/*
 * Gives the category names and refusals in English, Belarusian and Kazakh, in that order; the keys
 * repeat the Russian wording exactly, so both have to be changed together.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Набор фотографов": ["Hiring photographers", "Набор фатографаў", "Фотографтарды жалдау"],
  "Категория не найдена": ["Category not found", "Катэгорыя не знойдзена", "Санат табылмады"],
  "Укажи название категории": ["Enter the category's name", "Пазнач назву катэгорыі", "Санат атауын көрсет"],
  "Такая категория уже есть": ["This category already exists", "Такая катэгорыя ўжо ёсць", "Мұндай санат бар"],
  "Укажи, включена ли категория": ["Say whether the category is switched on", "Пазнач, ці ўключана катэгорыя", "Санаттың қосулы екенін көрсет"],
};
