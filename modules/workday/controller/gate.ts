import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { SignedInProfile } from "../../../contracts/profile";
import type { ReadContext, WorkdayScope } from "../../../contracts/workday";
import { mayWriteWorkday } from "../../../lib/domain/account-roles";
import { isArchivedIn, reachOf } from "../../../lib/domain/cities-in-use";
import { workdayScope } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { forTheSame } from "../../../lib/once";

export type DayGate = ReturnType<typeof createDayGate>;

export function mayWriteNow(profile: SignedInProfile | null): boolean {
  return mayWriteWorkday(profile) && !globalThis.TarkelObserverMode?.isReadOnly();
}

/** An archived city takes no work any more. What it still owes is paid and proven all the same. */
export function mayWorkIn({ state, city }: Pick<Host, "state" | "city">): boolean {
  return mayWriteNow(state.profile) && !isArchivedIn(state.cities, city.code());
}

/** Which day is open, who may write in it, and the acknowledgements against which every read is held. */
export function createDayGate({ state, city }: Pick<Host, "state" | "city">) {
  let activeScope: WorkdayScope = "";
  let ackGeneration = 0;
  // Every key asks several times, and a network has forty cities.
  const describe = forTheSame((...person: unknown[]) => JSON.stringify(person));

  /** The city and date that the operator has chosen. */
  function currentWorkdayScope(): WorkdayScope {
    return workdayScope(city.code(), state.date);
  }

  /** The city and date whose rows the screen holds; empty before the first load. */
  function getActiveWorkdayScope(): WorkdayScope {
    return activeScope;
  }

  function setActiveWorkdayScope(scope: WorkdayScope): void {
    activeScope = scope;
  }

  function isActiveWorkdayScope(scope = activeScope): boolean {
    return scope === activeScope && scope === currentWorkdayScope();
  }

  /** Raised by every fresh load and every acknowledged write: a read begun before may lack that write. */
  function getWorkdayAckGeneration(): number {
    return ackGeneration;
  }

  function advanceWorkdayAckGeneration(): void {
    ackGeneration += 1;
  }

  const canWriteWorkday = () => mayWorkIn({ state, city });

  /** Before every write: throws, in words for the person, unless they may make it. */
  function demandWriteRight(): void {
    if (!canWriteWorkday()) throw new Error("Режим просмотра: изменения недоступны");
  }

  /** Who is looking, with which rights and cities. */
  function describePerson(): string {
    const { profile, cities, portalMode, portalAs } = state;
    return describe(profile, reachOf(cities), portalMode, portalAs);
  }

  /** True while the same person, with the same rights, has the same day open. */
  function captureWriteOwner(scope = activeScope): StillCurrent {
    const { profile } = state;
    const writer = describePerson();
    return () =>
      isActiveWorkdayScope(scope) &&
      state.profile === profile &&
      !state.bootHalted &&
      canWriteWorkday() &&
      describePerson() === writer;
  }

  /** Tied to the route's render and, for a live read, to the running tick. */
  function captureRouteRender(live = false): ReadContext {
    const { profile } = state;
    const signal = live ? globals.liveRefresh.controller?.signal : undefined;
    const key = globals.screenOfRead();
    return {
      key,
      current: () =>
        !state.bootHalted && !signal?.aborted && state.profile === profile && globals.screenOfRead() === key,
    };
  }

  return {
    captureRouteRender,
    currentWorkdayScope,
    getActiveWorkdayScope,
    setActiveWorkdayScope,
    isActiveWorkdayScope,
    getWorkdayAckGeneration,
    advanceWorkdayAckGeneration,
    canWriteWorkday,
    demandWriteRight,
    describePerson,
    captureWriteOwner,
  };
}
