// «Инвентаризация»: what a city owns, who holds it, and the monthly stock-take.
import type { LiveReloadContext } from "../../contracts/live";
import type { RevealTarget, Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { globals } from "../../lib/globals";
import { isRecord } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { bindListSearch } from "../../lib/screen/list-search";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createPresentation } from "../../lib/screen/look/presentation";
import { closeViewMore } from "../../lib/screen/look/view-bar";
import { createAccess } from "./access/access";
import { followPhotos } from "./artwork";
import type { Inventory, Part, View } from "./context";
import { isIn, showPlaces } from "./frame/places";
import { createReads, parseItem } from "./frame/reads";
import { createRoad } from "./frame/road";
import { createWaiting } from "./frame/waiting";
import { createParts } from "./parts";

declare global {
  interface Globals {
    /** For a new position. */
    openInventoryDialog?(): unknown;
  }
}

/**
 * An upper bound in milliseconds: a browser that never falls idle still runs the callback after
 * it. The timer fallback does not use it.
 */
const IDLE_LIMIT_MS = 900;

/**
 * Nothing here can cancel the run, so a callback has to check for itself that it is still wanted.
 * The one in `enter` does so by comparing its visit with `stay`.
 */
function whenIdle(run: () => unknown): void {
  if ("requestIdleCallback" in globalThis) requestIdleCallback(run, { timeout: IDLE_LIMIT_MS });
  else setTimeout(run);
}

/**
 * What a change of city goes back to; mode, segment and board are left out and so survive it.
 * Spreading this copies the reference to `selected`, not the set, which is why `enter` lays a new
 * set over it.
 */
const ALL = { category: "all", issue: "all", isSelecting: false, selected: new Set<string>() };

export default defineScreen({
  routes: ["inventory", "equipment"],
  offers: ["openInventoryDialog"],
  firstReads: [
    "/api/inventory?city={city}",
    "/api/equipment?city={city}",
    "/api/inventory/audit?city={city}",
    "/api/inventory-access?city={city}",
  ],
  mount(host) {
    const {
      inventoryPage: page,
      invWaiting,
      inbSearch,
    } = findElements({ inventoryPage: "element", invWaiting: "element", inbSearch: "input" });
    const presentation = createPresentation({ screen: "inventory" });
    // One object for the screen and its parts, which reach it through `inventory`. Change it in
    // place, as `choose` and `enter` do: a replacement would leave the parts with the old one.
    const view: View = { mode: "audit", segment: "stock", isBoard: presentation.isBoard(), ...ALL };
    // Set by `enter` and cleared by `close`. Without it `repaint` and `reload` do nothing, so a
    // callback that comes too early or too late is harmless to the page.
    let stay: Visit | undefined;
    let shownCity = "";

    // The two need each other, hence the arrow: `waiting` has no value until the next statement
    // has run, and reading it sooner would throw. `repaint` and `reload` are function
    // declarations, so they can be handed over before their bodies.
    const reads = createReads(host, { repaint, stockRead: () => waiting.hasRead() });
    const waiting = createWaiting(host, { changed: repaint, settled: reload });
    const access = createAccess(host, { paint: repaint, switched: reload });
    const isCutOff = () => reads.stock.status.savedAt !== undefined;
    const inventory: Inventory = {
      host,
      page,
      view,
      ...reads,
      search: bindListSearch(host, inbSearch, repaint),
      // A profile that has not been read yet is null and gives no right to write.
      mayWrite: () => host.state.profile !== null && !isReadOnlyProfile(host.state.profile),
      mayAdd: () => inventory.mayWrite() && !access.isClosed(),
      rows: () => waiting.rows(reads.stock.data?.items ?? [], host.city.code()),
      find: (id) => inventory.rows().find((row) => row.id === id),
      writes: waiting.writes,
      send: createRoad(host, isCutOff),
      ahead: waiting.ahead,
      // Lays the server's reply over the stock without another request. Only a known id is
      // replaced: with 1, 2 and 3 in the list, a reply for 2 changes the middle one, and a reply
      // for 4 changes nothing. A reply without an item has the stock read again.
      async adopt(reply) {
        if (!isRecord(reply.item)) return void (await reads.stock.reload());
        const item = parseItem(reply.item);
        reads.stock.amend((stock) => ({
          ...stock,
          items: stock.items.map((known) => (known.id === item.id ? item : known)),
        }));
        repaint();
      },
      bindRows(root) {
        // The value of `data-inv-action` is the action itself. The other marks carry a row's id,
        // so their action is named here.
        bindActions(host, root, {
          click: { "inv-action": act, "inb-files": (_, control) => act("files", control) },
          change: {
            "inv-status": (_, control) => act("status", control),
            "inv-serial": (_, control) => act("serial", control),
          },
        });
      },
      choose(change) {
        // Has to be worked out before the assignment, after which the old mode is gone and the two
        // would always agree.
        const modeChanges = change.mode !== undefined && change.mode !== view.mode;
        Object.assign(view, change);
        if (modeChanges) closeViewMore(page);
        // The catalogue leaves the stock-take out of its refreshes, so on the way out of it the
        // revision is loaded anew. The repaint below does not wait for that.
        if (modeChanges && view.mode !== "catalog" && stay) void reads.revision.load(stay);
        repaint();
      },
      repaint,
      reload,
    };
    const { parts, offered } = createParts(inventory, presentation, access);
    const shownParts = () => (stay ? parts.filter((part) => isIn(part.in ?? "", view)) : []);

    function repaint(): void {
      if (!stay) return;
      // On its own route it stays, so that a city can add its first unit there.
      const hasNoUnits = reads.equipment.data?.items.length === 0;
      // While the equipment has not been read, its length is undefined and not 0, so the segment
      // is not thrown back too soon. This comes before the next two steps because both go by the
      // view.
      if (hasNoUnits && view.isBoard && stay.route !== "equipment") view.segment = "stock";
      showPlaces(page, view);
      for (const part of shownParts()) part.paint?.();
    }

    const shownReads = () => [reads.stock, reads.equipment, ...(view.mode === "catalog" ? [] : [reads.revision])];

    // Fails only on an exact `false`: a part without a `refresh` yields undefined and does not
    // count against the result. So true, undefined and true give true, and a single false among
    // them gives false.
    async function refresh(context?: Partial<LiveReloadContext>): Promise<boolean> {
      const own = shownParts().map((part) => part.refresh?.(context));
      return !(await Promise.all([...shownReads().map((read) => read.refresh(context)), ...own])).includes(false);
    }

    async function reloadQuietly(context: LiveReloadContext): Promise<boolean> {
      const isFresh = await refresh(context);
      // `canContinue` is asked after the wait, since the answer may have changed during it. The
      // context is loaded on the side and has no say in the result.
      if (isFresh && (context.moved || context.cursorPrimed) && context.canContinue())
        void globals.loadAuditContext("inventory", true, { quiet: true, currentSince: context.currentSince });
      return isFresh;
    }

    async function reload(): Promise<boolean> {
      if (!stay) return false;
      const own = shownParts().map((part) => part.refresh?.());
      return !(await Promise.all([...shownReads().map((read) => read.reload()), ...own])).includes(false);
    }

    // `stay` comes first, because painting and the choice of shown parts depend on it. The reset
    // precedes the route's own mode and segment, and the first paint does not wait for the reads.
    function enter(visit: Visit): Promise<unknown> {
      stay = visit;
      if (shownCity !== host.city.code()) {
        shownCity = host.city.code();
        Object.assign(view, { ...ALL, selected: new Set() });
        // All the parts, the hidden ones too, or one of them could later show what it kept of the
        // former city.
        for (const part of parts) part.reset?.();
      }
      if (visit.route === "equipment") Object.assign(view, { mode: "catalog", segment: "equipment" });
      invWaiting.dataset.city = shownCity;
      void globals.renderWaitingActions(invWaiting);
      repaint();
      const own = parts.map((part) => part.open?.(visit));
      // Under the catalogue it is read too, so that the device holds it when the counting begins without a network.
      if (view.mode === "catalog") whenIdle(() => stay === visit && reads.revision.load(visit));
      const loading = Promise.all([...shownReads().map((read) => read.load(visit)), ...own]);
      void globals.loadAuditContext("inventory");
      return loading;
    }

    // One after another, in the parts' order: the first that answers true ends the search, and the
    // later ones are not asked.
    async function reveal(target: RevealTarget): Promise<boolean> {
      for (const part of parts) if (await part.reveal?.(target)) return true;
      return false;
    }

    // Merged by name, so of two parts with the same action the later one wins. Names have to
    // differ across the parts.
    const actions = Object.assign({}, ...parts.map((part: Part) => part.actions)) as NonNullable<Part["actions"]>;

    /** On the row that the nearest `data-inb-id` names. */
    function act(action: string, control: HTMLElement): unknown {
      // The row is looked up at the time of the click, so the action gets its present state and
      // not the painted one. With no id, no such row or no such action, nothing happens.
      const id = control.closest<HTMLElement>("[data-inb-id]")?.dataset.inbId;
      const row = id === undefined ? undefined : inventory.find(id);
      return row && actions[action]?.(row, control);
    }

    // A stock-take shows what waits, and what was refused, in its own lines.
    const except = { entityExcept: "/api/inventory/audit/" };
    Object.assign(invWaiting.dataset, { entityPrefix: "/api/inventory", ...except, unconfirmedOnly: "" });
    followPhotos(host.signal);
    bindLook(page, host.signal);
    presentation.bind(page, (isBoard) => inventory.choose({ isBoard }), host.signal);
    inventory.bindRows(page);

    return {
      open(visit) {
        view.isBoard = presentation.enter();
        // The classic list is one of the catalogue's forms.
        if (!view.isBoard) view.mode = "catalog";
        return enter(visit);
      },
      reload: reloadQuietly,
      liveCity: () => "",
      edits: "#inbList, #invTable, #inbAudit, dialog",
      reveal,
      close() {
        // The view, the reads and the shown city are kept, so a return to the same city finds its
        // filters and selection as they were.
        stay = undefined;
      },
      ...offered,
    };
  },
});
