const LIMIT_MS = 8000;
const MARKER = "data-tarkel-route-style";

const loads = new Map<string, Promise<void>>();

function requestSheet(address: string, isShared: boolean): Promise<void> {
  const link = Object.assign(document.createElement("link"), { rel: "stylesheet", href: address });
  link.setAttribute(MARKER, isShared ? "shared" : "1");
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => fail("Таймаут загрузки стилей"), LIMIT_MS);

    function fail(reason: string): void {
      clearTimeout(timer);
      link.remove();
      reject(new Error(`${reason} ${address}`));
    }

    link.addEventListener("load", () => resolve(clearTimeout(timer)));
    link.addEventListener("error", () => fail("Не удалось загрузить стили"));
    // An area's rules win over the shared components', in whatever order the screens were opened.
    const firstOfAnArea = isShared ? document.head.querySelector(`link[${MARKER}="1"]`) : null;
    document.head.insertBefore(link, firstOfAnArea);
  });
}

/** Inserts a sheet once; callers share the load. One that fails leaves nothing behind, so the next call asks again. */
export function loadSheet(address: string, { isShared = false } = {}): Promise<void> {
  const load =
    loads.get(address) ??
    requestSheet(address, isShared).catch((error) => {
      loads.delete(address);
      throw error;
    });
  loads.set(address, load);
  return load;
}
