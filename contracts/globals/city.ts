export {};

declare global {
  interface Globals {
    currentCity(): string;
    currentCityLocale(): string;
    cityMoneyMeta(code: string | undefined): { currency: string; locale: string };
    formatCityMoney(value: unknown, code: string | undefined): string;
    cityCurrencySymbol(currency?: string, locale?: string): string;

    selectCity(code: string): Promise<boolean | undefined>;
    /** True where the server has shown that the profile's cities may be others by now. */
    refreshCities(isProfileStale?: boolean): Promise<void>;
  }
}
