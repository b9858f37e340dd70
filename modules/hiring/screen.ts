/*
 * Mounts one screen for four routes and ties the two lists, the catalogue, the writes and the
 * parts together through the shared `hiring` object. `stay` holds the visit while the screen is
 * open; without it `route()` answers an empty string, which is none of the four routes. Opening, a
 * change of city and a switch in place all go through `show`, which closes the parts that were
 * left, resets what belonged to the old city, starts the reads and paints. Published changes and
 * live reloads come in through `reload` and `refresh`.
 */
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createPresentation } from "../../lib/screen/look/presentation";
import { writeStored } from "../../lib/storage";
import type { Hiring, Part } from "./context";
import { createParts } from "./parts";
import { followChanges, publishHiringChange } from "./reads/changes";
import { createLists, presentIn } from "./reads/lists";
import { followReceipts } from "./reads/receipts";
import { createCatalog } from "./sources/catalog";
import { createSourceFilter } from "./sources/filter";
import { createWrites } from "./writes";
import { tellRefusedMarks } from "./writes/refusals";

export default defineScreen({
  routes: ["interviews", "leads", "recruiting", "hiring"],
  offers: ["openLeadDialog", "openInterviewDialog", "openInterviewEditDialog"],
  firstReads: [
    "interviews leads hiring /api/leads?city={city}",
    "interviews leads hiring /api/interviews?city={city}",
    "leads /api/hiring/stuck?city={city}",
    "recruiting /api/recruiting/workspace?city={recruitingCities}",
    "/api/hiring/sources?city={city}&includeDisabled=1",
    "/api/hiring/recruiters?city={city}",
  ],
  mount(host) {
    let stay: Visit | undefined;
    let opened: Part[] = [];
    // The city for which filters and parts were last reset. `show` compares it with the host's
    // city, so a return to the same city keeps the chosen source.
    let shownCity = host.city.code();
    const catalog = createCatalog(host);
    // Looks into the held catalogue at each call, so a code has no label until the catalogue is
    // there; `show` repaints once it has loaded.
    const nameSource = (code: string) => catalog.held()?.sources.find((source) => source.code === code)?.label;
    const { leads, interviews } = createLists(host, repaint, nameSource);
    // The badges are not waited for; the promise is that of `reload`, so a write can wait until
    // the lists have been read again.
    const changed: Hiring["changed"] = (change) => {
      publishHiringChange(host, change);
      void globals.refreshNavBadges?.();
      return reload();
    };
    const hiring: Hiring = {
      host,
      route: () => (stay ? host.state.route : ""),
      presentation: createPresentation({ screen: "hiring" }),
      leads,
      interviews,
      catalog,
      leadSources: createSourceFilter("leads"),
      interviewSources: createSourceFilter("interviews"),
      writes: createWrites(host, { changed, reload }),
      presentLead: (lead) => presentIn(host, leads, (list) => list.leads, lead),
      presentInterview: (interview) => presentIn(host, interviews, (list) => list.interviews, interview),
      repaint,
      reload,
      changed,
    };
    const { parts, offered } = createParts(hiring, switchTo);
    const shownParts = () => parts.filter(({ routes }) => routes.includes(hiring.route()));
    /** The workspace over all cities has reads of its own. */
    const showsLists = () => hiring.route() !== "recruiting";

    function repaint(): void {
      for (const part of shownParts()) part.paint?.();
    }

    // Fails only when a read answers exactly `false`: a part without `refresh` gives `undefined`,
    // which passes.
    async function refresh(context?: Partial<LiveReloadContext>): Promise<boolean> {
      const lists = showsLists() ? [leads.refresh(context), interviews.refresh(context)] : [];
      return !(await Promise.all([...lists, ...shownParts().map((part) => part.refresh?.(context))])).includes(false);
    }

    // With the screen closed no part is asked, only the two lists, and here each answer has to be
    // truthy.
    async function reload(): Promise<boolean> {
      if (stay) return refresh();
      return (await Promise.all([leads.reload(host), interviews.reload(host)])).every(Boolean);
    }

    // Compares the parts of the last call with those of the present route, so the route or `stay`
    // must have changed before this runs.
    function closeLeftParts(): void {
      for (const part of opened) if (!shownParts().includes(part)) part.close?.();
      opened = shownParts();
    }

    function show(visit: Visit): Promise<unknown> {
      closeLeftParts();
      if (shownCity !== host.city.code()) {
        shownCity = host.city.code();
        // Comes before `load` below, which is to fetch the new city's catalogue and not settle for
        // the old one.
        hiring.catalog.outdate();
        hiring.leadSources.chosen = "all";
        hiring.interviewSources.chosen = "all";
        for (const part of parts) part.reset?.();
      }
      const own = shownParts().map((part) => part.open?.(visit));
      const lists = showsLists() ? [leads.load(visit), interviews.load(visit)] : [];
      for (const place of document.querySelectorAll<HTMLElement>("[data-hiring-pending]")) {
        place.dataset.city = shownCity;
        void globals.renderWaitingActions(place);
      }
      // Also so that the device holds it when a form is opened without a network.
      void hiring.catalog.load().then(repaint);
      // Paints what is already held without waiting for the reads. The returned promise covers the
      // lists and the parts' own `open`, but not the catalogue, which repaints by itself.
      repaint();
      return Promise.all([...lists, ...own]);
    }

    /** In place, without the router: so this writes the route that live reloads, the "+" button and the rails follow. */
    function switchTo(route: string): void {
      if (!stay || route === host.state.route) return;
      host.state.route = route;
      // Adds no step to the history and fires no `hashchange`, so the frame, the stored route and
      // the parts are brought along by hand here.
      history.replaceState(history.state, "", `#${route}`);
      writeStored("tkr_route", route);
      globals.showRouteFrame(route);
      hiring.presentation.enter();
      void show(stay);
    }

    function chooseSource(code: string, button: HTMLElement): void {
      (button.dataset.hireSourceKind === "leads" ? hiring.leadSources : hiring.interviewSources).chosen = code;
      repaint();
    }

    for (const page of document.querySelectorAll<HTMLElement>(".hiring-page")) {
      bindLook(page, host.signal);
      hiring.presentation.bind(page, repaint, host.signal);
      bindActions(host, page, { click: { "hire-source-filter": chooseSource } });
    }
    followReceipts(leads, interviews, host.signal);
    tellRefusedMarks(host, {
      nameOf(entity, id) {
        // A list that has not been read, or no longer holds the card, gives no name.
        const cards = entity === "lead" ? leads.data?.leads : interviews.data?.interviews;
        return cards?.find((card) => card.id === id)?.name;
      },
      reload,
    });
    // The catalogue is outdated even while the screen is closed; the lists are read again only
    // while it is open.
    followChanges(host, () => {
      hiring.catalog.outdate();
      void globals.refreshNavBadges?.();
      if (stay) void reload();
    });

    return {
      ...offered,
      open(visit) {
        stay = visit;
        hiring.presentation.enter();
        return show(visit);
      },
      // Unlike `open`, it does not enter the presentation again, as the screen has been on view
      // all along.
      cityChanged(visit) {
        stay = visit;
        return show(visit);
      },
      reload: refresh,
      edits: ".hiring-page :is(input, select, textarea)",
      isEditing: () => shownParts().some((part) => part.isEditing?.()),
      reveal: (target) => shownParts().some((part) => part.reveal?.(target)),
      close() {
        // Has to come first: `closeLeftParts` then sees an empty route and closes what was open.
        stay = undefined;
        closeLeftParts();
      },
    };
  },
});
