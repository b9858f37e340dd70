import { ROUTES } from "../routing/routes";

/** The entries of the sidebar as the page brings them. One that a role adds later follows its neighbour. */
const links = [...document.querySelectorAll<HTMLElement>(".sidebar-nav .nav-item")];

export const sidebarLinks = (): readonly HTMLElement[] => links;
export const routeOf = ({ dataset }: HTMLElement) => dataset.route ?? "";
export const linkOf = (route: string) => links.find((link) => routeOf(link) === route);

/** Whether the person's role has it. What they have hidden themselves counts as shown. */
export function isLinkShown(link: HTMLElement | undefined): link is HTMLElement {
  return link !== undefined && !link.hidden && link.ariaHidden !== "true";
}

export const groupOf = (link: HTMLElement) => link.closest<HTMLElement>(".nav-group");

/** A link, or the row that holds it with its button. */
function placeIn(order: readonly string[], part: Element): number {
  const link = part.matches(".nav-item") ? part : part.querySelector(".nav-item");
  const route = link?.getAttribute("data-route") ?? "";
  const place = order.indexOf(ROUTES[route]?.menu ?? route);
  return place < 0 ? order.length : place;
}

/** Moves only what stands elsewhere: moved nodes are laid out anew. */
export function arrangeLinks(order: readonly string[]): void {
  if (!order.length) return;
  for (const group of document.querySelectorAll(".sidebar-nav > .nav-group")) {
    const parts = [...group.children].filter((part) => !part.matches(".nav-group-title"));
    const sorted = parts.toSorted((one, other) => placeIn(order, one) - placeIn(order, other));
    if (sorted.some((part, place) => part !== parts[place])) group.append(...sorted);
  }
}
