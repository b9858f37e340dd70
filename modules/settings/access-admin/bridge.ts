import type { Bridge } from "../../../contracts/bridge";
import type { TeamAccessHost } from "../../../contracts/team-access";
import type { Transport } from "../../../lib/net/api";

export type AccessBridge = Bridge<
  "getState" | "getElements" | "fetchRetry" | "readJsonSafe" | "showToast" | "skeletonHtml" | "errorStateHtml"
> &
  Partial<Pick<TeamAccessHost, "loadTeamAccessStyle">>;

export function transportOf({ fetchRetry, readJsonSafe }: AccessBridge): Transport {
  return { request: fetchRetry, readJsonSafe };
}
