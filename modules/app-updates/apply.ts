import type { Host } from "../../contracts/host";
import { waitAtMost } from "../../lib/async";
import { isPackagedApp } from "../../lib/installed-app";

const WORKER_PATIENCE_MS = 3000;

async function updateWorker(): Promise<void> {
  await (await navigator.serviceWorker?.getRegistration())?.update();
}

/** The parameter leads past every cache. What is typed is on the device before it is painted, and comes back. */
export async function applyWebUpdate({ toast }: Pick<Host, "toast">): Promise<void> {
  if (isPackagedApp()) return toast("Встроенный интерфейс обновляется вместе с APK. Обновите приложение.");
  toast("Применяю обновление…");
  await waitAtMost(updateWorker(), WORKER_PATIENCE_MS).catch(() => undefined);
  const address = new URL(location.href);
  address.searchParams.set("web-update", String(Date.now()));
  location.replace(address);
}
