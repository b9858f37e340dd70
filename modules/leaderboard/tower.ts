// The arena's all-time tower under the board. Its failure stays inside its own panel.
import type { DuelTowerReply } from "../../contracts/arena-league";
import type { Host } from "../../contracts/host";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { cityFacts } from "../../lib/domain/city";
import { readDuelTower } from "../../lib/domain/duel-tower";
import { withQuery } from "../../lib/net/api";
import { bindActions } from "../../lib/screen/actions";
import { towerHtml } from "../../lib/screen/look/tower";
import { createRead } from "../../lib/screen/read";
import { towerHost } from "../../lib/screen/tower-host";

type Scope = DuelTowerReply["scope"];

export function createTower(host: Host, city: () => string) {
  const { lbbTower } = findElements({ lbbTower: "element" });
  let scope: Scope = "city";
  const tower = createRead(towerHost(host), {
    // Scope and city are read when the url is built, so a new choice needs nothing more than
    // another load.
    url: () => withQuery("/api/work-day/duels/tower", { scope, city: city() }),
    // The currency is that of the city in force when the reply is parsed, in the network scope as
    // well.
    parse: (reply) => readDuelTower(reply, scope, cityFacts(host.state.cities, city()).currency),
    paint,
    onStatus: paint,
    failure: "Башня заруб недоступна",
  });

  // Serves both new data and status changes, so the panel is drawn from the data and the error
  // text together, whichever of them changed.
  function paint(): void {
    const error = tower.status.failure?.message ?? "";
    patch(lbbTower, towerHtml({ scope, scopeMark: "data-lbb-duel-tower", reply: tower.data, error }));
  }

  function chooseScope(chosen: string): unknown {
    // Anything but "network" counts as the city. The scope is set before the reload because both
    // url and parse read it.
    scope = chosen === "network" ? "network" : "city";
    return tower.reload();
  }

  // Bound to the panel itself, which stays in place while paint patches what is inside.
  bindActions(host, lbbTower, { click: { "lbb-duel-tower": chooseScope } });
  return tower;
}
