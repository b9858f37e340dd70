/*
 * Gives gallery workflows and photo statuses their Russian label and tone, as pairs read by
 * position. Different codes may share a tone, as `ready` and `done` do, so a tone does not tell
 * which status it is.
 */
import type { GalleryWorkflow, PhotoStatus } from "../../contracts/galleries";
import type { Tone } from "../screen/look/tone";

export const WORKFLOWS: Readonly<Record<GalleryWorkflow, readonly [label: string, tone: Tone]>> = {
  new: ["Новая", "muted"],
  reviewing: ["Разбирается", "info"],
  changes: ["Требует правок", "warn"],
  ready: ["Готова", "good"],
  done: ["Завершена", "good"],
};

export const PHOTO_STATUSES: Readonly<Record<PhotoStatus, readonly [label: string, tone: Tone]>> = {
  "": ["Без статуса", "muted"],
  selected: ["Выбран", "info"],
  retouch: ["На ретушь", "warn"],
  reshoot: ["Переснять", "copper"],
  rejected: ["Брак", "bad"],
  ready: ["Готов", "good"],
};
