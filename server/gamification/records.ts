import { worldRecords } from "../ground/records";
import { seedGamification } from "./seed";

export const gamificationOf = worldRecords(seedGamification);
