// The engine is several megabytes, so nothing of it is fetched before somebody asks to read a receipt.
import { OCR_FOLDER } from "./folder";

interface Reader {
  recognize(photo: File): Promise<{ data: { text: string } }>;
  terminate(): Promise<unknown>;
}

interface Progress {
  status: string;
  /** From 0 to 1. */
  progress: number;
}

interface Engine {
  createWorker(language: string, mode: undefined, options: object): Promise<Reader>;
}

const NOT_LOADED = "Не удалось загрузить OCR-модуль";

const engineOnPage = (): Engine | undefined => Reflect.get(globalThis, "Tesseract");

function loadReceiptOcrLibrary(): Promise<Engine> {
  return new Promise((resolve, reject) => {
    const present = engineOnPage();
    if (present) return resolve(present);
    const script = Object.assign(document.createElement("script"), { src: `${OCR_FOLDER}/tesseract.min.js` });
    script.onload = script.onerror = (event) => {
      script.remove();
      const engine = engineOnPage();
      const hasArrived = event instanceof Event && event.type === "load";
      if (engine) resolve(engine);
      else reject(new Error(hasArrived ? "OCR-модуль не запустился" : NOT_LOADED));
    };
    document.head.append(script);
  });
}

async function startWorker(onProgress: (percent: number) => void): Promise<Reader> {
  const engine = await loadReceiptOcrLibrary();
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error(NOT_LOADED));
    const options = {
      // A path that is left out is asked of a public CDN.
      workerPath: `${OCR_FOLDER}/worker.min.js`,
      corePath: `${OCR_FOLDER}/core`,
      langPath: `${OCR_FOLDER}/lang`,
      workerBlobURL: false,
      cacheMethod: "none",
      logger: ({ status, progress }: Progress) =>
        status === "recognizing text" && onProgress(Math.round(progress * 100)),
      // Language data that does not arrive is told only here: the engine's own promise would never settle.
      errorHandler: fail,
    };
    engine.createWorker("rus", undefined, options).then(resolve, fail);
  });
}

/** Reads the text of photos with one worker, which ends with the page. A start that failed is tried anew. */
export function createTextReader(signal: AbortSignal, onProgress: (percent: number) => void) {
  let worker: Promise<Reader> | undefined;

  function stop(): void {
    worker?.then((running) => running.terminate()).catch(() => undefined);
    worker = undefined;
  }

  addEventListener("pagehide", stop, { signal });

  return async function readText(photo: File): Promise<string> {
    try {
      worker ??= startWorker(onProgress);
      return (await (await worker).recognize(photo)).data.text;
    } catch (error) {
      stop();
      // The engine rejects with a bare English text.
      throw error instanceof Error ? error : new Error("Не удалось открыть фото чека");
    }
  };
}
