/*
 * Builds the analysis tabs and keeps the last chosen one. The choice is stored on the device and
 * written into the address, so a reload of the page can bring the same tab back.
 */
import { readStored, writeStored } from "../../lib/storage";
import { createCashPaceTab } from "./cash-pace";
import { createCities } from "./cities";
import type { Analysis, Tab, TabId } from "./context";
import { createDays } from "./days";
import { createHiring } from "./hiring";
import { createInsights } from "./insights";
import { createPoints } from "./points";
import { createRegion } from "./region";

const KEY = "tq:analysis:seg";
/** Where earlier releases kept it. */
const OLD_KEYS = ["tq:aj:lab:seg", "tq:aj:seg"];

/**
 * The order matters: the screen opens the first allowed tab when nothing valid was chosen.
 */
export function createTabs(analysis: Analysis): Tab[] {
  return [
    createDays(analysis),
    createPoints(analysis),
    createCities(analysis),
    createRegion(analysis),
    createInsights(analysis),
    createCashPaceTab(analysis),
    createHiring(analysis),
  ];
}

export function rememberedTab(): string | undefined {
  // The present key is looked at first, and empty values are passed over.
  return [KEY, ...OLD_KEYS].map(readStored).find(Boolean) ?? undefined;
}

export function rememberTab(id: TabId): void {
  writeStored(KEY, id);
  // Replaces the address instead of adding to it, so Back does not walk through every tab visited.
  history.replaceState(history.state, "", `#analysis?tab=${id}`);
}
