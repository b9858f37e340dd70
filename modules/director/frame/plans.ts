/*
 * Mounts the network's plans on each paint while «today» is shown. `isEntry` is true just for the
 * first paint after creation or after `leave`, which resets the flag.
 */
import { findElements } from "../../../lib/dom/elements";
import { globals } from "../../../lib/globals";
import type { Director, Part } from "../context";

/** «Планы»: the network's panel, which reads for itself. */
export function createPlans(director: Director): Part {
  const { dirNetworkHost } = findElements({ dirNetworkHost: "element" });
  let isShown = false;
  return {
    views: ["today"],
    paint() {
      if (!director.shows("today")) return;
      const isEntry = !isShown;
      isShown = true;
      void globals.mountNetworkPlans(dirNetworkHost, { surface: "director", isEntry });
    },
    leave() {
      isShown = false;
    },
  };
}
