/*
 * Gathers the hiring routes of five modules into the one list that is exported.
 */
import { funnelRoutes } from "./funnel";
import { interviewRoutes } from "./interviews";
import { leadRoutes } from "./leads";
import { listRoutes } from "./lists";
import { sourceRoutes } from "./sources";

export const routes = [...listRoutes, ...leadRoutes, ...funnelRoutes, ...interviewRoutes, ...sourceRoutes];
