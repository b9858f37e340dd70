// One person's month, rating and bonuses, for those who see analytics. Any screen may open it.
import type { RosterEmployee } from "../../../contracts/team";
import { waitAtMost } from "../../../lib/async";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { globals } from "../../../lib/globals";
import { exchange, SIDE_LIMIT_MS, withQuery } from "../../../lib/net/api";
import { bindActions } from "../../../lib/screen/actions";
import { chipHtml } from "../../../lib/screen/look/controls";
import "../../../lib/screen/look/editor.css";
import { avatarHtml, levelHtml } from "../../../lib/screen/look/person";
import { monthStepperHtml } from "../../../lib/screen/look/view-bar";
import { createModal } from "../../../lib/screen/modal";
import { parsePersonRating } from "../../../lib/screen/rating/parse";
import { createRead } from "../../../lib/screen/read";
import { createAssignees } from "../../../lib/screen/task-assignees";
import { levelLabel, photoOf, statusLook } from "../format";
import { createBonuses } from "./bonuses";
import { currencyOf, type Subject } from "./context";
import { monthHtml } from "./month-view";
import { ratingHtml } from "./rating-view";
import { parseAnalytics } from "./replies";
import { createSimulator } from "./simulator";

/**
 * The employee is what the caller happened to know. render() fills it up from the reply, so the
 * head can show before the figures are there.
 */
interface Opening extends Subject {
  employee: Partial<RosterEmployee>;
  cityTitle: string;
}

export default defineEntry({
  offers: ["openEmployeeAnalytics"],
  mount(host) {
    const elements = findElements({
      empAnalyticsDialog: "dialog",
      empAnAvatar: "element",
      empAnName: "element",
      empAnPills: "element",
      empAnAssignBtn: "button",
      empAnMonth: "element",
      empAnNotice: "element",
      empAnBody: "element",
    });
    // Cuts the city's date to its month: 2026-07-16 becomes 2026-07.
    const currentMonth = () => host.city.today().slice(0, 7);
    // Shared by the read, the head, the bonuses and the simulator, and undefined while nobody is
    // shown. Set it before a reload, because the addresses are built from it.
    let shown: Opening | undefined;
    /** The person's bonuses stand under the month, and show together with it. */
    let comingBonuses: Promise<boolean> | undefined;

    const pathOf = (family: string) => `/api/${family}/${encodeURIComponent(shown?.id ?? "")}`;
    const scope = () => ({ city: shown?.city ?? "", month: shown?.month ?? "" });

    const ratingUrl = () => withQuery(pathOf("ratings/employees"), scope());

    // Without a person the url is undefined. The rating is fetched beside the month, and
    // complete() joins the two into one reply before parse and paint.
    const month = createRead(host, {
      url: () => shown && withQuery(pathOf("analytics/employee"), { ...scope(), trend: "day" }),
      bare: true,
      // The figures show without a rating, whatever kept it away.
      alongside: (signal) =>
        exchange(host.transport, ratingUrl(), { cache: "no-store", signal }, SIDE_LIMIT_MS).then(
          ({ response, reply }) => (response.ok && reply.ok ? reply : {}),
          () => ({}),
        ),
      async complete(reply, _signal, rating) {
        // Holds the figures back until the bonuses are there, so that both appear together, but no
        // longer than the limit: slow bonuses do not block the month.
        await waitAtMost(comingBonuses, SIDE_LIMIT_MS);
        return { ...reply, rating };
      },
      parse: (reply) => ({ analytics: parseAnalytics(reply), rating: parsePersonRating(reply.rating) }),
      paint: render,
      notice: () => elements.empAnNotice,
      skeletonLines: 4,
      failure: "Ошибка",
    });
    const subject = () => shown;
    // Gets month.reload, so that the bonuses can have the month read again.
    const bonuses = createBonuses(host, subject, month.reload);
    const simulator = createSimulator(host, {
      root: elements.empAnBody,
      subject,
      // A function, because the rating is not there yet when the simulator is created and changes
      // with each read.
      rating: () => month.data?.rating,
      repaint: render,
    });
    // On closing, shown is emptied first: a render that still comes then finds nobody and leaves
    // the body empty.
    const modal = createModal(host, elements.empAnalyticsDialog, {
      closed() {
        shown = undefined;
        month.clear();
        bonuses.close();
      },
    });

    // The list may arrive after the head was painted. The head is then painted again, since the
    // assign button depends on it.
    const assignees = createAssignees(host, () => shown && renderHead(shown));

    function renderHead({ id, employee, cityTitle, month: chosen }: Opening): void {
      elements.empAnAssignBtn.hidden = !mayGiveTasks(host.state) || !assignees.mayReceive(id);
      const { full_name: name = "", status = "", level_code: level } = employee;
      const { label, tone } = statusLook(status);
      patch(elements.empAnAvatar, avatarHtml({ name, photo: photoOf(employee) }));
      paintText(elements.empAnName, name || "—");
      patch(
        elements.empAnPills,
        html`${level && levelHtml(levelLabel(level))}${chipHtml(label, tone)}<span class="note">${cityTitle}</span>`,
      );
      patch(elements.empAnMonth, monthStepperHtml({ month: chosen, latest: currentMonth() }));
    }

    function render(): void {
      const { data } = month;
      // Fields from the reply win over those of the caller, and what the reply lacks stays. A
      // profile without a status is not merged at all.
      if (shown && data?.analytics.profile.status) shown.employee = { ...shown.employee, ...data.analytics.profile };
      if (shown) renderHead(shown);
      // The head is already painted at this point, so while there is no data the name and the
      // month stand above an empty body.
      if (!shown || !data) return void patch(elements.empAnBody, html``);
      const currency = currencyOf(host, shown.city);
      const rating = ratingHtml(data.rating, currency.sign, simulator.markup());
      patch(elements.empAnBody, html`${rating}${monthHtml(data.analytics, shown.month, currency)}`);
    }

    // Sets the subject, drops what was tried in the simulator for the former one, and then reads.
    // The promise settles with the read.
    function showMonth(opening: Opening): Promise<boolean> {
      shown = opening;
      simulator.reset();
      return month.reload();
    }

    bindActions(host, elements.empAnalyticsDialog, {
      click: {
        "emp-an-assign"() {
          const { id, city, employee } = shown ?? {};
          return id && globals.openTaskDialogWith({ assignee: { id, name: employee?.full_name, city } });
        },
      },
    });
    // A chosen month makes a new object out of shown. The check on opening further down tells by
    // this that the person has moved on.
    bindActions(host, elements.empAnMonth, {
      click: { month: (chosen) => shown && showMonth({ ...shown, month: chosen }) },
    });

    return {
      async openEmployeeAnalytics(employee, options = {}) {
        // Without an id or the right to see analytics the call ends silently and no dialog opens.
        if (!employee?.id || !globals.canSeeAnalytics()) return;
        const city = options.city || host.city.code();
        // Takes the caller's title first, then that of the known city with this code, then that of
        // the current city.
        const cityTitle =
          options.cityTitle || host.state.cities.find(({ code }) => code === city)?.title || host.city.title();
        if (mayGiveTasks(host.state)) void assignees.load();
        const opening = { id: employee.id, city, month: options.month ?? currentMonth(), employee, cityTitle };
        // The read is started before the dialog opens and awaited after it, so the dialog does not
        // wait for the network. showMonth() also sets shown, which the bonuses need when they
        // open.
        const loading = showMonth(opening);
        modal.open();
        comingBonuses = bonuses.open();
        await loading;
        // Only the opening skips an empty month: one that was chosen by hand stays.
        const { totals, lastActiveMonth } = month.data?.analytics ?? {};
        // Opened on 2026-07 with no exits and a lastActiveMonth of 2026-05, it goes on to May.
        // Should the person have closed the dialog or chosen another month meanwhile, shown is no
        // longer this opening and nothing jumps.
        if (shown === opening && !totals?.exits && lastActiveMonth && lastActiveMonth !== opening.month) {
          await showMonth({ ...opening, month: lastActiveMonth });
        }
      },
    };
  },
});
