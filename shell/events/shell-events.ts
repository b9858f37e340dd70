/*
 * Opens and closes the shell's menus and leads its clicks, keys and address changes to their
 * handlers. Clicks and most keys are delegated on the body, so controls drawn later work too,
 * while Escape is heard on the document. Whether a menu is open is asked anew each time, from the
 * page or the mobile menu's own helper, so no flag here can fall out of step. Work that belongs to
 * other areas goes through `globals` or the imported city and router functions.
 */
import { delegate } from "../../lib/dom/delegate";
import { closest, controlsOf, onAttention, setMenuOpen, stepThroughMenu } from "../../lib/dom/dom";
import { isMobileMenuOpen, setMobileMenu } from "../../lib/dom/mobile-menu";
import { globals } from "../../lib/globals";
import { setCurrentCity } from "../city-shell/city-change";
import { closeCitySwitcher, closeSidebarCity, renderCitySwitcher, toggleCitySwitcher } from "../city-shell/switcher";
import { applyRoute } from "../routing/router";
import { state } from "../state";
import { bindMobileMenuSwipes } from "./menu-swipe";

/**
 * An element that is not on the page gives undefined, which is not false, so it counts as closed.
 */
function isShown(id: string): boolean {
  return document.getElementById(id)?.hidden === false;
}

function showProfileMenu(open: boolean): void {
  setMenuOpen("profileMenu", "profileButton", open);
}

function leaveMenus(): void {
  showProfileMenu(false);
  setMobileMenu(false);
}

/** The sidebar holds some forty controls. */
function skipSidebar(): void {
  const screen = document.querySelector("main.screens");
  if (screen) controlsOf(screen)[0]?.focus();
}

const sidebar = () => document.getElementById("sidebar");

/** The menu stands before the page: whoever opens it by key would have to go through all of that first. */
function toggleMobileMenu(): void {
  // Asked before the menu moves, while the focus is still on the control that was pressed. A mouse
  // press on the button normally does not match, and the focus then stays where it is.
  const isByKey = document.activeElement?.matches(":focus-visible");
  setMobileMenu(!isMobileMenuOpen());
  const menu = sidebar();
  if (menu && isByKey && isMobileMenuOpen())
    (menu.querySelector<HTMLElement>(".nav-item.active") ?? controlsOf(menu)[0])?.focus();
}

function closeMobileMenu(): void {
  // Has to be read before the menu closes, as the focus may not outlast that. Without focus
  // inside, closing leaves it alone, so Escape pressed elsewhere does not pull it to the button.
  const hadFocus = isMobileMenuOpen() && sidebar()?.matches(":focus-within");
  setMobileMenu(false);
  if (hadFocus) document.querySelector<HTMLElement>(".mobile-menu")?.focus();
}

/** The delegated events of the shell, once and before the profile is known. A screen's own live in its area. */
export function bindShellEvents(): void {
  function toggleSidebarCities(): void {
    if (state.cities.length < 2) return;
    // The list is drawn before the menu is shown, so it opens with the present cities.
    renderCitySwitcher();
    setMenuOpen("sidebarCityMenu", "sidebarCityButton", !isShown("sidebarCityMenu"));
  }

  function chooseInSidebar({ dataset }: HTMLElement): void {
    closeSidebarCity();
    setMobileMenu(false);
    void setCurrentCity(dataset.city ?? "");
  }

  function chooseInTopBar({ dataset }: HTMLElement): void {
    closeCitySwitcher();
    // The chosen option had the focus and goes out of sight with its list, so the button takes it
    // over.
    document.getElementById("citySwitcherButton")?.focus();
    void setCurrentCity(dataset.city ?? "");
  }

  function stepThroughCities(switcher: HTMLElement, event: KeyboardEvent): void {
    // The list of cities has two ends, where the arrows stop.
    const end = { ArrowUp: ":first-child", ArrowDown: ":last-child" }[event.key];
    // With the focus on the first option, ArrowUp moves nothing; the event is only cancelled, so
    // that the page does not scroll. ArrowDown on the last option does the same.
    if (end && switcher.querySelector(`.city-switcher-option${end}:focus`)) event.preventDefault();
    else if (isShown("citySwitcherMenu")) stepThroughMenu(switcher, event);
    else if (/^Arrow(Up|Down)$/.test(event.key)) {
      // With the list closed, either arrow opens it, like a click on the button.
      event.preventDefault();
      toggleCitySwitcher();
    }
  }

  const popups = [
    { menu: "profileMenu", button: "profileButton", close: () => showProfileMenu(false) },
    { menu: "sidebarCityMenu", button: "sidebarCityButton", close: closeSidebarCity },
    { menu: "citySwitcherMenu", button: "citySwitcherButton", close: closeCitySwitcher },
  ];

  function closeOnEscape({ key }: KeyboardEvent): void {
    if (key !== "Escape") return;
    // One press closes one thing: the first popup shown in the order of the list, or, with none
    // shown, the mobile menu.
    const shown = popups.find(({ menu }) => isShown(menu));
    if (shown) {
      shown.close();
      document.getElementById(shown.button)?.focus();
    } else closeMobileMenu();
  }

  function closeFromOutside(event: Event): void {
    // A key released outside the sidebar means that the focus has left it, for instance by Tab
    // past the last entry. Pointers are left to the delegated clicks on the scrim and the menu
    // button.
    if (event.type === "keyup" && isMobileMenuOpen() && !closest(event, "#sidebar")) setMobileMenu(false);
    for (const { menu, button, close } of popups) {
      // A menu's own question stands outside it, and its answer is told in the menu.
      if (isShown(menu) && !closest(event, `#${menu}, #${button}, #confirmDialog`)) close();
    }
  }

  /** The link alone would open the settings on the tab that was used last. */
  function openProfile(tab: string): void {
    leaveMenus();
    globals.switchSettingsTab(tab);
  }

  function openSecurity(): void {
    leaveMenus();
    globals.openSecurityDialog();
  }

  function followFragment(): void {
    // Until the first route is applied the start-up owns the fragment.
    if (!state.route || state.portalMode || state.bootHalted) return;
    // Nothing awaits a listener, so a failed route is caught here and would otherwise end as an
    // unhandled rejection.
    applyRoute().catch((error) => console.warn("[router] route change failed", error));
  }

  // In the capture phase a handler further down cannot hide the event by stopping it.
  onAttention(closeFromOutside, { capture: true });
  document.addEventListener("keydown", closeOnEscape);
  delegate("click", "body", [
    [".skip-link", skipSidebar],
    [".mobile-menu", toggleMobileMenu],
    ["#openProfileSettings", () => openProfile("profile")],
    ["#openRoleAchievements", () => openProfile("achievements")],
    ["#openSecurity", openSecurity],
    ["#navScrim, .nav-item, .brand, .tabbar-item[data-route], .profile-menu-item", leaveMenus],
    ["#profileButton", () => showProfileMenu(!isShown("profileMenu"))],
    ["#sidebarCityButton", toggleSidebarCities],
    ["#sidebarCityMenu [data-city]", chooseInSidebar],
    ["#citySwitcherButton", toggleCitySwitcher],
    ["#citySwitcherMenu [data-city]", chooseInTopBar],
    ["#notifButton", () => globals.openNotifications()],
    ["#contextFab", () => globals.toggleQuickAdd()],
    ["[data-bug-report]", () => globals.openBugReport()],
  ]);
  delegate("keydown", "body", [
    ["#citySwitcher", stepThroughCities],
    ["#profileMenu, #sidebarCityMenu", stepThroughMenu],
  ]);
  addEventListener("hashchange", followFragment);
  bindMobileMenuSwipes();
}
