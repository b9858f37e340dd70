/*
 * Joins the chat's seven route tables into one array and passes `dueWork` through, so that both
 * can be imported from one place.
 */
import { fileRoutes } from "./files";
import { historyRoutes } from "./history";
import { messageRoutes } from "./messages";
import { personalRoutes } from "./personal";
import { pushRoutes } from "./push";
import { roomRoutes } from "./rooms";
import { taskRoutes } from "./tasks";

export const routes = [
  ...roomRoutes,
  ...historyRoutes,
  ...messageRoutes,
  ...fileRoutes,
  ...personalRoutes,
  ...taskRoutes,
  ...pushRoutes,
];

export { dueWork } from "./personal";
