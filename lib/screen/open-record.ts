/**
 * Takes a person to the record that a change or a discrepancy is about.
 *
 *   const arrival = await openRecord(host, placeOf(event, host.state.cities));
 *   if (arrival !== "shown" && arrival !== "stopped") show(event); // what the record held
 */
import type { Host } from "../../contracts/host";
import type { RecordPlace } from "../domain/audit/place";
import { globals } from "../globals";
import { keepRevealed } from "./reveal";

type Arrival =
  | "shown"
  /** Its screen is open, and the record is not there any more. */
  | "missing"
  /** Its screen is open, and marks no such records. */
  | "unmarked"
  /** The open screen refused the city, the day or the way out and said why, or a newer choice took over. */
  | "stopped";

const SHOWN_MS = 2600;

/** The newest jump alone may change the screen. */
let newest = 0;

export async function openRecord(
  host: Host,
  { route, city, date, record, isDeleted }: RecordPlace,
  shownMs = SHOWN_MS,
): Promise<Arrival> {
  const { state } = host;
  const jump = ++newest;
  const isWanted = () => jump === newest;
  const isOurs = state.cities.some(({ code }) => code.toLowerCase() === city);
  if (isOurs && city !== host.city.code().toLowerCase() && !(await host.city.select(city))) return "stopped";
  // The day belongs to its city, so it is opened second.
  if (!isWanted() || (route === "today" && date && !(await globals.openBusinessDate(date)))) return "stopped";
  if (!isWanted()) return "stopped";
  if (!record) return (await host.navigate(route)) && isWanted() ? "unmarked" : "stopped";
  const isShown = await host.reveal(route, { ...record, date, isDeleted });
  if (!isWanted() || state.route !== route) return "stopped";
  if (isShown) keepRevealed(shownMs);
  return isShown ? "shown" : "missing";
}
