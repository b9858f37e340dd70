/*
 * Joins the three route lists into one, learner routes first.
 */
import { communityRoutes } from "./community";
import { editorRoutes } from "./editor";
import { learnerRoutes } from "./learner";

export const routes = [...learnerRoutes, ...communityRoutes, ...editorRoutes];
