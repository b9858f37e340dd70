// New files: chosen, dropped, pasted or shared to the app.

import type { Html } from "../../../contracts/html";
import type { DocumentCapability } from "../../../contracts/offline-resources";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { tellEnding } from "../../../lib/screen/ending";
import { bindFileIntake, chooseFiles } from "../../../lib/screen/files/intake";
import { createUploads, uploadsHtml } from "../../../lib/screen/files/uploads";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { askBeforeUnload } from "../../../lib/screen/unload";
import type { Drive, Part } from "../context";
import type { UploadTarget } from "../target";
import { capabilityUrl, createUploadRoad, isQueued, readCapability } from "./upload-road";
import { workHtml } from "./works";

const UNVEIL_MS = 1500;
const WARM_PAUSE_MS = 300;
const RETRY = {
  label: "Повторить сохранение выбранных файлов",
  icon: "refresh-cw",
  marks: { "data-docs-retry": true },
};

type Refused = FollowedWrite & { state: "refused" };

function refusedHtml({ key, body, message }: Refused): Html {
  const here = { "data-docs-upload-here": key };
  return html`<li data-key="${key}">
    <span>${typed(asText(body.name))} · <span class="tone-bad">${message}</span></span>
    ${buttonHtml({ label: "Загрузить сюда", isSmall: true, marks: here })}${iconButtonHtml({ label: "Убрать из загрузки", icon: "x", kind: "quiet", marks: { "data-docs-upload-forget": key } })}
  </li>`;
}

interface Uploading {
  part: Part;
  /** Answers the files that are safe now: on the server, or in the device's outbox. */
  upload(files: readonly File[]): Promise<File[]>;
}

export function createUploading(drive: Drive): Uploading {
  const { host, page } = drive;
  const { docsUploads } = findElements({ docsUploads: "element" });
  const sendFile = createUploadRoad(drive);
  /** By the file's key: where it was to go at its first try. */
  const targets = new Map<string, UploadTarget>();
  /** Of this run, by address: one answer serves all its files. */
  let capabilities = new Map<string, Promise<DocumentCapability>>();
  let saved: File[] = [];
  let savedKeys: string[] = [];
  let waiting: readonly FollowedWrite[] = [];
  /** The server did not take them where they were to go. The device may hold the only copy. */
  let refused: readonly Refused[] = [];
  let unveiling = 0;
  /** The listing and the place whose answer was read last. */
  let warmedFor: readonly unknown[] = [];
  let warming = 0;

  const uploads = createUploads({
    async send(file, key) {
      const target = targets.get(key) ?? drive.target();
      const url = capabilityUrl(target);
      const capability = capabilities.get(url) ?? readCapability(drive, target);
      capabilities.set(url, capability);
      const outcome = await sendFile(file, key, target, await capability);
      if (outcome.kind === "queued" || outcome.kind === "accepted") {
        saved.push(file);
        savedKeys.push(key);
      }
      return outcome;
    },
    changed: paint,
  });

  function paint(): void {
    const { progress, waiting: left } = uploads;
    const sending = left.find(({ isSending }) => isSending);
    const queued = waiting.map(({ body }) => chipHtml(typed(asText(body.name)), "local", "clock"));
    patch(
      docsUploads,
      html`${
        progress && sending
          ? workHtml({
              label: html`Загрузка ${progress.done + 1}/${progress.total}: ${typed(sending.file.name)}`,
              ...progress,
            })
          : left.length > 0 && html`${uploadsHtml(uploads)}${buttonHtml(RETRY)}`
      }${refused.length > 0 && html`<div class="uploads"><ul>${refused.map(refusedHtml)}</ul></div>`}${
        queued.length > 0 &&
        html`<div class="docs-chips"><span class="note">Ждут отправки: ${queued.length}</span>${queued}</div>`
      }`,
    );
  }

  /** On a good line a file has left before its name could be read. */
  function showWaiting(next: readonly FollowedWrite[]): void {
    clearTimeout(unveiling);
    const show = () => {
      waiting = next;
      paint();
    };
    if (navigator.onLine && next.length > waiting.length) unveiling = window.setTimeout(show, UNVEIL_MS);
    else show();
  }

  async function run(): Promise<File[]> {
    capabilities = new Map();
    saved = [];
    savedKeys = [];
    await drive.during(uploads.send());
    const count = saved.length;
    const direct = count === 1 ? "Файл загружен" : `Загружено файлов: ${count}`;
    const queued = `Сохранено для отправки: ${count}. Загрузка продолжится автоматически при связи.`;
    const problems = [...new Set(uploads.waiting.map(({ error }) => error))];
    const success = count > 0 && (isQueued() ? queued : direct);
    if (count && isQueued() && !problems.length) void tellEnding(host, savedKeys, { done: direct, waits: queued });
    else host.toast([success, ...problems].filter(Boolean).join(" · "), problems.length ? "error" : "success");
    // What went through the outbox shows in the listing by its receipt.
    if (count && !isQueued()) await drive.reload();
    return saved;
  }

  async function upload(files: readonly File[]): Promise<File[]> {
    const [first] = files;
    if (!first || !drive.rights().write) return [];
    if (uploads.progress) {
      host.toast("Загрузка уже идёт — дождись завершения", "warn");
      return [];
    }
    host.toast(files.length === 1 ? `Загружаю «${first.name}»…` : `Загружаю файлы: ${files.length}…`, "info");
    const before = new Set(uploads.waiting);
    uploads.add(files);
    for (const added of uploads.waiting) if (!before.has(added)) targets.set(added.key, drive.target());
    return run();
  }

  async function uploadHere(key: string): Promise<void> {
    const entry = refused.find((write) => write.key === key)?.entry;
    if (!(entry?.body.file instanceof Blob)) return;
    const file = new File([entry.body.file], asText(entry.body.name), { type: asText(entry.body.type) });
    if ((await upload([file])).includes(file)) {
      await globalThis.TarkelPWA?.discardRejected(entry);
      return;
    }
    // It still stands in the list with its first refusal.
    for (const left of uploads.waiting) if (left.file === file) uploads.drop(left.key);
  }

  async function forget(key: string): Promise<void> {
    const write = refused.find((each) => each.key === key);
    const question = `Убрать «${asText(write?.body.name)}»? Файл не попал на диск, и его копии на устройстве не останется.`;
    if (write && (await host.confirm(question))) await globalThis.TarkelPWA?.discardRejected(write.entry);
  }

  /** Keeps the answer on the device for the moment when the network is gone. */
  function warm(): void {
    // To see which target counts is to style the page, and this runs with every paint.
    clearTimeout(warming);
    warming = window.setTimeout(() => {
      const now = [drive.listing(), capabilityUrl(drive.target())];
      if (!now[0] || !drive.rights().write || now.every((each, index) => each === warmedFor[index])) return;
      warmedFor = now;
      if (navigator.onLine) readCapability(drive, drive.target()).catch(() => undefined);
    }, WARM_PAUSE_MS);
  }

  followWrites(host, { path: "/api/documents", where: ({ destination }) => destination !== undefined }, (writes) => {
    for (const write of writes) {
      if (write.state === "refused" && write.isNews)
        host.toast(`«${asText(write.body.name)}»: ${write.message}`, "error");
    }
    refused = writes.filter((write) => write.state === "refused");
    showWaiting(writes.filter(({ state }) => state === "waiting"));
  });
  // Until a file is in the outbox or on the server, only this page has it.
  askBeforeUnload(host, () => uploads.waiting.length > 0);
  bindFileIntake(host, page, { limits: {}, take: upload, isAllowed: () => drive.rights().write });
  bindActions(host, page, {
    click: {
      "docs-retry": run,
      "upload-drop": uploads.drop,
      "docs-upload-here": uploadHere,
      "docs-upload-forget": forget,
    },
  });
  page.addEventListener("change", warm, { signal: host.signal });
  addEventListener(
    "tarkel:offline-resource-updated",
    ({ detail }) => {
      // A deletion has taken the saved answers with it.
      if (detail.kind === "documents") warmedFor = [];
      warm();
    },
    { signal: host.signal },
  );

  return {
    upload,
    part: { onDrive: { upload: async () => void (await upload(await chooseFiles())) }, paint: warm },
  };
}

declare global {
  interface Globals {
    /** Puts files where the documents screen stands. Answers those that are safe, on the server or in the outbox. */
    docsUploadFiles(files: readonly File[]): Promise<File[] | undefined>;
  }
}
