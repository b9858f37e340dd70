/*
 * Builds the offline workset on the first call and returns that same one later, whatever link is
 * passed then.
 */
import type { WorksetOperations } from "../../contracts/workset";
import { defineEntry } from "../../lib/define-entry";
import { createWorkset } from "./workset/workset";

export default defineEntry({
  offers: ["loadOfflineWorkset"],
  mount(host) {
    let workset: WorksetOperations | undefined;
    return { loadOfflineWorkset: async (link) => (workset ??= createWorkset(host, link)) };
  },
});
