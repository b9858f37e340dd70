declare global {
  interface Globals {
    /** «5 чеков»; with `wordOnly`, «чеков». */
    pluralize(count: number, one: string, few: string, many: string, wordOnly?: boolean): string;
    /** Always the word alone. */
    pluralRu(count: number, one: string, few: string, many: string): string;
    pluralDays(count: number): string;
    _pluralDays(count: number): string;
    /** Roubles whatever the current city counts in. */
    fmtRub(value: unknown): string;
    /** «7,5», without the unit. */
    formatHours(hours: unknown): string;
    /** «7:30». */
    formatDuration(hours: number): string;
    parseMoney(value: unknown): number;
    statusOptionLabel(letter: string | undefined): string;
    /** Empty for a city that the list does not hold. */
    cityTitleOf(code: string): string;
    openChatLightbox(src: string, name?: string): void;
  }
}

export {};
