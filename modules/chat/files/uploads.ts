import type { ChatAttachment, ChatUploadBody, ChatUploadReply } from "../../../contracts/chat";
import { isPauseOver, warnOnFailure } from "../../../lib/async";
import { UPLOAD_LIMIT_MS, uploadTimeMs } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import { readDataUrl } from "../../../lib/screen/files/content";
import { MEGABYTE, sortFiles } from "../../../lib/screen/files/intake";
import type { ChatParts } from "../service/chat";
import { ChatFailure } from "../service/requests";
import { isPhoto } from "../view/words";
import { type Draft, type DraftPlace, isSamePlace } from "../writing/draft";
import type { Drafts } from "../writing/draft-sync";
import { MOST } from "../writing/entries";
import { photoDimensions } from "./photo-size";
import { fileStore, type StoredRecord } from "./store";

export const TOO_MANY = `К сообщению можно прикрепить не больше ${MOST.files} файлов`;
const TOO_LARGE = "Файл превышает разрешённый размер.";
const SCOPE_CHANGED = "Доступ к исходной переписке изменился.";
const RETRY_MS = 3000;
const LONGEST_PAUSE_MS = 60_000;

interface StoredUpload extends StoredRecord {
  /** Also the key under which the server knows the file, however often it is sent. */
  id: string;
  place: DraftPlace;
  file: File;
  createdAt: string;
  isPaused: boolean;
}

/** A file on its way into a draft. */
export interface UploadJob extends StoredUpload {
  /** Of a picture, to show it while it travels. */
  previewUrl: string;
  isBusy: boolean;
  error: string;
  /** The server refuses the file: trying again changes nothing. */
  isRefused: boolean;
  /** It stands in the draft already; only its record is still being removed. */
  isDone: boolean;
  attempts: number;
  nextTry: number;
  /** Whether the device has it. Settles with the write. */
  kept: Promise<boolean>;
  ending: AbortController;
}

interface SentFile {
  roomId: string;
  file: File;
  clientKey: string;
  /** Seconds of a recording. */
  duration?: number;
  signal?: AbortSignal;
}

export interface Uploads {
  /** Those of a draft that are not in it yet, oldest first. */
  of(place: DraftPlace): readonly UploadJob[];
  /** Sends the files and puts each into the draft once it has arrived, also after a reload. */
  add(place: DraftPlace, files: readonly File[]): void;
  /** Stops an upload for now, or goes on with it at once. */
  toggle(id: string): void;
  drop(id: string): void;
  /** One file, for a message of its own. Rejects with a text for the person; a repeated key answers the same file. */
  upload(sent: SentFile): Promise<ChatAttachment>;
}

/** In the person's order; what has no place in it comes last. */
export function inOrder<Item extends { id: string }>(items: readonly Item[], order: readonly string[]): Item[] {
  const rank = ({ id }: Item) => (order.includes(id) ? order.indexOf(id) : order.length);
  return [...items].sort((one, other) => rank(one) - rank(other));
}

/** The draft with the file in the place that its upload had. */
export function withUpload(
  { uploads, uploadOrder }: Pick<Draft, "uploads" | "uploadOrder">,
  jobId: string,
  attachment: ChatAttachment,
): Pick<Draft, "uploads" | "uploadOrder"> {
  const order = uploadOrder.map((id) => (id === jobId ? attachment.id : id));
  const others = uploads.filter(({ id }) => id !== attachment.id);
  return { uploads: inOrder([...others, attachment], order), uploadOrder: order };
}

export function createUploads(chat: ChatParts, drafts: Drafts, send: (place: DraftPlace) => void): Uploads {
  const { host, actor, request, rooms, news, signal, isReadOnly } = chat;
  const prefix = `upload:${actor.id}:`;
  let jobs: readonly UploadJob[] = [];
  let isSending = false;

  const of = (place: DraftPlace) => jobs.filter((job) => isSamePlace(job.place, place));
  const tell = ({ place }: UploadJob) => !signal.aborted && news.tell("draft", place);

  async function upload({ roomId, file, clientKey, duration, signal: caller }: SentFile): Promise<ChatAttachment> {
    const size = await photoDimensions(file);
    const body: ChatUploadBody = {
      clientKey,
      name: file.name || "file",
      mime: file.type,
      data: await readDataUrl(file),
      ...size,
      ...(duration && { duration }),
    };
    const path = `/rooms/${encodeURIComponent(roomId)}/attachments`;
    const limitMs = Math.max(UPLOAD_LIMIT_MS, uploadTimeMs(file.size));
    const reply = await request<ChatUploadReply>(path, body, { signal: caller, limitMs });
    if (!reply.attachment?.id) throw new ChatFailure("Сервер не подтвердил файл. Повтори загрузку.", 0);
    return reply.attachment;
  }

  function keep(job: UploadJob): void {
    const { key, id, place, file, createdAt, isPaused } = job;
    const record: StoredUpload = { key, id, place, file, createdAt, isPaused };
    job.kept = fileStore.put(record).then(
      () => true,
      () => false,
    );
  }

  /** A record that is still being written is removed after that. */
  async function forget(job: UploadJob): Promise<void> {
    if (await job.kept) await fileStore.remove(job.key).catch(() => undefined);
    URL.revokeObjectURL(job.previewUrl);
    jobs = jobs.filter((other) => other !== job);
    tell(job);
  }

  function take(record: StoredUpload): UploadJob {
    const job: UploadJob = {
      ...record,
      previewUrl: isPhoto({ mime: record.file.type }) ? URL.createObjectURL(record.file) : "",
      isBusy: false,
      error: "",
      isRefused: false,
      isDone: false,
      attempts: 0,
      nextTry: 0,
      kept: Promise.resolve(true),
      ending: new AbortController(),
    };
    jobs = [...jobs, job];
    return job;
  }

  /** To be asked after every wait. */
  function demandScope({ ending, place }: UploadJob): void {
    ending.signal.throwIfAborted();
    if (signal.aborted || !rooms.of(place.roomId)) throw new Error(SCOPE_CHANGED);
  }

  /** Another tab that shows the same draft has finished or dropped it. */
  const isGone = async ({ kept, key }: UploadJob) => (await kept) && !(await fileStore.has(key).catch(() => true));

  async function attempt(job: UploadJob): Promise<void> {
    const { id, place, file, isPaused, isDone } = job;
    if (isPaused || isDone) return;
    job.ending = new AbortController();
    Object.assign(job, { isBusy: true, error: "" });
    tell(job);
    try {
      if (await isGone(job)) return await forget(job);
      demandScope(job);
      const attachment = await upload({ roomId: place.roomId, file, clientKey: id, signal: job.ending.signal });
      const isDropped = await isGone(job);
      demandScope(job);
      if (!isDropped) drafts.change(place, withUpload(drafts.of(place), id, attachment));
      job.isDone = true;
      await forget(job);
      if (drafts.of(place).goesOnceUploaded && !of(place).length) send(place);
    } catch (error) {
      if (job.ending.signal.aborted || signal.aborted) return;
      job.attempts++;
      job.error = errorMessage(error);
      job.isRefused = !(error instanceof ChatFailure && error.isTemporary);
      job.nextTry = Date.now() + Math.min(RETRY_MS * 2 ** Math.min(job.attempts, 4), LONGEST_PAUSE_MS);
    } finally {
      job.isBusy = false;
      tell(job);
    }
  }

  const nextDue = () =>
    jobs.find(
      ({ isPaused, isRefused, isDone, nextTry }) =>
        !isPaused && !isRefused && !isDone && isPauseOver(nextTry, LONGEST_PAUSE_MS),
    );

  /** One at a time, so that the first photo is there soon also over a slow line. */
  async function sendDue(): Promise<void> {
    if (isSending || isReadOnly()) return;
    isSending = true;
    try {
      for (let job = nextDue(); job && !signal.aborted && navigator.onLine; job = nextDue()) {
        const own = job;
        // Absent where the page is not served securely.
        if (navigator.locks) await navigator.locks.request(`tarkel:team-chat:${own.key}`, () => attempt(own));
        else await attempt(own);
      }
    } finally {
      isSending = false;
    }
  }

  async function restore(): Promise<void> {
    const records = await fileStore.all<StoredUpload>(prefix);
    if (signal.aborted) return;
    const known = new Set(jobs.map(({ id }) => id));
    const restored = records.filter(({ id }) => !known.has(id));
    for (const record of restored.sort((one, other) => one.createdAt.localeCompare(other.createdAt)))
      tell(take(record));
    await sendDue();
  }

  news.on("synced", sendDue);
  addEventListener("online", () => void sendDue(), { signal });
  signal.addEventListener("abort", () => {
    for (const { ending, previewUrl } of jobs) {
      ending.abort();
      URL.revokeObjectURL(previewUrl);
    }
  });
  warnOnFailure("[chat] files that were being uploaded are not restored", restore);

  return {
    of,
    upload,
    add(place, files) {
      if (isReadOnly()) return;
      const { uploads, uploadOrder } = drafts.of(place);
      const before = [...uploads, ...of(place)];
      const { taken, problems } = sortFiles(files, {
        size: [20 * MEGABYTE, TOO_LARGE],
        count: [Math.max(0, MOST.files - before.length), TOO_MANY],
      });
      if (problems.length) host.toast(problems.join(" · "), "error");
      const added = taken.map((file) => {
        const id = newClientKey();
        return take({ key: prefix + id, id, place, file, createdAt: new Date().toISOString(), isPaused: false });
      });
      if (!added.length) return;
      added.forEach(keep);
      const order = [...inOrder(before, uploadOrder), ...added].map(({ id }) => id);
      drafts.change(place, { uploadOrder: order, goesOnceUploaded: false });
      void sendDue();
    },
    toggle(id) {
      const job = jobs.find((known) => known.id === id);
      if (!job || job.isDone) return;
      job.isPaused = !job.isPaused && !job.error;
      Object.assign(job, { error: "", isRefused: false, nextTry: 0 });
      if (job.isPaused) job.ending.abort();
      keep(job);
      tell(job);
      void sendDue();
    },
    drop(id) {
      const job = jobs.find((known) => known.id === id);
      if (!job || job.isDone) return;
      job.ending.abort();
      job.isDone = true;
      void forget(job);
    },
  };
}
