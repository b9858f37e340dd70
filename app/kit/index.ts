import { callGlobal, forward } from "../../lib/bridge";
import { expose, globals } from "../../lib/globals";
import { latePage } from "../../lib/net/late-page";
import { bindDuelEntry } from "./duel-entry";
import { startMotion } from "./motion";

function bindViewer() {
  return globalThis.TarkelSharedMediaViewer?.bind({
    ...forward("getElements", "getDocument", "getWindow"),
    getShipGallery: () => globals._shipGallery,
    setShipGallery: (gallery) => {
      globals._shipGallery = gallery;
    },
    galleryStep: (delta) => callGlobal("_shipGalleryStep", delta),
  });
}

let viewer: ReturnType<typeof bindViewer>;

/** What needs the page's elements and that no screen starts for itself. */
function startInterfaceKit(): void {
  void latePage.then(() => {
    viewer = bindViewer();
  });
  globals.wireListSearch();
  globals.bindPreferenceControls();
}

/** What runs from the controller's first moment, before anybody is known to be signed in. */
export function startKitRuntimes(): void {
  void startMotion();
  void latePage.then(() => globalThis.TarkelFloatingButtonsRuntime?.start());
  bindDuelEntry();
}

expose({
  startInterfaceKit,
  _shipGallery: null,
  openMediaLightbox: (src, name) => void latePage.then(() => viewer?.openMediaLightbox(src, name)),
});
