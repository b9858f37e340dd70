/*
 * Binds the shell clock to its forwarded globals, then publishes its remaining operations without
 * `bind`.
 */
import { forward } from "../../../lib/bridge";
import { expose } from "../../../lib/globals";
import { shellClock } from "../../../modules/shell/shell-clock";

export function startShellClock(): void {
  const { bind, ...operations } = shellClock;
  bind(forward("getState", "getElements", "currentCity"));
  expose(operations);
}
