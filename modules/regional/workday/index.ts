// «Рабочий день»: every city's day on the working date, with its shifts to correct.
import { isNarrowScreen } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { dottedDate } from "../../../lib/domain/dates";
import { bindActions } from "../../../lib/screen/actions";
import { isField } from "../../../lib/screen/form-fields";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { viewMoreHtml } from "../../../lib/screen/look/view-bar";
import { canAttachReceipt } from "../../../lib/screen/payments/rights";
import type { Part, Region } from "../context";
import { createMonthView } from "../month/view";
import { workdayCityHtml } from "./city";
import type { ListedShift } from "./shift-list";
import { createTeams } from "./teams";
import "./workday.css";

/**
 * The date's heading and its controls. The arrows carry a number of days, -1 or 1, and not a ready
 * date, so whoever handles them reckons from the date selected at that moment.
 */
function headHtml(date: string) {
  const step = (label: string, icon: string, days: number) =>
    iconButtonHtml({ label, icon, kind: "quiet", marks: { "data-reg-date-shift": days } });
  return html`<header class="region-head region-day-title">
    <div class="folds">
      <span class="note">Операционный пульт региона</span><h2 class="title">Рабочий день · ${dottedDate(date)}</h2>
      <p class="note">Все города, выходы и деньги — без перехода между экранами</p>
    </div>
    ${viewMoreHtml()}<div class="region-date">${step("Предыдущий день", "chevron-left", -1)}<input class="input" type="date" data-date-filter value="${date}" aria-label="Рабочая дата" data-reg-date>${step("Следующий день", "chevron-right", 1)}</div>
  </header>`;
}

/**
 * Binds the listeners once and returns the part that paints. Open shifts, drafts and rosters live
 * in the region, so a repaint can rebuild the markup without losing them.
 */
export function createWorkday(region: Region): Part {
  const { host, root, openShifts, shifts, staff, people } = region;
  const beginsFolded = isNarrowScreen();

  // The key is stored before the repaint, as the editor asks openShifts whether to draw its form.
  // The roster is requested just for those who may write, and nobody waits for it: the form
  // appears at once, if need be without suggestions.
  function open(key: string): void {
    openShifts.add(key);
    const city = shifts.find(key)?.city;
    if (city && canAttachReceipt(host.state)) void staff.load(city);
    region.repaint();
  }

  function toggle(key: string): void {
    // The delete answers whether the shift was open, so one call both closes it and decides the
    // branch.
    if (openShifts.delete(key)) region.repaint();
    else open(key);
  }

  function add(city: string): void {
    const { key } = shifts.add(city, region.selected().date);
    // So it stays open once it is saved, too.
    open(key);
    // Comes after open has repainted, for the new form's field has to be in the page to take the
    // focus. If it isn't there, nothing happens.
    root.querySelector<HTMLElement>(`[data-draft="${key}"] [name=employee_name]`)?.focus();
  }

  bindActions(host, root, {
    click: {
      "reg-shift-toggle": toggle,
      "reg-add-shift": add,
      "reg-take"(name, button) {
        // The button tells just the field; the draft is named by the form around it. That way the
        // same action serves a shift's fields and the plan's form.
        const key = button.closest<HTMLElement>("[data-draft]")?.dataset.draft ?? "";
        region.drafts.release(key, name);
        if (name === "employee_name") people.follow(key);
        region.repaint();
      },
    },
  });
  // Typing and leaving the field are handled apart. Each keystroke notes the typing and renames
  // without a repaint from here, while the change event settles who is meant and then repaints.
  // Inputs outside a draft's form end at the check for a key.
  function hearName({ type, target }: Event): void {
    const key = target instanceof HTMLInputElement && target.name === "employee_name" && target.form?.dataset.draft;
    if (!key) return;
    if (type === "input") {
      people.noteTyping(key);
      shifts.nameAgain(key);
    } else {
      people.follow(key);
      region.repaint();
    }
  }
  // They sit on the root and not on the fields, so fields drawn later are heard too. The host's
  // signal takes them off.
  for (const type of ["input", "change"]) root.addEventListener(type, hearName, { signal: host.signal });
  // A folded city says whether somebody's text waits in it.
  root.addEventListener(
    "toggle",
    ({ target }) => {
      // Just folding repaints, for the brief matters then. The toggle event doesn't bubble, hence
      // the capture below; without it the root would hear nothing.
      if (target instanceof Element && target.matches(".region-day-fold:not([open])")) region.repaint();
    },
    { signal: host.signal, capture: true },
  );
  // A list that failed gets its next try.
  root.addEventListener(
    "focusin",
    ({ target }) => {
      // The event is focusin because focus doesn't bubble. Both of the fields that need the city's
      // roster can start the new try.
      const isPerson = isField(target) && ["employee_name", "trainee_employee_id"].includes(target.name);
      const city = isPerson && target.form?.dataset.city;
      if (city && staff.isMissing(city)) void staff.load(city);
    },
    { signal: host.signal },
  );

  /** Of the unfolded cards, the one that shows most of itself. */
  function cityInView(): string | undefined {
    // In a window 800 high, a card from -300 to 200 shows 200 and the next, from 200 to 900, shows
    // 600, so the second wins. A card off the screen gives zero or less and is passed over; of two
    // equal ones the earlier stays. The result is undefined if none qualifies.
    let city: string | undefined;
    let most = 0;
    for (const card of root.querySelectorAll<HTMLElement>("[data-reg-workday-city]")) {
      const { top, bottom } = card.getBoundingClientRect();
      const shown = Math.min(bottom, innerHeight) - Math.max(top, 0);
      if (shown <= most || card.querySelector(".region-day-fold:not([open])")) continue;
      [city, most] = [card.dataset.regWorkdayCity, shown];
    }
    return city;
  }

  const teams = createTeams<ListedShift>(region, "workday", ({ shift }) => shift.employee_name);
  const view = createMonthView({
    view: "workday",
    section: "workday",
    label: "Рабочий день",
    head() {
      const { date } = region.selected();
      return date && headHtml(date);
    },
    loading: () => ["Загружаю рабочий день", `${dottedDate(region.selected().date)} · все города региона`],
    isReady: () => region.holdsWorkdaysOf(region.selected().date),
    html(regional) {
      const { date } = region.selected();
      // Each day is paired with its team once, and the same arrays go to both createTeams and the
      // cards, as the cards look their shifts up by identity.
      const cities = (regional.workdays ?? []).map((workday) => ({ workday, team: shifts.of(workday, date) }));
      // This runs before the cards are drawn, for its set decides which editors they show. The
      // second function names the new and the opened shifts.
      const drawn = teams.begin(
        new Map(cities.map(({ workday, team }) => [workday.city, team])),
        ({ key, shift }) => shift._new === true || openShifts.has(key),
      );
      return cities.length > 0
        ? html`${cities.map(({ workday, team }) => workdayCityHtml(region, regional, workday, { isOnly: cities.length === 1, beginsFolded, team, drawn }))}`
        : html`<p class="note">На выбранную рабочую дату городов нет.</p>`;
    },
  });
  return {
    view: "workday",
    cityInView,
    // The order matters: teams.follow is called after the month's view has painted.
    paint(place, month) {
      view.paint(place, month);
      teams.follow();
    },
  };
}
