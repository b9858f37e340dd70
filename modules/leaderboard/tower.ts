// The arena's all-time tower under the board. Its failure stays inside its own panel.
import type { DuelTowerReply } from "../../contracts/arena-league";
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { withQuery } from "../../lib/net/api";
import { asNumber, asRecords, asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { towerHtml } from "../../lib/screen/look/tower";
import { createRead } from "../../lib/screen/read";
import { towerHost } from "../../lib/screen/tower-host";

type Scope = DuelTowerReply["scope"];

function parseTower(reply: Reply, scope: Scope): DuelTowerReply {
  const items = asRecords(reply.items).map((item, index) => ({
    rank: Math.max(1, asNumber(item.rank) || index + 1),
    employeeId: asText(item.employeeId),
    name: asText(item.name),
    avatarUrl: asText(item.avatarUrl),
    city: asText(item.city),
    duels: asNumber(item.duels),
    wins: Math.max(0, asNumber(item.wins)),
    losses: asNumber(item.losses),
    winRate: asNumber(item.winRate),
    netWinnings: asNumber(item.netWinnings),
    isSelf: false,
  }));
  return { ok: true, scope, currencyCode: asText(reply.currencyCode), items, self: null };
}

export function createTower(host: Host, city: () => string) {
  const { lbbTower } = findElements({ lbbTower: "element" });
  let scope: Scope = "city";
  const tower = createRead(towerHost(host), {
    url: () => withQuery("/api/work-day/duels/tower", { scope, city: city() }),
    parse: (reply) => parseTower(reply, scope),
    paint,
    onStatus: paint,
    failure: "Башня заруб недоступна",
  });

  function paint(): void {
    const error = tower.status.failure?.message ?? "";
    patch(lbbTower, towerHtml({ scope, scopeMark: "data-lbb-duel-tower", reply: tower.data, error }));
  }

  function chooseScope(chosen: string): unknown {
    scope = chosen === "network" ? "network" : "city";
    return tower.reload();
  }

  bindActions(host, lbbTower, { click: { "lbb-duel-tower": chooseScope } });
  return tower;
}
