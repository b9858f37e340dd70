import { latePage } from "../../lib/net/late-page";
// Brings what the build makes of an `import()`.
import "../../lib/net/later";
import { publish } from "../../lib/publish";
import { state } from "../state";

// Only observers need it, and they before the first frame: not `later()`, which waits for that.
const loadLock = () => import("./lock");

let lock: Awaited<ReturnType<typeof loadLock>> | undefined;

/** An observer sees everything and changes nothing. Every writer asks this at the moment of its write. */
export function isReadOnly(): boolean {
  const { profile } = state;
  return profile?.read_only_admin === true || profile?.read_only === true;
}

async function applyLock(): Promise<void> {
  if (isReadOnly()) lock ??= await loadLock();
  if (isReadOnly()) lock?.lockPage();
  else lock?.unlockPage();
}

/** Ends when the page is locked for an observer, and at once for everybody else. */
export async function lockForObserver(): Promise<void> {
  document.body.classList.toggle("tarkel-observer-mode", isReadOnly());
  // The page shows without it rather than not at all: the server refuses an observer's writes by itself.
  await applyLock().catch(() => void latePage.then(applyLock));
}

const observerMode = publish("TarkelObserverMode", { isReadOnly });

declare global {
  var TarkelObserverMode: typeof observerMode | undefined;
}
