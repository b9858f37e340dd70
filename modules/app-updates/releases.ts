// What each release brings, newest first. It is translated like any text, so a release adds its row to texts.ts.
import type { ChangelogRecord } from "../../contracts/app-updates";

export const RELEASES: ChangelogRecord = {
  web: [
    {
      v: 1209,
      date: "27.12.2026",
      text: "В настройках появились обновления: версия на этом устройстве, проверка резервного маршрута и виджеты для Android",
    },
  ],
  apk: [],
};
