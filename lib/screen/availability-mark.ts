import type { Html } from "../../contracts/html";
import { chipHtml } from "./look/controls";

/** How a photographer has marked a day in their cabinet. */
export const AVAIL_LABEL: Readonly<Record<string, Html | undefined>> = {
  available: chipHtml("Доступен", "good"),
  unavailable: chipHtml("Занят", "warn"),
};
