// The arena's all-time tower under the board. Its failure stays inside its own panel.
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import type { Reply } from "../../contracts/reply";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { withQuery } from "../../lib/net/api";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { chipHtml, segmentsHtml } from "../../lib/screen/look/controls";
import { panelHtml } from "../../lib/screen/look/panels";
import { personHtml } from "../../lib/screen/look/person";
import { createRead } from "../../lib/screen/read";
import { pluralize } from "../../lib/text";
import { moneyIn, photoOf } from "./pieces";

const FACES = 6;
const SCOPES = [
  { value: "city", label: "Город" },
  { value: "network", label: "Вся сеть" },
];

function parseTower(reply: Reply) {
  const faces = asRecords(reply.items).map((item, index) => ({
    rank: Math.max(1, asNumber(item.rank) || index + 1),
    name: asText(item.name) || "—",
    city: asText(item.city),
    photo: asText(item.avatarUrl) || photoOf(asText(item.employeeId)),
    wins: Math.max(0, asNumber(item.wins)),
    net: Math.round(asNumber(item.netWinnings)),
  }));
  return { currencyCode: asText(reply.currencyCode), faces: faces.slice(0, FACES) };
}

function facesHtml({ currencyCode, faces }: ReturnType<typeof parseTower>): Html {
  if (!faces.length) return html`<p class="muted">Башня появится после первой завершённой зарубы</p>`;
  const money = moneyIn(currencyCode);
  return html`<ol class="leaders-faces">${faces.map(
    ({ rank, name, city, photo, wins, net }) => html`<li>
      <span class="leaders-place">${rank}</span>${personHtml({ name, photo, note: city })}
      <span class="leaders-value">
        <b class="amount ${net < 0 ? "tone-bad" : "tone-good"}">${net >= 0 && "+"}${money(net)}</b>
        <span class="note">${`${wins} ${pluralize(wins, "победа", "победы", "побед")}`}</span>
      </span>
    </li>`,
  )}</ol>`;
}

export function createTower(host: Host, city: () => string) {
  const { lbbTower } = findElements({ lbbTower: "element" });
  let scope = "city";
  const tower = createRead(host, {
    url: () => withQuery("/api/work-day/duels/tower", { scope, city: city() }),
    parse: parseTower,
    paint,
    onStatus: paint,
    failure: "Башня заруб недоступна",
  });

  function bodyHtml(): Html {
    const { data, status } = tower;
    if (status.failure && (!data || status.failure.mode !== "quiet")) {
      return html`<p class="muted" role="alert">${status.failure.message}</p>`;
    }
    return data ? facesHtml(data) : html`<p class="muted" role="status">Загружаю башню…</p>`;
  }

  function paint(): void {
    patch(
      lbbTower,
      panelHtml({
        title: html`<span>Башня заруб</span>${chipHtml("ALL-TIME")}`,
        icon: "trophy",
        note: segmentsHtml({ label: "Масштаб башни", mark: "data-lbb-duel-tower", chosen: scope, choices: SCOPES }),
        body: bodyHtml(),
        marks: { "aria-label": "Башня заруб за всё время" },
      }),
    );
  }

  function chooseScope(chosen: string): unknown {
    scope = chosen;
    return tower.reload();
  }

  bindActions(host, lbbTower, { click: { "lbb-duel-tower": chooseScope } });
  return tower;
}
