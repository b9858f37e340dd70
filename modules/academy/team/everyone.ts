// «Команда» in the editor: everybody whom the server lets the person see, in one read.

import type { AcademyTeamReport, TeamLearner } from "../../../contracts/academy";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { daysText } from "../../../lib/domain/counts";
import { DAY_MS } from "../../../lib/durations";
import { asRecord } from "../../../lib/parse";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createRead } from "../../../lib/screen/read";
import type { AdminPane } from "../admin/pane";

export const TEAM = "/api/academy/team";

/** In whole days from noon of that date on this device. */
export function lastActivityText(date: string, now = Date.now()): string {
  // An empty date means that nothing has been studied yet. Without this exit the date below would
  // be invalid and the day count NaN.
  if (!date) return "не начинал";
  // Without a zone the text is parsed as local time. Noon plus rounding turns hours into calendar
  // days: at 00:30, yesterday's noon is 12.5 hours back, 0.52 of a day, which rounds to 1; at
  // 23:00 it is 35 hours back, 1.46, which is still 1.
  const days = Math.round((now - new Date(`${date}T12:00:00`).getTime()) / DAY_MS);
  // A date ahead of this device's clock gives a negative count and reads as today too.
  if (days <= 0) return "сегодня";
  return days === 1 ? "вчера" : `${daysText(days)} назад`;
}

function everyoneHtml({ team, totals }: AcademyTeamReport): Html {
  // The city under a name helps only in a mixed list, so it takes at least two different codes to
  // show it.
  const hasCities = new Set(team.map(({ cityCode }) => cityCode)).size > 1;
  const studying = team.filter(({ lessonsRead }) => lessonsRead > 0).length;
  const table = ledgerHtml<TeamLearner>({
    label: "Обучение команды",
    columns: [
      {
        key: "name",
        label: "Сотрудник",
        cell: ({ name, city }) =>
          html`${typed(name)}${hasCities && html`<small class="note acad-team-city" data-i18n-skip>${city}</small>`}`,
      },
      {
        key: "streak",
        label: "Серия",
        hint: "Серия обучения",
        cell: ({ streak }) => (streak > 0 ? `🔥${streak}` : "—"),
      },
      {
        key: "lessons",
        label: "Уроки",
        hint: "Прочитано уроков",
        // Totals that the reply lacks count as 0, so the cell reads "3/0" rather than
        // "3/undefined". The two columns below do the same.
        cell: ({ lessonsRead }) => `${lessonsRead}/${totals.lessons ?? 0}`,
      },
      {
        key: "tests",
        label: "Тесты",
        hint: "Сдано тестов",
        cell: ({ testsPassed }) => `${testsPassed}/${totals.tests ?? 0}`,
      },
      {
        key: "modules",
        label: "Модули",
        hint: "Закрыто модулей",
        cell: ({ modulesDone }) => `${modulesDone}/${totals.modules ?? 0}`,
      },
      { key: "last", label: "Занимался", cell: ({ lastActivity }) => lastActivityText(lastActivity) },
    ],
    rows: team,
    // Someone without an employeeId is keyed by city code and name, which keeps namesakes from
    // different cities apart. Rows with no lesson read are dimmed.
    row: ({ employeeId, cityCode, name, lessonsRead }) => ({
      key: employeeId ?? `${cityCode} ${name}`,
      isDim: !lessonsRead,
    }),
  });
  return html`<p class="caption">учатся ${studying} из ${team.length}</p>${team.length ? table : emptyHtml({ icon: "users", title: "Сотрудников нет" })}`;
}

/**
 * The three boxes are appended once, in the order toolbar, notice, list. Reads repaint the list
 * and use the notice box, so the back button in the toolbar stays as first drawn.
 */
export function createEveryone(host: Host, box: HTMLElement): Required<AdminPane> {
  const [head, notice, list] = ["toolbar", "stack", "stack"].map((className) =>
    box.appendChild(Object.assign(document.createElement("div"), { className })),
  );
  patch(
    head,
    buttonHtml({ label: "К модулям", icon: "arrow-left", kind: "quiet", marks: { "data-acadm-back": true } }),
  );
  const report = createRead<AcademyTeamReport>(host, {
    url: () => TEAM,
    parse(reply) {
      // Only the list is checked, because everyoneHtml calls array methods on it at once. Throwing
      // here turns a malformed reply into a failed read.
      if (!Array.isArray(reply.team)) throw new Error("Ошибка");
      return { ...reply, totals: asRecord(reply.totals) } as unknown as AcademyTeamReport;
    },
    // Without data the list is emptied, so nobody's old rows stay behind.
    paint: (data) => patch(list, data ? everyoneHtml(data) : html``),
    notice: () => notice,
    failure: "Не удалось загрузить команду",
    skeletonLines: 4,
  });
  return { open: () => report.reload(), refresh: report.refresh };
}
