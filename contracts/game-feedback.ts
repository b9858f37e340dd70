// What other areas tell the game about checks. All of it may be absent: a sound never fails a write or a read.

export type ReceiptSoundKind = "small" | "medium" | "large";

/** Each sound as a whole audio file in base64. */
export type ReceiptSoundBank = Readonly<Record<ReceiptSoundKind, string>>;

/** Taken before one read or write, and handed back with its reply. */
export interface ReceiptSoundScope {
  /** The business date. */
  day: string;
  actor: string;
  city: string;
  readOrder: number;
  ackOrder: number;
  current(): boolean;
}

/** Every fresh reply must be told, an unchanged one too: only a list that follows another closely can sound. */
export interface ReceiptSounds {
  /** Nothing unless a photographer is in their own cabinet. `date` is the cabinet's calendar date. */
  captureReceiptSoundScope(date: string): ReceiptSoundScope | undefined;
  receiptSoundAck(receipt: unknown, scope: ReceiptSoundScope | undefined, isRepeat: boolean): void;
  receiptSoundRead(reply: unknown, scope: ReceiptSoundScope | undefined, isLive: boolean): void;
  receiptSoundEarnings(feed: unknown, scope: ReceiptSoundScope | undefined, isLive: boolean): void;
  /** A read has failed. */
  receiptSoundReset(scope?: ReceiptSoundScope): void;
}

export interface GameFeedback extends ReceiptSounds {
  clearGameFeedback(): void;
  /** The home board is on, and celebrations are kept small. */
  isQuietGame(): boolean;
  /** A milestone's confetti without its words. */
  confetti(): void;
  /** Single pops, for awards that do not come from a check. */
  spawnXpGain(points: number): void;
  spawnLevelUp(level: number): void;
  spawnBadgeUnlock(badge: { emoji: string; label: string }): void;
}

declare global {
  var TarkelGamificationLive: GameFeedback | undefined;

  interface Globals {
    celebrateCheck(amount: number, game: unknown, options?: { sound: boolean }): unknown;
    celebrateMilestone(milestone: unknown): unknown;
    /** Reads the profile, and paints `#todayProgress` where the page has it. */
    loadGamifProfile(): unknown;
    loadRoleAchievements(): unknown;
    loadReceiptBank(): Promise<ReceiptSoundBank | undefined>;
    gamifSoundEnabled(): boolean | undefined;
    setGamifSound(enabled: boolean, event?: Event): unknown;
    syncGamifSoundToggle(): unknown;
    /** "check", "rankup", "badge", "record" or "level". */
    playGamifSound(kind: string): void;
  }
}
