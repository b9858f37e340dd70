import { defineEntry } from "../../lib/define-entry";
import { initialsOf } from "../../lib/domain/people";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { presence } from ".";
import { avatarColor } from "./avatar-color";

export default defineEntry({
  startsFor: ["manager"],
  ifLoaded: ["presenceTouch", "renderWorkdayEditingLocks"],
  mount({ state, city, transport, toast }) {
    const { selectCity, refreshDayStatus, mergeServerShifts } = globals;
    presence.bind({
      ...transport,
      ...{ selectCity, refreshDayStatus, mergeServerShifts, avatarColor },
      getState: () => state,
      getElements: () => globals.elements,
      getRoutes: () => globals.ROUTES,
      currentCity: city.code,
      showToast: toast,
      initials: (name) => initialsOf(name) || "?",
      currentUserId: () => asText(state.profile?.id),
      setTimer: (run, ms) => window.setTimeout(run, ms),
      clearTimer: (timer) => window.clearTimeout(timer),
      setInterval: (run, ms) => window.setInterval(run, ms),
      setRouteHash(route) {
        location.hash = `#${route}`;
      },
    });
    return {
      start: presence.start,
      presenceTouch: presence.touch,
      renderWorkdayEditingLocks: presence.renderEditingLocks,
    };
  },
});
