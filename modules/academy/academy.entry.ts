// The photographer's learning, as a tab of the cabinet.
import { defineEntry } from "../../lib/define-entry";
import { createAcademy } from "./frame";
import { createKnowledge } from "./knowledge";
import { createLessons } from "./lessons";
import { createMap } from "./map";
import { createTests } from "./tests";

export default defineEntry({
  offers: ["portalAcademyTab"],
  mount(host) {
    // Created once at mounting, so each call of `portalAcademyTab` gives the same object, and what
    // it holds outlives a change of tabs in the cabinet.
    const academy = createAcademy(host, [createMap, createLessons, createTests, createKnowledge]);
    return { portalAcademyTab: () => academy };
  },
});
