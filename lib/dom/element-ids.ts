/** The page's elements that `elements` holds, by id, each with its kind. The build checks that the page has them. */
export const ELEMENT_KINDS = {
  // Shell
  toast: "element",
  routeTitle: "element",
  routeEyebrow: "element",
  cityTime: "element",
  businessDate: "input",
  saveState: "element",
  themeToggle: "button",
  prefLanguage: "select",
  prefDefaultCity: "select",

  // Suggestions and colleagues
  employeeNamesList: "datalist",
  traineeNamesList: "datalist",
  pointNamesList: "datalist",
  cameraOptionsList: "datalist",
  presenceStack: "element",
  presencePopover: "element",
  workdayPresence: "element",

  // Who is signed in
  sidebarUserAvatar: "element",
  sidebarUserName: "element",
  sidebarUserCity: "element",

  // Picture viewer
  mediaLightbox: "element",
  mediaLightboxImg: "img",
  mediaLightboxClose: "button",
  mediaLightboxPrev: "button",
  mediaLightboxNext: "button",
  mediaLightboxCount: "element",
  mediaLightboxError: "element",
  mediaLightboxDownload: "a",
} as const satisfies Record<string, keyof ElementOfKind>;

interface ElementOfKind extends HTMLElementTagNameMap {
  element: HTMLElement;
}

type RegisteredElements = { -readonly [Id in keyof typeof ELEMENT_KINDS]?: ElementOfKind[(typeof ELEMENT_KINDS)[Id]] };

/** Fills the map in place: modules hold it by reference from before the page was parsed. */
export function cacheElements(elements: PageElements): void {
  for (const id of Object.keys(ELEMENT_KINDS)) Reflect.set(elements, id, document.getElementById(id) ?? undefined);
}

declare global {
  /** Empty until the start-up fills it; modules may be handed it earlier. */
  interface PageElements extends RegisteredElements {}
}
