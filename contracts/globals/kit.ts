/*
 * Types the shared motion and media-viewing calls; its type imports make it a module, as `declare
 * global` requires.
 */
import type { ShipGallery } from "../media";
import type { MotionRuntime } from "../motion";

declare global {
  interface Globals {
    /** `safelyRunTarkelMotion((motion) => motion.acknowledgeSuccess(badge))`. Never throws. */
    safelyRunTarkelMotion(action: (motion: MotionRuntime) => void): void;

    openMediaLightbox(src: string, name?: string): void;
    showReceiptGallery(gallery: ShipGallery): Promise<void>;
  }
}
