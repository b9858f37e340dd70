import { listRoutes } from "./lists";

export const routes = [...listRoutes];
