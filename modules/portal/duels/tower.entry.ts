// The duel tower beside the top. Each scope has a read of its own, so a late answer never stands under the other's name.
import type { DuelTowerReply } from "../../../contracts/arena-league";
import type { Html } from "../../../contracts/html";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { patch } from "../../../lib/dom/patch";
import { readDuelTower } from "../../../lib/domain/duel-tower";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { bindLook } from "../../../lib/screen/look/keyboard";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { towerPanelHtml } from "../../../lib/screen/look/tower";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { cabinetHost, myUrl } from "../cabinet";
import { floorsHtml } from "./tower-view";

type Scope = DuelTowerReply["scope"];

const FAILURE = "Не удалось загрузить башню";
/**
 * Counted from the last successful read of the same scope, kept in readAt.
 */
const FRESH_FOR_MS = 60_000;
/**
 * With these statuses the network scope counts as unsupported, and show falls back to the city.
 * Another failure, such as a 500, keeps the scope and offers the retry button.
 */
const UNSUPPORTED = [400, 404, 405, 501];

export default defineEntry({
  offers: ["loadMyDuelTower"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const { portalDuelTower } = findElements({ portalDuelTower: "element" });
    // Both reads paint through renderMyDuelTower, which draws the scope chosen at that moment. An
    // answer for the other scope is kept in its own read and does not replace what is on the
    // screen.
    const readOf = (name: Scope) =>
      createRead(host, {
        url: () => myUrl("/api/my/duels/tower", { scope: name }),
        bare: true,
        parse: (reply) => readDuelTower(reply, name, host.city.currency()),
        paint: renderMyDuelTower,
        onStatus: renderMyDuelTower,
        failure: FAILURE,
      });
    const reads = { city: readOf("city"), network: readOf("network") };
    // Zero stands for a scope not read yet or one whose last read failed, so the next show asks
    // again.
    const readAt = { city: 0, network: 0 };
    let scope: Scope = "city";
    // Undefined until the boards first name a scope, so that first call decides the tower's scope.
    let scopeOfBoards: Scope | undefined;
    // Once false it stays so until the next mount: show then turns each wish for the network into
    // the city.
    let hasNetwork = true;

    function bodyHtml(): Html {
      const { data, status } = reads[scope];
      // A failure goes before data, so older floors give way to the message and the retry button.
      if (!status.failure) return data ? floorsHtml(data) : skeletonHtml();
      const action = buttonHtml({ label: "Повторить", marks: { "data-duel-tower-retry": true } });
      return emptyHtml({ icon: "cloud-off", title: "Башня не загрузилась", text: status.failure.message, action });
    }

    function renderMyDuelTower(): void {
      const network = hasNetwork ? {} : { disabled: true, title: "Общий рейтинг сети пока не поддерживается" };
      patch(portalDuelTower, towerPanelHtml({ scope, scopeMark: "data-duel-tower-scope" }, bodyHtml(), network));
    }

    // Sets the scope and paints before it waits, so a tap shows its tab at once, with the floors
    // already there or a skeleton. Without force, data younger than a minute is kept: after 59
    // seconds nothing is asked, after 60 it is.
    async function show(wanted: Scope, force = false): Promise<void> {
      const asked = hasNetwork ? wanted : "city";
      const read = reads[asked];
      scope = asked;
      renderMyDuelTower();
      if (!force && read.data && Date.now() - readAt[asked] < FRESH_FOR_MS) return;
      readAt[asked] = (await (force ? read.reload() : read.load())) ? Date.now() : 0;
      // The city has no further fallback, so the call of show below cannot repeat itself.
      if (asked === "city" || !UNSUPPORTED.includes(read.status.failure?.status ?? 0)) return;
      hasNetwork = false;
      await show("city");
    }

    /** The boards name their scope at every refresh. The tower follows a change of it, and else keeps its own. */
    function loadMyDuelTower({ scope: named }: { scope: Scope }): Promise<void> {
      // If the boards say city, the reader taps network and the boards then refresh with city
      // again, the tower stays on network. It moves once the boards name another scope than last
      // time.
      const wanted = named === scopeOfBoards ? scope : named;
      scopeOfBoards = named;
      return show(wanted);
    }

    bindLook(portalDuelTower, host.signal);
    bindActions(host, portalDuelTower, {
      click: {
        "duel-tower-scope": (value) => show(value === "network" ? "network" : "city", true),
        "duel-tower-retry": () => show(scope, true),
      },
    });
    return { loadMyDuelTower };
  },
});
