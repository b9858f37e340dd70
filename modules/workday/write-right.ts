import { globals } from "../../lib/globals";

/** Asked before a change of the day; somebody who may only look is told so, and nothing is sent. */
export function mayChangeDay(): boolean {
  const mayWrite = globals.canWriteWorkday();
  if (!mayWrite) globals.showToast("Режим просмотра: изменения недоступны");
  return mayWrite;
}
