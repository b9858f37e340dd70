// Choosing a receipt and sending it to a record that exists.
import type { Reply } from "../../../contracts/reply";
import { UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { createCommand } from "../../../lib/screen/command";
import { readBase64 } from "../../../lib/screen/files/content";
import { chooseFiles, flawOf, PROOF_LIMITS } from "../../../lib/screen/files/intake";
import { isFailed } from "../../../lib/screen/outcome";
import { askBeforeUnload } from "../../../lib/screen/unload";
import { READ_ONLY } from "./access";
import type { Finance } from "./context";

export const MAX_RECEIPTS = 10;

/** Only during a click. Whatever is left out is named in a toast. */
export async function dirReceiptChoose({ host }: Finance, { multiple = false } = {}): Promise<File[]> {
  const chosen = await chooseFiles({ ...PROOF_LIMITS, count: [multiple ? MAX_RECEIPTS : 1, ""] });
  const unfit = chosen.filter((file) => flawOf(file, PROOF_LIMITS));
  const problems = unfit.map(({ name }) => `${name}: PNG/JPEG/PDF, до 20 МБ`);
  if (chosen.length > MAX_RECEIPTS) problems.push("За один раз — до 10 квитанций");
  if (problems.length) host.toast(problems.join(" · "), unfit.length ? "error" : "warn");
  return chosen.filter((file) => !unfit.includes(file)).slice(0, multiple ? MAX_RECEIPTS : 1);
}

interface ReceiptUpload {
  path: "/api/dir-expense-receipt" | "/api/dir-settlement-receipt";
  id: string | number;
  file: File;
  /** An expense has many receipts, so each needs a key against repeats. A payment's one is simply replaced. */
  clientKey?: string;
  /** The one that the person has seen there, or the empty text. */
  expectedReceipt?: string;
  isSameActor(): boolean;
}

/** Rejects with a text for the person. */
export async function dirReceiptUpload(finance: Finance, upload: ReceiptUpload): Promise<Reply> {
  const { path, id, file, clientKey, expectedReceipt, isSameActor } = upload;
  const dataBase64 = await readBase64(file).catch((cause) => {
    throw new Error("Не удалось прочитать чек", { cause });
  });
  if (finance.isReadOnly()) throw new Error(READ_ONLY);
  if (!isSameActor()) throw new Error("Аккаунт изменился. Откройте расход заново");
  const attach = createCommand(finance.host, {
    failure: "Чек не загрузился",
    limitMs: UPLOAD_LIMIT_MS,
    keyField: false,
  });
  // Nothing would send it again.
  const sending = new AbortController();
  askBeforeUnload({ state: finance.host.state, signal: sending.signal }, () => true);
  const body = { id, name: file.name, type: file.type, dataBase64, clientKey, expectedReceipt };
  const outcome = await attach.send({ path, body, fileBytes: file.size });
  sending.abort();
  if (isFailed(outcome)) throw new Error(outcome.message);
  return outcome.kind === "accepted" ? outcome.reply : {};
}
