/** The periods of the game's rankings, by the server's codes. */
export const GAMIF_PERIOD_LABEL: Readonly<Record<string, string>> = {
  day: "День",
  decade: "Декада",
  month: "Месяц",
  all: "Всё время",
};
