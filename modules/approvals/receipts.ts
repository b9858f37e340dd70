// The receipts of an expense: photos open in the viewer, a PDF unfolds in its card on request.
import type { ApprovalFile, ApprovalQueueItem } from "../../contracts/approvals";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { classes } from "../../lib/dom/marks";
import { globals } from "../../lib/globals";
import { errorMessage } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { bytesText } from "../../lib/screen/files/size";
import { buttonHtml } from "../../lib/screen/look/controls";
import { fetchPdfCopy } from "./pdf-copy";

/**
 * Draws an expense's files and holds the state of each PDF preview in a map shared by the drawing,
 * the click handlers and the cleanup. A click downloads the document, wraps it in an object URL
 * and repaints, and the next drawing finds that URL in the map and adds the frame. One abort
 * controller per preview covers both phases, so releasing an entry either cancels its download or
 * revokes its URL. The owner must call the cleanup for undrawn cards after painting, not before.
 * This constant is five minutes in milliseconds.
 */
const COPY_LIFE_MS = 300_000;
const FIRST_PAGE = "#page=1&view=FitH&toolbar=0&navpanes=0&scrollbar=0";

interface Preview {
  state: "loading" | "ready" | "error";
  status: string;
  /** Ends the download, or frees the copy. */
  stop: AbortController;
  /**
   * Set only in the `ready` state; its presence is what makes the card draw the frame and offer to
   * hide it.
   */
  copyAddress?: string;
}

export type Receipts = ReturnType<typeof createReceipts>;

/**
 * Files of one expense share this prefix: `/api/expenses/7/files/3` gives `/api/expenses/7/files`.
 * Ids are URI-encoded, so a slash inside one cannot shift the cut.
 */
function folderOf(address: string): string {
  return address.slice(0, address.lastIndexOf("/"));
}

function photoHtml(address: string, name: string): Html {
  return html`<a class="approvals-file approvals-file-img" data-key="${address}" href="${address}" target="_blank" rel="noopener"
    title="${name}" aria-label="Открыть чек: ${name}" data-approval-photo="${address}"><img src="${address}/thumb" alt="${name}"
    width="96" height="96" loading="lazy" decoding="async" fetchpriority="low"></a>`;
}

function pdfHtml(address: string, name: string, preview: Preview | undefined): Html {
  const copy = preview?.copyAddress;
  const marks = {
    "data-approval-pdf-preview": address,
    "aria-expanded": String(Boolean(copy)),
    "aria-busy": preview?.state === "loading" && "true",
  };
  return html`<div class="approvals-file-pdf" data-key="${address}">
    <div class="approvals-file-head">
      ${icon("file-text")}
      <div>
        <b>${typed(name)}</b>
        <p class="note" role="status" data-approval-pdf-status data-state="${preview?.state}">${preview?.status ?? "PDF · предпросмотр по запросу"}</p>
      </div>
    </div>
    <div class="toolbar">
      ${buttonHtml({ label: copy ? "Скрыть" : "Показать внутри", icon: "eye", isSmall: true, marks })}
      <a class="btn btn-quiet btn-sm" href="${address}" target="_blank" rel="noopener" aria-label="Открыть PDF: ${name}">Открыть</a>
    </div>
    ${copy && html`<iframe class="approvals-file-pdf-body" src="${copy}${FIRST_PAGE}" title="Предпросмотр PDF" referrerpolicy="no-referrer"></iframe>`}
  </div>`;
}

export function createReceipts(host: Host, page: HTMLElement, repaint: () => void) {
  /** By the file's address. */
  const previews = new Map<string, Preview>();

  // The abort listeners run at once, so a URL is revoked before its entry goes. Deleting the
  // current entry during a Map's iteration skips no other.
  function release(isReleased: (address: string, preview: Preview) => boolean): void {
    for (const [address, preview] of previews) {
      if (!isReleased(address, preview)) continue;
      preview.stop.abort();
      previews.delete(address);
    }
  }

  /** The frame keeps what it has drawn when its address is revoked. */
  function addressOf(copy: Blob, released: AbortSignal): string {
    const address = URL.createObjectURL(copy);
    const timer = setTimeout(() => URL.revokeObjectURL(address), COPY_LIFE_MS);
    released.addEventListener("abort", () => {
      clearTimeout(timer);
      URL.revokeObjectURL(address);
    });
    return address;
  }

  async function download(address: string): Promise<void> {
    const stop = new AbortController();
    previews.set(address, { state: "loading", status: "Проверяю документ…", stop });
    repaint();
    try {
      const copy = await fetchPdfCopy(host.transport.request, address, stop.signal);
      // A release may come after the bytes have arrived. A listener added to an already aborted
      // signal never fires, so a URL made then would linger until its timer.
      stop.signal.throwIfAborted();
      const copyAddress = addressOf(copy, stop.signal);
      previews.set(address, { state: "ready", status: `PDF · ${bytesText(copy.size)}`, stop, copyAddress });
    } catch (error) {
      // An aborted download has already lost its entry, and writing an error would bring it back.
      if (!stop.signal.aborted) previews.set(address, { state: "error", status: errorMessage(error, "Ошибка"), stop });
    }
  }

  async function toggleApprovalPdfPreview(address: string): Promise<void> {
    const wasShown = previews.get(address)?.state === "ready";
    // Hiding releases just this preview. Showing first releases the ready ones of the same
    // expense, while those of other expenses stay open.
    release(
      (other, { state }) => state === "ready" && (wasShown ? other === address : folderOf(other) === folderOf(address)),
    );
    if (!wasShown) await download(address);
    // Shows the outcome of either branch; `download` itself repaints only for its loading state.
    repaint();
  }

  function fileHtml(expenseId: string, file: ApprovalFile): Html {
    // This string is at once the link, the key in `previews` and the value of the data attributes,
    // so clicks and cleanup find the entry only while all of them match.
    const address = `/api/expenses/${encodeURIComponent(expenseId)}/files/${encodeURIComponent(file.id)}`;
    const name = file.name || "чек";
    return file.isImage ? photoHtml(address, name) : pdfHtml(address, name, previews.get(address));
  }

  host.signal.addEventListener("abort", () => release(() => true));
  bindActions(host, page, {
    click: {
      "approval-pdf-preview": toggleApprovalPdfPreview,
      "approval-photo"(address, link, event) {
        // Otherwise the link would also open the photo in a new tab.
        event.preventDefault();
        globals.openMediaLightbox(address, link.title);
      },
    },
  });

  return {
    approvalFilesHtml({ id, files }: Pick<ApprovalQueueItem, "id" | "files">, extraClass = ""): Html {
      if (!files.length) return html``;
      return html`<div class="${classes("approvals-files", extraClass)}">${files.map((file) => fileHtml(id, file))}</div>`;
    },
    releaseAll: () => release(() => true),
    /** After a paint: a preview lives only as long as its card. */
    releaseUndrawn(): void {
      // Goes by the preview button in the page, so a card that has vanished also cancels a
      // download still running.
      release((address) => !page.querySelector(`[data-approval-pdf-preview="${CSS.escape(address)}"]`));
    },
  };
}
