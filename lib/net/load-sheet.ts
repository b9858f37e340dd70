const LIMIT_MS = 8000;
const MARKER = "data-tarkel-route-style";

const loads = new Map<string, Promise<HTMLLinkElement>>();
/** No screen has it. */
const UNUSED = "not all";

function requestSheet(address: string, isShared: boolean): Promise<HTMLLinkElement> {
  const link = Object.assign(document.createElement("link"), { rel: "stylesheet", media: UNUSED });
  // The browser would let a sheet that nobody uses wait.
  Object.assign(link, { fetchPriority: "high", href: address });
  link.setAttribute(MARKER, isShared ? "shared" : "1");
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => fail("Таймаут загрузки стилей"), LIMIT_MS);

    function fail(reason: string): void {
      clearTimeout(timer);
      link.remove();
      reject(new Error(`${reason} ${address}`));
    }

    link.addEventListener("load", () => {
      clearTimeout(timer);
      resolve(link);
    });
    link.addEventListener("error", () => fail("Не удалось загрузить стили"));
    // An area's rules win over the shared components', in whatever order the screens were opened.
    const firstOfAnArea = isShared ? document.head.querySelector(`link[${MARKER}="1"]`) : null;
    document.head.insertBefore(link, firstOfAnArea);
  });
}

/**
 * Brings a sheet once; callers share the load. One that fails leaves nothing behind, so the next call asks again. Each sheet
 * that comes into use has the browser style the whole page anew. So the answer puts it into use: at the moment when the
 * page changes anyway.
 */
export function bringSheet(address: string, { isShared = false } = {}): Promise<() => void> {
  const load =
    loads.get(address) ??
    requestSheet(address, isShared).catch((error) => {
      loads.delete(address);
      throw error;
    });
  loads.set(address, load);
  return load.then((link) => () => {
    if (link.media === UNUSED) link.media = "";
  });
}

export async function loadSheet(address: string, options?: { isShared?: boolean }): Promise<void> {
  (await bringSheet(address, options))();
}
