import type { Departure, RevealTarget, Screen, Visit } from "../../contracts/screen";

interface Stay {
  screen: Screen;
  visit: Visit;
  fragment: string;
  ending: AbortController;
  firstLoads: Promise<unknown>;
}

/** A screen's failure is logged and stops no route change. */
function guarded(what: string, step: () => unknown): unknown {
  try {
    return step();
  } catch (error) {
    console.error(`[router] ${what} failed`, error);
    return undefined;
  }
}

/** Keeps the one visit that is under way, and tells its screen when it begins and ends. */
export function createVisits() {
  let stay: Stay | undefined;

  /** Ends the visit. The screen is closed unless it is also the next one. */
  function end(next?: Screen): void {
    const ended = stay;
    stay = undefined;
    ended?.ending.abort();
    if (ended && ended.screen !== next) guarded(`closing ${ended.visit.route}`, () => ended.screen.close?.());
  }

  /** Answers with the screen's first loads. */
  function begin(screen: Screen, route: string, fragment: string): unknown[] {
    end(screen);
    const [name = "", query = ""] = fragment.split("?");
    const loads: unknown[] = [];
    const ending = new AbortController();
    const visit: Visit = {
      route,
      name: name.replace("#", ""),
      params: new URLSearchParams(query),
      asksForBoard: name.endsWith("-beta"),
      signal: ending.signal,
      track(load) {
        loads.push(load);
        return load;
      },
    };
    const begun: Stay = { screen, visit, fragment, ending, firstLoads: Promise.resolve() };
    stay = begun;
    visit.track(guarded(`opening ${route}`, () => screen.open(visit)));
    begun.firstLoads = Promise.allSettled(loads);
    return loads;
  }

  /** A screen that fails to answer does not hold the person for good. */
  async function mayLeave(departure: Departure): Promise<boolean> {
    try {
      return (await stay?.screen.mayLeave?.(departure)) !== false;
    } catch (error) {
      console.error("[router] leaving the screen failed", error);
      return true;
    }
  }

  function cityChanged(): void {
    if (!stay) return;
    const { screen, visit, fragment } = stay;
    const loads = screen.cityChanged
      ? [guarded(`the city change of ${visit.route}`, () => screen.cityChanged?.(visit))]
      : begin(screen, visit.route, fragment);
    Promise.all(loads).catch((error) => console.warn(`[router] a load of ${visit.route} failed`, error));
  }

  async function reveal(target: RevealTarget): Promise<boolean> {
    const asked = stay;
    await asked?.firstLoads;
    if (!asked?.screen.reveal || asked !== stay) return false;
    return (await asked.screen.reveal(target)) !== false;
  }

  return {
    begin,
    end,
    mayLeave,
    cityChanged,
    reveal,
    openScreen: () => stay?.screen,
    firstLoads: async () => void (await stay?.firstLoads),
  };
}

/** Of the screen on display. */
export const visits = createVisits();
