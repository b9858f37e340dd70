import type { FileRule } from "./design";

const PICTURES = "image/jpeg,image/png,image/webp";
const PROFILE_PHOTO_BYTES = 290_000;
/** With a larger one the server refuses the whole card, hours after it was typed. */
const EMPLOYEE_PHOTO_BYTES = 650_000;

/** What the forms take besides text. */
export const FILES = {
  postPhotos: { label: "Фотографии", accept: `${PICTURES},image/gif`, isMany: true, chosen: "Выбрано фотографий" },
  employeePhoto: {
    label: "Фото сотрудника (JPEG, PNG или WebP, до 650 КБ)",
    accept: PICTURES,
    limit: [EMPLOYEE_PHOTO_BYTES, "Фото больше 650 КБ. Выберите уменьшенную копию."],
    chosen: "Выбрано фото",
  },
  profilePhoto: {
    label: "Фото профиля (JPEG, PNG или WebP, до 290 КБ)",
    accept: PICTURES,
    limit: [PROFILE_PHOTO_BYTES, "Фото больше 290 КБ. Выберите уменьшенную копию."],
    chosen: "Выбрано фото",
  },
  broadcastPicture: { label: "Файл", accept: PICTURES, chosen: "Выбран файл" },
  auditPhoto: {
    label: "Файл",
    accept: "image/jpeg,image/png,image/gif,image/webp,image/heic,image/heif,image/avif",
    chosen: "Выбран файл",
  },
  modelPhoto: { label: "Файл", accept: "image/jpeg,image/png", chosen: "Выбран файл" },
  itemFile: { label: "Файл", accept: "image/jpeg,image/png,application/pdf", chosen: "Выбран файл" },
  evidence: { label: "Подтверждающий файл (до 20 МБ)", chosen: "Выбран файл" },
} satisfies Record<string, FileRule>;

/** The line under the field. `isKept` when the files come from a draft. */
export function fileLine({ chosen, isMany, label }: FileRule, files: readonly File[], isKept: boolean): string {
  const [first] = files;
  if (isKept && label !== "Файл") return first ? `Сохранено фотографий: ${files.length}` : "";
  if (isMany) return `Выбрано фотографий: ${files.length}`;
  return first ? `${chosen}: ${first.name || "Файл"}` : "";
}
