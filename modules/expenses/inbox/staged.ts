// The server's copies of what was shared from the phone. One that is not deleted here expires there.
import type { ExpenseFileRecord } from "../../../contracts/expense-files";
import type { Host } from "../../../contracts/host";
import { acceptedRead, exchange, UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { withinLimit, withRetries } from "../../../lib/net/request";
import { errorMessage } from "../../../lib/parse";
import { MAX_EXPENSE_FILE_BYTES } from "../files/limits";
import { prepareExpenseFile } from "../files/prepare";
import { parseFiles } from "../files/records";

export interface SharedFileDownload {
  stagedId: string;
  file: File;
}

const STAGED = "/api/share/staged";
const TRIES = 3;

const addressOf = (id: string) => `${STAGED}/${encodeURIComponent(id)}`;

/** None when the read fails: the start of the app goes on without a word. */
export function readStaged({ transport }: Host): Promise<ExpenseFileRecord[]> {
  return exchange(transport, STAGED, { cache: "no-store" })
    .then((answer) => parseFiles(acceptedRead(answer, "").items))
    .catch(() => []);
}

function download({ transport }: Host, { id, name, mime }: ExpenseFileRecord): Promise<File> {
  return withinLimit(UPLOAD_LIMIT_MS, undefined, async (signal) => {
    const response = await withRetries(transport.request, addressOf(id), { cache: "no-store", signal }, TRIES);
    if (!response.ok) throw new Error(`Ошибка загрузки файла (${response.status})`);
    const content = await response.blob();
    return new File([content], name || "файл", { type: mime || content.type || "application/octet-stream" });
  });
}

/** `mayShrink` is for an expense. A document comes as it was shared. */
export async function shareDownloadStaged(host: Host, items: readonly ExpenseFileRecord[], mayShrink: boolean) {
  const downloaded: SharedFileDownload[] = [];
  const problems: string[] = [];
  for (const item of items) {
    try {
      const file = await download(host, item);
      // The person cannot pick a smaller photo here, so one that is too large gets its chance to shrink.
      const fitting = mayShrink && file.size > MAX_EXPENSE_FILE_BYTES ? await prepareExpenseFile(file) : file;
      downloaded.push({ stagedId: item.id, file: fitting });
    } catch (error) {
      problems.push(`«${item.name || item.id}»: не удалось получить файл (${errorMessage(error)})`);
    }
  }
  return { downloaded, problems };
}

export async function shareDeleteStaged({ transport }: Host, ids: readonly string[]): Promise<void> {
  for (const id of ids) await exchange(transport, addressOf(id), { method: "DELETE" }).catch(() => undefined);
}
