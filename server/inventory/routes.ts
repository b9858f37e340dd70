/*
 * Joins the route lists of the inventory modules into one flat array, with the stock reads at the
 * front and the access routes at the end; it adds no routes of its own.
 */
import { accessRoutes } from "./access";
import { itemFileRoutes } from "./item-files";
import { itemWrites } from "./item-writes";
import { moveRoutes } from "./moves";
import { revisionPhotoRoutes } from "./revision-photos";
import { revisionWrites } from "./revision-writes";
import { revisionReads } from "./revisions";
import { splitWrites } from "./splits";
import { stockReads } from "./stock";
import { unitRoutes } from "./units";

export const routes = [
  ...stockReads,
  ...itemWrites,
  ...splitWrites,
  ...moveRoutes,
  ...unitRoutes,
  ...revisionReads,
  ...revisionWrites,
  ...revisionPhotoRoutes,
  ...itemFileRoutes,
  ...accessRoutes,
];
