// The page's part of the workset: the binding and the button. The rest loads on first use.
import type { OfflineWorkset, WorksetLink, WorksetOperations, WorksetStatus } from "../../../contracts/workset";
import { closest } from "../../../lib/dom/dom";
import { globals } from "../../../lib/globals";
import { publish } from "../../../lib/publish";

const NOT_LOADED: WorksetStatus = {
  state: "unavailable",
  sections: [],
  message: "Нет сети — проверь подключение и повтори",
};

/**
 * One object shared with the loaded part, so a bridge or listener added before loading is still
 * seen there.
 */
const link: WorksetLink = { listeners: new Set() };
let loaded: WorksetOperations | undefined;

/**
 * Keeps the result for pause and close, which act only on what is already loaded and so never
 * start a load themselves.
 */
async function load(): Promise<WorksetOperations | undefined> {
  loaded = await globals.loadOfflineWorkset(link);
  return loaded;
}

const workset: OfflineWorkset = {
  bind(bridge) {
    // A missing bridge fails here too, because its members then read as undefined.
    if (
      [bridge?.getContext, bridge?.request, bridge?.cityOperationalDateIso].some(
        (member) => typeof member !== "function",
      )
    ) {
      throw new TypeError("Нужны контекст, транспорт и дата города");
    }
    // Binding again stops a running preparation, since its job still holds the earlier bridge and
    // context.
    if (link.bridge) loaded?.pause("Контекст обновлён");
    link.bridge = bridge;
    return workset;
  },
  mountEntry(host) {
    // A host that already has the button gets no second one, and the caller gets undefined. The
    // click is handled by the document listener below, so the button needs no handler of its own.
    if (!host || host.querySelector("[data-offline-workset]")) return undefined;
    const button = Object.assign(document.createElement("button"), { type: "button", className: "btn" });
    button.textContent = "Подготовить офлайн";
    button.dataset.offlineWorkset = "";
    return host.appendChild(button);
  },
  subscribe(listener) {
    link.listeners.add(listener);
    return () => void link.listeners.delete(listener);
  },
  open: async () => Boolean(link.bridge && (await (await load())?.open())),
  status: async () => (await load())?.status() ?? NOT_LOADED,
  prepare: async (options) => (await load())?.prepare(options) ?? NOT_LOADED,
  hiringSaved: async (path) => (await load())?.hiringSaved(path) ?? null,
  pause: (reason) => loaded?.pause(reason),
  close: () => loaded?.close(),
};

// A screen may also have the button in its own markup.
document.addEventListener("click", async (event) => {
  // open() gives false when no bridge is bound or the rest could not be had; both end in this
  // message.
  if (closest(event, "[data-offline-workset]") && !(await workset.open()))
    globals.showToast(NOT_LOADED.message, "error");
});

publish("TarkelOfflineWorkset", workset);
