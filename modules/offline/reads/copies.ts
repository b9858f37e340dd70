// What saves the copies, finds and shows them. It follows the page's first frame, or comes when the network fails before.
import type { Fence } from "./fence";
import { createLookups } from "./lookups";
import { createRewarming } from "./rewarming";
import { createSaver } from "./save";
import type { Tabs } from "./tabs";
import { createViewing } from "./viewing";

export type Copies = ReturnType<typeof createCopies>;

export function createCopies(fence: Fence, tabs: Tabs, whenReadSaved: (input: RequestInfo | URL) => Promise<boolean>) {
  const lookups = createLookups(fence, tabs, whenReadSaved);
  return {
    lookups,
    save: createSaver(fence, tabs),
    rewarming: createRewarming(fence, lookups, whenReadSaved),
    viewing: createViewing(fence, lookups),
  };
}
