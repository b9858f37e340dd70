// «Планы»: the cities' plans beside the facts of their running day, on the regional screen and on the director's board.
import { defineEntry } from "../../lib/define-entry";
import { createDirectory } from "./managers";
import "./network-plans.css";
import { createPreview } from "./preview";
import { createSurface } from "./surface";

export default defineEntry({
  offers: ["mountNetworkPlans"],
  ifLoaded: ["refreshNetworkPlans"],
  mount(host) {
    const [directory, preview] = [createDirectory(host), createPreview(host)];
    const surfaces = {
      regional: createSurface(host, "regional", directory, preview),
      director: createSurface(host, "director", directory, preview),
    };
    return {
      mountNetworkPlans: (place, mount) => surfaces[mount.surface].mount(place, mount),
      refreshNetworkPlans: (surface, context) => surfaces[surface].refresh(context),
    };
  },
});
