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
import type { Draft, DraftPlace } from "../writing/draft";
import type { Drafts } from "../writing/draft-sync";
import { MOST, type QueuedMessage } from "../writing/entries";
import type { Queue } from "../writing/queue";
import { photoDimensions } from "./photo-size";
import { fileStore, type StoredRecord } from "./store";

export const TOO_MANY = `К сообщению можно прикрепить не больше ${MOST.files} файлов`;
const TOO_LARGE = "Файл превышает разрешённый размер.";
const SCOPE_CHANGED = "Доступ к исходной переписке изменился.";
const NOT_KEPT = "Файл не сохранился на устройстве. Верни сообщение в черновик и прикрепи файл снова.";
const STAYS_HERE = "Сообщение не ушло: верни его в черновик и убери файл.";
const RETRY_MS = 3000;
const LONGEST_PAUSE_MS = 60_000;

interface StoredUpload extends StoredRecord {
  /** Also the key under which the server knows the file, however often it is sent. */
  id: string;
  place: DraftPlace;
  file: File;
  createdAt: string;
  isPaused: boolean;
  /** Seconds of a recording. */
  duration?: number;
}

/** A file on its way into a draft, or into the message that was sent before it had arrived. */
export interface UploadJob extends StoredUpload {
  /** Of a picture, to show it while it travels. */
  previewUrl: string;
  isBusy: boolean;
  error: string;
  /** The server refuses the file: trying again changes nothing. */
  isRefused: boolean;
  /** It has arrived or was dropped; only its record is still being removed. */
  isDone: boolean;
  attempts: number;
  nextTry: number;
  /** Whether the device has it. Settles with the write. */
  kept: Promise<boolean>;
  ending: AbortController;
}

/** A recording that goes with the next message, and the key of its record. */
interface SpokenFile extends Pick<StoredUpload, "id" | "place" | "file" | "createdAt"> {
  duration: number;
  recordKey: string;
}

export interface Uploads {
  /** Those of a draft that are not in it yet, oldest first. */
  of(place: DraftPlace): readonly UploadJob[];
  /** Sends the files and puts each into the draft once it has arrived, also after a reload. */
  add(place: DraftPlace, files: readonly File[]): void;
  /** Stops an upload for now, or goes on with it at once. */
  toggle(id: string): void;
  drop(id: string): void;
  /** Tries them again now, also those that were stopped or refused. */
  resume(ids: readonly string[]): void;
  addRecording(spoken: SpokenFile): void;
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

export function createUploads(chat: ChatParts, drafts: Drafts, queue: Queue): Uploads {
  const { host, actor, request, rooms, news, signal, isReadOnly } = chat;
  const prefix = `upload:${actor.id}:`;
  let jobs: readonly UploadJob[] = [];
  let isSending = false;

  /** The draft names its files, and no longer does once it was sent: in every tab at the same time. */
  function of(place: DraftPlace): readonly UploadJob[] {
    const { uploadOrder } = drafts.of(place);
    return jobs.filter(({ id }) => uploadOrder.includes(id));
  }

  /** Behind the draft's other files. */
  function join(place: DraftPlace, added: readonly UploadJob[]): void {
    const { uploads, uploadOrder } = drafts.of(place);
    const ids = [...uploads, ...added].map(({ id }) => id);
    drafts.change(place, { uploadOrder: [...new Set([...uploadOrder, ...ids])] });
  }

  const tell = ({ place }: UploadJob) => !signal.aborted && news.tell("draft", place);

  async function upload({ place, file, id, duration, ending }: UploadJob): Promise<ChatAttachment> {
    const size = await photoDimensions(file);
    const body: ChatUploadBody = {
      clientKey: id,
      name: file.name || "file",
      mime: file.type,
      data: await readDataUrl(file),
      ...size,
      ...(duration && { duration }),
    };
    const path = `/rooms/${encodeURIComponent(place.roomId)}/attachments`;
    const limitMs = Math.max(UPLOAD_LIMIT_MS, uploadTimeMs(file.size));
    const reply = await request<ChatUploadReply>(path, body, { signal: ending.signal, limitMs });
    if (!reply.attachment?.id) throw new ChatFailure("Сервер не подтвердил файл. Повтори загрузку.", 0);
    return reply.attachment;
  }

  function keep(job: UploadJob, formerKey = job.key): void {
    const { key, id, place, file, createdAt, isPaused, duration } = job;
    const record: StoredUpload = { key, id, place, file, createdAt, isPaused, ...(duration && { duration }) };
    job.kept = fileStore.replace(formerKey, record).then(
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

  /** What has met one of its files, for the message that waits for them all. */
  function problemOf(awaits: readonly string[]): Pick<QueuedMessage, "error" | "blocked"> {
    const own = jobs.filter(({ id }) => awaits.includes(id));
    if (own.length < awaits.length) return { error: NOT_KEPT, blocked: true };
    const refused = own.find(({ isRefused }) => isRefused);
    if (refused) return { error: `${refused.error.replace(/\.?$/, ".")} ${STAYS_HERE}`, blocked: true };
    return { error: own.find(({ error }) => error)?.error ?? "", blocked: false };
  }

  function tellMessage(entry: QueuedMessage | undefined): void {
    if (!entry?.awaits) return;
    const problem = problemOf(entry.awaits);
    if ((entry.error ?? "") !== problem.error) queue.put({ ...entry, ...problem });
  }

  /** Another tab that shows the same draft has finished or dropped it. */
  const isGone = async ({ kept, key }: UploadJob) => (await kept) && !(await fileStore.has(key).catch(() => true));

  async function attempt(job: UploadJob): Promise<void> {
    const { id, place, isPaused, isDone } = job;
    if (isPaused || isDone) return;
    job.ending = new AbortController();
    Object.assign(job, { isBusy: true, error: "" });
    tellMessage(queue.awaiting(id));
    tell(job);
    try {
      if (await isGone(job)) return await forget(job);
      demandScope(job);
      const attachment = await upload(job);
      const isDropped = await isGone(job);
      demandScope(job);
      job.isDone = true;
      if (!isDropped && !queue.attach(id, attachment))
        drafts.change(place, withUpload(drafts.of(place), id, attachment));
      await forget(job);
    } catch (error) {
      if (job.ending.signal.aborted || signal.aborted) return;
      job.attempts++;
      job.error = errorMessage(error);
      job.isRefused = !(error instanceof ChatFailure && error.isTemporary);
      job.nextTry = Date.now() + Math.min(RETRY_MS * 2 ** Math.min(job.attempts, 4), LONGEST_PAUSE_MS);
      tellMessage(queue.awaiting(id));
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
    // Before, a file would go into the draft in place of the message that waits for it.
    await queue.restored;
    const records = await fileStore.all<StoredUpload>(prefix);
    if (signal.aborted) return;
    const known = new Set(jobs.map(({ id }) => id));
    const restored = records.filter(({ id }) => !known.has(id));
    for (const record of restored.sort((one, other) => one.createdAt.localeCompare(other.createdAt)))
      tell(take({ ...record, isPaused: record.isPaused && !queue.awaiting(record.id) }));
    queue.allAwaiting().forEach(tellMessage);
    await sendDue();
  }

  /** Of a message that was sent in another tab, which may be gone by now. */
  const lacksFile = () =>
    queue
      .allAwaiting()
      .some(({ awaits = [], blocked }) => !blocked && awaits.some((id) => !jobs.some((job) => job.id === id)));

  news.on("synced", () => (lacksFile() ? restore() : sendDue()));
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
    add(place, files) {
      if (isReadOnly()) return;
      const before = drafts.of(place).uploads.length + of(place).length;
      const { taken, problems } = sortFiles(files, {
        size: [20 * MEGABYTE, TOO_LARGE],
        count: [Math.max(0, MOST.files - before), TOO_MANY],
      });
      if (problems.length) host.toast(problems.join(" · "), "error");
      const added = taken.map((file) => {
        const id = newClientKey();
        return take({ key: prefix + id, id, place, file, createdAt: new Date().toISOString(), isPaused: false });
      });
      if (!added.length) return;
      for (const job of added) keep(job);
      join(place, added);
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
    resume(ids) {
      for (const job of jobs.filter(({ id }) => ids.includes(id)))
        Object.assign(job, { isPaused: false, error: "", isRefused: false, nextTry: 0 });
      void sendDue();
    },
    addRecording({ recordKey, ...spoken }) {
      const job = take({ key: prefix + spoken.id, isPaused: false, ...spoken });
      keep(job, recordKey);
      join(job.place, [job]);
    },
  };
}
