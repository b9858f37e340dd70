// Add-on sales: the block on the day's view, and the dialog in which issued goods are sold.
import { waitAtMost } from "../../../lib/async";
import { defineEntry } from "../../../lib/define-entry";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { createRead } from "../../../lib/screen/read";
import { cabinetHost, myUrl, onShiftMoneyChanged, refusesInPreview } from "../cabinet";
import { SALE_PATH, saleIntent } from "../writes/intents";
import { presentOwner } from "../writes/owner";
import { receiptsIn, withLaterReceipts } from "../writes/receipts";
import { createSaleDialog } from "./dialog";
import { addonBlockHtml } from "./markup";
import { parseAddonSales, withLaterSales } from "./record";

const FAILURE = "Допродажи не загрузились";
/** With a customer waiting, the stock that is held will do; the server tests it anyway. */
const FRESH_STOCK_WAIT_MS = 700;

/** The block belongs to the day's view, which may come after this entry or not at all. */
function blockPart(name: "notice" | "body"): Element | null | undefined {
  const block = document.getElementById("todayAddon");
  paint(block, html`<div data-addon-part="notice" hidden></div><div class="own-addon" data-addon-part="body"></div>`);
  block?.removeAttribute("hidden");
  return block?.querySelector(`[data-addon-part="${name}"]`);
}

export default defineEntry({
  offers: ["openAddonSaleDialog"],
  offersQuietly: ["loadMyAddonSales"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const dialog = createSaleDialog(host);
    const restored = saleIntent.restore();
    /** When the server's last list was asked for. */
    let listedAt = 0;

    const read = createRead(host, {
      url: () => myUrl(SALE_PATH),
      complete: (reply) => withLaterReceipts(SALE_PATH, reply),
      parse: parseAddonSales,
      paint(addons) {
        host.state.myAddon = addons;
        patch(blockPart("body"), addons ? addonBlockHtml(addons) : html``);
      },
      notice: () => blockPart("notice"),
      failure: FAILURE,
    });

    /** A copy that is older than the screen is not shown, nor are the sales that were added to it. */
    async function addLaterSales(): Promise<void> {
      const later = await withLaterReceipts(SALE_PATH, { offlineSavedAt: listedAt });
      // An amendment would end a newer read.
      if (receiptsIn(later).length && !read.status.loading) read.amend((addons) => withLaterSales(addons, later));
    }

    /** A sale that the server lists is confirmed, whatever became of its reply. */
    async function settle(reading: Promise<boolean>): Promise<boolean> {
      const askedAt = Date.now();
      const [isFresh] = await Promise.all([reading, restored]);
      if (isFresh) listedAt = askedAt;
      else await addLaterSales();
      const actor = presentOwner()?.expected_actor;
      for (const { client_key } of read.data?.sales ?? [])
        if (actor && client_key) saleIntent.confirm(actor, client_key);
      return isFresh;
    }

    const loadMyAddonSales = () => settle(read.load());

    async function openAddonSaleDialog(): Promise<void> {
      if (refusesInPreview(host)) return;
      const isSameView = host.capture();
      await (read.data ? waitAtMost(loadMyAddonSales(), FRESH_STOCK_WAIT_MS) : loadMyAddonSales());
      await restored;
      if (!isSameView()) return;
      if (read.data) await dialog.open(read.data);
      else host.toast(read.status.failure?.message ?? FAILURE, "error");
    }

    onShiftMoneyChanged(host, () => settle(read.reload()));
    return { loadMyAddonSales, openAddonSaleDialog };
  },
});
