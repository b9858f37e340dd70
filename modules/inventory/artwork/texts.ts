/*
 * Maps two Russian phrases used with the artwork to three texts apiece.
 */
import type { TextTable } from "../../../contracts/texts";

export const texts: TextTable = {
  "Повербанк": ["Power bank", "Павербанк", "Повербанк"],
  "типовая карточка": ["typical picture", "тыпавая картка", "үлгі карточка"],
};
