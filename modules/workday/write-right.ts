import { isArchivedIn } from "../../lib/domain/cities-in-use";
import { mayWorkIn } from "./controller/gate";
import { host, state } from "./page";

export const isCityArchived = () => isArchivedIn(state.cities, host.city.code());

export const canWriteWorkday = () => mayWorkIn(host);

/** The day takes changes, and this person may make them. */
export function mayEdit(): boolean {
  return !state.dayClosedPersisted && canWriteWorkday();
}

/** Asked before a change of the day; somebody who may only look is told so, and nothing is sent. */
export function mayChangeDay(): boolean {
  const mayWrite = canWriteWorkday();
  if (!mayWrite) host.toast("Режим просмотра: изменения недоступны");
  return mayWrite;
}
