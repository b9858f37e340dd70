/*
 * Gives the refusal of a wrong screenshot in English, Belarusian and Kazakh.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
  "Скриншот должен быть картинкой": ["A screenshot must be a picture", "Скрыншот павінен быць малюнкам", "Скриншот сурет болуы керек"],
};
