/*
 * Looks up interface phrases by their Russian wording: each key holds its English, Belarusian and
 * Kazakh versions, in that order.
 */
import type { TextTable } from "../../../contracts/texts";

/**
 * A key has to match the Russian text character for character, and `{0}` stays in every version to
 * mark the inserted value's place.
 */
export const texts: TextTable = {
  "Нужен скриншот (PNG/JPEG) или PDF": ["A screenshot (PNG/JPEG) or a PDF is needed", "Патрэбны скрыншот (PNG/JPEG) або PDF", "Скриншот (PNG/JPEG) немесе PDF керек"],
  "Файл слишком большой (максимум 20 МБ)": ["The file is too large (20 MB at most)", "Файл занадта вялікі (максімум 20 МБ)", "Файл тым үлкен (ең көбі 20 МБ)"],
  "Сумма отправки изменилась: {0}.": ["The transfer has changed: {0}.", "Сума адпраўкі змянілася: {0}.", "Жіберілетін сома өзгерді: {0}."],
  "Галочка сохранена — сверь сумму; ручное переключение подтвердит проверку": ["The tick is kept — check the amount; switching it by hand confirms the check", "Птушка захаваная — звер суму; ручное пераключэнне пацвердзіць праверку", "Белгі сақталды — соманы салыстыр; қолмен ауыстыру тексеруді растайды"],
};
