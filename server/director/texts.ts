/*
 * Holds the translations of two Russian labels, each as a three-item list that starts with
 * English.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Общая сумма": ["Total amount", "Агульная сума", "Жалпы сома"],
  "Выполнение": ["Completion", "Выкананне", "Орындалуы"],
};
