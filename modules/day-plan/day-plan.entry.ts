// The editor of a city's day plan: one dialog for the whole app.
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { listenToDialog } from "./dialog/listeners";
import { refreshEditor } from "./dialog/refresh";
import { createRoom } from "./dialog/room";
import { planView } from "./view/plan-view";

export default defineEntry({
  offers: ["openDayPlan"],
  offersQuietly: ["sendKeptDayPlans"],
  ifLoaded: ["refreshDayPlanEditor"],
  mount(host) {
    const { dayPlanDialog: dialog, dayPlanSurface: surface } = findElements({
      dayPlanDialog: "dialog",
      dayPlanSurface: "element",
    });
    // The room and the listeners get the same place object, so both work on one dialog, one
    // surface and one view.
    const place = { host, dialog, surface, view: planView };
    const room = createRoom(place);
    listenToDialog(place, room);
    return {
      openDayPlan: room.open,
      sendKeptDayPlans: room.sendKept,
      refreshDayPlanEditor(options) {
        // Asked for at each call and not captured at mount, because the room may hold another
        // editor by then, or none. Without one the falsy answer goes back to the caller and
        // nothing is refreshed.
        const editor = room.editor();
        return editor && refreshEditor(editor, options);
      },
    };
  },
});
