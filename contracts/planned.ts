/**
 * Global names that built code already calls and whose area is not built: absent until it is, and taking anything.
 * Each such area holds its own in a `planned.ts`, which goes when the names get their real types.
 */
export type Planned<Names extends string> = { [Name in Names]?: { call(...args: unknown[]): unknown }["call"] };
