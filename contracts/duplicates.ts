export interface DuplicateMember {
  id: string;
  name: string;
  phone: string;
  telegram: string;
  vk_user_id: string;
  /** In words. */
  status: string;
  isKeep: boolean;
  hasTg: boolean;
  hasVk: boolean;
  shifts: number;
  checks: number;
}

/** Cards that the server takes for one person. */
export interface DuplicateGroup {
  /** "*" when the cards lie in different cities. */
  city: string;
  cityTitle: string;
  reason: string;
  keepId: string;
  keepReason: string;
  mergeable: boolean;
  members: DuplicateMember[];
}

export interface MergeConflict {
  code: string;
  table: string;
  rows: number;
}

export interface GameProgress {
  xp: number;
  level: number;
  achievementsCount: number;
  streakDays: number;
  bestShiftMinor: number;
}

export interface GamificationMergePlan {
  policy: "combine";
  sources: (GameProgress & { employeeId: string })[];
  result: GameProgress & { achievements: string[] };
}

export interface MergePreview {
  counts: { cards: number; drops: number; references: number };
  references: { table: string; rows: number }[];
  conflicts: MergeConflict[];
  canMerge: boolean;
  requiresResolution: boolean;
  gamificationPlan?: GamificationMergePlan;
  /** Stands for all that the preview saw; the merge sends it back. */
  previewToken: string;
}

declare global {
  interface Globals {
    openDupMerge(): void | Promise<void>;
  }
}
