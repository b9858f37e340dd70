// The files that prove one payment or expense: list, add, delete. One dialog, opened for one record at a time.
import type { Host } from "../../contracts/host";
import type { FinanceReceiptsRequest } from "../../contracts/receipts";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { bindFileIntake, chooseFiles, PROOF_LIMITS } from "../../lib/screen/files/intake";
import { createModal } from "../../lib/screen/modal";
import { viewPictures } from "../../lib/screen/payments/gallery";
import { dialogHtml, fileAddress } from "./markup";
import { recordOf } from "./record";
import { createSession, type Session } from "./session";

function createReceiptsDialog(host: Host): Globals["openFinanceReceipts"] {
  const { receiptsDialog: dialog, receiptsDialogBody: body } = findElements({
    receiptsDialog: "dialog",
    receiptsDialogBody: "element",
  });
  const sessions = new Map<string, Session>();
  let shown: Session | undefined;
  const modal = createModal(host, dialog, { backdrop: false, isLocked: () => shown?.isBusy() === true });

  function repaint(): void {
    if (!shown) return;
    Object.assign(dialog.dataset, { scope: shown.record.scope, busy: String(shown.isBusy()) });
    patch(body, dialogHtml(shown));
  }

  /** Nothing tells the dialog that it has gone stale, so every action asks first. */
  function current(): Session | undefined {
    repaint();
    return shown?.isCurrent() ? shown : undefined;
  }

  function addFiles(session: Session | undefined, files?: readonly File[]): unknown {
    return session?.canAttach() ? session.send(files) : repaint();
  }

  async function pickFiles(session: Session | undefined): Promise<void> {
    const files = session?.canAttach() ? await chooseFiles(PROOF_LIMITS, dialog) : [];
    if (files.length) await addFiles(session, files);
  }

  async function deleteFile(session: Session | undefined, fileId: string): Promise<void> {
    const name = session?.view.listed?.items.find(({ id }) => id === fileId)?.name;
    const question = `Удалить чек «${name || "файл"}»? Это подтверждение перевода.`;
    if (!session?.canDelete() || !(await host.confirm(question, { danger: true, okLabel: "Удалить" }))) return;
    if (session.canDelete()) await session.remove(fileId);
    else repaint();
  }

  async function deleteOnlyFile(session: Session): Promise<void> {
    const [only, ...others] = session.view.listed?.items ?? [];
    if (only && !others.length && !session.view.error && modal.isOpen()) await deleteFile(session, only.id);
  }

  // No limits here: a file that cannot be a receipt is listed with the reason, beside those that went through.
  bindFileIntake(host, dialog, {
    limits: {},
    isAllowed: () => shown?.canAttach() === true,
    take: (files) => addFiles(shown, files),
  });
  bindActions(host, dialog, {
    click: {
      "receipts-add": () => pickFiles(current()),
      "receipts-refresh": () => current()?.refresh(),
      "receipts-retry": () => addFiles(current()),
      "receipt-delete": (fileId) => deleteFile(current(), fileId),
      "upload-drop": (key) => current()?.drop(key),
      "receipt-photo": (fileId, _, event) => {
        const session = current();
        if (session)
          viewPictures(event, session.view.listed?.items ?? [], fileId, (file) => fileAddress(session, file));
      },
    },
  });

  return async (request: FinanceReceiptsRequest) => {
    if (!request.isCurrent?.()) return undefined;
    const record = recordOf(request, host.state);
    const session = sessions.get(record.scope) ?? createSession(host, record, repaint);
    const inFront = modal.isOpen() ? shown : undefined;
    if (inFront !== session && inFront?.isBusy()) {
      host.toast("Дождись завершения загрузки чеков", "warn");
      return undefined;
    }
    const mayPick = inFront !== session || !session.isBusy();
    sessions.set(record.scope, session);
    session.serve(request);
    shown = session;
    const listing = inFront === session ? repaint() : session.refresh();
    modal.open();
    if (request.files?.length) void addFiles(session, request.files);
    else if (request.pick && mayPick) void pickFiles(session);
    else if (request.remove) void Promise.resolve(listing).then(() => deleteOnlyFile(session));
    return dialog;
  };
}

export default defineEntry({
  offers: ["openFinanceReceipts"],
  mount: (host) => ({ openFinanceReceipts: createReceiptsDialog(host) }),
});
