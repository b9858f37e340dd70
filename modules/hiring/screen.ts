// The two hiring lists are only frames so far, with the switch between them.
import { forward } from "../../lib/bridge";
import { defineScreen } from "../../lib/define-entry";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { bindHiringEvents, HIRING_CALLS } from "./events";
import { hiringSegment } from "./segment";

export default defineScreen({
  routes: ["interviews", "leads"],
  mount({ state, toast }) {
    const { hireSwitchKind, hireToggleKind, renderHireSeg } = hiringSegment;
    bindHiringEvents({
      ...forward(...HIRING_CALLS),
      hireSwitchKind: (kind) => hireSwitchKind(asText(kind)),
      hireToggleKind,
    });
    return {
      open: renderHireSeg,
      // There is nothing to add to yet, and a silent button would look broken.
      add: () => toast(`Раздел «${globals.ROUTES[state.route]?.title}» пока недоступен`),
    };
  },
});
