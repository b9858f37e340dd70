import { forward } from "../../lib/bridge";
import { expose } from "../../lib/globals";

/** Screens call `TarkelPWA` itself; the controller only needs its start, which must be there in any case. */
export function startPwa(): void {
  const bridge = forward(
    "getElements",
    "getState",
    "readJsonSafe",
    "showToast",
    "refreshDayStatus",
    "flushWorkdayPending",
  );
  let pwaInit = () => {};
  try {
    if (!globalThis.TarkelPWA) throw new Error("the module is not in the page");
    globalThis.TarkelPWA.bind(Object.freeze(bridge));
    pwaInit = globalThis.TarkelPWA.pwaInit;
  } catch (error) {
    console.warn("[startup] PWA bridge failed; offline queue disabled", error);
  }
  expose({ pwaInit });
}
