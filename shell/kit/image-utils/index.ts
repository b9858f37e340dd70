/*
 * Shrinks pictures to square JPEG data URLs, and draws text as a QR code on a canvas, with a
 * placeholder when encoding or drawing throws.
 */
import { drawQrPlaceholder } from "../../../lib/dom/qr-placeholder";
import { readDataUrl } from "../../../lib/screen/files/content";
import { shrinkPicture, whiteContext } from "../../../lib/screen/files/picture";
import { buildQrMatrix } from "./qr-matrix";

const QUIET_ZONE = 4;

/** The centre square of a picture as a JPEG data URL. */
export async function resizeImage(file: Blob, size: number): Promise<string> {
  return readDataUrl(await shrinkPicture(file, { side: Math.max(1, Math.floor(size) || 1), square: true }));
}

/** Every module gets a whole number of pixels: phone cameras reject a blurred code. */
function drawQr(canvas: HTMLCanvasElement, text: string): void {
  const matrix = buildQrMatrix(text);
  const modulesAcross = matrix.length + 2 * QUIET_ZONE;
  // The present canvas width is the budget: at 240 pixels a code of 21 + 8 = 29 modules gets 8
  // pixels a module, and the canvas ends up 232 wide. A canvas narrower than the code gets 1 pixel
  // a module and grows.
  const unit = Math.max(1, Math.floor((canvas.width || 240) / modulesAcross));
  const side = unit * modulesAcross;
  // Setting the size wipes a canvas and resets its context, so it has to come before the painting.
  Object.assign(canvas, { width: side, height: side });
  Object.assign(canvas.style, { width: `${side}px`, height: `${side}px`, imageRendering: "pixelated" });
  const context = whiteContext(canvas);
  context.fillStyle = "#000000";
  matrix.forEach((modules, row) => {
    modules.forEach((dark, column) => {
      if (dark) context.fillRect((column + QUIET_ZONE) * unit, (row + QUIET_ZONE) * unit, unit, unit);
    });
  });
}

export function renderQrToCanvas(canvas: HTMLCanvasElement, text: string): void {
  try {
    drawQr(canvas, text);
  } catch {
    drawQrPlaceholder(canvas);
  }
}
