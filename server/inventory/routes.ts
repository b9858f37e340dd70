import { accessRoutes } from "./access";
import { itemWrites } from "./item-writes";
import { moveRoutes } from "./moves";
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
  ...accessRoutes,
];
