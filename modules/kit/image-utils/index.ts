/*
 * Turns a picked picture into a small square JPEG and draws a text as a QR code on a given canvas.
 * Both ways pass through whiteContext, which has to run after the canvas has its final size. A
 * picture that cannot be decoded rejects the promise, while a QR code that cannot be drawn is
 * replaced by a placeholder.
 */
import { drawQrPlaceholder } from "../../../lib/dom/qr-placeholder";
import { publish } from "../../../lib/publish";
import { buildQrMatrix } from "./qr-matrix";

const JPEG_QUALITY = 0.85;
const QUIET_ZONE = 4;

/** Whitened first: a QR code needs it, and JPEG would turn a transparent background black. */
function whiteContext(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("Canvas 2D context is unavailable");
  context.fillStyle = "#ffffff";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return context;
}

function loadImage(file: Blob): Promise<HTMLImageElement> {
  // The address keeps the file's data alive until it is revoked, so that happens after a failed
  // load as well.
  const address = URL.createObjectURL(file);
  return new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error("The picture cannot be decoded"));
    image.src = address;
  }).finally(() => URL.revokeObjectURL(address));
}

/** The centre square of a picture as a JPEG data URL. */
async function resizeImage(file: Blob, size: number): Promise<string> {
  // Zero, a negative size, a fraction below one and NaN all become 1, so the canvas has at least
  // one pixel.
  const side = Math.max(1, Math.floor(size) || 1);
  const image = await loadImage(file);
  const canvas = Object.assign(document.createElement("canvas"), { width: side, height: side });
  const context = whiteContext(canvas);
  // The larger ratio covers the whole square. A 400×200 picture at size 100 is scaled by 0.5 to
  // 200×100 and drawn from x = -50, which cuts 50 pixels off each side.
  const scale = Math.max(side / image.width, side / image.height);
  const [width, height] = [image.width * scale, image.height * scale];
  context.imageSmoothingQuality = "high";
  context.drawImage(image, (side - width) / 2, (side - height) / 2, width, height);
  return canvas.toDataURL("image/jpeg", JPEG_QUALITY);
}

/** Every module gets a whole number of pixels: phone cameras reject a blurred code. */
function drawQr(canvas: HTMLCanvasElement, text: string): void {
  const matrix = buildQrMatrix(text);
  const modulesAcross = matrix.length + 2 * QUIET_ZONE;
  // With 25 modules and a width of 240, 33 units across give 7 pixels each and a side of 231. A
  // code too big for the width still gets one pixel per module, so the canvas may grow.
  const unit = Math.max(1, Math.floor((canvas.width || 240) / modulesAcross));
  const side = unit * modulesAcross;
  // Setting the size wipes a canvas and resets its context, so it comes before the white fill.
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

function renderQrToCanvas(canvas: HTMLCanvasElement, text: string): void {
  try {
    drawQr(canvas, text);
  } catch {
    drawQrPlaceholder(canvas);
  }
}

export const imageUtils = publish("TarkelImageUtils", { resizeImage, renderQrToCanvas });

declare global {
  var TarkelImageUtils: typeof imageUtils | undefined;
}
