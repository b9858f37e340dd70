// The settings' tab «Допродажи»: the catalogue of what photographers sell beside the photographs.
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { report } from "../../lib/screen/outcome";
import { createRead } from "../../lib/screen/read";
import { listHtml, summaryHtml } from "./cards";
import { createEditor, productPath } from "./editor";
import { createHistories } from "./history";
import { parseCatalogue } from "./replies";

declare global {
  interface Globals {
    /** Shows the pane to those who may use it. The settings' page must be there. */
    setupAddonProducts(): void | Promise<void>;
    loadAddonProducts(): Promise<unknown> | undefined;
  }
}

export default defineEntry({
  offers: ["setupAddonProducts"],
  ifLoaded: ["loadAddonProducts"],
  // The catalogue's read holds the data, and the editor, the histories and the buttons look it up
  // there when needed. A change is followed by `loadAddonProducts`, so the page shows what the
  // server holds and not what was assumed.
  mount(host) {
    const { addonProductsBlock: block, ...elements } = findElements({
      addonProductsBlock: "element",
      addonProductNewBtn: "button",
      addonSummary: "element",
      addonProductsNotice: "element",
      addonProductsList: "element",
    });
    // A function and not a value, so that the profile is read anew at each call.
    const isAllowed = () => host.state.profile?.can_manage_users === true;
    const archive = createCommand(host, { failure: "Не удалось изменить товар" });
    // The function is hoisted, but it reads `catalogue`. Neither this call nor the next may paint
    // before that constant is assigned.
    const histories = createHistories(host, renderAddonProducts);
    const catalogue = createRead(host, {
      url: () => (isAllowed() ? "/api/addon-products" : undefined),
      parse: parseCatalogue,
      paint: renderAddonProducts,
      notice: () => elements.addonProductsNotice,
      skeletonLines: 4,
      failure: "Не удалось загрузить каталог",
    });
    // Histories are reloaded too, because a change to a product can add to its open history.
    const loadAddonProducts = () => Promise.all([catalogue.reload(), histories.reload()]);
    const { openAddonProductEditor } = createEditor(host, loadAddonProducts, () => catalogue.data?.items ?? []);
    const productOf = (id: string) => catalogue.data?.items.find((item) => item.id === id);

    function renderAddonProducts(): void {
      // Before the first load there is no data: the summary shows dashes, the list is empty and
      // the button for a new product is disabled.
      const { data } = catalogue;
      // The editor's grid needs the catalogue's cities.
      elements.addonProductNewBtn.disabled = !data;
      patch(elements.addonSummary, summaryHtml(data?.summary));
      patch(elements.addonProductsList, data ? listHtml(data.items, histories.panelOf) : html``);
    }

    async function toggleArchive(id: string, control: HTMLElement): Promise<void> {
      const product = productOf(id);
      // Only archiving asks first; restoring goes straight on. An id that is no longer in the
      // catalogue ends here.
      if (!product || (product.active && !(await host.confirm(`Убрать «${product.name}» в архив?`)))) return;
      // The revision is the one this page last loaded, and `active` is sent as the opposite of
      // what the card shows.
      const body = { revision: product.revision, active: !product.active };
      const outcome = await archive.send({ path: productPath(id), method: "PATCH", body, control });
      // Reloaded whatever the outcome, so that a refused change shows the card's present state.
      // `product` is still the old object, so `product.active` below means that it has just been
      // archived.
      await loadAddonProducts();
      report(host, outcome, product.active ? "Товар перемещён в архив" : "Товар снова активен");
    }

    function setupAddonProducts(): void {
      block.hidden = !isAllowed();
      renderAddonProducts();
    }

    // Serves both buttons: an id that no product has yields `undefined`, and the editor then opens
    // for a new product.
    const edit = (id: string) => openAddonProductEditor(catalogue.data?.cities ?? [], productOf(id));
    bindActions(host, block, {
      click: {
        "addon-new": edit,
        "addon-edit": edit,
        "addon-history": histories.toggle,
        "addon-toggle": toggleArchive,
      },
    });
    return { setupAddonProducts, loadAddonProducts };
  },
});
