/*
 * Starts what the kit needs from the beginning and hands the viewer and the image helpers to
 * `expose`. Those modules are named only inside functions that call import(), so loading this code
 * does not load them.
 */
import { expose } from "../../lib/globals";
import { latePage } from "../../lib/net/late-page";
import { later } from "../../lib/net/later";
import { bindDuelEntry } from "./duel-entry";
import { startMotion } from "./motion/start";
import "./photos";

const images = () => import("./image-utils");
const viewer = () => import("./shared-media-viewer");
const startFloatingButtons = later(() => import("./floating-buttons"), "startFloatingButtons");

/** What runs from the controller's first moment, before anybody is known to be signed in. */
export function startKit(): void {
  void startMotion();
  // Nothing waits for these two promises: bindDuelEntry runs in the same turn.
  void latePage.then(() => startFloatingButtons());
  bindDuelEntry();
}

expose({
  openMediaLightbox: later(viewer, "openMediaLightbox"),
  showReceiptGallery: later(viewer, "showReceiptGallery"),
  resizeImage: later(images, "resizeImage"),
  renderQrToCanvas: later(images, "renderQrToCanvas"),
});
