export interface RouteEntry {
  title: string;
  /** The small line above the title. */
  eyebrow: string;
  /** The `data-route-page` of the section that shows the route. */
  page: string;
  description?: string;
}

export type RouteTable = Readonly<Record<string, RouteEntry>>;

/** False: the route did not open, and the person was told why. Nothing: a newer change took over. */
export type RouteResult = boolean | undefined;
