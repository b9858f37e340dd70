/*
 * Ties a preparation run and its panel to the events of the page. Status flows from the
 * preparation into the panel. A lost network, a hidden page or data saving pauses a run that is
 * under way, while a changed account, paused access or a page being left also closes the panel.
 * The listeners share the host's signal, so they end together.
 */
import type { Host } from "../../../contracts/host";
import type { WorksetLink, WorksetOperations } from "../../../contracts/workset";
import { connectionHint, NO_NETWORK, SAVING_DATA, savesData } from "./conditions";
import { contextOrNothing } from "./context";
import { hiringSaved } from "./hiring-pages";
import { createPanel } from "./panel";
import { createPreparation } from "./preparation";

export function createWorkset(host: Host, link: WorksetLink): WorksetOperations {
  const { signal } = host;
  // The callback names `panel` one line before it exists, which works as long as no status is
  // reported while createPreparation itself is still running.
  const preparation = createPreparation(link, (status) => panel.render(status));
  const panel = createPanel(host, preparation);
  const { status, prepare, pause } = preparation;

  /** Only a run can be paused: an idle panel must not report a pause every time the person looks away. */
  const pauseRun = (reason: string) => preparation.isRunning() && pause(reason);
  function leave(): void {
    pause("Аккаунт или доступ изменился");
    panel.close();
  }

  addEventListener("offline", () => pauseRun(NO_NETWORK), { signal });
  document.addEventListener(
    "visibilitychange",
    () => document.hidden && pauseRun("Подготовка приостановлена: приложение скрыто"),
    { signal },
  );
  connectionHint()?.addEventListener("change", () => savesData() && pauseRun(SAVING_DATA), { signal });
  for (const event of ["tarkel:account-changing", "tarkel:offline-access-paused", "pagehide"]) {
    addEventListener(event, leave, { signal });
  }
  for (const event of [
    "tarkel:pwa-outbox-changed",
    "tarkel:offline-actions-outbox-changed",
    "tarkel:hiring-outbox-changed",
  ]) {
    addEventListener(event, preparation.yieldToQueue, { signal });
  }

  // Turned off, it closes the panel; turned on there, it lets the preparation begin.
  addEventListener("tarkel:offline-preference-changed", () => void preparation.refresh(), { signal });

  return {
    status,
    prepare,
    pause,
    open: panel.open,
    close: panel.close,
    // The context is asked of the bridge at each call, not once when the workset is created.
    hiringSaved: (path) => hiringSaved(path, contextOrNothing(link.bridge)),
  };
}
