import type { GalleryWorkflow } from "../../contracts/galleries";
import type { Tone } from "../screen/look/tone";

export const WORKFLOWS: Readonly<Record<GalleryWorkflow, readonly [label: string, tone: Tone]>> = {
  new: ["Новая", "muted"],
  reviewing: ["Разбирается", "info"],
  changes: ["Требует правок", "warn"],
  ready: ["Готова", "good"],
  done: ["Завершена", "good"],
};
