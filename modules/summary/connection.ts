import type { Summary } from "./context";

/** The saved month has no plan fields and takes no receipts, so it must not come while somebody is at either. */
function isAtMoney(): boolean {
  return document.querySelector(".decade-plan-input:focus, dialog[open]") !== null;
}

/** A lost or regained network moves no cursor: left to the live refresh, the screen would tell of it a minute later. */
export function followConnection({ host: { signal }, refresh }: Summary): void {
  addEventListener("offline", () => isAtMoney() || refresh(), { signal });
  addEventListener("online", () => refresh(), { signal });
}
