import { accessRoutes } from "./access";
import { stockReads } from "./stock";
import { unitReads } from "./units";

export const routes = [...stockReads, ...unitReads, ...accessRoutes];
