// The road without an outbox: the photos are held in memory and sent at once. The server adds none of them twice.
import { readDataUrl } from "../../../../lib/screen/files/content";
import { compressImageFile, routeLimits } from "../../../../lib/screen/files/gallery-photo";
import { MEGABYTE } from "../../../../lib/screen/files/intake";
import { type Line, type PassResult, type PreparedGalleryPhoto, runPass } from "./batches";
import type { UploadView } from "./progress";

const PASSES = 3;
/**
 * Multiplied by the number of the pass: 900 ms before the second and 1800 ms before the third.
 */
const PASS_WAIT_MS = 900;

interface DirectTarget extends Line {
  /** Photos may have arrived. */
  changed(): unknown;
}

/**
 * Works through the files one after another and returns those that can be sent. Files that cannot
 * be read or stay too large are counted and told at the end, one toast for each kind of trouble,
 * and do not stop the rest.
 */
async function prepareAll(view: UploadView, files: readonly File[]): Promise<PreparedGalleryPhoto[]> {
  const total = files.length;
  const prepared: PreparedGalleryPhoto[] = [];
  let [tooBig, unreadable] = [0, 0];
  view.show({ done: 0, total, text: `Готовлю фото… 0 из ${total}` });
  for (const [place, chosen] of files.entries()) {
    const file = await compressImageFile(chosen);
    const dataUrl = file ? await readDataUrl(file) : "";
    // The unreadable case comes first: its data URL is empty and would pass the size check.
    if (!file) unreadable += 1;
    else if (dataUrl.length > routeLimits().largestPhoto) tooBig += 1;
    else prepared.push({ dataUrl, filename: file.name, bytes: dataUrl.length });
    // Adds up the lengths of the data URLs, which is what will travel; base64 makes this about a
    // third more than the files themselves.
    const size = (prepared.reduce((sum, { bytes }) => sum + bytes, 0) / MEGABYTE).toFixed(1);
    view.show({ done: 0, total, text: `Готовлю фото… ${place + 1} из ${total} · ${size} МБ` });
  }
  const problem = routeLimits().isFallback
    ? `${tooBig} фото не удалось уменьшить для резервного маршрута — уменьши файл и попробуй снова`
    : `${tooBig} фото не влезло (>25 МБ даже после сжатия) — уменьши и попробуй снова`;
  // A warning while something is left to send, an error when nothing is.
  const kind = prepared.length ? "warn" : "error";
  if (tooBig) view.toast(problem, kind);
  if (unreadable) view.toast(`${unreadable} фото не удалось прочитать — выбери их снова`, kind);
  return prepared;
}

/**
 * Each pass takes just what the one before it failed to send, and the loop ends when nothing is
 * left, a limit is met or the passes run out. The photos start out as "failed" so that the first
 * pass needs no case of its own.
 */
async function sendAll(view: UploadView, line: Line, photos: PreparedGalleryPhoto[], total: number, passes: number) {
  let result: PassResult = { added: 0, failed: photos, reason: "", limit: "" };
  for (let pass = 0; pass < passes && result.failed.length && !result.limit; pass++) {
    const remaining = result.failed.length;
    if (pass) {
      view.show({ done: total - remaining, total, text: `Догружаю ${remaining}…` });
      await line.sleep(PASS_WAIT_MS * pass);
    }
    const next = await runPass(line, result.failed, (left, failed) => {
      // Here left counts what this pass has not tried yet. With 10 photos of which 8 went in the
      // first pass, a second pass that sends one and fails one ends with done 10 and "Загружено 9
      // из 10 · не удалось 1".
      const done = total - left;
      const sent = `Загружено ${done - failed} из ${total}`;
      view.show({ done, total, text: failed ? `${sent} · не удалось ${failed}` : sent });
    });
    // The added counts are summed over the passes, while failed and limit come from the latest. A
    // pass that gives no reason keeps the earlier one, so the final message can still name it.
    result = { ...next, added: result.added + next.added, reason: next.reason || result.reason };
  }
  if (result.limit) view.toast(result.limit, "warn");
  return result;
}

/**
 * A retry is asked about first, so its wording wins even when a limit was met. Two photos refused
 * with "Нет" read as "2 (Нет)".
 */
function failureText({ added, failed: { length }, reason, limit }: PassResult, isRetry: boolean): string {
  const left = reason ? `${length} (${reason})` : length;
  if (isRetry) return `Добавлено: ${added}, осталось: ${left} — можно повторить ещё раз`;
  if (limit) return `Добавлено: ${added}, осталось: ${left} — уменьши выбор или повтори позже`;
  return `Добавлено: ${added}, не загрузилось: ${left} — нажми «Повторить»`;
}

export async function uploadDirectly(view: UploadView, files: readonly File[], target: DirectTarget): Promise<void> {
  async function conclude(result: PassResult, total: number, isRetry: boolean): Promise<void> {
    const { added, failed, limit } = result;
    if (failed.length) {
      const left = failed.length;
      const text = limit && !isRetry ? `Осталось загрузить: ${left} из ${total}` : `Не удалось: ${left} из ${total}`;
      // The prepared photos stay in memory through this closure, so a retry neither reads nor
      // compresses the files again.
      view.show({ done: total - left, total, text, retry: () => retryGalleryPhotos(failed) });
      view.toast(failureText(result, isRetry), added ? "warn" : "error");
      // Told after a partial failure as well, since some of the photos may have got through.
      await target.changed();
      return;
    }
    view.show({ done: total, total, text: added ? `Готово · добавлено ${added}` : "Готово" });
    if (isRetry) view.toast(added ? `Догружено фото: ${added}` : "Готово", "success");
    else view.toast(added ? `Добавлено фото: ${added}` : "Ничего не добавлено", added ? "success" : "warn");
    await target.changed();
    // The strip goes away only once changed has finished, so the final state stays visible until
    // then.
    view.show(undefined);
  }

  async function retryGalleryPhotos(photos: PreparedGalleryPhoto[]): Promise<void> {
    // A retry counts from what was left and not from the first choice, and makes a single pass.
    // What fails again goes back through conclude, which offers another retry.
    const total = photos.length;
    view.show({ done: 0, total, text: `Повтор… 0 из ${total}` });
    await conclude(await sendAll(view, target, photos, total, 1), total, true);
  }

  // If nothing could be prepared, the toasts have already said why and the strip is just removed.
  const prepared = await prepareAll(view, files);
  if (prepared.length) await conclude(await sendAll(view, target, prepared, files.length, PASSES), files.length, false);
  else view.show(undefined);
}
