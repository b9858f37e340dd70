// Hiring where the app could not start: new leads, interviews and tasks, and the cards that the device keeps.
import type { OfflineIdentity } from "../../../contracts/outbox";
import { defineEntry } from "../../../lib/define-entry";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { asRecords, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { openColdWorkspace } from "../../../lib/screen/cold/workspace";
import { parseInterview, parseLead } from "../reads/records";
import { hiringTransport } from "../reads/transport";
import { interviewCities } from "../rights";
import { cardsHtml, formHtml, type Kept } from "./markup";

declare global {
  interface Globals {
    /** False where the person may write in no city's hiring. */
    openHiringWorkspace?(identity: OfflineIdentity): Promise<boolean | undefined>;
  }
}

/** What can be made here, each as `renderWaitingActions` tells it apart. */
const WAITING = [{ hiringPending: "leads" }, { hiringPending: "interviews" }, { offlineKind: "task-create" }];

export default defineEntry({
  offersQuietly: ["openHiringWorkspace"],
  mount(host) {
    const { state } = host;

    // The reply holds its rows under the list's own name. A failed request or unreadable JSON
    // answers undefined instead of throwing, so that one list's failure does not cost the other in
    // `Promise.all`.
    async function savedRows(
      list: "leads" | "interviews",
      city: string,
    ): Promise<Record<string, unknown>[] | undefined> {
      try {
        const response = await hiringTransport(host).request(withQuery(`/api/${list}`, { city }));
        return asRecords((await response.json())[list]);
      } catch {
        return undefined;
      }
    }

    async function openHiringWorkspace({ savedAt }: OfflineIdentity): Promise<boolean> {
      const pwa = globalThis.TarkelPWA;
      // Taken once at the opening; `isValid` below asks this same fence again later, together with
      // the lease counted from `savedAt`.
      const fence = pwa?.accessFence();
      const cities = interviewCities(host);
      const [first] = cities;
      if (!pwa || !fence || !first) return false;
      const workspace = openColdWorkspace({
        id: "hiringOfflineWorkspace",
        title: "Работа без связи",
        savedAt,
        isAccessOn: globalThis.TarkelOfflineAccess?.capture() ?? (() => true),
        isValid: () => fence.holds() && pwa.isWithinLease(savedAt),
        hasShortcuts: true,
      });
      if (!workspace) return false;
      const { body, waiting, say } = workspace;
      // What waits stands right under the buttons, not below a city's whole list.
      const cards = document.createElement("div");
      waiting.after(cards);
      // Made once and kept: a change of city only rewrites `data-city` and has them rendered
      // again. The first becomes `data-hiring-pending="leads"`, the last
      // `data-offline-kind="task-create"`.
      const places = WAITING.map((fields) => {
        const place = waiting.appendChild(document.createElement("div"));
        Object.assign(place.dataset, fields);
        return place;
      });
      // Replaced as a whole, never changed in place. Undefined means not read yet, an empty array
      // that the read is over and brought no cards.
      let kept: Kept = { leads: undefined, interviews: undefined, shown: "interviews" };

      function paint(): void {
        patch(body, formHtml(cities, state.summaryCity));
        patch(cards, cardsHtml(kept));
      }

      async function enterCity(code: string): Promise<void> {
        // Set before anything else: `paint` and the buttons read the city from here, and the check
        // after the reads compares with it.
        state.summaryCity = code;
        // The former city's cards must not stand under the new city's name while the reads run.
        // The chosen list stays.
        kept = { ...kept, leads: undefined, interviews: undefined };
        paint();
        for (const place of places) {
          place.dataset.city = code;
          // Not awaited, so that the saved cards do not wait for the pending actions.
          void globals.renderWaitingActions(place);
        }
        const [leads, interviews] = await Promise.all([savedRows("leads", code), savedRows("interviews", code)]);
        // If A is chosen and then B, the rows of A may arrive when `summaryCity` is already B;
        // they are dropped here. So are rows that come after the workspace is no longer current.
        if (!workspace?.isCurrent() || state.summaryCity !== code) return;
        // `kept` is read anew after the wait, so a switch between the lists made meanwhile
        // survives. A failed read turns into an empty list here, which ends the waiting state and
        // shows the empty note.
        kept = {
          ...kept,
          leads: leads?.map((row) => parseLead(row)) ?? [],
          interviews: interviews?.map((row) => parseInterview(row)) ?? [],
        };
        paint();
      }

      async function createTask(): Promise<void> {
        // Asked at the click, not at the opening, since the acting person may have changed.
        // Without a profile nothing opens.
        const profile = pwa?.actingProfile();
        if (!profile) return;
        await globals
          .openOfflineTask?.({ profile, city: state.summaryCity })
          .catch((error) => say(errorMessage(error)));
      }

      function openCard(id: string): void {
        // Looked up only in the list on show, because a card's mark carries an id and not its
        // kind. An id that is no longer there opens nothing.
        const lead = kept.shown === "leads" && kept.leads?.find((each) => each.id === id);
        const interview = kept.shown === "interviews" && kept.interviews?.find((each) => each.id === id);
        if (lead) void globals.openLeadDialog?.(lead);
        if (interview) void globals.openInterviewEditDialog(interview);
      }

      // The workspace's signal takes the place of the host's, so these handlers last as long as
      // the workspace and not as long as the screen.
      bindActions({ ...host, signal: workspace.signal }, workspace.element, {
        click: {
          "cold-lead": () => globals.openLeadDialog?.(null, { cityCode: state.summaryCity }),
          "cold-interview": () => globals.openInterviewDialog({ cityCode: state.summaryCity }),
          "cold-task": createTask,
          "cold-card": openCard,
          "cold-list"(shown) {
            // Needs no new read: both lists were fetched on entering the city. Any mark other than
            // "leads" means interviews.
            kept = { ...kept, shown: shown === "leads" ? "leads" : "interviews" };
            paint();
          },
        },
        change: { "cold-city": (_mark, field) => enterCity(field.value) },
      });
      // The city chosen earlier is kept if the person may work in it, otherwise the first
      // permitted one is taken. Awaited, so true is answered only after the first reads have
      // ended.
      await enterCity(cities.some(({ code }) => code === state.summaryCity) ? state.summaryCity : first.code);
      return true;
    }

    return { openHiringWorkspace };
  },
});
