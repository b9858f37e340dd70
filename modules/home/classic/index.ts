// The classic Home, from top to bottom.
import { findElements } from "../../../lib/dom/elements";
import type { Home, Part } from "../context";
import { createLiveBoard } from "../live";
import { bindClassicClicks } from "./clicks";
import { createDashboardBlocks } from "./dashboard";
import { createMyDay } from "./my-day";
import { createNotes } from "./notes";
import "./classic.css";

export function createClassicParts(home: Home): Part[] {
  // One binding on the root serves the attributes drawn by the parts below, such as data-city-go
  // on the dashboard's cards, so the cards themselves carry no handlers.
  bindClassicClicks(home, findElements({ homeClassic: "element" }).homeClassic);
  return [createMyDay(home), createLiveBoard(home), createDashboardBlocks(home), createNotes(home)];
}
