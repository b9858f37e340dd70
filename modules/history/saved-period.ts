// «Сохранить период для оффлайн»: the whole log of the present filters, for reading without a network.
import type { Host } from "../../contracts/host";
import { errorMessage } from "../../lib/parse";

export function createSavedPeriod(host: Host, { filter, paint }: { filter(): string; paint(): void }) {
  // Text for the button and lock in one: while it is not empty, `save` refuses to start a second
  // time.
  let progress = "";

  async function save(): Promise<void> {
    const engine = globalThis.TarkelOfflineOperations;
    if (!engine || progress) return;
    // Both are taken before the wait. If the filters change meanwhile, the saving goes on for the
    // old query but its counter is no longer shown; the toasts ask `holds` first.
    const [holds, wanted] = [host.capture(), filter()];
    const show = (text: string) => {
      progress = text;
      paint();
    };
    show("Сохраняю…");
    try {
      const { loaded, total, complete, reason } = await engine.saveAuditPeriod(`/api/audit?${wanted}`, (now) => {
        if (holds() && filter() === wanted) show(`Сохраняю ${now.loaded} из ${now.total}`);
      });
      const end = complete ? "период загружен полностью" : `период загружен частично. ${reason}`;
      if (holds()) host.toast(`Сохранено ${loaded} из ${total} записей · ${end}`, "info");
    } catch (error) {
      if (holds()) host.toast(errorMessage(error, "Не удалось сохранить период"), "info");
    } finally {
      // Runs after success and failure alike. A text left behind would keep the button disabled
      // and block each later save.
      show("");
    }
  }

  return { save, progress: () => progress };
}
