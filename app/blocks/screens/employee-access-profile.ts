/*
 * Binds the access rules at start and publishes them, while two image helpers stay behind a
 * dynamic import.
 */
import { forward } from "../../../lib/bridge";
import { expose } from "../../../lib/globals";
import { later } from "../../../lib/net/later";
import { screenAccess } from "../../../modules/shell/screen-access";

/**
 * Wrapped in a function so that starting the block does not request the image code.
 */
const images = () => import("../../../modules/kit/image-utils");

export function startEmployeeAccessProfile(): void {
  const navigate = (route: string) => {
    location.hash = route;
  };
  expose(screenAccess.bind({ ...forward("getState"), navigate }));
  expose({ resizeImage: later(images, "resizeImage"), renderQrToCanvas: later(images, "renderQrToCanvas") });
}
