/*
 * Saves one file of a lesson on the device, gives it back offline and shows it through an object
 * URL. Each entry point parses its manifest first, and most then take a guard from guardOf that is
 * asked again after waits. A save runs from download through demandSoundContent to shelve, so a
 * refused file never reaches the row that is already stored. The module shares two pieces of
 * state: the open copies, and the lesson version last seen for each actor, city and lesson.
 * Observing another version revokes what is open and fails the guards made for the old one.
 */
import type { AcademyMediaOffline, LessonMediaFile, LessonMediaManifest } from "../../../contracts/stored-files";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { SIGNATURES } from "../../../lib/domain/device-files";
import { onThisClock } from "../../../lib/net/server-clock";
import { asRecord } from "../../../lib/parse";
import { demand, type Guard } from "../operations/host";
import { alive, lifetimeUntil } from "../operations/leases";
import { isIntact, must } from "../resources/forms";
import { storedRow } from "../resources/rows";
import { externalLinks, externalManifest, manifest } from "./lesson-manifest";
import { createOpenCopies } from "./open-copies";
import {
  ACCOUNT_CHANGED,
  declaresTooMuch,
  type FileRow,
  grantGuard,
  headOf,
  isOwnReply,
  isPlainSuccess,
  mediaTypeOf,
  readBounded,
  shelve,
  unshelve,
} from "./shelf";

/** A lesson's media. A copy is bound to the lesson's version, to who saved it, to their city and to its lease. */

interface AcademyMedia extends FileRow {
  manifest: LessonMediaManifest;
  fileDescriptor: LessonMediaFile;
}

const ROW_TYPE = "academy-media";

const copies = createOpenCopies<null>();
/**
 * Held in memory only, so after a reload the first manifest that passes through guardOf or observe
 * sets the version again.
 */
const observedVersions = new Map<string, string>();

/**
 * The actor's fields are listed by hand in a fixed order, so two actors with differently ordered
 * properties give the same key.
 */
function lessonKey({ actor, city, lessonId }: LessonMediaManifest): string {
  const { uid, aid, employeeId, role, cities, readOnly } = actor;
  return [JSON.stringify([uid, aid, employeeId, role, cities, readOnly]), city, lessonId].join("|");
}

/**
 * The lesson version is left out, so saving a newer version replaces the old row instead of adding
 * one. The leading type and bar are what shelve searches by.
 */
const rowId = (lesson: LessonMediaManifest, key: string) =>
  [ROW_TYPE, lessonKey(lesson), lesson.protocol, key].join("|");
const checked = (value: unknown) => (asRecord(value).protocol === "external-1" ? externalManifest : manifest)(value);
const entryOf = ({ files }: LessonMediaManifest, key: string) => files.find((file) => file.key === key);

/**
 * A lesson not yet observed falls back to its own version and so counts as current.
 */
function isOutdated(lesson: LessonMediaManifest): boolean {
  return (observedVersions.get(lessonKey(lesson)) ?? lesson.lessonVersion) !== lesson.lessonVersion;
}

function guardOf(lesson: LessonMediaManifest): Guard {
  // An outdated manifest must not be recorded here, or merely using an old one would make it
  // current again.
  if (!isOutdated(lesson)) observedVersions.set(lessonKey(lesson), lesson.lessonVersion);
  const isGranted = grantGuard(lesson);
  const holds = () => isGranted() && !isOutdated(lesson);
  demand(holds, "Аккаунт или доступ к материалу изменился.");
  return holds;
}

async function demandSoundContent(file: Blob, { bytes, sha256, mime }: LessonMediaFile): Promise<void> {
  const isWhole = (await isIntact(file, bytes, sha256)) && file.type === mime;
  must(isWhole, "Размер или версия файла изменились. Предыдущая копия сохранена.");
  // The first 40 bytes become one character each for the pattern. A type without a signature gives
  // undefined and is refused.
  must(
    SIGNATURES.get(mime)?.test(String.fromCharCode(...(await headOf(file)))),
    "Содержимое файла не соответствует безопасному формату. Предыдущая копия сохранена.",
  );
}

async function download(entry: LessonMediaFile, isExternal: boolean, holds: Guard): Promise<Blob> {
  const reach: RequestInit = isExternal
    ? { credentials: "omit", mode: "cors" }
    : { credentials: "same-origin", mode: "same-origin" };
  const response = await fetch(entry.url, {
    ...reach,
    cache: "no-store",
    redirect: "error",
    referrerPolicy: "no-referrer",
  });
  demand(holds, ACCOUNT_CHANGED);
  // The external address must match exactly, so the manifest has to hold it in the normalised form
  // that response.url reports.
  const isFromThere = isExternal ? response.type === "cors" && response.url === entry.url : isOwnReply(response);
  must(isPlainSuccess(response) && isFromThere, "Файл недоступен. Предыдущая копия сохранена.");
  must(!declaresTooMuch(response), "Файл превышает 20 МБ. Предыдущая копия сохранена.");
  // Without a stream the size cannot be limited while reading. That is accepted for our own files,
  // which fall back to blob() below, but not for external ones.
  must(response.body || !isExternal, "Браузер не поддерживает ограниченную загрузку внешнего файла.");
  const type = mediaTypeOf(response).replace("audio/x-wav", "audio/wav");
  must(type === entry.mime, "Формат файла изменился. Предыдущая копия сохранена.");
  if (!response.body) return new Blob([await response.blob()], { type });
  return readBounded(response.body, entry, holds, "Размер файла или аккаунт изменился. Предыдущая копия сохранена.");
}

async function save(value: unknown, key: string) {
  const lesson = checked(value);
  const holds = guardOf(lesson);
  const entry = entryOf(lesson, key);
  must(entry, "Исходный файл не найден в уроке.");
  const file = await download(entry, lesson.protocol !== 1, holds);
  await demandSoundContent(file, entry);
  const row: AcademyMedia = {
    id: rowId(lesson, key),
    type: ROW_TYPE,
    schema: 1,
    manifest: lesson,
    fileDescriptor: entry,
    file,
    ...lifetimeUntil(onThisClock(lesson.expiresAt)),
  };
  await shelve(row, holds, "Не удалось сохранить файл. Предыдущая копия сохранена.");
  return { saved: true, key, bytes: file.size } as const;
}

async function rowOf(lesson: LessonMediaManifest, key: string): Promise<AcademyMedia | undefined> {
  const row = await storedRow<AcademyMedia>(rowId(lesson, key));
  // A missing row fails the first comparison. A key the lesson no longer lists becomes null, which
  // equals no stored descriptor.
  const isThisVersion =
    row?.manifest.lessonVersion === lesson.lessonVersion &&
    isCanonicallyEqual(row.fileDescriptor, entryOf(lesson, key) ?? null);
  return isThisVersion && alive(row) ? row : undefined;
}

const has = async (value: unknown, key: string) => (await rowOf(checked(value), key)) !== undefined;

async function get(value: unknown, key: string): Promise<Blob | null> {
  const lesson = checked(value);
  // Comes before guardOf, which would throw for an outdated lesson where callers of get expect
  // null.
  if (isOutdated(lesson)) return null;
  const holds = guardOf(lesson);
  const entry = entryOf(lesson, key);
  if (!entry) return null;
  const row = await rowOf(lesson, key);
  demand(holds, ACCOUNT_CHANGED);
  if (!row) return null;
  await demandSoundContent(row.file, entry);
  demand(holds, ACCOUNT_CHANGED);
  return row.file;
}

async function open(value: unknown, key: string) {
  const lesson = checked(value);
  const holds = guardOf(lesson);
  const file = await get(lesson, key);
  must(file, "Эта версия файла не сохранена. Сохраните её с интернетом.");
  demand(holds, ACCOUNT_CHANGED);
  // Only one lesson file is open at a time. The old one is closed only once the new one has been
  // read and checked.
  copies.revoke();
  return copies.open(file, entryOf(lesson, key)?.title ?? "", null, holds);
}

async function remove(value: unknown, key: string) {
  const lesson = checked(value);
  const holds = guardOf(lesson);
  if (!entryOf(lesson, key)) return null;
  await unshelve(rowId(lesson, key), holds);
  // Runs after the deletion, so a refused removal leaves the open copy on the screen.
  copies.revoke();
  return { removed: true } as const;
}

function observe(value: unknown, check: typeof manifest): void {
  try {
    const lesson = check(value);
    if (isOutdated(lesson)) copies.revoke();
    // Unlike guardOf, this records the version even when it differs: after "1…", seeing "2…"
    // revokes the open copies and makes "2…" current.
    observedVersions.set(lessonKey(lesson), lesson.lessonVersion);
  } catch {
    // A manifest that fails its check confirms nothing, so every open lesson copy is closed.
    copies.revoke();
  }
}

function observeLesson(lesson: unknown): void {
  const { mediaOffline, mediaExternalOffline } = asRecord(lesson);
  if (mediaOffline) observe(mediaOffline, manifest);
  if (mediaExternalOffline) observe(mediaExternalOffline, externalManifest);
}

export const watchLessonCopies = (signal: AbortSignal) => copies.revokeOn([], signal);

export const lessonMedia: AcademyMediaOffline = {
  manifest,
  externalManifest,
  externalLinks,
  observeLesson,
  save,
  get,
  has,
  open,
  remove,
  revoke: copies.revoke,
};
