export type MemePlace = "leader" | "last";
export type MemePeriod = "day" | "decade" | "month" | "all";

/** A catalog id for each place and period; the empty text means no meme. */
export type MemeSlots = Record<MemePlace, Record<MemePeriod, string>>;

export type Rank = [thresholdMinor: number, code: string, label: string, emoji: string];
export type Level = [thresholdXp: number, title: string, emoji: string];

export interface Achievement {
  /** What people have earned is kept under it, so it outlives a change of the label. */
  code: string;
  label: string;
  emoji: string;
  desc: string;
  rule: { type: string; value: number };
}

/** A reaction to a beautiful amount. "round" and "exact" carry `value` in roubles, the others `min_len` in digits. */
export interface Egg {
  trigger: string;
  text: string;
  emoji: string;
  tone: string;
  value?: number;
  min_len?: number;
}

export type RoleScope = "cityLead" | "regional";
export type XpRule = "perCheck" | "perRub" | "milestoneBonus" | "rankUpBonus" | "recordBonus";

/** The network's rules of the game: the body and the reply of `/api/gamif-config`. */
export interface GamifConfig {
  ranks: Rank[];
  /** Takings of one shift, in roubles. */
  milestones: number[];
  /** Congratulations by event. */
  emotions: Record<string, string[]>;
  xp: Record<XpRule, number>;
  levels: Level[];
  achievements: Achievement[];
  roleAchievements: Record<RoleScope, Achievement[]>;
  /** `daysXp`: the one-off bonus by the streak's day. */
  streakRewards: { daysXp: Record<string, number>; freezeAllowed: number };
  eggs: Egg[];
  leaderboardMemes: MemeSlots;
}

declare module "./state" {
  interface AppState {
    leaderboardMemes?: MemeSlots;
  }
}
