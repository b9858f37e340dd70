/*
 * Joins the account's routes into one list; securityContextRoute is a single route, so it goes in
 * without being spread.
 */
import { credentialRoutes } from "./credentials";
import { deviceAccountRoutes } from "./device-accounts";
import { ownProfileRoutes } from "./own-profile";
import { profileRoutes } from "./profile";
import { securityRoutes } from "./security";
import { securityContextRoute } from "./security-context";

export const routes = [
  ...profileRoutes,
  ...ownProfileRoutes,
  ...credentialRoutes,
  ...securityRoutes,
  securityContextRoute,
  ...deviceAccountRoutes,
];
