import { accessRoutes } from "./access";
import { revisionReads } from "./revisions";
import { stockReads } from "./stock";
import { unitReads } from "./units";

export const routes = [...stockReads, ...unitReads, ...revisionReads, ...accessRoutes];
