// Learning content is kept whole or not at all: half a test would be worse than none.
import { asRecords, asText, isRecord } from "../../../lib/parse";
import { academyContainers, academyScalars } from "./projection-tables";
import { type Fields, isScalar, isText } from "./shapes";

const MAX_DEPTH = 8;
const MAX_LIST = 500;
/**
 * Length is counted in characters and the limit itself still passes: 8000 are kept, 8001 make the
 * whole projection throw.
 */
const MAX_TEXT = 8000;
const MAX_LESSON_BODY = 262_144;
/**
 * These skip `checkedScalar`, so neither length nor finiteness is tested for them.
 */
const KEPT_AS_THEY_ARE = ["eligible", "issued_at", "employeeId", "city"];

/**
 * Gives the address as `URL` normalises it. What cannot be parsed, is not http or https, or
 * carries a login yields nothing.
 */
function webAddress(address: unknown): string | undefined {
  try {
    const url = new URL(asText(address));
    return /^https?:$/.test(url.protocol) && !url.username && !url.password ? url.href : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Unlike other lists, this one is cut to its first 20 entries, and an entry without a usable
 * address is dropped instead of failing the whole.
 */
function externalMedia(list: unknown): Fields[] {
  return asRecords(Array.isArray(list) && list.slice(0, 20)).flatMap((item) => {
    const url = webAddress(item.url);
    const title = (asText(item.title) || "Внешний видеоплеер").slice(0, 500);
    return url ? [{ title, url, type: (asText(item.type) || "link").slice(0, 40) }] : [];
  });
}

function projectList(list: unknown[], depth: number, field: string): unknown[] {
  if (list.length > MAX_LIST) throw new Error("Учебный раздел слишком большой для сохранения");
  const takesTexts = ["options", "badges", "roles"].includes(field);
  return list
    .map((item) => {
      if (takesTexts && isText(item) && item.length <= MAX_TEXT) return item;
      // List and item each count as a level: a record at depth 0 has its list at 1 and the list's
      // records at 2. Records beyond `MAX_DEPTH` come back undefined and are filtered out.
      if (field !== "options" && isRecord(item)) return sanitiseAcademy(item, depth + 1);
      throw new Error("Не подтверждён формат учебных данных");
    })
    .filter((item) => item !== undefined);
}

function checkedScalar(key: string, value: unknown): unknown {
  if (typeof value === "number" && !Number.isFinite(value)) throw new Error("Не подтверждены учебные данные");
  if (isText(value) && value.length > (key === "body" ? MAX_LESSON_BODY : MAX_TEXT)) {
    throw new Error("Учебный текст слишком большой для сохранения");
  }
  return value;
}

/**
 * A field that neither table knows is left out silently, while a known one with an unfit value
 * throws, so the caller gets no partial result.
 */
export function sanitiseAcademy(data: unknown, depth: number, field = ""): unknown {
  if (depth > MAX_DEPTH) return undefined;
  if (data === null) return null;
  if (Array.isArray(data)) return projectList(data, depth, field);
  if (!isRecord(data)) return undefined;

  const kept: Fields = {};
  for (const [key, value] of Object.entries(data)) {
    if (key === "externalMedia") {
      kept[key] = externalMedia(value);
    } else if (key === "media") {
      kept[key] = [];
      // Tells a lesson that had media from one that never had any, as the list itself is emptied
      // in both cases.
      kept.offlineMediaUnavailable = Array.isArray(value) && value.length > 0;
    } else if (value === null || isScalar(value)) {
      if (KEPT_AS_THEY_ARE.includes(key)) kept[key] = value;
      else if (academyScalars.has(key)) kept[key] = checkedScalar(key, value);
    } else if (academyContainers.has(key)) {
      const inner = sanitiseAcademy(value, depth + 1, key);
      if (inner !== undefined) kept[key] = inner;
    }
  }
  return kept;
}
