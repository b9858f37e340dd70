import { funnelRoutes } from "./funnel";
import { interviewRoutes } from "./interviews";
import { leadRoutes } from "./leads";
import { listRoutes } from "./lists";

export const routes = [...listRoutes, ...leadRoutes, ...funnelRoutes, ...interviewRoutes];
