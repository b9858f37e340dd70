/**
 * Files on their way to one record, sent one after another.
 *
 *   const uploads = createUploads({
 *     send: async (file, key) => attach.send({ path, key, body: { name: file.name, data: await readDataUrl(file) } }),
 *     changed: () => patch(elements.waitingFiles, uploadsHtml(uploads)),
 *   });
 *   bindActions(host, dialog, { click: { "upload-drop": uploads.drop, "upload-retry": uploads.send } });
 *   uploads.add(files);
 *   await uploads.send();
 *
 * A file keeps its key through every attempt, so that a lost answer never attaches it twice. One that did not get
 * through stays in the list with the reason.
 */
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../dom/html";
import { icon } from "../../dom/icon";
import { newClientKey } from "../../net/client-key";
import { errorMessage } from "../../parse";
import { isFailed, type Outcome } from "../outcome";
import "./uploads.css";

interface Upload {
  readonly key: string;
  file: File;
  isSending: boolean;
  error: string;
}

interface UploadOptions {
  /** Shrinks a photo, say. It runs once per file: a repeat must send the same bytes under the same key. */
  prepare?(file: File): Promise<File>;
  /** For files that may be handed in again: one whose key is already waiting is not added twice. */
  keyFor?(file: File): string;
  send(file: File, key: string): Promise<Outcome>;
  changed(): void;
}

interface Uploads {
  /** Those that have not got through yet. */
  readonly waiting: readonly Readonly<Upload>[];
  /** Only while sending. */
  readonly progress: { done: number; total: number } | undefined;
  /** Nothing is sent before `send`, so a form can hold files for a record that does not exist yet. */
  add(files: readonly File[]): void;
  /** Tries every waiting file once, those added meanwhile too. True when none is left. */
  send(): Promise<boolean>;
  drop(key: string): void;
  clear(): void;
}

export function createUploads(options: UploadOptions): Uploads {
  let waiting: Upload[] = [];
  const prepared = new WeakSet<Upload>();
  let pass: { tried: Set<Upload>; result: Promise<boolean> } | undefined;

  function keep(stays: (upload: Upload) => boolean): void {
    waiting = waiting.filter(stays);
    options.changed();
  }

  /** Answers why the file did not get through. */
  async function attempt(upload: Upload): Promise<string | undefined> {
    try {
      if (options.prepare && !prepared.has(upload)) upload.file = await options.prepare(upload.file);
      prepared.add(upload);
      const outcome = await options.send(upload.file, upload.key);
      if (outcome.kind === "ignored") return "";
      return isFailed(outcome) ? outcome.message : undefined;
    } catch (error) {
      return errorMessage(error, "Ошибка");
    }
  }

  async function sendAll(tried: Set<Upload>): Promise<boolean> {
    const next = () => waiting.find((upload) => !tried.has(upload));
    for (let upload = next(); upload; upload = next()) {
      Object.assign(upload, { isSending: true, error: "" });
      options.changed();
      const problem = await attempt(upload);
      tried.add(upload);
      Object.assign(upload, { isSending: false, error: problem ?? "" });
      if (problem === undefined) waiting = waiting.filter((other) => other !== upload);
    }
    pass = undefined;
    options.changed();
    return !waiting.length;
  }

  return {
    get waiting() {
      return waiting;
    },
    get progress() {
      const tried = pass?.tried;
      return tried && { done: tried.size, total: new Set([...tried, ...waiting]).size };
    },
    add(files) {
      for (const file of files) {
        const key = options.keyFor?.(file) ?? newClientKey();
        if (waiting.some((upload) => upload.key === key)) continue;
        waiting = [...waiting, { key, file, isSending: false, error: "" }];
      }
      options.changed();
    },
    send() {
      const tried = new Set<Upload>();
      pass ??= { tried, result: Promise.resolve(tried).then(sendAll) };
      return pass.result;
    },
    drop: (key) => keep((upload) => upload.key !== key || upload.isSending),
    clear: () => keep((upload) => upload.isSending),
  };
}

function uploadHtml({ key, file, isSending, error }: Upload): Html {
  return html`<li data-key="${key}">
    <span>${typed(file.name)}${error && html` · <span class="tone-bad">${error}</span>`}</span>
    <button class="btn btn-quiet btn-icon" type="button" data-upload-drop="${key}" aria-label="Убрать из загрузки"
      aria-busy="${String(isSending)}">${icon("x")}</button>
  </li>`;
}

export function uploadsHtml({ waiting, progress }: Uploads): Html {
  if (!waiting.length) return html``;
  const bar =
    progress &&
    html`<span class="bar bar-thin" role="progressbar" aria-label="Загрузка…" aria-valuenow="${progress.done}"
      aria-valuemax="${progress.total}" style="--value:${(100 * progress.done) / progress.total}%"></span>`;
  return html`<div class="uploads">${bar}<ul>${waiting.map(uploadHtml)}</ul></div>`;
}
