// The sidebar's own settings: a menu on each entry, and the dialog with all of them.
import type { Html } from "../../contracts/html";
import { defineEntry } from "../../lib/define-entry";
import { closest, onAttention, stepThroughMenu } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { iconButtonHtml } from "../../lib/screen/look/controls";
import { createModal } from "../../lib/screen/modal";
import { groupOf, isLinkShown, linkOf, routeOf, sidebarLinks } from "./links";
import { isProtected, MODES, SIDEBAR_KEY, sidebarPrefs } from "./prefs";
import { followReach, saveSidebar } from "./sidebar-controls";

const MENU_WIDTH = 230;

/**
 * Only direct child spans count and the badge is passed over, so a counter does not get into the
 * name. Empty text falls through to the route, then to a general word.
 */
function titleOf(link: HTMLElement): string {
  return link.querySelector(":scope > span:not(.nav-badge)")?.textContent?.trim() || routeOf(link) || "Раздел";
}

/** The sidebar's entries in the order on screen. */
function inOrder(): HTMLElement[] {
  // `sidebarLinks` keeps the order that the page had at load, even after entries have been moved,
  // so the order is read from the document again. Entries that were not there at load are filtered
  // out.
  const known = sidebarLinks();
  return [...document.querySelectorAll<HTMLElement>(".sidebar-nav .nav-item")].filter((link) => known.includes(link));
}

const neighbours = (link: HTMLElement) => inOrder().filter((other) => groupOf(other) === groupOf(link));

/** The next entry that the person's role has: a swap with any other would change nothing that they see. */
function neighbourOf(link: HTMLElement, step: number): HTMLElement | undefined {
  const shown = neighbours(link).filter(isLinkShown);
  return shown[shown.indexOf(link) + step];
}

function move(route: string, direction: string): void {
  const link = linkOf(route);
  const other = link && neighbourOf(link, direction === "up" ? -1 : 1);
  if (!link || !other) return;
  // The order covers all groups, also entries that the role lacks. From a, b, c with b not shown,
  // moving c up finds a: `from` is 2, `to` is 0, giving c, a, b. Moving a down finds c: a is taken
  // out first, so index 2 then lies behind c, giving b, c, a.
  const order = inOrder().map(routeOf);
  const [from, to] = [order.indexOf(route), order.indexOf(routeOf(other))];
  order.splice(to, 0, ...order.splice(from, 1));
  saveSidebar({ order });
}

function setVisible(route: string, isVisible: boolean): void {
  if (isProtected(route)) return;
  const others = sidebarPrefs().hidden.filter((hidden) => hidden !== route);
  saveSidebar({ hidden: isVisible ? others : [...others, route] });
}

function lineHtml(link: HTMLElement): Html {
  const [route, title] = [routeOf(link), titleOf(link)];
  const isHidden = sidebarPrefs().hidden.includes(route);
  // The button carries just the direction; the click handler reads the route from the line around
  // it. The arrow is disabled by the same lookup that `move` uses, so the two agree on where an
  // entry can go.
  const arrow = (direction: string, icon: string, label: string, step: number) =>
    iconButtonHtml({
      icon,
      label: `${label} ${title}`,
      kind: "quiet",
      marks: { "data-sidebar-move": direction, disabled: !neighbourOf(link, step) },
    });
  return html`<div class="sidebar-setting" data-key="${route}" data-settings-route="${route}">
    <label class="choice"><input class="check" type="checkbox" data-sidebar-visible="${route}"${!isHidden && html` checked`}${isProtected(route) && html` disabled`}><span>${title}</span></label>
    ${arrow("up", "chevron-up", "Поднять", -1)}${arrow("down", "chevron-down", "Опустить", 1)}
  </div>`;
}

function settingsHtml(): Html {
  const groups = [...document.querySelectorAll<HTMLElement>(".sidebar-nav > .nav-group")].flatMap((group) => {
    // Entries that the person has hidden stay in the list with an empty box, or they could not be
    // brought back here. A group with no entry for the role gets no heading.
    const links = inOrder().filter((link) => groupOf(link) === group && isLinkShown(link));
    const title = group.querySelector(":scope > .nav-group-title")?.textContent?.trim() || "Основное";
    return links.length ? [html`<section><h4 class="note">${title}</h4>${links.map(lineHtml)}</section>`] : [];
  });
  return groups.length ? html`${groups}` : html`<p class="note">Доступных пунктов пока нет.</p>`;
}

export default defineEntry({
  startsFor: ["manager", "recruiter"],
  mount(host) {
    const { sidebarCustomizeButton, sidebarItemMenu, sidebarSettingsDialog, sidebarSettingsList } = findElements({
      sidebarCustomizeButton: "button",
      sidebarItemMenu: "element",
      sidebarSettingsDialog: "dialog",
      sidebarSettingsList: "element",
    });
    const modal = createModal(host, sidebarSettingsDialog);
    // The entry button whose menu is open, if any. One menu element serves all entries, so opening
    // it for another closes it for the first.
    let opened: HTMLElement | undefined;

    function addControls(): void {
      for (const link of sidebarLinks()) {
        if (link.closest(".nav-item-row")) continue;
        const row = Object.assign(document.createElement("div"), { className: "nav-item-row" });
        row.dataset.navRoute = routeOf(link);
        const control = iconButtonHtml({
          icon: "ellipsis",
          label: "Настроить пункт",
          kind: "quiet",
          marks: {
            "data-nav-item-control": routeOf(link),
            "aria-label": `Настроить пункт «${titleOf(link)}»`,
            "aria-haspopup": "menu",
            "aria-expanded": "false",
          },
        });
        paint(row, control);
        // The row takes the link's place before the link moves into it; the other way round, that
        // place in the group would be lost.
        link.replaceWith(row);
        row.prepend(link);
      }
    }

    function closeMenu(): void {
      if (!opened) return;
      opened.ariaExpanded = "false";
      opened = undefined;
      sidebarItemMenu.hidden = true;
      document.body.classList.remove("sidebar-menu-popover-open");
      // This comes last because `followReach` looks at the class just removed; with it still
      // there, a sidebar in the auto mode would stay unfolded.
      followReach();
    }

    function toggleMenu(route: string, control: HTMLElement): void {
      // Asked before `closeMenu` clears `opened`: a second press on the same button only closes
      // the menu, a press on another button moves it there.
      const wasOpen = opened === control;
      closeMenu();
      const link = linkOf(route);
      if (wasOpen || !link) return;
      opened = control;
      control.ariaExpanded = "true";
      sidebarItemMenu.hidden = false;
      document.body.classList.add("sidebar-menu-popover-open");
      const { right, top } = control.getBoundingClientRect();
      // The menu is already shown here, since a hidden one has no height to measure. In a window
      // 800 high, a menu of 200 gets a top between 10 and 590: a button at 700 asks for 692 and is
      // held at 590.
      const lowest = innerHeight - sidebarItemMenu.offsetHeight - 10;
      sidebarItemMenu.style.left = `${Math.min(innerWidth - MENU_WIDTH, right + 8)}px`;
      sidebarItemMenu.style.top = `${Math.min(lowest, Math.max(10, top - 8))}px`;
      const isIdle = { up: !neighbourOf(link, -1), down: !neighbourOf(link, 1), hide: isProtected(route) };
      for (const [action, disabled] of Object.entries(isIdle))
        sidebarItemMenu.querySelector(`[data-sidebar-item-action="${action}"]`)?.toggleAttribute("disabled", disabled);
      sidebarItemMenu.querySelector<HTMLElement>("button:enabled")?.focus();
    }

    function showSettings(): void {
      patch(sidebarSettingsList, settingsHtml());
      for (const choice of sidebarSettingsDialog.querySelectorAll<HTMLInputElement>("[data-sidebar-mode-choice]"))
        choice.checked = choice.value === sidebarPrefs().mode;
    }

    function openSettings(): void {
      closeMenu();
      showSettings();
      modal.open();
    }

    function act(action: string): void {
      // Kept because `closeMenu` forgets it. The focus then returns to this button, as the menu
      // that held it is hidden.
      const control = opened;
      const route = control?.dataset.navItemControl ?? "";
      closeMenu();
      control?.focus();
      if (action === "settings") openSettings();
      else if (action === "hide") {
        setVisible(route, false);
        // Behind it the entry can be brought back.
        sidebarCustomizeButton.focus();
      } else {
        move(route, action);
        // Moving the entry within the document can take the focus from its button, so it is given
        // once more.
        control?.focus();
      }
    }

    function onKey(event: KeyboardEvent): void {
      if (event.key === "Escape") opened?.focus();
      if (event.key === "Escape") closeMenu();
      else if (opened) stepThroughMenu(sidebarItemMenu, event);
    }

    const nav = document.querySelector<HTMLElement>(".sidebar-nav") ?? document.body;
    const { signal } = host;
    bindActions(host, nav, { click: { "nav-item-control": toggleMenu } });
    bindActions(host, sidebarItemMenu, { click: { "sidebar-item-action": act } });
    // A move redraws the list because an arrow's disabled state depends on the entry's place. A
    // mode that is not in `MODES` is passed on as undefined, and the preferences then fall back to
    // "expanded".
    bindActions(host, sidebarSettingsDialog, {
      click: {
        "sidebar-reset"() {
          saveSidebar({ mode: "expanded", hidden: [], order: [] });
          showSettings();
        },
        "sidebar-move"(direction, button) {
          move(button.closest<HTMLElement>("[data-settings-route]")?.dataset.settingsRoute ?? "", direction);
          showSettings();
        },
      },
      change: {
        "sidebar-mode-choice": (_, { value }) => saveSidebar({ mode: MODES.find((mode) => mode === value) }),
        "sidebar-visible": (route, box) => setVisible(route, box.matches(":checked")),
      },
    });
    sidebarCustomizeButton.addEventListener("click", openSettings, { signal });
    // Presses on the entry buttons are left to `toggleMenu`. If the menu were closed here first,
    // that method would find `opened` empty and open the same menu again.
    onAttention((event) => closest(event, "#sidebarItemMenu, [data-nav-item-control]") || closeMenu(), { signal });
    document.addEventListener("keydown", onKey, { signal });
    // This relies on `sidebar-controls` having reread the preferences: its listeners are added as
    // that module loads, before this mount. A closed dialog needs nothing, as opening it draws the
    // list anew.
    const follow = () => modal.isOpen() && showSettings();
    addEventListener("tarkel-user-prefs-hydrated", follow, { signal });
    addEventListener("storage", ({ key }) => key === SIDEBAR_KEY && follow(), { signal });
    return { start: addControls };
  },
});
