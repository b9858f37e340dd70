/**
 * A photo made small on the device, as a JPEG.
 *
 *   const photo = await shrinkPicture(file, { side: 1600, quality: 0.8 });
 *   const avatar = await readDataUrl(await shrinkPicture(file, { side: 256, square: true }));
 */

interface PictureSize {
  /** The longer side at most; a smaller picture keeps its size. */
  side: number;
  /** The centre square, at exactly that side. */
  square?: boolean;
  quality?: number;
}

const UNREADABLE = "Не удалось обработать фото";

/** Whitened first: a QR code needs it, and JPEG would turn a transparent background black. */
export function whiteContext(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("Canvas 2D context is unavailable");
  context.fillStyle = "#ffffff";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return context;
}

/** An image element turns the picture as the camera noted it. */
export function loadImage(file: Blob): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(file);
  return new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error(UNREADABLE));
    image.src = address;
  }).finally(() => URL.revokeObjectURL(address));
}

/** Rejects, with a text for the person, when the file is no picture that this browser can read. */
export async function shrinkPicture(file: Blob, { side, square, quality = 0.85 }: PictureSize): Promise<File> {
  const image = await loadImage(file);
  const [shorter, longer] = [Math.min(image.width, image.height), Math.max(image.width, image.height)];
  const scale = square ? side / shorter : Math.min(1, side / longer);
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  const [width, height] = [scaled(image.width), scaled(image.height)];
  const canvas = Object.assign(
    document.createElement("canvas"),
    square ? { width: side, height: side } : { width, height },
  );
  const context = whiteContext(canvas);
  context.imageSmoothingQuality = "high";
  context.drawImage(image, (canvas.width - width) / 2, (canvas.height - height) / 2, width, height);
  const jpeg = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/jpeg", quality));
  if (!jpeg) throw new Error(UNREADABLE);
  const name = (file instanceof File && file.name.replace(/\.[^.]*$/, "")) || "photo";
  return new File([jpeg], `${name}.jpg`, { type: jpeg.type });
}
