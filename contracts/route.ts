export interface RouteEntry {
  title: string;
  /** The small line above the title. */
  eyebrow: string;
  /** The `data-route-page` of the section that shows the route. */
  page: string;
  description?: string;
  /** Who lacks it is led elsewhere. */
  right?: "dir" | "regional" | "approvals" | "history" | "integrity";
  /** The route whose menu entry stands for this one where it has none of its own. */
  menu?: string;
  /** Further names in the address: a view of the screen that has one of its own. */
  views?: readonly string[];
  /** The top bar names the current city in place of the title. */
  isCityTitled?: true;
  /** It shows the business date that is chosen in the frame. */
  isDated?: true;
  /** The black-and-white look, where it is chosen, holds here. */
  isMonochrome?: true;
  /** One city's hiring. */
  isHiring?: true;
}

export type RouteTable = Readonly<Record<string, RouteEntry>>;

/** False: the route did not open, and the person was told why. Nothing: a newer change took over. */
export type RouteResult = boolean | undefined;
