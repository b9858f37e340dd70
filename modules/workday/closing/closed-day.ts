import type { AppState } from "../../../contracts/state";
import { OWNERS } from "../../../lib/settings";

/** What a closed day answers. Whoever can't open it again hears who can. */
export const closedDayWords = ({ profile }: Pick<AppState, "profile">, openIt: string) =>
  profile?.can_approve ? openIt : `День закрыт — открыть для правок может только владелец или ${OWNERS.partner}.`;
