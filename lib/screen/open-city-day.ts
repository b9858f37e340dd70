import type { Bridge } from "../../contracts/bridge";

type DayBridge = Bridge<"getState" | "selectCity" | "openBusinessDate">;

/** Leads from a board to a city's workday. A refused city leaves everything as it is; no date keeps the open one. */
export async function openCityDay(bridge: DayBridge, city: string, date = ""): Promise<void> {
  if (city && city !== bridge.getState().summaryCity && (await bridge.selectCity(city)) === false) return;
  await bridge.openBusinessDate(date);
  location.hash = "#today";
}
