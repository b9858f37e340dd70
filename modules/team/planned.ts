import type { Planned } from "../../contracts/planned";

type Names =
  | "loadTeam"
  | "renderTeamBeta"
  | "openEmployeeDialog"
  | "openEmpCardForRow"
  | "openEmployeeAnalytics"
  | "handleTeamAction"
  | "tmbCopyPhones";

declare global {
  interface Globals extends Planned<Names> {}
}
