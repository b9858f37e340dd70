/*
 * Describes as plain data what screen blocks promise: the global names they publish and, per
 * module, the names taken through the bridge and the operations offered.
 */
import type { BlockPromise } from "../blocks.fixture";

/**
 * Names stand in whitespace-separated strings. Under `early`, three rights are pinned to `false`,
 * so these questions begin with a refusal.
 */
export const SCREEN_BLOCKS: readonly BlockPromise[] = [
  {
    name: "employee-access-profile",
    names: ` SCREEN_ACCESS_READY IMAGE_UTILS_READY
     `,
    modules: [
      {
        name: "TarkelScreenAccess",
        file: "screen-access",
        bridge: "getState getElements queryAll getById navigate",
        operations: `canSeeDir applyDirAccess canSeeRegional applyRegionalAccess applyLeaderboardAccess canSeeHistory
      canSeeIntegrity applyHistoryAccess applyIntegrityAccess canSeeGoals isAdminUser applyGoalsAccess
      canApprove canSeeAnalytics applyApprovalsAccess`,
        early: { canSeeDir: false, canSeeGoals: false, isAdminUser: false },
      },
      {
        name: "TarkelImageUtils",
        file: "image-utils",
        operations: "resizeImage renderQrToCanvas",
      },
    ],
  },
  {
    name: "staff-operations",
    names: "LIST_SEARCH_READY cityDateIso cityOperationalDateIso",
  },
];
