/**
 * A file of the server, saved on the device.
 *
 *   await downloadFile(host, withQuery("/api/export/summary.csv", { city, month }), `Сводные_${title}_${month}.csv`);
 *
 * A sign-in page or an error that comes with status 200 is never saved as the file.
 */
import type { Host } from "../../../contracts/host";
import { UPLOAD_LIMIT_MS } from "../../net/api";
import { withinLimit } from "../../net/request";
import { errorMessage } from "../../parse";

const FIRST_BYTES: Readonly<Record<string, string>> = { pdf: "%PDF-", xlsx: "PK", docx: "PK", zip: "PK" };
const RELEASE_MS = 4000;

/** The status is 422 for a reply that is not the file. */
export class DownloadRefusal extends Error {
  readonly status: number;

  constructor(message: string, status: number) {
    super(message);
    this.status = status;
  }
}

function nameOf({ headers }: Response): string {
  const header = headers.get("Content-Disposition") ?? "";
  const name =
    (/filename\*=(?:UTF-8'')?"?([^";]+)/i.exec(header) ?? /filename="?([^";]+)/i.exec(header))?.[1] ?? "file";
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

async function isWhatItClaims(file: File): Promise<boolean> {
  const extension = file.name.toLowerCase().split(".").at(-1) ?? "";
  if (!file.size || /html|json/.test(file.type)) return false;
  if (extension === "csv") return file.type.includes("csv");
  return (await file.slice(0, 8).text()).startsWith(FIRST_BYTES[extension] ?? "");
}

/** Without a name the server's is taken. Rejects with a text for the person. */
export function fetchFile(
  { transport }: Pick<Host, "transport">,
  url: string,
  name?: string,
  init: RequestInit = {},
): Promise<File> {
  return withinLimit(UPLOAD_LIMIT_MS, init.signal ?? undefined, async (signal) => {
    const response = await transport.request(url, { cache: "no-store", ...init, signal });
    const { status } = response;
    if (!response.ok) {
      throw new DownloadRefusal((await transport.readJsonSafe(response)).error || `Ошибка сервера (${status})`, status);
    }
    if (response.redirected) throw new DownloadRefusal(`Ошибка сервера (${status})`, status);
    const type = response.headers.get("Content-Type") ?? "";
    const file = new File([await response.blob()], name || nameOf(response), { type });
    if (await isWhatItClaims(file)) return file;
    throw new DownloadRefusal("Сервер не вернул файл заявленного формата", 422);
  });
}

export function saveFile(file: Blob, name: string): void {
  const address = URL.createObjectURL(file);
  Object.assign(document.createElement("a"), { href: address, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
}

/** Answers whether the file was saved; a failure is shown as a toast. */
export async function downloadFile(
  host: Pick<Host, "transport" | "toast">,
  url: string,
  name?: string,
  init?: RequestInit,
): Promise<boolean> {
  try {
    const file = await fetchFile(host, url, name, init);
    saveFile(file, file.name);
    return true;
  } catch (error) {
    host.toast(errorMessage(error, "Ошибка"), "error");
    return false;
  }
}
