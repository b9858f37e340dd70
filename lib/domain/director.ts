// The rules that the director's board and the server share.
import type { DirectorPartner, ShareField } from "../../contracts/director";

/** The network's figures are in this currency. A city of another is shown by itself and added to nothing. */
export const NETWORK_CURRENCY = "RUB";

export function isInNetworkCurrency({ currencyCode }: { currencyCode?: string }): boolean {
  return (currencyCode || NETWORK_CURRENCY) === NETWORK_CURRENCY;
}

export function dirShareField(key: string): ShareField {
  return `share${key.charAt(0).toUpperCase()}${key.slice(1)}`;
}

/** The one with the largest share; of equals, the first. */
export function mainOwnerOf(partners: readonly DirectorPartner[]): DirectorPartner | undefined {
  const largest = Math.max(...partners.map(({ pct }) => pct));
  return partners.find(({ pct }) => pct === largest);
}

/** Of the city audit, the most urgent first; `from` is the least risk score. */
export const AUDIT_PRIORITIES = [
  { key: "critical", label: "Критично", from: 13 },
  { key: "high", label: "Высокий", from: 10 },
  { key: "attention", label: "Внимание", from: 7 },
  { key: "stable", label: "Стабильно", from: 0 },
] as const;
