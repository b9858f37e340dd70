import { isStorageFailure } from "../../../lib/device-database";
import { refreshChip } from "./state";
import { noteChange } from "./stillness";

interface StorageStatus {
  /** Whether the platform keeps this origin's data from automatic eviction. */
  persistence: "unsupported" | "granted" | "not-granted" | "denied";
  advisory: string;
  usage: number | null;
  quota: number | null;
  readError: string | null;
  writeError: string | null;
}

export const STORAGE: StorageStatus = {
  persistence: "unsupported",
  advisory: "",
  usage: null,
  quota: null,
  readError: null,
  writeError: null,
};

export function storageStatus(): StorageStatus {
  return { ...STORAGE };
}

/** Of a disk that other apps have filled Chromium tells in its message alone. */
function isOfFullDevice({ name, message }: Error): boolean {
  return ["QuotaExceededError", "NS_ERROR_DOM_QUOTA_REACHED"].includes(name) || message.includes("NO_SPACE");
}

/** Turns a failure into the person's words, which stay on show until a transaction of the same kind succeeds. */
export function storageError(cause: unknown, operation: "read" | "write" = "read"): Error {
  const isFull = cause instanceof Error && isOfFullDevice(cause);
  const error = new Error(
    isFull
      ? "Память устройства заполнена. Новые данные не сохранены; очередь и черновики не удалены"
      : "Локальное хранилище недоступно. Сохранение и отправка записей не подтверждены",
    { cause },
  );
  error.name = isFull ? "QuotaExceededError" : "OfflineStorageError";
  STORAGE[`${operation}Error`] = error.message;
  // Only a new look at the device can find it well again.
  noteChange();
  refreshChip("storage-failed");
  return error;
}

/** Nothing where the device can store nothing: whoever reads still sees what the server says. */
export async function whereStorable<Result>(work: Promise<Result>): Promise<Result | undefined> {
  return work.catch((error) => {
    if (!isStorageFailure(error)) throw error;
    return undefined;
  });
}

async function inspectPersistence(storage: StorageManager, requestPersistence: boolean): Promise<void> {
  STORAGE.persistence = !storage.persisted ? "unsupported" : (await storage.persisted()) ? "granted" : "not-granted";
  // Some browsers put a question to the person, which must never come out of the blue.
  const mayAsk = requestPersistence && navigator.userActivation?.isActive && STORAGE.persistence !== "granted";
  if (mayAsk && storage.persist) STORAGE.persistence = (await storage.persist()) ? "granted" : "denied";
}

export async function inspectStorage({ requestPersistence = false } = {}): Promise<StorageStatus> {
  const { storage } = navigator;
  STORAGE.advisory = "";
  if (!storage) {
    STORAGE.persistence = "unsupported";
    return storageStatus();
  }
  try {
    await inspectPersistence(storage, requestPersistence);
  } catch {
    STORAGE.advisory = "Браузер не подтвердил защиту локальных данных от автоматической очистки";
  }
  try {
    const { usage, quota } = await storage.estimate();
    STORAGE.usage = usage !== undefined && Number.isFinite(usage) ? usage : null;
    STORAGE.quota = quota !== undefined && Number.isFinite(quota) ? quota : null;
  } catch {
    STORAGE.advisory = "Не удалось оценить свободное место; сохранение проверяется отдельно";
  }
  return storageStatus();
}
