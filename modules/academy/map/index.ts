// The first screen: where the learner stands, and what to do today.
import type {
  AcademyKnowledgeRead,
  AcademyLeagueRead,
  AcademyOverview,
  AcademySocial,
  LearningProfile,
} from "../../../contracts/academy";
import { waitAtMost } from "../../../lib/async";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { SIDE_LIMIT_MS } from "../../../lib/net/api";
import type { Academy, AcademyScreen } from "../frame/screen";
import { tickChecklist } from "./checklist";
import { type MapData, mapHtml } from "./markup";
import "./map.css";
import { nextModule } from "./path";
import { closeWelcome, welcomeHtml } from "./welcome";

/**
 * Declaration merging adds the field to the shared state type without a change in the frame.
 */
declare module "../frame/state" {
  interface LearnerState {
    /** The modules that were done when the map was last shown from the server. */
    doneModules?: string[];
  }
}

const HIGHLIGHT_MS = 1400;

export function createMap(academy: Academy): AcademyScreen {
  const { state } = academy;

  async function read(): Promise<MapData> {
    // The `catch` sits inside the wait, so a refused request turns into undefined and cannot
    // reject the `Promise.all` below; a slow one is waited for no longer than the limit.
    const optional = <Data extends { ok: true }>(path: string) =>
      waitAtMost(
        academy.get<Data>(path).catch(() => undefined),
        SIDE_LIMIT_MS,
      );
    // The requests start together. The overview alone is not wrapped, so its failure fails the
    // whole read.
    const [overview, knowledge, lp, league, social] = await Promise.all([
      academy.get<AcademyOverview>("/api/academy/overview"),
      optional<AcademyKnowledgeRead>("/api/academy/knowledge"),
      optional<LearningProfile>("/api/academy/learning-profile"),
      optional<AcademyLeagueRead>("/api/academy/league"),
      optional<AcademySocial & { offlineSavedAt?: number }>("/api/academy/social"),
    ]);
    return { overview, knowledge, lp, league, social };
  }

  function show(data: MapData): void {
    const { overview, lp } = data;
    // The state is filled before the header is refreshed and the welcome is built, as both are
    // given access to it through `academy`. A missing `lp` overwrites the earlier one.
    Object.assign(state, { profile: overview.profile, lp });
    academy.refreshHeader();
    // Replies without a saved time add nothing. With times 200 and 100 the screen is dated 100,
    // the oldest.
    const savedTimes = Object.values(data).flatMap((reply) => reply?.offlineSavedAt ?? []);
    const surroundings = {
      welcome: welcomeHtml(academy),
      isQuiet: academy.isQuiet(),
      today: globalThis.TarkelPortalShell?.portalTodayIso() ?? "",
    };
    academy.paint(mapHtml(data, surroundings), savedTimes.length ? Math.min(...savedTimes) : undefined);
    // Runs after `paint`, because it looks for the node in the document. Saved copies and the
    // quiet view leave `doneModules` untouched.
    if (!savedTimes.length && !academy.isQuiet()) showUnlocked(overview);
  }

  /** A module was finished since the last look: the next one lights up for a moment. */
  function showUnlocked(overview: AcademyOverview): void {
    const before = state.doneModules;
    state.doneModules = overview.modules.filter(({ done }) => done).map(({ id }) => id);
    // The new list is already stored at this point, so the first look and reduced motion still
    // record it. From [a] to [a, b] lights the next module; an unchanged list does not.
    if (!before || state.doneModules.every((id) => before.includes(id)) || gamifReduceMotion()) return;
    const next = nextModule(overview);
    const node = next && document.querySelector(`#academyBody [data-acad-module="${CSS.escape(next.id)}"]`);
    node?.classList.add("is-unlocked");
    setTimeout(() => node?.classList.remove("is-unlocked"), HIGHLIGHT_MS);
  }

  return {
    views: { map: () => academy.load(read, show) },
    actions: {
      click: { "acad-onboard-close": (_value, button) => closeWelcome(button) },
      change: {
        "acad-checklist": (index, box) => box instanceof HTMLInputElement && tickChecklist(index, box),
      },
    },
  };
}
