/*
 * Merges the Kazakh texts of each area into one dictionary, published under the name that the
 * language switcher looks up. On equal keys the later spread wins.
 */
import { publish } from "../../../../../lib/publish";
import { boards } from "./boards";
import { common } from "./common";
import { kit } from "./kit";
import { server } from "./server";
import { settings } from "./settings";
import { shell } from "./shell";
import { workday } from "./workday";
import { workdayActions } from "./workday-actions";

export const texts = publish("TarkelTextsKk", {
  ...boards,
  ...common,
  ...kit,
  ...server,
  ...settings,
  ...shell,
  ...workday,
  ...workdayActions,
});
