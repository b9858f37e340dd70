/*
 * Builds the frozen host that areas are mounted with, out of the parts its caller passes in. It
 * wraps the three dialogs with `withFreeHands` and adds `city`, whose members work from the live
 * `state`.
 */
import type { Host } from "../../contracts/host";
import { cityFacts } from "../../lib/domain/city";
import { cityDateIso, cityOperationalDateIso } from "../../lib/domain/dates";
import { withFreeHands } from "../../lib/screen/free-hands";
import { DEFAULT_CITY } from "../../lib/settings";

interface HostParts extends Omit<Host, "city"> {
  selectCity(code: string): Promise<boolean>;
}

/** Takes nothing from the page, so that a module test can make a host over its own state and server. */
export function createHost({ selectCity, ...parts }: HostParts): Host {
  const { state } = parts;
  // `||` also passes over an empty code, so the order is the chosen city, the first listed one,
  // then the default.
  const code = () => state.summaryCity || state.cities[0]?.code || DEFAULT_CITY.code;
  // Worked out anew at each call, so a host that was handed out earlier follows a change of city.
  const facts = () => cityFacts(state.cities, code());
  return Object.freeze({
    ...parts,
    confirm: withFreeHands(parts.confirm),
    danger: withFreeHands(parts.danger),
    prompt: withFreeHands(parts.prompt),
    city: Object.freeze({
      code,
      title: () => facts().title,
      timezone: () => facts().timezone,
      currency: () => facts().currency,
      locale: () => facts().locale,
      today: () => cityDateIso(facts().timezone),
      businessDate: () => cityOperationalDateIso(facts().timezone),
      select: selectCity,
    }),
  });
}
