import type { Region } from "../context";
import { bindPayments } from "./payments";
import { bindPlanSaves } from "./plan";
import { bindShiftSaves } from "./shifts";
import { createWrite } from "./write";

/** What the controls of every view do to the server's data. */
export function bindCommands(region: Region): void {
  const write = createWrite(region);
  bindPayments(region, write);
  bindPlanSaves(region, write);
  bindShiftSaves(region, write);
}
