// What the cabinet tells the game about checks. All of it is optional: a sound never fails a write or a read.

export interface GameFeedback {
  captureReceiptSoundScope?(date: string): unknown;
  receiptSoundAck?(receipt: object, scope: unknown, isRepeat: boolean): unknown;
  receiptSoundRead?(reply: object, scope: unknown, isLive: boolean): unknown;
  receiptSoundReset?(): unknown;
  clearBetaFeedback?(): unknown;
  /** The home board is on, and celebrations are kept small. */
  quietBeta?(): boolean;
}

declare global {
  var TarkelGamificationLive: GameFeedback | undefined;

  interface Globals {
    celebrateCheck?(amount: number, game: object, options: { sound: boolean }): unknown;
    celebrateMilestone?(milestone: unknown): unknown;
    loadGamifProfile?(): unknown;
    gamifSoundEnabled?(): boolean | undefined;
    setGamifSound?(enabled: boolean, event?: Event): unknown;
    syncGamifSoundToggle?(): unknown;
  }
}
