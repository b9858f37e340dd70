import type { Page } from "@playwright/test";
import type { App } from "./app";
import { button } from "./business-day";

export const SLOW = { timeout: 60_000 };

/** The page starts anew without a server, and the shell that the device keeps for that is gone. */
export async function startCold(app: App, page: Page) {
  await page.evaluate(
    () =>
      new Promise<void>((done, fail) => {
        const opening = indexedDB.open("tarkel-scoped-reads-v1");
        opening.onsuccess = () => {
          const change = opening.result.transaction("meta", "readwrite");
          change.objectStore("meta").delete("startup");
          change.oncomplete = () => done();
          change.onerror = () => fail(change.error);
        };
      }),
  );
  const outage = app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await button(page, "Офлайн-режим").click();
  return outage;
}
