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
  /** The regional director's share of the net, as a fraction; absent when the city has none. */
  regional_director_eff?: number | null;
  /** False for an archived city. */
  is_active?: boolean;
  /** The last day of a city that the caller has only for a while. */
  lent_until?: string;
  /** The fractions of the net that go to the administrators, the regional manager and the regional director. */
  admin_eff?: number | null;
  regional_eff?: number | null;
  /** Who gets the two regional shares, by their names in the messenger; empty for nobody. Only management is told. */
  regional_tg?: string;
  regional_director_tg?: string;
}
