/*
 * Wires screen access into the globals; to navigate is to set the location hash.
 */
import { forward } from "../../lib/bridge";
import { expose } from "../../lib/globals";
import { screenAccess } from "./index";

export function startScreenAccess(): void {
  const navigate = (route: string) => {
    location.hash = route;
  };
  expose(screenAccess.bind({ ...forward("getState"), navigate }));
}
