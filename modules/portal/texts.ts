/*
 * Maps each Russian phrase to its English, Belarusian and Kazakh versions, in that order. The
 * position in the array is all that tells the languages apart, so a translation must not be left
 * out or moved.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Смена и чеки появятся здесь": ["Your shift and checks will appear here", "Змена і чэкі з’явяцца тут", "Ауысым мен чектер осында шығады"],
  "Пока кабинет не открыт, чеки вносит администратор города.": ["Until the portal opens, the city admin enters the checks.", "Пакуль кабінет не адкрыты, чэкі ўносіць адміністратар горада.", "Кабинет ашылғанша чектерді қала әкімшісі енгізеді."],
  "Кабинет фотографа — Tarkel Operations": ["Photographer's portal — Tarkel Operations", "Кабінет фатографа — Tarkel Operations", "Фотограф кабинеті — Tarkel Operations"],
};
