// Reads one section from the server and demands that its keeper has stored exactly this reply.
import type { WorksetBridge, WorksetStep } from "../../../contracts/workset";
import { asRecord, asText, parseJson } from "../../../lib/parse";
import { forgetCopies } from "../outbox/live-copies";
import { blocked, queued } from "./conditions";
import type { WorksetContext } from "./context";
import { isSameList, MAX_PAGES, type PreparationPage, preparationPage } from "./hiring-pages";
import { readerOf, whenKept } from "./keepers";
import { saved } from "./proof";

interface Download {
  step: WorksetStep;
  context: WorksetContext;
  bridge: WorksetBridge;
  signal: AbortSignal;
}

/**
 * Asked after waits, since the person, city or day may change while a request runs.
 */
const isOver = ({ signal, context }: Download) => signal.aborted || !context.isCurrent();

async function freshReply(download: Download, path: string, unconfirmed: string): Promise<unknown> {
  const { step, bridge, signal } = download;
  const response = await readerOf(step, bridge)(path, { cache: "no-store", signal });
  if (isOver(download)) throw new Error("Подготовка прервана");
  const reply = asRecord(parseJson(await response.text()));
  // A reply served from the device's own copies carries one of these marks. It would prove nothing
  // about the server, so it is refused.
  const isCopy = "offlineSavedAt" in reply || response.headers.has("X-Tarkel-Offline");
  if (!response.ok || response.redirected || reply.ok === false || isCopy)
    throw new Error(asText(reply.error) || unconfirmed);
  return reply;
}

async function downloadPages(download: Download): Promise<void> {
  const { step, context } = download;
  const unconfirmed = "Не подтверждена ограниченная выборка найма";
  const pages: PreparationPage[] = [];
  // Ends at an empty nextPath or after MAX_PAGES pages, whichever comes first.
  for (let path = step.path; path && pages.length < MAX_PAGES; ) {
    // Checked before every page, because the network, the account or the queue may have changed
    // during the previous one.
    if (blocked() || isOver(download) || (await queued(context))) {
      throw new Error("Подготовка прервана; проверьте сеть, аккаунт и очередь");
    }
    const page = preparationPage(await freshReply(download, path, unconfirmed), step, context);
    if (!page) throw new Error(unconfirmed);
    // Later pages are compared with the first, so parts of two different lists are never accepted
    // as one. On the first pass there is nothing to compare with.
    if (!isSameList(page, pages[0])) throw new Error("Список изменился; повторите подготовку раздела");
    pages.push(page);
    path = page.nextPath;
  }
}

export async function downloadSection(download: Download): Promise<void> {
  const { step, context } = download;
  // Taken before the request, so that an older snapshot cannot pass as this one: with a start at
  // 1000, a proof saved at 999 is refused and one at 1000 accepted.
  const startedAt = Date.now();
  // The open screen may just have stored the same reply, which would not be written again.
  forgetCopies();
  if (step.kind === "hrprep") {
    await downloadPages(download);
  } else {
    await freshReply(download, step.path, "Нужно свежее подтверждение сервера");
    // A good reply is not enough here: the keeper must also report that it was stored.
    if (!(await whenKept(step))) throw new Error("Не удалось подтвердить сохранение на устройстве");
  }
  const proof = await saved(step, context);
  if (!proof || proof.savedAt < startedAt) {
    throw new Error(
      step.kind === "hrprep"
        ? "Новый снимок найма не сохранён на устройстве"
        : "Новый снимок не сохранён на устройстве",
    );
  }
  // The proof was awaited too, so an abort or a change of context in the meantime still fails the
  // section.
  if (isOver(download)) throw new Error("Подготовка прервана");
}
