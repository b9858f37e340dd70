import { fileRoutes } from "./files";
import { historyRoutes } from "./history";
import { messageRoutes } from "./messages";
import { personalRoutes } from "./personal";
import { roomRoutes } from "./rooms";

export const routes = [...roomRoutes, ...historyRoutes, ...messageRoutes, ...fileRoutes, ...personalRoutes];

export { dueWork } from "./personal";
