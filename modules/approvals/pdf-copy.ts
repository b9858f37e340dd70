// A PDF is never embedded by its address: the page shows a copy whose type and size it has checked.
import { type Transport, UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { withinLimit } from "../../lib/net/request";

const MEGABYTE = 1024 * 1024;
/**
 * Comes to 5,242,880 bytes. A file of exactly this size still passes, since both checks refuse
 * only what is larger.
 */
const MOST_BYTES = 5 * MEGABYTE;
const PDF = "application/pdf";

/**
 * Judges by status and headers alone, so a refused document need not be downloaded. Undefined
 * means that no problem was found. The status 503 is asked first, as the general failure below
 * would hide its own explanation.
 */
function problemOf({ status, ok, headers }: Response): string | undefined {
  if (status === 503) return "Предпросмотр файлов недоступен через резервный маршрут";
  if (!ok) return `Документ не загрузился (${status})`;
  if (headers.get("Content-Type")?.split(";")[0]?.trim().toLowerCase() !== PDF) {
    return "Этот формат можно открыть только отдельно";
  }
  // A missing header reads as 0 and a malformed one as NaN. Neither is greater than 0, so both end
  // as an unknown size.
  const declared = Number(headers.get("Content-Length"));
  if (declared > MOST_BYTES) return "PDF больше 5 МБ — открой его отдельно";
  return declared > 0 ? undefined : "Размер PDF неизвестен — безопаснее открыть отдельно";
}

/** Throws with a text for the person. */
export function fetchPdfCopy(request: Transport["request"], address: string, visit: AbortSignal): Promise<Blob> {
  // The limit spans the headers and the body, since both are awaited inside. The signal handed in
  // must reach the request for an abort to stop it.
  return withinLimit(UPLOAD_LIMIT_MS, visit, async (signal) => {
    const response = await request(address, { cache: "no-store", credentials: "same-origin", signal });
    const problem = problemOf(response);
    if (problem) {
      // Gives up the unread body. A failure of that is swallowed, so that the person sees the
      // actual problem.
      response.body?.cancel().catch(() => undefined);
      throw new Error(problem);
    }
    const copy = await response.blob();
    // The declared length is only a claim, so the received bytes are measured again, and the type
    // of the finished copy is compared too.
    if (copy.size > MOST_BYTES || copy.type !== PDF) throw new Error("PDF не прошёл проверку предпросмотра");
    return copy;
  });
}
