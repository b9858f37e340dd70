/** An item of GET `/api/cities`. */
export interface CityRecord {
  id?: string | number;
  /** Lower case, unique. */
  code: string;
  title?: string;
  timezone?: string;
  locale?: string;
  currency_code?: string;
  currencyCode?: string;
  country_code?: string;
  /** False for an archived city. */
  is_active?: boolean;
}
