/*
 * Runs the dialog that lists saved tasks or documents together with the changes still waiting for
 * the server. Each opening makes a visit, which carries the access check, the abort signal and the
 * busy flag, and hands it to the contents of the chosen kind. Reads go through `attempt` and
 * writes through `queue`, so errors, lost access and repainting are handled in one place. The
 * modal and its elements are shared by successive visits, so work left over from an earlier visit
 * must not touch them.
 */
import type { Host } from "../../../contracts/host";
import type { ResourceListKind } from "../../../contracts/offline-resources";
import type { OutboxEntry } from "../../../contracts/outbox";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintStatus, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { asText, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { saveFile } from "../../../lib/screen/files/download";
import { createModal } from "../../../lib/screen/modal";
import { outboxRows } from "../workspace/outbox-rows";
import { beginVisit, captureAccess, leaveFor } from "../workspace/saved-dialog";
import { waitingHtml } from "../workspace/waiting-card";
import { createDocuments } from "./documents";
import { entryHtml, isListed } from "./queue";
import { createTasks } from "./tasks";
import type { Contents, Visit } from "./visit";

const KINDS = {
  tasks: { title: "Задачи без связи", create: createTasks },
  documents: { title: "Документы без связи", create: createDocuments },
} as const;

interface Opening extends Visit {
  refresh(): Promise<void>;
  readonly life: AbortController;
}

export function createResourcesDialog(host: Host) {
  const { offlineResourceWorkspace, offlineResourceTitle, offlineResourceStatus, ...places } = findElements({
    offlineResourceWorkspace: "dialog",
    offlineResourceTitle: "element",
    offlineResourceStatus: "element",
    offlineResourceContent: "element",
    offlineResourceQueue: "element",
  });
  const { offlineResourceContent, offlineResourceQueue } = places;
  const resources = () => globalThis.TarkelOfflineResources;
  const message = (text: string, isNews = true) => paintStatus(offlineResourceStatus, text, isNews);
  const modal = createModal(host, offlineResourceWorkspace, { backdrop: false, closed });
  let opening: Opening | undefined;
  let queued: readonly OutboxEntry[] = [];

  // Aborting comes first, as it removes the visit's listeners. Both places are then emptied, so
  // that nothing saved stays in the page behind a closed dialog.
  function closed(): void {
    opening?.life.abort();
    opening = undefined;
    queued = [];
    for (const place of [offlineResourceContent, offlineResourceQueue]) patch(place, html``);
  }

  function begin(kind: ResourceListKind, holds: () => boolean): Opening {
    const { life, current } = beginVisit(offlineResourceWorkspace, holds, modal.close);
    const { signal } = life;
    const scope = resources()?.scope() ?? "";
    // Asked anew at every use, since the right to write may go while the visit is still current.
    const writable = () => current() && resources()?.canWrite() === true;
    let isBusy = false;
    // Stays undefined until the visit exists, because the contents are created from the visit;
    // hence the optional calls.
    let contents: Contents | undefined;

    async function refresh(): Promise<void> {
      const { pending } = await outboxRows();
      // A reply that arrives after the visit has ended must not fill the emptied dialog.
      if (!current()) return;
      const hasWaited = queued.length > 0;
      queued = pending.filter((entry) => isListed(kind, scope, entry));
      // The line still says that something waits for the server.
      if (hasWaited && !queued.length) message("Сохранённые данные готовы");
      patch(offlineResourceQueue, waitingHtml(queued.map(entryHtml)));
      await contents?.refresh(queued);
    }

    // True only if the work finished and the visit is still current after it. An error is shown
    // while the visit is current and swallowed otherwise.
    async function attempt(work: () => Promise<unknown>): Promise<boolean> {
      try {
        if (current()) await work();
        if (current()) return true;
      } catch (error) {
        if (current()) message(errorMessage(error, "Ошибка"));
      }
      // Access was lost though nobody closed the dialog, so it closes here. An aborted visit has
      // ended already, and closing the shared modal might shut its successor.
      if (!current() && !signal.aborted) modal.close();
      return false;
    }

    async function queue(write: () => Promise<unknown>): Promise<boolean> {
      if (isBusy || !writable()) {
        if (current()) message("Изменение недоступно для текущего доступа");
        else if (!signal.aborted) modal.close();
        return false;
      }
      // Set before painting, so that the contents can disable their buttons, and cleared before
      // the refresh, whose repaint enables them again.
      isBusy = true;
      contents?.paint();
      const isStored = await attempt(write);
      isBusy = false;
      if (isStored) message("Сохранено на устройстве · ожидает подтверждения сервера");
      // Runs after a failed write too: of several files, some may have been queued before the
      // failure.
      if (current()) await attempt(refresh);
      return isStored;
    }

    const visit: Opening = {
      host,
      life,
      signal,
      current,
      writable,
      message,
      attempt,
      queue,
      refresh,
      isBusy: () => isBusy,
      placeOf: (code) => host.state.cities.find((city) => city.code === code)?.title ?? asText(code),
    };
    contents = KINDS[kind].create(visit, offlineResourceContent);
    const refreshSoon = () => void attempt(refresh);
    addEventListener("tarkel:offline-actions-outbox-changed", refreshSoon, { signal });
    // An update of the other kind is ignored while the visit is current. Once access is gone any
    // update will do, because `attempt` then skips the reading and closes the dialog.
    addEventListener(
      "tarkel:offline-resource-updated",
      ({ detail }) => (detail.kind === kind || !current()) && refreshSoon(),
      { signal },
    );
    return visit;
  }

  async function open(kind: ResourceListKind): Promise<boolean> {
    // Ends the previous visit before the new one begins, so its signal is aborted and its queue
    // forgotten.
    modal.close();
    const holds = captureAccess();
    if (!holds()) return false;
    modal.open();
    const begun = begin(kind, holds);
    opening = begun;
    paintText(offlineResourceTitle, KINDS[kind].title);
    for (const button of offlineResourceWorkspace.querySelectorAll<HTMLButtonElement>("[data-saved-kind]"))
      button.disabled = button.dataset.savedKind === kind;
    message("Загружаю сохранённые данные…");
    if (await begun.attempt(begun.refresh)) message("Сохранённые данные готовы");
    // Says whether the dialog is still open for this visit, not whether loading succeeded: a
    // failed refresh leaves its error on show and still gives true.
    return begun.current();
  }

  async function openOther(kind: string): Promise<void> {
    // Read before dismissing, because closing clears `opening`.
    const isCurrent = opening?.current();
    if ((await modal.dismiss()) && isCurrent) await resources()?.open(kind === "tasks" ? "tasks" : "documents");
  }

  async function openOthers(): Promise<void> {
    // Held here for the same reason: the visit is still needed while the dialog is being
    // dismissed.
    const left = opening;
    if (!left?.current()) return modal.close();
    const openWorkspace = () => globalThis.TarkelOfflineOperations?.open();
    await leaveFor(
      { ...left, close: () => void modal.dismiss() },
      openWorkspace,
      "Сначала откройте нужный раздел с интернетом",
    );
  }

  function saveLocalCopy(id: string): void {
    // An entry that has left the queue gives no body, and then nothing is saved.
    const { body } = queued.find((entry) => entry.id === id) ?? {};
    if (opening?.current() && body?.file instanceof Blob) saveFile(body.file, asText(body.name) || "местная-копия");
  }

  bindActions(host, offlineResourceWorkspace, {
    click: { "saved-kind": openOther, "saved-others": openOthers, "local-copy": saveLocalCopy },
  });

  return { open, close: modal.close };
}
