export interface CurrencyBucket {
  currencyCode?: string;
  /** The first city chooses the locale. */
  cities?: string[];
  [amount: string]: unknown;
}

declare global {
  interface Globals {
    currentCity(): string;
    currentCityTitle(): string;
    currentCityLocale(): string;
    cityMoneyMeta(code: string | undefined): { currency: string; locale: string };
    formatCityMoney(value: unknown, code: string | undefined): string;
    cityCurrencySymbol(currency?: string, locale?: string): string;

    setCurrentCity(code: string): Promise<boolean | undefined>;
    selectCity(code: string): Promise<boolean | undefined>;
    refreshCities(): Promise<void>;
    ensureCities(): Promise<void>;
    renderCitySwitcher(): void;
  }
}
