/*
 * Exports an empty text table that satisfies the shared contract type.
 */
import type { TextTable } from "../../contracts/texts";

export const texts: TextTable = {
};
