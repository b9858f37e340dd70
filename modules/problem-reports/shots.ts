// The screenshots of the report that is being written, as data URLs in their order.
import type { Host } from "../../contracts/host";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch } from "../../lib/dom/patch";
import { readDataUrl } from "../../lib/screen/files/content";
import { bindFileIntake } from "../../lib/screen/files/intake";
import { loadImage, shrinkPicture } from "../../lib/screen/files/picture";

const SHOTS_MAX = 4;
const SIDE = 1600;

interface ShotElements {
  bugReportDialog: HTMLElement;
  bugReportShots: HTMLElement;
  bugReportAttach: HTMLButtonElement;
  bugReportFile: HTMLInputElement;
}

async function shotFrom(file: File): Promise<string> {
  try {
    return await readDataUrl(await shrinkPicture(file, { side: SIDE }));
  } catch {
    // A picture that this device can show but not redraw travels as it is; one that it cannot show, not at all.
    await loadImage(file);
    return readDataUrl(file);
  }
}

export function createShots(host: Host, elements: ShotElements) {
  const { bugReportDialog, bugReportShots, bugReportAttach, bugReportFile } = elements;
  let shots: string[] = [];
  /** One after another, so that the limit holds however they overlap. */
  let additions = Promise.resolve();

  function render(): void {
    bugReportShots.hidden = !shots.length;
    bugReportAttach.disabled = shots.length >= SHOTS_MAX;
    const figures = shots.map(
      (shot, place) =>
        html`<figure data-key="${place}-${shot.length}"><img src="${shot}" alt="скрин ${place + 1}"><button class="btn btn-icon btn-sm" type="button" aria-label="Убрать" title="Убрать" data-bug-shot-del="${place}">${icon("x")}</button></figure>`,
    );
    patch(bugReportShots, html`${figures}`);
  }

  async function addAll(own: string[], files: readonly File[]): Promise<void> {
    for (const file of files) {
      if (own.length >= SHOTS_MAX) {
        host.toast(`Максимум ${SHOTS_MAX} скриншота`);
        break;
      }
      const shot = await shotFrom(file).catch(() => "");
      if (shot) own.push(shot);
      else host.toast("Не удалось обработать фото", "warn");
    }
    if (own === shots) render();
  }

  function add(files: readonly File[]): Promise<void> {
    const own = shots;
    additions = additions.then(() => addAll(own, files));
    return additions;
  }

  const intake = bindFileIntake(host, bugReportDialog, {
    limits: { types: [["image/*"], "К сообщению можно приложить только картинки"] },
    take: add,
  });
  bugReportFile.addEventListener(
    "change",
    () => {
      intake.offer([...(bugReportFile.files ?? [])]);
      // The same file can then be chosen again.
      bugReportFile.value = "";
    },
    { signal: host.signal },
  );

  return {
    add,
    count: () => shots.length,
    /** Also those that are still being prepared. */
    async all(): Promise<readonly string[]> {
      const own = shots;
      await additions;
      return own;
    },
    remove(place: number): void {
      shots.splice(place, 1);
      render();
    },
    clear(): void {
      shots = [];
      render();
    },
  };
}
