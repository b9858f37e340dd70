/*
 * Records voice notes, keeps them on the device and hands them to the uploads when their message
 * is sent. One recording runs at a time for the whole chat, and each place can hold a finished
 * one. `toggle` asks for the microphone and starts the recorder; its stop event gathers the
 * pieces, lists the recording and stores it. When a chat starts, it restores what the device
 * holds, after waiting for a recording that the previous chat may still be writing.
 */
import { waitAtMost, warnOnFailure } from "../../../lib/async";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import type { ChatParts } from "../service/chat";
import { type DraftPlace, isSamePlace } from "../writing/draft";
import type { Queue } from "../writing/queue";
import { fileStore, type StoredRecord } from "./store";
import type { Uploads } from "./uploads";

/**
 * In order of preference: the first one that the browser can record is taken, and if there is none
 * the browser chooses.
 */
const FORMATS = ["audio/webm;codecs=opus", "audio/webm", "audio/mp4", "audio/ogg;codecs=opus"];
const SLICE_MS = 250;
/**
 * Three minutes, checked once a second, so a recording can run slightly longer.
 */
const LONGEST_MS = 180_000;
const STOP_PATIENCE_MS = 3000;
export const KEPT = "Голосовая запись сохранена на этом устройстве";

interface StoredRecording extends StoredRecord {
  /** Also the key of its upload. */
  id: string;
  place: DraftPlace;
  blob: Blob;
  /** Whole seconds. */
  duration: number;
  /** When it was stopped. */
  createdAt: string;
}

/** A finished recording that waits to be heard and sent. */
interface Recording extends StoredRecording {
  url: string;
}

/**
 * The recording in progress. `isCancelled` is read only when the recorder has stopped, so it has
 * to be set before `stop` is called.
 */
interface Running {
  place: DraftPlace;
  startedAt: number;
  isCancelled: boolean;
  stop(): void;
}

export interface Recordings {
  /** Seconds of the recording that runs for this composer. */
  runningFor(place: DraftPlace): number | undefined;
  /** The browser asks the person for the microphone. */
  isAsking(): boolean;
  of(place: DraftPlace): Recording | undefined;
  /** Starts a recording, or stops the running one, wherever it was begun. `isHere`: the composer is still open. */
  toggle(place: DraftPlace, isHere: () => boolean): Promise<void>;
  discard(place: DraftPlace): void;
  /** Makes it a file of the message that is being sent. */
  handOver(place: DraftPlace): void;
}

/**
 * The type may carry a codec, so it is searched and not compared: "audio/ogg;codecs=opus" gives
 * "ogg". Anything unknown counts as webm.
 */
export function fileNameOf(type: string, now = Date.now()): string {
  const extension = type.includes("mp4") ? "m4a" : type.includes("ogg") ? "ogg" : "webm";
  return `Голосовое-${now}.${extension}`;
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Settles when the newest recording is on the device: the chat may end, and start anew, while it is being written. */
let written: Promise<unknown> = Promise.resolve();

export function createRecordings(chat: ChatParts, uploads: Uploads, queue: Queue): Recordings {
  const { actor, news, signal } = chat;
  const prefix = `voice:${actor.id}:`;
  let recordings: readonly Recording[] = [];
  let running: Running | undefined;
  let isAsking = false;

  const of = (place: DraftPlace) => recordings.find((recording) => isSamePlace(recording.place, place));
  // After the chat has ended nobody is told, though a recording may still be finished and stored.
  const tell = (place: DraftPlace) => !signal.aborted && news.tell("draft", place);

  function say({ roomId }: DraftPlace, text: string, isError = false): void {
    if (!signal.aborted) news.tell("said", roomId, text, isError);
  }

  // Makes the URL for listening. Whatever is taken has to go through `release`, or wait for the
  // end of the chat, for that URL to be freed.
  function take(record: StoredRecording): Recording {
    const recording = { ...record, url: URL.createObjectURL(record.blob) };
    recordings = [...recordings, recording];
    return recording;
  }

  // Takes it out of memory only; the record on the device stays.
  function release(recording: Recording): void {
    recordings = recordings.filter((other) => other !== recording);
    URL.revokeObjectURL(recording.url);
    tell(recording.place);
  }

  async function finish(place: DraftPlace, blob: Blob, seconds: number): Promise<void> {
    if (!blob.size) return say(place, "Запись пустая. Попробуй ещё раз.", true);
    const id = newClientKey();
    const createdAt = new Date().toISOString();
    const record = { key: prefix + id, id, place, blob, duration: Math.round(seconds), createdAt };
    // Listed before it is stored, so that it can be heard and sent even when the device refuses to
    // store it.
    take(record);
    tell(place);
    say(place, "Прослушай запись перед отправкой");
    try {
      await fileStore.put(record);
    } catch {
      const text = "Запись сохранена в памяти, но хранилище устройства недоступно. Отправь её до перезагрузки.";
      say(place, text, true);
    }
  }

  function record(place: DraftPlace, stream: MediaStream): void {
    const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format));
    const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
    // Several paths can stop the same recorder: the button, the time limit, an error, the end of
    // the chat. Stopping an inactive one would throw.
    const stop = () => recorder.state !== "inactive" && recorder.stop();
    const own: Running = { place, startedAt: Date.now(), isCancelled: false, stop };
    const slices: Blob[] = [];
    let settle: (kept: unknown) => void = () => undefined;

    // Set before the recorder starts, so that a chat that begins later finds this recording to
    // wait for. A promise runs its function at once, so `settle` is the real one by the next line.
    written = new Promise((resolve) => {
      settle = resolve;
    });
    recorder.start(SLICE_MS);
    running = own;
    const timer = setInterval(() => {
      if (Date.now() - own.startedAt >= LONGEST_MS) stop();
      tell(place);
    }, 1000);
    recorder.ondataavailable = ({ data }) => data.size && slices.push(data);
    recorder.onerror = () => {
      // A broken recording is thrown away, but still stopped the usual way, so that the timer and
      // the microphone are released.
      own.isCancelled = true;
      say(place, "Не удалось записать аудио. Повтори запись.", true);
      stop();
    };
    recorder.onstop = () => {
      clearInterval(timer);
      stopTracks(stream);
      signal.removeEventListener("abort", stop);
      // Cleared only now and not when the stop was asked for: until the last piece is in, the
      // recording counts as running.
      if (running === own) running = undefined;
      tell(place);
      const blob = new Blob(slices, { type: recorder.mimeType || "audio/webm" });
      // A cancelled recording settles at once. Otherwise `written` takes on the promise of
      // `finish` and settles when storing has ended, well or badly.
      settle(own.isCancelled || finish(place, blob, (Date.now() - own.startedAt) / 1000));
    };
    // What was said until the chat ended stays on the device for its speaker.
    signal.addEventListener("abort", stop);
  }

  async function start(place: DraftPlace, isHere: () => boolean): Promise<void> {
    // Set before the first wait, so that a second press finds it.
    isAsking = true;
    tell(place);
    let stream: MediaStream | undefined;
    try {
      stream = await navigator.mediaDevices.getUserMedia({ audio: true });
      // The person may have left or the chat ended while the browser was asking. The stream is
      // live by then and has to be stopped, or the microphone stays on.
      if (signal.aborted || !isHere()) stopTracks(stream);
      else record(place, stream);
    } catch (error) {
      // The recorder can fail to start after the microphone was granted.
      if (stream) stopTracks(stream);
      const isDenied = error instanceof DOMException && error.name === "NotAllowedError";
      const text = isDenied
        ? "Нет доступа к микрофону. Разреши микрофон в настройках браузера."
        : `Не удалось включить микрофон: ${errorMessage(error)}`;
      if (isHere()) say(place, text, true);
    } finally {
      isAsking = false;
      tell(place);
    }
  }

  async function restore(): Promise<void> {
    // The wait has a limit, so that a recorder that never reports its stop can't hold up the older
    // recordings.
    await waitAtMost(written, STOP_PATIENCE_MS);
    const records = await fileStore.all<StoredRecording>(prefix);
    if (signal.aborted) return;
    // ISO times sort as text in the order of time. As `of` gives the first match, the oldest
    // recording of a place comes up first.
    for (const record of records.sort((one, other) => one.createdAt.localeCompare(other.createdAt))) {
      // One that was finished while the store was being read is already in the list.
      if (recordings.some(({ id }) => id === record.id)) continue;
      take(record);
      tell(record.place);
      say(record.place, KEPT);
    }
  }

  // In another tab, where it could be sent once more.
  news.on("queue", () => {
    // The loop goes over the list as it was, because `release` puts a new one in its place.
    for (const recording of recordings) if (queue.awaiting(recording.id)) release(recording);
  });
  signal.addEventListener("abort", () => {
    for (const { url } of recordings) URL.revokeObjectURL(url);
  });
  warnOnFailure("[chat] recordings are not restored", restore);

  return {
    of,
    isAsking: () => isAsking,
    runningFor: (place) =>
      running && isSamePlace(running.place, place) ? (Date.now() - running.startedAt) / 1000 : undefined,
    async toggle(place, isHere) {
      if (running) {
        // The running recording belongs to another place and will turn up there, so the person is
        // told here that it isn't lost.
        if (!isSamePlace(running.place, place)) say(place, KEPT);
        running.stop();
      } else if (isAsking) {
        // The answer to the first press decides.
      } else if (of(place)) {
        say(place, "Отправь или удали готовую запись.", true);
      } else if (!navigator.mediaDevices || !globalThis.MediaRecorder) {
        say(place, "В этом браузере запись недоступна. Прикрепи аудиофайл.", true);
      } else {
        await start(place, isHere);
      }
    },
    discard(place) {
      const waiting = of(place);
      if (running && isSamePlace(running.place, place)) {
        // Marked first, so that the stop event throws the sound away instead of keeping it.
        running.isCancelled = true;
        running.stop();
      } else if (waiting) {
        // It disappears at once; a failure to remove it from the device is only logged, and it
        // could then come back at the next start.
        release(waiting);
        warnOnFailure("[chat] a recording is still on the device", () => fileStore.remove(waiting.key));
      }
    },
    handOver(place) {
      const recording = of(place);
      if (!recording) return;
      const { key: recordKey, id, blob, duration, createdAt } = recording;
      const file = new File([blob], fileNameOf(blob.type), { type: blob.type });
      // The upload keeps the recording's id, by which the queue knows it, and learns the key of
      // the record on the device, which isn't removed here.
      uploads.addRecording({ id, place, file, duration, createdAt, recordKey });
      // Comes after the hand-over, so the sound is with the uploads before it leaves the composer.
      release(recording);
    },
  };
}
