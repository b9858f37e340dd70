/*
 * Merges two English dictionaries under the name the language switcher reads; kit wins on equal
 * keys.
 */
import { publish } from "../../../../../lib/publish";
import { common } from "./common";
import { kit } from "./kit";

export const texts = publish("TarkelTextsEn", { ...common, ...kit });
