// The game: what a confirmed check brings, and where a person stands. The server computes every figure.

export interface GameRank {
  code: string;
  label: string;
  emoji: string;
}

export interface GameEgg {
  emoji: string;
  text: string;
  tone: string;
}

export interface GameAchievement {
  code: string;
  emoji: string;
  label: string;
  desc: string;
  /** Only while it is not earned. */
  progress?: { pct: number; have: number; need: number };
}

/** The `game` of a check or of a shift save. A missing member means that nothing of its kind happened. */
export interface GameResult {
  streakDays: number;
  rank?: GameRank;
  rankUp?: boolean;
  xpGained?: number;
  level?: number;
  levelUp?: boolean;
  milestone?: number;
  newBadges?: GameAchievement[];
  recordBeat?: boolean;
  egg?: GameEgg;
  emotion?: string;
  /** The day's checks before this one, added up. */
  prevTotal?: number;
}

/** By experience in a profile, by career takings on a card or a board; `toNext` is counted in the same. */
export interface GameLevel {
  level: number;
  title: string;
  emoji: string;
  progress: number;
  max: boolean;
  next: string;
  toNext: number;
}

export interface GameStreak {
  current: number;
  longest: number;
}

export interface GameQuest {
  key: string;
  emoji: string;
  title: string;
  target: number;
  progress: number;
  done: boolean;
  /** "₽" stands for money, whatever the city's currency. */
  unit: string;
  xp: number;
}

export interface GameQuests {
  date: string;
  xpEarnedToday: number;
  daily: GameQuest[];
  weekly: GameQuest[];
}

export interface GameLeague {
  emoji: string;
  name: string;
  size: number;
  promote: number;
  demote: number;
  /** Counted from 1. */
  tier: number;
  tiers: { name: string; emoji: string }[];
  /** The leaders and the person's neighbours: ranks may have gaps. */
  rows: { rank: number; name: string; me: boolean; revenue: number }[];
}

export interface BattleSide {
  code: string;
  title: string;
  sum: number;
  exits: number;
}

export interface GameCityBattle {
  my: BattleSide;
  rival: BattleSide;
  diff: number;
  leading: boolean;
}

export interface HallOfFameMonth {
  month: string;
  label: string;
  winners: { emoji: string; cat: string; name: string; cityTitle: string; value: string }[];
}

/** GET /api/my/gamification-profile */
export interface GameProfile {
  ok: true;
  xp: number;
  level: GameLevel;
  streak: GameStreak;
  records: { bestShiftRub: number };
  achievements: GameAchievement[];
  locked: GameAchievement[];
  quests: GameQuests;
  league?: GameLeague;
  cityBattle?: GameCityBattle;
  fame: HallOfFameMonth[];
}

/** An honour of a period. Codes that begin with "level" are never listed: the level has its own place. */
export interface GameBadge {
  code: string;
  tier: string;
  title: string;
  desc: string;
  icon: string;
  value?: number;
  unlocked: boolean;
}

export interface GameCard {
  employee: string;
  level: GameLevel;
  streak: GameStreak;
  badges: GameBadge[];
  revenue: number;
  exits: number;
  avgPerExit: number;
  bestDay: number;
}

/** GET /api/my/gamification?period= */
export interface GamePeriodCard {
  ok: true;
  profile: { full_name: string };
  /** Null without a closed exit in the period. */
  rank: number | null;
  fieldSize: number;
  period: string;
  isTop: boolean;
  isPodium: boolean;
  hero: string;
  card: GameCard;
}

/** GET /api/my/role-achievements */
export interface RoleAchievementsReply {
  ok: true;
  role: string;
  /** City codes; empty for the whole network. */
  scope: string[];
  totalCount: number;
  unlockedCount: number;
  achievements: GameAchievement[];
  locked: GameAchievement[];
  newlyUnlocked: string[];
}
