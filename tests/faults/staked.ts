// Duels with a stake by which a test knows its own.
import type { Duel } from "../../server/arena/duel";
import { duelsOf } from "../../server/arena/records";
import type { InProcessServer } from "../../server/in-process";

export const STAKE = 777;

export const staked = ({ world }: InProcessServer) =>
  duelsOf(world).filter(({ conditions }) => conditions.stakeAmount === STAKE);
export const statusOf = (server: InProcessServer) => staked(server).map(({ status }: Duel) => status);
