/*
 * Adds the listed names to the global `Globals` interface for type checking alone; nothing here
 * runs, and the import makes this a module, as `declare global` requires.
 */
import type { Planned } from "../../contracts/planned";

type Names =
  | "loadDir"
  | "dirbAddMenu"
  | "renderDir"
  | "renderDirBeta"
  | "renderDirTable"
  | "renderDirbRace"
  | "renderDirbDirExpense"
  | "renderDirbPartners"
  | "renderDirbOpenDrawers"
  | "ensureDirPrev"
  | "editDirExpense"
  | "deleteDirExpense"
  | "dirPartners"
  | "dirbSavePartners"
  | "dirbSaveSettle"
  | "dirbEditSettle"
  | "dirbToggleDay"
  | "mclOpenDialog"
  | "mclReopen"
  | "mclLoad"
  | "mclState";

declare global {
  interface Globals extends Planned<Names> {}
}
