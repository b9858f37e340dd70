// The weather's line. Its place is kept from the first frame; its code and its read come after the day's cards.
import { warnOnFailure } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { elements, host, state } from "../page";
import { whenIdle } from "./idle";
import { dayIsKnown } from "./reads";

let mountedFor = "";

function mountLine(): void {
  const line = elements.workdayWeatherWidget;
  if (!line || host.signal.aborted) return;
  const options = { city: host.city.code(), date: state.date, title: host.city.title(), hidden: state.rangeMode };
  warnOnFailure("[workday] weather", async () => {
    await globals.mountWorkdayWeather(line, options);
    // Its code did not come; the next visit asks for it again.
    if (!line.firstChild) line.textContent = "Погода временно недоступна";
  });
}

/** Runs on every key, so all but a change of city, date or mode ends at the comparison. */
export function paintWeatherLine(): void {
  const wanted = `${host.city.code()}|${state.date}|${state.rangeMode}`;
  if (wanted === mountedFor) return;
  const isLoaded = Boolean(elements.workdayWeatherWidget?.firstElementChild);
  if (!isLoaded && !dayIsKnown()) return;
  mountedFor = wanted;
  if (isLoaded) mountLine();
  else whenIdle(mountLine);
}

/** The line stops looking while the workday is out of sight, so each visit mounts it anew. */
export function restartWeatherLine(): void {
  mountedFor = "";
}
