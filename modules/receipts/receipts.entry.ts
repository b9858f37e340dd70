// The files that prove one payment: list, add, delete. One dialog, opened for one payment at a time.
import type { Host } from "../../contracts/host";
import type { ReceiptsRequest } from "../../contracts/receipts";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { uploadKey } from "../../lib/domain/receipts";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { bindFileIntake, chooseFiles, PROOF_LIMITS } from "../../lib/screen/files/intake";
import { createModal } from "../../lib/screen/modal";
import { dialogHtml } from "./markup";
import { createSession, type Session } from "./session";

/** A click with a key held down still opens the photo in a tab of its own, as any PDF does. */
function showPhoto(name: string, link: HTMLElement, event: MouseEvent): void {
  if (!(link instanceof HTMLAnchorElement) || event.ctrlKey || event.metaKey || event.shiftKey) return;
  event.preventDefault();
  globals.openMediaLightbox(link.href, name);
}

function createReceiptsDialog(host: Host): Globals["openReceiptsDialog"] {
  const { receiptsDialog, receiptsDialogBody } = findElements({
    receiptsDialog: "dialog",
    receiptsDialogBody: "element",
  });
  const modal = createModal(host, receiptsDialog, { backdrop: false });
  const sessions = new Map<string, Session>();
  let shown: Session | undefined;

  const repaint = () => shown && patch(receiptsDialogBody, dialogHtml(shown, host.city.title()));

  async function pickFiles(session: Session): Promise<void> {
    const files = await chooseFiles(PROOF_LIMITS, receiptsDialog);
    if (files.length && session.view.request.canAttach) await session.send(files);
  }

  async function deleteFile(session: Session, fileId: string): Promise<void> {
    const question = "Удалить чек? Это подтверждение перевода.";
    if (await host.confirm(question, { danger: true, okLabel: "Удалить" })) await session.remove(fileId);
  }

  // No limits here: a file that cannot be a receipt is listed with the reason, beside those that went through.
  bindFileIntake(host, receiptsDialog, {
    limits: {},
    isAllowed: () => shown?.view.request.canAttach === true,
    take: (files) => shown?.send(files),
  });
  bindActions(host, receiptsDialog, {
    click: {
      "receipts-add": () => shown && pickFiles(shown),
      "receipts-refresh": () => shown?.refresh(),
      "receipts-retry": () => shown?.send(),
      "receipt-delete": (fileId) => shown && deleteFile(shown, fileId),
      "upload-drop": (key) => shown?.drop(key),
      "receipt-photo": showPhoto,
    },
  });

  return async (request: ReceiptsRequest, intent) => {
    const session = sessions.get(uploadKey(request)) ?? createSession(host, request, repaint);
    sessions.set(uploadKey(request), session);
    session.view.request = request;
    shown = session;
    const listing = session.refresh();
    modal.open();
    if (intent === "attach") void pickFiles(session);
    await listing;
    // Of several files the person picks the one to delete in the list.
    const [only, ...others] = session.view.listed?.items ?? [];
    if (intent === "delete" && only && !others.length && modal.isOpen()) await deleteFile(session, only.id);
  };
}

export default defineEntry({
  offers: ["openReceiptsDialog"],
  mount: (host) => ({ openReceiptsDialog: createReceiptsDialog(host) }),
});
