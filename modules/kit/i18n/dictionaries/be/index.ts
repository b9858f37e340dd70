/*
 * Merges five dictionaries into one object and publishes it under a single name; where a key
 * repeats, the later one wins.
 */
import { publish } from "../../../../../lib/publish";
import { boards } from "./boards";
import { common } from "./common";
import { kit } from "./kit";
import { shell } from "./shell";
import { workdayActions } from "./workday-actions";

export const texts = publish("TarkelTextsBe", { ...common, ...kit, ...shell, ...workdayActions, ...boards });
